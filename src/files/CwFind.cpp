/*
 * Searches directories for files and keeps what it has read as a tree, which later searches use
 * instead of the disk. Search gathers the rules, SearchPath checks and splits the path,
 * SearchDirectory finds or makes the node to start from, and Walk goes down from there, calling
 * Read for nodes still unread. Files that are wanted go to OnFound and, without Once, get the mark
 * of the request. Two things hold throughout: children are sorted with directories in front, and
 * changes in totals are carried up to the root.
 */
#include "files/CwFind.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuFileMask.h"
#include "files/CuFindFile.h"
#include "files/CuPath.h"
#include "files/CuSearchTexts.h"
#include "files/CuWalk.h"
#include "text/CuSplitPath.h"

#include <algorithm>
#include <map>
#include <utility>

namespace
{
// Where a node stands among its siblings. Names that differ in case only are still two.
bool isBefore (bool isDirectory, std::string_view name, const CwFindNode& other)
{
    if (isDirectory != other.IsDirectory ())
        return isDirectory;
    const int order = CuStrICmp (name, other.name);
    // "README" and "Readme" are equal without case, so the bytes decide and "README" comes first.
    // Without this, their order would be left open.
    return order != 0 ? order < 0 : name < other.name;
}

// Begins with the given directory itself and ends behind the root, whose parent is null.
void addTotals (CwFindNode* directory, const CwFindNode::Totals& change)
{
    for (; directory; directory = directory->parent)
    {
        directory->totals.unreadDirectories += change.unreadDirectories;
        directory->totals.files += change.files;
        directory->totals.markedFiles += change.markedFiles;
        directory->totals.markedBytes += change.markedBytes;
    }
}

// The new node isn't among the children yet; the caller has to put it there. It counts as unread
// in the totals of its parent and above, which Read takes back later.
std::unique_ptr<CwFindNode> makeDirectory (CwFindNode& parent, std::string_view name)
{
    auto node = std::make_unique<CwFindNode> ();
    node->name = name;
    node->path = CuJoinPath (parent.path, name);
    node->parent = &parent;
    node->isUnread = true;
    addTotals (&parent, {.unreadDirectories = 1});
    return node;
}

CwFindNode& findOrMakeDirectory (CwFindNode& parent, std::string_view name)
{
    // A binary search, which needs sorted children. It stops at the name itself or at the first
    // node behind its place: with "a" and "c" there, "b" stops at "c" and is put in front of it.
    // Files stop it too, as they stand behind all directories.
    const auto place =
        std::partition_point (parent.children.begin (), parent.children.end (),
                              [&] (const auto& child)
                              {
                                  const CwFindNode& node = *child;
                                  return node.IsDirectory () && node.name != name && !isBefore (true, name, node);
                              });
    if (place != parent.children.end () && (*place)->IsDirectory () && (*place)->name == name)
        return **place;
    return **parent.children.insert (place, makeDirectory (parent, name));
}

void mark (CwFindNode& file, std::uint32_t tag)
{
    // Has to be asked before the mark is added: a file counts once in the totals, however many
    // marks it has.
    if (file.marks.empty ())
        addTotals (file.parent, {.markedFiles = 1, .markedBytes = static_cast<std::int64_t> (file.size)});
    if (!file.HasMark (tag))
        file.marks.push_back (tag);
}

void clearMarks (CwFindNode& node, std::span<const std::uint32_t> tags)
{
    // Directories without marked files below are passed over, so the cost depends on the marks and
    // not on the size of the tree. No tags at all mean every mark, and the totals fall only when
    // the last mark of a file goes.
    for (const auto& child : node.children)
        if (child->IsDirectory () && child->totals.markedFiles > 0)
            clearMarks (*child, tags);
        else if (!child->marks.empty ())
        {
            std::erase_if (child->marks, [&] (std::uint32_t tag)
                           { return tags.empty () || std::find (tags.begin (), tags.end (), tag) != tags.end (); });
            if (child->marks.empty ())
                addTotals (&node, {.markedFiles = -1, .markedBytes = -static_cast<std::int64_t> (child->size)});
        }
}

bool isIncomplete (int id, std::string_view path)
{
    return CuFail (id,
                   {"Der Suchpfad muß als vollständiger Pfadname angegeben werden; \"[*]\" ist unvollständig.",
                    "The search path must be supplied as complete path name; \"[*]\" is incomplete."},
                   path);
}
}

// One search.
struct CwFind::Run
{
    bool Has (unsigned flag) const { return request.flags & flag; }

    // All limits of size and time are included. The rules come last, when the cheaper tests have
    // passed.
    bool Wants (const CwFindNode& file, std::string_view directory) const
    {
        const platform::FileTime time = request.time == CwFindRequest::Time::Created   ? file.times.created
                                        : request.time == CwFindRequest::Time::Written ? file.times.written
                                                                                       : file.times.accessed;
        return !file.isStream &&
               (!Has (CwFindRequest::OnlyArchive) || file.attributes & platform::attribute::archive) &&
               CuMatchFileMask (pattern, file.name) && file.size >= request.minimumSize &&
               file.size <= request.maximumSize && time >= request.from && time <= request.to &&
               !CwExclude::Matches (directory, file.name, exclusions);
    }

    const CwFindRequest& request;
    std::vector<CwExcludeRule> exclusions;
    std::string pattern;
    std::size_t foundCount = 0;
    std::optional<CuWalk> walk = {};
};

bool CwFindNode::HasMark (std::uint32_t tag) const noexcept
{
    return std::find (marks.begin (), marks.end (), tag) != marks.end ();
}

void CwFind::OnProgress (std::string_view, std::string_view, bool) {}

void CwFind::OnFound (const CwFindNode&) {}

void CwFind::Clear ()
{
    // Every node goes with the root, so references to nodes from earlier searches are void
    // afterwards.
    root_ = {};
    exclusions_.clear ();
}

void CwFind::ClearMarks (std::span<const std::uint32_t> tags)
{
    clearMarks (root_, tags);
}

bool CwFind::Search (const CwFindRequest& request)
{
    Run run = {.request = request, .exclusions = {}, .pattern = {}};
    // Has is true for either flag. OnlyOwnRules leaves out the rules kept here but not those of
    // the request; WithoutRules leaves out both.
    if (!run.Has (CwFindRequest::WithoutRules | CwFindRequest::OnlyOwnRules))
        run.exclusions = exclusions_;
    if (!run.Has (CwFindRequest::WithoutRules))
        run.exclusions.insert (run.exclusions.end (), request.exclusions.begin (), request.exclusions.end ());
    return SearchPath (run);
}

// Tells four cases apart: a mask in a directory, a directory whose whole content is meant, a
// single file, and a name to look for further down. With Quiet, finding nothing is a success.
bool CwFind::SearchPath (Run& run)
{
    const std::string_view path = run.request.path;
    CuStuff::PathParts parts = CuStuff::SplitPathFile (path);
    // "Temp\a.txt" has no drive and gives 15701; "C:Temp\a.txt" has one, but its directory depends
    // on the current one, which gives 15708.
    if (parts.drive.empty () || (!parts.directory.empty () && !parts.directory.starts_with ('\\')))
        return isIncomplete (parts.drive.empty () ? 15701 : 15708, path);
    if (!CwExclude::CheckNoRelativeSubpath (path))
        return false;
    std::string directory = parts.drive + parts.directory;
    // Wildcards are allowed in the last part only, because one search starts from one directory.
    if (CuHasWildcards (directory))
        return CuFail (15702, CuSearchTexts::Wildcards, parts.drive, parts.directory);

    CuMove64Marker (directory, parts.name);
    const bool isQuiet = run.Has (CwFindRequest::Quiet), hasParent = CuDrive::DirExists (directory);
    run.pattern = parts.name;
    if (CuHasWildcards (parts.name))
    {
        if (!hasParent)
            return isQuiet || CuFail (15703, CuSearchTexts::NoDirectory, directory);
        return SearchDirectory (run, directory) &&
               (run.foundCount > 0 || isQuiet || CuFail (15705, CuSearchTexts::NoMatch, path));
    }
    if (CuDrive::DirExists (path))
    {
        run.pattern = "*.*";
        return SearchDirectory (run, path) &&
               (run.foundCount > 0 || isQuiet || CuFail (15706, CuSearchTexts::EmptyDirectory, path));
    }
    const bool isRecursive = run.Has (CwFindRequest::Recursive);
    // A name that doesn't exist here may still be found below, if the search goes down and there
    // is a directory to start from.
    if (!CuDrive::FileExists (path) && !(isRecursive && hasParent))
        return isQuiet || CuFail (15704, CuSearchTexts::NoEntry, path);
    // A file that exists but was left out by rules or limits is no error, unless the search was to
    // go down.
    return SearchDirectory (run, directory) &&
           (run.foundCount > 0 || isQuiet || !isRecursive || CuFail (15707, CuSearchTexts::NoFileBelow, path));
}

bool CwFind::SearchDirectory (Run& run, std::string_view directory)
{
    // Nodes are told apart by their exact names, so another spelling of the same directory would
    // grow a second branch.
    const auto spelled = CuPath::LongPath (directory);
    if (!spelled)
        return false;
    std::string_view path = *spelled;
    while (path.ends_with ('\\'))
        path.remove_suffix (1);
    // A start that is excluded counts as a success with nothing found, and SearchPath decides
    // whether to report that.
    if (CwExclude::DirExcluded (path, run.exclusions))
        return true;

    const std::string drive = CuStuff::SplitPath (path).drive;
    CwFindNode* node = &findOrMakeDirectory (root_, drive);
    if (drive.ends_with (':'))
        node->path = drive + '\\'; // without it, the current directory there would be meant
    // For "C:\a\b", start is 2, 3 and 5: the empty part in front of the first backslash is
    // skipped, then "a" and "b" get their nodes. Nodes made on the way stay unread until a search
    // reads them.
    for (std::size_t start = drive.size (); start < path.size ();)
    {
        const std::size_t end = std::min (path.find ('\\', start), path.size ());
        if (end > start)
            node = &findOrMakeDirectory (*node, path.substr (start, end - start));
        start = end + 1;
    }
    const auto full = CuPath::FullPath (node->path, 15710);
    if (!full)
        return false;
    // New for each start, or directories entered by an earlier search would be refused now.
    run.walk.emplace (*full);
    return Walk (run, *node);
}

bool CwFind::Walk (Run& run, CwFindNode& node)
{
    // A node read before is taken as it is, without looking at the disk again.
    if (!node.isUnread)
        OnProgress (node.path, {}, false);
    else if (!Read (run, node))
        return false;

    for (const auto& child : node.children)
    {
        if (!child->IsDirectory ())
        {
            if (!run.Wants (*child, node.path))
                continue;
            ++run.foundCount;
            // Comes before the mark, so OnFound sees the file without the mark of this search
            // unless an earlier one left it.
            OnFound (*child);
            if (!run.Has (CwFindRequest::Once))
                mark (*child, run.request.tag);
            continue;
        }
        // Left out before Enters is asked, so an excluded directory isn't noted as entered.
        if (!run.Has (CwFindRequest::Recursive) || CwExclude::DirExcluded (child->path, run.exclusions))
            continue;
        // One that an earlier search began in has no id where its parent had been read before it was made.
        if ((child->id == platform::FileId {} || run.walk->Enters (*child, child->path)) && !Walk (run, *child))
            return false;
        // With Once nothing is kept for later, and a finished directory can give up its nodes
        // while the walk goes on.
        if (run.Has (CwFindRequest::Once))
            child->children.clear ();
    }
    return true;
}

// Fills a node from the disk. Nodes that were made below it earlier are kept with all they hold,
// and join the new ones.
bool CwFind::Read (Run& run, CwFindNode& node)
{
    OnProgress (node.path, {}, true);
    const auto full = CuPath::FullPath (node.path, 15710);
    if (!full)
        return false;
    // A tree that is kept serves later searches too, so links get their names whatever the pattern
    // of this one is.
    const bool isKept = !run.Has (CwFindRequest::Once); // for other masks
    auto found = CuWalk::Read (*full, true, platform::Detail::All, isKept ? "*" : std::string_view (run.pattern));
    if (!found)
    {
        // Taken first, before another call can change the last error.
        const CuSysError error ("FindFirstFileW");
        if (error.code != platform::error::accessDenied || !run.Has (CwFindRequest::SkipDenied))
            return CuFail (15709,
                           {"Fehler beim Durchsuchen des Verzeichnisses \"[*]\": [*]",
                            "Error searching the directory \"[*]\": [*]"},
                           node.path, error);
        // The node stays unread: it still counts as such in the totals, and the next search tries
        // again.
        return true;
    }

    node.isUnread = false;
    // The counterpart to makeDirectory. It starts at the parent because a node doesn't count
    // itself as unread.
    addTotals (node.parent, {.unreadDirectories = -1});
    std::map<std::string, std::unique_ptr<CwFindNode>, std::less<>> known; // from searches further down
    for (auto& child : std::exchange (node.children, {}))
        known.emplace (child->name, std::move (child));
    node.children.reserve (found->size ());
    std::int64_t fileCount = 0;
    for (platform::FileInfo& info : *found)
    {
        const bool isDirectory = info.attributes & platform::attribute::directory;
        // Takes the node out of the map, so what remains there at the end is what the listing
        // didn't have.
        auto old = known.extract (info.name);
        std::unique_ptr<CwFindNode> child = old           ? std::move (old.mapped ())
                                            : isDirectory ? makeDirectory (node, info.name)
                                                          : std::make_unique<CwFindNode> ();
        // Replaces only the part that comes from the disk; parent, path, marks and children stay.
        // The entry is moved from here, so its name is read from the child afterwards.
        static_cast<platform::FileInfo&> (*child) = std::move (info);
        if (!isDirectory)
        {
            child->path = CuJoinPath (node.path, child->name);
            child->parent = &node;
            ++fileCount;
            OnProgress (node.path, child->name, true);
        }
        node.children.push_back (std::move (child));
    }
    // Nodes that weren't listed stay in the tree, together with any marks below them.
    for (auto& [name, child] : known)
        node.children.push_back (std::move (child));
    // Added in one go, so the way up to the root is taken once and not for each file.
    addTotals (&node, {.files = fileCount});
    // The files come in the order of their names: to put the directories in front is nearly always all.
    std::ranges::stable_partition (node.children, [] (const auto& child) { return child->IsDirectory (); });
    const auto isChildBefore = [] (const auto& a, const auto& b)
    { return isBefore (a->IsDirectory (), a->name, *b); };
    // The nodes appended above, or names listed in another order, may stand wrong, and
    // findOrMakeDirectory would then miss a child or make it twice.
    if (!std::ranges::is_sorted (node.children, isChildBefore))
        std::ranges::sort (node.children, isChildBefore);
    return true;
}
