// The administration service, which does with higher rights what the user of this program may not do himself.
//
// It is a program of its own, and most machines have none: that is normal. Each request is a conversation of one
// question and one answer, packed and enciphered. Since an answer may allow things, it counts only if it comes from the
// administrator, or from the account that he has named in the machine's setting ServiceAccount.
#pragma once

#include "programs/CwDriveMask.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace CwAdmService
{
// Waiting times are in milliseconds and count until the service turns to this client; its answer is awaited as long as
// it takes. An empty machine is this one.
inline constexpr std::uint32_t Forever = 0xFFFFFFFF;

enum class Request : std::uint32_t
{
    CommandFile = 1,
    Call = 2,
    Approval = 3,
    ChangeStore = 8,
    ListStore = 9
};

// By the numbers that callers pass on.
enum class Outcome : std::uint32_t
{
    Done = 0,
    BadData = 2,
    Unavailable = 3,
    Busy = 4,
    Failed = 5
};

// Every failure is reported. An answer may be empty.
Outcome Transact (Request type, std::string_view question, std::string& answer, std::uint32_t timeout,
                  std::string_view machine = {});

// Never reports.
bool IsAvailable (std::string_view machine = {});

struct CommandResult
{
    std::uint32_t code = 0;
    std::string message; // of the service, where something went wrong
};
bool RunCommandFile (std::string_view path, CommandResult& result, std::uint32_t timeout,
                     std::string_view machine = {});

// A function that the service calls for a script. Types are given by their codes, as in signatures, and values as
// texts.
struct Call
{
    struct Argument
    {
        std::string typeCode, value;
        std::optional<std::string> changed {}; // the value afterwards, if the service gives one back
    };
    // Where the function is, unless it is built in.
    struct Library
    {
        std::string path, function, exportName, resultCode, signature;
    };

    std::string function;
    Library library {};
    std::string declarations {}; // the functions of the script that this one may call
    std::vector<Argument> arguments {};
    std::uint32_t logFilter = 0;
    std::string logFile {};
    CwDriveMask drives {};

    // The answer.
    std::string resultCode {}, result {};
    bool isEndRequested = false, needsFinish = false;
};
bool ZrpCall (Call& call, std::uint32_t timeout, std::string_view machine = {});

// Whether the administrator has approved a definition. No answer is a no; nothing is reported.
bool IsFileApproved (std::string_view path, std::uint32_t timeout, std::string_view machine = {});

// The service keeps lists of ids, which all scripts of the machine share. `granted` tells whether it has added or
// removed the id; a maximum of 0 is none.
bool UpdateGlobalStore (std::string_view store, std::string_view id, bool add, std::uint32_t maximum, bool& granted,
                        std::uint32_t timeout, std::string_view machine = {});
std::optional<std::vector<std::string>> GetGlobalStore (std::string_view store, std::uint32_t timeout,
                                                        std::string_view machine = {});
}
