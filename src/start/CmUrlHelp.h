// The help of a definition: which page on the web or on the disk explains which topic.
//
// It stands in a file beside the script. Topics are words of the program ("MISC_PROGRAM" for the program itself) and
// those that the script chooses. One that the file does not name has the default page; one that it names without a page
// has none.
#pragma once

#include "base/CuNamedList.h"
#include "report/CuMsgSink.h"

#include <optional>
#include <string>
#include <string_view>

class CmUrlHelp
{
public:
    // A file that is not there leaves no topics. False after a message; what could be read counts all the same.
    bool LoadIndex (std::string_view path);

    // Pages may name variables, "%MainDir%".
    void SetVariable (std::string_view name, std::string_view value);

    std::optional<std::string> GetTopicUrl (std::string_view topic) const;
    void ShowTopic (CuWindowId owner, std::string_view topic) const;

    // What a menu offers. An entry without a text is left out: there is no such page, or it is the one of the program.
    struct MenuTexts
    {
        std::string page, program;
    };
    enum MenuFlags : unsigned
    {
        IsPage = 2, // of a wizard; otherwise a window
        ShowsKey = 4
    };
    MenuTexts GetMenuTexts (std::string_view pageTopic, std::string_view programTopic, unsigned flags) const;

private:
    CuNamedList<std::optional<std::string>> topics_;
    std::optional<std::string> default_;
    CuNameValueList variables_;
};
