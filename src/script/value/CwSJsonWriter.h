// Writes the nodes of a tree as JSON; see CwSTree::JsonParse for how they stand for the values.
//
// A node whose kind and content do not fit is written as what it holds, so every tree gives a valid text. Short objects
// and arrays of plain values stand on one line, the others on a line for each of their values.
//
// Letters that code page 1252 lacks are held as in names of files (see names.h), and always written as escapes. So a
// document that is read, changed and written keeps them.
#pragma once

#include "script/value/CwSTreeNodes.h"
#include "script/value/CwSValue.h"

#include <array>
#include <cstddef>
#include <cstring>
#include <optional>
#include <string_view>

class CwSJsonWriter
{
public:
    // With `escape`, everything beyond ASCII is written as an escape.
    CwSJsonWriter (const CwSTreeNodes& nodes, bool escape) noexcept : nodes_ (nodes), escape_ (escape) {}

    // The node's value, each line with its end; nothing after a message, for a tree that is too deep.
    std::optional<CwSValue> Write (CwSTreeNodes::Place place);

private:
    using Place = CwSTreeNodes::Place;
    using Type = CwSTreeNodes::JsonType;

    enum class Kind
    {
        Object,
        Array,
        String,
        Integer,
        Float,
        Bool,
        Null
    };
    struct Value
    {
        Kind kind;                       // as the node says; a scalar whose text does not fit is a string
        std::string_view text {};        // of a scalar
        std::optional<double> number {}; // instead of a text
    };

    Value ValueOf (Place place) const;
    bool IsScalar (Place place) const
    {
        // Most of them can be told without a look at their texts.
        if (nodes_[place].kind >= CwSTreeNodes::Node::TextHolder)
            if (const Type type = nodes_.GetJsonType (place);
                type != Type::Object && type != Type::Array && type != Type::Null)
                return true;
        return ValueOf (place).kind > Kind::Array;
    }
    bool IsShort (Place place, Kind kind) const;
    bool WriteNode (Place place, const Value& value, bool isShort, std::size_t indent, bool comma);
    void WriteValue (Place place, const Value& value);
    void WriteScalar (const Value& value);
    void WriteString (std::string_view text);
    void WriteUnit (char16_t unit);
    void WriteMemberName (Place place);
    void StartLine (std::size_t indent)
    {
        constexpr std::string_view blanks = "                                ";
        for (; indent > blanks.size (); indent -= blanks.size ())
            Put (blanks);
        Put (blanks.substr (0, indent));
    }
    void EndLine (bool comma) { Put (comma ? ",\n" : "\n"); }

    void Put (char c)
    {
        if (used_ == room_.size ())
            Flush ();
        room_[used_++] = c;
    }
    void Put (std::string_view piece)
    {
        if (piece.size () > room_.size () - used_)
            Flush ();
        if (piece.size () > room_.size ())
            return text_.Append (piece);
        std::memcpy (room_.data () + used_, piece.data (), piece.size ());
        used_ += piece.size ();
    }
    void Flush ()
    {
        text_.Append ({room_.data (), used_});
        used_ = 0;
    }

    const CwSTreeNodes& nodes_;
    const bool escape_;
    CwSValue text_;
    std::array<char, 1024> room_; // what the text gets next: a document consists of very short pieces
    std::size_t used_ = 0;
};
