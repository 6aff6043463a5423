#include "files/CuFindFile.h"

#include "base/CuFail.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "text/CuSplitPath.h"

std::string CuJoinPath (std::string_view directory, std::string_view name)
{
    std::string path;
    path.reserve (directory.size () + 1 + name.size ());
    path = directory;
    if (!directory.empty () && !directory.ends_with ('\\') && !name.empty ())
        path += '\\';
    return path.append (name);
}

std::string CuJoinedDirectory (std::string_view directory)
{
    if (directory.empty ())
        return ".";
    return std::string (directory).append (directory.ends_with (':') ? "\\" : "");
}

bool CuFindFile::Find (std::string_view base, std::string_view pattern, unsigned flags, std::uint32_t minimumDepth,
                       std::uint32_t maximumDepth)
{
    base_ = base;
    pattern_ = pattern;
    CuMove64Marker (base_, pattern_);
    flags_ = flags;
    minimumDepth_ = minimumDepth;
    maximumDepth_ = maximumDepth;
    reportedCount_ = deniedCount_ = depth_ = 0;
    walk_.reset ();
    return Walk ({}) != Abort;
}

CuFindFile::ReturnCode CuFindFile::Walk (const std::string& directory)
{
    if (depth_ > maximumDepth_)
        return Continue;
    const std::string path = CuJoinPath (base_, directory);
    const ReturnCode entered = OnEnterDir (path);
    if (entered == Abort)
        return Abort;
    const ReturnCode listed = entered == Stop ? Continue : List (directory, path);
    return listed == Continue ? OnLeaveDir (path) : listed;
}

CuFindFile::ReturnCode CuFindFile::List (const std::string& directory, const std::string& path)
{
    const auto entries = ReadEntries (path);
    if (!entries)
        return Abort;
    for (const FINDDATA& entry : *entries)
    {
        if (IsWanted (entry))
        {
            ++reportedCount_;
            if (const ReturnCode answer = OnFile (directory, entry); answer != Continue)
                return answer;
        }
        const bool isEntered = flags_ & Recurse && entry.attributes & platform::attribute::directory;
        if (!isEntered || !walk_->Enters (entry, CuJoinPath (path, entry.name)))
            continue;
        ++depth_;
        const ReturnCode answer = Walk (CuJoinPath (directory, entry.name));
        --depth_;
        if (answer != Continue)
            return answer;
    }
    return Continue;
}

std::optional<std::vector<FINDDATA>> CuFindFile::ReadEntries (const std::string& path)
{
    const std::string searched = CuJoinPath (path, flags_ & Recurse ? "*.*" : pattern_);
    const bool isOne = !(flags_ & Recurse) && !CuHasWildcards (pattern_);
    const auto full = CuPath::FullPath (isOne ? searched : CuJoinedDirectory (path), 10161);
    if (!full)
        return std::nullopt;
    if (isOne)
    {
        if (auto entry = platform::fileInfo (*full))
            return std::vector<FINDDATA> {std::move (*entry)};
    }
    else
    {
        if (!walk_)
            walk_.emplace (*full);
        if (auto entries = CuWalk::Read (*full, true, platform::Detail::Host))
            return entries;
    }

    const platform::ErrorCode error = platform::lastError ();
    const bool isSkipped = error == platform::error::accessDenied && flags_ & SkipDenied;
    deniedCount_ += isSkipped;
    if (platform::isMissing (error) || isSkipped)
        return std::vector<FINDDATA> ();
    CuFail (10137, CuSearchFailed, searched, CuSysError ());
    return std::nullopt;
}

bool CuFindFile::IsWanted (const FINDDATA& entry) const
{
    const unsigned kind = entry.attributes & platform::attribute::directory ? Directories : Files;
    return flags_ & kind && depth_ >= minimumDepth_ && CuMatchFileMask (pattern_, entry.name);
}

CuFindFile::ReturnCode CuFindFile::OnFile (std::string_view, const FINDDATA&)
{
    return Continue;
}

CuFindFile::ReturnCode CuFindFile::OnEnterDir (std::string_view)
{
    return Continue;
}

CuFindFile::ReturnCode CuFindFile::OnLeaveDir (std::string_view)
{
    return Continue;
}

CuFindFile::ReturnCode CuFindStore::OnFile (std::string_view directory, const FINDDATA& entry)
{
    entries_.push_back (
        {CuJoinPath (CuJoinPath (Base (), directory), entry.name), entry.times, entry.attributes, entry.size});
    return Continue;
}

bool CuDrive::FindFilename (std::string_view path,
                            const std::function<CuFindFile::ReturnCode (const FINDDATA&)>& callback)
{
    struct Visitor : CuFindFile
    {
        explicit Visitor (const std::function<ReturnCode (const FINDDATA&)>& callback) : callback (callback) {}
        ReturnCode OnFile (std::string_view, const FINDDATA& entry) override { return callback (entry); }
        const std::function<ReturnCode (const FINDDATA&)>& callback;
    };
    const auto [directory, pattern] = CuStuff::SplitDirFile (path);
    return Visitor (callback).Find (directory, pattern, CuFindFile::Files | CuFindFile::Directories);
}

std::optional<bool> CuDrive::IsDirEmpty (std::string_view directory, bool directories, bool files)
{
    struct Visitor : CuFindFile
    {
        ReturnCode OnFile (std::string_view, const FINDDATA&) override { return Stop; }
    } visitor;
    unsigned flags = directories ? CuFindFile::Directories : 0u;
    flags |= files ? CuFindFile::Files : 0u;
    if (!visitor.Find (directory, "*.*", flags))
        return std::nullopt;
    return visitor.ReportedCount () == 0;
}
