#include "wizard/pages/data/CPageData.h"

#include "forms/dialogs/CmEmbeddedData.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "platform/ui/windows.h"
#include "script/value/CwSMap.h"
#include "start/CApp.h"
#include "ui/fields/CuTextBlock.h"
#include "ui/messages/CuHelp.h"
#include "ui/windows/CuWindow.h"
#include "wizard/frame/CWizardWindow.h"

#include <algorithm>

namespace
{
constexpr int buttonHeight = 28, gap = 5, formGap = 15, firstControl = 2000;
constexpr char mainSection[] = "Velantis";

constexpr CuText menuText {"A&ktion", "&Action"};
}

class CPageData::MyEmbeddedData : public CmEmbeddedData
{
public:
    explicit MyEmbeddedData (CPageData& page)
        : CmEmbeddedData (page, mainSection, firstControl, true,
                          {{"_PressNextButton", [&page] (QWidget*, std::string&, CmCompoDataMagic::Parameters texts)
                            { return PressNextButton (page, texts); }}}),
          page_ (page),
          dialog_ (page.dialog_)
    {
    }

    void FocusHost () override { dialog_.setFocus (); }
    bool IsScriptRunning () override { return dialog_.IsScriptRunning (); }

protected:
    bool IsHostMinimized () const override { return dialog_.isMinimized (); }
    std::vector<std::string> GetDefinitionLines () const override { return page_.record_.data.definition; }
    std::string GetDefinitionTitle () const override
    {
        return std::string (WizardEntryName (WizardEntry::DefinePage)) += page_.record_.id;
    }
    CwScript* GetCallingEngine () override { return &dialog_.Script ().Engine (); }
    const CuDataVarList* GetPresetValues () const override { return &page_.record_.presetValues; }

    void AdjustMetrics (CwSetVarLayoutMetrics& metrics) override
    {
        metrics.leftMargin = metrics.topMargin = metrics.bottomMargin = 0;
        metrics.rightMargin = page_.PageColumns ().right + gap;
        metrics.tabHeight += 8; // the margin that others have above their fields
        metrics.rowGap = 6;
    }

    void BeforeRebuild () override { dialog_.Script ().PreInitPage (page_.record_); }
    void PrepareBuild (bool isRebuild, bool haveEarlierPagesChanged) override
    {
        dialog_.Script ().InitPage (page_.record_, isRebuild, haveEarlierPagesChanged);
    }
    void BeforeMessage () override { dialog_.SetActivePage (page_); }

    bool ConfirmChangedValues () override
    {
        const auto answer = dialog_.Script ().LeavePage (page_.record_);
        return answer && dialog_.ApplyResult (*answer, CWizardWindow::Answer::ToPage, &page_);
    }

    void ShowHelp (std::string_view file, std::string_view topic) override
    {
        CuStuff::ShowHelpTopic (&dialog_, file, topic);
    }
    bool IsFormActive () override { return dialog_.CurrentPage () == &page_ && page_.isVisible (); }
    CmCompoData::ActionResult DoDialogAction (std::string_view action) override
    {
        return dialog_.DoDialogAction (page_, std::string (action)) ? CmCompoData::ActionResult::Done
                                                                    : CmCompoData::ActionResult::Unknown;
    }

private:
    // A handler hands over values for later scripts and asks for the next page.
    static bool PressNextButton (CPageData& page, CmCompoDataMagic::Parameters texts)
    {
        CwSValue values = CwSValue::String (texts.empty () ? "" : texts.front ().value_or (""));
        if (!CwSValue::ConvertToType (ConvParseText, values, CwSTypeDesc::InitMap (CwSType::String, CwSType::String)))
            return false;
        for (const CwSMap::Entry& entry : std::as_const (values.Get<CwSMap> ()))
            CDataExt::Globals ().Set (entry.key.GetString (), std::string (entry.value.GetString ()));
        page.dialog_.DoDialogAction (page, "(Next)");
        return true;
    }

    CPageData& page_;
    CWizardWindow& dialog_;
};

CPageData::CPageData (CWizardWindow& dialog, WizardPage& record)
    : CmWizardPage (dialog),
      dialog_ (dialog),
      record_ (record),
      button_ (new CmMenuButton (
          this, CuPickText (menuText), &menu_, [this] (int command) { OnCommand (command); }, this)),
      template_ (new CuTextBlock (this)),
      templates_ (CuFormat ("[*][*]", dialog.RegistryKey (CWizardWindow::Key::Templates), CuPathPiece {record.id})),
      form_ (std::make_unique<MyEmbeddedData> (*this))
{
    QPalette colors = palette ();
    colors.setColor (QPalette::WindowText, platform::systemColor (platform::SystemColor::SecondText));
    template_->setPalette (colors);
}

CPageData::~CPageData () = default;

void CPageData::InitPage ()
{
    templates_.Load ();
    const CuMsgSuppress quiet;
    form_->SetHelpFile (CApp::Get ().Help ().GetTopicUrl (record_.helpId).value_or (""));
}

std::optional<int> CPageData::GetButtonId () const
{
    return record_.text.Button ();
}

bool CPageData::IsPageActive ()
{
    return dialog_.GetPhase () == CWizardWindow::Phase::Input && dialog_.Script ().IsActive (record_);
}

void CPageData::AddValues (CuDataVarList& values)
{
    if (!dropsValues_)
        values.Merge (form_->CollectValues (), CuDataVarList::MergeMode::Replace);
}

// ---- Shown and left

void CPageData::OnBeforeShow ()
{
    form_->OnBeforeShow ();
}

void CPageData::Rebuild ()
{
    static const CuDataVarList none;
    bool isRebuilt = false;
    form_->RebuildIfRequested (isRebuilt, dropsValues_ ? &none : nullptr);
    if (!isRebuilt)
        return;
    formSize_ = size ();
    dropsValues_ = false;
    ForgetTemplate ();
    if (dialog_.CurrentPage () != this || !isVisible ())
        return;
    dialog_.SetTabOrder ();
    if (!isAncestorOf (dialog_.focusWidget ()))
        RestoreFocus ();
}

void CPageData::UpdatePage ()
{
    Rebuild ();
    const WizardDataSettings& data = record_.data;
    CuStuff::ShowEnableWindow (*button_, data.showTemplate || !data.hideClear || !record_.customActions.empty ());
    template_->setVisible (data.showTemplate);
}

bool CPageData::IsHandlerRunning () const noexcept
{
    const CmCompoData* const form = form_->Form ();
    return form && form->IsBusy ();
}

bool CPageData::RestoreFocus ()
{
    CmCompoData* const form = form_->Form ();
    if (!form || record_.data.hideFocus)
        return false;
    form->ShowSelectedPage ();
    return isAncestorOf (dialog_.focusWidget ());
}

bool CPageData::OnLeavePage (bool forward)
{
    if (!IsPageActive ())
        return true;
    Rebuild ();
    return form_->ValidateLeave (forward);
}

void CPageData::OnPagesChanged (unsigned changes)
{
    if (!(changes & (ActionChanged | ComboChanged)))
        return;
    dropsValues_ |= changes == Everything;
    form_->RequestRebuild ();
}

void CPageData::ShowPageHelp ()
{
    if (!record_.helpId.empty ())
        CApp::Get ().ShowHelpTopic (platform::idOf (&dialog_), record_.helpId);
}

bool CPageData::keyBefore (QWidget* control, const QKeyEvent& key)
{
    return form_->HandleKey (control, key);
}

// ---- Layout

int CPageData::MenuColumn (const QFont& font)
{
    constexpr int narrowest = 100, padding = 38 + 2 * platform::metrics::border, margin = 10;
    return std::max (CuStuff::FitTextToWidth (CuPickText (menuText), font) + padding, narrowest) + margin;
}

void CPageData::resizeEvent (QResizeEvent*)
{
    const int strip = PageColumns ().right - 10, left = width () - strip;
    button_->setGeometry (left, 0, strip, buttonHeight);
    template_->setGeometry (left, buttonHeight + gap, strip, height () - buttonHeight - gap);
    if (std::exchange (formSize_, size ()) != size ())
        form_->Resize ();
}
