// Writes cabinets as their makers do, in every format and of every kind.
#pragma once

#include "archive/CuArc.h"
#include "archive/CuArcIO.h"
#include "archive/CuZip.h"
#include "archive/CwQtk.h"
#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "platform/files/files.h"
#include "settings/CuSettings.h"

#include <initializer_list>
#include <string>
#include <string_view>
#include <tuple>

namespace makers
{
using namespace CwQtk;
using namespace std::string_literals;

// Writes descriptors as the makers of cabinets do, in every format.
class Writer : public CuByteWriter
{
public:
    explicit Writer (std::uint16_t format) : format (format) {}

    const std::uint16_t format;

    void Word (std::uint16_t value) { Put (value); }
    void Numbers (std::initializer_list<std::uint32_t> values)
    {
        for (const std::uint32_t value : values)
            Put (value);
    }
    void Texts (std::initializer_list<std::string_view> texts)
    {
        for (const std::string_view text : texts)
            PutText (text);
    }
    void Wide (std::u16string_view text)
    {
        PutWide (text);
        Word (0);
    }
    void Length (std::size_t length, std::uint16_t longSince)
    {
        format < longSince ? Put (static_cast<std::uint16_t> (length)) : Put (static_cast<std::uint32_t> (length));
    }
    void TextList (std::initializer_list<std::u16string_view> texts)
    {
        Writer list (format);
        for (const std::u16string_view text : texts)
            if (format < 15)
                list.PutText (std::string (text.begin (), text.end ()));
            else
                list.Wide (text);
        if (texts.size () > 0)
            list.PutBytes (std::string (format < 15 ? 1 : 2, '\0'));
        Length (list.Data ().size (), 13);
        PutBytes (list.Data ());
    }
    void TextOrBlock (std::string_view data)
    {
        if (format < 15)
            return PutText (data);
        Put (static_cast<std::uint32_t> (data.size ()));
        PutBytes (data);
    }
    void Icon (std::string_view icon)
    {
        Length (icon.size (), 15);
        PutBytes (icon);
    }
};

struct Cabinet
{
    std::uint16_t format = 15;
    Kind kind = Kind::Component;
    std::string section;
    std::string script = "Echo  Hällo\r\n";
    std::uint32_t checksum = 0; // 0: the right one
    bool isDescribed = true;
    std::uint16_t type = 4;
};

inline std::string payloadOf (const Cabinet& cabinet)
{
    Writer w (cabinet.format);
    w.Word (static_cast<std::uint16_t> (cabinet.kind));
    if (cabinet.format >= 12)
    {
        w.PutBytes (std::string (16, 'x'));
        w.Texts ({"1", "2", "3", "4", "5", "6", "7", "8"});
    }
    w.PutText ("text");
    w.Word (2);
    w.Numbers ({21, 22});
    w.Texts ({
        "{guid}",
        "Company",
        "Author",
        "DE|EN",
    });
    w.Numbers ({7, 8, 9});
    w.TextList ({u"DEAWerkzeuge", u"ENBTools"});
    w.TextList ({u"DEATitel", u"ENATitle"});
    w.TextList ({});
    w.TextList ({u"FRARemarque"});
    w.Word (3);
    for (const auto& [id, name, flags] : {std::tuple (1, "install", 0), {0xFFFF, "", 0}, {2, "user", 1}})
    {
        w.Word (id);
        w.PutText (name);
        w.Word (flags);
    }
    w.TextOrBlock ("one");
    w.TextOrBlock ("two");
    w.Word (3);
    w.PutBytes ("???");
    w.Icon ("icon");
    w.Word (2);
    w.PutText ("b.txt");
    w.TextOrBlock ("second");
    w.PutText ("A.qtz");
    w.TextOrBlock (cabinet.script);
    w.Word (1);
    w.Word (5);
    w.PutText ("five");
    w.Word (1);
    w.Texts ({"x", "y", "z"});
    w.Word (6);
    if (cabinet.format >= 14)
    {
        w.Numbers ({1});
        w.Wide (u"Section");
        w.Wide (u"Name|Wert\\|e|Other|");
        w.Numbers ({2});
        w.Wide (u"a|1");
        w.Wide (u"");
    }
    w.PutBytes (cabinet.section);
    return w.Data ();
}

class CabinetIO : public CuArcIO
{
public:
    explicit CabinetIO (const Cabinet& cabinet) : cabinet_ (cabinet) {}

    bool HeaderWritten () override
    {
        if (!cabinet_.isDescribed)
            return true;
        const CuBlowFish cipher (CuBuiltinKey (CuKey::Cabinet));
        const std::string payload = payloadOf (cabinet_);
        CuZipPacker packer;
        const std::string packed (packer.Pack (payload));
        const std::string stored = cipher.Pack (packed, CuEnvelope::With);

        const bool isWide = cabinet_.format >= 15;
        const auto add = [&] (std::uint32_t seed, std::string_view text)
        { return isWide ? CuCrc32WideLower (seed, text) : CuCrc32NoCase (seed, text); };
        const std::uint32_t checksum = cabinet_.checksum ? cabinet_.checksum : add (add (0, "echohällo"), "second");

        CuByteWriter start, table, identity;
        start.Put (cabinet_.format);
        table.PutText ("Silent");
        table.PutText ("Y");
        table.PutBytes ("\0"s);
        if (cabinet_.format < 12)
        {
            identity.PutText ("C:\\Source");
            identity.Data ().resize (80);
            identity.Put (100u);
            identity.Put (checksum);
        }
        else
            for (const std::uint32_t number : {101u, 100u, checksum, 3u, 4u, 5u, 6u})
                identity.Put (number);
        const std::string sealed = cipher.Pack (identity.Data (), CuEnvelope::With);

        CuArcCheckedOutput lengths (*this);
        return BeginBlock (CuArcFormat::Tag ("LRCS")) && Write (start.Data ()) &&
               (cabinet_.format < 12 || WriteChecked (sealed)) &&
               lengths.Put (static_cast<std::uint16_t> (table.Data ().size ()),
                            static_cast<std::uint32_t> (payload.size ()), static_cast<std::uint32_t> (packed.size ()),
                            static_cast<std::uint32_t> (stored.size ())) &&
               lengths.End () && Write ("\0\0\0\0"s) && Write (table.Data ()) &&
               (cabinet_.format >= 12 || Write (sealed)) && WriteChecked (stored) && EndBlock ();
    }

private:
    bool WriteChecked (std::string_view data)
    {
        CuArcCheckedOutput output (*this);
        return output.Write (data) && output.End ();
    }

    const Cabinet& cabinet_;
};

inline bool write (const std::string& file, const Cabinet& cabinet)
{
    platform::createDirectory ({"C:\\in"});
    CuArcEntries entries;
    for (const char* const name : {"Files\\tool.txt", "Other\\note.txt"})
    {
        const std::string source = "C:\\in\\"s + (name + 6);
        platform::File ({source},
                        {.access = platform::Access::Write, .disposition = platform::Disposition::CreateAlways})
            .write (name);
        entries.push_back ({.source = source, .name = name});
    }
    CabinetIO io (cabinet);
    return CuArc::Create (file, entries, {.type = cabinet.type}, &io);
}

inline std::string dialogSection (std::uint16_t format, const std::string& linked = "FIRST")
{
    Writer w (format);
    w.Word (1);
    w.TextList ({u"ENAHead"});
    w.TextList ({});
    w.Word (3);
    w.Word (1);
    w.Texts ({"p", "q"});
    w.Word (1);
    w.PutText ("First");
    for (const int number : {1, 2, 3})
        w.Word (number);
    for (int i = 0; i < 4; ++i)
        w.TextList ({u"ENAItem"});
    w.Icon ("ico");
    w.Word (1);
    w.Word (4);
    w.Word (5);
    w.PutText (linked);
    w.Word (1);
    w.PutText ("First");
    w.PutBytes ("\0"s);
    w.Texts ({"a|b", "", "c", "d", "e", "f", "g"});
    w.PutBytes (std::string (58, 'n'));
    w.Texts ({"last", "-", "-", "-"});
    w.PutBytes ("\1");
    return w.Data ();
}

inline std::string functionSection (std::uint16_t format)
{
    Writer w (format);
    w.Word (10);
    w.TextList ({u"ENATitle"});
    w.Texts ({"one", "", "three"});
    w.TextList ({});
    w.TextList ({});
    w.PutBytes ("\1\0"s);
    w.Texts ({"four", "five"});
    w.Numbers ({1, 2, 1});
    w.PutText ("sName");
    w.TextList ({u"ENACaption"});
    w.TextList ({});
    w.Word (9);
    w.Numbers ({3, 4});
    w.PutText ("LiS");
    w.Numbers ({9});
    return w.Data ();
}

inline std::string deploymentSection (std::uint16_t format, std::uint16_t version)
{
    Writer w (format);
    w.Word (version);
    w.Numbers ({77});
    w.TextOrBlock ("text");
    if (version >= 15)
    {
        w.Numbers ({4});
        w.PutBytes ("data");
    }
    w.Numbers ({1});
    w.Texts ({"a", "b", "c", "d"});
    w.Numbers ({1, 2});
    w.Texts ({"e", "f"});
    w.Numbers ({1});
    w.Texts ({"k", "v"});
    w.Numbers ({1});
    w.PutText ("name");
    w.Numbers ({1});
    w.PutText ("n");
    w.Numbers ({5, 1});
    w.Texts ({"1", "2", "3", "4"});
    w.Numbers ({6});
    w.Texts ({"5", "6", "7", "8", "9"});
    w.PutBytes ("further lists");
    return w.Data ();
}
}
