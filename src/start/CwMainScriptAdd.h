// The host of a definition's Main. It knows what the command line has set, and gets its windows when the script opens
// the first one: until then nothing of the toolkit is loaded, and a script without windows starts at once.
//
// Without a display a script works on where it only wants to show something. What asks a person fails.
#pragma once

#include "script/engine/CwScriptAdd.h"

#include <memory>

class CwMainScriptAdd : public CwScriptAdd
{
public:
    explicit CwMainScriptAdd (const CuNameValueList& configuration) : configuration_ (configuration) {}

    std::optional<std::string> GetConfigVar (std::string_view name) override;
    bool GetConfigList (CwSMap& result, std::uint32_t flags) override;

    CuWindowId GetHostWnd () override;
    std::optional<int> ShowMessage (const Message& message) override;
    std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments) override;

    bool ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion) override;
    bool ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable) override;
    bool ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum) override;
    bool ProgressDlgBar (int position, int minimum, int maximum) override;
    std::optional<bool> ProgressDlgCancel () override;
    bool ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                            int height) override;
    bool ProgressDlgTextEx (OptionalText status, OptionalText line) override;
    bool ProgressDlgWaitEx () override;
    bool ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay) override;
    CuWindowId GetProgressWnd (int selector) override;
    CuWindowId GetProgressResult () override;
    bool BackgroundDlgShow (const Background& background) override;
    bool BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3) override;
    bool BackgroundDlgHide () override;

    std::function<void ()> GetMessagePump () override;
    bool CallFunction (const CwSFuncDef& record, CwSCall& call) override;
    void OnStatementDone () override;

protected:
    CwScriptAdd* Windows () override;

private:
    CwScriptAdd* Open (); // null where there is no display
    template <class Operation>
    bool Tell (bool opensWindow, Operation operation);

    const CuNameValueList& configuration_;
    std::unique_ptr<CwScriptAdd> windows_;
};
