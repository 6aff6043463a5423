// The reports that people would be shown, for tests of programs with windows.
#pragma once

#include "report/CuMsgSink.h"

#include <string>
#include <string_view>

class ShownErrors
{
public:
    ShownErrors ()
    {
        CuMsgSink::SetDisplay (CuMsgKind::Error, true);
        CuMsgSink::SetDisplayCallback (
            [this] (CuWindowId, std::string_view header, std::string_view body, CuMsgKind)
            {
                ((text += header) += "\n") += body;
                return true;
            });
    }
    ~ShownErrors () { CuMsgSink::SetDisplayCallback ({}); }
    ShownErrors (const ShownErrors&) = delete;
    ShownErrors& operator= (const ShownErrors&) = delete;

    std::string text; // of all
};
