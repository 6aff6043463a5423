// TREE: nodes in order, as in an XML document. Elements have a name, attributes and children; text nodes have a text.
//
// Scripts name nodes by handles, see CwSHandleTable: no number that a script brings can reach a node that is gone, or a
// node of another tree. 0 is the level above the roots where a parent is asked for, and "none" as a result.
//
// Every change goes through the virtual operations, so that a class which shows a tree on the screen sees them all.
// Those that fail have reported why; what they changed before stays.
#pragma once

#include "script/value/CwSList.h"
#include "script/value/CwSMap.h"
#include "script/value/CwSTreeNodes.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwSTree : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::Tree;

    using Handle = CwSTreeNodes::Handle;
    using Place = CwSTreeNodes::Place;

    // Where to insert among the children; any other value is the node to insert behind.
    static constexpr Handle atEnd = 1, atStart = 2;

    enum ReplaceFlag : unsigned
    {
        ReplaceCaseSensitive = 0x1000,
        ReplaceNodeText = 0x2000,
        ReplaceAttrText = 0x4000
    };
    enum SortFlag : unsigned
    {
        SortAscending = 1,
        SortRecursive = 2
    };

    // --- changes ---

    virtual bool Clear ();

    // A node has a name or a text; without either it gets a blank as its name.
    virtual std::optional<Handle> InsertNode (std::optional<std::string_view> name,
                                              std::optional<std::string_view> text, Handle parent = 0,
                                              Handle after = atEnd);
    virtual bool DeleteNode (Handle node);
    virtual bool SetNodeName (Handle node, std::string_view name);
    virtual bool SetNodeText (Handle node, std::string_view text);
    virtual bool SetAttr (Handle node, std::string_view name, std::string_view value);
    virtual bool SetAttrs (Handle node, const CwSMap& attributes); // a map of texts
    virtual std::optional<std::int64_t> Replace (Handle start, std::string_view find, std::string_view replacement,
                                                 unsigned flags);
    virtual bool Sort (Handle parent, unsigned flags);

    virtual bool SetChildOrder (Handle parent, std::span<const Handle> first); // the others follow

    bool SetAttrRecursive (Handle start, std::string_view name, std::string_view value);
    std::optional<bool> RemoveAttr (Handle node, std::string_view name);

    // Copies a node of a tree, and the siblings behind it, with all that is below them.
    bool CopySubtree (const CwSTree& source, Handle node, Handle parent);
    bool CopyFrom (const CwSTree& source);

    // --- reading; nothing after a message, for a handle that is not valid ---

    Handle GetRoot () const noexcept { return nodes_.HandleOf (nodes_.First (CwSTreeNodes::top)); }
    std::optional<Handle> GetFirstChild (Handle node) const;
    std::optional<Handle> GetNextSibling (Handle node) const;
    std::optional<Handle> GetPrevSibling (Handle node) const;
    std::optional<Handle> GetParent (Handle node) const;
    std::optional<std::string> GetNodeName (Handle node) const; // empty for a text node
    std::optional<std::string> GetNodeText (Handle node) const; // empty for an element
    std::optional<std::string> GetAttr (Handle node, std::string_view name) const;
    bool GetAttrs (Handle node, CwSMap& attributes) const;
    bool GetChildren (Handle node, CwSList& handles) const;
    std::int64_t CountSiblings (Handle node) const; // from this node on
    bool IsValidNode (Handle node) const noexcept;

    // In document order. At the end, 0 or, with `wrap`, the other end; `wrapped` tells that.
    std::optional<Handle> GetVirtualNext (Handle node, bool wrap, bool* wrapped = nullptr) const;
    std::optional<Handle> GetVirtualPrev (Handle node, bool wrap, bool* wrapped = nullptr) const;

    // --- elements that hold a text only ---

    // The text of the only child, none without a child. False, after a message, for more children or an element.
    bool GetSingleText (Handle node, std::optional<std::string>& text) const;
    bool SetSingleText (Handle node, std::string_view text);

    std::optional<std::string> GetChildText (Handle element) const;
    bool SetChildText (Handle element, std::string_view text); // in place of all children

    // The text of the child element of that name.
    std::optional<std::string> GetTextAttr (Handle parent, std::string_view name,
                                            std::optional<std::string_view> otherwise) const;
    std::optional<Handle> SetTextAttr (Handle parent, std::string_view name, std::string_view text);

    // Adds to a message where the node stands; always false.
    bool ElementPathError (Handle node) const;

    // --- search, comparison, paths ---

    enum FindFlag : unsigned
    {
        FindRecursive = 1,
        FindPatternAttrVal = 2,
        FindPatternText = 4,
        FindPatternElemName = 8,
        FindPatternAttrName = 0x10,
        FindRegExpAtl = 0x20,
        FindRegExpEcma = 0x40,
        FindCaseSensitive = 0x80,
        FindContainsAttrVal = 0x100,
        FindContainsText = 0x200,
        FindContainsElemName = 0x400,
        FindContainsAttrName = 0x800
    };
    struct Criteria
    {
        std::optional<std::string_view> element, attribute, value, text;
        unsigned flags = 0;
        std::optional<std::uint32_t> fewest, most;
    };
    std::optional<std::vector<Handle>> Find (Handle parent, const Criteria& criteria) const;

    // What differs from an older version of this tree, in document order.
    struct Delta
    {
        Handle oldNode, newNode;             // 0 for none
        std::vector<std::string> attributes; // that differ; an empty name stands for that of the element
    };
    std::vector<Delta> GetDelta (const CwSTree& old, std::string_view idAttribute,
                                 std::span<const std::string> compare, bool caseSensitive) const;

    enum class PathType
    {
        File,
        Registry,
        List
    };
    // The nodes along a path. Missing ones are made, with the given attributes, unless it is only a test.
    std::optional<std::vector<Handle>> InsertPath (std::string_view path, PathType pathType, Handle parent,
                                                   const CwSMap* innerAttributes, const CwSMap* lastAttributes,
                                                   bool testOnly);

    // --- JSON ---

    // Every value is an element. Its attribute DataType names the kind, none means a text; members are named children,
    // elements of an array are children named "elem", and a single text child holds what is written.
    enum JsonTextMode : unsigned
    {
        JsonPlainText = 1,
        JsonUtf8 = 2
    };
    enum JsonFlag : unsigned
    {
        JsonOptional = 1,
        JsonCaseInsensitive = 2,
        JsonCreateMissing = 0x40000000
    };
    bool JsonParse (std::string_view text, unsigned mode);
    std::optional<CwSValue> JsonFormat (unsigned mode) const; // a text

    // A path is VOID, a name, a position from 1, or a list of both. 0 when the node is missing and may be.
    std::optional<Handle> JsonFindNode (const CwSValue& path, unsigned flags, Handle start,
                                        std::int64_t requiredType);
    bool JsonNodeToValue (Handle node, CwSValue& value, bool addContext) const;
    bool JsonSetValue (Handle node, const CwSValue& value);
    std::optional<CwSType> JsonGetType (Handle node) const;
    bool JsonPathError (Handle node, std::span<const CwSValue> steps = {}) const; // always false

    // --- texts ---

    enum class Format
    {
        Text,
        Xml,
        XmlText // without escapes
    };
    std::optional<std::string> PlainString (Handle start, std::size_t indent, Format format) const;

    // The text that can be read back, and its reader: null after a message.
    std::optional<std::string> GetText () const override;
    static CwSTree* ParseTreeValue (std::string_view text);

    std::optional<std::string> GetPlainText () const override { return PlainString (0, 2, Format::Text); }
    CwSRefVar* MakeCopy () const override;
    std::optional<int> CompareTo (const CwSRefVar& other) const override;

private:
    // The node of a handle, the top level for 0; nothing after a message.
    std::optional<Place> GetNode (Handle handle) const
    {
        const std::optional<Place> place = nodes_.Find (handle);
        return place ? place : GetOtherNode (handle);
    }
    std::optional<Place> GetOtherNode (Handle handle) const;
    std::optional<Place> GetElement (Handle handle) const; // no text node
    std::optional<Handle> GetNeighbour (Handle node, Place CwSTreeNodes::Node::*link) const;
    std::vector<Place> ChildrenOf (Place parent) const;
    std::optional<Place> FindOnlyChild (Place parent, std::string_view name) const; // the top level for none
    bool DeleteChildren (Place parent);

    using JsonType = CwSTreeNodes::JsonType;
    bool ReadJsonNode (Place place, CwSValue& value, bool& addContext) const;
    bool ReadJsonValue (Place place, CwSValue& value, bool& addContext) const;
    bool SetJsonValue (Place place, const CwSValue& value);
    bool SetJsonArray (Place place, const CwSList& list);
    bool SetJsonType (Place place, JsonType type);
    bool HasJsonType (Handle node, std::string_view required, bool orNull) const;
    std::optional<Place> AppendElement (Place parent, std::string_view name);
    std::optional<Place> JsonFollow (std::span<const CwSValue> steps, unsigned flags, Place place);
    std::optional<Place> JsonFindPosition (Place parent, std::int32_t position, bool create);
    std::optional<Place> JsonFindMember (Place parent, std::string_view name, unsigned flags);

    // True when nobody watches the changes, so that there may be shorter ways.
    bool IsPlain () const noexcept;

    CwSTreeNodes nodes_;
};
