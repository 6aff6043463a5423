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
#include <charconv>
#include <cmath>

namespace
{
// As JSON and this program both write a whole number, however long.
bool isPlainInteger (std::string_view text) noexcept
{
    const std::string_view digits = text.substr (text.starts_with ('-'));
    return !digits.empty () && std::ranges::all_of (digits, CuIsDigit) && (digits[0] != '0' || text == "0");
}

// With as few digits as say it all: who reads decimals exactly would take 0.10000000000000001 for more than 0.1.
std::string numberText (double number)
{
    const double magnitude = std::abs (number);
    if (magnitude < 1e-20 || magnitude > 1e20)
        return CuDoubleText (number);
    std::array<char, 48> text;
    return {text.data (), std::to_chars (text.begin (), text.end (), number, std::chars_format::fixed).ptr};
}
}

std::optional<CwSValue> CwSJsonWriter::Write (Place place)
{
    constexpr std::size_t usualLength = 16; // that a node adds
    text_ = CwSValue (CwSText::New ({}, usualLength * nodes_.Count ()));
    const Value value = ValueOf (place);
    if (!WriteNode (place, value, IsShort (place, value.kind), 0, false))
        return std::nullopt;
    Flush ();
    return std::move (text_);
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

bool CwSJsonWriter::WriteNode (Place place, const Value& value, bool isShort, std::size_t indent, bool comma)
{
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (15934);
    StartLine (indent);
    if (isShort)
    {
        WriteValue (place, value);
        EndLine (comma);
        return true;
    }
    Put (value.kind == Kind::Array ? "[\n" : "{\n");
    for (Place child = nodes_.First (place); child; child = nodes_[child].next)
    {
        const bool more = nodes_[child].next;
        const Value childValue = ValueOf (child);
        const bool isChildShort = IsShort (child, childValue.kind);
        if (value.kind == Kind::Object)
        {
            StartLine (indent + 2);
            WriteMemberName (child);
            if (!isChildShort)
                EndLine (false);
            else
            {
                Put (' ');
                WriteValue (child, childValue);
                EndLine (more);
                continue;
            }
        }
        if (!WriteNode (child, childValue, isChildShort, indent + 2, more))
            return false;
    }
    StartLine (indent);
    Put (value.kind == Kind::Array ? ']' : '}');
    EndLine (comma);
    return true;
}

// On one line: a scalar, or a short object or array.
void CwSJsonWriter::WriteValue (Place place, const Value& value)
{
    if (value.kind > Kind::Array)
        return WriteScalar (value);
    Put (value.kind == Kind::Array ? "[ " : "{ ");
    for (Place child = nodes_.First (place); child; child = nodes_[child].next)
    {
        if (value.kind == Kind::Object)
        {
            WriteMemberName (child);
            Put (' ');
        }
        WriteScalar (ValueOf (child));
        if (nodes_[child].next)
            Put (", ");
    }
    Put (value.kind == Kind::Array ? " ]" : " }");
}

void CwSJsonWriter::WriteMemberName (Place place)
{
    WriteString (nodes_[place].Name ());
    Put (" :");
}

void CwSJsonWriter::WriteScalar (const Value& value)
{
    if (value.kind == Kind::String)
        return WriteString (value.text);
    if (value.kind == Kind::Null)
        return Put ("null");
    if ((value.kind == Kind::Integer || value.kind == Kind::Float) && isPlainInteger (value.text))
        return Put (value.text);

    const CuMsgSuppress quiet;
    if (const auto whole = value.kind == Kind::Integer ? ParseIntegerValue (value.text, 10) : std::nullopt)
        Put (std::to_string (*whole));
    else if (const auto number = value.kind != Kind::Float ? std::nullopt
                                 : value.number            ? value.number
                                                           : ParseFloatValue (value.text);
             number && std::isfinite (*number))
        Put (numberText (*number));
    else if (value.kind == Kind::Bool && (CuStrIEqual (value.text, "true") || CuStrIEqual (value.text, "false")))
        Put (CuStrLowerCopy (value.text));
    else
        WriteString (value.text);
}

void CwSJsonWriter::WriteString (std::string_view text)
{
    const auto isPlain = [] (char c) { return c >= 0x20 && c < 0x80 && c != '"' && c != '\\'; };

    Put ('"');
    for (std::size_t i = 0; i < text.size (); ++i)
    {
        const std::size_t from = i;
        while (i < text.size () && isPlain (text[i]))
            ++i;
        Put (text.substr (from, i - from));
        if (i == text.size ())
            break;
        switch (const char c = text[i])
        {
        case '\b': Put ("\\b"); break;
        case '\t': Put ("\\t"); break;
        case '\n': Put ("\\n"); break;
        case '\r': Put ("\\r"); break;
        case '"': Put ("\\\""); break;
        case '\\': Put ("\\\\"); break;
        default:
            if (const auto unit = platform::readEncodedUnit (text.substr (i)); unit && !platform::byteOf (*unit))
            {
                WriteUnit (*unit);
                i += platform::encodedLength - 1;
            }
            else if (c >= 0x80 && !escape_ && !unit)
                Put (c);
            else // also what has a byte: it would come back as that, and name another file
                WriteUnit (platform::unicodeOf (c));
        }
    }
    Put ('"');
}

void CwSJsonWriter::WriteUnit (char16_t unit)
{
    constexpr std::string_view digits = "0123456789abcdef";
    Put ("\\u");
    for (int shift = 12; shift >= 0; shift -= 4)
        Put (digits[unit >> shift & 15]);
}
