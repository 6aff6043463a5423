// Messages that several constructs share.
#pragma once

#include "base/CuText.h"

namespace CwSParseTexts
{
inline constexpr CuText missingOpen {"Fehlende öffnende Klammer '(' am Anfang des Ausdrucks",
                                     "Missing opening bracket '(' at expression start"};
inline constexpr CuText missingClose {"Fehlende schließende Klammer ')' am Ende des vorhergehenden Ausdrucks",
                                      "Missing closing bracket ')' at end of preceeding expression"};
inline constexpr CuText missingString {"Fehlender String", "Missing string literal"};
inline constexpr CuText missingFunctionName {"Fehlender Funktionsname", "Missing function name"};
inline constexpr CuText missingStructName {"Fehlender Name der Struktur", "Missing struct name"};
inline constexpr CuText missingVariableName {"Fehlender Variablenname", "Missing variable name"};
inline constexpr CuText missingCall {"Erwarte einen Funktionsaufruf", "Expecting a function call"};
inline constexpr CuText missingIn {"Erwarte das Schlüsselwort \"IN\"", "Expecting keyword \"IN\""};
inline constexpr CuText missingTo {"Erwarte das Schlüsselwort \"TO\"", "Expecting keyword \"TO\""};
inline constexpr CuText reservedName {
    "Das reservierte Schlüsselwort \"[*]\" kann nicht als Name einer Funktion, einer Variablen oder einer Struktur "
    "verwendet werden",
    "The reserved keyword \"[*]\" cannot be used as name of a function, a variable or a struct"};
inline constexpr CuText wrongDocumentation {"Erwarte eine [*]-Definition hinter einer [*]-Dokumentation",
                                            "Expecting a [*] definition following a [*] documentation"};
inline constexpr CuText tooDeep {"Die Ausdrücke oder Blöcke sind zu tief ineinander geschachtelt",
                                 "The expressions or blocks are nested too deeply"};
}
