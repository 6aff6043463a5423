// A time span, from days to seconds.
#include "base/CuStr.h"
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/definition/CwSetVarVar.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "time/CuTimespan.h"

using namespace CwSetVarCheck;

namespace
{
struct TimeSpan
{
    bool isExtended = false;
    std::optional<std::uint64_t> min, max; // seconds
};

// ---- Its definition

// No time at all is no limit.
std::optional<std::uint64_t> readTimespan (CwSetVarKeys& keys, std::string_view key, bool isExtended)
{
    std::string error;
    const auto span = ParseTimespan (keys.Text (key), isExtended, error);
    if (!span)
    {
        keys.Fail (0, error);
        keys.Invalid (key);
        return {};
    }
    const std::uint64_t seconds = DhmsToSeconds (*span);
    return seconds == 0 ? std::nullopt : std::optional (seconds);
}

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    TimeSpan data {.isExtended = keys.IsOn ("Extended")};
    data.min = readTimespan (keys, "Min", data.isExtended);
    data.max = readTimespan (keys, "Max", data.isExtended);
    if (data.min && data.max && *data.max < *data.min)
        keys.Invalid ("Max");
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    const auto& data = *variable.As<TimeSpan> ();
    if (data.isExtended)
        hint.Add (
            {"Die Zeitspanne wird eingegeben als z.B. \"1d 2h 3m 4s\" (1 Tag, 2 Stunden, 3 Minuten, 4 Sekunden). "
             "Teile, die Sie nicht benötigen, müssen nicht angegeben werden; \"2h 30m\" steht z.B. für 2 Stunden 30 "
             "Minuten.",
             "The time span is entered as e.g. \"1d 2h 3m 4s\" (1 day, 2 hours, 3 minutes, 4 seconds). Parts you "
             "don't need don't have to be specified; \"2h 30m\" stands for 2 hours 30 minutes, for example."});
    else
        hint.Add (
            {"Zeitspannen werden in einem der folgenden Formate erwartet: \"tage\", \"tage:stunden\", "
             "\"tage:stunden:minuten\" oder \"tage:stunden:minuten:sekunden\", wobei \"stunden\" im Bereich von 0 "
             "bis "
             "23 liegen muß, \"minuten\" und \"sekunden\" im Bereich von 0 bis 59.",
             "Time spans can be entered in any of the following formats: \"days\", \"days:hours\", "
             "\"days:hours:minutes\", or \"days:hours:minutes:seconds\", where \"hours\" is a number from 0 to 23, "
             "\"minutes\" and \"seconds\" are numbers from 0 to 59."});
    const auto text = [&data] (const std::optional<std::uint64_t>& seconds)
    { return seconds ? std::optional (FormatTimespan (*seconds, data.isExtended)) : std::nullopt; };
    hint.AddRange (text (data.min), text (data.max));
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<TimeSpan> ();
    const std::string_view text = CuSkipWhite (input.Text ());
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie eine Zeitspanne ein.", "Please enter a time span."});
    std::string error;
    const auto span = ParseTimespan (text, data.isExtended, error);
    if (!span)
        return error;
    const std::uint64_t seconds = DhmsToSeconds (*span);
    if (data.min && seconds < *data.min)
        return say ({"Bitte geben Sie als Zeitspanne keine Werte kleiner \"[*]\" an.",
                     "Please do not specify values smaller than \"[*]\" as time span."},
                    FormatTimespan (*data.min, data.isExtended));
    if (data.max && seconds > *data.max)
        return say ({"Bitte geben Sie als Zeitspanne keine Werte größer \"[*]\" an.",
                     "Please do not specify values greater than \"[*]\" as time span."},
                    FormatTimespan (*data.max, data.isExtended));
    return {};
}
}

const CwSetVarKind CmCompoDataKinds::TimeSpan {.define = define, .hint = hint, .check = check, .isText = true};
