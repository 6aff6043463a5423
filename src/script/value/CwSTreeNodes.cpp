/*
 * Keeps the nodes of a tree in numbered places that link to their parent, neighbours and children,
 * while longer texts and the attributes lie in a pool that gives nothing back piece by piece.
 * Indexes are built on demand for parents with more than 64 children and for long attribute lists,
 * and the changing methods update or drop them. Short attribute lists are shared by nodes, so they
 * are replaced and not altered. What falls out of use is only counted, until Waste finds that too
 * much is lost and MoveTexts copies everything still needed into a new pool.
 */
#include "script/value/CwSTreeNodes.h"

#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "script/value/CwSTextPool.h"

#include <utility>
#include <vector>

namespace
{
using Attribute = CwSTreeNodes::Attribute;
// CwSTreeJson.cpp has the same name as typeAttribute, and the two must stay equal.
constexpr std::string_view jsonAttribute = "DataType";

// The whole list is counted even if other nodes share it, so the sum can be more than what really
// becomes free.
std::size_t sizeOf (const Attribute* list) noexcept
{
    std::size_t size = 0;
    for (; list; list = list->next)
        size += sizeof (Attribute) + list->value.PoolSize ();
    return size;
}

// A pool asks for larger and larger blocks, and fills them.
class Blocks final : public std::pmr::memory_resource
{
    void* do_allocate (std::size_t size, std::size_t) override { return CwSTextPool::ResizeLarge (nullptr, size); }
    // The blocks go back through std::free, so ResizeLarge has to take them from the same heap.
    void do_deallocate (void* block, std::size_t, std::size_t) override { std::free (block); }
    bool do_is_equal (const memory_resource& other) const noexcept override { return this == &other; }
};

std::unique_ptr<std::pmr::monotonic_buffer_resource> newPool ()
{
    static Blocks& blocks = *new Blocks; // outlives every tree
    return std::make_unique<std::pmr::monotonic_buffer_resource> (&blocks);
}
}

CwSTreeNodes::CwSTreeNodes () : pool_ (newPool ())
{
    // The first place is top. It exists before any other node, so its number can also stand for no
    // node.
    nodes_.Add ();
}

// The next node in document order that is not below place, without leaving under. If under has the
// children a and c, and a has the child b, then b leads to c, and c leads to top.
CwSTreeNodes::Place CwSTreeNodes::Behind (Place place, Place under) const noexcept
{
    for (; place != under; place = nodes_[place].parent)
        if (const Place next = nodes_[place].next)
            return next;
    return top;
}

// The last node of the subtree in document order, which is the place itself when it has no
// children.
CwSTreeNodes::Place CwSTreeNodes::DeepestLast (Place place) const
{
    while (const Place last = Last (place))
        place = last;
    return place;
}

const Attribute* CwSTreeNodes::FindAttribute (Place place, std::string_view name) const
{
    constexpr int many = 32;
    int passed = 0;
    for (const Attribute* each = nodes_[place].attributes; each; each = each->next)
    {
        if (CuStrIEqual (each->name.View (), name))
            return each;
        // The first 32 entries are compared one by one, which is enough for usual nodes. Only a
        // name that is not among them is looked up in the index, built at the first such search.
        if (++passed < many)
            continue;
        auto index = longLists_.find (place);
        if (index == longLists_.end ())
            index = longLists_.emplace (place, IndexAttributes (place)).first;
        const auto found = index->second.find (name);
        return found == index->second.end () ? nullptr : found->second;
    }
    return nullptr;
}

CwSTreeNodes::AttributeIndex CwSTreeNodes::IndexAttributes (Place place) const
{
    CwSTreeNodes& self = const_cast<CwSTreeNodes&> (*this);
    AttributeIndex index;
    Attribute* last = nullptr;
    for (const Attribute* each = nodes_[place].attributes; each; each = each->next)
    {
        // The index lets SetAttribute change an entry in place, which must not show in other
        // nodes. So the node gets a copy of each entry for itself; the texts stay shared.
        Attribute* const own = self.AddAttribute (nullptr, each->name, each->value);
        (last ? last->next : self.nodes_[place].attributes) = own;
        // The key is a view of the copy's own name. Of several entries with the same name emplace
        // keeps the first, the one a walk along the list would find too.
        index.emplace (own->name.View (), own);
        last = own;
        self.wasted_ += sizeof (Attribute);
    }
    return index;
}

CwSTreeNodes::JsonType CwSTreeNodes::ReadJsonType (Place element) const
{
    const Attribute* const list = FindAttribute (element, jsonAttribute);
    const std::string_view name = list ? list->value.View () : std::string_view ();
    const auto type = std::ranges::find_if (jsonTypeNames, [&] (auto each) { return CuStrIEqual (each, name); });
    if (type == jsonTypeNames.end ())
        return JsonType::Other;
    const std::size_t number = type - jsonTypeNames.begin ();
    // Only a list with nothing but this attribute, in exactly the usual spelling, may serve as the
    // shared list of its type. Any other one would pass its extra attributes or its spelling on to
    // the nodes that SetJsonType gives it to.
    const bool isUsual = list && list == nodes_[element].attributes && !list->next && name == *type &&
                         list->name.View () == jsonAttribute;
    if (isUsual && number != 0 && !jsonTypes_[number])
        jsonTypes_[number] = list;
    return JsonType (number);
}

bool CwSTreeNodes::SetJsonType (Place element, JsonType type)
{
    Node& node = nodes_[element];
    // The list may be exchanged only if it is one of the shared ones, since then it holds nothing
    // but the type. The slot of None stays null, so a node without attributes qualifies as well.
    // For the rest the caller has to set the attribute by name.
    if (node.IsText () || std::ranges::find (jsonTypes_, node.attributes) == jsonTypes_.end ())
        return false;
    const std::size_t number = static_cast<std::size_t> (type);
    const Attribute*& list = jsonTypes_[number];
    if (!list && type != JsonType::None)
        list = NewAttribute (nullptr, StoreName (jsonAttribute), StoreText (jsonTypeNames[number]));
    node.attributes = list;
    return true;
}

// --- one child of many ---

void CwSTreeNodes::Crowd::AddName (const Node& child, Place place)
{
    if (child.IsText ())
        return;
    Namesakes& namesakes = names[CuNameHash () (child.Name ())];
    ++namesakes.count;
    // With one namesake left the combined number is its place, without a list to search. Places 5
    // and 9 give 12, and taking out 9 gives 5 again.
    namesakes.places ^= place;
}

// It needs the node as it was when it was added, so it has to run before the name changes or the
// node goes.
void CwSTreeNodes::Crowd::RemoveName (const Node& child, Place place)
{
    const auto namesakes = child.IsText () ? names.end () : names.find (CuNameHash () (child.Name ()));
    if (namesakes == names.end ())
        return;
    namesakes->second.places ^= place;
    if (--namesakes->second.count == 0)
        names.erase (namesakes);
}

CwSTreeNodes::Crowd* CwSTreeNodes::KnownCrowd (Place parent) const noexcept
{
    // The flag and the entry in crowds_ have to come and go together, because the result of find
    // is used unchecked. Nothing is built here, so changes to small parents stay cheap.
    return nodes_[parent].isCrowded ? &crowds_.find (parent)->second : nullptr;
}

CwSTreeNodes::Crowd* CwSTreeNodes::CrowdOf (Place parent) const
{
    constexpr int few = 64;
    const Place first = First (parent); // a crowd can have gone, and the element hold a text by now
    if (Crowd* const known = KnownCrowd (parent))
        return known;
    // With 64 children the walk runs off the end and there is no crowd; the 65th makes one.
    Place child = first;
    for (int i = 0; i < few && child; ++i)
        child = nodes_[child].next;
    if (!child)
        return nullptr;
    Crowd& crowd = crowds_[parent];
    const_cast<CwSTreeNodes&> (*this).nodes_[parent].isCrowded = true;
    for (child = first; child; child = nodes_[child].next)
    {
        crowd.AddName (nodes_[child], child);
        // Texts count as children too, although AddName leaves them out. So count can be greater
        // than the sum over all names.
        ++crowd.count;
    }
    return &crowd;
}

std::uint32_t CwSTreeNodes::CountChildren (Place parent) const
{
    if (const Crowd* const crowd = CrowdOf (parent))
        return crowd->count;
    std::uint32_t count = 0;
    for (Place child = nodes_[parent].children.first; child; child = nodes_[child].next)
        ++count;
    return count;
}

// The position has to be between 1 and the number of children, which is not checked here.
// JsonFindPosition compares it with CountChildren first.
CwSTreeNodes::Place CwSTreeNodes::ChildAt (Place parent, std::uint32_t position) const
{
    Crowd* const crowd = CrowdOf (parent);
    if (crowd && !crowd->order.empty ())
        return crowd->order[position - 1];
    Place child = nodes_[parent].children.first;
    std::uint32_t at = 1;
    // Takes the start that is nearest to the wanted position. With 1000 children, 500 reached last
    // and 510 wanted, the first is 509 steps away, the last 490 and the reached one 10.
    const auto startAt = [&] (Place place, std::uint32_t number)
    {
        const auto distance = [&] (std::uint32_t from)
        { return from > position ? from - position : position - from; };
        if (place == top || distance (number) >= distance (at))
            return;
        child = place;
        at = number;
    };
    if (crowd)
    {
        startAt (nodes_[parent].children.last, crowd->count);
        startAt (crowd->reached, crowd->position);
        constexpr std::uint32_t near = 8;
        const std::uint32_t distance = at > position ? at - position : position - at;
        // Steps to a near neighbour are free, so a loop over all positions needs no table. Longer
        // walks add up, and once they exceed the number of children, the table of all places is
        // made, which costs just one more pass.
        crowd->walked += distance > near ? distance : 0;
        if (crowd->walked > crowd->count)
        {
            crowd->order.reserve (crowd->count);
            for (Place each = nodes_[parent].children.first; each; each = nodes_[each].next)
                crowd->order.push_back (each);
            return crowd->order[position - 1];
        }
    }
    for (; at < position; ++at)
        child = nodes_[child].next;
    for (; at > position; --at)
        child = nodes_[child].previous;
    if (crowd)
    {
        crowd->reached = child;
        crowd->position = position;
    }
    return child;
}

std::uint32_t CwSTreeNodes::PositionOf (Place child) const
{
    // From the child to either side, until one of them is known.
    Crowd* const crowd = CrowdOf (nodes_[child].parent);
    const Place reached = crowd ? crowd->reached : top;
    std::uint32_t position = 0;
    Place before = child, behind = child;
    for (std::uint32_t distance = 0; position == 0; ++distance)
    {
        // Both ends move one step per round. If the reached child has position 40 and is met after
        // 3 steps back, the answer is 43; met after 3 steps forward, it is 37. At the first child
        // the distance itself tells the position.
        if (reached && before == reached)
            position = crowd->position + distance;
        else if (reached && behind == reached)
            position = crowd->position - distance;
        else if (!nodes_[before].previous)
            position = distance + 1;
        before = nodes_[before].previous;
        behind = behind ? nodes_[behind].next : top;
    }
    if (crowd)
    {
        // The next question about a neighbour, here or in ChildAt, then ends after a step or two.
        crowd->reached = child;
        crowd->position = position;
    }
    return position;
}

CwSTreeNodes::Named CwSTreeNodes::FindNamed (Place parent, std::string_view name, bool caseSensitive) const
{
    // A short name is compared as a whole Text value. With case sensitivity that alone decides for
    // short texts, and only long ones are compared by content.
    const Text shortName = name.size () <= Text::longestShort ? Text::Short (name) : Text ();
    const auto hasName = [&] (Place child)
    {
        const Node& node = nodes_[child];
        return !node.IsText () && (node.text.IsIdentical (shortName) ||
                                   (!caseSensitive ? CuStrIEqual (node.text.View (), name)
                                                   : !node.text.IsShort () && node.text.View () == name));
    };
    if (!nodes_[parent].isCrowded) // few children are found before it is known that they are few
    {
        constexpr int few = 64;
        Named found;
        Place child = First (parent);
        for (int i = 0; i < few && child; ++i, child = nodes_[child].next)
            if (hasName (child))
            {
                if (found.first)
                    return {found.first, true};
                found.first = child;
            }
        // The walk saw all children, so the result is final and no crowd is needed. Otherwise the
        // search starts anew with the index.
        if (!child)
            return found;
    }
    if (const Crowd* const crowd = CrowdOf (parent))
    {
        // The index also answers searches that ignore case, so CuNameHash has to give the same
        // number for names that differ only in case.
        const auto namesakes = crowd->names.find (CuNameHash () (name));
        if (namesakes == crowd->names.end ())
            return {};
        // The single place still has to be compared: another name can have the same hash, or the
        // case can differ. With more than one entry the walk below has to decide.
        if (namesakes->second.count == 1)
            return {hasName (namesakes->second.places) ? namesakes->second.places : top};
    }
    Named found;
    for (Place child = nodes_[parent].children.first; child; child = nodes_[child].next)
    {
        if (!hasName (child))
            continue;
        if (found.first)
            return {found.first, true};
        found.first = child;
    }
    return found;
}

// --- changes ---

CwSTreeNodes::Place CwSTreeNodes::Insert (Place parent, Place previous, bool isText, Text text)
{
    // An element that holds its text or number itself has no links to children, so that content
    // first becomes a real text node.
    if (nodes_[parent].kind >= Node::TextHolder)
        MakeChild (parent);
    const Place place = nodes_.Add ();
    Node& node = nodes_[place];
    Node& above = nodes_[parent];
    node.parent = parent;
    node.kind = isText ? Node::TextNode : Node::Element;
    node.text = text;
    node.previous = previous;
    // The link that leads to the new node: that of the previous sibling, or the parent's first
    // child where previous is top. What it led to until now becomes the next sibling.
    Place& before = previous ? nodes_[previous].next : above.children.first;
    node.next = std::exchange (before, place);
    (node.next ? nodes_[node.next].previous : above.children.last) = place;
    if (Crowd* const crowd = KnownCrowd (parent))
    {
        // The name can be entered only now that text and kind are set.
        crowd->AddName (node, place);
        ++crowd->count;
        // A node in the middle shifts the positions behind it, so what was remembered is void. One
        // at the end shifts nothing, and the table just grows by it.
        if (node.next)
        {
            crowd->reached = top;
            crowd->ForgetOrder ();
        }
        else if (!crowd->order.empty ())
            crowd->order.push_back (place);
    }
    return place;
}

void CwSTreeNodes::Remove (Place place)
{
    const Node& node = nodes_[place];
    Node& above = nodes_[node.parent];
    // The crowd comes first, while the node still has its name and its link to the previous
    // sibling.
    if (Crowd* const crowd = KnownCrowd (node.parent))
    {
        crowd->RemoveName (node, place);
        --crowd->count;
        // If the child reached last is removed, the one before it takes over with a position one
        // lower, say 69 after 70. This keeps removal from the end quick. In other cases the memory
        // is dropped, and the position then means nothing.
        crowd->reached = crowd->reached == place ? node.previous : top;
        --crowd->position;
        crowd->ForgetOrder ();
    }
    (node.previous ? nodes_[node.previous].next : above.children.first) = node.next;
    (node.next ? nodes_[node.next].previous : above.children.last) = node.previous;

    // The places are gathered before one of them is removed, because the walk needs their links.
    // It goes by Behind and not by recursion, so deep trees need no stack.
    std::vector<Place> all;
    std::size_t unused = 0;
    for (Place each = place; each != top;)
    {
        const Node& gone = nodes_[each];
        // Only an Element has children to read; the other kinds hold something else.
        const Place first = gone.kind == Node::Element ? gone.children.first : top;
        unused += gone.text.PoolSize () + sizeOf (gone.attributes) +
                  (gone.kind == Node::TextHolder ? gone.heldText.PoolSize () : 0);
        all.push_back (each);
        each = first ? first : Behind (each, place);
    }
    for (const Place each : all)
    {
        // Crowds and attribute indexes are found by the number of the place, so their entries have
        // to go with the node.
        if (nodes_[each].isCrowded)
            crowds_.erase (each);
        nodes_.Remove (each);
        if (!longLists_.empty ())
            longLists_.erase (each);
    }
    // This comes last, since it can move all texts, and by now the removed nodes are no longer
    // copied.
    Waste (unused);
}

// The span has to name all children of the parent, each once. The names and the count of a crowd
// are kept as they are, and a child left out would keep its old links.
void CwSTreeNodes::SetOrder (Place parent, std::span<const Place> children)
{
    Place previous = 0;
    for (const Place child : children)
    {
        (previous ? nodes_[previous].next : nodes_[parent].children.first) = child;
        nodes_[child].previous = previous;
        previous = child;
    }
    if (previous)
        nodes_[previous].next = 0;
    nodes_[parent].children.last = previous;
    if (Crowd* const crowd = KnownCrowd (parent))
    {
        crowd->reached = top;
        crowd->ForgetOrder ();
    }
}

std::optional<std::string> CwSTreeNodes::HeldText (Place element) const
{
    const Node& node = nodes_[element];
    if (node.kind == Node::TextHolder)
        return std::string (node.heldText.View ());
    return node.kind == Node::NumberHolder ? std::optional (CuDoubleText (node.heldNumber)) : std::nullopt;
}

void CwSTreeNodes::MakeChild (Place element) const
{
    CwSTreeNodes& self = const_cast<CwSTreeNodes&> (*this);
    Node& node = self.nodes_[element];
    // The content is taken out before the node is changed, a number in its text form. To the
    // outside the element stays the same, which is why this can be const.
    const Text text = node.kind == Node::TextHolder ? node.heldText : self.StoreText (*HeldText (element));
    node.heldText = Text (); // which is no child
    // The kind has to change before Insert, which would otherwise find a holder and call this
    // method again.
    node.kind = Node::Element;
    self.Insert (element, top, true, text);
}

void* CwSTreeNodes::Allocate (std::size_t size, std::size_t alignment)
{
    // The running total is what Waste compares the unused bytes with.
    used_ += size;
    return pool_->allocate (size, alignment);
}

CwSTreeNodes::Text CwSTreeNodes::StoreText (std::string_view text)
{
    if (text.size () <= Text::longestShort)
        return Text::Short (text);
    const auto length = static_cast<std::uint32_t> (text.size ());
    // The length stands in front of the characters, and no zero follows: 100 bytes of text take
    // 104. Nothing is aligned, so the length is copied bytewise.
    char* const data = static_cast<char*> (Allocate (sizeof length + length, 1));
    std::memcpy (data, &length, sizeof length);
    text.copy (data + sizeof length, length);
    return Text (data);
}

// False where there is more than what the element can hold.
bool CwSTreeNodes::DropHeld (Place place)
{
    const Node& node = nodes_[place];
    if (node.kind == Node::TextHolder)
        Waste (node.heldText.PoolSize ());
    // The kinds from TextHolder upwards hold a value that may be overwritten. A text node or an
    // element with children gives false and stays unchanged.
    return node.kind >= Node::TextHolder || (node.kind == Node::Element && !node.children.first);
}

bool CwSTreeNodes::SetOnlyText (Place place, std::string_view text)
{
    const bool canHold = DropHeld (place);
    if (canHold)
        HoldText (place, text);
    return canHold;
}

bool CwSTreeNodes::SetOnlyNumber (Place place, double number)
{
    const bool canHold = DropHeld (place);
    if (canHold)
        HoldNumber (place, number);
    return canHold;
}

CwSTreeNodes::Text CwSTreeNodes::StoreName (std::string_view name)
{
    if (name.size () <= Text::longestShort)
        return Text::Short (name);
    std::size_t hash = name.size ();
    // Three characters and the length are enough to choose a slot; for 40 bytes these are the ones
    // at 0, 20 and 39. The full comparison below decides, so a clash only costs a second copy of a
    // name.
    for (const std::size_t at : {std::size_t (0), name.size () / 2, name.size () - 1})
        hash = hash * 31 + name[at];
    Text& known = names_[hash % names_.size ()];
    if (!known || known.View () != name)
        known = StoreText (name);
    return known;
}

// This always makes a new entry, so the caller can still change it. NewAttribute is the one that
// looks for an equal entry to share.
Attribute* CwSTreeNodes::AddAttribute (const Attribute* next, Text name, Text value)
{
    return new (Allocate (sizeof (Attribute), alignof (Attribute))) Attribute {next, name, value};
}

const Attribute* CwSTreeNodes::NewAttribute (const Attribute* next, Text name, Text value)
{
    if (!value.IsShort ()) // there is hardly another one
        return AddAttribute (next, name, value);
    // Next goes in as an address. Lists are built from their end, so equal lists have the same
    // next and become one object. The name is not part of the hash but is compared below.
    const std::size_t hash =
        CuNameHash () (value.View ()) ^ reinterpret_cast<std::uintptr_t> (next) / sizeof (Attribute);
    const Attribute*& known = lists_[hash % lists_.size ()];
    // An entry that loses its slot stays valid for the nodes that use it; it is just not found
    // again for sharing.
    if (!known || known->next != next || !known->name.IsIdentical (name) || !known->value.IsIdentical (value))
        known = AddAttribute (next, name, value);
    return known;
}

void CwSTreeNodes::SetText (Place place, std::string_view text)
{
    Node& node = nodes_[place];
    Crowd* const crowd = KnownCrowd (node.parent);
    const std::size_t old = node.text.PoolSize ();
    // The index knows the node by its old name, so it is taken out before the change and entered
    // again after it.
    if (crowd)
        crowd->RemoveName (node, place);
    node.text = node.IsText () ? StoreText (text) : StoreName (text);
    if (crowd)
        crowd->AddName (node, place);
    // The new text is stored by now, so it does not matter if this moves the pool.
    Waste (old);
}

void CwSTreeNodes::SetAttribute (Place place, std::string_view name, std::string_view value)
{
    const Attribute* const found = FindAttribute (place, name);
    // This has to follow FindAttribute, which may just have built the index and given the node a
    // new list.
    const auto index = longLists_.empty () ? longLists_.end () : longLists_.find (place);
    const Attribute*& list = nodes_[place].attributes;
    if (!found && index == longLists_.end ())
    {
        list = NewAttribute (list, StoreName (name), StoreText (value));
        return;
    }
    if (!found)
    {
        // An indexed list belongs to this node alone, so the new entry is made unshared and
        // entered in the index too.
        Attribute* const added = AddAttribute (list, StoreName (name), StoreText (value));
        list = added;
        index->second.emplace (added->name.View (), added);
        return;
    }
    // An equal value needs no new entry. From 64 bytes on the comparison is left out, and the text
    // is stored in any case.
    if (value.size () < 64 && found->value.View () == value)
        return;
    std::size_t unused = found->value.PoolSize ();
    // Entries of an indexed list have no other user, so the value is changed in place and the list
    // stays as it is.
    if (index != longLists_.end ())
        index->second.at (found->name.View ())->value = StoreText (value);
    else
    {
        // A shared list must not change, so the entry and those before it are built anew, from
        // back to front. In a, b, c, d a new value for c makes new entries for c, b and a, while d
        // is used again.
        std::vector<const Attribute*> before;
        for (const Attribute* each = list; each != found; each = each->next)
            before.push_back (each);
        list = NewAttribute (found->next, found->name, StoreText (value));
        for (auto each = before.rbegin (); each != before.rend (); ++each)
            list = NewAttribute (list, (*each)->name, (*each)->value);
        unused += (before.size () + 1) * sizeof (Attribute);
    }
    Waste (unused);
}

void CwSTreeNodes::SetAttributes (Place place, const Attribute* list)
{
    const std::size_t unused = sizeOf (nodes_[place].attributes);
    nodes_[place].attributes = list;
    // The index points into the old list and would find attributes the node no longer has.
    if (!longLists_.empty ())
        longLists_.erase (place);
    Waste (unused);
}

void CwSTreeNodes::Waste (std::size_t size)
{
    constexpr std::size_t tolerated = 0x10000;
    wasted_ += size;
    // Names that nodes share are counted for each of them, so the number of nodes has a say too.
    if (wasted_ > tolerated && wasted_ > used_ / 2 && wasted_ > 16 * Count ())
        MoveTexts ();
}

const Attribute* CwSTreeNodes::CopyList (const Attribute* source, CopiedLists& copied)
{
    if (!source)
        return nullptr;
    // Nodes that shared a list share its copy too, because a list already copied is found by its
    // old address.
    const Attribute*& copy = copied[source];
    if (copy)
        return copy;
    std::vector<const Attribute*> list;
    for (const Attribute* each = source; each; each = each->next)
        list.push_back (each);
    // The entries are made from the last to the first, as each needs its next one. The reference
    // into the map ends up at the head of the new list.
    for (; !list.empty (); list.pop_back ())
        copy = NewAttribute (copy, StoreName (list.back ()->name.View ()), StoreText (list.back ()->value.View ()));
    return copy;
}

// Only the attributes and a held value are taken over; the name and the children are up to the
// caller.
void CwSTreeNodes::CopyDetails (Place element, const Node& source, CopiedLists& copied)
{
    nodes_[element].attributes = CopyList (source.attributes, copied);
    if (source.kind == Node::TextHolder)
        HoldText (element, source.heldText.View ());
    else if (source.kind == Node::NumberHolder)
        HoldNumber (element, source.heldNumber);
}

void CwSTreeNodes::MoveTexts ()
{
    // The old pool lives until the end of the method, because the texts are still read from it.
    const auto old = std::exchange (pool_, newPool ());
    // These caches and indexes point into the old pool, so they have to be empty before the first
    // text is stored. The attribute indexes are built again when a search needs them.
    names_ = {};
    lists_ = {};
    longLists_.clear ();
    used_ = wasted_ = 0;
    CopiedLists lists;
    // The shared type lists go through the same map as those of the nodes. Both then get the same
    // new address, by which SetJsonType recognises them.
    for (const Attribute*& list : jsonTypes_)
        list = CopyList (list, lists);
    // The walk starts behind top, which has no text, and a stamp of 0 marks a place without a
    // node.
    for (Place place = 1; place < nodes_.End (); ++place)
        if (Node& node = nodes_[place]; node.stamp != 0)
        {
            node.text = node.IsText () ? StoreText (node.text.View ()) : StoreName (node.text.View ());
            node.attributes = CopyList (node.attributes, lists);
            if (node.kind == Node::TextHolder)
                node.heldText = StoreText (node.heldText.View ());
        }
}
