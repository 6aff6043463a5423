// Libraries that must be refused: the environment says which.
#include "script/extension/QtzExtension.h"

#include <cstdlib>
#include <cstring>
#include <string>

// Starts from a full description and spoils one part of it, named by SAMPLE_FAULT, which must be
// set. The objects are static because the caller goes on reading them through the returned
// pointer.
extern "C" const QtzExtInfo* QtzGetInfo ()
{
    static QtzExtStruct structure;
    static QtzExtFunction<CwSExtTypeV4> function;
    static QtzExtInfo info;
    const std::string fault = std::getenv ("SAMPLE_FAULT");
    // Both are filled anew at each call, so a fault from an earlier call does not linger.
    info = {sizeof (QtzExtInfo),
            QtzExtInfo::Magic,
            5,
            nullptr,
            0,
            &structure,
            1,
            nullptr,
            0,
            QtzExtInfo::Is64Bit,
            nullptr};
    structure = {"BrokenPair", "S'sName'I'iCount'"};
    if (fault == "size")
        info.size = 35;
    else if (fault == "magic")
        ++info.magic;
    else if (fault == "old")
        info.version = 1;
    else if (fault == "new")
        info.version = 6;
    else if (fault == "32 bit")
        info.flags = 0;
    else if (fault == "member")
        structure.members = "S'sName'I''";
    else if (fault == "empty")
        structure.members = "";
    else if (fault == "known")
        structure.name = "ccSplitPath";
    else if (fault == "parameter" || fault == "order")
    {
        // For "order" a parameter marked O comes before one marked M; for "parameter" the second
        // one has the type letter Q.
        function = {"Broken", {}, fault == "order" ? "OS'sOne'MS'sTwo'" : "MS'sOne'QS'sTwo'", 0, nullptr};
        info.functions = &function;
        info.functionCount = 1;
    }
    return &info;
}
