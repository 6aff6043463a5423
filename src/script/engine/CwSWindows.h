// The windows of a script: dialogs in which it asks somebody, and those that tell how far it is.
//
// The host of the script gives them where it has some: CwScriptAdd::Windows. Other threads may call the operations for
// progress too. An operation that fails leaves its message on the calling thread and gives false or nothing.
#pragma once

#include "report/CuMsgSink.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CwSList;
class CwSMap;
class CwSTable;
struct CwSMsg;

// What the dialog built-ins prepare for their dialog: script/builtins/dialogs/DialogArguments.h.
struct CwSDataDlgArgs;
struct CwSProcessDlgArgs;
struct CwSTableInputDlgArgs;
struct CwSTableStateDlgArgs;
struct CwSTreeListDlgArgs;
struct CwSExplorerDlgArgs;
struct CwSRegDlgArgs;
struct CwSOsLangDlgArgs;
struct CwSFontDlgArgs;

class CwSWindows
{
public:
    virtual ~CwSWindows () = default;

    // ---- Dialogs

    struct Message
    {
        std::string_view text, title;
        std::uint32_t flags = 0;
        int timeout = 0;
        std::string_view timeoutText;
        std::string_view buttons; // all in one text
        std::string_view dontShowEntry;
        int dontShowResult = 0;
        std::string_view bitmap;
    };
    virtual std::optional<int> ShowMessage (const Message& message) = 0; // the button that was pressed
    virtual bool DontShowDlg (std::string_view title, std::string_view entries) = 0;

    struct FileChoice
    {
        bool open = true;
        std::string_view path, title;
        const CwSMap* filter = nullptr; // texts to patterns
        std::uint32_t flags = 0;
        std::string_view registryKey;
    };
    virtual std::optional<bool> FileDlg (const FileChoice& choice, CwSList& result) = 0;
    virtual std::optional<bool> DirDlg (std::string_view path, std::string_view title, bool drivesOnly,
                                        std::string& result) = 0;
    virtual std::optional<bool> DataDlg (CwSDataDlgArgs& arguments) = 0;

    struct ListChoice
    {
        std::string_view title, header, bitmap;
        std::uint64_t options = 0;
        int minSelect = 0;
        std::optional<std::string_view> registryKey; // none: the dialog forgets its state; empty: its usual place
        const CwSList* selected = nullptr;
        int descriptionLines = 0; // only for trees
    };
    virtual bool ListDlg (const CwSList& entries, const ListChoice& choice, CwSList& result) = 0;
    virtual bool TableDlg (const CwSTable& rows, const ListChoice& choice, CwSList& result) = 0;
    virtual std::optional<bool> TreeDlg (const CwSTable& tree, const ListChoice& choice, CwSList& result) = 0;
    virtual std::optional<bool> TreeListDlg (CwSTreeListDlgArgs& arguments) = 0;
    virtual std::optional<bool> ProcessDlg (CwSProcessDlgArgs& arguments) = 0;
    virtual bool TableInputDlg (CwSTableInputDlgArgs& arguments) = 0;
    virtual bool TableStateDlg (CwSTableStateDlgArgs& arguments) = 0;
    virtual bool ExplorerDlg (CwSExplorerDlgArgs& arguments) = 0;
    virtual bool RegDlg (CwSRegDlgArgs& arguments) = 0;
    virtual bool OsLangDlg (CwSOsLangDlgArgs& arguments) = 0;
    virtual std::optional<bool> FontDlg (CwSFontDlgArgs& arguments) = 0;

    // Whether the definition of a form is right.
    virtual bool CheckDataFile (std::string_view file, bool useTemplateFile, std::string_view section,
                                std::vector<CwSMsg>& messages) = 0;

    // ---- Progress: windows that stay open while the script works

    using OptionalText = std::optional<std::string_view>; // none: stays as it is

    // Without a title the window is closed. Without a question nobody can cancel; an empty one is not asked.
    virtual bool ProgressDlgShow (OptionalText title, bool showBar, OptionalText cancelQuestion) = 0;
    virtual bool ProgressDlgText (OptionalText line1, OptionalText line2, bool skippable) = 0;
    virtual bool ProgressDlgBarScaled (std::uint64_t position, std::uint64_t minimum, std::uint64_t maximum) = 0;
    virtual bool ProgressDlgBar (int position, int minimum, int maximum) = 0; // -1: not given
    virtual std::optional<bool> ProgressDlgCancel () = 0;                     // whether the user has cancelled

    virtual bool ProgressDlgShowEx (OptionalText title, std::string_view bitmap, int bitmapPosition, int width,
                                    int height) = 0;
    virtual bool ProgressDlgTextEx (OptionalText status, OptionalText line) = 0;
    virtual bool ProgressDlgWaitEx () = 0;
    virtual bool ProgressDlgStreamFileEx (std::string_view file, std::uint32_t delay) = 0; // an empty name ends it

    // Where extensions show their own progress; 0 when none is open. -1 the window, 0 and 1 its texts; and its bar.
    virtual CuWindowId GetProgressWnd (int selector) = 0;
    virtual CuWindowId GetProgressResult () = 0;

    struct Background
    {
        std::string_view bitmap;
        std::uint32_t transparentColor = 0; // red in the lowest byte, as all of these
        std::string_view font;
        std::uint32_t heights[3] {}; // points
        std::uint32_t colorStart = 0, colorEnd = 0, colorTop = 0, colorBottom = 0;
    };
    virtual bool BackgroundDlgShow (const Background& background) = 0;
    virtual bool BackgroundDlgText (OptionalText line1, OptionalText line2, OptionalText line3) = 0;
    virtual bool BackgroundDlgHide () = 0;

    // ---- What extensions need for windows of their own

    // The window that dialogs stand above: the innermost of those that are open.
    virtual CuWindowId GetHostWnd () = 0;

    // Serves the waiting messages of all windows.
    virtual std::function<void ()> GetMessagePump () = 0;
};
