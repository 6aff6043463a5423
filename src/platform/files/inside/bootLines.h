// Small lists in the home that have to do with the start of the machine: letters that are assigned until then, files
// that are deleted then. Each list remembers during which run of the machine it was written.
#pragma once

#include "platform/inside/hostText.h"

#include <functional>
#include <string>

namespace platform
{
struct BootLines
{
    bool current = true; // written since the machine started
    Lines lines;
};
BootLines readBootLines (const std::string& hostFile);

// Changes a list, one process at a time. It is written when `change` says so, and counts as current then.
bool changeBootLines (const std::string& hostFile, const std::function<bool (BootLines&)>& change);
}
