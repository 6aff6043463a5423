// LIST, and VALUELIST, the list of values between braces.
//
// Scripts work off long lists from the start, or put the newest element in front: neither moves the elements behind.
#pragma once

#include "base/CuNamedList.h"
#include "script/value/CwSContainer.h"
#include "script/value/CwSValueRow.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

class CwSSortSteps;

class CwSList : public CwSContainer
{
public:
    static constexpr CwSType type = CwSType::List;

    // The type of the whole list: CwSTypeDesc::InitList (CwSType::String).
    explicit CwSList (CwSTypeDesc listType = CwSTypeDesc::InitList (CwSType::Any)) : CwSContainer (listType) {}

    std::int64_t GetCount () const noexcept
    {
        return static_cast<std::int64_t> (values_.size () + values_.PieceCount ());
    }
    std::span<CwSValue> Values () { return {Row ().data (), values_.size ()}; }
    std::span<const CwSValue> Values () const { return {Row ().data (), values_.size ()}; }

    // Null without a message when there is no such element, or it is a piece of a text. The one way to an element, so
    // keep it short.
    CwSValue* Find (std::int64_t position) noexcept
    {
        return static_cast<std::uint64_t> (position) < values_.size () ? &values_[position] : nullptr;
    }
    CwSValue* FindPiece (std::int64_t position) { return values_.FindPiece (static_cast<std::size_t> (position)); }
    CwSValue* GetValueAddress (std::int64_t position); // null after a message

    bool SetAt (std::int64_t position, CwSValue value);

    // Adds a value, or all elements of a LIST; gives the place of the first one.
    std::optional<std::int64_t> Add (CwSValue value);
    void AddString (std::string_view text);                               // to a list of texts
    void AddElement (CwSValue value) { values_.Add (std::move (value)); } // of the element type
    void AddPiece (std::string_view piece)                                // of another text, to a list of texts
    {
        values_.Add (piece.empty () ? CwSValue::String ({}) : CwSValue (CwSText::NewPiece (piece)));
    }
    void Reserve (std::size_t count) { Row ().Reserve (count); }

    // An empty list of texts gets these pieces of one: see CwSValueRow.
    CwSValue* StartPieces (const CwSValue& text, std::size_t count) { return values_.StartPieces (text, count); }

    bool InsertAt (std::int64_t position, CwSValue value);
    bool Remove (std::int64_t position);
    void Clear () noexcept;
    bool CopyFrom (const CwSList& source, CwSCopyFor whom = CwSCopyFor::AnyThread);

    // The place of the first equal element at or behind `start`, or -1. Nothing after a message.
    std::optional<std::int64_t> Find (CwSValue value, std::int64_t start);

    // Elements equal to `delimiter` cut the list into groups; only the given one stays.
    bool Filter (std::int64_t group, CwSValue delimiter);

    // Knows the order of elements, as a script's callback does, and answers until all is sorted.
    class SortCB
    {
    public:
        virtual ~SortCB () = default;
        virtual void Answer (CwSSortSteps& steps) = 0;
    };
    bool Sort (bool ascending, SortCB* order = nullptr);

    // Changes the texts of a list of texts; `change` gives nothing for a text that stays.
    template <class Change>
    bool ChangeTexts (Change change)
    {
        if (!CheckTexts ())
            return false;
        for (CwSValue& value : Values ())
            if (const std::optional<std::string> text = change (value.GetString ()))
                value.SetString (*text);
        return true;
    }
    bool Replace (std::string_view find, std::string_view replacement, bool caseSensitive);

    // Puts the names of variables in the place of their values; with `paths`, only for whole pieces of a path.
    bool InsertVar (const CuNameValueList& variables, bool paths, char delimiter);

    // Puts the values of variables in the place of their names; variables come from the sources of
    // CuStuff::ExpandVariables and the given list.
    bool ReplaceVar (unsigned sources, const CuNameValueList& variables, char delimiter);

    std::optional<std::string> PlainString (std::string_view delimiter) const;
    std::optional<std::string> QuotedString (char delimiter, char quote, bool quoteAll) const;

    // The text that can be read back: "a|b\|c|d".
    std::optional<std::string> Format (unsigned flags) const;

    // A further list of the caller's own, made when first asked for; it goes when the list is emptied.
    CwSList& GetSubList ();
    bool HasSubList () const noexcept { return bool (subList_); }

    void VisitValues (Visitor& visitor) override;

private:
    std::int64_t FindText (const CwSText& text, std::int64_t start) const;
    CwSValueRow& Row () const // without pieces
    {
        if (values_.PieceCount () != 0) [[unlikely]]
            values_.MakePieces ();
        return values_;
    }

    mutable CwSValueRow values_; // whose pieces become texts when they are read
    CwSRef<CwSList> subList_;
};

// A list of texts.
class CwSMultiSz : public CwSList
{
public:
    CwSMultiSz () : CwSList (CwSTypeDesc::InitList (CwSType::String)) {}
};
