/*
 * Searches a small directory tree with CwFind and compares the files that carry the request's mark
 * afterwards. One finder serves all searches of a test, so the tree it has read, its marks and its
 * exclusions carry over from one search to the next, and the order of the searches matters. The
 * helper search() starts a request, keeps its outcome in `succeeded` and then walks the finder's
 * tree to collect the marked paths.
 */
#include "files/CwFind.h"

#include "HostFolder.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace
{
struct Finder : CwFind
{
    void OnProgress (std::string_view, std::string_view name, bool isReading) override
    {
        // Counts the calls without a file name made while reading, which the tests take as one for
        // each directory read.
        readCount += name.empty () && isReading;
    }
    int readCount = 0;
};

class Find : public HostFolder
{
protected:
    Find ()
    {
        for (const char* name : {"top/b.txt", "top/A.txt", "top/c.doc", "top/sub/d.txt", "top/sub/deep/a.txt"})
            put (name, name);
        std::filesystem::create_directory (host / "empty");
        // The link leads back to top, so a recursive search that followed it would meet the same
        // files again under longer paths.
        std::filesystem::create_directory_symlink ("..", host / "top/sub/up");
    }

    // The files with the mark, in the order of the tree.
    std::vector<std::string> search (const std::string& pattern, CwFindRequest request = {})
    {
        const std::string searched = path + pattern;
        request.path = searched;
        succeeded = finder.Search (request);
        std::vector<std::string> found;
        collect (finder.Root (), request.tag, found);
        return found;
    }

    void collect (const CwFindNode& node, std::uint32_t tag, std::vector<std::string>& found) const
    {
        // The walk does not go below a marked node, and cuts the host folder's path off so that
        // the expected names stay short.
        for (const auto& child : node.children)
            if (child->HasMark (tag))
                found.push_back (child->path.substr (path.size ()));
            else
                collect (*child, tag, found);
    }

    Finder finder;
    bool succeeded = false;
};
}

TEST_F (Find, directoriesAreReadOnceAndFilesMarked)
{
    constexpr unsigned recursive = CwFindRequest::Recursive;
    EXPECT_THAT (search ("top\\sub\\*.txt", {.tag = 1}), ElementsAre ("top\\sub\\d.txt"));
    EXPECT_THAT (search ("TOP\\*.txt", {.flags = recursive, .tag = 2}),
                 ElementsAre ("top\\sub\\deep\\a.txt", "top\\sub\\d.txt", "top\\A.txt", "top\\b.txt"));
    // One reading each for top, top\sub and top\sub\deep. The second search spells top in capitals
    // and still has to use the same node, and top\sub is not read again.
    EXPECT_EQ (finder.readCount, 3);
    put ("top/new.txt");
    EXPECT_THAT (search ("top\\a.txt", {.flags = recursive, .tag = 3}),
                 ElementsAre ("top\\sub\\deep\\a.txt", "top\\A.txt"));
    // The file exists on the disk by now, but top was read before it came, and only Clear() makes
    // the finder look again.
    EXPECT_THAT (search ("top\\new.txt", {.tag = 4}), IsEmpty ());
    EXPECT_EQ (finder.readCount, 3);

    // Three searches marked seven times but only four files, and each file counts once, with the
    // length of its name as its size.
    EXPECT_EQ (finder.Root ().totals.markedFiles, 4);
    EXPECT_EQ (finder.Root ().totals.markedBytes, 9 + 9 + 13 + 18);
    const std::uint32_t tag = 2;
    finder.ClearMarks ({&tag, 1});
    // Only top\b.txt had tag 2 alone. The other three keep their mark through tag 1 or 3.
    EXPECT_EQ (finder.Root ().totals.markedFiles, 3);
    finder.ClearMarks ();
    EXPECT_EQ (finder.Root ().totals.markedFiles, 0);
    EXPECT_EQ (finder.Root ().totals.markedBytes, 0);

    finder.Clear ();
    EXPECT_THAT (search ("top\\new.txt"), ElementsAre ("top\\new.txt"));
}

TEST_F (Find, directoriesComeAndGoWhileTheTreeIsKept)
{
    search ("top\\sub\\deep");
    search ("empty");
    std::filesystem::remove_all (host / "top/sub");
    for (const std::string name : {"one", "two"})
    {
        put ("empty/" + name + "/new.txt");
        search ("empty\\" + name);
    }
    // a.txt is still found because its directory was read before it was removed. d.txt is missing
    // since top\sub itself was never read while it existed.
    EXPECT_THAT (search ("*.txt", {.flags = CwFindRequest::Recursive, .tag = 1}),
                 ElementsAre ("empty\\one\\new.txt", "empty\\two\\new.txt", "top\\sub\\deep\\a.txt", "top\\A.txt",
                              "top\\b.txt"));
}

TEST_F (Find, filtersAndRules)
{
    // The files have 9, 13 and 18 bytes, so d.txt with its 13 shows that the maximum itself is
    // still allowed.
    EXPECT_THAT (search ("top", {.flags = CwFindRequest::Recursive, .tag = 1, .minimumSize = 10, .maximumSize = 13}),
                 ElementsAre ("top\\sub\\d.txt"));
    finder.Exclusions () = {{"", "*.txt"}};
    EXPECT_THAT (search ("top", {.tag = 2}), ElementsAre ("top\\c.doc"));
    const CwExcludeRule own = {"", "*.doc"};
    // The request's rule adds to the finder's own, so neither .txt nor .doc files are left; with
    // OnlyOwnRules below, the .txt files return.
    EXPECT_THAT (search ("top", {.flags = CwFindRequest::Quiet, .tag = 3, .exclusions = {&own, 1}}), IsEmpty ());
    EXPECT_THAT (search ("top", {.flags = CwFindRequest::OnlyOwnRules, .tag = 4, .exclusions = {&own, 1}}),
                 ElementsAre ("top\\A.txt", "top\\b.txt"));
}

TEST_F (Find, whatCannotBeSearchedIsRefused)
{
    struct Case
    {
        const char *path, *reason;
        unsigned flags = 0;
    };
    for (const Case& test : {Case {"top\\..\\*.txt", "contains the relative subpath"},
                             Case {"t*\\a.txt", "contains wildcards (* or ?)."},
                             Case {"none\\*.txt", "Couldn't find a directory with the name \""},
                             Case {"top\\none", "Couldn't find a file or directory with the name \""},
                             Case {"top\\*.none", "Couldn't find any file matching the pattern \""},
                             Case {"empty", "contains no files to be copied."},
                             Case {"top\\none", "in the specified directory nor its", CwFindRequest::Recursive}})
    {
        search (test.path, {.flags = test.flags});
        EXPECT_FALSE (succeeded);
        // Fetching the messages also clears them, so each case sees only its own.
        EXPECT_THAT (messages (), HasSubstr (test.reason));
    }
    // These paths go to the finder without the folder's path in front: one has no drive, the other
    // a drive but no root.
    EXPECT_FALSE (finder.Search ({.path = "top\\*.txt"}) || finder.Search ({.path = "C:top\\*.txt"}));
    EXPECT_THAT (messages (), HasSubstr ("\"C:top\\*.txt\" is incomplete."));
}
