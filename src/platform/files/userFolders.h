// Folders of users that have no number of their own, so that only scripts that know identifiers ask for them.
#pragma once

#include "platform/files/folders.h"

namespace platform
{
std::string downloadsFolder ();

// A folder as users to come will have it: they get copies of what is in there. Those for all users are the same ones.
std::optional<std::string> folderOfNewUsers (Folder folder);
}
