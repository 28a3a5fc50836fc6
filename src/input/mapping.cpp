#include "input/mapping.h"

#include "file/files.h"
#include "file/paths.h"
#include "platform/devices.h"
#include "system/byte_order.h"
#include "system/number.h"
#include "system/print.h"

static constexpr std::byte kVersion{2},
    kVersionWithAllPads{1}; // that one also held the buttons nobody had changed
static constexpr std::size_t kVersionAt = 1, kKeysAt = 2, kKeySize = 4, kPadsAt = 80, kPadSize = 18;
static constexpr int kMostButtons = 32, kMostAxes = 8;
static_assert(kKeysAt + kDefaultKeys.size() * kKeySize <= kPadsAt &&
              kPadsAt + kDeviceClasses * kPadSize <= sizeof(InputMappingBlock));

InputMappingBlock MAPPING_pack(const ButtonMap& map)
{
    InputMappingBlock block{};
    block[0] = std::byte(map.changed);
    block[kVersionAt] = kVersion;
    for (std::size_t i = 0; i < map.keys.size(); ++i)
    {
        std::byte* at = &block[kKeysAt + i * kKeySize];
        BYTES_writeLittle<std::uint16_t>(at, map.keys[i].scanCode);
        BYTES_writeLittle<std::uint16_t>(at + 2, map.keys[i].button);
    }
    for (std::size_t i = 0; i < map.pads.size(); ++i)
        for (std::size_t button = 0; button < kMappedButtons.size(); ++button)
            BYTES_writeLittle<std::uint16_t>(&block[kPadsAt + i * kPadSize + button * 2],
                                             map.pads[i].buttons[button]);
    return block;
}

bool MAPPING_unpack(std::span<const std::byte> bytes, ButtonMap& map)
{
    if (bytes.size() != sizeof(InputMappingBlock) || bytes[0] > std::byte{1} ||
        (bytes[kVersionAt] != kVersion && bytes[kVersionAt] != kVersionWithAllPads))
        return false;
    ButtonMap read = map;
    read.changed = bytes[0] != std::byte{0};
    for (std::size_t i = 0; i < read.keys.size(); ++i)
    {
        const std::byte* at = &bytes[kKeysAt + i * kKeySize];
        const auto scanCode = BYTES_readLittle<std::uint16_t>(at);
        if (scanCode > 255)
            return false;
        read.keys[i] = {std::uint8_t(scanCode), BYTES_readLittle<std::uint16_t>(at + 2)};
    }
    for (std::size_t i = 0; i < read.pads.size(); ++i)
    {
        PadButtons buttons{};
        for (std::size_t button = 0; button < buttons.size(); ++button)
        {
            buttons[button] = BYTES_readLittle<std::uint16_t>(&bytes[kPadsAt + i * kPadSize + button * 2]);
            if (buttons[button] > kMostButtons)
                return false;
        }
        if (buttons != PadButtons{})
            read.pads[i].buttons = buttons;
    }
    map = read;
    return true;
}

static bool isMappable(int scanCode)
{
    return std::ranges::find(kMappableKeys, scanCode) != kMappableKeys.end();
}

void MAPPING_setkey(ButtonMap& map, int scanCode, std::uint16_t button)
{
    if (!isMappable(scanCode))
        return;
    KeyBinding *place = nullptr, *formerOwner = nullptr; // another button's, which had the key
    std::uint8_t freed = 0;
    for (KeyBinding& key : map.keys)
    {
        // Enter and Escape stay, or nobody could leave the menu in which they lost them.
        if ((key.button != button && key.scanCode != scanCode) || (key.scanCode && !isMappable(key.scanCode)))
            continue;
        if (key.button != button)
            formerOwner = &key;
        else if (!place)
        {
            place = &key;
            freed = key.scanCode;
        }
        key.scanCode = 0;
    }
    if (place)
        place->scanCode = std::uint8_t(scanCode);
    const auto isOwnersKey = [&](const KeyBinding& key)
    { return key.button == formerOwner->button && isMappable(key.scanCode); };
    if (formerOwner && freed != scanCode && std::ranges::none_of(map.keys, isOwnersKey))
        formerOwner->scanCode = freed;
    map.changed = true;
}

void MAPPING_swappad(PadClass& pad, int number, int action)
{
    const auto holder = std::ranges::find(pad.buttons, number);
    if (holder != pad.buttons.end())
        std::swap(*holder, pad.buttons[action]);
}

static std::string_view nextCell(std::string_view& line)
{
    std::string_view cell = line.substr(0, line.find(','));
    line.remove_prefix(std::min(cell.size() + 1, line.size()));
    while (cell.starts_with(' '))
        cell.remove_prefix(1);
    while (cell.ends_with(' '))
        cell.remove_suffix(1);
    return cell;
}

// A number from `lowest` to `highest`.
static std::optional<int> nextNumber(std::string_view& line, int lowest, int highest)
{
    const auto number = NUMBER_read<int>(nextCell(line));
    return number && *number >= lowest && *number <= highest ? number : std::nullopt;
}

static bool readClass(std::string_view line, std::array<PadClass, kDeviceClasses>& classes)
{
    const auto number = nextNumber(line, kStandardPadClass, kDeviceClasses - 1);
    PadClass read{std::string(nextCell(line)), {}, {}};
    if (!number || read.name.empty())
        return false;
    for (std::uint16_t& button : read.buttons)
    {
        const auto cell = nextNumber(line, 0, kMostButtons);
        if (!cell)
            return false;
        button = std::uint16_t(*cell);
    }
    for (std::int8_t& axis : read.axes)
    {
        const auto cell = nextNumber(line, -kMostAxes, kMostAxes);
        if (!cell)
            return false;
        axis = std::int8_t(*cell);
    }
    if (!line.empty())
        return false;
    classes[*number] = std::move(read);
    return true;
}

PadClasses MAPPING_readclasses(std::string_view text)
{
    PadClasses result;
    for (int number = 1; !text.empty(); ++number)
    {
        std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        if (!line.empty() && !line.starts_with('#') && !readClass(line, result.classes))
            result.badLines.push_back(number);
    }
    return result;
}

using PadClassList = std::array<PadClass, kDeviceClasses>;

static ButtonMap s_map;
static PadClassList s_gamesClasses; // from the game's own file
static PadClassList s_usualClasses; // the same, with those that the player's file replaces

static PadClassList readClassFile(const std::string& path, PadClassList classes)
{
    PadClasses read = MAPPING_readclasses(FILE_readtext(path).value_or(""));
    for (const int line : read.badLines)
        PRINT_message("SYSDEVICE_readconfig - %s:%d is not \"class, name, 9 buttons, 4 axes\": the line is "
                      "ignored\n",
                      path.c_str(), line);
    for (std::size_t i = 0; i < classes.size(); ++i)
        if (!read.classes[i].name.empty())
            classes[i] = std::move(read.classes[i]);
    return classes;
}

static void readClassFiles()
{
    s_gamesClasses = readClassFile("data/system/config.csv", {});
    s_usualClasses = readClassFile(APP_savepath("user", "config.csv"), s_gamesClasses);
}

void SYSDEVICE_readconfig(int deviceClass)
{
    readClassFiles();
    s_map.pads[deviceClass] = s_usualClasses[deviceClass];
}

void INPUTSYS_loadmappings()
{
    readClassFiles();
    s_map = {};
    s_map.pads = s_usualClasses;
    const std::string path = INPUTSYS_getmappingspath();
    const auto saved = FILE_readtext(path);
    if (saved && !INPUTSYS_unpackmappings(std::as_bytes(std::span(*saved))))
        PRINT_message("INPUTSYS_loadmappings - %s is damaged and left aside\n", path.c_str());
}

const ButtonMap& INPUTSYS_getmappings()
{
    return s_map;
}

void INPUTSYS_setmappings(const ButtonMap& map)
{
    s_map = map;
}

InputMappingBlock INPUTSYS_packmappings()
{
    ButtonMap map = s_map;
    for (std::size_t i = 0; i < map.pads.size(); ++i)
        if (map.pads[i].buttons == s_usualClasses[i].buttons)
            map.pads[i].buttons.fill(0);
    return MAPPING_pack(map);
}

bool INPUTSYS_unpackmappings(std::span<const std::byte> bytes)
{
    ButtonMap map = s_map;
    map.pads = s_usualClasses;
    if (!MAPPING_unpack(bytes, map))
        return false;
    for (std::size_t i = 0; i < map.pads.size(); ++i)
        if (bytes[kVersionAt] == kVersionWithAllPads && map.pads[i].buttons == s_gamesClasses[i].buttons)
            map.pads[i].buttons = s_usualClasses[i].buttons;
    s_map = map;
    return true;
}

int INPUTSYS_getmapping(int action)
{
    for (const KeyBinding& key : s_map.keys)
        if (key.button == kMappedButtons[action] && isMappable(key.scanCode))
            return key.scanCode;
    return 0;
}

void INPUTSYS_setmapping(int scanCode, std::uint16_t button)
{
    MAPPING_setkey(s_map, scanCode, button);
}

void INPUTSYS_swappadmapping(int number, int action, int deviceClass)
{
    MAPPING_swappad(s_map.pads[deviceClass], number, action);
}

void INPUTSYS_restorekeys()
{
    s_map.keys = kDefaultKeys;
    s_map.changed = false;
}

std::string INPUTSYS_getmappingspath()
{
    return APP_savepath("user", "mappings.dat");
}

bool INPUTSYS_savemappings()
{
    FILESYS_makeDirs(APP_getsavefolder() + "/user"); // saving says when it is not there
    const InputMappingBlock block = INPUTSYS_packmappings();
    return FILE_save(INPUTSYS_getmappingspath(), block.data(), block.size());
}

int INPUTSYS_findclass(const PadDevice& pad)
{
    if (pad.standard)
        return kStandardPadClass;
    const std::string name = FILE_normalname(pad.name);
    for (int i = kOtherPadClass + 1; i < kDeviceClasses; ++i)
        if (const std::string& part = s_map.pads[i].name;
            !part.empty() && name.find(FILE_normalname(part)) != std::string::npos)
            return i;
    return kOtherPadClass;
}
