#include "base/CuMemFmt.h"

#include "base/CuBytes.h"
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "platform/text.h"

#include <algorithm>
#include <array>
#include <vector>

namespace
{
constexpr std::array<std::uint32_t, 3> headerWords {0x4368756E, 0x6B4D656D, 0x12345678};
constexpr std::string_view defaultChunk = "Data";

enum Type : std::uint8_t
{
    Chunk = 1,
    Bool,
    Word = 5,
    Dword = 6,
    Str = 8,
    Mem = 9,
    EndOfData = 127
};

struct TypeInfo
{
    const char* name;
    std::size_t payload; // where the item does not say it itself
};

constexpr std::array<TypeInfo, 12> types {{
    {"", 0},
    {"T_CHUNK", 0},
    {"T_BOOL", 1},
    {"T_BYTE", 1},
    {"T_CHAR", 2},
    {"T_WORD", 2},
    {"T_DWORD", 4},
    {"T_QWORD", 8},
    {"T_STR", 0},
    {"T_MEM", 0},
    {"T_FILETIME", 8},
    {"T_ABS_TIME", 9},
}};

std::string typeName (std::uint8_t type)
{
    if (type == EndOfData)
        return CuFormat ({"<Ende des Datenbereichs>", "<end of data memory>"});
    return type >= Chunk && type < types.size () ? types[type].name : std::to_string (type);
}

bool failBehindEnd (int id)
{
    return CuFail (id, {"Das Programm greift auf Daten hinter dem Datenbereich zu.",
                        "The program tries to access data after the end of the assigned memory."});
}

bool failNothingAttached (int id)
{
    return CuFail (id, {"Interner Fehler: Es wurden noch keine Binärdaten gesetzt.",
                        "Internal error: no binary data were added yet."});
}

void putSizedText (CuByteWriter& out, std::u16string_view text)
{
    out.Put (static_cast<std::uint32_t> (2 * (text.size () + 1)));
    out.PutWide (text);
    out.Put<std::uint16_t> (0);
}

// A text ends with the NUL that its size counts; without one it would run on into foreign memory.
std::string getSizedText (CuByteReader& in)
{
    const auto size = in.Get<std::uint32_t> ();
    const std::u16string text = in.GetWide (size / 2);
    const std::size_t end = text.find (u'\0');
    if (size % 2 != 0 || end == std::u16string::npos)
        in.Fail ();
    return platform::fromUtf16 (std::u16string_view (text).substr (0, end));
}

struct ChunkHeader
{
    std::string name;
    std::uint32_t version = 0;
    std::vector<std::uint32_t> satisfies;

    explicit ChunkHeader (CuByteReader& in) : name (getSizedText (in)), version (in.Get<std::uint32_t> ())
    {
        for (auto count = in.Get<std::uint32_t> (); count > 0 && in.Ok (); --count)
            satisfies.push_back (in.Get<std::uint32_t> ());
    }

    bool serves (std::uint32_t wanted) const
    {
        return version <= wanted || std::find (satisfies.begin (), satisfies.end (), wanted) != satisfies.end ();
    }
};

// Moves behind the payload of an item; false for a type that nobody knows.
bool passPayload (CuByteReader& in, std::uint8_t type)
{
    if (type == Str || type == Mem)
        in.GetBytes (in.Get<std::uint32_t> ());
    else if (type > Chunk && type < types.size ())
        in.GetBytes (types[type].payload);
    else
        return false;
    return true;
}

void set (bool* answer, bool value)
{
    if (answer)
        *answer = value;
}
}

void CuMemFmt::Begin (std::string_view leading)
{
    CuByteWriter out;
    out.PutBytes (leading);
    for (const std::uint32_t word : headerWords)
        out.Put (word);
    written_ = std::move (out.Data ());
    chunkBegun_ = ended_ = false;
}

void CuMemFmt::BeginChunk (std::string_view name, std::uint32_t version, std::span<const std::uint32_t> satisfies)
{
    CuByteWriter payload;
    putSizedText (payload, platform::toUtf16 (name.empty () ? defaultChunk : name));
    payload.Put (version);
    payload.Put (static_cast<std::uint32_t> (satisfies.size ()));
    for (const std::uint32_t older : satisfies)
        payload.Put (older);
    chunkBegun_ = true;
    PutItem (Chunk, payload.Data ());
}

// Writing ends any reading, and goes on where the data ended.
void CuMemFmt::PutItem (std::uint8_t type, std::string_view payload)
{
    if (!chunkBegun_)
        BeginChunk ();
    rest_.reset ();
    if (ended_)
        written_.pop_back ();
    ended_ = false;
    written_ += static_cast<char> (type);
    written_ += payload;
}

void CuMemFmt::PutBool (bool value)
{
    PutItem (Bool, std::string_view (value ? "\1" : "\0", 1));
}

void CuMemFmt::PutU16 (std::uint16_t value)
{
    CuByteWriter payload;
    payload.Put (value);
    PutItem (Word, payload.Data ());
}

void CuMemFmt::PutU32 (std::uint32_t value)
{
    CuByteWriter payload;
    payload.Put (value);
    PutItem (Dword, payload.Data ());
}

void CuMemFmt::PutStr (std::string_view text)
{
    PutStrW (platform::toUtf16 (text));
}

void CuMemFmt::PutStrW (std::u16string_view text)
{
    CuByteWriter payload;
    putSizedText (payload, text);
    PutItem (Str, payload.Data ());
}

void CuMemFmt::End ()
{
    if (!ended_)
        written_ += static_cast<char> (EndOfData);
    ended_ = true;
}

std::string_view CuMemFmt::Data ()
{
    End ();
    return written_;
}

void CuMemFmt::Clear ()
{
    Begin ();
    rest_.reset ();
    copy_.clear ();
}

bool CuMemFmt::Attach (int id, std::string_view memory)
{
    rest_.reset ();
    CuByteReader in (memory);
    for (const std::uint32_t word : headerWords)
        if (in.Get<std::uint32_t> () != word)
            return CuFail (id, {"Der Speicherbereich enthält keine strukturierten Binärdaten.",
                                "The memory does not contain structured binary data."});
    rest_ = in.GetBytes (in.Left ());
    return true;
}

bool CuMemFmt::AttachCopy (int id, std::string_view memory)
{
    copy_ = std::string (memory);
    return Attach (id, copy_);
}

bool CuMemFmt::AtEnd () const noexcept
{
    return rest_->starts_with (static_cast<char> (EndOfData));
}

bool CuMemFmt::SkipToChunk (int id, bool* atEnd)
{
    CuByteReader in (*rest_);
    while (true)
    {
        rest_ = rest_->substr (rest_->size () - in.Left ());
        if (AtEnd () && atEnd)
            return *atEnd = true;
        const auto type = in.Get<std::uint8_t> ();
        if (!in.Ok () || type == EndOfData)
            return failBehindEnd (id);
        if (type == Chunk)
            return true;
        if (!passPayload (in, type))
            return CuFail (id, {"Unbekannte Datentyp-Id [*] gefunden.", "Found an unknown datatype id [*]."}, type);
        if (!in.Ok ())
            return failBehindEnd (id);
    }
}

bool CuMemFmt::OpenChunk (int id, std::string_view name, std::uint32_t minimum, std::uint32_t maximum,
                          std::uint32_t& version, bool* atEnd, bool* otherName)
{
    if (name.empty ())
        name = defaultChunk;
    version = 0;
    set (atEnd, false);
    set (otherName, false);
    if (!rest_)
        return failNothingAttached (id);
    if (AtEnd () && !atEnd)
        return CuFail (id,
                       {"Fehlender Datenbereich \"[*]\" am Ende der Binärdaten.",
                        "Missing data chunk \"[*]\" at the end of the binary data."},
                       name);
    if (!SkipToChunk (id, atEnd))
        return false;
    if (atEnd && *atEnd)
        return true;

    CuByteReader in (rest_->substr (1));
    const ChunkHeader header (in);
    if (!in.Ok ())
        return failBehindEnd (id);
    version = header.version;
    if (!CuStrIEqual (header.name, name))
    {
        set (otherName, true);
        return otherName || CuFail (id,
                                    {"Erwarte den Datenbereich \"[*]\", gefunden wurde aber \"[*]\".",
                                     "Expecting data chunk \"[*]\", but found \"[*]\"."},
                                    name, header.name);
    }
    if (version < minimum)
        return CuFail (
            id,
            {"Der Datenbereich \"[*]\" liegt in der Version [*] vor, für dieses Programm wird aber "
             "mindestens Version [*] benötigt.\nBitte aktualisieren Sie die Quelle dieser Daten (also z.B. "
             "das Programm, das die Daten gesendet hat, etc).",
             "Version [2] of the data chunk \"[1]\" is expired, the chunk cannot be processed by this "
             "program, since it requires at least version [3].\nPlease update the source of the data (e.g. "
             "the program which has sent this data)."},
            header.name, version, minimum);
    if (!header.serves (maximum))
        return CuFail (id,
                       {"Der Datenbereich \"[*]\" liegt in der Version [*] vor, dieses Programm kann aber maximal "
                        "Version [*] der Daten verarbeiten.\nBitte installieren Sie eine aktuelle Version dieses "
                        "Programms.",
                        "Version [2] of the data chunk \"[1]\" is unknown to this program. The maximum version "
                        "supported by this program is [3].\nPlease install a more recent version of this program."},
                       header.name, version, maximum);
    rest_ = in.GetBytes (in.Left ());
    return true;
}

bool CuMemFmt::NextChunk (int id, std::string& name, std::uint32_t& version, bool* atEnd)
{
    name.clear ();
    version = 0;
    set (atEnd, false);
    if (!rest_)
        return failNothingAttached (id);
    if (AtEnd () && !atEnd)
        return CuFail (id, {"Fehlender Datenbereich am Ende der Binärdaten.",
                            "Missing data chunk at the end of the binary data."});
    if (!SkipToChunk (id, atEnd))
        return false;
    if (atEnd && *atEnd)
        return true;

    CuByteReader in (rest_->substr (1));
    ChunkHeader header (in);
    if (!in.Ok ())
        return failBehindEnd (id);
    name = std::move (header.name);
    version = header.version;
    return true;
}

// The position moves only when the whole item was there.
template <class Value, class Read>
bool CuMemFmt::GetItem (int id, std::uint8_t type, Value& value, Read read)
{
    if (!rest_)
        return failNothingAttached (id);
    CuByteReader in (*rest_);
    const auto foundType = in.Get<std::uint8_t> ();
    if (in.Ok () && foundType != type)
        return CuFail (
            id,
            {"Das Programm erwartet Daten vom Typ [*], gefunden wurden aber Daten vom Typ [*].\nDer Zugriff "
             "muß abgebrochen werden.",
             "The program expects data of type [*], but found data of type [*].\nAccess cancelled."},
            typeName (type), typeName (foundType));
    Value found = read (in);
    if (!in.Ok ())
        return failBehindEnd (id);
    value = std::move (found);
    rest_ = in.GetBytes (in.Left ());
    return true;
}

bool CuMemFmt::GetBool (int id, bool& value)
{
    return GetItem (id, Bool, value, [] (CuByteReader& in) { return in.Get<std::uint8_t> () == 1; });
}

bool CuMemFmt::GetU16 (int id, std::uint16_t& value)
{
    return GetItem (id, Word, value, [] (CuByteReader& in) { return in.Get<std::uint16_t> (); });
}

bool CuMemFmt::GetU32 (int id, std::uint32_t& value)
{
    return GetItem (id, Dword, value, [] (CuByteReader& in) { return in.Get<std::uint32_t> (); });
}

bool CuMemFmt::GetStr (int id, std::string& text)
{
    return GetItem (id, Str, text, getSizedText);
}

bool CuMemFmt::GetMem (int id, std::string& bytes)
{
    return GetItem (id, Mem, bytes,
                    [] (CuByteReader& in) { return std::string (in.GetBytes (in.Get<std::uint32_t> ())); });
}
