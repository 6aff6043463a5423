#include "files/CuFileOut.h"

#include "base/CuChars.h"
#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileTarget.h"
#include "files/CuTempName.h"
#include "platform/ascii.h"
#include "platform/text.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <utility>

namespace
{
std::atomic<CuTextEncoding> defaultEncoding = CuTextEncoding::Ansi;

bool isInsideUtf8 (char c)
{
    return (static_cast<unsigned char> (c) & 0xC0) == 0x80;
}

// A file without a mark goes on as its last letters beyond ASCII are written. To look at all of it would take longer
// with each line that somebody appends to a log. A last line without an end may be one that another program is just
// writing, so it counts only where the others have no such letters. Default where there are none at all.
std::optional<CuTextEncoding> encodingAtEnd (CuFileB& file, std::uint64_t size)
{
    std::string block (1 << 16, '\0');
    std::optional<CuTextEncoding> unfinished;
    while (size > 0)
    {
        const std::size_t length = std::min<std::uint64_t> (size, block.size ());
        size -= length;
        const auto read =
            file.Seek (static_cast<std::int64_t> (size)) ? file.ReadSome (block.data (), length) : std::nullopt;
        if (!read)
            return std::nullopt;
        std::string_view piece (block.data (), *read);
        for (int i = 1; i < 4 && size > 0 && !piece.empty () && isInsideUtf8 (piece[0]); ++i, ++size)
            piece.remove_prefix (1); // the character began in the block before
        if (!unfinished)
        {
            const std::size_t lastLine = piece.rfind ('\n') + 1;
            const CuUnmarkedText last (piece.substr (lastLine));
            unfinished = last.IsAscii () ? CuTextEncoding::Default : last.Encoding ();
            piece = piece.substr (0, lastLine);
        }
        if (const CuUnmarkedText text (piece); !text.IsAscii ())
            return text.Encoding ();
    }
    return unfinished.value_or (CuTextEncoding::Default);
}
}

CuTextEncoding CuFileOut::DefaultEncoding () noexcept
{
    return defaultEncoding;
}

void CuFileOut::SetDefaultEncoding (CuTextEncoding encoding) noexcept
{
    defaultEncoding = encoding;
}

CuFileOut::~CuFileOut ()
{
    const CuMsgSuppress quiet;
    Close ();
}

bool CuFileOut::Open (std::string_view name, bool append, CuTextEncoding encoding)
{
    if (encoding < CuTextEncoding::Default || encoding > CuTextEncoding::Oem)
    {
        hasFailed_ = true;
        return CuFail (10225, {"Das angegebene Encoding [*] ist ungültig.", "The specified encoding [*] is invalid."},
                       static_cast<int> (encoding));
    }
    if (append || encoding != CuTextEncoding::Default)
        return Open (name, append, CuTextForm::New (encoding));
    CuTextForm form = CuTextForm::ToReplace (replaced_.empty () ? name : std::string_view (replaced_));
    if (replaced_.empty ()) // what is there goes away now
        form.FindLetters (name);
    return Open (name, append, form);
}

bool CuFileOut::Open (std::string_view name, bool append, const CuTextForm& form)
{
    const bool isClosed = Close ();
    form_ = form;
    form_.SuitProgram (start_);
    isOpen_ = isClosed && OpenFile (name, append);
    hasFailed_ = !isOpen_;
    return isOpen_;
}

bool CuFileOut::OpenFile (std::string_view name, bool append)
{
    constexpr int logRetries = 40;
    constexpr std::uint32_t logPause = 50;
    if (append && isSharedLog_ && form_.hasMark && !CuDrive::FileExists (name))
        MakeMarkedFile (name);
    if (!file_.Open ({.name = name,
                      .mode = append ? CuFileBOpenArgs::Append : CuFileBOpenArgs::Create,
                      .retries = isSharedLog_ ? logRetries : 0,
                      .pause = logPause,
                      .retryError = platform::error::sharingViolation,
                      .shared = isSharedLog_}))
        return false;
    if (!replaced_.empty ())
        file_.ShowAs (replaced_);
    const std::uint64_t size = append ? file_.Handle ().openedSize () : 0;
    isContinued_ = size > 0;
    return isContinued_ ? ReadForm (size) : file_.Write (form_.Mark ());
}

// Of several programs that want to begin a log, one makes it, with its mark; the others find it whole.
void CuFileOut::MakeMarkedFile (std::string_view name) const
{
    const CuMsgSuppress quiet;
    const std::string beside = CuPath::MakeTempName (CuTempName::Create, CuStuff::SplitDirFile (name).directory);
    CuFileB file;
    if (!file.Open (beside, CuFileBOpenArgs::ReadWrite) || !file.Write (form_.Mark ()) || !file.Close () ||
        !CuDrive::MoveFile (beside, name))
        CuDrive::DeleteFile (beside);
}

// What goes on stays as it is, whatever was asked for.
bool CuFileOut::ReadForm (std::uint64_t size)
{
    std::array<char, 4096> start;
    const auto length = isSharedLog_ || file_.Seek (0) // which is read from its start, and written at its end
                            ? file_.Handle ().read (start.data (), std::min<std::uint64_t> (size, start.size ()))
                            : std::nullopt;
    const std::string_view text (start.data (), length.value_or (0));
    auto form = length ? CuTextForm::Of (text, file_.Name ()) : std::nullopt;
    if (form)
        form->FindLineEnds (file_, size, text);
    if (!isSharedLog_ && !file_.Seek (0, platform::Origin::End))
        return false;
    if (!length) // a log to which everybody may add, but not see what others have added
        form = CuTextForm::New (CuTextEncoding::Ansi);
    else if (form && !form->isSettled && form_.letters == CuTextEncoding::Ansi)
        form->letters = CuTextEncoding::Ansi; // asked for, and a file without letters may have them
    form_ = form.value_or (CuTextForm ());
    return form.has_value ();
}

bool CuFileOut::Flush ()
{
    if (pending_.IsEmpty ())
        return true;
    const auto bytes = Encode ();
    pending_.Clear ();
    const bool ok = bytes && file_.Append (*bytes);
    hasFailed_ = hasFailed_ || !ok;
    return ok;
}

std::optional<std::string> CuFileOut::Encode ()
{
    if (!isOpen_)
    {
        CuFail (10224, {"Es wurde noch keine Datei geöffnet.", "No file was opened yet."});
        return std::nullopt;
    }
    if (!form_.hasLineFeeds)
        pending_.ToCrLf ();
    const bool isOpenQuestion = !form_.isSettled && !platform::isAscii (pending_.Peek ());
    if (isOpenQuestion && !hasLetters_ && !FindLetters ())
        return std::nullopt;
    const CuTextEncoder encoder (form_, pending_.Peek ());
    if (isOpenQuestion && !Settle (encoder.Letters ()))
        return std::nullopt;
    return encoder.Encode (pending_.Detach ());
}

// What is there would read differently if letters of another encoding came behind it.
bool CuFileOut::FindLetters ()
{
    if (!replaced_.empty ())
        form_.FindLetters (replaced_);
    if (!isContinued_)
    {
        if (CuDrive::IsStream (file_.Name ()))
            form_.FindLetters (file_.Name ());
        return true;
    }
    const auto size = file_.GetSize ();
    const auto found = size ? encodingAtEnd (file_, *size) : std::nullopt;
    if (!found || !file_.Seek (0, platform::Origin::End))
        return false;
    form_.isSettled = *found != CuTextEncoding::Default;
    if (form_.isSettled)
        form_.letters = *found;
    return true;
}

// In a new file, letters may come at last that need UTF-8. Then all that was written becomes that.
bool CuFileOut::Settle (CuTextEncoding letters)
{
    const CuTextForm before = form_;
    form_.letters = letters;
    form_.isSettled = letters == CuTextEncoding::Utf8 || isContinued_ || isSharedLog_;
    if (!std::exchange (hasLetters_, true) || letters == before.letters)
        return true;
    const auto size = file_.GetSize ();
    auto text = size && file_.Seek (0) ? file_.ReadAlloc (*size) : std::nullopt;
    if (text && before.letters == CuTextEncoding::Oem)
        CuOemToAnsiInPlace (*text);
    return text && file_.Seek (0) && file_.Write (form_.BytesOf (std::move (*text)));
}

bool CuFileOut::Close ()
{
    pending_.Clear ();
    form_ = {};
    isOpen_ = isContinued_ = hasLetters_ = hasFailed_ = false;
    return file_.Close ();
}
