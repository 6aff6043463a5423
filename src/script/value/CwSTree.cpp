#include "script/value/CwSTree.h"

#include "base/CuFail.h"
#include "base/CuSort.h"
#include "base/CuStr.h"
#include "base/CuStrBuf.h"

#include <typeinfo>
#include <unordered_set>
#include <utility>

namespace
{
const CwSObjectKind kind (
    CwSType::Tree, [] () -> CwSRefVar* { return new CwSTree; },
    [] (std::string_view text) -> CwSRefVar* { return CwSTree::ParseTreeValue (text); });

constexpr auto top = CwSTreeNodes::top;

template <class Argument>
std::nullopt_t failHandle (const Argument& handle)
{
    CuFail (15955,
            {"[*] ist kein gültiger Handle für diesen Baum oder für diese Stelle.",
             "[*] is not a valid handle for this tree, or at this position."},
            handle);
    return std::nullopt;
}

// Elements before texts, each by their names and texts.
int compareNodes (const CwSTreeNodes::Node& a, const CwSTreeNodes::Node& b) noexcept
{
    if (a.IsText () != b.IsText ())
        return a.IsText () ? 1 : -1;
    return CuStrICmp (a.text.View (), b.text.View ());
}

int compareAttributes (const CwSTreeNodes::Attribute* a, const CwSTreeNodes::Attribute* b) noexcept
{
    for (; a && b; a = a->next, b = b->next)
    {
        if (const int order = CuStrICmp (a->name.View (), b->name.View ()))
            return order;
        if (const int order = CuStrICmp (a->value.View (), b->value.View ()))
            return order;
    }
    return a ? 1 : b ? -1 : 0;
}

// The children of two nodes, without what is below them. Here texts come before elements.
int compareChildren (const CwSTreeNodes& a, CwSTreeNodes::Place x, const CwSTreeNodes& b, CwSTreeNodes::Place y)
{
    for (x = a.First (x), y = b.First (y); x && y; x = a[x].next, y = b[y].next)
    {
        if (a[x].IsText () != b[y].IsText ())
            return a[x].IsText () ? -1 : 1;
        if (const int order = CuStrICmp (a[x].text.View (), b[y].text.View ()))
            return order;
        if (const int order = compareAttributes (a[x].attributes, b[y].attributes))
            return order;
    }
    return x ? 1 : y ? -1 : 0;
}
}

std::optional<CwSTree::Place> CwSTree::GetOtherNode (Handle handle) const
{
    if (handle == 0)
        return top;
    if (handle == atEnd || handle == atStart)
        return failHandle (handle == atEnd ? "LAST" : "FIRST");
    return failHandle (handle);
}

bool CwSTree::IsPlain () const noexcept
{
    return typeid (*this) == typeid (CwSTree);
}

// --- changes ---

bool CwSTree::Clear ()
{
    nodes_ = CwSTreeNodes ();
    return true;
}

std::optional<CwSTree::Handle> CwSTree::InsertNode (std::optional<std::string_view> name,
                                                    std::optional<std::string_view> text, Handle parent, Handle after)
{
    const std::optional<Place> above = GetNode (parent);
    if (!above)
        return std::nullopt;
    if (name && text)
    {
        CuFail (15956, {"Ein Knoten mit einem Text kann keinen Namen haben.",
                        "A tree node that contains text may not be named."});
        return std::nullopt;
    }
    if (nodes_[*above].IsText ())
    {
        CuFail (15959, {"Ein Textknoten kann keine Unterknoten haben.", "A text node may not have any subnodes."});
        return std::nullopt;
    }
    Place previous = nodes_.Last (*above);
    if (after == atStart)
        previous = top;
    else if (after != atEnd && after != 0)
    {
        const std::optional<Place> place = GetNode (after);
        if (!place)
            return std::nullopt;
        if (nodes_[*place].parent != *above)
            return failHandle (after);
        previous = *place;
    }
    return nodes_.HandleOf (nodes_.Insert (*above, previous, text.has_value (),
                                           text ? nodes_.StoreText (*text) : nodes_.StoreName (name.value_or (" "))));
}

bool CwSTree::DeleteNode (Handle node)
{
    const std::optional<Place> place = GetNode (node);
    if (place && *place != top)
        nodes_.Remove (*place);
    return place.has_value ();
}

bool CwSTree::SetNodeName (Handle node, std::string_view name)
{
    const std::optional<Place> place = GetNode (node);
    if (!place || *place == top)
        return place.has_value ();
    if (nodes_[*place].IsText ())
        return CuFail (15957,
                       {"Der Knoten hat bereits einen Text; Name und Attribute können daher nicht gesetzt werden.",
                        "The node already has a text; in this case it is not possible to set a name or "
                        "attributes."});
    nodes_.SetText (*place, name.empty () ? " " : name);
    return true;
}

bool CwSTree::SetNodeText (Handle node, std::string_view text)
{
    const std::optional<Place> place = GetNode (node);
    if (!place || *place == top)
        return place.has_value ();
    if (!nodes_[*place].IsText ())
        return CuFail (15957, {"Der Knoten hat bereits einen Namen; ein Text kann daher nicht gesetzt werden.",
                               "The node already has a name; in this case it is not possible to set a text."});
    nodes_.SetText (*place, text);
    return true;
}

// Nothing after a message for a text node; the top level for handle 0, which has no attributes to set.
std::optional<CwSTree::Place> CwSTree::GetElement (Handle node) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place || !nodes_[*place].IsText ())
        return place;
    CuFail (15958, {"Der Knoten hat bereits einen Text; Name und Attribute können daher nicht gesetzt werden.",
                    "The node already has a text; in this case it is not possible to set a name or attributes."});
    return std::nullopt;
}

bool CwSTree::SetAttr (Handle node, std::string_view name, std::string_view value)
{
    const std::optional<Place> place = GetElement (node);
    if (place && *place != top)
        nodes_.SetAttribute (*place, name, value);
    return place.has_value ();
}

bool CwSTree::SetAttrs (Handle node, const CwSMap& attributes)
{
    const std::optional<Place> place = GetElement (node);
    if (!place || *place == top)
        return place.has_value ();
    std::vector<const CwSMap::Entry*> entries;
    for (const CwSMap::Entry& entry : attributes)
        entries.push_back (&entry);
    const CwSTreeNodes::Attribute* list = nullptr;
    for (; !entries.empty (); entries.pop_back ())
        list = nodes_.NewAttribute (list, nodes_.StoreName (entries.back ()->key.GetString ()),
                                    nodes_.StoreText (entries.back ()->value.GetString ()));
    nodes_.SetAttributes (*place, list);
    return true;
}

std::optional<std::int64_t> CwSTree::Replace (Handle start, std::string_view find, std::string_view replacement,
                                              unsigned flags)
{
    const std::optional<Place> first = GetNode (start);
    if (!first)
        return std::nullopt;
    std::int64_t count = 0;
    const auto replaced = [&] (std::string_view text) -> std::optional<std::string>
    {
        CuStrVar changed (text);
        const std::size_t found = changed.ReplaceAll (find, replacement, flags & ReplaceCaseSensitive);
        count += static_cast<std::int64_t> (found);
        return found ? std::optional (changed.Detach ()) : std::nullopt;
    };

    const Place under = nodes_[*first].parent;
    for (Place place = *first ? *first : nodes_.First (top); place != top; place = nodes_.Next (place, under))
    {
        if (nodes_[place].IsText () && flags & ReplaceNodeText)
            if (const auto text = replaced (nodes_[place].text.View ()))
                nodes_.SetText (place, *text);
        std::vector<std::pair<std::string, std::string>> changed;
        for (const CwSTreeNodes::Attribute* each = nodes_[place].attributes; each && flags & ReplaceAttrText;
             each = each->next)
            if (auto value = replaced (each->value.View ()))
                changed.emplace_back (each->name.View (), std::move (*value));
        for (const auto& [name, value] : changed)
            nodes_.SetAttribute (place, name, value);
    }
    return count;
}

bool CwSTree::Sort (Handle parent, unsigned flags)
{
    const std::optional<Place> above = GetNode (parent);
    if (!above)
        return false;
    std::vector<Place> children = ChildrenOf (*above);
    CuStableSort (children.begin (), children.end (),
                  [&] (Place a, Place b)
                  {
                      const int order = compareNodes (nodes_[a], nodes_[b]);
                      return flags & SortAscending ? order < 0 : order > 0;
                  });
    nodes_.SetOrder (*above, children);

    for (Place place = nodes_.First (*above); flags & SortRecursive && place != top;
         place = nodes_.Next (place, *above))
        if (nodes_.First (place) && !Sort (nodes_.HandleOf (place), flags & ~SortRecursive))
            return false;
    return true;
}

bool CwSTree::SetAttrRecursive (Handle start, std::string_view name, std::string_view value)
{
    const std::optional<Place> first = GetNode (start);
    if (!first)
        return false;
    for (Place place = *first ? *first : nodes_.First (top); place != top; place = nodes_.Next (place, *first))
        if (!nodes_[place].IsText () && !SetAttr (nodes_.HandleOf (place), name, value))
            return false;
    return true;
}

std::optional<bool> CwSTree::RemoveAttr (Handle node, std::string_view name)
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    if (!nodes_.GetAttribute (*place, name))
        return false;
    CwSPair attributes;
    GetAttrs (node, attributes);
    attributes.Remove (CwSValue::String (name));
    return SetAttrs (node, attributes) ? std::optional (true) : std::nullopt;
}

bool CwSTree::SetChildOrder (Handle parent, std::span<const Handle> first)
{
    const std::optional<Place> above = GetNode (parent);
    if (!above)
        return false;
    std::vector<Place> order;
    std::unordered_set<Place> listed;
    for (const Handle handle : first)
    {
        const std::optional<Place> place = nodes_.Find (handle);
        if (!place || nodes_[*place].parent != *above || !listed.insert (*place).second)
            return CuFail (15955, {"Das [*]. Element der Liste ist ungültig.", "The list's [*]. element is invalid."},
                           order.size () + 1);
        order.push_back (*place);
    }
    for (const Place child : ChildrenOf (*above))
        if (!listed.contains (child))
            order.push_back (child);
    nodes_.SetOrder (*above, order);
    return true;
}

bool CwSTree::CopySubtree (const CwSTree& source, Handle node, Handle parent)
{
    if (&source == this)
    {
        CwSTree copy;
        return copy.CopySubtree (source, node, 0) && CopySubtree (copy, copy.GetRoot (), parent);
    }
    const std::optional<Place> first = source.GetNode (node);
    if (!first || !GetNode (parent))
        return false;
    const CwSTreeNodes& nodes = source.nodes_;
    const bool isPlain = IsPlain ();
    CwSTreeNodes::CopiedLists lists;
    std::vector<Handle> parents {parent};
    for (Place place = *first; place != top;)
    {
        const CwSTreeNodes::Node& each = nodes[place];
        const Place firstChild = isPlain && each.kind != CwSTreeNodes::Node::Element ? top : nodes.First (place);
        const std::string_view text = each.text.View ();
        const std::optional<Handle> copy = each.IsText () ? InsertNode (std::nullopt, text, parents.back ())
                                                          : InsertNode (text, std::nullopt, parents.back ());
        if (!copy)
            return false;
        if (isPlain)
            nodes_.CopyDetails (*nodes_.Find (*copy), each, lists);
        else if (each.attributes)
        {
            CwSPair attributes;
            source.GetAttrs (nodes.HandleOf (place), attributes);
            if (!SetAttrs (*copy, attributes))
                return false;
        }
        if (firstChild)
        {
            parents.push_back (*copy);
            place = firstChild;
            continue;
        }
        while (!nodes[place].next && parents.size () > 1)
        {
            parents.pop_back ();
            place = nodes[place].parent;
        }
        place = nodes[place].next;
    }
    return true;
}

bool CwSTree::CopyFrom (const CwSTree& source)
{
    return &source == this || (Clear () && CopySubtree (source, source.GetRoot (), 0));
}

CwSRefVar* CwSTree::MakeCopy () const
{
    auto copy = std::make_unique<CwSTree> ();
    copy->CopyFrom (*this);
    return copy.release ();
}

// --- reading ---

std::vector<CwSTree::Place> CwSTree::ChildrenOf (Place parent) const
{
    std::vector<Place> children;
    for (Place child = nodes_.First (parent); child; child = nodes_[child].next)
        children.push_back (child);
    return children;
}

std::optional<CwSTree::Handle> CwSTree::GetNeighbour (Handle node, Place CwSTreeNodes::Node::*link) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    return *place == top ? 0 : nodes_.HandleOf (nodes_[*place].*link);
}

std::optional<CwSTree::Handle> CwSTree::GetFirstChild (Handle node) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    return *place == top ? 0 : nodes_.HandleOf (nodes_.First (*place));
}

std::optional<CwSTree::Handle> CwSTree::GetNextSibling (Handle node) const
{
    return GetNeighbour (node, &CwSTreeNodes::Node::next);
}

std::optional<CwSTree::Handle> CwSTree::GetPrevSibling (Handle node) const
{
    return GetNeighbour (node, &CwSTreeNodes::Node::previous);
}

std::optional<CwSTree::Handle> CwSTree::GetParent (Handle node) const
{
    const std::optional<Place> place = GetNode (node);
    return place ? std::optional (nodes_.HandleOf (nodes_[*place].parent)) : std::nullopt;
}

std::optional<std::string> CwSTree::GetNodeName (Handle node) const
{
    const std::optional<Place> place = GetNode (node);
    return place ? std::optional (std::string (nodes_[*place].Name ())) : std::nullopt;
}

std::optional<std::string> CwSTree::GetNodeText (Handle node) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    return std::string (nodes_[*place].IsText () ? nodes_[*place].text.View () : "");
}

std::optional<std::string> CwSTree::GetAttr (Handle node, std::string_view name) const
{
    const std::optional<Place> place = GetNode (node);
    return place ? std::optional (std::string (nodes_.GetAttribute (*place, name).View ())) : std::nullopt;
}

bool CwSTree::GetAttrs (Handle node, CwSMap& attributes) const
{
    attributes.Clear ();
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return false;
    for (const CwSTreeNodes::Attribute* each = nodes_[*place].attributes; each; each = each->next)
        attributes.SetString (each->name.View (), each->value.View ());
    return true;
}

bool CwSTree::GetChildren (Handle node, CwSList& handles) const
{
    const std::optional<Place> place = GetNode (node);
    if (place && *place != top)
        for (const Place child : ChildrenOf (*place))
            handles.Add (CwSValue::Integer (nodes_.HandleOf (child)));
    return place.has_value ();
}

std::int64_t CwSTree::CountSiblings (Handle node) const
{
    Place place = nodes_.Find (node).value_or (top);
    if (place != top && !nodes_[place].previous)
        return nodes_.CountChildren (nodes_[place].parent);
    std::int64_t count = 0;
    for (; place != top; place = nodes_[place].next)
        ++count;
    return count;
}

bool CwSTree::IsValidNode (Handle node) const noexcept
{
    return nodes_.Find (node).has_value ();
}

std::optional<CwSTree::Handle> CwSTree::GetVirtualNext (Handle node, bool wrap, bool* wrapped) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    const Place next = *place == top ? top : nodes_.Next (*place, top);
    const bool atLimit = *place != top && next == top;
    if (wrapped)
        *wrapped = atLimit && wrap;
    return nodes_.HandleOf (atLimit && wrap ? nodes_.First (top) : next);
}

std::optional<CwSTree::Handle> CwSTree::GetVirtualPrev (Handle node, bool wrap, bool* wrapped) const
{
    const std::optional<Place> place = GetNode (node);
    if (!place)
        return std::nullopt;
    const Place previous = nodes_[*place].previous;
    const Place result = previous ? nodes_.DeepestLast (previous) : nodes_[*place].parent;
    const bool atLimit = *place != top && result == top;
    if (wrapped)
        *wrapped = atLimit && wrap;
    return nodes_.HandleOf (atLimit && wrap ? nodes_.DeepestLast (top) : result);
}

std::optional<int> CwSTree::CompareTo (const CwSRefVar& other) const
{
    // Two trees that are equal so far have nodes in the same order, so that one walk through both is enough.
    const CwSTreeNodes &a = nodes_, &b = static_cast<const CwSTree&> (other).nodes_;
    Place x = top, y = top;
    do
    {
        if (const int order = compareChildren (a, x, b, y))
            return order;
        x = a.Next (x, top);
        y = b.Next (y, top);
    } while (x != top);
    return 0;
}
