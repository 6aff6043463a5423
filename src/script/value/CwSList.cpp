/*
 * Carries out the script operations on a list whose elements lie in one row of values. The row may
 * still owe pieces of another text: Row and Values make them all before elements are read or
 * moved, while GetValueAddress asks for one by its position. SetAt, Add and InsertAt convert a
 * value to the element type before it goes in, and a failed conversion comes back as false or as
 * an empty optional. Replace, InsertVar and ReplaceVar share ChangeTexts, which asks a callback
 * about each text and writes back only what it gives.
 */
#include "script/value/CwSList.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuSort.h"
#include "base/CuStrBuf.h"
#include "settings/CuVariables.h"
#include "text/CuReplaceFromList.h"

#include <algorithm>
#include <array>

namespace
{
// Positions count from 0 here but from 1 in the message: position 4 is reported as 5. Callers
// return the result as their own failure.
bool failIndex (std::int64_t position)
{
    return CuFail (15932, {"Der Listen-Index [*] ist ungültig.", "List index [*] is out of bounds."}, position + 1);
}
}

CwSValue* CwSList::GetValueAddress (std::int64_t position)
{
    // Find sees only the elements counted by size and would give null for a piece not yet made, so
    // FindPiece serves while any are outstanding.
    CwSValue* const value = values_.PieceCount () == 0 ? Find (position) : FindPiece (position);
    if (!value)
        failIndex (position);
    return value;
}

bool CwSList::SetAt (std::int64_t position, CwSValue value)
{
    CwSValue* const old = GetValueAddress (position);
    // The conversion works on the function's own copy, so the old element stays as it is when that
    // fails.
    if (!old || !CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    *old = std::move (value);
    return true;
}

std::optional<std::int64_t> CwSList::Add (CwSValue value)
{
    // Taken before anything is appended, the count is the place of the first new element: adding a
    // list of two numbers to a list of three gives 3.
    const std::int64_t position = GetCount ();
    if (!value.Is (CwSType::List))
    {
        if (!CwSValue::ConvertToType (0, value, GetElementType ()))
            return std::nullopt;
        values_.Add (std::move (value));
        return position;
    }

    // A list may be added to itself: only what it holds now counts.
    const CwSList& source = value.Get<CwSList> ();
    const std::int64_t count = source.GetCount ();
    // Each element is fetched anew and copied into the call, since adding a list to itself may
    // move its row. An element that is a list is unpacked in turn. What was added before a failure
    // stays.
    for (std::int64_t i = 0; i < count; ++i)
        if (!Add (source.Values ()[i]))
        {
            CuFail (
                0,
                {"Fehler beim Anhängen des [*]. Elementes der Liste:", "Couldn't add des [*]. element to the list:"},
                i + 1);
            return std::nullopt;
        }
    // An empty source has no first element whose place could be given; the result is then 0,
    // whatever this list holds.
    return count == 0 ? 0 : position;
}

void CwSList::AddString (std::string_view text)
{
    CwSValue value = CwSValue::String (text);
    if (GetElementType ().Type () == CwSType::String)
    {
        values_.Add (std::move (value));
        return;
    }
    // Other element types need the conversion in Add; if it fails, the text is left out without a
    // message.
    const CuMsgSuppress quiet;
    Add (std::move (value));
}

bool CwSList::InsertAt (std::int64_t position, CwSValue value)
{
    if (!CwSValue::ConvertToType (0, value, GetElementType ()))
        return false;
    // A position equal to the count is allowed and appends. With 3 elements, position 5 goes to
    // failIndex as 4, and the message names 5.
    if (position < 0 || position > GetCount ())
        return failIndex (position < 0 ? position : position - 1); // behind which it would have to stand
    Row ().Insert (position, std::move (value));
    return true;
}

bool CwSList::Remove (std::int64_t position)
{
    CwSValueRow& row = Row ();
    // Cast to unsigned, a negative position becomes huge, so one comparison covers both ends.
    if (static_cast<std::uint64_t> (position) >= row.size ())
        return failIndex (position);
    row.Take (position); // which goes when the list is in order again
    return true;
}

void CwSList::Clear () noexcept
{
    // The old elements are destroyed at the end of the function, after the sub list has been let
    // go, so code run by their destructors does not meet a half-cleared list.
    const CwSValueRow removed = std::move (values_);
    subList_ = {};
}

bool CwSList::CopyFrom (const CwSList& source, CwSCopyFor whom)
{
    // Clear would empty the source before it is read.
    if (&source == this)
        return true;
    Clear ();
    if (CanShare (source, whom))
    {
        values_.CopyFrom (source.Row ());
        return true;
    }
    values_.Reserve (source.Values ().size ());
    for (const CwSValue& value : source.Values ())
    {
        CwSValue copy;
        if (!copy.CopyFrom (value, whom))
            return false;
        // A value that already fits goes straight into the row. Others take the way through Add,
        // which converts them and unpacks lists.
        if (!copy.Is (CwSType::List) && copy.HasType (GetElementType ()))
            values_.Add (std::move (copy));
        else if (!Add (std::move (copy)))
            return false;
    }
    return true;
}

// The start must not be negative, as it becomes an unsigned index; Find sees to that. Length and
// last letter only sort out candidates, and Equals decides. A start behind the end gives -1.
std::int64_t CwSList::FindText (const CwSText& text, std::int64_t start) const
{
    // Most texts differ in length or in the last letter. Asked for both at once, the processor rarely guesses wrong.
    const auto lastWeight = [] (const CwSText& each)
    { return CuWeight (each.Data ()[each.Length () - (each.Length () != 0)]); };
    const std::size_t length = text.Length ();
    const std::uint8_t last = lastWeight (text);
    const std::span<const CwSValue> values = Values ();
    for (std::size_t i = start; i < values.size (); ++i)
    {
        const CwSText& each = values[i].GetText ();
        const bool likely = (each.Length () == length) & (lastWeight (each) == last);
        if (likely && each.Equals (text))
            return i;
    }
    return -1;
}

std::optional<std::int64_t> CwSList::Find (CwSValue value, std::int64_t start)
{
    if (!CwSValue::ConvertToType (0, value, GetElementType ()))
        return std::nullopt;
    start = std::max<std::int64_t> (start, 0);
    if (value.Is (CwSType::String))
        return FindText (value.GetText (), start);
    for (std::int64_t i = start; i < GetCount (); ++i)
    {
        const std::optional<int> order = Values ()[i].Compare (value);
        // Without an order the comparison itself has failed, which callers must be able to tell
        // from -1, not found.
        if (!order)
            return std::nullopt;
        if (*order == 0)
            return i;
    }
    return -1;
}

bool CwSList::Filter (std::int64_t group, CwSValue delimiter)
{
    if (!CwSValue::ConvertToType (0, delimiter, GetElementType ()))
        return false;
    if (group < 0)
        return failIndex (group);

    // The group is gathered aside, so a failed comparison leaves the list unchanged. With "-" as
    // delimiter, a, b, -, c, -, d has the groups a b, c and d for 0, 1 and 2; group 3 leaves an
    // empty list.
    CwSValueRow kept;
    std::int64_t delimiters = 0;
    for (const CwSValue& value : Values ())
    {
        const std::optional<int> order = value.Compare (delimiter);
        if (!order)
            return false;
        if (*order == 0)
            ++delimiters;
        else if (delimiters == group)
            kept.Add (value);
    }
    values_.Swap (kept);
    return true;
}

bool CwSList::Replace (std::string_view find, std::string_view replacement, bool caseSensitive)
{
    return ChangeTexts (
        [&] (std::string_view text) -> std::optional<std::string>
        {
            CuStrVar changed (text);
            if (changed.ReplaceAll (find, replacement, caseSensitive) == 0)
                return std::nullopt;
            return changed.Detach ();
        });
}

bool CwSList::InsertVar (const CuNameValueList& variables, bool paths, char delimiter)
{
    // Prepared once, as the same variables serve all texts of the list.
    const CuStuff::VariableValues values (variables, paths, delimiter);
    return ChangeTexts (
        [&] (std::string_view text) -> std::optional<std::string>
        {
            std::string changed (text);
            if (values.Replace (changed) == 0)
                return std::nullopt;
            return changed;
        });
}

bool CwSList::ReplaceVar (unsigned sources, const CuNameValueList& variables, char delimiter)
{
    return ChangeTexts ([&] (std::string_view text) -> std::optional<std::string>
                        { return CuStuff::ExpandVariables (text, sources, &variables, delimiter); });
}

std::optional<std::string> CwSList::PlainString (std::string_view delimiter) const
{
    return CwSJoinPlain (Values (), delimiter);
}

std::optional<std::string> CwSList::QuotedString (char delimiter, char quote, bool quoteAll) const
{
    std::vector<std::string> texts;
    texts.reserve (Values ().size ());
    // Taken by value: the conversion to a text must not change the element in the list.
    for (CwSValue value : Values ())
    {
        if (!CwSValue::ConvertToType (0, value, CwSType::String))
            return std::nullopt;
        texts.emplace_back (value.GetString ());
    }
    return CuJoinQuoted (texts, delimiter, quote, quoteAll);
}

std::optional<std::string> CwSList::Format (unsigned flags) const
{
    return CwSJoinTexts (flags, Values (), 15934);
}

CwSList& CwSList::GetSubList ()
{
    // Made on first use with ANY as element type. Clear lets go of it, so the reference should not
    // be kept beyond that.
    if (!subList_)
        subList_ = new CwSList;
    return *subList_;
}

void CwSList::VisitValues (Visitor& visitor)
{
    // Pieces are handed only to a list of texts, so there is nothing to visit, and Values would
    // make them all for no use.
    if (values_.PieceCount () == 0) // no objects
        visitor.Visit (Values ());
}
