// The byte code of a movie's scripts. An action is one byte; one with operands has them in a block at the
// next multiple of four, and the next action follows the block. A stream of actions ends with `end`. Any code
// that is not named here is passed over.
#pragma once

#include "system/ref.h"

#include <span>

struct KivValue;

// A number of records, and a reference to them.
template<class T>
struct KivList
{
    std::uint32_t count = 0;
    Ref<T> items;

    std::span<T> all() const { return {items.get(), count}; }
};

enum class KivAction : std::uint8_t
{
    end = 0x00,
    nextFrame = 0x04,
    previousFrame = 0x05,
    play = 0x06,
    stop = 0x07,
    add = 0x0A,
    subtract = 0x0B,
    multiply = 0x0C,
    divide = 0x0D,
    equals = 0x0E,
    less = 0x0F,
    logicalAnd = 0x10,
    logicalOr = 0x11,
    logicalNot = 0x12,
    stringEquals = 0x13,
    stringExtract = 0x15,
    pop = 0x17,
    toInteger = 0x18,
    getVariable = 0x1C,
    setVariable = 0x1D,
    setTarget2 = 0x20,
    stringAdd = 0x21,
    getProperty = 0x22,
    setProperty = 0x23,
    cloneSprite = 0x24,
    removeSprite = 0x25,
    trace = 0x26,
    randomNumber = 0x30,
    asciiToChar = 0x33,
    getTime = 0x34,
    deleteMember = 0x3A,
    deleteVariable = 0x3B,
    defineLocal = 0x3C,
    callFunction = 0x3D,
    returnValue = 0x3E,
    modulo = 0x3F,
    newObject = 0x40,
    defineLocal2 = 0x41,
    initArray = 0x42,
    initObject = 0x43,
    targetPath = 0x45,
    enumerate = 0x46,
    add2 = 0x47,
    less2 = 0x48,
    equals2 = 0x49,
    toNumber = 0x4A,
    toString = 0x4B,
    pushDuplicate = 0x4C,
    getMember = 0x4E,
    setMember = 0x4F,
    increment = 0x50,
    decrement = 0x51,
    callMethod = 0x52,
    enumerate2 = 0x55,
    bitAnd = 0x60,
    bitOr = 0x61,
    bitXor = 0x62,
    bitLShift = 0x63,
    bitRShift = 0x64,
    strictEquals = 0x66,
    greater = 0x67,
    gotoFrame = 0x81,     // the frame's index
    getUrl = 0x83,        // KivUrlBlock
    storeRegister = 0x87, // the register's number
    constantPool = 0x88,  // KivValueBlock
    setTarget = 0x8B,     // a text
    gotoLabel = 0x8C,     // a text; does nothing
    with = 0x94,          // the action behind its last
    push = 0x96,          // KivValueBlock
    jump = 0x99,          // bytes, from the end of the operand
    getUrl2 = 0x9A,
    defineFunction = 0x9B, // KivFunctionBlock, then the body
    jumpIf = 0x9D,         // as jump
    call = 0x9E,
    gotoFrame2 = 0x9F, // whether to play on
};

inline constexpr std::uint32_t kKivRegisters = 4;
// What the text of getUrl means: a command to the host, or a movie to load.
inline constexpr std::string_view kKivCommandPrefix = "FSCommand:", kKivMovieEnding = ".swf";

using KivCode = Ref<const KivAction>;
using KivText = Ref<const char>;

struct KivUrlBlock
{
    KivText url, target;
};

// In the file each is its number in the constant image, counted up through the whole movie. Once relocated
// it is a value that the stream holds, or null for the undefined one.
using KivValueBlock = KivList<Ref<KivValue>>;

struct KivFunctionBlock
{
    KivText name; // empty: the function is pushed, not stored
    KivList<KivText> parameters;
    std::uint32_t bodySize;
    KivValueBlock pool = unusedPool(); // the one in force when the definition last ran

    static KivValueBlock unusedPool() { return {0x98765432, Ref<Ref<KivValue>>::fromOffset(0x12345678)}; }
    const KivAction* body() const { return reinterpret_cast<const KivAction*>(this + 1); }
};
static_assert(sizeof(KivFunctionBlock) == 24 && sizeof(KivValueBlock) == 8);

// With `next` just behind an action's byte: its block. Moves on to the next action.
template<class Block>
Block& KivTakeOperands(const KivAction*& next)
{
    auto* block = reinterpret_cast<Block*>((reinterpret_cast<std::uintptr_t>(next) + 3) & ~std::uintptr_t(3));
    next = reinterpret_cast<const KivAction*>(block + 1);
    return *block;
}
