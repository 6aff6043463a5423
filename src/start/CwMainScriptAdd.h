// The host of a definition's Main. It knows what the command line has set, and gets its windows when the script opens the
// first one: until then nothing of the toolkit is loaded, and a script without windows starts at once.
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
    bool DontShowDlg (std::string_view title, std::string_view entries) override;
    std::optional<bool> FileDlg (const FileChoice& choice, CwSList& result) override;
    std::optional<bool> DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                std::string& result) override;
    std::optional<bool> FontDlg (CwSFontDlgArgs& arguments) override;
    std::optional<bool> DataDlg (CwSDataDlgArgs& arguments) override;
    bool ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result) override;
    bool TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result) override;
    std::optional<bool> TreeDlg (const CwSTable& tree, const ListChoice& choice, CwSList& result) override;
    std::optional<bool> TreeListDlg (CwSTreeListDlgArgs& arguments) override;
    std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments) override;
    bool TableInputDlg (CwSTableInputDlgArgs& arguments) override;
    bool TableStateDlg (CwSTableStateDlgArgs& arguments) override;
    bool ExplorerDlg (CwSExplorerDlgArgs& arguments) override;
    bool RegDlg (CwSRegDlgArgs& arguments) override;
    bool OsLangDlg (CwSOsLangDlgArgs& arguments) override;
    bool CheckDataFile (std::string_view file, bool flag, std::string_view section,
                        std::vector<CwSMsg>& messages) override;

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

private:
    CwScriptAdd* Windows (); // null where there is no display
    template <class Operation>
    auto Ask (Operation operation);
    template <class Operation>
    bool Tell (bool opensWindow, Operation operation);

    const CuNameValueList& configuration_;
    std::unique_ptr<CwScriptAdd> windows_;
};
