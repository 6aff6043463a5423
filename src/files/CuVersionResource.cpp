#include "files/CuVersionResource.h"

#include "base/CuBytes.h"
#include "platform/files.h"
#include "platform/text.h"

#include <algorithm>

namespace
{
constexpr std::uint16_t ProgramMagic = 0x5A4D; // "MZ"
constexpr std::uint32_t HeaderMagic = 0x4550;  // "PE"
constexpr std::uint16_t WideHeader = 0x20B;
constexpr std::uint32_t FixedInfoMagic = 0xFEEF04BD;
constexpr std::uint32_t VersionType = 16;
constexpr std::uint32_t Subdirectory = 0x80000000;

// A program file, of which only the few pieces on the way to the version are read.
class ProgramFile
{
public:
    explicit ProgramFile (std::string_view path) : file_ (path) {}

    // The bytes of the version; empty when there are none.
    std::string ReadVersion ()
    {
        if (!file_ || !ReadSections ())
            return {};
        // Type, name and language; of the last two the first will do.
        std::uint32_t entry = Subdirectory;
        for (const bool anyEntry : {false, true, true})
        {
            const auto next = entry & Subdirectory ? FindEntry (entry & ~Subdirectory, anyEntry) : std::nullopt;
            if (!next)
                return {};
            entry = *next;
        }
        const std::string data = ReadMapped (resources_ + entry, 8);
        CuByteReader reader (data);
        const auto address = reader.Get<std::uint32_t> (), size = reader.Get<std::uint32_t> ();
        return ReadMapped (address, std::min<std::uint32_t> (size, 0xFFFF));
    }

private:
    struct Section
    {
        std::uint32_t address, size, offset;
    };

    std::string Read (std::uint64_t offset, std::size_t count)
    {
        std::string bytes (count, '\0');
        if (!file_.seek (static_cast<std::int64_t> (offset)))
            return {};
        bytes.resize (file_.read (bytes.data (), count).value_or (0));
        return bytes;
    }

    // By the address that it has in memory.
    std::string ReadMapped (std::uint32_t address, std::size_t count)
    {
        const auto section =
            std::find_if (sections_.begin (), sections_.end (),
                          [&] (const Section& section) { return address - section.address < section.size; });
        if (section == sections_.end ())
            return {};
        const std::uint32_t inside = address - section->address;
        return Read (std::uint64_t {section->offset} + inside, std::min<std::size_t> (count, section->size - inside));
    }

    bool ReadSections ()
    {
        const std::string start = Read (0, 64);
        CuByteReader first (start);
        if (first.Get<std::uint16_t> () != ProgramMagic)
            return false;
        first.GetBytes (58);
        const std::uint64_t header = first.Get<std::uint32_t> ();

        const std::string fixed = Read (header, 24);
        CuByteReader reader (fixed);
        if (reader.Get<std::uint32_t> () != HeaderMagic)
            return false;
        reader.GetBytes (2);
        const std::size_t sectionCount = reader.Get<std::uint16_t> ();
        reader.GetBytes (12);
        const std::size_t optionalSize = reader.Get<std::uint16_t> ();

        const std::string rest = Read (header + 24, optionalSize + sectionCount * 40);
        CuByteReader optional (rest);
        const bool wide = optional.Get<std::uint16_t> () == WideHeader;
        optional.GetBytes (wide ? 126 : 110); // the resources are the third of the directories
        resources_ = optional.Get<std::uint32_t> ();

        CuByteReader table (rest);
        table.GetBytes (optionalSize);
        for (std::size_t i = 0; i < sectionCount && table.Ok (); ++i)
        {
            table.GetBytes (12);
            Section section {};
            section.address = table.Get<std::uint32_t> ();
            section.size = table.Get<std::uint32_t> ();
            section.offset = table.Get<std::uint32_t> ();
            table.GetBytes (16);
            sections_.push_back (section);
        }
        return optional.Ok () && table.Ok () && resources_ != 0;
    }

    // Where the entry for versions leads, or the first one.
    std::optional<std::uint32_t> FindEntry (std::uint32_t directory, bool anyEntry)
    {
        const std::string header = ReadMapped (resources_ + directory, 16);
        CuByteReader counts (header);
        counts.GetBytes (12);
        const std::size_t named = counts.Get<std::uint16_t> ();
        const std::size_t count = named + counts.Get<std::uint16_t> ();
        const std::string entries = ReadMapped (resources_ + directory + 16, count * 8);
        CuByteReader reader (entries);
        while (reader.Ok ())
        {
            const auto id = reader.Get<std::uint32_t> (), target = reader.Get<std::uint32_t> ();
            if (reader.Ok () && (anyEntry || id == VersionType))
                return target;
        }
        return std::nullopt;
    }

    platform::File file_;
    std::vector<Section> sections_;
    std::uint32_t resources_ = 0;
};

// The version is a tree of named values, each aligned to four bytes.
struct Node
{
    std::string name;
    bool isText;
    std::string_view value;
    std::string_view children;
};

class NodeReader
{
public:
    explicit NodeReader (std::string_view all) : all_ (all) {}

    // Takes the first node away from the list.
    std::optional<Node> Next (std::string_view& list) const
    {
        Align (list);
        CuByteReader header (list);
        const std::size_t length = header.Get<std::uint16_t> ();
        std::size_t valueLength = header.Get<std::uint16_t> ();
        const bool isText = header.Get<std::uint16_t> () == 1;
        if (!header.Ok () || length < 6 || length > list.size ())
            return std::nullopt;
        std::string_view rest = list.substr (6, length - 6);
        list.remove_prefix (length);

        Node node {TakeText (rest), isText, {}, {}};
        Align (rest);
        if (isText)
            valueLength *= 2;
        node.value = rest.substr (0, valueLength);
        rest.remove_prefix (node.value.size ());
        node.children = rest;
        return node;
    }

    static std::string TakeText (std::string_view& bytes)
    {
        std::u16string text;
        CuByteReader reader (bytes);
        while (const char16_t character = reader.Get<std::uint16_t> ())
            text += character;
        bytes = bytes.substr (bytes.size () - reader.Left ());
        return platform::fromUtf16 (text);
    }

private:
    void Align (std::string_view& rest) const
    {
        const std::size_t position = rest.data () - all_.data ();
        rest.remove_prefix (std::min ((4 - position % 4) % 4, rest.size ()));
    }

    std::string_view all_;
};

std::uint64_t readVersion (CuByteReader& reader)
{
    const std::uint64_t high = reader.Get<std::uint32_t> ();
    return high << 32 | reader.Get<std::uint32_t> ();
}

void readTexts (const NodeReader& nodes, std::string_view tables, CuVersionResource& version)
{
    while (const auto table = nodes.Next (tables))
    {
        CuNameValueList texts;
        std::string_view rest = table->children;
        while (const auto text = nodes.Next (rest))
        {
            std::string_view value = text->value;
            texts.Set (text->name, NodeReader::TakeText (value));
        }
        version.texts.Set (table->name, std::move (texts));
    }
}

void readTranslations (const NodeReader& nodes, std::string_view variables, CuVersionResource& version)
{
    while (const auto variable = nodes.Next (variables))
    {
        CuByteReader reader (variable->value);
        while (variable->name == "Translation" && reader.Left () >= 4)
        {
            const auto language = reader.Get<std::uint16_t> (), codePage = reader.Get<std::uint16_t> ();
            version.translations.push_back ({language, codePage});
        }
    }
}
}

std::optional<CuVersionResource> CuVersionResource::Load (std::string_view path)
{
    const std::string bytes = ProgramFile (path).ReadVersion ();
    const NodeReader nodes (bytes);
    std::string_view rest = bytes;
    const auto root = nodes.Next (rest);
    if (!root)
        return std::nullopt;
    CuByteReader fixed (root->value);
    if (fixed.Get<std::uint32_t> () != FixedInfoMagic)
        return std::nullopt;
    fixed.GetBytes (4);
    CuVersionResource version;
    version.fileVersion = readVersion (fixed);
    version.productVersion = readVersion (fixed);
    if (!fixed.Ok ())
        return std::nullopt;
    std::string_view children = root->children;
    while (const auto child = nodes.Next (children))
        if (child->name == "StringFileInfo")
            readTexts (nodes, child->children, version);
        else if (child->name == "VarFileInfo")
            readTranslations (nodes, child->children, version);
    return version;
}
