/*
 * Lays out two binary files in memory, a sound module and the table of exports. In both, fixed
 * records go in first with empty words, which are filled once the data they refer to has been
 * appended and its offset is known. In a module all object headers come first, then each object's
 * program, record template, tables and import names, then the sound bank, and last the lists of
 * pointers and imports gathered on the way. The head at offset 0 is written again at the end, when
 * its sizes and offsets are known.
 */
#include "forge/module/module_writer.h"

#include "audio/effects/names.h"
#include "system/byte_order.h"

namespace Forge
{

namespace
{

// A file that grows; records are patched when it is known where things lie.
class FileWriter
{
public:
    // Returns the offset where the data starts and pads the file with zeros to a multiple of four,
    // so that the next data begins on a word. Five bytes put at offset 8 end at 13, and the file
    // grows to 16. Callers keep offsets, not pointers, because growing may move the bytes.
    std::size_t append(const void* data, std::size_t size)
    {
        const std::size_t at = m_bytes.size();
        const auto* const begin = static_cast<const std::byte*>(data);
        m_bytes.insert(m_bytes.end(), begin, begin + size);
        m_bytes.resize((m_bytes.size() + 3) / 4 * 4);
        return at;
    }
    std::size_t append(const std::vector<std::byte>& data) { return append(data.data(), data.size()); }
    template<class T>
    std::size_t appendRecord(const T& record)
    {
        return append(&record, sizeof record);
    }
    template<class T>
    void putRecord(std::size_t at, const T& record)
    {
        std::memcpy(&m_bytes[at], &record, sizeof record);
    }
    void putWord(std::size_t at, std::size_t value)
    {
        BYTES_writeLittle<std::uint32_t>(&m_bytes[at], std::uint32_t(value));
    }
    void align(std::size_t unit) { m_bytes.resize((m_bytes.size() + unit - 1) / unit * unit); }
    std::size_t size() const { return m_bytes.size(); }
    std::vector<std::byte> take() { return std::move(m_bytes); }

private:
    std::vector<std::byte> m_bytes;
};

class ModuleWriter
{
public:
    std::vector<std::byte> write(const std::vector<ModuleObject>& objects,
                                 const std::vector<std::byte>& bank);

private:
    std::size_t placeOf(const ModuleObject& object); // writes its header; returns where
    void writeParts(const ModuleObject& object, std::size_t header);
    void import(std::size_t handle, SndModuleImport::Kind kind, const std::string& name);

    FileWriter m_file;
    std::vector<std::uint32_t> m_references;
    std::vector<SndModuleImport> m_imports;
};

} // namespace

// Group, id and text, as an import finds its export.
static std::size_t appendName(FileWriter& file, const std::string& name)
{
    // The extra byte stays zero and ends the text, as the copy below takes the letters alone.
    std::vector<std::byte> record(4 + name.size() + 1);
    BYTES_writeLittle<std::uint16_t>(record.data(), std::uint16_t(kAudioGroup));
    BYTES_writeLittle<std::uint16_t>(&record[2], std::uint16_t(exportId(name)));
    std::memcpy(&record[4], name.data(), name.size());
    return file.append(record);
}

std::int16_t exportId(const std::string& name)
{
    for (const AudioName& known : kAudioEvents)
        if (known.name == name)
            return known.id;
    for (const AudioName& known : kAudioVariables)
        if (known.name == name)
            return known.id;
    // This is the FNV-1a hash. It depends on the letters alone, so a module that imports a name
    // and the table that exports it get the same id without sharing a list.
    std::uint32_t hash = 2166136261;
    for (const char letter : name)
        hash = (hash ^ std::uint8_t(letter)) * 16777619;
    // The remainder is 0 to 32766, so the id is 1 to 32767: it fits a signed 16-bit number and is
    // never 0, which patches refuse as an event's id.
    return std::int16_t(hash % 32767 + 1);
}

void ModuleWriter::import(std::size_t handle, SndModuleImport::Kind kind, const std::string& name)
{
    // The name goes into the file at once, but the import waits in the list until all objects are
    // written. The handle is an offset in the file, not in the record.
    SndModuleImport import{};
    import.handle = std::uint32_t(handle);
    import.name = std::uint32_t(appendName(m_file, name));
    import.kind = kind;
    m_imports.push_back(import);
}

std::size_t ModuleWriter::placeOf(const ModuleObject& object)
{
    SndObject header{};
    header.mostLive = std::int16_t(object.mostLive);
    header.variableSlots = std::uint16_t(object.variableSlots);
    header.messageSlots = std::uint16_t(object.messageSlots);
    header.soundSlots = std::uint8_t(object.soundSlots.size());
    header.hasReleaseSlot = 1;
    header.hasParameterSlot = object.hasParameterSlot;
    header.recordSize = std::uint32_t(object.record.size());
    header.owner = std::uint32_t(object.owner);
    // The words for the program, the template and the event are still empty here; writeParts fills
    // them through the returned place. The offsets of the sound slots follow right behind the
    // header.
    const std::size_t place = m_file.appendRecord(header);
    m_file.append(object.soundSlots.data(), 4 * object.soundSlots.size());
    return place;
}

void ModuleWriter::writeParts(const ModuleObject& object, std::size_t header)
{
    m_file.putWord(header + offsetof(SndObject, program),
                   m_file.append(object.program.data(), object.program.size() * sizeof(SndStep)));
    const std::size_t record = m_file.append(object.record);
    m_file.putWord(header + offsetof(SndObject, recordTemplate), record);
    for (const ModuleObject::Reference& reference : object.references)
    {
        // Both the word's place and its content are offsets in the file. With the template at 200,
        // the word at 32 and its table at 400, the list gets 232 and the word at 232 gets 400.
        m_references.push_back(std::uint32_t(record + reference.word));
        m_file.putWord(record + reference.word, m_file.append(reference.table));
    }
    import(header + offsetof(SndObject, event), SndModuleImport::Kind::event, object.event);
    for (const ModuleObject::Import& handle : object.imports)
        import(record + handle.handle, handle.kind, handle.name);
}

std::vector<std::byte> ModuleWriter::write(const std::vector<ModuleObject>& objects,
                                           const std::vector<std::byte>& bank)
{
    SndModuleImage head{};
    m_file.appendRecord(head);
    head.objectCount = std::uint16_t(objects.size());
    head.firstObject = std::uint32_t(m_file.size());
    std::vector<std::size_t> headers;
    for (const ModuleObject& object : objects)
        headers.push_back(placeOf(object));
    // A second pass, so that the headers with their slot lists lie back to back from firstObject,
    // with no program or template between them.
    for (std::size_t i = 0; i < objects.size(); ++i)
        writeParts(objects[i], headers[i]);
    m_file.align(16);
    head.residentSize = std::uint32_t(m_file.size());

    // The resident size is already taken, so neither the bank nor the two lists behind it count
    // towards it.
    if (!bank.empty())
        head.banks[0] = {std::uint32_t(m_file.append(bank)), std::uint32_t(bank.size())};
    head.bankNumbers[0] = head.bankNumbers[1] = -1;
    const auto appendList = [&](const auto& items)
    {
        const std::size_t place = m_file.appendRecord(std::uint32_t(items.size()));
        m_file.append(items.data(), items.size() * sizeof items[0]);
        return std::uint32_t(place);
    };
    head.pointers = appendList(m_references);
    head.imports = appendList(m_imports);
    m_file.putRecord(0, head);
    return m_file.take();
}

std::vector<std::byte> writeModule(const std::vector<ModuleObject>& objects,
                                   const std::vector<std::byte>& bank)
{
    return ModuleWriter().write(objects, bank);
}

std::vector<std::byte> writeExports(const std::vector<ExportedVariable>& variables)
{
    std::vector<ExportedVariable> all;
    // Volumes are full until the game sets them.
    for (const AudioName& known : kAudioVariables)
        all.push_back({std::string(known.name), known.name.ends_with("_volume") ? 32767 : 0});
    all.insert(all.end(), variables.begin(), variables.end());

    FileWriter file;
    SndExportTable head{};
    head.eventCount = std::uint16_t(kAudioEvents.size());
    head.variableCount = std::uint16_t(all.size());
    head.group = kAudioGroup;
    file.appendRecord(head);
    // The names are patched in later by stepping from here in units of the record's size. That
    // holds while this size is a multiple of four; otherwise append would pad between the records.
    const std::size_t events = file.size();
    for (const AudioName& event : kAudioEvents)
        file.appendRecord(SndExport{{}, {}, event.id});
    const std::size_t first = file.size();
    for (const ExportedVariable& variable : all)
        file.appendRecord(SndVariable{{}, variable.value, {}, exportId(variable.name)});
    const auto putName = [&](std::size_t word, const std::string& name)
    { file.putWord(word, file.append(name.c_str(), name.size() + 1)); };
    for (std::size_t i = 0; i < kAudioEvents.size(); ++i)
        putName(events + i * sizeof(SndExport) + offsetof(SndExport, name),
                std::string(kAudioEvents[i].name));
    for (std::size_t i = 0; i < all.size(); ++i)
        putName(first + i * sizeof(SndVariable) + offsetof(SndVariable, name), all[i].name);
    return file.take();
}

} // namespace Forge
