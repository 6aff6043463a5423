// Ids that the administration service keeps for all scripts of the machine. What a script has registered goes with its
// engine.
#include "base/CuFail.h"
#include "base/CuStr.h"
#include "programs/CwAdmService.h"
#include "script/builtins/common.h"

#include <algorithm>

namespace
{
constexpr std::uint32_t patience = 1000; // ms until the service turns to us

// Lives in the engine's state, so its destructor runs with the engine and gives back what the
// script has not unregistered itself.
struct Registrations : CwSState
{
    struct Entry
    {
        std::string store, id;
    };
    std::vector<Entry> entries;

    ~Registrations () override
    {
        // Results and messages are dropped here, because no script is left to receive them; one
        // failure does not keep the other ids from being given back.
        const CuMsgSuppress quiet;
        bool granted = false;
        for (const Entry& entry : entries)
            CwAdmService::UpdateGlobalStore (entry.store, entry.id, false, 0, granted, patience);
    }
};

// Whether the service has taken the id; nothing after a message.
std::optional<bool> add (const CwSCall& call, std::uint32_t maximum)
{
    bool granted = false;
    if (!CwAdmService::UpdateGlobalStore (call.Text (0), call.Text (1), true, maximum, granted, patience))
        return std::nullopt;
    // A refused id is not recorded, or the destructor would withdraw an id that this script does
    // not hold. The texts are copied because the entry outlives the call.
    if (granted)
        call.engine->State<Registrations> ().entries.push_back (
            {std::string (call.Text (0)), std::string (call.Text (1))});
    return granted;
}
}

bool Func_RegisterGlobalStore (CwSCall& call)
{
    // The optional is tested for having a value, not for the value in it: a refused id still
    // counts as success here, and the call fails just after a message. Func_TestSetGlobalStore is
    // the one that tells the script about a refusal.
    return call.checkOnly || add (call, 0);
}

bool Func_TestSetGlobalStore (CwSCall& call)
{
    return call.ReturnBool (call.checkOnly ? true : add (call, static_cast<std::uint32_t> (call.Integer (2, 1))));
}

bool Func_UnregisterGlobalStore (CwSCall& call)
{
    bool granted = false;
    if (call.checkOnly)
        return true;
    // When this fails, the entry stays in the list, and the destructor tries once more.
    if (!CwAdmService::UpdateGlobalStore (call.Text (0), call.Text (1), false, 0, granted, patience))
        return false;
    auto& entries = call.engine->State<Registrations> ().entries;
    // Names are compared without regard to case. One entry is removed per call, so an id that was
    // granted twice keeps its second entry.
    const auto known = std::ranges::find_if (
        entries, [&] (const Registrations::Entry& entry)
        { return CuStrIEqual (entry.store, call.Text (0)) && CuStrIEqual (entry.id, call.Text (1)); });
    if (known != entries.end ())
        entries.erase (known);
    return true;
}

bool Func_GetGlobalStore (CwSCall& call)
{
    return CwSReturnTexts (call, call.checkOnly ? std::vector<std::string> ()
                                                : CwAdmService::GetGlobalStore (call.Text (0), patience));
}
