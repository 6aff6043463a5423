#include "script/value/CwSJsonWriter.h"

#include "base/CuDepthGuard.h"
#include "base/CuMsgSink.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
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
    return WriteNode (place, 0, false) ? std::optional (std::move (out_)) : std::nullopt;
}

CwSJsonWriter::Value CwSJsonWriter::ValueOf (Place place) const
{
    const CwSTreeNodes::Node& node = nodes_[place];
    if (node.isText)
        return {Kind::String, node.text.View ()};
    const std::string_view type = nodes_.GetAttribute (place, "DataType").View ();
    const CwSTreeNodes::Node& child = nodes_[node.first];
    const std::string_view text = node.first && child.isText ? child.text.View () : std::string_view ();
    const bool startsWithText = node.first && child.Name ().empty ();
    if (type.empty ())
        return {!node.first || (startsWithText && !child.next) ? Kind::String : Kind::Object, text};
    if (CuStrIEqual (type, "Object"))
        return {Kind::Object, {}};
    if (CuStrIEqual (type, "Array"))
        return {Kind::Array, {}};
    if (CuStrIEqual (type, "Null"))
        return {node.first ? Kind::Object : Kind::Null, {}};
    if (!startsWithText || child.first)
        return {Kind::Object, {}};

    if (CuStrIEqual (type, "Bool") && (CuStrIEqual (text, "true") || CuStrIEqual (text, "false")))
        return {Kind::Bool, text};
    const CuMsgSuppress quiet;
    if (CuStrIEqual (type, "Integer") && (isPlainInteger (text) || ParseIntegerValue (text, 10)))
        return {Kind::Integer, text};
    if (CuStrIEqual (type, "Float"))
        if (const std::optional<double> number = ParseFloatValue (text); number && std::isfinite (*number))
            return {Kind::Float, text};
    return {Kind::String, text};
}

bool CwSJsonWriter::IsShort (Place place, Kind kind) const
{
    if (kind > Kind::Array)
        return true;
    const int most = kind == Kind::Array ? 5 : 3;
    int count = 0;
    for (Place child = nodes_[place].first; child; child = nodes_[child].next)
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
    for (Place child = nodes_[place].first; child; child = nodes_[child].next)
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
    for (Place child = nodes_[place].first; child; child = nodes_[child].next)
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
    switch (value.kind)
    {
    case Kind::Integer:
        if (isPlainInteger (value.text))
            out_ += value.text;
        else
            out_ += std::to_string (*ParseIntegerValue (value.text, 10));
        break;
    case Kind::Float: out_ += CuDoubleText (*ParseFloatValue (value.text)); break;
    case Kind::Bool: out_ += CuStrLowerCopy (value.text); break;
    case Kind::Null: out_ += "null"; break;
    default: WriteString (value.text);
    }
}

void CwSJsonWriter::WriteString (std::string_view text)
{
    constexpr std::string_view digits = "0123456789abcdef";
    out_ += '"';
    for (const char c : text)
        switch (c)
        {
        case '\b': out_ += "\\b"; break;
        case '\t': out_ += "\\t"; break;
        case '\n': out_ += "\\n"; break;
        case '\r': out_ += "\\r"; break;
        case '"':
        case '\\': (out_ += '\\') += c; break;
        default:
            if (c >= 0x20 && (!escape_ || c < 0x80))
            {
                out_ += c;
                break;
            }
            out_ += "\\u";
            for (int shift = 12; shift >= 0; shift -= 4)
                out_ += digits[platform::unicodeOf (c) >> shift & 15];
        }
    out_ += '"';
}
