// Roots, exponentials and logarithms that give the same bits on every machine, so that a match may use them.
// They answer to 15 digits: the flight of the ball takes small differences of them.
#pragma once

#include <cmath>

inline float MATH_sqrt(float x)
{
    return std::sqrt(x);
}

double MATH_exp(double x);
double MATH_log(double x);                  // natural; minus infinity for 0
double MATH_pow(double base, double power); // of a base that is not negative

// Where a x^2 + b x + c is 0, the smaller first.
struct QuadraticRoots
{
    int count;
    float root[2];
};
QuadraticRoots MATH_solvequadratic(float a, float b, float c);
