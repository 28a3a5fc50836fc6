// The 40 routines that a module's programs are made of: arithmetic, random choice, envelopes, oscillators and
// timers, and the links to sounds, events, messages and variables. A routine works on an operand block inside
// the record (blocks.h) and keeps its state there; it runs once a control tick.
#pragma once

#include <cstddef>
#include <cstdint>

enum class SndService : std::uint8_t
{
    takeReleased,  // of a release slot
    readParameter, // the first value of a parameter slot
    readVariable,  // of a variable slot
    takeWord,      // and clears it
    destroyRecord, // ends the program if SndOwner::destroy is set
    postMessage,   // when its trigger is set
    stepCounter,
    random,         // draws when enabled
    shuffle,        // draws when triggered, each value once a round
    weightedChoice, // draws when enabled
    rangeTrigger,   // 1 when the input enters a range
    timer,          // 1 when the time has passed
    firstActive,    // the value of the first flag that is set; keeps it when none is
    anyActive,
    envelope,
    curve,
    delay,
    select, // the value at an index from 1
    route,
    minimum,
    maximum,
    scaledProduct,
    sum,
    difference,
    product,
    quotient,
    remainder,
    soundSlot,
    oscillator,
    glide, // moves to its target in a given time
    limitedSum,
    flooredDifference,
    cappedProduct,
    minimumOfTwo,
    maximumOfTwo,
    productOfThree,
    sumOfTwo,
    takeReceived, // the flag of a message slot
    subInstance,  // starts, updates and releases an event
    writeVariable,
    count
};

// Returns the routine's result.
std::int32_t SND_runService(SndService service, std::byte* block);
