#include "settings/CwCfgWriter.h"

#include "base/CuFormat.h"
#include "platform/names.h"
#include "settings/CwCfgReader.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

namespace
{
using Block = CwCfgMessage::Block;

std::string escaped (std::string_view text)
{
    constexpr std::string_view characters = "\t\n\r\"\\", names = "tnr\"\\";
    std::string result;
    for (const char c : text)
        if (const std::size_t known = characters.find (c); known != std::string_view::npos)
            (result += '\\') += names[known];
        else
            result += c;
    return result;
}

// How much of a text stands on its first line: up to a line feed, or to a place where people would break it.
std::size_t pieceLength (std::string_view text, std::size_t length)
{
    if (text.size () <= length)
        return text.size ();
    const std::string_view piece = text.substr (0, length);
    if (const std::size_t lineFeed = piece.find ('\n'); lineFeed != std::string_view::npos)
        return lineFeed + 1;
    std::size_t end = piece.find_last_of (" \t\r+-/");
    if (end == std::string_view::npos)
        return length;
    end = text.find_first_not_of (' ', end + 1);
    return std::min (end, text.size ());
}

class MessageWriter
{
public:
    explicit MessageWriter (const CwCfgNodes<CwCfgMessage>& messages) : messages_ (messages)
    {
        for (const CwCfgMessage& message : messages)
        {
            idLength_ = std::max (idLength_, message.name.size ());
            hasEnglish_ = hasEnglish_ || message.english;
        }
    }

    std::string Write ()
    {
        text_ = std::string (CwCfgMessageBlock) + "\n\n";
        for (auto message = messages_.begin (); message != messages_.end (); ++message)
        {
            const auto next = std::next (message);
            if (message->block == Block::First || message->block == Block::FirstOfWizard)
                WriteBlockStart (message);
            WriteText ("MSG_DE", message->name, message->german, message->germanQualifiers);
            if (message->english) // an empty one would hide the German text from English readers
                WriteText ("MSG_EN", message->name, message->english, message->englishQualifiers);
            if (hasEnglish_)
                text_ += '\n';
            if (message->block != Block::None && (next == messages_.end () || next->block != Block::Further))
                text_ += "// SCEnd\n\n";
        }
        return text_ += hasEnglish_ ? "]\n" : "\n]\n";
    }

private:
    using Shortcuts = std::multiset<std::string>;
    using Iterator = decltype (std::declval<const CwCfgNodes<CwCfgMessage>&> ().begin ());

    void WriteBlockStart (Iterator first)
    {
        text_ += first->block == Block::First ? "// SCStart\n" : "// SCStart Wizard\n";
        Shortcuts german, english;
        auto message = first;
        do
        {
            AddShortcut (german, message->german);
            AddShortcut (english, message->english);
        } while (++message != messages_.end () && message->block == Block::Further);
        if (german.empty () && english.empty ())
            return;
        WriteShortcuts ("// DE: ", german);
        if (hasEnglish_)
            WriteShortcuts ("// EN: ", english);
    }

    static void AddShortcut (Shortcuts& letters, const std::optional<std::string>& text)
    {
        const std::size_t mark = text ? text->find ('&') : std::string::npos;
        const std::string_view rest =
            mark == std::string::npos ? std::string_view () : std::string_view (*text).substr (mark + 1);
        if (!rest.empty () && rest[0] >= ' ')
            letters.insert (CuStrUpperCopy (rest.substr (0, platform::nameCharLength (rest))));
    }

    void WriteShortcuts (std::string_view start, const Shortcuts& letters)
    {
        text_ += start;
        for (const std::string& letter : letters)
            text_ += letter;
        text_ += '\n';
    }

    void WriteText (std::string_view language, std::string_view id, const std::optional<std::string>& text,
                    std::uint32_t qualifiers)
    {
        constexpr std::size_t lineLength = 103, shortest = 40;
        const std::size_t column = idLength_ + 10,
                          length = std::max (lineLength - std::min (idLength_, lineLength), shortest);
        std::string start = CuFormat ("[*] ([*],", language, id);
        std::string_view rest = text ? std::string_view (*text) : std::string_view ();
        do
        {
            start.resize (column, ' ');
            const std::string_view piece = rest.substr (0, pieceLength (rest, length));
            rest.remove_prefix (piece.size ());
            text_ += start + '"' + escaped (piece) + (rest.empty () ? "\")" : "\"\n");
            start.clear ();
        } while (!rest.empty ());
        for (std::size_t bit = 0; bit < std::size (CwCfgMessage::qualifierNames); ++bit)
            if (qualifiers & 1u << bit)
                (text_ += ' ') += CwCfgMessage::qualifierNames[bit];
        text_ += '\n';
    }

    const CwCfgNodes<CwCfgMessage>& messages_;
    std::string text_;
    std::size_t idLength_ = 0;
    bool hasEnglish_ = false;
};
}

std::string CwCfgMessageText (const CwCfgNodes<CwCfgMessage>& messages)
{
    return messages.IsEmpty () ? std::string () : MessageWriter (messages).Write ();
}

std::string CwCfgSectionText (const CwCfgSection& section, std::string_view version, bool isItemMode)
{
    std::string text = section.comment + '[' + section.name + (section.isRaw ? "@" : "");
    if (!version.empty ())
        (text += '@') += version;
    text += "]\n";
    for (const CwCfgEntry& entry : section.entries)
        text += entry.comment + entry.name + (entry.value.starts_with ('=') ? "= " : "=") + entry.value + '\n';
    for (const CwCfgListItem& item : section.items)
    {
        text += item.comment;
        for (const char c : item.text)
            text.append (c == '=' && !section.isRaw && !isItemMode ? 2 : 1, c);
        text += '\n';
    }
    return text;
}
