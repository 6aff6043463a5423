// What can be wrong with a call: lowering says it, or the running script where only that shows it.
#pragma once

#include "base/CuText.h"

// The [*] marks are filled in the order in which a caller passes the values, so both languages
// must hold the same marks in the same order. Here the function name comes first and the name of
// the type second.
inline constexpr CuText CwSNoResult {
    "Die Funktion \"[*]\" soll laut ihrer Definition einen Wert vom Typ [*] zurückgeben, gibt aber keinen zurück",
    "The function \"[*]\" is defined to return a value of type [*], while it actually returns no value"};
inline constexpr CuText CwSOneParameter {"Die Funktion \"[*]\" erwartet einen Parameter",
                                         "The function \"[*]\" expects one parameter"};
// This form also serves functions without parameters, since callers take CwSOneParameter just for
// a count of exactly 1. It needs the count after the name, where the other form takes the name
// alone.
inline constexpr CuText CwSManyParameters {"Die Funktion \"[*]\" erwartet [*] Parameter",
                                           "The function \"[*]\" expects [*] parameters"};
inline constexpr CuText CwSNoSuchParameter {"Die Funktion \"[*]\" besitzt keinen Parameter mit Namen \"[*]\".",
                                            "The function \"[*]\" does not have a parameter named \"[*]\"."};
inline constexpr CuText CwSTakenParameter {
    "Der [*]. Funktionsparameter hat bereits einen Wert; er kann nicht mehrfach gesetzt werden.",
    "The [*]. function parameter already has a value; it cannot be set more than once."};
inline constexpr CuText CwSMissingParameter {"Bitte geben Sie einen Wert für den Parameter an.",
                                             "Please specify a value for the parameter."};
inline constexpr CuText CwSNeededParameter {"Der Parameter ist nicht optional", "The parameter is not optional"};
// The number counts from 1, so callers add 1 to their index, and it comes before the name.
inline constexpr CuText CwSBadParameter {"Parameter #[*] der Funktion \"[*]\" hat einen ungültigen Wert:",
                                         "Parameter #[*] of function \"[*]\" has an invalid value:"};
// The id is left to the caller: a sort callback that is not found gets 14688, a call into another
// file 14644.
inline constexpr CuText CwSUndefinedFunction {"Unbekannte Funktion \"[*]\"", "Undefined function \"[*]\""};
inline constexpr CuText CwSUndefinedMethod {"Die Methode \"[*]\" ist für Objekte vom Typ [*] nicht definiert",
                                            "Method \"[*]\" is not defined for objects of type [*]"};
inline constexpr CuText CwSNoCallback {"Bei der Funktion \"[*]\" handelt es sich nicht um einen Callback.",
                                       "Function \"[*]\" is not a callback."};
