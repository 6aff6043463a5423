// Sorting the nodes of a column tree: by their texts, by typed values, or as a function of the script says.
//
// The function may do anything, even remove nodes. So the order is found on a list of handles; the tree takes it over
// in the end, as far as the nodes are still there.
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuSort.h"
#include "base/CuStr.h"
#include "script/engine/CwScript.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"

#include <array>

// Sorts one list of sibling handles at a time. SortNodes creates a single Order, and SortChildren
// uses it for every level, so a failure in one list ends the whole job. Without a callback, each
// node's text and value are read once before sorting rather than for every comparison. The
// references it holds are valid only during SortNodes.
class CmScriptQtzColTreeCtrl::Order
{
public:
    Order (const CmScriptQtzTree& nodes, CwScript* engine, const CwSScriptFunction* callback,
           const SortRequest& request)
        : nodes_ (nodes), engine_ (engine), callback_ (callback), request_ (request)
    {
    }

    // False after a message.
    bool Sort (std::vector<Handle>& handles)
    {
        std::vector<Entry> entries;
        entries.reserve (handles.size ());
        // With a callback just the handles matter, and the texts are not read.
        for (const Handle handle : handles)
            entries.push_back (callback_ ? Entry {handle, {}, {}, false} : Read (handle));
        CuStableSort (entries.begin (), entries.end (),
                      [this] (const Entry& a, const Entry& b)
                      {
                          // After a failure all entries count as equal: the sort still runs to its
                          // end, but the script is not called again. The caller then discards the
                          // list.
                          const int order = hasFailed_ ? 0 : callback_ ? Ask (a.node, b.node) : Compare (a, b);
                          // Descending turns the test round instead of negating its result, so
                          // that two equal entries come before each other in neither direction. It
                          // applies to the callback's answers as well.
                          return request_.isExtended && request_.isDescending ? order > 0 : order < 0;
                      });
        std::ranges::transform (entries, handles.begin (), &Entry::node);
        return !hasFailed_;
    }

private:
    struct Entry
    {
        Handle node;
        std::string text;
        CwSValue value; // the text read as the column's type
        // False if the text could not be read as the type, or if no type other than String was
        // asked for; the texts are compared then.
        bool hasValue;
    };

    CwSType TypeOfColumn () const
    {
        // Columns count from 1: with two types, column 2 takes the second, while 0 and 3 fall back
        // to String. A negative number turns into a huge one here and falls back too.
        const std::size_t column = request_.column;
        return column > 0 && column <= request_.types.size () ? request_.types[column - 1] : CwSType::String;
    }

    Entry Read (Handle node) const
    {
        Entry entry {node, TextOf (node), {}, false};
        if (const CwSType type = TypeOfColumn (); request_.isExtended && type != CwSType::String)
        {
            // A text that does not fit the type is nothing to report; it merely leaves hasValue
            // false. As Integer, "9" comes before "10"; as texts it would be the other way round.
            const CuMsgSuppress quiet;
            entry.value.SetString (entry.text);
            entry.hasValue = CwSValue::ConvertToType (ConvParseText, entry.value, type);
        }
        return entry;
    }

    std::string TextOf (Handle node) const
    {
        // When types are given, the keys come from attributes such as "SortColumn2", which may
        // differ from what the column shows. Without types, the shown text of the column is used,
        // whose index starts at 0.
        if (request_.isExtended && !request_.types.empty ())
            return nodes_.GetAttr (node, "SortColumn" + std::to_string (request_.column)).value_or ("");
        const CmNodeItem* const item = nodes_.FindNode (node);
        if (!item)
            return {};
        if (!request_.isExtended)
            return item->texts ();
        return request_.column > 0 ? item->text (request_.column - 1) : std::string ();
    }

    static int Compare (const Entry& a, const Entry& b)
    {
        if (!a.hasValue || !b.hasValue)
            return CuStrICmp (a.text, b.text);
        const CuMsgSuppress quiet;
        // Values that cannot be compared count as equal.
        return a.value.Compare (b.value).value_or (0);
    }

    int Ask (Handle a, Handle b)
    {
        std::array arguments {CwSValue::Integer (a), CwSValue::Integer (b)};
        std::span<const CwSValue> used = arguments;
        // A simple sort passes the two handles as two arguments. An extended one passes a single
        // struct, which replaces the first argument; the span then covers that one alone.
        if (request_.isExtended)
        {
            const std::optional<CwSTypeDesc> type = engine_->Structs ().FindStruct ("DataColumnTreeSortEx");
            CwSStruct& data = arguments[0].Create<CwSStruct> (type.value_or (CwSTypeDesc ()));
            CwSValue tree;
            tree.SetObject (const_cast<CmScriptQtzTree*> (&nodes_), CwSType::Tree);
            data.SetMember ("trColumnTree", tree);
            data.SetMember ("iNode1", CwSValue::Integer (a));
            data.SetMember ("iNode2", CwSValue::Integer (b));
            data.SetMember ("iColumn", CwSValue::Integer (request_.column));
            used = used.first (1);
        }
        CwSValue result;
        if (engine_->CallScriptFunction (*callback_, used, result) &&
            CwSValue::ConvertToType (ConvParseText, result, CwSType::Integer))
            return (result.GetInteger () > 0) - (result.GetInteger () < 0);
        hasFailed_ = true;
        return 0;
    }

    const CmScriptQtzTree& nodes_;
    CwScript* const engine_;
    const CwSScriptFunction* const callback_;
    const SortRequest& request_;
    bool hasFailed_ = false;
};

bool CmScriptQtzColTreeCtrl::SortNodes (CwScript* engine, std::string_view callback, Handle parent,
                                        const SortRequest& request)
{
    const CwSScriptFunction* const function =
        engine && !callback.empty () ? engine->FindFunction (callback) : nullptr;
    // A callback that is named but cannot be found, also for want of an engine, stops here before
    // anything is moved.
    if (!callback.empty () && !function)
        return CuFail (12265, {"Unbekannte Funktion \"[*]\"", "Undefined function \"[*]\""}, callback);
    // Order refers to the node tree by plain reference, and a callback may let go of it; this
    // keeps it alive until the sort is over.
    const CwSRef<CmScriptQtzTree> keep = nodes_;
    Order order (*nodes_, engine, function, request);
    return SortChildren (parent, order, request.isRecursive);
}

bool CmScriptQtzColTreeCtrl::SortChildren (Handle parent, Order& order, bool isRecursive)
{
    std::vector<Handle> children;
    for (Handle child = parent ? nodes_->GetFirstChild (parent).value_or (0) : nodes_->GetRoot (); child;
         child = nodes_->GetNextSibling (child).value_or (0))
        children.push_back (child);
    // A single child needs no sorting, but the recursion below still goes into it.
    if (children.size () > 1)
    {
        if (!order.Sort (children))
            return false;
        // A callback may have removed some of these nodes, and the tree can order only those it
        // still has.
        std::erase_if (children, [&] (Handle child) { return !nodes_->IsValidNode (child); });
        if (!nodes_->SetChildOrder (parent, children))
            return false;
    }
    // Stops at the first failure; levels sorted before it keep their new order.
    return !isRecursive ||
           std::ranges::all_of (children, [&] (Handle child) { return SortChildren (child, order, true); });
}
