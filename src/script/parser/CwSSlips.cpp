/*
 * Matches the text around a syntax error against known slips and gives back a remedy in German and
 * English. CwSFindSlip first turns away places where a remedy would mislead, then tests three
 * cases that need more than two fixed strings, and only then searches `slips`. The order of these
 * tests and of the rows decides which remedy wins. The pointer it returns leads to constant data
 * that lasts as long as the program. CwSLacksBrackets works on its own and judges a statement by
 * its first characters.
 */
#include "script/parser/CwSSlips.h"

#include "base/CuStr.h"
#include "script/catalogue/CwSKeyword.h"

#include <algorithm>

namespace
{
// A row fits only if both sides fit: the line so far must end with `before`, and the text at the
// error must begin with `start`.
struct Slip
{
    std::string_view before, start; // what stands in front of the error, and at it
    CuText remedy;
};

constexpr CuText straightQuotes {"Texte stehen zwischen geraden Anführungszeichen: \"Text\"",
                                 "Texts are enclosed in straight quotes: \"text\""};
constexpr CuText plainMinus {"Das Minuszeichen ist der einfache Bindestrich", "The minus sign is the plain hyphen"};
// Meant for an access right behind a call, such as "f (x).y" or "f (x)[1]", where the error stands
// at the point or the bracket.
constexpr CuText variableFirst {
    "Das Ergebnis eines Aufrufs kommt erst in eine Variable; nur Variablen haben Teile und Methoden",
    "What a call returns goes into a variable first; only variables have parts and methods"};
// For "a [1][2]" the line so far ends with "]" and the rest begins with "[".
constexpr CuText severalIndices {
    "Mehrere Indizes stehen in einer Klammer: [1, 2]; eine Liste in einem Element kommt erst in eine Variable",
    "Several indices share their brackets: [1, 2]; a list in an element goes into a variable first"};
constexpr CuText knownTypes {
    "Typen sind STRING, INTEGER, FLOAT, BOOL, DATE und andere; vor dem Namen einer Struktur steht STRUCT",
    "Types are STRING, INTEGER, FLOAT, BOOL, DATE and others; STRUCT goes before the name of a structure"};
constexpr CuText leavingLoops {"ENDFOR verlässt eine FOR-Schleife, ENDLOOP eine DO-Schleife",
                               "ENDFOR leaves a FOR loop, ENDLOOP leaves a DO loop"};

// Words in front of the error stand on its line. The first one that fits counts.
constexpr Slip slips[] {
    {"", "“", straightQuotes},
    {"", "”", straightQuotes},
    {"", "„", straightQuotes},
    {"", "‘", straightQuotes},
    {"", "’", straightQuotes},
    {"", "–", plainMinus},
    {"", "—", plainMinus},
    {"", "!=", {"Ungleich heißt hier <>", "Not equal is written <>"}},
    {"=", "=", {"Gleich heißt hier =, auch in Bedingungen", "Equal is written =, in conditions too"}},
    {")", ".", variableFirst},
    {")", "[", variableFirst},
    {"]", "[", severalIndices},
    {"AS", "", knownTypes},
    {"OF", "", knownTypes},
    {"RETURN", "", {"Der Wert hinter RETURN steht in Klammern", "The value after RETURN is in brackets"}},
    {"NEXT", "", {"Hinter NEXT steht keine Variable", "No variable follows NEXT"}},
    {"", "THEN", {"Hinter der Bedingung von IF steht kein THEN", "No THEN follows the condition of IF"}},
    {"", "BREAK", leavingLoops},
    {"", "EXIT", leavingLoops},
    {"", "WHILE", {"Eine solche Schleife beginnt mit DO WHILE", "Such a loop begins with DO WHILE"}},
};

// A word counts only as a whole.
bool endsWith (std::string_view text, std::string_view end) noexcept
{
    // "x AS" ends with the word AS, but "ALIAS" does not, because the "I" in front is a word
    // character. Signs such as "=" need no such border. An empty `end` fits any text and must be
    // tested before end[0] is read.
    return CuEndsWith (text, end) && (end.empty () || text.size () == end.size () || !CuIsWordChar (end[0]) ||
                                      !CuIsWordChar (text[text.size () - end.size () - 1]));
}

// The mirror image of endsWith: the character behind `start` decides, so "THEN" fits "THEN x" but
// not "THENCE".
bool startsWith (std::string_view text, std::string_view start) noexcept
{
    return CuStartsWith (text, start) && (start.empty () || text.size () == start.size () ||
                                          !CuIsWordChar (start[0]) || !CuIsWordChar (text[start.size ()]));
}

// Words that have their place in the language are no slips, with these exceptions.
bool isInOrder (std::string_view rest) noexcept
{
    // CwSReadWord gets a bare pointer without a length, which is why a NUL must stand behind
    // `rest`. The caller has made sure that `rest` is not empty.
    const char* end = rest.data ();
    const CwSKeyword keyword = CuIsLetter (*end) ? CwSReadWord (end) : CwSKeyword::None;
    // WHILE has a row of its own in `slips`. NOT can begin a value, so "RETURN NOT x" still gets
    // the hint about brackets.
    return keyword != CwSKeyword::None && keyword != CwSKeyword::WHILE && keyword != CwSKeyword::NOT;
}
}

const CuText* CwSFindSlip (std::string_view before, std::string_view rest) noexcept
{
    static constexpr CuText noSign {"Nur Zahlen haben ein Vorzeichen: (0 - x) statt -x",
                                    "Only numbers have a sign: (0 - x) instead of -x"};
    static constexpr CuText point {"Nachkommastellen stehen hinter einem Punkt: 1.5",
                                   "Decimal places follow a point: 1.5"};
    static constexpr CuText ownDim {"Jede Variable hat ihr eigenes DIM", "Each variable has a DIM of its own"};
    // The test for empty must come first, since the other two read the first character.
    if (rest.empty () || CuIsWhite (rest[0]) || isInOrder (rest))
        return nullptr;
    // Without a line break rfind gives npos, and npos + 1 is 0, so the whole text counts as the
    // line. Trimming lets "a =" and "a = " fit the same row.
    const std::string_view line = CuTrim (before.substr (before.rfind ('\n') + 1));
    const bool isNumber = rest.size () > 1 && CuIsDigit (rest[1]);
    // "-5" is a number and passes. Behind ")" a minus subtracts, so "(a) -x" is not blamed on the
    // sign.
    if (rest[0] == '-' && !isNumber && !line.ends_with (')'))
        return &noSign;
    // Fits "1,5", with a digit on both sides of the comma. It goes before the test for DIM, so
    // that "DIM x AS FLOAT = 1,5" is told about the point and not about a second variable.
    if (rest[0] == ',' && isNumber && !line.empty () && CuIsDigit (line.back ()))
        return &point;
    if (rest[0] == ',' && startsWith (line, "DIM"))
        return &ownDim;
    // find_if stops at the first row that fits, so a narrow row must stand above a broader one.
    const auto* const slip = std::ranges::find_if (
        slips, [&] (const Slip& slip) { return endsWith (line, slip.before) && startsWith (rest, slip.start); });
    return slip == std::end (slips) ? nullptr : &slip->remedy;
}

bool CwSLacksBrackets (std::string_view statement) noexcept
{
    if (statement.empty () || !CuIsLetter (statement[0]))
        return false;
    // The point belongs to the name, so that "object.Method" is skipped as a whole.
    const std::size_t end =
        std::ranges::find_if_not (statement, [] (char c) { return CuIsWordChar (c) || c == '.'; }) -
        statement.begin ();
    const std::string_view behind = CuSkipBlanks (statement.substr (end));
    // True for a name alone, or one followed by a text or a word, as in: Show "text". In "x = 1"
    // the "=" comes next, and in "f (1)" the bracket, so both give false.
    return behind.empty () || behind[0] == '\n' || behind[0] == '"' || CuIsWordChar (behind[0]);
}
