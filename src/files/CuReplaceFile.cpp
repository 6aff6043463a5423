#include "files/CuReplaceFile.h"

#include "base/CuFail.h"
#include "files/CuDrive.h"
#include "files/CuFileInfo.h"
#include "files/CuPath.h"
#include "files/CuTempName.h"
#include "files/CuTextForm.h"
#include "platform/ascii.h"
#include "platform/files/files.h"
#include "platform/files/leftovers.h"
#include "platform/files/replaceTogether.h"
#include "text/CuLineEnds.h"
#include "text/CuSplitPath.h"

namespace
{
// Most reasons are known before anything is written.
bool reportWriting (std::string_view path)
{
    if (platform::lastError () != platform::error::diskFull && platform::lastError () != platform::error::ioDevice)
        return CuFail (10301, CuCannotCreate, path, CuSysError ());
    return CuFail (10303, {"Fehler beim Schreiben der Datei \"[*]\": [*]", "Couldn't write file \"[*]\": [*]"}, path,
                   CuSysError ("WriteFile"));
}

std::optional<platform::Path> placeOf (std::string_view path)
{
    auto full = CuPath::FullPath (path);
    if (!full)
    {
        platform::fail (platform::error::invalidName);
        reportWriting (path);
    }
    return full;
}

bool replaceWithCare (std::string_view path, const platform::Path& full, std::string_view bytes)
{
    constexpr int retries = 20;
    constexpr std::uint32_t pause = 250;
    if (!CuDrive::PrepareCreate (path, true))
        return false;
    bool ok = platform::replaceFile (full, bytes);
    for (int i = 0; i < retries && !ok && platform::lastError () == platform::error::sharingViolation; ++i)
    {
        CuStuff::Sleep (pause);
        ok = platform::replaceFile (full, bytes);
    }
    return ok || reportWriting (path);
}

std::string textIn (CuTextForm& form, const CuFile::TextFor& textFor)
{
    std::string text = textFor (form.hasLineFeeds);
    return form.SuitProgram (text) ? textFor (true) : text;
}

// A file that cannot be replaced is noticed now, and not once hours of work are to take its place.
bool mayReplace (std::string_view path, const platform::Path& full)
{
    return CuDrive::PrepareCreate (path, true) &&
           (CuStuff::CreateFileRetry (full, {.access = platform::Access::ReadWrite}) ||
            platform::lastError () == platform::error::fileNotFound || reportWriting (path));
}
}

bool CuFile::IsMissing (std::string_view path)
{
    const CuMsgSuppress quiet;
    const auto full = CuPath::FullPath (path);
    if (!full)
        return false;
    return !platform::fileAttributes (*full) && platform::isMissing (platform::lastError ());
}

bool CuFile::ReplaceContent (std::string_view path, std::string_view bytes, platform::Flush flush)
{
    const auto full = placeOf (path);
    return full && ((!path.ends_with ('\\') && platform::replacePlain (*full, bytes, flush)) ||
                    replaceWithCare (path, *full, bytes));
}

bool CuFile::ReplaceText (std::string_view path, std::string_view text)
{
    return ReplaceText (
        path, [&] (bool hasLineFeeds) { return hasLineFeeds ? std::string (text) : CuWithCrLf (text); },
        CuTextEncoding::Default);
}

bool CuFile::ReplaceText (std::string_view path, const TextFor& textFor, CuTextEncoding encoding,
                          platform::Flush flush)
{
    const auto full = placeOf (path);
    if (!full)
        return false;
    const auto contentOver = [&] (std::string_view oldStart, std::uint64_t oldSize) -> std::optional<std::string>
    {
        const CuMsgSuppress quiet;
        CuTextForm form = CuTextForm::New (encoding);
        if (!form.isSettled && oldSize > oldStart.size () && oldStart.find ('\n') == oldStart.npos)
            return std::nullopt;
        if (!form.isSettled && oldSize > 0)
            form = CuTextForm::Of (oldStart).value_or (form);
        std::string text = textIn (form, textFor);
        if (!form.isSettled && !platform::isAscii (text))
        {
            if (oldSize > oldStart.size ())
                return std::nullopt;
            form.FindLetters (CuUnmarkedText (oldStart));
        }
        return form.BytesOf (std::move (text));
    };
    if (!path.ends_with ('\\') && platform::replacePlain (*full, contentOver, flush))
        return true;
    CuTextForm form = encoding == CuTextEncoding::Default ? CuTextForm::ToReplace (path) : CuTextForm::New (encoding);
    std::string text = textIn (form, textFor);
    if (!platform::isAscii (text))
        form.FindLetters (path);
    return replaceWithCare (path, *full, form.BytesOf (std::move (text)));
}

std::optional<std::string> CuFile::MakeBeside (std::string_view path)
{
    const auto full = placeOf (path);
    if (!full || !mayReplace (path, *full))
        return std::nullopt;
    const platform::Path place = platform::behindLinks (*full);
    auto [directory, name] = CuStuff::SplitDirFile (place.text == full->text ? path : place.text);
    if (place.is64 && !CuPath::Has64Marker (directory))
        directory += CuPath::Marker64;
    std::string fresh =
        CuPath::MakeTempName (CuTempName::Create | CuTempName::Private | CuTempName::Passing, directory);
    if (const auto file = CuPath::FullPath (fresh))
        platform::removeAtExit (*file);
    return fresh;
}

bool CuFile::ReplaceBy (std::string_view path, std::string_view fresh)
{
    const auto to = CuPath::FullPath (path), from = CuPath::FullPath (fresh);
    if (!to || !from)
        return false;
    platform::keepAtExit (*from);
    return platform::replaceFileBy (*to, *from) || reportWriting (path);
}

bool CuFile::ReplaceTogether (std::span<const Replacement> files, bool isPrivate)
{
    std::vector<platform::Replacement> full;
    for (const Replacement& file : files)
    {
        const auto to = CuPath::FullPath (file.path), from = CuPath::FullPath (file.fresh);
        if (!to || !from)
            return false;
        if (isPrivate && platform::fileAttributes (*to)) // the new file gets the rights of the old one
            platform::File (*to, {.access = platform::Access::ReadWrite}).takeRights (platform::File (*from));
        full.push_back ({*to, *from});
    }
    return platform::replaceTogether (full, isPrivate) || reportWriting (files.front ().path);
}

bool CuFileReplacement::Open (std::string_view path, bool isPrivate)
{
    const auto full = placeOf (path);
    if (!full)
        return false;
    fresh_ = platform::NewFile (*full, isPrivate);
    if (!(fresh_ && fresh_.isNew ()) && !mayReplace (path, *full))
        return false;
    if (!fresh_) // its directory was missing
        fresh_ = platform::NewFile (*full, isPrivate);
    platform::File file = fresh_.open ();
    if (!file)
        return reportWriting (path);
    file_.Take (std::move (file), path);
    return true;
}

bool CuFileReplacement::Complete ()
{
    const std::string name = file_.Name ();
    return file_.Close () && (fresh_.complete () || reportWriting (name));
}
