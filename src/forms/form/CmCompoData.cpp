#include "forms/form/CmCompoData.h"

#include "base/CuStr.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/form/CmCompoDataScript.h"
#include "platform/ui/fonts.h"
#include "platform/ui/screen.h"
#include "platform/ui/windows.h"
#include "report/CuMsgSink.h"
#include "ui/messages/CwMsgBox.h"

#include <QApplication>
#include <QScopedValueRollback>

#include <algorithm>
#include <ranges>
#include <typeinfo>

CmCompoData::CmCompoData (std::string definitionFile, std::string_view passwordKey, CuEnvelope keyMode,
                          std::vector<CmCompoDataMagic> magic)
    : CwSetVarDlgLayout (passwordKey, keyMode), file_ (std::move (definitionFile)), magic_ (std::move (magic))
{
}

CmCompoData::~CmCompoData ()
{
    DestroyControls ();
}

bool CmCompoData::Create (QWidget* window, CmCompoDataDlg& host, CwScript* callingEngine,
                          const CwSetVarButtons& buttons, const CwSetVarSource& source, std::string_view mainSection,
                          const Options& options)
{
    DestroyControls ();
    window_ = window;
    host_ = &host;
    callingEngine_ = callingEngine;
    hasClearMenu_ = options.hasClearMenu;
    hasDefaultsMenu_ = options.hasDefaultsMenu;
    source_ = source;
    if (isMeasureOnly_)
        source_->Approve (); // none of its handlers will run, so nobody has to be asked about them
    if (!isMeasureOnly_)
        focusWatch_ = QObject::connect (qApp, &QApplication::focusChanged, window,
                                        [this] (const QWidget*, const QWidget* now) { OnFocus (now); });
    return Load (window, *source_, mainSection, buttons, options);
}

void CmCompoData::DestroyControls ()
{
    QObject::disconnect (focusWatch_);
    // A date takes what was typed last when it loses the focus: while all is still there, and without a handler.
    if (QWidget* const focus = QApplication::focusWidget (); ControlOf (focus))
    {
        const Busy busy (*this);
        focus->clearFocus ();
    }
    timers_.reset ();
    timerNames_.fill (std::nullopt);
    currentPane_ = nullptr;
    tabs_ = pageList_ = formFrame_ = scrollBar_ = defaultButton_ = nullptr;
    fields_.clear ();
    while (!controls_.empty ()) // those inside others first
        controls_.pop_back ();
    pageHandlers_.reset ();
    failing_.clear ();
    hasFieldHelp_ = false;

    if (!script_)
        return;
    if (!script_->Finish ())
    {
        CheckQtzElements (false);
        CuFail (0, {"Beim Freigeben der Data-Controls ist ein Fehler aufgetreten.",
                    "An error occurred during release of the data controls."});
        CuMsgSink::Report (platform::idOf (window_), CuMsgKind::Error, 12264, 0);
    }
    script_.reset ();
}

bool CmCompoData::RunStartEvents ()
{
    using AutoBrowse = CwSetVarVar::AutoBrowse;
    {
        const QScopedValueRollback initial (showsInitialValues_, true);
        CallInitAll (AllPages);
        CallChangeAll (CmCompoDataChange::Init, AllPages);
    }
    TellTrees (AllPages, false);
    TellTrees (AllPages, true);

    for (CmCompoDataField& field : fields_)
    {
        const AutoBrowse browses =
            field.browse && field.isEnabled && field.isVisible ? field.variable->autoBrowse : AutoBrowse::No;
        if (browses == AutoBrowse::No || (browses == AutoBrowse::OnEmpty && !field.Main ()->GetWndText ().empty ()))
            continue;
        ShowField (field);
        field.browse ();
        return true;
    }
    return false;
}

// ---- A form that is only measured

bool CmCompoData::RecordCreate (CmCompoDataConn& control, std::string_view text, const QRect& place)
{
    records_.push_back ({&control, std::string (text), place});
    return isMeasureOnly_;
}

bool CmCompoData::ApplyLayoutFrom (const CmCompoData& measured)
{
    const auto isSame = [] (const Record& own, const Record& other)
    { return typeid (*own.control) == typeid (*other.control); };
    if (!std::ranges::equal (records_, measured.records_, isSame))
        return false;
    for (std::size_t i = 0; i < records_.size (); ++i)
    {
        Record& own = records_[i];
        const Record& other = measured.records_[i];
        own.control->MoveWnd (other.place);
        const auto* const label = dynamic_cast<const CmCompoDataStatic*> (own.control);
        if ((!label || !label->isFixed) && own.text != other.text)
            own.control->SetWndText (other.text); // broken into other lines
        own.text = other.text;
        own.place = other.place;
    }
    UpdateScrollBar ();
    if (CmCompoDataConn* const control = currentPane_ ? currentPane_->lastFocused : nullptr)
        ScrollIntoView (*control); // all pages have moved to their top
    return true;
}

// ---- Fields

CmCompoDataConn* CmCompoDataField::FirstShown () const
{
    const auto shown = std::ranges::find_if (controls, [] (const auto* control) { return control->Window (); });
    return shown == controls.end () ? nullptr : *shown;
}

CmCompoDataConn* CmCompoDataField::FocusPlace () const
{
    const auto checked = std::ranges::find_if (controls, &CmCompoDataConn::GetCheck);
    return checked == controls.end () ? FirstShown () : *checked;
}

CmCompoDataField* CmCompoData::FindField (std::string_view variable)
{
    const auto found =
        std::ranges::find_if (fields_, [variable] (const CmCompoDataField& field)
                              { return field.variable && CuStrIEqual (field.variable->config, variable); });
    return found == fields_.end () ? nullptr : &*found;
}

CmCompoDataField* CmCompoData::FindVarChecked (std::optional<std::string_view> variable)
{
    const std::string_view name = variable.value_or (currentVariable_);
    CmCompoDataField* const field = name.empty () ? nullptr : FindField (name);
    if (!field)
        CuFail (12264,
                {"Der Handler referenziert das unbekannte Eingabefeld \"[*]\".",
                 "The handler references the unknown control \"[*]\"."},
                name);
    return field;
}

QFont CmCompoData::FontFor (const CwSetVarVar* variable) const
{
    const QFont font = platform::fontOf (window_);
    if (!variable || !variable->hasFixedFont)
        return font;
    platform::FontSpec fixed = platform::specOf (font);
    fixed.face = "Courier";
    return platform::fontFrom (fixed);
}

std::optional<std::string> CmCompoData::EncodeData ()
{
    if (source_)
        return EncodeDataConfig (*source_);
    CuFail (12264, {"Ein interner Fehler ist aufgetreten (Code [*]).", "An internal error occurred (code [*])."}, 1);
    return {};
}

void CmCompoData::EnableField (CmCompoDataField& field, bool on, bool showsOrHides, bool excludesTexts)
{
    const QWidget* const focused = QApplication::focusWidget ();
    CmCompoDataConn* const from = ControlOf (focused);
    const auto apply = [=] (CmCompoDataField& each)
    {
        for (CmCompoDataConn* const control : each.controls)
        {
            control->EnableWnd (on);
            if (showsOrHides)
                control->ShowWnd (on);
        }
    };
    field.isEnabled = on;
    if (showsOrHides)
        field.isVisible = on;
    apply (field);

    for (CmCompoDataField& other : fields_)
        if (other.textOwner && other.textOwner == field.variable && other.page == field.page)
            if (const auto* const label = dynamic_cast<const CmCompoDataStatic*> (other.Main ());
                !label || !excludesTexts ||
                (other.kind == CwSetVarItemKind::Title && label->GetWndText ().find ('&') != std::string::npos))
                apply (other);
    if (focused && (!focused->isVisible () || !focused->isEnabled ()))
        RepairFocus (from);
}

// The focus goes to the nearest control before the one that has lost it, else behind it. The names of the pages get it
// only where the page has no field left: letters would be lost there, or turn the page.
void CmCompoData::RepairFocus (CmCompoDataConn* from)
{
    const auto takesFocus = [] (const CmCompoDataConn& control)
    {
        const QWidget* const window = control.Window ();
        return window && window->isVisible () && window->isEnabled () && (window->focusPolicy () & Qt::TabFocus);
    };
    const auto focus = [&] (const std::unique_ptr<CmCompoDataConn>& control)
    {
        const bool takes = takesFocus (*control);
        if (takes)
            control->Window ()->setFocus ();
        return takes;
    };
    const auto place =
        std::ranges::find_if (controls_, [from] (const auto& control) { return control.get () == from; });
    if (std::ranges::none_of (std::ranges::subrange (controls_.begin (), place) | std::views::reverse, focus) &&
        std::ranges::none_of (place, controls_.end (), focus))
        window_->setFocus ();
    const bool isAmongNames = currentPane_ && IsChoosingPageByKey ();
    if (const CmCompoDataConn* const first = isAmongNames ? FirstControl (*currentPane_) : nullptr)
        first->Window ()->setFocus (); // without selecting its text, which the next letter would replace
}

// ---- What hosts may do in their own way

void CmCompoData::ShowHelp (QWidget* window, std::string_view, std::string_view)
{
    CwMsgBox::Show (window, CuPickText ({"Hinweis", "Information"}),
                    CuPickText ({"Hilfstexte werden von der Anwendung in diesem Dialog nicht unterstützt.",
                                 "The help feature is not available for this dialog."}),
                    CwMsgBox::Information);
}

void CmCompoData::OnCommand (int command)
{
    host_->OnCommand (command);
}
