// What the report shows: a row for each message of the action, in the order that the user wants.
#pragma once

#include "plan/WizardModel.h"

#include <string>
#include <string_view>
#include <vector>

namespace CuStuff
{
enum class LogColumn
{
    Level,
    Message,
    Category
};

// Where nothing was logged, one row says that all went well.
std::vector<WizardLogEntry> LogRows (const WizardModel& model);

bool IsLogRowBefore (const WizardLogEntry& a, const WizardLogEntry& b, LogColumn column);

std::string_view LogLevelText (WizardLogLevel level); // empty for a plain text

// What the page says about its list.
std::string LogSubtitle (std::size_t count);

// All of it as plain lines, for reports of errors.
std::string LogText (const std::vector<WizardLogEntry>& entries);
}
