#include "forms/dialogs/CmScriptDataDlg.h"

#include "base/CuCrc.h"
#include "base/CuInteger.h"
#include "base/CuStr.h"
#include "dialogs/CmScriptDescDlg.h"
#include "drawing/CuIconSpec.h"
#include "platform/ui/metrics.h"
#include "report/CuMsgSink.h"
#include "script/engine/CwScript.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "text/CuSplitPath.h"
#include "ui/messages/CuHelp.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QKeyEvent>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QSizeGrip>

#include <algorithm>

namespace
{
using Request = CuDataRequest;

// The numbers by which scripts and tools know what stands in the dialog.
constexpr int firstControl = 2700, firstOk = 2657, firstCancel = 2662;
constexpr int clearButton = 2178, defaultsButton = 2179, helpButton = 2183;

constexpr const char* usualStateKey = "HKCU\\Software\\Morvane\\QTZ\\DataDlg";
constexpr const char* dontShow = "__DontShow"; // a variable that the dialog adds
constexpr int pictureX = 8, pictureY = 10, pictureGap = 10, gripSize = 12;
constexpr int besideWindow = 30; // of the screen's width

// The entry of a definition by which a field starts a program or writes a file; null for most fields.
const char* reachOf (const CwSetVarVar& variable)
{
    return !variable.checkCommand.empty () ? "CheckCmd32" : variable.store;
}

enum Timer
{
    StartTimer = 1,
    PollTimer
};

unsigned frameOf (std::uint32_t options, bool canCancel)
{
    unsigned frame = options & Request::FixedSize ? UiDialog::Fixed
                     : options & Request::MinimizeOnly
                         ? UiDialog::MinimizeBox
                         : UiDialog::Sizable | UiDialog::MinimizeBox | UiDialog::MaximizeBox;
    return canCancel ? frame : frame | UiDialog::NoCloseBox;
}

// What a picture takes of the window's width.
int roomOf (const CuButtonBitmaps& picture)
{
    return picture.Width () > 0 ? picture.Width () + pictureGap : 0;
}
}

class CmScriptDataDlg::MyCompoData : public CmCompoData
{
public:
    MyCompoData (CmScriptDataDlg& dialog, std::string file)
        : CmCompoData (std::move (file), CuBuiltinKey (CuKey::Account), CuEnvelope::With), dialog_ (dialog)
    {
    }
    ~MyCompoData () override { DestroyControls (); } // while it can still report errors

    void ShowHelp (QWidget* window, std::string_view file, std::string_view topic) override
    {
        if (CuIsInteger (topic))
            CuStuff::ShowHelp (window, file, CuStuff::HelpCommand::Context, {},
                               static_cast<std::uint32_t> (CuStrToInt64 (topic)));
        else
            CuStuff::ShowHelpTopic (window, file, topic);
    }

    ActionResult DoDialogAction (std::string_view action) override
    {
        if (CuStrIEqual (action, "(CancelForce)"))
        {
            dialog_.end (UiDialog::Cancel);
            return ActionResult::Done;
        }
        if (CuStrIEqual (action, "(Ok)") || CuStrIEqual (action, "(CtrlDblclk)"))
            action = "(Ok1)";
        else if (CuStrIEqual (action, "(Cancel)"))
            action = "(Cancel1)";
        for (int button = 1; button <= static_cast<int> (CwSetVarButtons::Most); ++button)
            if (CuStrIEqual (action, CuFormat ("(Ok[*])", button)))
            {
                dialog_.Accept (button);
                return ActionResult::Done;
            }
            else if (CuStrIEqual (action, CuFormat ("(Cancel[*])", button)))
            {
                dialog_.Cancel (-button, false);
                return ActionResult::Done;
            }
        return ActionResult::Unknown;
    }

private:
    CmScriptDataDlg& dialog_;
};

CmScriptDataDlg::CmScriptDataDlg (CuDataRequest& request, CwSetVarSource source)
    : UiDialog (request.owner),
      request_ (request),
      source_ (std::move (source)),
      timers_ (
          [this] (int timer)
          {
              if (timer == StartTimer)
                  StartHandlers ();
              else if (request_.isToClose ())
                  Cancel (-1, true);
          })
{
    setFrame (frameOf (request.options, CanCancel ()));
    if (request.host)
        engine_ = std::make_unique<CwScript> (CwScript::Globals::Lasting, request.host);
}

CmScriptDataDlg::~CmScriptDataDlg () = default;

bool CmScriptDataDlg::IsSizable () const noexcept
{
    return !Has (Request::FixedSize) && !Has (Request::MinimizeOnly);
}

bool CmScriptDataDlg::CanCancel () const noexcept
{
    return !(Has (Request::NoCancel) && Has (Request::NoEscape));
}

CuDataAnswer CmScriptDataDlg::DoModal ()
{
    answer_.code = run ();
    if (answer_.hasFailed && Has (Request::ReportFailure))
    {
        CuFail (0, {"Bei der Anzeige des Eingabedialogs ist ein Fehler aufgetreten.",
                    "An error occurred while trying to open the input dialog."});
        CuMsgSink::Report (platform::idOf (request_.owner), CuMsgKind::Error, 12221, 0);
    }
    return answer_;
}

bool CmScriptDataDlg::keyBefore (QWidget* control, const QKeyEvent& key)
{
    if (!form_)
        return false;
    StartHandlers ();
    return form_->HandleKey (control, key);
}

// ---- Starting

void CmScriptDataDlg::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    if (Start ())
        return;
    CuFail (0, {"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten.",
                "An error occurred during initialization of the dialog."});
    answer_.hasFailed = true;
    end (UiDialog::Cancel);
}

bool CmScriptDataDlg::Start ()
{
    const std::shared_ptr<CwCfgFile> definition = source_.OpenConfig ();
    if (!definition || !FindStateKey (*definition))
        return false;
    const std::string title = definition->GetValueLang (CuGetLanguage (), request_.section, "Title");
    setTitle (!title.empty () ? title : CuPickText ({"Dateneingabe", "Please enter the required data"}));
    if (!request_.dontShowEntry.empty () && !AddDontShowBox (*definition))
    {
        answer_.button = 1;
        end (UiDialog::Ok);
        return true;
    }
    {
        const CuMsgSuppress quiet; // it can do without a picture
        picture_.Load (request_.picture);
    }

    const bool isPlaced = IsSizable () && RestorePlace (CuStuff::Placement::SizeToo);
    if (!MakeForm (isPlaced))
        return false;
    if (!IsSizable ())
        RestorePlace (CuStuff::Placement::PositionElseCentred);
    RestorePage ();

    timers_.startOnce (StartTimer, 1); // handlers find the dialog on the screen
    if (request_.isToClose)
        timers_.start (PollTimer, 500);
    if (request_.alertFlags)
        CuStuff::AlertWindow (*this, request_.alertFlags);
    return true;
}

// Once the dialog is on the screen; sooner for whoever has pressed keys in advance.
void CmScriptDataDlg::StartHandlers ()
{
    if (std::exchange (hasStarted_, true))
        return;
    const QPointer<QWidget> first = focusWidget ();
    const bool hadFocus = first && first->hasFocus ();
    form_->RunStartEvents ();
    if (!first || hadFocus || focusWidget () == first)
        return;
    // The toolkit has told it of the focus before the window had any, and says nothing now that another field has it.
    QFocusEvent lost (QEvent::FocusOut, Qt::OtherFocusReason);
    QCoreApplication::sendEvent (first, &lost);
}

// False where the user does not want to see the dialog any more.
bool CmScriptDataDlg::AddDontShowBox (CwCfgFile& definition) const
{
    {
        const CuMsgSuppress quiet;
        if (CwReg::GetUInt32 (request_.dontShowEntry) == 1u)
            return false;
    }
    if (definition.HasListItem (request_.section, dontShow))
        return true;
    definition.AddListItem (request_.section, -1, dontShow);
    const std::string section = std::string ("Data|") + dontShow;
    for (const auto& [key, value] :
         {std::pair<const char*, std::string_view> ("Config", dontShow),
          {"Type", "Bool"},
          {"FullRow", "Y"},
          {"Title", CuPickText ({"Diese Meldung nicht mehr anzeigen", "Don't show this message again"})}})
        definition.SetValue (section, key, value);
    return true;
}

// Each section has a place of its own, and loses it when it gets other variables.
bool CmScriptDataDlg::FindStateKey (const CwCfgFile& definition)
{
    if (!request_.stateKey)
        return true;
    std::vector<std::string> variables = definition.ListItems (request_.section);
    std::erase (variables, dontShow);
    std::ranges::sort (variables, CuNameLess ());
    std::uint32_t checksum = 0;
    for (const std::string& variable : variables)
        checksum = CuCrc32WideLower (checksum, variable);
    return CuStuff::DialogStateKey (request_.stateKey->empty () ? usualStateKey : *request_.stateKey,
                                    CuCrc32WideLower (0, request_.section), checksum, oldStateKey_, stateKey_);
}

bool CmScriptDataDlg::RestorePlace (CuStuff::Placement mode)
{
    const CuMsgSuppress quiet;
    QRect place;
    CuShow how = CuShow::Normal;
    const bool isStored =
        !oldStateKey_.empty () && CuStuff::RestoreWindowPlacement (oldStateKey_, place, *this, mode, how, &how);
    if (isStored && how == CuShow::Maximized)
        setWindowState (Qt::WindowMaximized);
    return isStored;
}

// ---- The form

CwSetVarButtons CmScriptDataDlg::Buttons () const
{
    if (!request_.buttons)
    {
        CwSetVarButtons buttons (Has (Request::NoOk) ? 0 : UiDialog::Ok,
                                 Has (Request::NoCancel) ? 0 : UiDialog::Cancel, !Has (Request::NoClear),
                                 !Has (Request::NoDefaults), true);
        buttons.clear.id = clearButton;
        buttons.defaults.id = defaultsButton;
        buttons.help.id = helpButton;
        return buttons;
    }
    CwSetVarButtons buttons;
    for (std::size_t i = 0; i < CwSetVarButtons::Most; ++i)
    {
        const int number = static_cast<int> (i);
        if (const std::string& text = request_.buttons->ok[i]; !text.empty ())
            buttons.ok.push_back ({.id = firstOk + number, .text = text});
        if (const std::string& text = request_.buttons->cancel[i]; !text.empty ())
            buttons.cancel.push_back ({.id = firstCancel + number, .text = text});
    }
    buttons.clear = {.id = clearButton, .text = request_.buttons->clear};
    buttons.defaults = {.id = defaultsButton, .text = request_.buttons->defaults};
    buttons.help = {.id = helpButton, .text = request_.buttons->help};
    return buttons;
}

std::unique_ptr<CmScriptDataDlg::MyCompoData> CmScriptDataDlg::NewForm () const
{
    auto form = std::make_unique<MyCompoData> (const_cast<CmScriptDataDlg&> (*this), source_.FileName ());
    CwSetVarLayoutMetrics metrics;
    metrics.fixedMinWidth = metrics.fixedMaxWidth = request_.width;
    metrics.checksWidth = false;
    metrics.showsRequired = !Has (Request::NoRequiredMarks);
    metrics.hasOneLabelWidth = Has (Request::OneLabelWidth);
    metrics.hasFixedListWidth = IsSizable ();
    form->SetMetrics (metrics);
    form->SetHostTrusted (Has (Request::Trusted));
    return form;
}

bool CmScriptDataDlg::Fill (MyCompoData& form, bool fitsWindow)
{
    const int left = roomOf (picture_);
    if (fitsWindow)
        form.SetHostArea ({left, 0, width () - left, height ()});
    CmCompoData::Options options;
    options.dropsHelp = request_.helpText.empty ();
    if (!form.Create (this, *this, engine_.get (), Buttons (), source_, request_.section, options))
        return false;
    // A text that may not use the system does not do it by naming a definition, either.
    for (const CwSetVarVar& variable : form.Variables ())
        if (const char* const reach = form.IsApproved () ? nullptr : reachOf (variable);
            reach && CuSealedForms::IsThere () && !CwScriptAdd::FailSystemAccess (reach))
            return false;
    return form.CreateControls (CanCancel (), firstControl, true);
}

bool CmScriptDataDlg::MakeForm (bool isPlaced)
{
    form_ = NewForm ();
    if (!Fill (*form_, isPlaced))
        return false;
    if (const QIcon icon =
            LoadIconFromSpec (form_->DialogIcon (), CuStuff::SplitDirFile (source_.FileName ()).directory);
        !icon.isNull ())
        setWindowIcon (icon);
    isArranged_ = true;
    if (!isPlaced)
    {
        // The form alone has found room on the screen; beside a picture it may have to become narrower.
        const int most = std::max (width (), CuWorkAreaWidth () - besideWindow);
        CuCenterWindow (*this, {std::min (width () + roomOf (picture_), most), height ()});
    }
    LimitSize ();
    ChooseDefaultButton ();
    return true;
}

// Without an OK button the toolkit would take the next one, which clears all fields.
void CmScriptDataDlg::ChooseDefaultButton ()
{
    const QList<QPushButton*> buttons = findChildren<QPushButton*> ();
    hasDefaultButton_ = std::ranges::any_of (buttons, &QPushButton::isDefault);
    for (QPushButton* const button : hasDefaultButton_ ? QList<QPushButton*> () : buttons)
        button->setAutoDefault (false);
}

// Enter accepts also where no button says so, as a double click in a list may.
void CmScriptDataDlg::keyPressEvent (QKeyEvent* event)
{
    const bool isEnter = event->key () == Qt::Key_Return || event->key () == Qt::Key_Enter;
    if (hasDefaultButton_ || !isEnter || event->modifiers () & ~Qt::KeypadModifier)
        return UiDialog::keyPressEvent (event);
    if (auto* const button = dynamic_cast<QPushButton*> (focusWidget ()))
        button->click ();
    else
        Accept (1);
}

void CmScriptDataDlg::LimitSize ()
{
    if (!IsSizable ())
        return setFixedSize (size ());
    constexpr int leastHeight = 100, leastHeightWithTabs = 200;
    const CwSetVarLayoutMetrics& metrics = form_->Metrics ();
    const int wanted =
        std::max (form_->GetRequiredWidth (), form_->GetButtonRowEnd () + metrics.leftMargin + metrics.rightMargin);
    setMinimumSize (std::min (wanted + roomOf (picture_), width ()),
                    std::min (height (), form_->HasSeveralTabPages () ? leastHeightWithTabs : leastHeight));
    grip_ = new QSizeGrip (this);
    grip_->resize (gripSize, gripSize);
    grip_->move (width () - gripSize, height () - gripSize);
}

void CmScriptDataDlg::resizeEvent (QResizeEvent* event)
{
    UiDialog::resizeEvent (event);
    if (!isArranged_ || isMinimized ())
        return;
    const auto measured = NewForm ();
    measured->SetMeasureOnly ();
    if (const CuMsgSuppress quiet; Fill (*measured, true))
        form_->ApplyLayoutFrom (*measured);
    if (grip_)
    {
        grip_->move (width () - gripSize, height () - gripSize);
        grip_->setVisible (!isMaximized ());
    }
    update ();
}

void CmScriptDataDlg::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    picture_.Paint (painter, pictureX, pictureY, height () - 2 * pictureY);
}

void CmScriptDataDlg::RestorePage ()
{
    if (stateKey_.empty ())
        return;
    const CuMsgSuppress quiet;
    if (Has (Request::RestoreTab))
        if (const auto page = CwReg::GetUInt32 (stateKey_, "ActTab"); page && *page < form_->TabPages ().size ())
            form_->FocusField (static_cast<int> (*page), {});
    if (Has (Request::RestoreControl))
        if (const auto field = CwReg::GetString (stateKey_, "ActControl"))
            form_->FocusField ({}, *field);
}

// ---- Answers

bool CmScriptDataDlg::AddEntry (std::string_view name, const CwDataVar& value)
{
    entries_.Set (name, value);
    return true;
}

void CmScriptDataDlg::Accept (int button)
{
    StartHandlers ();
    entries_.Clear ();
    if (!form_->ValidateAll ({}))
    {
        const std::string complaint (CuTrimRight (CuThreadContext::Get ().details.Peek ()));
        CuMsgSink::ClearError ();
        if (!complaint.empty () && complaint != "-")
            CwMsgBox::Show (this, "Velantis", complaint, CwMsgBox::Warning);
        return;
    }
    if (const CwDataVar* const box = entries_.Find (dontShow);
        box && !request_.dontShowEntry.empty () && CuStrIEqual (box->value, "y"))
    {
        const CuMsgSuppress quiet;
        CwReg::SetUInt32 (request_.dontShowEntry, {}, 1);
    }
    request_.values.Merge (entries_, CuDataVarList::MergeMode::Replace);
    answer_.button = button;
    end (UiDialog::Ok);
}

void CmScriptDataDlg::Cancel (int button, bool forced)
{
    if (!forced)
    {
        StartHandlers ();
        // Where only a handler ends the dialog, one that fails would hold its user for ever.
        if ((!CanCancel () && !form_->IsFailing ()) || !form_->QueryCancel ())
            return;
    }
    answer_.button = button;
    end (UiDialog::Cancel);
}

void CmScriptDataDlg::OnCommand (int command)
{
    // Screen readers press buttons also while a handler works, when no other could be asked.
    if (form_->IsBusy ())
        return whenIdle ([this, command] { OnCommand (command); });
    const int most = static_cast<int> (CwSetVarButtons::Most);
    if (command == UiDialog::Ok)
        Accept (1);
    else if (command == UiDialog::Cancel)
        Cancel (-1, false);
    else if (command >= firstOk && command < firstOk + most)
        Accept (command - firstOk + 1);
    else if (command >= firstCancel && command < firstCancel + most)
        Cancel (firstCancel - command - 1, false);
    else if (command == clearButton)
        form_->ClearFields (CmCompoData::AllPages);
    else if (command == defaultsButton)
        form_->ResetFields (CmCompoData::AllPages);
    else if (command == helpButton)
        ShowHelp ();
}

void CmScriptDataDlg::ShowHelp ()
{
    if (!request_.helpText.empty ())
        CmScriptDescDlg (
            this, {.text = request_.helpText,
                   .isRich = Has (Request::RichHelp),
                   .title = std::string (CuPickText ({"Hilfe zum Konfigurations-Dialog", "Help on configuration"}))})
            .run ();
    else if (const auto help = form_->GetHelpReference ())
        form_->ShowHelp (this, help->first, help->second);
}

void CmScriptDataDlg::done (int answer)
{
    timers_.stop (PollTimer);
    SaveState ();
    UiDialog::done (answer);
}

void CmScriptDataDlg::SaveState ()
{
    if (stateKey_.empty () || !form_)
        return;
    const CuMsgSuppress quiet;
    const QRect place = isMaximized () || isMinimized () ? normalGeometry ().marginsAdded (platform::frameOf (this))
                                                         : frameGeometry ();
    CuStuff::SaveWindowPlacement (stateKey_, *this, place);
    if (form_->CurrentPage () >= 0)
        CwReg::SetUInt32 (stateKey_, "ActTab", form_->CurrentPage ());
    if (const CmCompoDataField* const field = form_->CurrentField (); field && field->variable)
        CuRegSetStr (stateKey_, "ActControl", field->variable->config);
}
