#include "text/CuSplitPath.h"

#include <gtest/gtest.h>

using namespace CuStuff;

TEST (SplitPath, namesThePieces)
{
    struct
    {
        const char *path, *drive, *directory, *name, *extension;
    } const cases[] {
        {"C:\\dir\\f.tar.gz", "C:", "\\dir\\", "f.tar", "gz"},
        {"\\\\srv\\share\\dir\\f.txt", "\\\\srv\\share", "\\dir\\", "f", "txt"},
        {"\\\\srv", "\\\\srv", "", "", ""},
        {"..\\x", "", "..\\", "x", ""},
        {"a\\..", "", "a\\", "..", ""},
        {"C:f.", "C:", "", "f.", ""},
        {"", "", "", "", ""},
    };
    for (const auto& one : cases)
    {
        const PathParts parts = SplitPath (one.path);
        EXPECT_EQ (parts.drive, one.drive) << one.path;
        EXPECT_EQ (parts.directory, one.directory) << one.path;
        EXPECT_EQ (parts.name, one.name) << one.path;
        EXPECT_EQ (parts.extension, one.extension) << one.path;
    }
    EXPECT_EQ (SplitDirFile ("C:\\dir\\f.txt").directory, "C:\\dir\\");
    EXPECT_EQ (SplitDirFile ("C:\\dir\\f.txt").file, "f.txt");
}
