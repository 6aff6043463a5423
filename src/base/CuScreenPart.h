// What the rest of the program calls in the part that has windows.
//
// That part may call everything below it. The other way leads through this table only, so that the program starts
// without the toolkit. Whoever opens windows for the program or for scripts adds an entry.
#pragma once

#include "base/CuMsgSink.h"
#include "platform/desktop.h"

#include <string_view>

struct CuScreenPart
{
    // A report in a message box; false where it cannot be shown.
    bool (*showReport) (CuWindowId owner, std::string_view header, std::string_view body, CuMsgKind kind);

    platform::Desktop& (*desktop) ();
    std::unique_ptr<platform::TrayIcon> (*makeTrayIcon) (platform::TrayIcon::Handler handler);

    // Loaded at the first call; nothing where the user has no display, or the part is missing.
    static const CuScreenPart* Get ();
};
