// What is said where a path to search by cannot be used, or leads to nothing. Each search has its own numbers for it.
#pragma once

#include "base/CuText.h"

namespace CuSearchTexts
{
inline constexpr CuText Wildcards {"Der Suchpfad \"[*][*]\" enthält unerlaubte Musterzeichen (* oder ?).",
                                   "The search path \"[*][*]\" contains wildcards (* or ?)."};
inline constexpr CuText NoDirectory {"Unter dem Namen \"[*]\" existiert kein Verzeichnis.",
                                     "Couldn't find a directory with the name \"[*]\"."};
inline constexpr CuText NoEntry {"Unter dem Namen \"[*]\" existiert weder eine Datei noch ein Verzeichnis.",
                                 "Couldn't find a file or directory with the name \"[*]\"."};
inline constexpr CuText NoMatch {"Es wurden keine Dateien gefunden, die zu dem Muster \"[*]\" passen.",
                                 "Couldn't find any file matching the pattern \"[*]\"."};
inline constexpr CuText EmptyDirectory {"Das Verzeichnis \"[*]\" enthält keine zu kopierenden Dateien.",
                                        "Directory \"[*]\" contains no files to be copied."};
inline constexpr CuText NoFileBelow {
    "Die Datei \"[*]\" wurde weder im angegebenen Verzeichnis, noch in dessen Unterverzeichnissen gefunden.",
    "Couldn't find file \"[*]\" in the specified directory nor its subdirectories."};
}
