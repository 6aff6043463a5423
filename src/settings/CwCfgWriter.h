// Writes the parts of a configuration file as text.
#pragma once

#include "settings/CwCfgNodes.h"

#include <string>

// The texts in two languages, as CwCfgMessageReader reads them; nothing where there are none.
std::string CwCfgMessageText (const CwCfgNodes<CwCfgMessage>& messages);

// Lists in a raw section, and those of files in item mode, stand as they are.
std::string CwCfgSectionText (const CwCfgSection& section, std::string_view version, bool isItemMode);
