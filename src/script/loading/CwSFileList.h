// LIBLIST, LIBPAT, EXTENSIONDLLLIST and EXTENSIONDLLPAT: declarations that stand for several files.
#pragma once

#include <string>
#include <string_view>
#include <vector>

// A pattern gives the paths that match it, a list file those of its lines that name a file. Relative names count from
// the directory; those in a list from where the list lies. What cannot be read gives nothing, and no message.
//
// Extension libraries are files of this host: "x.dll" and "*.dll" find those that stand for them, and give them as
// written.
std::vector<std::string> ExpandFileList (std::string_view name, bool isPattern, std::string_view directory,
                                         bool ofExtensions = false);
