// How a wizard starts: from its configuration file to the first page.
#include "wizard/CDlg.h"

#include "base/CuFail.h"
#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "ui/state/CuWindowState.h"
#include "ui/windows/CuWindow.h"
#include "wizard/CDebugDlg.h"
#include "wizard/CDlgHost.h"
#include "wizard/CRemoteThread.h"
#include "wizard/pages/action/CPageAction.h"
#include "wizard/pages/data/CPageData.h"
#include "wizard/pages/extro/CPageExtro.h"
#include "wizard/pages/log/CPageLog.h"
#include "wizard/pages/progress/CPageProgress.h"
#include "wizard/pages/results/CPageResults.h"

#include <algorithm>

namespace
{
// What the start may fail with, besides what the script's own start does.
enum Failure
{
    // Good also stands for a start that ended on purpose without a wizard, as when another
    // instance took over. It therefore means that there is nothing to report, not that the dialog
    // is open.
    Good = 0,
    BadConfiguration = 108,
    NoPictures = 116,
    NoResources = 123,
    IsOpenAlready = 130,
    NoRemoteControl = 131,
    OtherDoesNotAnswer = 135
};

// Handed to the message sink together with the failure's number when the start fails.
constexpr std::uint32_t exitCode = 8;
}

// Runs the start and turns a failure number into a message and a cancelled dialog. Where Start has
// already ended the dialog quietly it returns Good, and nothing more happens here.
void CDlg::prepare ()
{
    const int failure = Start ();
    if (failure == Good)
        return;
    if (CwScript::WasInterrupted ())
        return end (Cancel); // nobody is asked to read anything
    // The general sentence is put into the thread's message before the report, which gets just the
    // number of the failure.
    CuThreadContext::Get ().message.Assign (
        CuPickText ({"Bei der Initialisierung des Dialogs ist ein Fehler aufgetreten.",
                     "An error occurred during the dialog's initialization."}));
    CuMsgSink::Report (0, CuMsgKind::Error, failure, exitCode);
    end (Cancel);
}

// The order matters: the configuration names the resources and the script and decides how other
// instances are treated, and the script fills the model from which pictures and pages are made.
// Each step that fails returns its number at once, so later steps can rely on the earlier ones.
int CDlg::Start ()
{
    if (!config_.Read (configFile_))
        return BadConfiguration;
    if (!resources_.Load (config_.resources, "Velantis Resources", 1, 1))
        return NoResources;
    // An empty result means that this instance goes on. A value ends it, and Good among the values
    // makes that a quiet end.
    if (const auto failure = FindOther ())
    {
        end (Cancel);
        return *failure;
    }

    // The host must exist before the script, which gets a reference to it.
    host_ = std::make_unique<Host> (*this);
    script_ = std::make_unique<CWizardScript> (*host_, *this);
    // Set before the script starts, so that its start code can already read the name of the
    // configuration file.
    script_->Model ().configFile = givenName_;
    switch (script_->Start (config_.script, config_.showActionAlways))
    {
    case CWizardScript::Started::Ready: break;
    // The script has decided that no wizard is needed, which is no failure, so prepare must not
    // report one.
    case CWizardScript::Started::Ended: end (Cancel); return Good;
    case CWizardScript::Started::Failed: return script_->Failure ();
    }
    LoadPictures ();
    SetTexts ();
    MakePages ();
    isReady_ = true;
    LayoutButtons (); // the place depends on the smallest size
    PlaceWindow ();
    SetPhase (Phase::Input);
    OnChoiceChanged ();
    return Good;
}

// One wizard of each kind, and only one of those that nobody controls from outside. Who wants a second one gets the
// first.
std::optional<int> CDlg::FindOther ()
{
    // An outer wizard is tested first, because looking for another instance could otherwise find
    // the very wizard that is calling.
    if (outer_)
    {
        CuFail (0, {"Der Wizard-Dialog kann sich nicht selber rekursiv erneut aufrufen.",
                    "The wizard dialog cannot call itself recursively."});
        return IsOpenAlready;
    }
    switch (CRemoteThread::ActivateOther (config_))
    {
    case CRemoteThread::Other::Active: return Good;
    case CRemoteThread::Other::Failed:
        CuFail (0, {"Der Wizard wird bereits ausgeführt, beim Aktivieren der anderen Instanz ist aber ein Fehler "
                    "aufgetreten.",
                    "The wizard is running already, but the other instance could not be activated."});
        return OtherDoesNotAnswer;
    case CRemoteThread::Other::None: break;
    }
    // Before the script starts, which may ask and compute: who clicks again meanwhile gets this one, too.
    remote_ = std::make_unique<CRemoteThread> (*this, config_);
    // The search above and this start are separate steps, so another instance can slip in between
    // them. That case ends as quietly as if the search had found it.
    switch (remote_->Start ())
    {
    case CRemoteThread::Started::OtherIsOpen: return Good; // both have started at the same time
    case CRemoteThread::Started::Failed:
        // Failing to listen for commands is fatal only if the configuration asks for remote
        // control. Otherwise the error is cleared, so that it does not linger, and the wizard
        // starts without it.
        if (config_.remote != WizardConfig::Remote::No)
            return NoRemoteControl;
        CuMsgLines::ClearError ();
        break;
    default: break;
    }
    return std::nullopt;
}

// The wizard works without them.
void CDlg::LoadPictures ()
{
    std::vector<int> numbers {CuWizardPictures::Head, CuWizardPictures::HeadFiller, CuWizardPictures::BarTop,
                              CuWizardPictures::BarFiller, CuWizardPictures::BarBottom};
    // A button has one picture per state, numbered consecutively from its id: id 200 adds 200, 201
    // and so on up to 200 + StateCount - 1. An id of 0 or less stands for no pictures and adds
    // none.
    const auto add = [&numbers] (int button)
    {
        for (int state = 0; button > 0 && state < CuWizardPictures::StateCount; ++state)
            numbers.push_back (button + state);
    };
    const WizardModel& model = Model ();
    for (const auto& text : {model.actionPage, model.extroPage})
        if (text)
            add (text->buttonId);
    for (const WizardPage& page : model.pages)
        add (page.text.buttonId);
    std::ranges::for_each (model.addedButtons, add);
    // A failure is reported here and not returned, so Start carries on to the pages.
    if (pictures.Add (resources_, numbers))
        return;
    CuThreadContext::Get ().message.Assign (
        CuFormat ({"Fehler beim Laden der Grafiken, wahrscheinlich ist die Datei \"[*]\" veraltet.",
                   "Could not load the graphics, probably because the file \"[*]\" is outdated."},
                  config_.resources));
    ReportError (NoPictures);
}

void CDlg::SetTexts ()
{
    setTitle (config_.windowTitle);
    SetProgramName (config_.programName);
    struct ButtonText
    {
        QAbstractButton* button;
        CuText text;
    };
    const ButtonText texts[] = {
        {back_, {"< &Zurück", "< &Back"}},
        {next_, {"> &Weiter", "> &Next"}},
        {finish_, {"&Fertigstellen", "&Finish"}},
        {quit_, {"&Beenden", "&Quit"}},
        {options_, {"&Optionen", "&Options"}},
        {restart_, {"Eine weitere &Aktion ausführen", "E&xecute another action"}},
    };
    constexpr int narrowest = 100, padding = 26 + 12 + 2 * platform::metrics::border;
    // Finds one common width for the buttons except restart_, whose longer text would widen the
    // others. If the padding came to 40, a text of 50 would need 90 and leave the minimum of 100,
    // while a text of 80 would raise the width to 120.
    for (const auto& [button, text] : texts)
    {
        const std::string_view shown = CuPickText (text);
        button->setText (platform::toQt (shown));
        if (button != restart_)
            buttonWidth_ = std::max ({buttonWidth_, narrowest, CuStuff::FitTextToWidth (shown, font ()) + padding});
    }
}

// The members own the pages, and the list given to SetPages holds plain pointers to them. Its
// order is that of the wizard: action, the script's data pages, extro, progress, log, results. The
// action page must stay in front, since the menu compares the current page with the first one to
// see whether the wizard is at its start.
void CDlg::MakePages ()
{
    actionPage_ = std::make_unique<CPageAction> (*this);
    extroPage_ = std::make_unique<CPageExtro> (*this);
    progressPage_ = std::make_unique<CPageProgress> (*this);
    logPage_ = std::make_unique<CPageLog> (*this);
    resultsPage_ = std::make_unique<CPageResults> (*this);
    std::vector<CmWizardPage*> pages {actionPage_.get ()};
    for (WizardPage& page : Model ().pages)
        pages.push_back (dataPages_.emplace_back (std::make_unique<CPageData> (*this, page)).get ());
    for (CmWizardPage* const page : std::initializer_list<CmWizardPage*> {extroPage_.get (), progressPage_.get (),
                                                                          logPage_.get (), resultsPage_.get ()})
        pages.push_back (page);
    SetPages (std::move (pages));

    // Two passes are needed, because the widest columns are known only after every page has been
    // asked. Pages wanting 80 and 200, and 120 and 150, both get 120 and 200, unless the menu
    // column is wider still.
    CmWizardPage::Columns columns {0, CPageData::MenuColumn (font ())};
    for (const CmWizardPage* const page : Pages ())
    {
        columns.left = std::max (columns.left, page->WantedColumns ().left);
        columns.right = std::max (columns.right, page->WantedColumns ().right);
    }
    for (CmWizardPage* const page : Pages ())
        page->SetColumns (columns);
}

void CDlg::PlaceWindow ()
{
    // Keeps messages quiet until the end of the method, since a placement that cannot be restored
    // is no reason to bother the user.
    const CuMsgSuppress quiet;
    QRect place;
    CuShow how = CuShow::Normal;
    const bool isPlaced = CuStuff::RestoreWindowPlacement (RegistryKey (Key::Main), place, *this,
                                                           CuStuff::Placement::SizeToo, how, &how);
    CuStuff::PlaceWindowCentred (isPlaced, *this, minimumSize ().grownBy (platform::usualFrame));
    // Maximizing comes last, after the normal place and size have been settled.
    if (how == CuShow::Maximized)
        setWindowState (Qt::WindowMaximized);
}
