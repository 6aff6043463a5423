// What a tree consists of: nodes in a table of handles, linked by their places, and one pool for all their texts.
//
// A tree can have millions of nodes, most of them small: a node takes 40 bytes and no memory of its own. Most names and
// many texts have up to 7 letters, which lie in the node itself, where two of them are compared as numbers. Longer
// names are often the same, so they are stored once, as far as a small cache remembers them. A list of attributes never
// changes once it is made, so nodes can share one; a changed list is a new one. What is no longer used stays in the
// pool until there is more of it than of the rest; then all texts move to a new pool.
//
// The commonest element has a text as its only child. Where such elements come in great numbers, they hold the text, or
// the number that it stands for, in the place of their children; the child is made when somebody looks at it.
//
// Scripts often look up one child after the other, by its position or its name. Where there are many children, the
// first search makes an index, so that a loop over all takes time in proportion to their number, not to its square. The
// same holds for the attributes of one element: where there are many, it gets a list of its own, which does change.
//
// Nothing here checks or reports: that is the job of CwSTree. Nothing recurses, however deep a tree is.
#pragma once

#include "base/CuStr.h"
#include "script/value/CwSHandleTable.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class CwSTreeNodes
{
public:
    using Handle = std::int64_t;
    using Place = std::uint32_t;

    // The level above all roots is a node too, so that roots are children like others. As a result it means "none".
    static constexpr Place top = 0;

    // A text, or none. A short one lies in these 8 bytes themselves, with its length + 1 in the last of them; of a
    // longer one they hold the address in the pool, where that byte is 0.
    class Text
    {
    public:
        static constexpr std::size_t longestShort = 7;

        Text () noexcept = default;
        explicit Text (const char* data) noexcept : bits_ (reinterpret_cast<std::uintptr_t> (data)) {}
        static Text Short (std::string_view text) noexcept
        {
            // Without a loop: the first and the last letters, which may overlap.
            const std::size_t length = text.size ();
            const auto letters = [&]<class Letters> (Letters part, std::size_t from)
            {
                std::memcpy (&part, text.data () + from, sizeof part);
                return std::uint64_t (part) << 8 * from;
            };
            Text result;
            if (length >= 4)
                result.bits_ = letters (std::uint32_t (), 0) | letters (std::uint32_t (), length - 4);
            else if (length > 0)
                result.bits_ = letters (std::uint8_t (), 0) | letters (std::uint8_t (), length / 2) |
                               letters (std::uint8_t (), length - 1);
            result.bits_ |= std::uint64_t (length + 1) << lengthShift;
            return result;
        }

        explicit operator bool () const noexcept { return bits_; }
        bool IsShort () const noexcept { return bits_ >> lengthShift; }

        // A part of the Text, where it is short.
        std::string_view View () const& noexcept
        {
            if (IsShort ())
                return {reinterpret_cast<const char*> (&bits_), (bits_ >> lengthShift) - 1};
            if (!bits_)
                return {};
            const char* const data = reinterpret_cast<const char*> (static_cast<std::uintptr_t> (bits_));
            std::uint32_t length;
            std::memcpy (&length, data, sizeof length);
            return {data + sizeof length, length};
        }
        std::string_view View () const&& = delete;

        // What it takes in the pool.
        std::size_t PoolSize () const noexcept { return IsShort () ? 0 : View ().size (); }

        // True when both are the same short text, or lie at the same place.
        bool IsIdentical (Text other) const noexcept { return bits_ == other.bits_; }

    private:
        static_assert (std::endian::native == std::endian::little);
        static constexpr int lengthShift = 56;

        std::uint64_t bits_ = 0;
    };

    struct Attribute
    {
        const Attribute* next;
        Text name, value;
    };

    struct Node : CwSHandled
    {
        enum Kind : std::uint32_t
        {
            Element,
            TextNode,
            TextHolder, // an element whose child is not made yet
            NumberHolder
        };

        struct Children
        {
            Place first, last;
        };

        std::uint32_t parent : 29 = 0;
        std::uint32_t isCrowded : 1 = 0; // there is a Crowd for it
        std::uint32_t kind : 2 = Element;
        union // see ChildrenOf
        {
            Children children;
            Text heldText {};
            double heldNumber;
        };
        Place next = 0, previous = 0;
        Text text; // of a text node; the name of an element
        const Attribute* attributes = nullptr;

        bool IsText () const noexcept { return kind == TextNode; }
        std::string_view Name () const noexcept { return IsText () ? std::string_view () : text.View (); }
    };

    CwSTreeNodes ();

    const Node& operator[] (Place place) const noexcept { return nodes_[place]; }
    const Node::Children& ChildrenOf (Place parent) const
    {
        if (nodes_[parent].kind >= Node::TextHolder)
            MakeChild (parent);
        return nodes_[parent].children;
    }
    Place First (Place parent) const { return ChildrenOf (parent).first; }
    Place Last (Place parent) const { return ChildrenOf (parent).last; }

    std::size_t Count () const noexcept { return nodes_.Count () - 1; }

    Handle HandleOf (Place place) const noexcept { return place == top ? 0 : nodes_.HandleOf (place); }
    std::optional<Place> Find (Handle handle) const noexcept // never the top level
    {
        const std::optional<Place> place = nodes_.Find (handle);
        return place == top ? std::nullopt : place;
    }

    // The next node in document order among those below `under`, which is where a walk begins; then `top`. Behind also
    // leaves out what is below the given node.
    Place Next (Place place, Place under) const
    {
        const Place first = First (place);
        return first ? first : Behind (place, under);
    }
    Place Behind (Place place, Place under) const noexcept;
    Place DeepestLast (Place place) const;

    std::uint32_t CountChildren (Place parent) const;
    Place ChildAt (Place parent, std::uint32_t position) const; // from 1, and there must be as many
    std::uint32_t PositionOf (Place child) const;

    struct Named
    {
        Place first = top; // of that name; `top` for none
        bool hasNamesake = false;
    };
    Named FindNamed (Place parent, std::string_view name, bool caseSensitive = false) const;

    // The value of the first attribute of that name, without regard to case.
    const Text& GetAttribute (Place place, std::string_view name) const
    {
        static constinit const Text none;
        const Attribute* const found = FindAttribute (place, name);
        return found ? found->value : none;
    }

    // What the attribute DataType says of an element in a JSON document. Few elements there have other attributes, so
    // that all of a type share one list, and are known by it.
    enum class JsonType : std::uint8_t
    {
        None,
        Integer,
        Float,
        Bool,
        Array,
        Object,
        Null,
        Other
    };
    static constexpr std::array<std::string_view, 7> jsonTypeNames {"",      "Integer", "Float", "Bool",
                                                                    "Array", "Object",  "Null"};
    JsonType GetJsonType (Place element) const
    {
        const auto known = std::ranges::find (jsonTypes_, nodes_[element].attributes);
        return known == jsonTypes_.end () ? ReadJsonType (element) : JsonType (known - jsonTypes_.begin ());
    }
    bool SetJsonType (Place element, JsonType type); // false for a text, and where there are other attributes

    // Inserts a node behind `previous`, or as the first child.
    Place Insert (Place parent, Place previous, bool isText, Text text);
    Place Append (Place parent, bool isText, Text text) { return Insert (parent, Last (parent), isText, text); }
    void Remove (Place place); // with all that is below
    void SetOrder (Place parent, std::span<const Place> children);

    // Gives an element without children a text as its only child.
    void HoldText (Place element, std::string_view text)
    {
        nodes_[element].heldText = StoreText (text);
        nodes_[element].kind = Node::TextHolder;
    }
    void HoldNumber (Place element, double number)
    {
        nodes_[element].heldNumber = number;
        nodes_[element].kind = Node::NumberHolder;
    }
    // Gives an element a text or a number in place of the one that it holds; false for a text node, and for an element
    // whose children are made.
    bool SetOnlyText (Place place, std::string_view text);
    bool SetOnlyNumber (Place place, double number);
    std::optional<std::string> HeldText (Place element) const; // nothing where the child is made, or there is none

    Text StoreText (std::string_view text);
    Text StoreName (std::string_view name);

    // Setting texts and attributes may move all texts.
    void SetText (Place place, std::string_view text);
    void SetAttribute (Place place, std::string_view name, std::string_view value); // a new one comes first
    void SetAttributes (Place place, const Attribute* list);

    // A list of this attribute and those of another list; the same one as before if it is remembered.
    const Attribute* NewAttribute (const Attribute* next, Text name, Text value);

    // Gives an element the attributes of one in another tree, and what that one holds. What nodes shared there they
    // share here too.
    using CopiedLists = std::unordered_map<const Attribute*, const Attribute*>;
    void CopyDetails (Place element, const Node& source, CopiedLists& copied);

private:
    // What is known of many children.
    struct Crowd
    {
        // How many have names of one hash, and their places combined by XOR: of a single one that is its place.
        struct Namesakes
        {
            std::uint32_t count = 0;
            Place places = top;
        };
        std::unordered_map<std::size_t, Namesakes> names;
        std::uint32_t count = 0;

        Place reached = top; // the last one that was looked up by its position
        std::uint32_t position = 0;

        std::vector<Place> order; // of all, once going from one to the other has taken as long as making it
        std::uint32_t walked = 0;

        void ForgetOrder () noexcept
        {
            order.clear ();
            walked = 0;
        }

        void AddName (const Node& child, Place place);
        void RemoveName (const Node& child, Place place);
    };
    Crowd* KnownCrowd (Place parent) const noexcept;
    Crowd* CrowdOf (Place parent) const; // none for few children

    // The first attribute of each name in a long list.
    using AttributeIndex = std::unordered_map<std::string_view, Attribute*, CuNameHash, CuNameEqual>;
    const Attribute* FindAttribute (Place place, std::string_view name) const;
    AttributeIndex IndexAttributes (Place place) const; // gives the element a list that nobody shares

    JsonType ReadJsonType (Place element) const;

    void MakeChild (Place element) const; // which changes nothing that anybody could tell
    void* Allocate (std::size_t size, std::size_t alignment);
    Attribute* AddAttribute (const Attribute* next, Text name, Text value);
    const Attribute* CopyList (const Attribute* source, CopiedLists& copied);
    bool DropHeld (Place place);
    void Waste (std::size_t size);
    void MoveTexts ();

    CwSHandleTable<Node> nodes_;
    std::unique_ptr<std::pmr::monotonic_buffer_resource> pool_;
    std::array<Text, 32> names_ {};
    std::array<const Attribute*, 32> lists_ {};
    mutable std::array<const Attribute*, jsonTypeNames.size ()>
        jsonTypes_ {}; // lists of one attribute; none for no type
    std::size_t used_ = 0, wasted_ = 0;
    mutable std::unordered_map<Place, Crowd> crowds_; // by their parents
    mutable std::unordered_map<Place, AttributeIndex> longLists_;
};

static_assert (sizeof (CwSTreeNodes::Node) == 40);
