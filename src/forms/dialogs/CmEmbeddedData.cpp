#include "forms/dialogs/CmEmbeddedData.h"

#include "base/CuFail.h"
#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "forms/form/CmCompoDataConn.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/icons.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "ui/messages/CwMsgBox.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QScopedValueRollback>
#include <QTextEdit>

#include <algorithm>

namespace
{
const CuText technicalError {"Beim Erzeugen der Eingabefelder ist ein technischer Fehler aufgetreten.",
                             "A technical error occurred while creating the controls."};

// What the thread has collected; it is forgotten.
std::string takeMessages ()
{
    std::string text (CuTrimRight (CuThreadContext::Get ().details.Peek ()));
    CuMsgSink::ClearError ();
    return text;
}

bool isSame (const CuDataVarList& a, const CuDataVarList& b)
{
    return std::equal (a.begin (), a.end (), b.begin (), b.end (),
                       [] (const auto& one, const auto& other)
                       {
                           return CuStrIEqual (one.name, other.name) && one.value.isNull == other.value.isNull &&
                                  CuStrIEqual (one.value.value, other.value.value) &&
                                  CuStrIEqual (one.value.extended.value_or (""), other.value.extended.value_or (""));
                       });
}

// In place of a form: a sign, what has happened, and the details.
class ErrorPanel : public QWidget
{
public:
    ErrorPanel (QWidget* parent, std::string_view details) : QWidget (parent)
    {
        auto* const sign = new QLabel;
        sign->setPixmap (platform::iconPixmap (platform::icon::warning, platform::metrics::icon));
        auto* const text = new QLabel (QStringLiteral ("<p style='font-size:15px'>%1</p><p>%2</p>")
                                           .arg (platform::toQt (CuPickText (technicalError)).toHtmlEscaped (),
                                                 platform::toQt (platform::readable (details))
                                                     .toHtmlEscaped ()
                                                     .replace (QLatin1Char ('\n'), QLatin1StringView ("<br>"))));
        text->setTextFormat (Qt::RichText);
        text->setWordWrap (true);
        text->setTextInteractionFlags (Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
        auto* const row = new QHBoxLayout (this);
        row->setContentsMargins ({});
        row->setSpacing (20);
        row->addWidget (sign, 0, Qt::AlignTop);
        row->addWidget (text, 1, Qt::AlignTop);
    }
};
}

class CmEmbeddedData::MyCompoData : public CmCompoData
{
public:
    explicit MyCompoData (CmEmbeddedData& host) : CmCompoData ({}, {}, {}, host.magic_), host_ (host)
    {
        SetHostTrusted (host.isTrusted_);
    }
    ~MyCompoData () override { DestroyControls (); } // while it can still report errors

    void ShowHelp (QWidget*, std::string_view file, std::string_view topic) override { host_.ShowHelp (file, topic); }
    bool IsFormActive () override { return host_.IsFormActive (); }
    ActionResult DoDialogAction (std::string_view action) override { return host_.DoDialogAction (action); }

private:
    CmEmbeddedData& host_;
};

CmEmbeddedData::CmEmbeddedData (QWidget& page, std::string mainSection, int firstId, bool isTrusted,
                                std::vector<CmCompoDataMagic> magic)
    : page_ (page),
      mainSection_ (std::move (mainSection)),
      firstId_ (firstId),
      isTrusted_ (isTrusted),
      magic_ (std::move (magic))
{
}

CmEmbeddedData::~CmEmbeddedData () = default;

CmCompoData* CmEmbeddedData::Form () const noexcept
{
    return form_.get ();
}

bool CmEmbeddedData::HandleKey (QWidget* control, const QKeyEvent& key)
{
    return form_ && form_->HandleKey (control, key);
}

// ---- Building

bool CmEmbeddedData::LoadDefinition ()
{
    if (!mustReload_)
        return definition_ != nullptr;
    auto definition = std::make_shared<CwCfgFile> ();
    const std::optional<std::string> file = GetDefinitionFile ();
    const std::vector<std::string> lines = file ? std::vector<std::string> () : GetDefinitionLines ();
    if (!(file ? definition->OpenFile (*file) : definition->OpenLines (lines, GetDefinitionTitle ())))
        return false;
    definitionText_.clear ();
    for (const std::string& line : lines)
        (definitionText_ += line) += '\n';
    definition_ = std::move (definition);
    mustReload_ = false;
    return true;
}

bool CmEmbeddedData::Build (MyCompoData& form)
{
    CwSetVarLayoutMetrics metrics;
    metrics.checksWidth = false;
    metrics.hasFixedListWidth = true;
    AdjustMetrics (metrics);
    form.SetMetrics (metrics);
    form.SetHostArea (page_.rect ());
    form.SetMinLabelWidth (labelWidth_);
    CmCompoData::Options options;
    options.dropsHelp = options.helpFile.empty ();
    options.helpFile = helpFile_;
    if (!LoadDefinition () ||
        !form.Create (&page_, *this, GetCallingEngine (), {},
                      CwSetVarSource::FromConfig (definition_, definitionText_), mainSection_, options) ||
        !form.CreateControls (true, firstId_, false))
        return false;
    labelWidth_ = std::max (labelWidth_, form.GetLabelWidth ());
    return true;
}

void CmEmbeddedData::BuildForm ()
{
    form_.reset ();
    delete panel_;
    if (!HasDefinition ())
        return;
    form_ = std::make_unique<MyCompoData> (*this); // its first handlers find it here
    if (Build (*form_))
        return NoteLostValues ();
    form_.reset ();
    if (const std::string title = GetDefinitionTitle (); !title.empty ())
        CuFail (0, {"Fehler in den Daten von \"[*]\":", "Error in the data of \"[*]\":"}, title);
    const int code = CuThreadContext::Get ().messageId;
    error_ = CuFormat ("Code [*]: [*]", code, takeMessages ());
    CuMsgSink::NoteForAuthors (error_);
    mustRebuild_ = mustReload_ = true; // the next showing tries again
    panel_ = new ErrorPanel (&page_, error_);
    PlacePanel ();
    panel_->show ();
}

// Values that the script has set and nobody will see.
void CmEmbeddedData::NoteLostValues ()
{
    const CuDataVarList* const values = CuMsgSink::HasLog () ? GetPresetValues () : nullptr;
    if (!values)
        return;
    for (const auto& [name, value] : *values)
        if (const CmCompoDataField* const field = form_->FindField (name); !field)
            CuMsgSink::NoteForAuthors (
                CuFormat ({"Die Seite \"[*]\" hat kein Eingabefeld \"[*]\", das einen Wert bekommen könnte.",
                           "The page \"[*]\" has no control \"[*]\" that could take a value."},
                          GetDefinitionTitle (), name));
        else if (!value.value.empty () && !field->variable->isSecret && form_->GetValue (*field).value.empty ())
            CuMsgSink::NoteForAuthors (
                CuFormat ({"Auf der Seite \"[*]\" nimmt das Eingabefeld \"[*]\" den Wert \"[*]\" nicht an.",
                           "On the page \"[*]\" the control \"[*]\" does not accept the value \"[*]\"."},
                          GetDefinitionTitle (), name, value.value));
}

void CmEmbeddedData::PlacePanel ()
{
    CwSetVarLayoutMetrics metrics;
    AdjustMetrics (metrics);
    const auto margin = [] (int length) { return std::max (length, 0); };
    panel_->setGeometry (page_.rect ().adjusted (margin (metrics.leftMargin), margin (metrics.topMargin),
                                                 -margin (metrics.rightMargin), -margin (metrics.bottomMargin)));
}

// No form may be destroyed while one of its handlers runs.
bool CmEmbeddedData::IsBusy ()
{
    return isRebuilding_ || (form_ && form_->IsBusy ()) || IsScriptRunning ();
}

void CmEmbeddedData::WhenIdle (std::function<void ()> work)
{
    if (auto* const dialog = dynamic_cast<UiDialog*> (page_.window ()))
        dialog->whenIdle (
            [page = QPointer (&page_), work = std::move (work)]
            {
                if (page)
                    work ();
            });
}

void CmEmbeddedData::RequestRebuild ()
{
    mustRebuild_ = mustReload_ = haveEarlierPagesChanged_ = true;
}

void CmEmbeddedData::MarkRefresh ()
{
    mustRebuild_ = mustReload_ = true;
}

bool CmEmbeddedData::RebuildIfRequested (bool& isRebuilt, const CuDataVarList* values)
{
    isRebuilt = false;
    if (!mustRebuild_ || IsBusy ())
        return form_ != nullptr;
    const QScopedValueRollback rebuilding (isRebuilding_, true);
    BeforeRebuild ();
    PrepareBuild (true, haveEarlierPagesChanged_);
    mustRebuild_ = haveEarlierPagesChanged_ = false;
    first_ = values ? *values : PresetValues ();
    if (!values && IsFormActive ())
        BuildInPlace (true);
    else
        BuildForm ();
    committed_.reset ();
    AfterRebuild ();
    isRebuilt = true;
    return form_ != nullptr;
}

void CmEmbeddedData::OnBeforeShow ()
{
    if (mustRebuild_)
        return;
    PrepareBuild (false, false);
    if (const CuDataVarList* const preset = GetPresetValues (); preset && preset->Count () > 0)
        RebuildWithValues (PresetValues ());
}

void CmEmbeddedData::RebuildWithValues (const CuDataVarList& values)
{
    if (IsBusy ())
        return WhenIdle ([this, values] { RebuildWithValues (values); });
    const QScopedValueRollback rebuilding (isRebuilding_, true);
    first_ = values;
    BuildInPlace (false);
}

// Whoever is at work in the form stays on its page and in its field, and types on behind what stands there. Where a
// script has asked for the new form, its handlers may lead him elsewhere.
void CmEmbeddedData::BuildInPlace (bool mayLeadElsewhere)
{
    const int page = form_ ? form_->CurrentPage () : CmCompoData::AllPages;
    const CmCompoDataField* const field = form_ ? form_->CurrentField () : nullptr;
    const std::string name = field && field->variable ? field->variable->config : "";
    const std::string text = field ? field->Main ()->GetWndText () : "";
    const CmCompoDataConn::Range selected = field ? field->Main ()->EditGetSel () : CmCompoDataConn::Range ();
    const auto* const formatted = dynamic_cast<const QTextEdit*> (page_.window ()->focusWidget ());
    const int caret = formatted ? formatted->textCursor ().position () : 0;

    page_.setUpdatesEnabled (false);
    BuildForm ();
    if (form_ && !(mayLeadElsewhere && form_->HasHandlerFocused ()))
        form_->FocusField (page, name);
    if (const CmCompoDataField* const same = form_ ? form_->CurrentField () : nullptr;
        same && same->variable && same->variable->config == name && same->Main ()->GetWndText () == text)
        same->Main ()->EditSetSel (selected);
    if (auto* const edit = dynamic_cast<QTextEdit*> (page_.window ()->focusWidget ()))
    {
        QTextCursor cursor = edit->textCursor ();
        cursor.setPosition (std::min (caret, edit->document ()->characterCount () - 1));
        edit->setTextCursor (cursor);
    }
    page_.setUpdatesEnabled (true);
}

// The controls move, where a form of the new size has the same ones.
void CmEmbeddedData::Resize ()
{
    if (IsHostMinimized () || !HasDefinition ())
        return;
    if (panel_)
        return PlacePanel ();
    if (!form_)
        return;
    MyCompoData measured (*this);
    measured.SetMeasureOnly ();
    {
        const CuMsgSuppress quiet;
        if (Build (measured) && form_->ApplyLayoutFrom (measured))
            return;
    }
    RebuildWithValues (EnteredValues ());
}

// ---- Values

std::optional<CwDataVar> CmEmbeddedData::GetHostValue (std::string_view name)
{
    if (auto value = first_.Get (name))
        return value;
    const CuDataVarList* const preset = GetPresetValues ();
    return preset ? preset->Get (name) : std::nullopt;
}

bool CmEmbeddedData::AddEntry (std::string_view name, const CwDataVar& value)
{
    if (collecting_)
        collecting_->Set (name, value);
    return true;
}

CuDataVarList CmEmbeddedData::CollectValues (bool withTexts)
{
    CuDataVarList values;
    if (!form_)
        return values;
    const CuMsgSuppress quiet;
    const QScopedValueRollback collecting (collecting_, &values);
    form_->ValidateAll ({.isQuiet = true, .skipsTexts = !withTexts});
    return values;
}

// For the next form, which has to check what was typed into this one.
CuDataVarList CmEmbeddedData::EnteredValues ()
{
    CuDataVarList values = CollectValues ();
    for (const auto& [name, value] : values)
        values.Find (name)->isTyped = form_->GetFieldValue (*form_->FindField (name)).isTyped;
    return values;
}

// What the user has entered, and in place of it what the page wants.
CuDataVarList CmEmbeddedData::PresetValues ()
{
    CuDataVarList values = EnteredValues ();
    if (const CuDataVarList* const preset = GetPresetValues ())
        values.Merge (*preset, CuDataVarList::MergeMode::Replace);
    return values;
}

void CmEmbeddedData::ApplyValues (const CuDataVarList& values)
{
    CuDataVarList all = EnteredValues ();
    all.Merge (values, CuDataVarList::MergeMode::Replace);
    RebuildWithValues (all);
}

bool CmEmbeddedData::ValidateLeave (bool report)
{
    const auto tell = [&] (std::string_view text)
    {
        if (!report || text.empty () || text == "-")
            return;
        BeforeMessage ();
        CwMsgBox::Show (&page_, "Velantis", text, CwMsgBox::Warning);
    };
    bool isRebuilt;
    if (!RebuildIfRequested (isRebuilt))
    {
        tell (std::string (CuPickText (technicalError)) + "\n\n" + error_);
        return false;
    }
    if (!form_->ValidateAll ({}))
    {
        tell (takeMessages ());
        return false;
    }
    CuDataVarList values = CollectValues ();
    if (committed_ && isSame (*committed_, values))
        return true;
    if (!ConfirmChangedValues ())
        return false;
    committed_ = std::move (values);
    return true;
}
