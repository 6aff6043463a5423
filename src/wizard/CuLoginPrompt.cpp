#include "wizard/CuLoginPrompt.h"

#include "base/CuFail.h"
#include "base/CuInteger.h"
#include "platform/ui/UiDialog.h"
#include "settings/CuCrypt.h"
#include "settings/CuNameValueText.h"
#include "settings/CuSettings.h"
#include "settings/CwCfgFile.h"
#include "settings/CwReg.h"
#include "start/CApp.h"
#include "ui/windows/CuDataDialog.h"

#include <initializer_list>

namespace
{
using Login = WizardLogin;

constexpr int userFields = Login::User | Login::Password;
constexpr int proxyFields = Login::ProxyServer | Login::ProxyPort | Login::ProxyUser | Login::ProxyPassword;

constexpr std::string_view section = "Data";

// ---- The form

class Definition
{
public:
    explicit Definition (const Login& login) : login_ (login)
    {
        file.SetValue (section, "Title",
                       login.title.empty () ? CuPickText ({"Anmeldung", "Login"}) : std::string_view (login.title));
        file.SetValue (section, "AutoTooltip", "y");
    }

    void Add (std::string_view name, std::string_view type, const CuText& title,
              std::initializer_list<std::pair<std::string_view, std::string_view>> more = {})
    {
        const std::string own = CuFormat ("[*]|[*]", section, name);
        file.AddListItem (section, -1, name);
        file.SetValue (own, "Config", name);
        file.SetValue (own, "Type", type);
        file.SetValue (own, "Title", CuPickText (title));
        for (const auto& [key, value] : more)
            file.SetValue (own, key, value);
    }

    void AddIf (int field, std::string_view name, std::string_view type, const CuText& title,
                std::initializer_list<std::pair<std::string_view, std::string_view>> more)
    {
        if (login_.fields & field)
            Add (name, type, title, more);
    }

    CwCfgFile file;

private:
    const Login& login_;
};

int countOf (int fields)
{
    return __builtin_popcount (static_cast<unsigned> (fields));
}

void addFields (Definition& form, const Login& login)
{
    const bool hasUser = login.fields & userFields, hasProxy = login.fields & proxyFields;
    if (!login.header.empty ())
    {
        form.Add ("Header", "Label", "", {{"FullRow", "y"}});
        form.file.SetValue ("Data|Header", "Description", login.header);
    }
    if (hasUser && hasProxy)
        form.Add ("GrpUser", "GroupBox", {"Anmeldedaten", "Login data"},
                  {{"Count", CuFormat ("[*]", countOf (login.fields & userFields))}});
    form.AddIf (Login::User, "User", "UserName", {"B&enutzername:", "User &name:"},
                {{"Required", "n"}, {"SkipFocus", "IfNotEmpty"}});
    form.AddIf (Login::Password, "Pwd", "Password", {"&Kennwort:", "&Password:"},
                {{"Required", "n"}, {"Confirm", "n"}, {"CryptKey", "-"}});
    if (!hasProxy)
        return;
    if (hasUser)
        form.Add ("GrpProxy", "GroupBox", {"Proxy-Einstellungen", "Proxy settings"},
                  {{"Count", CuFormat ("[*]", 1 + countOf (login.fields & proxyFields))}});
    form.Add ("UseProxy", "Bool", {"Proxy-Einstellungen &verwenden", "&Use proxy settings"});
    form.AddIf (Login::ProxyServer, "ProxyServer", "Text", {"HTTP-P&roxy:", "HTTP p&roxy:"}, {{"Required", "y"}});
    form.AddIf (Login::ProxyPort, "ProxyPort", "Number", "Port:", {{"Required", "y"}});
    form.AddIf (Login::ProxyUser, "ProxyUser", "UserName", {"Benutzername:", "User name:"}, {{"Required", "y"}});
    form.AddIf (Login::ProxyPassword, "ProxyPwd", "Password", {"Passwort:", "Password:"},
                {{"Required", "n"}, {"Confirm", "n"}, {"CryptKey", "-"}});

    // The fields of the proxy can be used while there is one.
    constexpr std::string_view handlers = "Handler|Stuff@";
    const auto addLine = [&] (std::string_view line) { form.file.AddListItem (handlers, -1, line); };
    addLine ("Function DataOnChange_UseProxy (uData As Struct DataChange)");
    addLine ("  Dim u As Struct ccDataVar = DataGetValue()");
    addLine ("  Dim bEnabled As Bool = (u.Value = \"y\")");
    const std::pair<int, const char*> fields[] {{Login::ProxyServer, "ProxyServer"},
                                                {Login::ProxyPort, "ProxyPort"},
                                                {Login::ProxyUser, "ProxyUser"},
                                                {Login::ProxyPassword, "ProxyPwd"}};
    for (const auto& [field, name] : fields)
        if (login.fields & field)
            addLine (CuFormat ("  DataEnable (\"[*]\", bEnabled)", name));
    addLine ("EndFunction");
}

// ---- The registry: what cannot be read is not there, and nobody hears of it

std::string readSecret (std::string_view key, std::string_view name)
{
    return CuCrypt::DecryptString (CwReg::GetString (key, name).value_or (""), CuBuiltinKey (CuKey::Login))
        .value_or ("");
}

void writeSecret (std::string_view key, std::string_view name, std::string_view text)
{
    CuRegSetStr (key, name, CuCrypt::EncryptString (text, CuBuiltinKey (CuKey::Login), CuEnvelope::With));
}

bool isOn (std::string_view key, std::string_view name)
{
    return CwReg::GetUInt32 (key, name) == 1u;
}

CwDataVar box (bool isChecked)
{
    return {.value = isChecked ? "y" : "n"};
}

bool isChecked (const CuDataVarList& values, std::string_view name)
{
    return CuStrIEqual (values.Get (name).value_or (CwDataVar ()).value, "y");
}
}

CuLoginPrompt::CuLoginPrompt (WizardLogin& login, std::string registryKey)
    : login_ (login),
      key_ (std::move (registryKey)),
      reuseKey_ (!login.reuseKey            ? "HKCU\\Software\\Morvane\\DataStore"
                 : login.reuseKey->empty () ? key_
                                            : *login.reuseKey)
{
}

void CuLoginPrompt::ForgetReuse (const std::string& registryKey)
{
    const CuMsgSuppress quiet;
    CwReg::SetUInt32 (registryKey, "ReuseData", 0);
}

bool CuLoginPrompt::HasStoreBox () const noexcept
{
    return !Has (Login::ReuseData) && Has (Login::User | Login::ProxyServer | Login::ProxyPort | Login::ProxyUser);
}

// ---- What was kept

CuLoginPrompt::Kept CuLoginPrompt::Propose (WizardLoginData& data) const
{
    Kept kept;
    kept.isReused = Has (Login::ReuseData) && isOn (key_, "ReuseData");
    WizardLoginData reused;
    const bool isReadable = Has (Login::ReuseData) && ReadReused (reused);
    if (kept.isReused && isReadable)
    {
        data = reused;
        kept.isComplete = IsComplete (data);
    }
    if (kept.isReused || isReadable)
        return kept;

    const auto stored = CwReg::GetUInt32 (key_, "StoreUser");
    kept.isStored = stored ? *stored == 1 : Has (Login::PresetStore);
    if (stored == 1u)
    {
        kept.isReused = Has (Login::ReuseData);
        ReadStored (data);
    }
    if (!login_.userName.empty () && (!kept.isStored || login_.overwriteUser || data.user.empty ()))
        data.user = login_.userName;
    return kept;
}

bool CuLoginPrompt::ReadReused (WizardLoginData& data) const
{
    const auto stored = CwReg::GetString (reuseKey_, "UserData");
    const auto values = CuStuff::DecryptNameValues (stored.value_or (""), CuBuiltinKey (CuKey::LoginData));
    if (!stored || !values)
        return false;
    const auto get = [&] (std::string_view name) { return values->Get (name).value_or (""); };
    data = {.user = get ("User"),
            .password = get ("Pwd"),
            .useProxy = get ("UseProxy") == "1",
            .proxyServer = get ("ProxyServer"),
            .proxyPort = static_cast<int> (CuStrToInt64 (get ("ProxyPort"))),
            .proxyUser = get ("ProxyUser"),
            .proxyPassword = get ("ProxyPwd")};
    return true;
}

void CuLoginPrompt::ReadStored (WizardLoginData& data) const
{
    if (!login_.storeEntry.empty ())
        data.user = CuRegGetStr (login_.storeEntry).value_or ("");
    else if (data.user = readSecret (key_, "CUserName"); data.user.empty ())
        data.user = CwReg::GetString (key_, "UserName").value_or ("");
    data.useProxy = isOn (key_, "UseProxy");
    data.proxyServer = readSecret (key_, "CProxyServer");
    data.proxyPort = static_cast<int> (CwReg::GetUInt32 (key_, "ProxyPort").value_or (0));
    data.proxyUser = readSecret (key_, "CProxyUser");
}

// A password may be empty.
bool CuLoginPrompt::IsComplete (const WizardLoginData& data) const
{
    return !(Has (Login::User) && data.user.empty ()) &&
           (!data.useProxy || (!(Has (Login::ProxyServer) && data.proxyServer.empty ()) &&
                               !(Has (Login::ProxyPort) && data.proxyPort == 0) &&
                               !(Has (Login::ProxyUser) && data.proxyUser.empty ())));
}

void CuLoginPrompt::Keep (const WizardLoginData& data, bool isReused, bool isStored) const
{
    const CuMsgSuppress quiet;
    if (Has (Login::ReuseData))
    {
        CwReg::SetUInt32 (key_, "ReuseData", isReused);
        login_.isReused = isReused;
        if (!isReused)
            return;
        CuNameValueList values;
        const auto set = [&] (int field, std::string_view name, const std::string& value)
        {
            if (Has (field) && (!(field & proxyFields) || data.useProxy))
                values.Set (name, value);
        };
        set (Login::User, "User", data.user);
        set (Login::Password, "Pwd", data.password);
        set (proxyFields, "UseProxy", "1");
        set (Login::ProxyServer, "ProxyServer", data.proxyServer);
        set (Login::ProxyPort, "ProxyPort", CuFormat ("[*]", data.proxyPort));
        set (Login::ProxyUser, "ProxyUser", data.proxyUser);
        set (Login::ProxyPassword, "ProxyPwd", data.proxyPassword);
        CuRegSetStr (reuseKey_, "UserData", CuStuff::EncryptNameValues (values, CuBuiltinKey (CuKey::LoginData)));
        return;
    }
    if (!HasStoreBox ())
        return;
    CwReg::SetUInt32 (key_, "StoreUser", isStored);
    if (!isStored)
        return;
    if (!login_.storeEntry.empty ())
        CuRegSetStr (login_.storeEntry, data.user);
    else
        writeSecret (key_, "CUserName", data.user);
    if (Has (proxyFields))
        CwReg::SetUInt32 (key_, "UseProxy", data.useProxy);
    if (!data.useProxy)
        return;
    writeSecret (key_, "CProxyServer", data.proxyServer);
    CwReg::SetUInt32 (key_, "ProxyPort", data.proxyPort);
    writeSecret (key_, "CProxyUser", data.proxyUser);
}

// ---- The question

bool CuLoginPrompt::Ask (QWidget* owner, WizardLoginData& data, bool isFirst)
{
    Kept kept;
    {
        const CuMsgSuppress quiet;
        if (isFirst)
            kept = Propose (data);
        else
            kept = {.isReused = login_.isReused, .isStored = isOn (key_, "StoreUser")};
    }

    CuDataVarList values;
    values.Set ("User", {.value = data.user});
    values.Set ("Pwd", {.value = data.password});
    values.Set ("UseProxy", box (data.useProxy));
    values.Set ("ProxyServer", {.value = data.proxyServer});
    values.Set ("ProxyPort", {.value = data.proxyPort == 0 ? "" : CuFormat ("[*]", data.proxyPort)});
    values.Set ("ProxyUser", {.value = data.proxyUser});
    values.Set ("ProxyPwd", {.value = data.proxyPassword});
    values.Set ("Reuse", box (kept.isReused));
    values.Set ("Store", box (kept.isStored));

    if (!kept.isComplete && !Show (owner, values))
        return false;
    Take (values, data);
    Keep (data, isChecked (values, "Reuse"), isChecked (values, "Store"));
    if (isFirst && !Has (Login::User) && !login_.userName.empty ())
        data.user = login_.userName; // a name that has no field is the script's
    return true;
}

// False where the user does not want to.
bool CuLoginPrompt::Show (QWidget* owner, CuDataVarList& values) const
{
    Definition form (login_);
    addFields (form, login_);
    if (Has (Login::ReuseData))
        form.Add ("Reuse", "Bool",
                  Has (proxyFields) ? CuText ("Mit diesen Einstellungen immer automatisch &anmelden",
                                              "Alway&s login automatically using this settings")
                                    : CuText ("Mit diesem Benutzerkonto immer automatisch &anmelden",
                                              "Alway&s login automatically with this user account"),
                  {{"FullRow", "y"}});
    else if (HasStoreBox ())
        form.Add ("Store", "Bool",
                  Has (proxyFields) ? CuText ("Die Einstellungen auf diesem Computer &speichern (keine Kennwörter)",
                                              "&Store the settings locally on this computer (no passwords)")
                                    : CuText ("Den Benutzernamen auf diesem Computer &speichern (kein Kennwort)",
                                              "&Store the user name locally on this computer (no password)"),
                  {{"FullRow", "y"}});
    CuDataRequest request {.options = CuDataRequest::NoDefaults | CuDataRequest::NoClear |
                                      CuDataRequest::NoRequiredMarks | CuDataRequest::FixedSize |
                                      CuDataRequest::ReportFailure,
                           .owner = owner,
                           .values = values,
                           .definition = &form.file,
                           .section = std::string (section),
                           .width = 640,
                           .helpText = CApp::Get ().Help ().GetTopicUrl ("STDDLG_AUTH").value_or ("")};
    return CuDataDialog::Run (request).code == UiDialog::Ok;
}

void CuLoginPrompt::Take (const CuDataVarList& values, WizardLoginData& data) const
{
    const auto get = [&] (int field, std::string_view name, std::string& target)
    {
        if (Has (field))
            target = values.Get (name).value_or (CwDataVar ()).value;
    };
    get (Login::User, "User", data.user);
    get (Login::Password, "Pwd", data.password);
    data.useProxy = Has (proxyFields) && isChecked (values, "UseProxy");
    if (data.useProxy)
    {
        std::string port = CuFormat ("[*]", data.proxyPort);
        get (Login::ProxyServer, "ProxyServer", data.proxyServer);
        get (Login::ProxyPort, "ProxyPort", port);
        get (Login::ProxyUser, "ProxyUser", data.proxyUser);
        get (Login::ProxyPassword, "ProxyPwd", data.proxyPassword);
        data.proxyPort = static_cast<int> (CuStrToInt64 (port));
    }
}
