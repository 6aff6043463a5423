// The files that the user has worked with lately. All desktops and their programs share one list, an XML file; each
// entry is written here as they write it, and what else stands there stays as it is.
#include "platform/error.h"
#include "platform/files/drives.h"
#include "platform/files/fileTurn.h"
#include "platform/files/files.h"
#include "platform/files/home.h"
#include "platform/inside/descriptor.h"
#include "platform/machine/inside/hostWork.h"

#include <fcntl.h>

#include <ctime>
#include <filesystem>
#include <functional>

namespace platform
{
namespace
{
// What a new or an emptied list holds. Its end stands apart from its start, since new entries go
// right before that end.
constexpr std::string_view emptyList =
    R"(<?xml version="1.0" encoding="UTF-8"?>
<xbel version="1.0" xmlns:bookmark="http://www.freedesktop.org/standards/desktop-bookmarks")"
    R"( xmlns:mime="http://www.freedesktop.org/standards/shared-mime-info">
</xbel>
)";

// Also safe between quotation marks in XML.
std::string uriOf (const std::string& hostFile)
{
    // Every other byte becomes % and two hexadecimal digits: a blank gives %20, and é, two bytes
    // in UTF-8, gives %C3%A9. The characters &, <, % and the quotation mark must stay out of this
    // set, or the address could break the attribute that holds it or be read back as another.
    constexpr std::string_view plain =
        "/-._~!$()*+,:=@0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz";
    constexpr char digits[] = "0123456789ABCDEF";
    std::string uri = "file://";
    for (const char c : hostFile)
        if (plain.find (c) != plain.npos)
            uri += c;
        else
            ((uri += '%') += digits[static_cast<unsigned char> (c) >> 4]) += digits[c & 15];
    return uri;
}

std::string timeNow ()
{
    // UTC, as the Z at the end of the text says.
    const std::time_t now = std::time (nullptr);
    std::tm parts {};
    char text[sizeof "2027-01-01T00:00:00Z"];
    std::strftime (text, sizeof text, "%Y-%m-%dT%H:%M:%SZ", gmtime_r (&now, &parts));
    return text;
}

// A list that cannot be read is nobody's to replace.
bool changeList (const std::function<bool (std::string& list)>& change)
{
    const std::filesystem::path file = userDirectory ("XDG_DATA_HOME", ".local/share") + "/recently-used.xbel";
    std::error_code error;
    std::filesystem::create_directories (file.parent_path (), error);
    // Creates a missing list, for its owner alone, and gives up where the list cannot be opened
    // for reading. A folder that could not be made shows here, too.
    if (const Descriptor forOneUser (open (file.c_str (), O_RDONLY | O_CREAT | O_CLOEXEC, 0600)); !forOneUser)
        return failHost ();

    const Path path {programPath (file.string ())};
    // Lives until the return, so that reading, changing and replacing fall into one turn.
    const FileTurn turn (path);
    if (turn.isTaken ())
        return false;
    auto list = readFile (path);
    if (list && list->empty ())
        *list = emptyList;
    // Where reading fails or `change` returns false, the file stays as it was.
    return list && change (*list) && replaceFile (path, *list);
}
}

bool noteRecentHostFile (const std::string& hostFile)
{
    return changeList (
        [&] (std::string& list)
        {
            // The closing quotation mark is part of what is searched for: without it, /a would
            // also find the entry of /a.txt.
            const std::string start = "<bookmark href=\"" + uriOf (hostFile) + '"', now = timeNow ();
            constexpr std::string_view entryEnd = "</bookmark>", listEnd = "</xbel>";
            // An older entry for the same file goes, with the white space behind it, so that the
            // file stands in the list once. The > in `entryEnd` keeps the search from stopping at
            // the end of bookmark:applications within the entry.
            if (const std::size_t old = list.find (start); old != list.npos)
                if (const std::size_t end = list.find (entryEnd, old); end != list.npos)
                    list.erase (old, list.find_first_not_of (" \n", end + entryEnd.size ()) - old);
            const std::size_t end = list.rfind (listEnd);
            // Without an end there is no place for the entry, and the list stays untouched.
            if (end == list.npos)
                return fail (error::invalidParameter);
            list.insert (end,
                         "  " + start + " added=\"" + now + "\" modified=\"" + now + "\" visited=\"" + now +
                             "\">\n    <info><metadata owner=\"http://freedesktop.org\">"
                             "<mime:mime-type type=\"application/octet-stream\"/><bookmark:applications>"
                             "<bookmark:application name=\"Velantis\" exec=\"&apos;velantis %u&apos;\" modified=\"" +
                             now + "\" count=\"1\"/></bookmark:applications></metadata></info>\n  </bookmark>\n");
            return true;
        });
}

bool forgetRecentHostFiles ()
{
    return changeList (
        [] (std::string& list)
        {
            // Entries of other programs go as well.
            list = emptyList;
            return true;
        });
}
}
