// Elements that hold a text only, as entries of a document do, and the place of an element in messages.
#include "script/value/CwSTree.h"

#include "base/CuFail.h"
#include "base/CuStr.h"

namespace
{
constexpr auto top = CwSTreeNodes::top;
constexpr int notText = 15955, wrongElement = 14764;
}

bool CwSTree::DeleteChildren (Place parent)
{
    while (const Place child = nodes_.First (parent))
        if (!DeleteNode (nodes_.HandleOf (child)))
            return false;
    return true;
}

bool CwSTree::GetSingleText (Handle node, std::optional<std::string>& text) const
{
    text.reset ();
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return false;
    text = nodes_.HeldText (*place);
    const Place child = text || *place == top ? top : nodes_.First (*place);
    if (child == top)
        return true;
    if (!nodes_[child].Name ().empty ())
        return CuFail (notText,
                       {"Der erste Unterknoten von \"[*]\" ist kein Textknoten, sondern vom Typ \"[*]\".",
                        "The first subnode of \"[*]\" is not a textnode, but of type \"[*]\"."},
                       nodes_[*place].Name (), nodes_[child].Name ());
    if (nodes_[child].next)
        return CuFail (notText,
                       {"Der Knoten \"[*]\" enthält mehr als einen Unterknoten.",
                        "The node \"[*]\" contains more than one subnode."},
                       nodes_[*place].Name ());
    text = nodes_[child].text.View ();
    return true;
}

bool CwSTree::SetSingleText (Handle node, std::string_view text)
{
    std::optional<std::string> old;
    const std::optional<Place> place = GetNode (node);
    if (place && IsPlain () && *place != top && nodes_.SetOnlyText (*place, text))
        return true;
    if (!place || !GetSingleText (node, old))
        return false;
    if (*place == top)
        return true;
    const Place child = nodes_.First (*place);
    return child ? SetNodeText (nodes_.HandleOf (child), text) : InsertNode (std::nullopt, text, node).has_value ();
}

std::optional<std::string> CwSTree::GetChildText (Handle element) const
{
    const std::optional<Place> place = GetNode (element);
    if (!place)
        return std::nullopt;
    const std::string_view name = nodes_[*place].Name ();
    const Place child = nodes_.First (*place);
    if (name.empty ())
        CuFail (wrongElement, {"Die Funktion kann nur für einen benannten Knoten aufgerufen werden.",
                               "The function may only be called for a named node."});
    else if (child && !nodes_[child].Name ().empty ())
        CuFail (wrongElement,
                {"Der Knoten \"[*]\" hat einen benannten Knoten als Unterknoten, keinen Textknoten.",
                 "The node \"[*]\" has a named node as subnode, not a text node."},
                name);
    else if (child && nodes_[child].next)
        CuFail (wrongElement,
                {"Der Knoten \"[*]\" hat mehrere Unterknoten.", "The node \"[*]\" has multiple subnodes."}, name);
    else
        return std::string (child ? nodes_[child].text.View () : "");
    return std::nullopt;
}

bool CwSTree::SetChildText (Handle element, std::string_view text)
{
    const std::optional<Place> place = GetNode (element);
    if (!place)
        return false;
    if (nodes_[*place].Name ().empty ())
        return CuFail (wrongElement, {"Die Funktion kann nur für einen benannten Knoten aufgerufen werden.",
                                      "The function may only be called for a named node."});
    return DeleteChildren (*place) && (text.empty () || InsertNode (std::nullopt, text, element));
}

std::optional<CwSTree::Place> CwSTree::FindOnlyChild (Place parent, std::string_view name) const
{
    const CwSTreeNodes::Named found = nodes_.FindNamed (parent, name);
    if (!found.hasNamesake)
        return found.first;
    CuFail (wrongElement,
            {"Es wurden mehrere Knoten mit dem Namen \"[*]\" gefunden.", "Found multiple nodes named \"[*]\"."},
            name);
    return std::nullopt;
}

std::optional<std::string> CwSTree::GetTextAttr (Handle parent, std::string_view name,
                                                 std::optional<std::string_view> otherwise) const
{
    const std::optional<Place> place = GetNode (parent);
    const std::optional<Place> child = place ? FindOnlyChild (*place, name) : std::nullopt;
    if (!child)
        return std::nullopt;
    if (*child != top)
    {
        std::optional<std::string> text;
        return GetSingleText (nodes_.HandleOf (*child), text) ? std::optional (text.value_or ("")) : std::nullopt;
    }
    if (otherwise)
        return std::string (*otherwise);
    CuFail (wrongElement, {"Der Knoten \"[*]\" wurde nicht gefunden.", "Could not find the node \"[*]\"."}, name);
    return std::nullopt;
}

std::optional<CwSTree::Handle> CwSTree::SetTextAttr (Handle parent, std::string_view name, std::string_view text)
{
    const std::optional<Place> place = GetNode (parent);
    const std::optional<Place> child = place ? FindOnlyChild (*place, name) : std::nullopt;
    if (!child || (*child != top && !DeleteChildren (*child)))
        return std::nullopt;
    const std::optional<Handle> element =
        *child != top ? nodes_.HandleOf (*child) : InsertNode (name.empty () ? " " : name, std::nullopt, parent);
    if (!element || (!text.empty () && !InsertNode (std::nullopt, text, *element)))
        return std::nullopt;
    return element;
}

bool CwSTree::ElementPathError (Handle node) const
{
    std::vector<Place> path;
    for (Place place = nodes_.Find (node).value_or (top); place != top; place = nodes_[place].parent)
        path.push_back (place);
    if (path.empty ())
        return false;

    std::string line;
    for (; path.size () > 1; path.pop_back ())
        CuAppendFormat (line, {"im [*]. Element von <[*]> -> ", "in the [*]. element of <[*]> -> "},
                        nodes_.PositionOf (path[path.size () - 2]), nodes_[path.back ()].Name ());
    CuAppendFormat (line, {"beim Element <[*]>:", "at element <[*]>:"}, nodes_[path[0]].Name ());
    line[0] = CuToUpper (line[0]);
    return CuFail (0, line);
}
