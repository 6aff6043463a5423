// Running programs: which there are, whose they are, and how they are ended.
#include "files/CuFileInfo.h"
#include "programs/CuProcess.h"
#include "programs/CuStopProgram.h"
#include "script/builtins/common.h"
#include "script/value/CwSStructMan.h"

namespace
{
// The values stand in the order of the fields of ccProcess, with the owner as a nested ccUserSpec;
// a change to either structure must be followed here.
CwSValue processValue (const platform::ProcessInfo& process)
{
    const platform::Account& owner = process.owner;
    return CwSMakeStruct (
        "ccProcess", {CwSValue::String (process.file),
                      CwSMakeStruct ("ccUserSpec", {CwSValue::String (owner.domain), CwSValue::String (owner.name),
                                                    CwSValue::String (owner.sid)}),
                      CwSValue::Integer (process.id)});
}
}

bool Func_GetProcesses (CwSCall& call)
{
    std::vector<std::string> names;
    // A check lists nothing and counts as complete. The callback returns true to go on to the next
    // process.
    const bool isComplete = call.checkOnly || CuStuff::EnumProcesses (
                                                  [&names] (const platform::ProcessInfo& process)
                                                  {
                                                      names.push_back (process.file);
                                                      return true;
                                                  });
    // The result is set even if the enumeration broke off, so it then holds the names gathered so
    // far while the call itself fails.
    call.result = CwSTextList (names);
    return isComplete;
}

bool Func_GetProcessesEx (CwSCall& call)
{
    // The list gets its element type before the check returns, so that a check too sees a list of
    // ccProcess and not an untyped value.
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSStructMan::Builtin ("ccProcess")));
    if (call.checkOnly)
        return true;
    // Without a valid user the enumeration is not started and the call fails with the empty list
    // as its result.
    const auto user = CwSUser (call, 0);
    return user && CuStuff::EnumProcesses (
                       [&] (const platform::ProcessInfo& process)
                       {
                           if (CuStuff::IsWantedUser (process.owner, *user))
                               list.Add (processValue (process));
                           return true;
                       });
}

bool Func_ExistsProgram (CwSCall& call)
{
    call.result.SetBool (false);
    const auto kind = call.UInt32 (1);
    if (!kind || call.checkOnly)
        return kind.has_value ();
    // The user is worked out after the check has returned, as the arguments have no real values to
    // look up before that. The kind goes on to the search as the script gave it.
    const auto user = CwSUser (call, 3);
    return user && call.ReturnBool (CuStuff::FindProgram ({.kind = static_cast<std::uint32_t> (*kind),
                                                           .name = std::string (call.Text (0)),
                                                           .title = std::string (call.Text (2)),
                                                           .user = *user}));
}

bool Func_StopProgram (CwSCall& call)
{
    // These bits share one number with the search flags, and the whole number is also passed on as
    // the kind of the search. A new flag must therefore not overlap with those of
    // CuStuff::ProgramSearch.
    enum Flags : std::uint32_t // beside those of the search
    {
        TerminatesWindow = 8,
        ClosesOnly = 16,
        ClosesFirst = 32
    };
    // Running stands as the result until StopProgram has reported something else, so a failed call
    // does not look like a stopped program.
    call.result.SetInteger (static_cast<int> (CuStuff::StopResult::Running));
    // The timeout is read only if the flags were valid, so one test of the timeout covers both
    // arguments.
    const auto given = call.UInt32 (1), timeout = given ? call.UInt32 (2, 1000) : std::nullopt;
    if (!timeout || call.checkOnly)
        return timeout.has_value ();
    const auto flags = static_cast<std::uint32_t> (*given);
    const bool isProcess = flags & CuStuff::ProgramSearch::Process;
    // Only a search for processes looks at the user argument; a search for windows goes with an
    // empty account.
    const auto user = isProcess ? CwSUser (call, 4) : platform::Account ();
    if (!user)
        return false;
    // For a process, neither flag means terminate at once, ClosesOnly means close its windows and
    // leave it at that, and ClosesFirst means close and then terminate if need be. With both
    // flags, ClosesOnly wins, since it rules out terminating. Windows are closed in each case, and
    // terminated just with TerminatesWindow.
    const auto result = CuStuff::StopProgram (
        {.kind = flags, .name = std::string (call.Text (0)), .title = std::string (call.Text (3)), .user = *user},
        {.closesWindows = !isProcess || (flags & (ClosesOnly | ClosesFirst)),
         .terminates = isProcess ? !(flags & ClosesOnly) : (flags & TerminatesWindow) != 0,
         .timeout = static_cast<std::uint32_t> (*timeout)});
    if (result)
        call.result.SetInteger (static_cast<int> (*result));
    return result.has_value ();
}

bool Func_GetBinaryType (CwSCall& call)
{
    call.result.SetInteger (0);
    const std::string file = CwSPath (call, 0);
    // A check does not touch the file and leaves 0 as the result. In a real run, a type that could
    // not be determined also leaves 0, but the call fails.
    const auto type = call.checkOnly ? std::nullopt : CuStuff::GetBinaryType (file);
    if (type)
        call.result.SetInteger (type->code);
    return type || call.checkOnly;
}

bool Func_GetCurrentProcessId (CwSCall& call)
{
    call.result.SetInteger (platform::currentProcessId ());
    return true;
}
