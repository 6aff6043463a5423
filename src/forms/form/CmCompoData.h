// The form engine: a definition of variables becomes a form that people fill in, inside a window that a host provides.
//
// A form is built in two steps: Create reads the definition, CreateControls makes the fields. From then on the form
// does what the user asks for, calls the handlers that the definition has for its fields, and hands the values to its
// host.
//
// Handlers run one at a time: what happens while one is at work, or while the form writes into its own controls, calls
// none. No host may end or rebuild a form meanwhile; IsBusy tells.
//
// A form that is only measured (SetMeasureOnly) has no windows and needs no display: it knows where they would be.
#pragma once

#include "forms/form/CmCompoDataDlg.h"
#include "forms/form/CmCompoDataExt.h"
#include "forms/form/CmCompoDataField.h"
#include "forms/layout/CwSetVarDlgLayout.h"
#include "platform/ui/UiTimers.h"
#include "script/parser/CwSMsg.h"

#include <QPointer>
#include <QWidget>

#include <array>
#include <functional>
#include <list>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CmCompoDataBuild;
class CmCompoDataScript;
class CwScript;
class CwSValue;
class QKeyEvent;
class QWheelEvent;
struct CwSFunc;

// A function that the host of a form offers to its handlers (DataInternalMagic). False after a message.
struct CmCompoDataMagic
{
    using Parameters = std::span<const std::optional<std::string>>;

    std::string name;
    std::function<bool (QWidget* window, std::string& result, Parameters parameters)> call;
};

struct CmCompoDataOptions : CwSetVarDlgLayout::LoadOptions
{
    // The buttons "Clear" and "Defaults" ask whether the current page is meant or all.
    bool hasClearMenu = false, hasDefaultsMenu = false;
};

class CmCompoData : public CwSetVarDlgLayout
{
public:
    static constexpr int AllPages = -1;
    using Options = CmCompoDataOptions;

    // The file is what handlers are told, and where messages say that their errors are.
    explicit CmCompoData (std::string definitionFile = {}, std::string_view passwordKey = {}, CuEnvelope keyMode = {},
                          std::vector<CmCompoDataMagic> magic = {});
    virtual ~CmCompoData ();

    // ---- Life

    void SetMeasureOnly () noexcept { isMeasureOnly_ = true; }

    // The handlers are looked at, and none of them runs.
    void SetCheckOnly () noexcept { isCheckOnly_ = true; }
    bool IsCheckOnly () const noexcept { return isCheckOnly_; }
    std::vector<CwSMsg> TakeCheckMessages () { return std::exchange (checkMessages_, {}); }

    // Reads the definition. The engine is that of the script that shows the form, if any.
    bool Create (QWidget* window, CmCompoDataDlg& host, CwScript* callingEngine, const CwSetVarButtons& buttons,
                 const CwSetVarSource& source, std::string_view mainSection, const Options& options = {});

    // Makes the controls, with ids from the first one on, and runs the start events unless the host will do so itself.
    bool CreateControls (bool canCancel, int firstId, bool withoutStartEvents);

    // DataOnInit and DataOnChange of all fields; then one field may ask for its path at once. True when one did.
    bool RunStartEvents ();

    void DestroyControls ();

    // A handler runs, or the form writes into its controls.
    bool IsBusy () const noexcept { return busy_ > 0; }

    // Moves the windows to where those of a form that was only measured would be. False, and nothing has changed, when
    // the two do not have the same controls.
    bool ApplyLayoutFrom (const CmCompoData& measured);

    QWidget* ParentWindow () const noexcept { return window_; }
    int GetButtonRowEnd () const noexcept { return buttonRowEnd_; } // the width of all buttons
    const std::string& GetCfgFile () const noexcept { return file_; }

    // ---- What hosts may do in their own way

    virtual void ReportError (QWidget* window);
    virtual void ShowHelp (QWidget* window, std::string_view file, std::string_view topic);
    virtual bool IsFormActive () { return true; } // whether the form may take the focus

    enum class ActionResult
    {
        Done,
        Failed,
        Unknown,
        NotHere
    };
    virtual ActionResult DoDialogAction (std::string_view action) = 0;

    // ---- Fields

    std::list<CmCompoDataField>& Fields () noexcept { return fields_; }
    const std::list<CmCompoDataField>& Fields () const noexcept { return fields_; }
    CmCompoDataField* FindField (std::string_view variable);

    // Without a name, that of the variable whose handler runs. None after a message.
    CmCompoDataField* FindVarChecked (std::optional<std::string_view> variable);

    // With `excludesTexts`, only titles that mark a letter follow the field.
    void EnableField (CmCompoDataField& field, bool on, bool showsOrHides, bool excludesTexts);

    // The font of the form, or a fixed one where the variable asks for it.
    QFont FontFor (const CwSetVarVar* variable) const;

    // ---- Values

    // What the controls hold, as the checks of the variable want it. `pushesHistory`: what was entered counts as used.
    CwSetVarInput GetFieldValue (const CmCompoDataField& field, bool pushesHistory = false) const;
    CwDataVar GetValue (const CmCompoDataField& field) const; // unchecked

    // Shows a value. The caret moves by `shift` with the text before it.
    void SetFieldValue (CmCompoDataField& field, const CwSetVarRaw& state, std::optional<int> shift = {});
    void SetValue (CmCompoDataField& field, const std::optional<CwDataVar>& value, std::optional<int> shift = {});
    void SetExtendedText (const CmCompoDataField& field, const std::optional<std::string>& text);

    // For a field that has new entries or limits: those that its first value needs may come from a handler.
    void RepeatInitialValue (CmCompoDataField& field, bool isCut = false);

    void ClearFields (int page);
    void ResetFields (int page);

    struct Validation
    {
        bool isQuiet = false;    // takes what there is, and empty texts for what is wrong
        bool skipsTexts = false; // labels, group boxes and lines
        int page = AllPages;
    };

    // Hands the values to the host. False at the first one that is wrong: its field is shown, its title given, and why
    // is collected on the thread.
    bool ValidateAll (const Validation& validation, std::string* title = nullptr);

    // ---- Pages and focus

    int CurrentPage () const; // AllPages: the form has none
    const CmCompoDataField* CurrentField () const;
    void ShowPage (int page);
    void ShowSelectedPage () { ShowPage (CurrentPage ()); }
    void ShowField (CmCompoDataField& field);

    // Without a page, on that of the field.
    void FocusField (std::optional<int> page, std::string_view variable);
    bool HasHandlerFocused () const noexcept { return hasHandlerFocused_; } // some field, with FocusField
    bool FocusControl (CmCompoDataConn* control);

    // The window is the part of the control that has the focus.
    void ScrollIntoView (CmCompoDataConn& control, const QWidget* window = nullptr);
    void ScrollPage (int top);
    bool ScrollByWheel (QWheelEvent& event);

    // A key on its way to a control of the form or a button beside it: every host gives them to the form first. True:
    // it has done its work.
    bool HandleKey (QWidget* control, const QKeyEvent& key);
    void HandleHelpKey (const CwSetVarVar* variable);
    void GoToRequiredField (bool backward);

    void OnCommand (int command); // of a button below the form

    // ---- Events. True when the handler has succeeded or there is none to run; a failure is reported.

    bool CallDataOnInit (CmCompoDataField& field);
    bool CallDataOnChange (CmCompoDataField& field, unsigned flags); // CmCompoDataChange
    bool CallDataOnValidate (CmCompoDataField& field, unsigned flags);
    bool CallDataOnCustomAction (CmCompoDataField& field, std::string_view action);
    bool CallDataOnFindText (CmCompoDataField& field, int mode); // CmCompoDataFind

    // Any other handler; without a field, that of the form.
    bool CanRunHandler (CmCompoDataEvent event, const CmCompoDataField* field) const;
    bool CallHandler (CmCompoDataEvent event, CmCompoDataField* field, std::span<const CwSValue> arguments,
                      CwSValue* result = nullptr);
    bool FailHandler (CmCompoDataEvent event, const CmCompoDataField* field); // reports why its result is of no use

    bool CallChangeAll (unsigned flags, int page);
    bool CallInitAll (int page);

    // Whether the handler agrees; true where there is none, and where that for cancelling fails a second time.
    bool QueryFinish ();
    bool QueryCancel ();

    // Whether a handler has failed and not succeeded since.
    bool IsFailing () const noexcept { return !failing_.empty (); }

    // The handler is called again and again, until the time is 0. False after a message: there is no such handler, or
    // too many timers run.
    bool SetTimer (std::string_view variable, int milliseconds);

    // Something that a handler wants the host to do. False after a message.
    bool DialogAction (std::string_view action);
    void DoubleClicked (); // the same as the host's default button, where it has one

    // ---- For the controls and the script

    template <class Control>
    Control& Own (std::unique_ptr<Control> control)
    {
        Control& made = *control;
        controls_.push_back (std::move (control));
        return made;
    }

    // Notes where a control would be; true in a form that is only measured.
    bool RecordCreate (CmCompoDataConn& control, std::string_view text, const QRect& place);

    CwScript* CallingEngine () const noexcept { return callingEngine_; }
    const std::string& CurrentVariable () const noexcept { return currentVariable_; } // whose handler runs
    std::optional<std::string> EncodeData (); // the definition as a text that scripts keep
    const std::vector<CmCompoDataMagic>& Magic () const noexcept { return magic_; }

    // While one is alive, no handler runs.
    class Busy
    {
    public:
        explicit Busy (CmCompoData& form) : form_ (form) { ++form.busy_; }
        ~Busy () { --form_.busy_; }
        Busy (const Busy&) = delete;
        Busy& operator= (const Busy&) = delete;

    private:
        CmCompoData& form_;
    };

private:
    friend class CmCompoDataBuild;

    struct Record
    {
        CmCompoDataConn* control;
        std::string text;
        QRect place;
    };

    bool IsOnPage (const CmCompoDataField& field, int page) const
    {
        return page == AllPages || field.page == AllPages || field.page == page;
    }
    CmCompoDataConn* ControlOf (const QWidget* window) const;
    bool HasPages () const { return tabs_ || pageList_; }
    int PageCount () const;
    void SelectPage (int page);
    void UpdateScrollBar ();
    CmCompoDataConn* FirstControl (const CmCompoDataField& page) const;
    bool IsChoosingPageByKey () const;
    void RepairFocus (CmCompoDataConn* from);
    void OnFocus (const QWidget* window);
    CwDataVar StateOf (const CmCompoDataField& field) const;
    bool TakeValue (const CmCompoDataField& field, CwDataVar& value) const;
    bool CheckValue (CmCompoDataField& field, CwDataVar& value);
    void ShowInvalid (CmCompoDataField& field);
    void ClearField (CmCompoDataField& field);

    // For CreateControls: reads the script before there are fields, and afterwards finds its handlers for them. False
    // after a message, where the script, or one that a button needs, is not as it must be.
    bool LoadHandlers ();
    bool BindHandlers ();
    bool BindHandler (const CwSFunc& function);
    bool CheckNeeded (const CmCompoDataField& field, bool isNeeded, CmCompoDataEvent event) const;
    bool CheckQtzElements (bool ok) const;
    void CheckUse ();

    bool Query (CmCompoDataEvent event);
    void TellTrees (int page, bool isSorted); // that their selection, or their order, is a new one
    void OnDataTimer (int id);

    const std::string file_;
    const std::vector<CmCompoDataMagic> magic_;
    bool isMeasureOnly_ = false, isCheckOnly_ = false;
    bool keepsUndo_ = false; // while a button changes all fields, which may have been the wrong one

    QPointer<QWidget> window_; // may end before the form
    CmCompoDataDlg* host_ = nullptr;
    std::optional<CwSetVarSource> source_;
    bool hasClearMenu_ = false, hasDefaultsMenu_ = false;

    // ---- Controls; those that contain others come first
    std::vector<std::unique_ptr<CmCompoDataConn>> controls_;
    std::list<CmCompoDataField> fields_;
    std::vector<Record> records_;
    CmCompoDataConn *tabs_ = nullptr, *pageList_ = nullptr; // one of them, where there are pages
    CmCompoDataConn *formFrame_ = nullptr, *scrollBar_ = nullptr, *defaultButton_ = nullptr;
    int buttonRowEnd_ = 0;
    bool hasFieldHelp_ = false;
    CmCompoDataField* currentPane_ = nullptr;
    QMetaObject::Connection focusWatch_;

    // ---- Handlers
    std::unique_ptr<CmCompoDataScript> script_;
    CmCompoDataExt extension_ {*this};
    CmCompoDataEvents pageHandlers_;
    std::string currentVariable_;
    std::set<std::string> failing_; // handlers whose latest run failed
    bool hasFailedAgain_ = false;   // the latest failure was not its handler's first in a row
    int busy_ = 0;
    bool hasHandlerFocused_ = false, showsInitialValues_ = false;
    std::vector<CwSMsg> checkMessages_;
    CuNameValueList extendedTexts_; // by variable

    static constexpr int firstTimer = 100, lastTimer = 120;
    std::array<std::optional<std::string>, lastTimer - firstTimer + 1>
        timerNames_; // the variables, empty: the form's own
    std::unique_ptr<UiTimers> timers_;
};
