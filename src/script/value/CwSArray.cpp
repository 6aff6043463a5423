/*
 * Keeps all elements in one row that the constructor fills and nothing resizes later, so an
 * element is found by arithmetic alone. CheckIndices turns up to three indexes into a position and
 * reports those out of range, while Find and SetAt take a position and pass over a bad one
 * silently. SetAt and CopyFrom convert to the element type before they store a value.
 */
#include "script/value/CwSArray.h"

#include "base/CuFail.h"

#include <algorithm>

namespace
{
// A size of 0 marks a dimension that the array does not have and counts as 1: sizes 4, 3, 0 give 4
// * 3 * 1 = 12. The product is formed in 64 bits, as two 32-bit sizes can exceed 32.
std::int64_t elementCount (const CwSTypeDesc::Sizes& sizes) noexcept
{
    std::int64_t count = 1;
    for (std::uint32_t size : sizes)
        count *= std::max<std::int64_t> (size, 1);
    return count;
}

// Values that are more than numbers and texts must be made one by one: an array of structures holds different ones.
void fillWithDefaults (std::span<CwSValue> values, CwSTypeDesc type)
{
    const CwSValue first = CwSValue::Default (type);
    for (CwSValue& value : values)
        value = IsRefTypeCode (type.Type ()) ? CwSValue::Default (type) : first;
}
}

CwSArray::CwSArray (CwSTypeDesc arrayType) : CwSContainer (arrayType)
{
    // A type that is still generic leaves the array without elements, and rows_ and columns_ at 0,
    // so Find and FindAt give null for whatever they are asked.
    if (arrayType.IsGenericContainer ())
        return;
    // These serve FindAt. With one dimension columns_ is 0, and FindAt finds nothing.
    rows_ = GetSizes ()[0];
    columns_ = GetSizes ()[1];
    const std::size_t count = elementCount (GetSizes ());
    // Elements of a reference type start empty here and get an object each further down; the
    // others are finished with this one default.
    row_.Fill (count,
               IsRefTypeCode (GetElementType ().Type ()) ? CwSValue () : CwSValue::Default (GetElementType ()));
    values_ = {row_.data (), count};
    if (IsRefTypeCode (GetElementType ().Type ()))
        fillWithDefaults (values_, GetElementType ());
}

int CwSArray::GetDimCount () const noexcept
{
    // The first 0 ends the sizes, so its place is the number of dimensions: 4, 3, 0 gives 2.
    // Without a 0 the search stops at the end, which gives the full number.
    return static_cast<int> (std::ranges::find (GetSizes (), 0U) - GetSizes ().begin ());
}

std::optional<std::int64_t> CwSArray::CheckIndices (std::int64_t i1, std::int64_t i2, std::int64_t i3) const
{
    const std::int64_t indexes[] {i1, i2, i3};
    std::int64_t position = 0;
    for (std::size_t d = 0; d < GetSizes ().size (); ++d)
    {
        const std::uint32_t size = GetSizes ()[d], index = static_cast<std::uint32_t> (indexes[d]);
        // As an unsigned number a negative index is huge, so one comparison covers both ends. It
        // must use the full 64 bits and not `index`, which is cut to 32 for the message. With
        // sizes 4, 3, 0 the indexes 2, 1, 0 give 0 * 4 + 2 = 2, then 2 * 3 + 1 = 7.
        if (size != 0 && static_cast<std::uint64_t> (indexes[d]) < size)
            position = position * size + indexes[d];
        else if (size != 0)
        {
            CuFail (15929,
                    {"Der [*]. Index [*] überschreitet die Feldgröße von [*].",
                     "Index [2] of dimension [1] exceeds the upper bound [3]."},
                    d + 1, index + 1, size);
            return std::nullopt;
        }
        else if (indexes[d] != 0)
        {
            if (GetDimCount () == 1)
                CuFail (15929, {"Ungültiger Index; das Array hat nur eine Dimension.",
                                "Invalid index; array has only one dimension."});
            else
                CuFail (15929,
                        {"Ungültiger Index; das Array hat nur [*] Dimensionen.",
                         "Invalid index; array has only [*] dimensions."},
                        GetDimCount ());
            return std::nullopt;
        }
    }
    return position;
}

CwSValue* CwSArray::GetElementAddress (std::int64_t i1, std::int64_t i2, std::int64_t i3) const
{
    const std::optional<std::int64_t> position = CheckIndices (i1, i2, i3);
    return position ? Find (*position) : nullptr;
}

bool CwSArray::SetAt (std::int64_t position, CwSValue value)
{
    CwSValue* const old = Find (position);
    if (!old)
        return true;
    // The conversion works on the parameter, so a failure leaves the old element as it was.
    if (!CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    *old = std::move (value);
    return true;
}

bool CwSArray::CopyFrom (const CwSArray& source, CwSCopyFor whom)
{
    if (&source == this)
        return true;
    // Only the counts matter, not the shapes: a source of 2 by 3 fits into any array of at least 6
    // elements, in the order of the row.
    if (GetCount () < source.GetCount ())
        return CuFail (15961,
                       {"Ein Array mit [*] Elementen kann nicht in ein kleineres Array mit nur [*] Elementen kopiert "
                        "werden.",
                        "An array with [*] elements cannot be copied into a smaller array with just [*] elements."},
                       source.GetCount (), GetCount ());
    const CwSTypeDesc element = GetElementType ();
    const bool sameType = source.GetElementType ().IsIdentical (element);
    // A trial with a default value refuses types that do not go together before the first element
    // is overwritten, and also when the source is empty.
    if (!sameType)
        if (CwSValue test = CwSValue::Default (source.GetElementType ()); !CwSValue::ConvertToType (0, test, element))
            return false;

    if (CanShare (source, whom))
        std::ranges::copy (source.Values (), values_.begin ());
    else
        for (std::int64_t i = 0; i < source.GetCount (); ++i)
        {
            // Each element is copied and converted aside, then moved in. If one fails, those
            // before it have already been replaced.
            CwSValue copy;
            if (!copy.CopyFrom (source.values_[i], whom) ||
                (!sameType && !CwSValue::ConvertToType (0, copy, element)))
                return false;
            values_[i] = std::move (copy);
        }
    // Copying 4 elements into an array of 6 sets positions 4 and 5 back to defaults, so no old
    // values remain.
    fillWithDefaults (Values ().subspan (source.GetCount ()), element);
    return true;
}

std::optional<std::string> CwSArray::PlainString (std::string_view delimiter) const
{
    return CwSJoinPlain (Values (), delimiter);
}

void CwSArray::VisitValues (Visitor& visitor)
{
    visitor.Visit (Values ());
}
