/*
 * Turns the log of an action into what the report shows and copies: its rows, their order, the
 * words for the levels, the subtitle and a plain text. The functions keep no state and take all
 * they need as arguments. Row text and subtitle share one sentence for an empty log, so both say
 * the same.
 */
#include "wizard/pages/log/CuLogRows.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"

namespace
{
constexpr CuText nothingLogged {"Während der Ausführung der Aktion wurden keine Meldungen protokolliert.",
                                "There were no messages logged during execution of the action."};
}

std::vector<WizardLogEntry> CuStuff::LogRows (const WizardModel& model)
{
    // Returns a copy, so the caller's rows do not follow later changes of the log.
    if (!model.log.empty ())
        return model.log;
    return {{.text = std::string (
                 CuPickText ({"Die Aktion wurde erfolgreich ausgeführt.", "The action was executed successfully."})),
             .level = WizardLogLevel::Info,
             .description = std::string (CuPickText (nothingLogged))}};
}

// Tells whether a stands strictly before b; equal rows give false both ways, as sorting needs.
// Levels compare by their place in the enumeration, texts without regard to case.
bool CuStuff::IsLogRowBefore (const WizardLogEntry& a, const WizardLogEntry& b, LogColumn column)
{
    switch (column)
    {
    case LogColumn::Level: return a.level < b.level;
    case LogColumn::Message: return CuStrICmp (a.text, b.text) < 0;
    case LogColumn::Category: return CuStrICmp (a.category, b.category) < 0;
    }
    // Reached only by a number that is no LogColumn, which a cast from int can produce; all rows
    // then count as equal.
    return false;
}

std::string_view CuStuff::LogLevelText (WizardLogLevel level)
{
    switch (level)
    {
    case WizardLogLevel::Text: break;
    case WizardLogLevel::Info: return "Information";
    case WizardLogLevel::Warning: return CuPickText ({"Warnung", "Warning"});
    case WizardLogLevel::Error: return CuPickText ({"Fehler", "Error"});
    }
    return {};
}

std::string CuStuff::LogSubtitle (std::size_t count)
{
    if (count == 0)
        return std::string (CuPickText (nothingLogged));
    if (count == 1)
        return std::string (CuPickText (
            {"Die folgende Meldung wurde während der Ausführung der Aktion protokolliert; bitte prüfen Sie die "
             "Meldung, ob es sich um ein schwerwiegendes Problem handelt.",
             "The following message was logged during execution of the action. Please check the message in case it "
             "describes a serious problem."}));
    return CuFormat ({"Die folgenden [*] Meldungen wurden während der Ausführung der Aktion protokolliert; bitte "
                      "prüfen Sie die Liste, ob schwerwiegende Probleme erkannt wurden.",
                      "The following [*] messages were logged during execution of the action. Please check the "
                      "messages in case they describe some serious problems."},
                     count);
}

std::string CuStuff::LogText (const std::vector<WizardLogEntry>& entries)
{
    std::string text;
    for (const WizardLogEntry& entry : entries)
    {
        const std::string_view level = LogLevelText (entry.level);
        // A warning "Disk full" with the description "Drive C" becomes "- Warning: Disk full" and
        // an indented line "Drive C". A plain text has no level word and so no colon. Each entry
        // begins with a line break, also the first.
        CuAppendFormat (text, "\n- [*][*][*]", level, level.empty () ? "" : ": ", entry.text);
        if (!entry.description.empty ())
            CuAppendFormat (text, "\n  [*]", entry.description);
    }
    return text;
}
