// What a wizard's script has defined: plain records. CDataExt fills them, the window shows them.
//
// Pages and actions are few and found by their ids, without regard to case. They stay where they are from the end of
// CWizardScript::Start on.
#pragma once

#include "base/CuDataVarList.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

struct WizardPageText
{
    static constexpr int noButton = -1;

    std::string title, subtitle;
    int buttonId = 0;

    // Nothing where the page does not stand in the bar: the first pictures are those of the bar itself.
    std::optional<int> Button () const { return buttonId > 0 ? std::optional (buttonId) : std::nullopt; }
};

// An entry of the menu of a data page.
struct WizardCustomAction
{
    static constexpr int separator = -1;

    std::string label;
    int id = separator;
};

// How a data page is built and what it offers.
struct WizardDataSettings
{
    bool showTemplate = false, hideClear = false, hideFocus = false, remoteGetValues = false;
    std::vector<std::string> definition; // the lines of its variables definition
};

struct WizardPage
{
    std::string id;
    WizardPageText text;
    WizardDataSettings data;
    std::vector<WizardCustomAction> customActions;
    std::string helpId;
    bool hideOnStart = false;
    CuNameValueList initialVariables;

    // ---- While the wizard runs
    bool isHidden = false;
    CuNameValueList variables;
    CuDataVarList initialValues; // what VxGetInitialDataVal tells
    CuDataVarList presetValues;  // what the form begins with when it is built next
};

struct WizardAction
{
    std::string id, label;
    std::vector<std::string> pages; // their ids, in order
    bool needsCombo = false;
    bool lineFollows = false;
    std::string headerLine;
    CuNameValueList initialVariables;

    // ---- While the wizard runs
    bool isActive = true;
    CuNameValueList variables;

    bool Has (const WizardPage& page) const noexcept;
};

// The box for a further choice beside the actions.
struct WizardCombo
{
    std::string label;
    std::vector<std::pair<std::string, std::string>> values; // the text shown, and what it stands for
    std::string selected;                                    // one of the values; empty: the first
};

// A further command of the options menu.
struct WizardMenuEntry
{
    static constexpr int separator = -1;

    std::string label;
    int id = separator;
    std::string resetMessage; // asked before the command, which then starts the wizard anew
};

enum class WizardActionMode
{
    Radio = 1,
    Combo,
    Tree,
    TreeVariable
};

// The login that a wizard asks for before anything else.
struct WizardLogin
{
    enum Field
    {
        User = 1,
        Password = 2,
        ProxyServer = 4,
        ProxyPort = 8,
        ProxyUser = 16,
        ProxyPassword = 32,
        AnyField = 63,
        ReuseData = 64,
        PresetStore = 128
    };

    std::string title, header;
    int fields = 0;
    std::string userName; // to begin with
    bool overwriteUser = false;
    std::string storeEntry; // in the registry, for the user's name; empty: beside the other data
    std::optional<std::string>
        reuseKey; // for data that are used again; empty: beside the others, none: the usual one

    bool isReused = false; // the user wants to be asked no more
};

// What the user has entered there.
struct WizardLoginData
{
    std::string user, password;
    bool useProxy = false;
    std::string proxyServer;
    int proxyPort = 0;
    std::string proxyUser, proxyPassword;
};

enum class WizardLogLevel
{
    Text,
    Info,
    Warning,
    Error
};

struct WizardLogEntry
{
    std::string text;
    WizardLogLevel level = WizardLogLevel::Text;
    std::string description, category; // empty without one
};

struct WizardModel
{
    static constexpr std::size_t maxActions = 40, maxPages = 50, maxLines = 5, maxCustomActions = 20,
                                 maxMenuEntries = 20;

    std::string configFile; // that VxShowWizard was given
    std::optional<WizardLogin> login;

    // ---- The page of the actions
    std::optional<WizardPageText> actionPage;
    std::string actionHeader, actionLabel;
    std::optional<WizardCombo> combo;
    WizardActionMode actionMode = WizardActionMode::Radio;
    std::vector<WizardAction> actions;

    std::vector<WizardPage> pages; // in the order in which every action shows its own
    std::optional<WizardPageText> extroPage;
    std::vector<int> addedButtons; // further pictures to load
    std::vector<WizardMenuEntry> menu;

    // ---- What the action has left for the pages behind it
    std::vector<WizardLogEntry> log;
    CuNameValueList results; // a text for each category
    std::optional<WizardCombo>
        newCombo; // replaces the values when the action page comes back; its label does not count

    // Null when there is none.
    WizardPage* FindPage (std::string_view id) noexcept;
    WizardAction* FindAction (std::string_view id) noexcept;

    // Whether the window can show this wizard; false after messages. Puts the pages into the one order that suits every
    // action.
    bool Check (bool showActionAlways);
    bool OrderPages ();
};
