// Roots, exponentials and logarithms that give the same bits on every machine, so that a match may use them.
// They are precise to 15 digits, because the ball's flight depends on small differences between their
// results.
#pragma once

#include <cmath>

inline float MATH_sqrt(float x)
{
    return std::sqrt(x);
}

double MATH_exp(double x);
double MATH_log(double x);                  // natural logarithm; minus infinity for 0
double MATH_pow(double base, double power); // the base must not be negative

// The solutions of a x^2 + b x + c = 0, the smaller one first.
struct QuadraticRoots
{
    int count;
    float root[2];
};
QuadraticRoots MATH_solvequadratic(float a, float b, float c);
