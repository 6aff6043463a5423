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
#include <cmath>

namespace
{
// The place above the first node, and also the answer for no node at all: First gives it for an
// empty tree, so a result has to be compared with it before use.
constexpr auto top = CwSTreeNodes::top;
constexpr int failed = 15955;
// The type stands as text in an ordinary attribute of the node. Children named elem are the
// elements of an array, and messages show them by position instead of by name.
constexpr std::string_view typeAttribute = "DataType", elementName = "elem";

struct TypeName
{
    CwSType type;
    std::string_view name;
};
constexpr std::array jsonTypes {TypeName {CwSType::String, "String"}, TypeName {CwSType::Integer, "Integer"},
                                TypeName {CwSType::Float, "Float"},   TypeName {CwSType::Bool, "Bool"},
                                TypeName {CwSType::List, "Array"},    TypeName {CwSType::Struct, "Object"},
                                TypeName {CwSType::Void, "Null"}};

// Null for a name that stands for no type.
const TypeName* findType (std::string_view name) noexcept
{
    // An empty name counts as String. This is why SetJsonValue can store a string without writing
    // any type at all.
    const auto found = std::ranges::find_if (jsonTypes, [&] (const TypeName& type)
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
    // The value came in as a copy, so unwrapping leaves the caller's ANY as it was.
    value.UnwrapAll ();
    return value;
}

// The value, or the innermost one of an ANY.
bool isList (const CwSValue& value) noexcept
{
    return value.GetEffectiveType () == CwSType::List || value.GetEffectiveType () == CwSType::ValueList;
}
}

// --- whole documents ---

bool CwSTree::JsonParse (std::string_view text, unsigned mode)
{
    constexpr int fromUtf8 = 6;
    // It lives outside the branch because text becomes a view into it, which the scanner still
    // reads further down.
    std::optional<std::string> converted;
    if (mode & JsonUtf8)
    {
        converted = ConvertStringByMode (text, fromUtf8);
        if (!converted)
            return false;
        text = *converted;
    }
    // The text is read into a tree of its own, so a syntax error leaves the present content
    // untouched.
    CwSTree parsed;
    if (!CwSValueScanner (parsed.nodes_).ParseDocument (text))
        return false;
    // Only a plain tree may have its nodes swapped out as a whole; another one takes the content
    // over through CopyFrom.
    if (!IsPlain ())
        return CopyFrom (parsed);
    nodes_ = std::move (parsed.nodes_);
    return true;
}

std::optional<CwSValue> CwSTree::JsonFormat (unsigned mode) const
{
    constexpr int toUtf8 = 5;
    // An empty tree gives an empty string and not "null", and the writer is never asked.
    const Place root = nodes_.First (top);
    if (root == top)
        return CwSValue::String ({});
    // JsonUtf8 switches the writer's flag off just as JsonPlainText does. The writer's result is
    // then converted as a whole below.
    std::optional<CwSValue> text = CwSJsonWriter (nodes_, !(mode & (JsonPlainText | JsonUtf8))).Write (root);
    if (!text || !(mode & JsonUtf8))
        return text;
    const std::optional<std::string> converted = ConvertStringByMode (text->GetString (), toUtf8);
    return converted ? std::optional (CwSValue::String (*converted)) : std::nullopt;
}

// --- single values ---

std::optional<CwSType> CwSTree::JsonGetType (Handle node) const
{
    const std::optional<std::string> name = GetAttr (node, typeAttribute);
    if (!name)
        return std::nullopt;
    if (const TypeName* const type = findType (*name))
        return type->type;
    CuFail (failed, {"Unbekannter JSON-Datentyp \"[*]\".", "Unknown JSON data type \"[*]\"."}, *name);
    JsonPathError (node);
    return std::nullopt;
}

// Sets the value from the node's own text and type.
bool CwSTree::ReadJsonValue (Place place, CwSValue& value, bool& addContext) const
{
    using Node = CwSTreeNodes::Node;
    const Node& node = nodes_[place];
    const JsonType declared = nodes_.GetJsonType (place);
    // A float that the node holds as a number is taken as it is, without the detour through text.
    // The two cases below likewise read a held text in place.
    if (node.kind == Node::NumberHolder && declared == JsonType::Float)
    {
        value.SetFloat (node.heldNumber);
        return true;
    }
    if (node.kind == Node::TextHolder && declared == JsonType::None)
    {
        value.SetString (node.heldText.View ());
        return true;
    }
    if (node.kind == Node::TextHolder && declared == JsonType::Integer)
    {
        // On text that is no integer the value still becomes 0, so a caller has to go by the
        // result and not by the value.
        const auto number = ParseIntegerValue (node.heldText.View (), 10);
        value.SetInteger (number.value_or (0));
        return number.has_value ();
    }
    const std::string_view name = nodes_.GetAttribute (place, typeAttribute).View ();
    const TypeName* const type = findType (name);
    if (type && type->type == CwSType::List)
    {
        // The list belongs to value from the start. If an element fails, value keeps the elements
        // read before it, and the caller has to discard them.
        CwSList& list = value.Create<CwSList> ();
        for (const Place child : ChildrenOf (place))
        {
            CwSValue element;
            if (!ReadJsonNode (child, element, addContext))
                return false;
            // Each element ends up as an ANY. A null already is one, with nothing in it, and is
            // not wrapped twice: [1, null] gives an ANY with 1 and an empty ANY.
            if (!element.IsAny ())
                element.Wrap ();
            list.Add (std::move (element));
        }
        return true;
    }
    // Objects have no counterpart among the values, so one object inside an array makes the whole
    // array fail.
    if (!type || type->type == CwSType::Struct)
        return failType (name);

    std::optional<std::string> text;
    if (!GetSingleText (nodes_.HandleOf (place), text))
        return false;
    // Without a type and without text the node is read as null. A node that is declared as String
    // and has no text gives an empty string instead.
    if (type->type == CwSType::Void || (name.empty () && !text))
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
    // The conversion works on the value itself, so the text has to be in it first. For a string
    // that is already the result, and only a float gets as far as ConvertToType.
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
bool CwSTree::ReadJsonNode (Place place, CwSValue& value, bool& addContext) const
{
    // Arrays within arrays come back here through ReadJsonValue, so the guard counts one level for
    // each of them and stops the recursion before the stack runs out.
    const CuDepthGuard depth;
    if (depth ? ReadJsonValue (place, value, addContext) : CwSFailDepth (failed))
        return true;
    // All levels share the flag by reference. The first one to fail clears it, and the arrays
    // around it find it false on the way out and add no path of their own.
    if (std::exchange (addContext, false))
        JsonPathError (nodes_.HandleOf (place));
    return false;
}

bool CwSTree::JsonNodeToValue (Handle node, CwSValue& value, bool addContext) const
{
    if (const std::optional<Place> place = GetNode (node))
        return ReadJsonNode (*place, value, addContext);
    // A handle that leads to no node does not get as far as ReadJsonNode, so the context has to be
    // added here.
    if (addContext)
        JsonPathError (node);
    return false;
}

// The elements of the list in place of those of an array.
bool CwSTree::SetJsonArray (Place place, const CwSList& list)
{
    constexpr std::size_t longest = 30;
    // All children are looked at before one is deleted, so a refusal leaves the element as it was.
    // Only children named elem may be replaced.
    for (const Place child : ChildrenOf (place))
    {
        const std::string_view text = nodes_[child].text.View ();
        if (nodes_[child].Name () == elementName)
            continue;
        // Text nodes have an empty name, which decides between the two messages.
        if (!nodes_[child].Name ().empty ())
            return CuFail (failed,
                           {"Der Knoten \"[*]\" kann nicht durch einen Listenwert überschrieben werden.",
                            "The node \"[*]\" cannot be overwritten with a list value."},
                           text);
        // The message quotes at most 30 bytes: a text of 31 loses the last one and gets three
        // dots.
        return CuFail (failed,
                       {"Der Textknoten \"[*]\" kann nicht durch einen Listenwert überschrieben werden.",
                        "The text node \"[*]\" cannot be overwritten with a list value."},
                       std::string (text.substr (0, longest)) + (text.size () > longest ? "..." : ""));
    }
    if (!DeleteChildren (place))
        return false;
    for (const CwSValue& value : list.Values ())
    {
        // SetJsonValue calls back into this method for a list within the list, and its depth guard
        // covers both.
        const std::optional<Place> element = AppendElement (place, elementName);
        if (!element || !SetJsonValue (*element, value))
            return false;
    }
    return true;
}

// Where nobody watches, there is no need for handles.
std::optional<CwSTree::Place> CwSTree::AppendElement (Place parent, std::string_view name)
{
    // A text node as parent takes the longer way through InsertNode even in a plain tree. There
    // the new handle has to be turned back into a place.
    if (IsPlain () && !nodes_[parent].IsText ())
        return nodes_.Append (parent, false, nodes_.StoreName (name));
    const std::optional<Handle> element = InsertNode (name, std::nullopt, nodes_.HandleOf (parent));
    return element ? nodes_.Find (*element) : std::nullopt;
}

bool CwSTree::SetJsonType (Place place, JsonType type)
{
    // The quick way exchanges one shared attribute list for another and refuses a node with
    // further attributes. Such a node gets its attribute set or removed by name, like any other
    // attribute.
    if (place == top || (IsPlain () && nodes_.SetJsonType (place, type)))
        return true;
    const Handle node = nodes_.HandleOf (place);
    return type == JsonType::None
               ? RemoveAttr (node, typeAttribute).has_value ()
               : SetAttr (node, typeAttribute, CwSTreeNodes::jsonTypeNames[static_cast<std::size_t> (type)]);
}

bool CwSTree::JsonSetValue (Handle node, const CwSValue& value)
{
    const std::optional<Place> place = GetNode (node);
    // For the top level this succeeds and sets nothing, since it can hold no value.
    return place && (*place == top || SetJsonValue (*place, value));
}

bool CwSTree::SetJsonValue (Place place, const CwSValue& value)
{
    // Lists within lists come back here through SetJsonArray, one level of the guard for each.
    const CuDepthGuard depth;
    if (!depth)
        return CwSFailDepth (failed);

    const auto setText = [&] (std::string_view text) { return SetSingleText (nodes_.HandleOf (place), text); };
    JsonType type = JsonType::None;
    bool ok = false;
    switch (value.GetEffectiveType ())
    {
    case CwSType::Void:
        type = JsonType::Null;
        ok = DeleteChildren (place);
        break;
    case CwSType::List:
    case CwSType::ValueList:
        type = JsonType::Array;
        ok = SetJsonArray (place, value.Get<CwSList> ());
        break;
    // The type stays None, so a string leaves its node without a type attribute.
    case CwSType::String: ok = setText (value.GetString ()); break;
    case CwSType::Integer:
        type = JsonType::Integer;
        ok = setText (std::to_string (value.GetInteger ()));
        break;
    case CwSType::Bool:
        type = JsonType::Bool;
        ok = setText (value.GetBool () ? "true" : "false");
        break;
    case CwSType::Float:
        type = JsonType::Float;
        // A finite number is kept as a double, so nothing is lost in a text form. SetOnlyNumber
        // refuses an element that has children, and then the text replaces them, as it does for
        // infinity and NaN.
        ok = (IsPlain () && std::isfinite (value.GetFloat ()) && nodes_.SetOnlyNumber (place, value.GetFloat ())) ||
             setText (CuDoubleText (value.GetFloat ()));
        break;
    default:
        // Whatever else there is gets stored as its text and is a string when it is read again.
        // The conversion changes a copy, not the caller's value.
        CwSValue text = contentOf (value);
        ok = CwSValue::ConvertToType (0, text, CwSType::String) && setText (text.GetString ());
    }
    // The type has to come after the content. While a list is filled, its first element finds a
    // parent that is perhaps no array yet and marks it as Object through the lines below; only
    // this call then makes it an Array.
    if (!ok || !SetJsonType (place, type))
        return false;
    // A node that gets a valued child must be a container. One that was a string or null until now
    // becomes an Object, an array stays an array, and the top level counts as an Object because it
    // has no type to set.
    const Place parent = nodes_[place].parent;
    const JsonType above = parent == top ? JsonType::Object : nodes_.GetJsonType (parent);
    return above == JsonType::Object || above == JsonType::Array || SetJsonType (parent, JsonType::Object);
}

// --- paths ---

// The child that a step leads to, made when it is missing and `create` is set; the top level when there is none.
std::optional<CwSTree::Place> CwSTree::JsonFindPosition (Place parent, std::int32_t position, bool create)
{
    // Positions start at 1, and 0 or a negative number means the first child. This also keeps the
    // conversion to unsigned from wrapping.
    const std::uint32_t count = nodes_.CountChildren (parent), wanted = std::max (position, 1);
    if (wanted <= count)
        return nodes_.ChildAt (parent, wanted);
    if (!create)
        return top;
    constexpr std::uint32_t most = 10'000'000; // new ones at once: a wrong number must not fill the memory
    // With 3 children, position 10000003 is still filled up and 10000004 is refused. The
    // difference cannot wrap, since wanted is greater than count here.
    if (wanted - count > most && !CwSFailRange (position))
        return std::nullopt;
    if (!SetJsonType (parent, JsonType::Array))
        return std::nullopt;
    std::optional<Place> last;
    // The gap is filled with nulls: with 2 children and position 5 three elements are added, and
    // the last of them is the answer.
    for (std::uint32_t i = count; i < wanted; ++i)
    {
        last = AppendElement (parent, elementName);
        if (!last || !SetJsonType (*last, JsonType::Null))
            return std::nullopt;
    }
    return last;
}

std::optional<CwSTree::Place> CwSTree::JsonFindMember (Place parent, std::string_view name, unsigned flags)
{
    const bool caseSensitive = !(flags & JsonCaseInsensitive);
    const CwSTreeNodes::Named found = nodes_.FindNamed (parent, name, caseSensitive);
    if (found.hasNamesake) // which Find reports
    {
        Find (nodes_.HandleOf (parent),
              {.element = name, .flags = caseSensitive ? FindCaseSensitive : 0u, .most = 1});
        return std::nullopt;
    }
    // A missing member comes back as top and not as nullopt, so JsonFollow can tell it from an
    // error that has been reported.
    if (found.first || !(flags & JsonCreateMissing))
        return found.first;
    const std::optional<Place> member = AppendElement (parent, name);
    // The parent becomes an Object only now that it has a member. For the path { "a", 3, "b" } the
    // node a first becomes an array of three nulls, and then the third of them becomes an Object
    // with the member b.
    return member && SetJsonType (parent, JsonType::Object) ? member : std::nullopt;
}

// Nothing after a message, the top level for a node that is missing.
std::optional<CwSTree::Place> CwSTree::JsonFollow (std::span<const CwSValue> steps, unsigned flags, Place place)
{
    // The first step that leads to nothing ends the walk, and the steps behind it are not looked
    // at, not even for their type.
    for (std::size_t i = 0; i < steps.size () && place != top; ++i)
    {
        const CwSValue& step = steps[i];
        std::optional<Place> next;
        if (step.GetEffectiveType () == CwSType::String)
            next = JsonFindMember (place, step.GetString (), flags);
        else if (step.GetEffectiveType () == CwSType::Integer)
        {
            // A number beyond 32 bits leaves next empty, which ends the search below like any
            // other error.
            if (const std::optional<std::int64_t> position = CheckInt32Range (step.GetInteger ()))
                next = JsonFindPosition (place, static_cast<std::int32_t> (*position), flags & JsonCreateMissing);
        }
        else if (CwSValue name = contentOf (step); CwSValue::ConvertToType (0, name, CwSType::String))
            next = JsonFindMember (place, name.GetString (), flags);
        else
            CuFail (failed,
                    {"Das [*]. Element des Suchpfades ist ungültig:", "The search path's [*]. element is invalid:"},
                    i + 1);
        if (!next)
            return std::nullopt;
        place = *next;
    }
    return place;
}

std::optional<CwSTree::Handle> CwSTree::JsonFindNode (const CwSValue& path, unsigned flags, Handle start,
                                                      std::int64_t requiredType)
{
    // The codes are compared with 64 bits, so a number that is too large for a type code matches
    // none of them instead of being cut down to one.
    const auto required = requiredType == 0
                              ? jsonTypes.end ()
                              : std::ranges::find_if (jsonTypes, [&] (const TypeName& type)
                                                      { return std::int64_t (type.type) == requiredType; });
    if (requiredType != 0 && required == jsonTypes.end ())
    {
        CuFail (failed,
                {"Der Datentyp \"[*]\" kann nicht als Typ von JSON-Knoten verlangt werden.",
                 "The data type \"[*]\" cannot be required as type for JSON nodes."},
                GetTypeCodeName (IsTypeCodeOrVoid (requiredType) ? CwSType (requiredType) : CwSType::Hidden));
        return std::nullopt;
    }
    // It has to live as long as steps, which may become a view of it.
    CwSValue name;
    // The condition serves as the length: a Void path has no steps and means the start node
    // itself, anything else is one step for now.
    std::span<const CwSValue> steps (&path, path.GetEffectiveType () != CwSType::Void);
    if (isList (path))
        steps = path.Get<CwSList> ().Values ();
    else if (!steps.empty () && path.GetEffectiveType () != CwSType::Integer &&
             path.GetEffectiveType () != CwSType::String)
    {
        name = contentOf (path);
        if (!CwSValue::ConvertToType (0, name, CwSType::String))
            return std::nullopt;
        steps = {&name, 1};
    }

    // Without a start the search begins at the first node below the top level, which is top itself
    // when the tree is empty.
    std::optional<Place> from = start == 0 ? nodes_.First (top) : GetNode (start);
    if (from == top && flags & JsonCreateMissing)
    {
        // The name matters, because JsonPathError leaves a leading "root" out of the paths it
        // shows.
        from = AppendElement (top, "root");
        if (!from || !SetJsonType (*from, JsonType::Object))
            return std::nullopt;
    }
    const std::optional<Place> found = from ? JsonFollow (steps, flags, *from) : std::nullopt;
    // An optional node that is missing gives 0 without a message. An error on the way is nullopt,
    // does not compare equal to top and is still reported below.
    if (found == top && flags & JsonOptional)
        return 0;
    if (found == top)
    {
        failMissing ();
        if (from == top)
            CuFail (0, {"Der Baum ist leer.", "The tree is empty."});
    }
    else if (found &&
             (requiredType == 0 || HasJsonType (nodes_.HandleOf (*found), required->name, flags & JsonOptional)))
        return nodes_.HandleOf (*found);
    // Reading from is allowed here: it can only be empty after GetNode, and then start is not 0.
    JsonPathError (start == 0 ? nodes_.HandleOf (*from) : start, steps);
    return std::nullopt;
}

bool CwSTree::HasJsonType (Handle node, std::string_view required, bool orNull) const
{
    const std::optional<std::string> type = GetAttr (node, typeAttribute);
    if (!type)
        return false;
    // An untyped node counts as a String, as in findType. With orNull a null passes for whichever
    // type is required.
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
    // The path is gathered from the node upwards and turned round afterwards. An unknown handle
    // starts at top and adds nothing, so only the steps remain.
    for (Place place = nodes_.Find (node).value_or (top); place != top; place = nodes_[place].parent)
    {
        const std::string_view name = nodes_[place].Name ();
        parts.push_back (name == elementName ? CuFormat ("[[*]]", nodes_.PositionOf (place)) : std::string (name));
    }
    std::ranges::reverse (parts);
    // The steps are shown as they were asked for, found or not, with a question mark for one that
    // has no text form.
    for (const CwSValue& step : steps)
        if (step.GetEffectiveType () == CwSType::Integer)
            parts.push_back (CuFormat ("[[*]]", step.GetInteger ()));
        else
            parts.push_back (CwSQuietText (0, contentOf (step)).value_or ("?"));

    std::string path;
    // A leading root is dropped if something follows it: root, items, the second elem and name
    // give "items.[2].name", while root alone stays "root".
    for (const std::string& part : std::span (parts).subspan (parts.size () >= 2 && parts[0] == "root"))
        (path += path.empty () ? "" : ".") += part;
    // A dot does not separate names: "a.b" is looked up as one member of that name. The hint is
    // added for a path of a single string, where this mix-up is likely.
    if (steps.size () == 1 && contentOf (steps[0]).Is (CwSType::String) &&
        contentOf (steps[0]).GetString ().find ('.') != std::string_view::npos)
        CuFail (0, {"Mehrere Namen gibt eine Liste an: { \"a\", \"b\" } statt \"a.b\".",
                    "Several names are given as a list: { \"a\", \"b\" } instead of \"a.b\"."});
    return CuFail (0, {"Fehler beim Zugriff auf den JSON-Knoten \"[*]\":", "Could not access the JSON node \"[*]\":"},
                   path);
}
