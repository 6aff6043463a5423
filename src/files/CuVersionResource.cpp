/*
 * Reads the version resource of a program file into two numbers, a list of translations and tables
 * of texts. Load fetches the bytes, checks the fixed part in the root node and hands the two known
 * kinds of children to readTexts and readTranslations. All of them take nodes with
 * NodeReader::Next, whose views point into the bytes held by Load and are good only as long as
 * these. A damaged node further down just ends its list; a damaged root or fixed part gives
 * nothing at all.
 */
#include "files/CuVersionResource.h"

#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "files/CuPath.h"
#include "files/CuProgramFile.h"
#include "platform/text.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t FixedInfoMagic = 0xFEEF04BD;
constexpr std::uint32_t VersionType = 16;
constexpr std::size_t LongestVersion = 0xFFFF;

// The version is a tree of named values, each aligned to four bytes.
struct Node
{
    std::string name;
    bool isText;
    std::string_view value;
    std::string_view children;
};

// Keeps the whole resource beside the list at hand, because alignment is counted from the start of
// the whole. Each list given to Next must therefore be a view into it.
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
        // The header alone takes 6 bytes. A smaller length would make the subtraction below wrap,
        // and a length of 0 would never shorten the list. An empty list ends here too.
        if (!header.Ok () || length < 6 || length > list.size ())
            return std::nullopt;
        std::string_view rest = list.substr (6, length - 6);
        list.remove_prefix (length);

        // The values in braces are evaluated in order, and TakeText moves "rest" behind the name,
        // from where the value is aligned.
        Node node {TakeText (rest), isText, {}, {}};
        Align (rest);
        // Texts count their value in characters of two bytes: 5 means 10 bytes.
        if (isText)
            valueLength *= 2;
        node.value = rest.substr (0, valueLength);
        // By the size really taken: substr has cut a value that claims more than is left.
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
        // The zero at the end is taken as well, so what is left begins right behind it.
        bytes = bytes.substr (bytes.size () - reader.Left ());
        return platform::fromUtf16 (text);
    }

private:
    void Align (std::string_view& rest) const
    {
        const std::size_t position = rest.data () - all_.data ();
        // Position 6 skips 2 bytes, position 8 none. At the end of a list there may be fewer left
        // than the padding wants.
        rest.remove_prefix (std::min ((4 - position % 4) % 4, rest.size ()));
    }

    std::string_view all_;
};

std::uint64_t readVersion (CuByteReader& reader)
{
    // Read in a statement of its own, since the operands of | have no fixed order. Version
    // 10.0.19041.1 is 0x000A0000 and then 0x4A610001.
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
        // Pairs of four bytes: a value of 10 gives two, and the last 2 bytes are left alone.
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
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    // Without a full path the bytes are empty, and Next finds no root.
    const std::string bytes = full ? CuProgramFile (*full).Resource (VersionType, LongestVersion) : std::string ();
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
    // Asked once for all the reads above; numbers from a part that was too short are thrown away
    // here.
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
