// Sound modules decide in data how an event sounds: they hold sounds, and for each event a small program that
// reads the event's parameters and the exported variables and controls the sounds. This header describes the
// file as it lies in memory; tools/forge/module writes such files from patch texts (content/sound/README.md).
//
// A module has one object for each event. When the event starts, the object makes a record from its template,
// and the mixing thread runs the object's program on the record at every control tick until the program
// destroys the record.
//
// File: SndModuleImage; the resident part (objects, programs, templates, tables); two banks; the lists of
// pointers and imports, which are needed only to link the module. Offsets count from the start of the file.
#pragma once

#include "snd/core/events.h"

struct SndModuleImage
{
    struct Bank
    {
        std::uint32_t offset, size; // offset 0: there is none
    };
    std::byte unused[10];
    std::uint16_t objectCount;
    std::byte unused2[8];
    std::uint32_t memoryHint; // for whoever provides the module's memory
    std::uint32_t residentSize;
    std::uint32_t firstObject;
    Bank banks[2];
    std::uint32_t unused3;
    std::uint32_t pointers; // offset of a count and the offsets of words that become references
    std::uint32_t imports;  // offset of a count and SndModuleImport records
    // Written at load
    std::int32_t id;
    std::int32_t bankNumbers[2]; // -1 without a bank
    Ref<const char> streamFile;  // null when there is none
    std::uint32_t streamOffset;
    Ref<SndModuleImage> next, previous;
};
static_assert(sizeof(SndModuleImage) == 88);

struct SndModuleImport
{
    enum class Kind : std::uint8_t
    {
        variable,
        event,
        message
    };
    std::uint32_t handle; // offset of the SndHandle to bind
    std::uint32_t name;   // offset of the group, the id (16 bits each) and the text
    Kind kind;
    std::byte unused[3];
};
static_assert(sizeof(SndModuleImport) == 12);

// One step of an object's program. `operation` is the number of a service routine (services.h), which reads
// its operands from the record, or one of the two constants.
struct SndStep
{
    static constexpr std::uint8_t kCopy = 40; // copies a word of the record from `operand` to `result`
    static constexpr std::uint8_t kEnd = 41;  // ends the program

    std::uint8_t operation;
    std::byte unused;
    std::uint16_t operand; // offsets within the record
    std::uint16_t result;  // of the word that takes the result; 0 drops it
    std::byte unused2[2];
};
static_assert(sizeof(SndStep) == 8);

struct SndRecord;
struct SndObject
{
    std::byte unused[4];
    SndHandle event;
    SndListener creator;
    std::int16_t live, mostLive; // records
    std::uint16_t variableSlots, messageSlots;
    std::uint8_t soundSlots, hasReleaseSlot, hasParameterSlot, instanceSlots;
    Ref<const SndStep> program;
    Ref<const std::byte> recordTemplate;
    std::uint32_t recordSize;
    std::uint32_t owner; // offset of the SndOwner block within the record
    Ref<SndRecord> records;

    // Behind the object: where the sound slots and then the instance slots lie within the record.
    const std::uint32_t* slotOffsets() const { return reinterpret_cast<const std::uint32_t*>(this + 1); }
    std::size_t size() const { return sizeof *this + 4 * (std::size_t(soundSlots) + instanceSlots); }
};
static_assert(sizeof(SndObject) == 60);

// A node in the list of all records whose programs run.
struct SndTicked
{
    Ref<SndTicked> next, previous;
    Ref<const SndStep> program;
    Ref<SndRecord> record;
};

// The start of a record. Slots follow, each kind as often as the object says: release, variables, parameters,
// messages. Behind them come the operand blocks.
struct SndRecord
{
    Ref<SndRecord> next, previous; // of the object
    SndTicked ticked;
};
static_assert(sizeof(SndRecord) == 24);

struct SndReleaseSlot
{
    SndListener listener;
    std::int32_t released;
};
static_assert(sizeof(SndReleaseSlot) == 20);

struct SndVariableSlot
{
    SndHandle variable;
    SndListener listener;
    std::int32_t value;
};
static_assert(sizeof(SndVariableSlot) == 28);

struct SndParameterSlot
{
    SndListener listener;
    std::uint8_t count;
    std::byte unused[3];
    std::int32_t* values() { return reinterpret_cast<std::int32_t*>(this + 1); }
    std::size_t size() const { return sizeof *this + 4 * std::size_t(count); }
};
static_assert(sizeof(SndParameterSlot) == 20);

struct SndMessageSlot
{
    SndHandle message;
    SndListener listener;
    std::uint8_t count;
    std::uint8_t received;
    std::byte unused[2];
    std::int32_t* values() { return reinterpret_cast<std::int32_t*>(this + 1); }
    std::size_t size() const { return sizeof *this + 4 * std::size_t(count); }
};
static_assert(sizeof(SndMessageSlot) == 28);

// Where a record keeps whom it belongs to. A program that sets `destroy` and then calls the service that
// destroys the record has ended.
struct SndOwner
{
    Ref<SndObject> object;
    Ref<SndRecord> record;
    Ref<SndInstance> instance;
    std::int32_t destroy;
};
static_assert(sizeof(SndOwner) == 16);
