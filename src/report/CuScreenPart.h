// What the rest of the program calls in the part that has windows.
//
// That part may call everything below it. The other way leads through this table only, so that the program starts
// without the toolkit. Whoever opens windows for the program or for scripts adds an entry.
#pragma once

#include "platform/desktop/desktop.h"
#include "report/CuMsgSink.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CuDelayCallback;
class CwScriptAdd;

struct CuScreenPart
{
    // A report in a message box; false where it cannot be shown.
    bool (*showReport) (CuWindowId owner, std::string_view header, std::string_view body, CuMsgKind kind);

    platform::Desktop& (*desktop) ();
    std::unique_ptr<platform::TrayIcon> (*makeTrayIcon) (platform::TrayIcon::Handler handler);

    // Shows something that the user wanted to know.
    bool (*showText) (std::string_view title, std::string_view text);

    // A window that shows how far work is; it closes with the object. Null, after a report, where it cannot be shown.
    std::unique_ptr<CuDelayCallback> (*showProgress) (std::string_view title);

    // A page of help, as users have a viewer for.
    void (*showHelp) (CuWindowId owner, std::string_view address);

    // Runs a wizard until it has closed; false after messages. Null until there is a window for it. Its script is told
    // the name that was given.
    bool (*showWizard) (std::string_view configFile, std::string_view givenName);

    // The windows of a script that has started without them; `front` is the host that it knows.
    std::unique_ptr<CwScriptAdd> (*makeScriptHost) (CwScriptAdd& front);

    // What the user has copied, and a text for him to paste; false after a message.
    std::optional<std::string> (*clipboardText) ();
    bool (*setClipboardText) (std::string_view text);

    // Behind keys that paste such a text: waits until it was fetched, but not for long.
    void (*letPaste) ();

    // Loaded at the first call; nothing where the user has no display, or the part is missing.
    static const CuScreenPart* Get ();

    // For whoever has got nothing: false, after a message that says why.
    static bool TellFailure ();
};
