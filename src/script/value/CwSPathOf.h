// Paths that scripts write. Every function and method with a file asks here first.
#pragma once

#include <string>
#include <string_view>

// In the program's own form: a path of this host, /srv/data, gets its drive, and sub/data its backslash. What has
// wildcards in its last name is a pattern in either form.
std::string CwSPathOf (std::string_view text);

// A name or pattern below a directory that is known. No drive can stand there: a colon belongs to the name.
std::string CwSNameOf (std::string_view text);
