// Network drives, shares, and other computers by their names and addresses.
#include "network/CuNetwork.h"
#include "network/CwNet.h"
#include "network/CwUaf.h"
#include "platform/network/resolver.h"
#include "platform/users/accounts.h"
#include "script/builtins/common.h"
#include "script/builtins/values/CwSAccountData.h"
#include "script/value/CwSStructMan.h"
#include "script/value/CwSValueText.h"

namespace
{
CwSValue resourceValue (const CwNetResource& resource)
{
    return CwSMakeStruct ("ccNetworkResource",
                          {CwSValue::String (resource.local), CwSValue::String (resource.remote),
                           CwSValue::String (resource.comment), CwSValue::String (resource.provider),
                           CwSValue::Integer (resource.scope), CwSValue::Integer (resource.type),
                           CwSValue::Integer (resource.displayType), CwSValue::Integer (resource.usage)});
}

// Members of a ccShareInfo, in their order.
enum ShareMember
{
    SharePath,
    ShareType,
    ShareRemark,
    ShareMaxUse
};

// Nothing, after a message, for a number that is no share's. 0 connections are as many as somebody likes.
std::optional<CwShareInfo> shareInfo (const CwSValue& value, bool withType)
{
    const auto members = CwSReadStruct (value, "ccShareInfo");
    if (!members)
        return std::nullopt;
    const auto type =
        withType ? CheckUInt32Range ((*members)[ShareType].GetInteger ()) : std::optional (std::int64_t (0));
    const auto maxUse = type ? CheckUInt32Range ((*members)[ShareMaxUse].GetInteger ()) : std::nullopt;
    if (!maxUse)
        return std::nullopt;
    CwShareInfo info;
    info.path = CwSPathOf ((*members)[SharePath].GetString ());
    info.type = static_cast<std::uint32_t> (*type);
    info.remark = (*members)[ShareRemark].GetString ();
    info.maxUses = *maxUse == 0 ? CwShareInfo::Unlimited : static_cast<std::uint32_t> (*maxUse);
    return info;
}

// Members of a ccHostName, in their order.
enum HostMember
{
    HostName,
    HostAliases,
    HostType,
    HostIp,
    HostIp6
};

bool resolve (CwSCall& call, const std::string& text, CwNet::Lookup mode)
{
    call.result = CwSMakeStruct ("ccHostName");
    if (call.checkOnly)
        return true;
    const auto host = CwNet::ResolveHost (text, mode);
    if (!host)
        return false;
    const std::span<CwSValue> members = call.result.Get<CwSStruct> ().Values ();
    members[HostName].SetString (host->name);
    members[HostType].SetInteger (static_cast<int> (host->kind));
    for (const std::string& alias : host->aliases)
        members[HostAliases].Get<CwSList> ().AddString (alias);
    for (const std::string& text4 : host->ipv4)
        if (const auto address = ParseIpValue (text4))
        {
            CwSValue value;
            value.SetIpAddress (*address);
            members[HostIp].Get<CwSList> ().Add (value);
        }
    for (const std::string& text6 : host->ipv6)
        if (const auto groups = CwNet::TextToIPv6 (text6))
        {
            CwSValue value;
            value.SetIpAddress6 ({*groups});
            members[HostIp6].Get<CwSList> ().Add (value);
        }
    return true;
}
}

bool Func_Connect (CwSCall& call)
{
    const auto enciphered = call.UInt32 (6);
    if (!enciphered || call.checkOnly)
        return enciphered.has_value ();
    std::string_view local = call.Text (1);
    if (local.ends_with ('\\'))
        local.remove_suffix (1);
    platform::NetworkAccount account {std::string (call.Text (4)), std::string (call.Text (2)),
                                      std::string (call.Text (3))};
    return DecryptAccountData (static_cast<unsigned> (*enciphered), account.user, account.password,
                               &account.domain) &&
           CwNet::ConnectDrive (local, true, call.Text (0), account, call.Bool (5));
}

bool Func_DisConnect (CwSCall& call)
{
    return call.checkOnly || CwNet::DisconnectDrive (call.Text (0), call.Bool (1), call.Bool (2));
}

bool Func_GetNetworkResources (CwSCall& call)
{
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSStructMan::Builtin ("ccNetworkResource")));
    if (!call.checkOnly)
        for (const CwNetResource& resource : CwNet::EnumResources ())
            list.Add (resourceValue (resource));
    return true;
}

bool Func_GetComputerDnsName (CwSCall& call)
{
    call.result.SetString ("");
    if (call.checkOnly)
        return true;
    // The names that the computer has, and those that it would have without a cluster: here the same.
    const auto kind = static_cast<std::uint32_t> (call.Integer (0));
    if (kind > 7)
        return CuFail (14761,
                       {"Fehler beim Abfragen der DNS-Informationen: [*]", "Could not request DNS information: [*]"},
                       CuSysError (platform::error::invalidParameter, "GetComputerNameEx"));
    const std::string full = kind % 4 == 0 ? platform::computerName () : platform::ownHostName ();
    const std::size_t end = std::min (full.find ('.'), full.size ());
    switch (kind % 4)
    {
    case 1: call.result.SetString (full.substr (0, end)); break;
    case 2: call.result.SetString (full.substr (std::min (end + 1, full.size ()))); break;
    default: call.result.SetString (full); break;
    }
    return true;
}

bool Func_GetDcName (CwSCall& call)
{
    call.result.SetString ("");
    return call.checkOnly || call.Return (CwUaf::GetDcName (call.Text (0), call.Text (1)));
}

bool Func_GetResourceDomain (CwSCall& call)
{
    call.result.SetString ("");
    return call.checkOnly || call.Return (CwUaf::GetResourceDomain (call.Text (0)));
}

bool Func_NetShareAdd (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto info = shareInfo (call[0], true);
    return info && CwNet::ShareAdd (call.Text (2), call.Text (1), *info);
}

bool Func_NetShareSetInfo (CwSCall& call)
{
    if (call.checkOnly)
        return true;
    const auto info = shareInfo (call[0], false);
    return info && CwNet::ShareSetInfo (call.Text (2), call.Text (1), *info);
}

bool Func_NetShareDel (CwSCall& call)
{
    return call.checkOnly || CwNet::ShareDel (call.Text (1), call.Text (0));
}

bool Func_NetShareGetInfo (CwSCall& call)
{
    call.result = CwSMakeStruct ("ccShareInfo");
    if (call.checkOnly)
        return true;
    const auto info = CwNet::ShareGetInfo (call.Text (1), call.Text (0));
    if (info)
        call.result = CwSMakeStruct ("ccShareInfo", {CwSValue::String (info->path),
                                                     CwSValue::Integer (static_cast<std::int32_t> (info->type)),
                                                     CwSValue::String (info->remark),
                                                     CwSValue::Integer (static_cast<std::int32_t> (info->maxUses)),
                                                     CwSValue::Integer (info->currentUses)});
    return info.has_value ();
}

bool Func_Ping (CwSCall& call)
{
    call.result.SetBool (false);
    const auto patience = call.UInt32 (1, 5000);
    if (!patience || call.checkOnly)
        return patience.has_value ();
    bool answered = false;
    const bool asked = CuStuff::Ping (call.Text (0), static_cast<std::uint32_t> (*patience), answered);
    call.result.SetBool (answered);
    return asked;
}

bool Func_ResolveHostName (CwSCall& call)
{
    return resolve (call, std::string (call.Text (0)), CwNet::Lookup::Name);
}

bool Func_ResolveHostIP (CwSCall& call)
{
    return resolve (call, FormatIpValue (call[0].GetIpAddress ()), CwNet::Lookup::Ipv4);
}

bool Func_ResolveHostIP6 (CwSCall& call)
{
    return resolve (call, CwNet::IPv6ToText (call[0].GetIpAddress6 ().groups), CwNet::Lookup::Ipv6);
}
