#include "script/value/CwSJsonWriter.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "platform/memory.h"
#include "platform/names.h"
#include "platform/text.h"
#include "script/value/CwSContainer.h"
#include "script/value/CwSValueText.h"

#include <algorithm>
#include <cmath>

namespace
{
// As JSON and this program both write a whole number, however long.
bool isPlainInteger (std::string_view text) noexcept
{
    const std::string_view digits = text.substr (text.starts_with ('-'));
    return !digits.empty () && std::ranges::all_of (digits, CuIsDigit) && (digits[0] != '0' || text == "0");
}
}

std::optional<std::string> CwSJsonWriter::Write (Place place)
{
    constexpr std::size_t usualLength = 24; // that a node adds
    out_.reserve (usualLength * nodes_.Count ());
    platform::expectFullUse (out_.data (), out_.capacity ());
    return WriteNode (place, 0, false) ? std::optional (std::move (out_)) : std::nullopt;
}

CwSJsonWriter::Value CwSJsonWriter::ValueOf (Place place) const
{
    using Node = CwSTreeNodes::Node;

    const Node& node = nodes_[place];
    if (node.IsText ())
        return {Kind::String, node.text.View ()};
    const Type type = nodes_.GetJsonType (place);
    if (type == Type::Object)
        return {Kind::Object};
    if (type == Type::Array)
        return {Kind::Array};
    if (node.kind == Node::NumberHolder && type == Type::Float)
        return {Kind::Float, {}, node.heldNumber};

    Value value {Kind::String};
    bool isAlone = true;
    if (node.kind == Node::TextHolder)
        value.text = node.heldText.View ();
    else if (const Place first = nodes_.First (place))
    {
        const Node& child = nodes_[first];
        if (!child.Name ().empty () || nodes_.First (first))
            return {Kind::Object};
        isAlone = !child.next;
        value.text = child.IsText () ? child.text.View () : std::string_view ();
    }
    else if (type != Type::None)
        return {type == Type::Null ? Kind::Null : Kind::Object};
    if (type == Type::Null || (type == Type::None && !isAlone))
        return {Kind::Object};
    value.kind = type == Type::Integer ? Kind::Integer
                 : type == Type::Float ? Kind::Float
                 : type == Type::Bool  ? Kind::Bool
                                       : Kind::String;
    return value;
}

bool CwSJsonWriter::IsShort (Place place, Kind kind) const
{
    if (kind > Kind::Array)
        return true;
    const int most = kind == Kind::Array ? 5 : 3;
    int count = 0;
    for (Place child = nodes_.First (place); child; child = nodes_[child].next)
        if (++count > most || !IsScalar (child))
            return false;
    return true;
}

bool CwSJsonWriter::WriteNode (Place place, std::size_t indent, bool comma)
{
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (15934);
    const Kind kind = ValueOf (place).kind;
    StartLine (indent);
    if (IsShort (place, kind))
    {
        WriteValue (place);
        EndLine (comma);
        return true;
    }
    out_ += kind == Kind::Array ? "[\n" : "{\n";
    for (Place child = nodes_.First (place); child; child = nodes_[child].next)
    {
        const bool more = nodes_[child].next;
        const bool isShort = IsShort (child, ValueOf (child).kind);
        if (kind == Kind::Object)
        {
            StartLine (indent + 2);
            WriteMemberName (child);
            if (!isShort)
                EndLine (false);
            else
            {
                out_ += ' ';
                WriteValue (child);
                EndLine (more);
                continue;
            }
        }
        if (!WriteNode (child, indent + 2, more))
            return false;
    }
    StartLine (indent);
    out_ += kind == Kind::Array ? ']' : '}';
    EndLine (comma);
    return true;
}

// On one line: a scalar, or a short object or array.
void CwSJsonWriter::WriteValue (Place place)
{
    const Value value = ValueOf (place);
    if (value.kind > Kind::Array)
        return WriteScalar (value);
    out_ += value.kind == Kind::Array ? "[ " : "{ ";
    for (Place child = nodes_.First (place); child; child = nodes_[child].next)
    {
        if (value.kind == Kind::Object)
        {
            WriteMemberName (child);
            out_ += ' ';
        }
        WriteScalar (ValueOf (child));
        if (nodes_[child].next)
            out_ += ", ";
    }
    out_ += value.kind == Kind::Array ? " ]" : " }";
}

void CwSJsonWriter::WriteMemberName (Place place)
{
    WriteString (nodes_[place].Name ());
    out_ += " :";
}

void CwSJsonWriter::WriteScalar (const Value& value)
{
    const CuMsgSuppress quiet;
    if (value.kind == Kind::Null)
        out_ += "null";
    else if (value.kind == Kind::Integer && isPlainInteger (value.text))
        out_ += value.text;
    else if (const auto whole = value.kind == Kind::Integer ? ParseIntegerValue (value.text, 10) : std::nullopt)
        out_ += std::to_string (*whole);
    else if (const auto number = value.kind != Kind::Float ? std::nullopt
                                 : value.number            ? value.number
                                                           : ParseFloatValue (value.text);
             number && std::isfinite (*number))
        out_ += CuDoubleText (*number);
    else if (value.kind == Kind::Bool && (CuStrIEqual (value.text, "true") || CuStrIEqual (value.text, "false")))
        out_ += CuStrLowerCopy (value.text);
    else
        WriteString (value.text);
}

void CwSJsonWriter::WriteString (std::string_view text)
{
    out_ += '"';
    for (std::size_t i = 0; i < text.size (); ++i)
        switch (const char c = text[i])
        {
        case '\b': out_ += "\\b"; break;
        case '\t': out_ += "\\t"; break;
        case '\n': out_ += "\\n"; break;
        case '\r': out_ += "\\r"; break;
        case '"':
        case '\\': (out_ += '\\') += c; break;
        default:
            if (c >= 0x20 && c < 0x80)
                out_ += c;
            else if (const auto unit = platform::readEncodedUnit (text.substr (i)); unit && !platform::byteOf (*unit))
            {
                WriteUnit (*unit);
                i += platform::encodedLength - 1;
            }
            else if (c >= 0x80 && !escape_ && !unit)
                out_ += c;
            else // also what has a byte: it would come back as that, and name another file
                WriteUnit (platform::unicodeOf (c));
        }
    out_ += '"';
}

void CwSJsonWriter::WriteUnit (char16_t unit)
{
    constexpr std::string_view digits = "0123456789abcdef";
    out_ += "\\u";
    for (int shift = 12; shift >= 0; shift -= 4)
        out_ += digits[unit >> shift & 15];
}
