// The path of a key or an entry of the registry. A button beside it chooses one.
#include "base/CuFail.h"
#include "dialogs/CmRegDlg.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "settings/CwReg.h"

using namespace CwSetVarCheck;

namespace
{
// build () takes one of these for the browse button, depending on whether an entry or a key is
// wanted; Type::Any has no such button.
constexpr int keyIcon = 2339, entryIcon = 2337;

struct Registry
{
    // The order matters: define () turns the position in "Key|Entry" into these values by adding
    // 1.
    enum class Type
    {
        Any,
        Key,
        Entry
    };

    // Any accepts a key as well as an entry and switches off browsing, since the dialog has to be
    // opened for one of the two.
    Type type = Type::Any;
    bool mustExist = false, acceptsVariables = false;
};

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    // With -1 for a missing key, the + 1 below gives 0, which is Any; "Key" at position 0 becomes
    // 1 and "Entry" at position 1 becomes 2.
    constexpr int notGiven = -1;
    const Registry data {
        .type = static_cast<Registry::Type> (keys.OneOf<int> ("RegistryType", "Key|Entry", notGiven) + 1),
        .mustExist = keys.IsOn ("MustExist"),
        .acceptsVariables = keys.IsOn ("AcceptVar")};
    // This setting is kept in the variable itself and not in the Registry data.
    variable.autoBrowse = keys.OneOf<CwSetVarVar::AutoBrowse> ("AutoBrowse", "None|OnEmpty|Always");
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    hint.Add (
        {"Der Registry-Schlüssel kann lokal (HKEY_LOCAL_MACHINE\\Software\\Morvane) oder Remote "
         "(\\\\Server\\HKEY_LOCAL_MACHINE\\Software\\Morvane) angegeben werden. Neben den normalen Basis-Schlüsseln "
         "können auch spezifische Abkürzungen wie \"HKLM\" und \"HKCU\", sowie System-Schlüssel wie \"HKLM32\" oder "
         "\"HKCU64\" verwendet werden, die sich immer auf den 32- oder 64-Bit-Teil der Registry beziehen.",
         "The registry key can be entered as local (HKEY_LOCAL_MACHINE\\Software\\Morvane) or remote key "
         "(\\\\Server\\HKEY_LOCAL_MACHINE\\Software\\Morvane). You can also use specific abbreviations like \"HKLM\" "
         "or \"HKCU\", and system keys like \"HKLM32\" or \"HKCU64\" which always reference the registry's 32 or 64 "
         "bit branch."});
    // Tied to the flag that makes check () accept a percent sign.
    if (variable.As<Registry> ()->acceptsVariables)
        hint.Add ({"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%).",
                   "You may also enter variables here (e.g. %windir%)."});
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    // The tests run from cheap to costly: empty, variables, form of the path, and only then a look
    // into the registry.
    const auto& data = *variable.As<Registry> ();
    const std::string& path = input.Text ();
    if (path.empty ())
        return missing (variable, {"Bitte geben Sie einen Registry-Pfad ein.", "Please enter a registry path."});
    // Such a path is accepted as it stands, without a test of its form or existence:
    // HKLM\Software\%NAME% passes even with mustExist set.
    if (data.acceptsVariables && path.find ('%') != std::string::npos)
        return {};
    if (const auto reason = CwReg::ValidateKeyPath (path))
        return *reason;
    if (!data.mustExist)
        return {};
    // A named object, so that it lives until the function returns and covers both lookups.
    const CuMsgSuppress quiet;
    // Both start as false because the results of the calls below are not looked at: a lookup that
    // sets nothing counts as not found. Both are asked whatever the type is, and the type then
    // decides which answer counts.
    bool isKey = false, isEntry = false;
    CwReg::KeyExists (path, isKey);
    CwReg::ValueExists (path, {}, isEntry);
    if (data.type == Registry::Type::Key)
        return isKey ? std::string ()
                     : say ({"Unter dem Namen \"[*]\" existiert kein Registry-Schlüssel.",
                             "There is no registry key with the name \"[*]\"."},
                            path);
    if (data.type == Registry::Type::Entry)
        return isEntry ? std::string ()
                       : say ({"Unter dem Namen \"[*]\" existiert kein Registry-Eintrag.",
                               "There is no registry entry with the name \"[*]\"."},
                              path);
    return isKey || isEntry
               ? std::string ()
               : say ({"Unter dem Namen \"[*]\" existiert weder ein Registry-Eintrag noch ein -Schlüssel.",
                       "There is neither a registry entry, nor a key with the name \"[*]\"."},
                      path);
}

// ---- Its controls

void browseRegistry (QWidget* owner, CmCompoDataConn& target, bool forEntry)
{
    // The dialog starts from what is in the box. For a key, the whole text is the key.
    CmRegDlg::Choice choice {.mode = forEntry ? CmRegDlg::Mode::Entry : CmRegDlg::Mode::Key,
                             .key = target.GetWndText ()};
    // For an entry the text is cut at its last backslash: HKLM\Software\Name becomes the key
    // HKLM\Software and the entry Name. Without a backslash the whole text stays in key and entry
    // is left unset.
    if (const std::size_t end = choice.key.rfind ('\\'); forEntry && end != std::string::npos)
    {
        // The entry has to be copied out before resize () cuts it off.
        choice.entry = choice.key.substr (end + 1);
        choice.key.resize (end);
    }
    // The box changes only on Ok, and an entry is joined to its key again with the backslash
    // removed above. After anything else the old text stays.
    CmRegDlg dialog (owner, choice);
    if (dialog.run () == UiDialog::Ok)
        target.SetWndText (forEntry ? *dialog.Key () + "\\" + *dialog.Entry () : *dialog.Key ());
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    // The same condition as in build (), so that the line is high enough for the button exactly
    // when there is one.
    const bool browses = variable.As<Registry> ()->type != Registry::Type::Any;
    return std::max (heights.Edit (), browses ? CwSetVarHeights::sideButton : 0);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const Registry::Type type = item.variable->As<Registry> ()->type;
    const bool browses = type != Registry::Type::Any, forEntry = type == Registry::Type::Entry;
    constexpr int longest = 260;

    CmCompoData& form = make.Form ();
    CmCompoDataEdit& box = CmCompoDataEdit::New (form, item.variable);
    CmCompoDataBuild::Line line = make.StartLine (item, box, longest, browses);
    if (browses)
    {
        // The lambda is kept in the field and also given to the button, so both open the same
        // dialog. It holds references to form and box, which therefore must outlive the field.
        line.field.browse = [&form, &box, forEntry] { browseRegistry (form.ParentWindow (), box, forEntry); };
        make.AddButton (line, forEntry ? entryIcon : keyIcon, {"Durchsuchen", "Browse"}, line.field.browse);
    }
    return make.Finish (line);
}
}

// No read, write, clear or width is named here, so those members keep the defaults of
// CwSetVarKind.
const CwSetVarKind CmCompoDataKinds::Registry {
    .define = define, .hint = hint, .check = check, .height = height, .build = build, .isText = true, .isName = true};
