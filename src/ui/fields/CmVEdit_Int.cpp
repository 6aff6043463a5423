/*
 * Judges whole numbers in Check: the pattern of the base class comes first, then the number is
 * read and held against the limits. One beyond them is refused only where CanGrow finds that
 * further digits cannot help; else it stays as an error. Values of unsigned fields are kept in
 * signed integers with the same bits, so they must be compared with IsLess and written with
 * TextOf.
 */
#include "ui/fields/CmVEdit_Int.h"

#include "base/CuFormat.h"
#include "base/CuInteger.h"

#include <limits>

namespace
{
// Subtracting without a sign also works for the smallest value, whose magnitude of 2^63 has no
// signed counterpart.
std::uint64_t magnitude (std::int64_t value)
{
    const auto bits = static_cast<std::uint64_t> (value);
    return value < 0 ? 0 - bits : bits;
}

// Whether digits, behind a number or elsewhere in it, can bring it to one from `least` to `most`.
bool canReach (std::uint64_t value, std::uint64_t least, std::uint64_t most)
{
    constexpr std::uint64_t largest = std::numeric_limits<std::uint64_t>::max ();
    // Digits behind a zero do not count as growth: with a minimum of 5, a typed 0 is refused.
    if (value == 0 || least > most)
        return false;
    // Digits may also go in front, so a shorter number passes without a look at `most`: 9 can
    // become 19 where 10 to 20 is allowed.
    if (std::to_string (value).size () < std::to_string (least).size ())
        return true;
    // From `first` to `last` lie the numbers that appended digits can make. For 50 to 300, 20
    // becomes 200 to 209 and fits, while 40 becomes 400 and is too large. The loop ends before
    // `first` could overflow; `last` stops at the largest value.
    for (std::uint64_t first = value, last = value; first <= largest / 10;)
    {
        first *= 10;
        last = last > (largest - 9) / 10 ? largest : last * 10 + 9;
        if (first > most)
            return false;
        if (last >= least)
            return true;
    }
    return false;
}
}

CmVEdit_Int::CmVEdit_Int (QWidget* parent, bool isSigned, const Limits& limits)
    : CmVEdit_Pat (parent), isSigned_ (isSigned), limits_ (limits)
{
    constexpr int longest = 21;
    setMaxLength (longest);
    SetPredefinedPattern (isSigned ? Type::Integer : Type::PositiveInteger);
}

// Nothing where there is more than a number.
std::optional<std::int64_t> CmVEdit_Int::Read (std::string_view text) const
{
    std::size_t used = 0;
    // The cast keeps the bits: the largest unsigned value is stored as -1.
    const std::int64_t value =
        isSigned_ ? CuStrToSInt64 (text, &used) : static_cast<std::int64_t> (CuStrToInt64 (text, &used));
    return used > 0 && used == text.size () ? std::optional (value) : std::nullopt;
}

bool CmVEdit_Int::IsLess (std::int64_t a, std::int64_t b) const
{
    return isSigned_ ? a < b : static_cast<std::uint64_t> (a) < static_cast<std::uint64_t> (b);
}

bool CmVEdit_Int::IsBeyond (std::int64_t value) const
{
    return (limits_.minimum && IsLess (value, *limits_.minimum)) ||
           (limits_.maximum && IsLess (*limits_.maximum, value));
}

bool CmVEdit_Int::CanGrow (std::int64_t value) const
{
    constexpr std::uint64_t farthest = std::numeric_limits<std::uint64_t>::max ();
    // `nearest` is the limit closer to zero, `end` the one farther away. More digits only lead
    // away from zero, so for -3 within -50 to -10 the question is whether 3 can reach 10 to 50.
    const std::int64_t nearest = isSigned_ && value < 0 ? limits_.maximum.value_or (0) : limits_.minimum.value_or (0);
    const auto& end = isSigned_ && value < 0 ? limits_.minimum : limits_.maximum;
    if (!isSigned_)
        return canReach (static_cast<std::uint64_t> (value), static_cast<std::uint64_t> (nearest),
                         end ? static_cast<std::uint64_t> (*end) : farthest);
    const bool isSameSide = value < 0 ? nearest < 0 : nearest > 0;
    return isSameSide && canReach (magnitude (value), magnitude (nearest), end ? magnitude (*end) : farthest);
}

CmVEdit::State CmVEdit_Int::StateOfValue (std::int64_t value) const
{
    const bool isUnusual = (limits_.usualMinimum && IsLess (value, *limits_.usualMinimum)) ||
                           (limits_.usualMaximum && IsLess (*limits_.usualMaximum, value));
    return IsBeyond (value) ? State::Error : isUnusual ? State::Warning : State::Normal;
}

// The state of the text which comes back when another one is refused.
CmVEdit::State CmVEdit_Int::StateBefore (std::string_view previous) const
{
    // Accept tints the field with the state of a refused result, so it has to fit the text that
    // comes back. Where there is none before it, Accept passes the new text itself, and a number
    // out of range set by the program shows as an error.
    if (previous.empty ())
        return State::Normal;
    if (!IsComplete (previous))
        return CmVEdit_Pat::Check (previous, previous).state;
    const auto value = Read (previous);
    return value ? StateOfValue (*value) : State::Error;
}

std::string CmVEdit_Int::TextOf (std::int64_t value) const
{
    return isSigned_ ? std::to_string (value) : std::to_string (static_cast<std::uint64_t> (value));
}

CmVEdit::Result CmVEdit_Int::Check (std::string_view text, std::string_view previous) const
{
    Result result = CmVEdit_Pat::Check (text, previous);
    if (result.isRefused)
    {
        result.state = StateBefore (previous);
        return result;
    }
    const auto value = text.empty () || !(result == State::Normal) ? std::nullopt : Read (text);
    if (!value)
        return result;
    result.state = StateOfValue (*value);
    // With limits of 10 and 50, 3 stays as an error because it can still become 30, but 60 is
    // refused.
    if (!IsBeyond (*value) || CanGrow (*value))
        return result;

    // Something is beyond a limit here, so if it is not the minimum, there is a maximum to name.
    const bool isBelow = limits_.minimum && IsLess (*value, *limits_.minimum);
    result.isRefused = true;
    result.title = CuPickText ({"Ungültige Eingabe", "Invalid input value"});
    result.message = isBelow ? CuFormat ({"Hier dürfen keine Werte unter [*] eingegeben werden.",
                                          "You may not enter values below [*] here."},
                                         TextOf (*limits_.minimum))
                             : CuFormat ({"Hier dürfen keine Werte über [*] eingegeben werden.",
                                          "You may not enter values above [*] here."},
                                         TextOf (*limits_.maximum));
    result.state = StateBefore (previous);
    return result;
}
