// Lets the user choose files to open, or the name and place of one to save. The current directory stays as it is.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class QWidget;

namespace CuStuff
{
struct FileFilter
{
    std::string title, masks; // "Pictures (*.gif;*.png)" and "*.gif;*.png"
};

// Reads a text such as "Pictures|*.gif;*.png|Texts|*.txt". The last filter fits all files.
std::vector<FileFilter> ParseFileFilters (std::string_view text);

struct FileChoice
{
    enum Flags : unsigned // the numbers that scripts give
    {
        OverwritePrompt = 2,
        NoValidate = 0x100,
        MultiSelect = 0x200,
        PathMustExist = 0x800,
        FileMustExist = 0x1000, // to be opened
        CreatePrompt = 0x2000,  // where one to be opened is missing
        NoReadOnlyReturn = 0x8000,
        ShowHidden = 0x1000'0000
    };

    bool toSave = false;
    unsigned flags = 0;
    std::string title;     // empty: a plain one
    std::string initial;   // a file, or the directory to start in
    std::string extension; // given to names without one, unless the filter has its own; empty: they stay so
    std::vector<FileFilter> filters;
    int filter = 1; // the chosen one, from 1; tells the user's choice afterwards
};

// The full paths; none when the user has cancelled.
std::vector<std::string> FileDialog (QWidget* owner, FileChoice& choice);
}
