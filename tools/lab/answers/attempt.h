// One attempt of `lab answers`: at some moment of a match, a person has just done one thing, presses another
// and then moves his fingers on. The attempt tells how the match answers.
#pragma once

#include "lab/play/trial.h"

namespace Lab
{

enum class Before : std::uint8_t
{
    jogged,
    sprinted,
    turned,
    letGo, // of everything, for up to a second
    trick,
    looseBall // beside the steered player, with nobody else near
};
enum class Press : std::uint8_t
{
    nothing,
    arrowAside,
    arrowBack,
    pass,
    throughBall,
    lob,
    shot
};
enum class After : std::uint8_t
{
    holds, // the arrow
    letsGo,
    turnsAway,
    sprints
};

enum class Answer : std::uint8_t
{
    kick,             // frames from when the button comes up until the ball leaves his foot
    aim,              // degrees between the arrow and the kick
    runWithBall,      // frames until he runs where the arrow points
    runAfterPause,    // the same, if the fingers had let go of the arrow
    runWithoutBall,   // the same without the ball
    looseBall,        // frames until he has it
    kicksWithoutPress // their number
};
inline constexpr std::size_t kAnswers = 7;

// Plain data, since it travels between processes.
struct Attempt
{
    static constexpr int kNever = 999; // frames

    int number = 0; // which alone decides what is done
    Before before{};
    Press press{};
    After after{};
    // Nothing for what was not asked, or what an opponent or the referee prevented.
    std::array<std::optional<int>, kAnswers> answers;
};

// Plays the attempt with this number. The steered player or an opponent must have the ball.
Attempt playAttempt(Trial& trial, int number);

} // namespace Lab
