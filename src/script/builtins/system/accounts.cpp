// Users: working as another one, and what his names and rights are.
#include "script/builtins/common.h"
#include "script/builtins/values/CwSAccountData.h"
#include "script/engine/CwSImpersonation.h"
#include "system/CuIdentity.h"
#include "system/CwSecurity.h"
#include "text/CuIdText.h"

namespace
{
bool failLookUp (const CuText& pattern, std::string_view what, const char* function)
{
    return CuFail (14727, pattern, what, CuSysError (function));
}
}

bool Func_ImpersonateUser (CwSCall& call)
{
    constexpr std::int64_t part = 1, full = 2, remote = 4;
    const std::int64_t given = static_cast<std::uint32_t> (call.Integer (4, call.Bool (3) ? full : part));
    if (call.checkOnly)
        return true;
    CwImp::Context& context = call.engine->State<CwSImpersonation> ().context;
    if (!context.Release ())
        return false;
    if (given != part && given != full && given != remote)
        return CwSFailParameter ("iMode", given);
    const auto mode = given == full   ? CwImp::Mode::Full
                      : given == part ? CwImp::Mode::ThreadOnly
                                      : CwImp::Mode::NetworkOnly;
    return CwImp::RunAsUser (call.Text (0), call.Text (1), call.Text (2), context, mode);
}

bool Func_RevertImpersonation (CwSCall& call)
{
    return call.checkOnly || call.engine->State<CwSImpersonation> ().context.Release ();
}

bool Func_IsAdmin (CwSCall& call)
{
    call.result.SetBool (!call.checkOnly &&
                         (call.Bool (0) ? CuStuff::IsAdministratorAccount () : CuStuff::IsAdministrator ()));
    return true;
}

bool Func_TestLogon (CwSCall& call)
{
    call.result.SetBool (false);
    const auto enciphered = call.UInt32 (3);
    if (!enciphered || call.checkOnly)
        return enciphered.has_value ();
    std::string user (call.Text (0)), password (call.Text (1)), domain (call.Text (2));
    if (!DecryptAccountData (static_cast<unsigned> (*enciphered), user, password, &domain))
        return false;
    call.result.SetBool (CwSecurity::CheckCredentials (user, password, domain));
    return true;
}

bool Func_UserAccount2Sid (CwSCall& call)
{
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    std::string name (call.Text (0));
    if (const std::string_view domain = call.Text (1); !domain.empty ())
        name.insert (0, std::string (domain) + (domain.ends_with ('\\') ? "" : "\\"));
    const auto account = platform::findAccount (name);
    if (!account)
        return failLookUp ({"Fehler beim Ermitteln der SID des Kontos \"[*]\": [*]",
                            "Could not determine the SID for account \"[*]\": [*]"},
                           call.Text (0), "LookupAccountName");
    call.result.SetString (account->sid);
    return true;
}

bool Func_Sid2Name (CwSCall& call)
{
    call.result = CwSMakeStruct ("ccSidName");
    if (call.checkOnly)
        return true;
    const auto sid = CuStuff::TextToSid (call.Text (0), true);
    if (!sid)
        return false;
    const auto account = platform::accountOfSid (CuStuff::SidToText (*sid).value_or (""));
    if (!account)
        return failLookUp ({"Fehler beim Ermitteln des Namens der SID \"[*]\": [*]",
                            "Could not determine the name for SID \"[*]\": [*]"},
                           call.Text (0), "LookupAccountSid");
    call.result = CwSMakeStruct ("ccSidName", {CwSValue::String (account->name), CwSValue::String (account->domain),
                                               CwSValue::Integer (static_cast<int> (account->kind))});
    return true;
}
