// What is in files: whole files of bytes and of text, and the encoding of new text files.
#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "files/CuDrive.h"
#include "files/CuFile.h"
#include "files/CuFileIn.h"
#include "files/CuFileOut.h"
#include "files/CuFileTarget.h"
#include "files/CuPath.h"
#include "files/CuReplaceFile.h"
#include "platform/files/plainContent.h"
#include "script/value/CwSBinary.h"

#include <algorithm>

namespace
{
// By the numbers that scripts know. Where several are asked for, the first one holds.
constexpr std::pair<std::int64_t, CuTextEncoding> encodings[] {{4, CuTextEncoding::Ansi},
                                                               {8, CuTextEncoding::Oem},
                                                               {16, CuTextEncoding::Utf16Le},
                                                               {32, CuTextEncoding::Utf16Be},
                                                               {64, CuTextEncoding::Utf8}};

constexpr std::size_t block = 1 << 20;

void appendLine (CuStrVar& text, std::string_view line, bool hasLineFeeds)
{
    if (hasLineFeeds)
    {
        text.Append (line);
        return text.Append ("\n");
    }
    if (line.find ('\n') == line.npos)
        text.Append (line);
    else
    {
        CuStrVar lines (line);
        lines.ToCrLf ();
        text.Append (lines.Peek ());
    }
    text.Append ("\r\n");
}

bool writeLines (std::string_view path, bool append, CuTextEncoding encoding, std::span<const std::string_view> lines,
                 std::string_view replaced = {})
{
    CuFileOut file;
    file.SetSharedLog (append);
    file.SetReplaced (replaced);
    file.SetStart (lines.empty () ? "" : lines[0]);
    if (!file.Open (path, append, encoding))
        return false;
    for (const std::string_view line : lines)
    {
        appendLine (file.Pending (), line, file.HasLineFeeds ());
        const bool isPiece = !append && file.Pending ().Peek ().size () > block; // what is added stays together
        if (isPiece && !file.Flush ())
            return false;
    }
    return file.Flush () && file.Close ();
}

// A new file is there, or takes the place of the old one, once all of it is written.
bool replaceLines (const std::string& path, CuTextEncoding encoding, std::span<const std::string_view> lines)
{
    std::size_t size = 0;
    for (const std::string_view line : lines)
        size += line.size ();
    if (size <= block) // more is better written piece by piece
        return CuFile::ReplaceText (
            path,
            [&] (bool hasLineFeeds)
            {
                CuStrVar text;
                for (const std::string_view line : lines)
                    appendLine (text, line, hasLineFeeds);
                return text.Detach ();
            },
            encoding, platform::Flush::Never);
    std::optional<std::string> fresh;
    if (!CuDrive::IsStream (path))
    {
        const CuMsgSuppress quiet;
        const auto full = CuPath::FullPathWide (path);
        fresh = full ? CuFile::MakeBeside (*full) : std::nullopt;
    }
    if (!fresh || !CuPathExists (*fresh)) // its directory takes no further file
        return writeLines (path, false, encoding, lines);
    if (writeLines (*fresh, false, encoding, lines, path) && CuFile::ReplaceBy (path, *fresh))
        return true;
    const CuMsgSuppress quiet;
    CuDrive::DeleteFile (*fresh);
    return false;
}

// Adds lines to a list. Empty ones at the end of the file are none.
class LineList
{
public:
    explicit LineList (CwSList& list) : list_ (list) {}

    void Add (std::string_view line)
    {
        if (line.empty ())
        {
            ++empty_;
            return;
        }
        for (; empty_ > 0; --empty_)
            list_.AddPiece ({});
        list_.AddPiece (line);
    }

private:
    CwSList& list_;
    std::size_t empty_ = 0;
};

bool readLines (std::string_view path, bool isLenient, CwSList& list)
{
    CuFileIn file;
    file.SetLenient (isLenient);
    LineList lines (list);
    if (file.Open (path))
        while (file.ReadLine ())
        {
            // From here on, a list that grows would be moved again and again. But longer lines may follow upon short
            // ones.
            constexpr std::uint64_t many = 1000, most = 1'000'000;
            if (file.LineNumber () == many)
                list.Reserve (std::min (file.ExpectedLines (), most));
            lines.Add (file.Line ());
        }
    if (file.HasFailed ())
        list.Clear ();
    return !file.HasFailed ();
}

// With the values in the places of their names, which may bring further lines.
bool readLinesWith (const CuNameValueList& variables, std::string_view path, bool isLenient, CwSList& list)
{
    const auto text = CuFile::ReadAllLines (
        path, {.lenient = isLenient, .open = "(*", .close = "*)", .variables = &variables, .spacing = true});
    LineList lines (list);
    std::string_view rest = text ? *text : std::string_view ();
    while (!rest.empty ())
    {
        const std::size_t end = std::min (rest.find ('\n'), rest.size ());
        lines.Add (rest.substr (0, end));
        rest.remove_prefix (std::min (end + 1, rest.size ()));
    }
    return text.has_value ();
}
}

bool Func_ReadBinaryFile (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    std::string& bytes = call.result.Create<CwSBinary> ().Data ();
    if (call.checkOnly)
        return true;
    CuFileB file;
    const auto size = file.Open (path) ? file.MeasureSize () : std::nullopt;
    if (!size)
        return false;
    if (*size > 0xFFFFFFFF)
        return CuFail (14761,
                       {"Die Datei \"[*]\" ist zu groß, um sie als Ganzes zu lesen.",
                        "The file \"[*]\" is too large to be read as a whole."},
                       path);
    auto content = file.ReadAlloc (*size);
    if (content)
        bytes = std::move (*content);
    return content && file.Close ();
}

bool Func_WriteBinaryFile (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    return call.checkOnly ||
           CuFile::ReplaceContent (path, call[1].Get<CwSBinary> ().Data (), platform::Flush::OverOld);
}

bool Func_ReadTextFile (CwSCall& call)
{
    constexpr std::int64_t convertUnicode = 16;
    const auto flags = call.UInt32 (1);
    const std::string path = CwSPath (call, 0);
    CwSList& list = call.result.Create<CwSMultiSz> ();
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const bool isLenient = *flags & convertUnicode;
    return call.Has (2) ? readLinesWith (call[2].Get<CwSMap> ().ToNameValueList (), path, isLenient, list)
                        : readLines (path, isLenient, list);
}

bool Func_WriteTextFile (CwSCall& call)
{
    constexpr std::int64_t create = 1, append = 2;
    const auto flags = call.UInt32 (2, create);
    const std::string path = CwSPath (call, 0);
    if (!flags || call.checkOnly)
        return flags.has_value ();
    const auto* const asked =
        std::ranges::find_if (encodings, [&] (const auto& entry) { return *flags & entry.first; });
    const CuTextEncoding encoding = asked == std::end (encodings) ? CuTextEncoding::Default : asked->second;
    const std::vector<std::string_view> lines = CwSTexts (call, 1);
    return *flags & append ? writeLines (path, true, encoding, lines) : replaceLines (path, encoding, lines);
}

bool Func_AppendTextLine (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    const std::string_view line = call.Text (1);
    if (call.checkOnly)
        return true;
    CuFileOut file;
    file.SetSharedLog (true); // scripts write their logs this way
    file.SetStart (line);
    if (!file.Open (path, true))
        return false;
    file.Pending ().Assign (line);
    if (!line.empty () && !line.ends_with ('\n'))
        file.Pending ().Append ("\n");
    return file.Flush () && file.Close ();
}

bool Func_SetDefTextfileEncoding (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const std::int64_t wanted = call.Integer (0);
    const auto* const found = std::ranges::find (encodings, wanted, [] (const auto& entry) { return entry.first; });
    if (found == std::end (encodings))
        return CuFail (14761,
                       {"Das Encoding [*] wird von diesem Programm nicht unterstützt.",
                        "The encoding [*] is not supported by this program."},
                       wanted);
    CuFileOut::SetDefaultEncoding (found->second);
    return true;
}

bool Func_GetDefTextfileEncoding (CwSCall& call)
{
    const auto* const found =
        std::ranges::find (encodings, CuFileOut::DefaultEncoding (), [] (const auto& entry) { return entry.second; });
    return call.Return (call.checkOnly ? 0 : found->first);
}
