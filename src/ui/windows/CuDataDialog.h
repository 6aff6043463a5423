// The data dialog: a form in a window of its own, in which the user fills in what a definition asks for.
//
// Forms stand on top of all the rooms that need this dialog, so forms/ registers the one object that shows it:
//
//     CuDataVarList values;
//     CuDataRequest request {.owner = this, .values = values, .definition = &definition, .section = "Data"};
//     if (CuDataDialog::Run (request).code == UiDialog::Ok) ...
#pragma once

#include "base/CuDataVarList.h"
#include "script/builtins/dialogs/CuDataButtons.h"
#include "script/parser/CwSMsg.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CwCfgFile;
class CwScriptAdd;
class QWidget;

struct CuDataRequest
{
    enum Options : std::uint32_t
    {
        RichHelp = 1,         // the help text is rich text
        NoDefaults = 2,       // no command that gives all fields their defaults
        NoClear = 4,          // nor one that empties them
        NoRequiredMarks = 8,  // fields that must be filled in are not marked
        FixedSize = 0x10,     // its place is still remembered
        ReportFailure = 0x20, // a form that cannot be shown is reported before Run returns
        NoOk = 0x40,
        NoCancel = 0x80,
        RestoreTab = 0x100,
        RestoreControl = 0x200,
        NoEscape = 0x400, // with NoCancel: the user cannot cancel
        OneLabelWidth = 0x800,
        Trusted = 0x1000, // its handlers run outside of the sandbox
        MinimizeOnly = 0x2000
    };

    std::uint32_t options = 0;
    QWidget* owner = nullptr;
    CuDataVarList& values; // what the fields begin with; after OK, what the user has entered

    // One of the two says what is asked for: a definition in memory, which the dialog may complete, or the name of its
    // file. A data-configuration text may take the place of the name.
    CwCfgFile* definition = nullptr;
    bool isApproved = false; // its handlers may do everything, also where the caller has added to it
    std::string file;
    bool useTemplateFile = false;               // the file's placeholders stand in the ".dvar" file beside it,
    const CuNameValueList* templates = nullptr; // or here

    std::string section;
    std::string picture;
    std::optional<std::string> stateKey; // where the registry keeps the window's state; empty: the usual place
    int width = 0;                       // the wanted one; 0: as wide as the screen allows
    std::string helpText;                // none: the form's own
    const CuDataButtons* buttons = nullptr;
    std::string dontShowEntry;        // adds "Don't show this message again", which the registry keeps there
    std::uint32_t alertFlags = 0;     // of CuStuff::AlertWindow
    std::function<bool ()> isToClose; // asked twice a second
    CwScriptAdd* host = nullptr;      // of the script that asks
};

struct CuDataAnswer
{
    int code = -1;          // as UiDialog: OK, Cancel, or that it could not be shown
    int button = 0;         // 1 to 5 of those that accept, -1 to -5 of those that cancel
    bool hasFailed = false; // the definition makes no form; the reason is among the messages
};

// While one lives, no form gets more rights than the text that has asked for the dialog, whoever has approved the form.
// On the GUI thread.
class CuSealedForms
{
public:
    explicit CuSealedForms (bool isSealed) noexcept : isSealed_ (isSealed) { depth_ += isSealed; }
    ~CuSealedForms () { depth_ -= isSealed_; }
    CuSealedForms (const CuSealedForms&) = delete;
    CuSealedForms& operator= (const CuSealedForms&) = delete;

    static bool IsThere () noexcept { return depth_ > 0; }

private:
    static inline int depth_ = 0;
    const bool isSealed_;
};

class CuDataDialog
{
public:
    // On the GUI thread.
    static CuDataAnswer Run (CuDataRequest& request);

    // Builds the form without showing it and collects what is wrong with its definition. False after a message.
    static bool Check (std::string_view file, bool useTemplateFile, std::string_view section,
                       std::vector<CwSMsg>& messages);

protected:
    // The object lives as long as the program; the last one made is used.
    CuDataDialog ();
    virtual ~CuDataDialog ();

private:
    virtual CuDataAnswer DoRun (CuDataRequest& request) = 0;
    virtual bool DoCheck (std::string_view file, bool useTemplateFile, std::string_view section,
                          std::vector<CwSMsg>& messages) = 0;
};
