// What the part with windows does for the rest of the program.
#include "report/CuScreenPart.h"

#include "base/CuDelayCallback.h"
#include "dialogs/CmScriptAdd.h"
#include "platform/desktop/guiThread.h"
#include "platform/ui/displayDesktop.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows.h"
#include "report/CuExit.h"
#include "ui/dialogs/CwWorkingDlg.h"
#include "ui/messages/CuHelp.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuClipboard.h"
#include "ui/windows/CuTrayEvents.h"
#include "wizard/CDlg.h"

#include <mutex>

namespace
{
bool showText (std::string_view title, std::string_view text)
{
    CwMsgBox::Options options;
    options.fullWidth = true; // it is broken into lines already
    return CwMsgBox::Show (nullptr, title, text, CwMsgBox::Information, options) != CwMsgBox::NotShown;
}

class ProgressWindow : public CuDelayCallback
{
public:
    bool Open (std::string_view title) { return dialog_.Create (nullptr, title, {}); }

protected:
    void Notify (std::optional<std::string_view> text) override
    {
        platform::pumpWaiting ();
        if (!text)
            return;
        const bool isCounting = Total () > 0;
        dialog_.SetText (isCounting, *text);
        if (isCounting)
            dialog_.SetProgress (static_cast<std::int64_t> (Done ()), 0, static_cast<std::int64_t> (Total ()));
        else
            dialog_.SetText (1, {});
    }

private:
    CwWorkingDlg dialog_;
};

std::unique_ptr<CuDelayCallback> showProgress (std::string_view title)
{
    auto window = std::make_unique<ProgressWindow> ();
    return window->Open (title) ? std::move (window) : nullptr;
}

void showHelp (CuWindowId owner, std::string_view address)
{
    platform::callGui ([&] { CuStuff::ShowHelpTopic (platform::windowOf (owner), address, "."); });
}

std::unique_ptr<CwScriptAdd> makeScriptHost (CwScriptAdd& front)
{
    return std::make_unique<CmScriptAdd> (CmScriptAdd::Setup {.front = &front});
}

// The window reports what is wrong; the script goes on behind it.
bool showWizard (std::string_view configFile, std::string_view givenName)
{
    platform::callGui ([&] { CDlg (std::string (configFile), std::string (givenName)).run (); });
    return true;
}
}

// Found by its name. A display that is named but does not answer is none: terminals keep its name long after it has
// gone.
extern "C" const CuScreenPart* velantisScreenPart ()
{
    static constexpr CuScreenPart part {CwMsgBox::ShowReport,
                                        platform::displayDesktop,
                                        CuMakeTrayIcon,
                                        showText,
                                        showProgress,
                                        showHelp,
                                        showWizard,
                                        makeScriptHost,
                                        CuStuff::GetClipboardText,
                                        CuStuff::CopyToClipboard,
                                        platform::letPaste};
    if (!platform::hasScreen ())
        return nullptr;
    static std::once_flag isExplained;
    std::call_once (isExplained, [] { platform::postGui (CuExplainExit); });
    return &part;
}
