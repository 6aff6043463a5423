// JSON values in trees: reading and setting them, and finding them by a path.
#include "script/value/CwSTree.h"

#include "base/CuDepthGuard.h"
#include "base/CuFail.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "script/value/CwSJsonWriter.h"
#include "script/value/CwSRange.h"
#include "script/value/CwSStringMode.h"
#include "script/value/CwSValueScanner.h"
#include "script/value/CwSValueText.h"

#include <algorithm>
#include <array>

namespace
{
constexpr auto top = CwSTreeNodes::top;
constexpr int failed = 15955;
constexpr std::string_view typeAttribute = "DataType", elementName = "elem";

struct JsonType
{
    CwSType type;
    std::string_view name;
};
constexpr std::array jsonTypes {JsonType {CwSType::String, "String"}, JsonType {CwSType::Integer, "Integer"},
                                JsonType {CwSType::Float, "Float"},   JsonType {CwSType::Bool, "Bool"},
                                JsonType {CwSType::List, "Array"},    JsonType {CwSType::Struct, "Object"},
                                JsonType {CwSType::Void, "Null"}};

// None for a name that stands for no type.
const JsonType* findType (std::string_view name) noexcept
{
    const auto found = std::ranges::find_if (jsonTypes, [&] (const JsonType& type)
                                             { return CuStrIEqual (type.name, name.empty () ? "String" : name); });
    return found == jsonTypes.end () ? nullptr : &*found;
}

bool failType (std::string_view name)
{
    return CuFail (failed,
                   {"Der JSON-Datentyp \"[*]\" kann mit dieser Funktion nicht verarbeitet werden.",
                    "The JSON data type \"[*]\" cannot be processed with this function."},
                   name);
}

bool failMissing ()
{
    return CuFail (failed, {"Der benötigte Knoten existiert nicht.", "The required node does not exist."});
}

// An ANY is what it holds.
CwSValue contentOf (CwSValue value)
{
    value.UnwrapAll ();
    return value;
}

bool isList (const CwSValue& value) noexcept
{
    return value.Is (CwSType::List) || value.Is (CwSType::ValueList);
}

// The steps of a path: names and positions.
std::optional<std::vector<CwSValue>> stepsOf (const CwSValue& path)
{
    std::vector<CwSValue> steps;
    CwSValue value = contentOf (path);
    if (isList (value))
        for (const CwSValue& step : value.Get<CwSList> ().Values ())
            steps.push_back (contentOf (step));
    else if (value.IsGiven ())
    {
        if (!value.Is (CwSType::Integer) && !CwSValue::ConvertToType (0, value, CwSType::String))
            return std::nullopt;
        steps.push_back (value);
    }
    return steps;
}
}

// --- whole documents ---

bool CwSTree::JsonParse (std::string_view text, unsigned mode)
{
    constexpr int fromUtf8 = 6;
    std::optional<std::string> converted;
    if (mode & JsonUtf8)
    {
        converted = ConvertStringByMode (text, fromUtf8);
        if (!converted)
            return false;
        text = *converted;
    }
    CwSTree parsed;
    if (!CwSValueScanner (parsed.nodes_).ParseDocument (text))
        return false;
    if (!IsPlain ())
        return CopyFrom (parsed);
    nodes_ = std::move (parsed.nodes_);
    return true;
}

std::optional<std::string> CwSTree::JsonFormat (unsigned mode) const
{
    constexpr int toUtf8 = 5;
    const Place root = nodes_[top].first;
    if (root == top)
        return std::string ();
    const std::optional<std::string> text = CwSJsonWriter (nodes_, !(mode & (JsonPlainText | JsonUtf8))).Write (root);
    return text && mode & JsonUtf8 ? ConvertStringByMode (*text, toUtf8) : text;
}

// --- single values ---

std::optional<CwSType> CwSTree::JsonGetType (Handle node) const
{
    const std::optional<std::string> name = GetAttr (node, typeAttribute);
    if (!name)
        return std::nullopt;
    if (const JsonType* const type = findType (*name))
        return type->type;
    CuFail (failed, {"Unbekannter JSON-Datentyp \"[*]\".", "Unknown JSON data type \"[*]\"."}, *name);
    JsonPathError (node);
    return std::nullopt;
}

// Sets the value from the node's own text and type.
bool CwSTree::ReadJsonValue (Handle node, CwSValue& value, bool& addContext) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return false;
    const CwSTreeNodes::Node& own = nodes_.Peek (*place);
    const std::string_view typeName = nodes_.GetAttribute (*place, typeAttribute).View ();
    if (own.kind == CwSTreeNodes::Node::NumberHolder && CuStrIEqual (typeName, "Float"))
    {
        value.SetFloat (own.Held<double> ());
        return true;
    }
    if (own.kind == CwSTreeNodes::Node::TextHolder && typeName.empty ())
    {
        value.SetString (own.Held<CwSTreeNodes::Text> ().View ());
        return true;
    }
    if (own.kind == CwSTreeNodes::Node::TextHolder && CuStrIEqual (typeName, "Integer"))
    {
        const auto number = ParseIntegerValue (own.Held<CwSTreeNodes::Text> ().View (), 10);
        value.SetInteger (number.value_or (0));
        return number.has_value ();
    }
    const std::optional<std::string> name = std::string (typeName);
    const JsonType* const type = findType (*name);
    if (type && type->type == CwSType::List)
    {
        CwSList& list = value.Create<CwSList> ();
        for (const Place child : ChildrenOf (*place))
        {
            CwSValue element;
            if (!ReadJsonNode (nodes_.HandleOf (child), element, addContext))
                return false;
            if (!element.IsAny ())
                element.Wrap ();
            list.Add (std::move (element));
        }
        return true;
    }
    if (!type || type->type == CwSType::Struct)
        return failType (*name);

    std::optional<std::string> text;
    if (!GetSingleText (node, text))
        return false;
    if (type->type == CwSType::Void || (name->empty () && !text))
    {
        value.SetAny (CwSValue ());
        return true;
    }
    const std::string content = text.value_or ("");
    if (type->type == CwSType::Bool)
    {
        if (!CuStrIEqual (content, "true") && !CuStrIEqual (content, "false"))
            return CuFail (failed, {"Ungültiger Bool-Wert \"[*]\"", "Invalid boolean value \"[*]\""}, content);
        value.SetBool (CuStrIEqual (content, "true"));
        return true;
    }
    value.SetString (content);
    if (type->type == CwSType::Integer)
    {
        const std::optional<std::int64_t> number = ParseIntegerValue (content, 10);
        value.SetInteger (number.value_or (0));
        return number.has_value ();
    }
    return type->type == CwSType::String || CwSValue::ConvertToType (ConvParseText, value, type->type);
}

// Only the innermost node that fails is named.
bool CwSTree::ReadJsonNode (Handle node, CwSValue& value, bool& addContext) const
{
    const CuDepthGuard depth;
    if (depth ? ReadJsonValue (node, value, addContext) : CwSFailDepth (failed))
        return true;
    if (std::exchange (addContext, false))
        JsonPathError (node);
    return false;
}

bool CwSTree::JsonNodeToValue (Handle node, CwSValue& value, bool addContext) const
{
    return ReadJsonNode (node, value, addContext);
}

// The elements of the list in place of those of an array.
bool CwSTree::SetJsonArray (Handle node, const CwSList& list)
{
    const Place place = *nodes_.Find (node);
    constexpr std::size_t longest = 30;
    for (const Place child : ChildrenOf (place))
    {
        const std::string_view text = nodes_[child].text.View ();
        if (nodes_[child].Name () == elementName)
            continue;
        if (!nodes_[child].Name ().empty ())
            return CuFail (failed,
                           {"Der Knoten \"[*]\" kann nicht durch einen Listenwert überschrieben werden.",
                            "The node \"[*]\" cannot be overwritten with a list value."},
                           text);
        return CuFail (failed,
                       {"Der Textknoten \"[*]\" kann nicht durch einen Listenwert überschrieben werden.",
                        "The text node \"[*]\" cannot be overwritten with a list value."},
                       std::string (text.substr (0, longest)) + (text.size () > longest ? "..." : ""));
    }
    if (!DeleteChildren (place))
        return false;
    for (const CwSValue& value : list.Values ())
    {
        const std::optional<Handle> element = InsertNode (elementName, std::nullopt, node);
        if (!element || !JsonSetValue (*element, value))
            return false;
    }
    return true;
}

bool CwSTree::JsonSetValue (Handle node, const CwSValue& any)
{
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (failed);
    const std::optional<Place> place = GetNode (node);
    if (!place || *place == top)
        return place.has_value ();

    CwSValue value = contentOf (any);
    std::string_view type = "String";
    if (!value.IsGiven ())
    {
        type = "Null";
        if (!DeleteChildren (*place))
            return false;
    }
    else if (isList (value))
    {
        type = "Array";
        if (!SetJsonArray (node, value.Get<CwSList> ()))
            return false;
    }
    else
    {
        if (value.Is (CwSType::Integer))
            type = "Integer";
        else if (value.Is (CwSType::Float))
            type = "Float";
        else if (value.Is (CwSType::Bool))
        {
            type = "Bool";
            value.SetString (value.GetBool () ? "true" : "false");
        }
        if (!CwSValue::ConvertToType (0, value, CwSType::String) || !SetSingleText (node, value.GetString ()))
            return false;
    }

    if (type == "String" ? !RemoveAttr (node, typeAttribute) : !SetAttr (node, typeAttribute, type))
        return false;
    const Place parent = nodes_[*place].parent;
    const std::string_view parentType = nodes_.GetAttribute (parent, typeAttribute).View ();
    return parent == top || CuStrIEqual (parentType, "Object") || CuStrIEqual (parentType, "Array") ||
           SetAttr (nodes_.HandleOf (parent), typeAttribute, "Object");
}

// --- paths ---

// The child that a step leads to, made when it is missing and `create` is set; 0 when there is none.
std::optional<CwSTree::Handle> CwSTree::JsonFindPosition (Handle node, std::int32_t position, bool create)
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    const std::uint32_t count = nodes_.CountChildren (*place), wanted = std::max (position, 1);
    if (wanted <= count)
        return nodes_.HandleOf (nodes_.ChildAt (*place, wanted));
    if (!create)
        return 0;
    constexpr std::uint32_t most = 10'000'000; // new ones at once: a wrong number must not fill the memory
    if (wanted - count > most && !CwSFailRange (position))
        return std::nullopt;
    if (!SetAttr (node, typeAttribute, "Array"))
        return std::nullopt;
    std::optional<Handle> last;
    for (std::uint32_t i = count; i < wanted; ++i)
    {
        last = InsertNode (elementName, std::nullopt, node);
        if (!last || !SetAttr (*last, typeAttribute, "Null"))
            return std::nullopt;
    }
    return last;
}

std::optional<CwSTree::Handle> CwSTree::JsonFindMember (Handle node, std::string_view name, unsigned flags)
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    const bool caseSensitive = !(flags & JsonCaseInsensitive);
    const CwSTreeNodes::Named found = nodes_.FindNamed (*place, name, caseSensitive);
    if (found.hasNamesake) // which Find reports
    {
        Find (node, {.element = name, .flags = caseSensitive ? FindCaseSensitive : 0u, .most = 1});
        return std::nullopt;
    }
    if (found.first)
        return nodes_.HandleOf (found.first);
    if (!(flags & JsonCreateMissing))
        return 0;
    const std::optional<Handle> member = InsertNode (name, std::nullopt, node);
    return member && SetAttr (node, typeAttribute, "Object") ? member : std::nullopt;
}

// Nothing after a message, 0 for a node that is missing.
std::optional<CwSTree::Handle> CwSTree::JsonFollow (std::span<const CwSValue> steps, unsigned flags, Handle node)
{
    if (!GetNode (node))
        return std::nullopt;
    for (std::size_t i = 0; i < steps.size () && node != 0; ++i)
    {
        CwSValue step = steps[i];
        std::optional<Handle> next;
        if (step.Is (CwSType::Integer))
        {
            if (const std::optional<std::int64_t> position = CheckInt32Range (step.GetInteger ()))
                next = JsonFindPosition (node, static_cast<std::int32_t> (*position), flags & JsonCreateMissing);
        }
        else if (CwSValue::ConvertToType (0, step, CwSType::String))
            next = JsonFindMember (node, step.GetString (), flags);
        else
            CuFail (failed,
                    {"Das [*]. Element des Suchpfades ist ungültig:", "The search path's [*]. element is invalid:"},
                    i + 1);
        if (!next)
            return std::nullopt;
        node = *next;
    }
    return node;
}

std::optional<CwSTree::Handle> CwSTree::JsonFindNode (const CwSValue& path, unsigned flags, Handle start,
                                                      std::int64_t requiredType)
{
    const auto required = std::ranges::find_if (jsonTypes, [&] (const JsonType& type)
                                                { return std::int64_t (type.type) == requiredType; });
    if (requiredType != 0 && required == jsonTypes.end ())
    {
        CuFail (failed,
                {"Der Datentyp \"[*]\" kann nicht als Typ von JSON-Knoten verlangt werden.",
                 "The data type \"[*]\" cannot be required as type for JSON nodes."},
                GetTypeCodeName (IsTypeCodeOrVoid (requiredType) ? CwSType (requiredType) : CwSType::Hidden));
        return std::nullopt;
    }
    // The commonest path is one name, and the member is there.
    if (requiredType == 0 && start != 0 && path.GetEffectiveType () == CwSType::String)
        if (const std::optional<Place> place = nodes_.Find (start))
            if (const auto found = nodes_.FindNamed (*place, path.GetString (), !(flags & JsonCaseInsensitive));
                found.first && !found.hasNamesake)
                return nodes_.HandleOf (found.first);

    const std::optional<std::vector<CwSValue>> steps = stepsOf (path);
    if (!steps)
        return std::nullopt;

    if (start == 0)
        start = GetRoot ();
    if (start == 0 && flags & JsonCreateMissing)
    {
        const std::optional<Handle> root = InsertNode ("root", std::nullopt);
        if (!root || !SetAttr (*root, typeAttribute, "Object"))
            return std::nullopt;
        start = *root;
    }
    const bool isEmpty = start == 0;
    const std::optional<Handle> found = JsonFollow (*steps, flags, start);
    if (found == 0 && flags & JsonOptional)
        return 0;
    if (found == 0)
    {
        failMissing ();
        if (isEmpty)
            CuFail (0, {"Der Baum ist leer.", "The tree is empty."});
    }
    else if (found && (requiredType == 0 || HasJsonType (*found, required->name, flags & JsonOptional)))
        return found;
    JsonPathError (start, *steps);
    return std::nullopt;
}

bool CwSTree::HasJsonType (Handle node, std::string_view required, bool orNull) const
{
    const std::optional<std::string> type = GetAttr (node, typeAttribute);
    if (!type)
        return false;
    const std::string_view found = type->empty () ? "String" : std::string_view (*type);
    return CuStrIEqual (found, required) || (orNull && CuStrIEqual (found, "Null")) ||
           CuFail (failed,
                   {"Erwarte einen Knoten vom Typ \"[*]\", gefunden wurde aber der Typ \"[*]\".",
                    "Expecting a node of type \"[*]\", but found the type \"[*]\"."},
                   required, found);
}

bool CwSTree::JsonPathError (Handle node, std::span<const CwSValue> steps) const
{
    std::vector<std::string> parts;
    for (Place place = nodes_.Find (node).value_or (top); place != top; place = nodes_[place].parent)
    {
        const std::string_view name = nodes_[place].Name ();
        parts.push_back (name == elementName ? CuFormat ("[[*]]", nodes_.PositionOf (place)) : std::string (name));
    }
    std::ranges::reverse (parts);
    for (CwSValue step : steps)
        if (step.Is (CwSType::Integer))
            parts.push_back (CuFormat ("[[*]]", step.GetInteger ()));
        else
            parts.push_back (CwSQuietText (0, step).value_or ("?"));

    std::string path;
    for (const std::string& part : std::span (parts).subspan (parts.size () >= 2 && parts[0] == "root"))
        (path += path.empty () ? "" : ".") += part;
    return CuFail (0, {"Fehler beim Zugriff auf den JSON-Knoten \"[*]\":", "Could not access the JSON node \"[*]\":"},
                   path);
}
