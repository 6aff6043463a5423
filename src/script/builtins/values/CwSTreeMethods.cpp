// The methods that scripts call on trees.
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSPathOf.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"
#include "script/value/CwSTree.h"

#include "base/CuFail.h"

namespace
{
using Handle = CwSTree::Handle;

CwSTree& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSTree> ();
}

bool returnHandles (CwSCall& call, const std::optional<std::vector<Handle>>& handles)
{
    CwSList& list = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Integer));
    if (!handles)
        return false;
    list.Reserve (handles->size ());
    for (const Handle handle : *handles)
        list.Add (CwSValue::Integer (handle));
    return true;
}

// In a JSON document attributes tell the types of the values, and are no texts of it.
bool isJson (const CwSTree& tree)
{
    const std::optional<std::string> type = tree.GetAttr (tree.GetRoot (), "DataType");
    return type == "Object" || type == "Array";
}

// For elements that are entries of a document: a failure also tells where the element stands.
template <class Result>
bool returnEntry (CwSCall& call, const std::optional<Result>& result)
{
    return result ? call.Return (result) : receiver (call).ElementPathError (call.Integer (0));
}
}

// --- nodes ---

bool Func_Tree_Clear (CwSCall& call)
{
    return receiver (call).Clear ();
}

bool Func_Tree_Clone (CwSCall& call)
{
    return receiver (call).CopyFrom (call[0].Get<CwSTree> ());
}

bool Func_Tree_DeleteNode (CwSCall& call)
{
    return receiver (call).DeleteNode (call.Integer (0));
}

bool Func_Tree_Insert (CwSCall& call)
{
    const std::string_view name = call.Text (0);
    const std::optional<Handle> node = receiver (call).InsertNode (
        name.empty () ? " " : name, std::nullopt, call.Integer (2), call.Integer (3, CwSTree::atEnd));
    const CwSMap* const attributes = call.Given<CwSMap> (1);
    return node && (!attributes || receiver (call).SetAttrs (*node, *attributes)) && call.Return (node);
}

bool Func_Tree_InsertNode (CwSCall& call)
{
    return call.Return (receiver (call).InsertNode (call.GivenText (0), call.GivenText (1), call.Integer (2),
                                                    call.Integer (3, CwSTree::atEnd)));
}

bool Func_Tree_InsertText (CwSCall& call)
{
    return call.Return (
        receiver (call).InsertNode (std::nullopt, call.Text (0), call.Integer (1), call.Integer (2, CwSTree::atEnd)));
}

bool Func_Tree_InsertPath (CwSCall& call)
{
    const std::int64_t type = call.Integer (1);
    if (type < 0 || type > 2)
        return CwSFailParameter ("iPathType", type);
    const auto pathType = static_cast<CwSTree::PathType> (type);
    const std::string path =
        pathType == CwSTree::PathType::File ? CwSPathOf (call.Text (0)) : std::string (call.Text (0));
    return returnHandles (call, receiver (call).InsertPath (path, pathType, call.Integer (2), call.Given<CwSMap> (3),
                                                            call.Given<CwSMap> (4), call.Bool (5)));
}

bool Func_Tree_Replace (CwSCall& call)
{
    constexpr unsigned everywhere = CwSTree::ReplaceNodeText | CwSTree::ReplaceAttrText;
    const std::optional<std::int64_t> mode = call.UInt32 (2);
    if (!mode)
        return false;
    unsigned flags = static_cast<unsigned> (*mode) & ~3u;
    if (*mode & 1)
        flags |= CwSTree::ReplaceCaseSensitive;
    if (!(flags & everywhere))
        flags |= isJson (receiver (call)) ? CwSTree::ReplaceNodeText : everywhere;
    return receiver (call).Replace (call.Integer (3), call.Text (0), call.Text (1), flags).has_value ();
}

bool Func_Tree_Sort (CwSCall& call)
{
    return receiver (call).Sort (call.Integer (0), (call.Bool (1, true) ? CwSTree::SortAscending : 0u) |
                                                       (call.Bool (2, true) ? CwSTree::SortRecursive : 0u));
}

// --- the way around ---

bool Func_Tree_GetRoot (CwSCall& call)
{
    return call.Return (receiver (call).GetRoot ());
}

bool Func_Tree_GetChild (CwSCall& call)
{
    return call.Return (receiver (call).GetFirstChild (call.Integer (0)));
}

bool Func_Tree_GetNext (CwSCall& call)
{
    return call.Return (receiver (call).GetNextSibling (call.Integer (0)));
}

bool Func_Tree_GetPrev (CwSCall& call)
{
    return call.Return (receiver (call).GetPrevSibling (call.Integer (0)));
}

bool Func_Tree_GetParent (CwSCall& call)
{
    return call.Return (receiver (call).GetParent (call.Integer (0)));
}

bool Func_Tree_GetChilds (CwSCall& call)
{
    CwSList& handles = call.result.Create<CwSList> (CwSTypeDesc::InitList (CwSType::Integer));
    return receiver (call).GetChildren (call.Integer (0), handles);
}

bool Func_Tree_GetVirtualNext (CwSCall& call)
{
    return call.Return (receiver (call).GetVirtualNext (call.Integer (0), call.Bool (1)));
}

bool Func_Tree_GetVirtualPrev (CwSCall& call)
{
    return call.Return (receiver (call).GetVirtualPrev (call.Integer (0), call.Bool (1)));
}

bool Func_Tree_IsValidNode (CwSCall& call)
{
    return call.ReturnBool (receiver (call).IsValidNode (call.Integer (0)));
}

// --- names, texts, attributes ---

bool Func_Tree_GetName (CwSCall& call)
{
    return call.Return (receiver (call).GetNodeName (call.Integer (0)));
}

bool Func_Tree_SetName (CwSCall& call)
{
    return receiver (call).SetNodeName (call.Integer (0), call.Text (1));
}

bool Func_Tree_GetText (CwSCall& call)
{
    return call.Return (receiver (call).GetNodeText (call.Integer (0)));
}

bool Func_Tree_SetText (CwSCall& call)
{
    return receiver (call).SetNodeText (call.Integer (0), call.Text (1));
}

bool Func_Tree_GetAttr (CwSCall& call)
{
    return receiver (call).GetAttrs (call.Integer (0), call.result.Create<CwSPair> ());
}

bool Func_Tree_SetAttr (CwSCall& call)
{
    return receiver (call).SetAttrs (call.Integer (0), call[1].Get<CwSMap> ());
}

bool Func_Tree_GetAttrVal (CwSCall& call)
{
    return call.Return (receiver (call).GetAttr (call.Integer (0), call.Text (1)));
}

bool Func_Tree_SetAttrVal (CwSCall& call)
{
    return receiver (call).SetAttr (call.Integer (0), call.Text (1), call.Text (2));
}

bool Func_Tree_SetAttrValRec (CwSCall& call)
{
    return receiver (call).SetAttrRecursive (call.Integer (0), call.Text (1), call.Text (2));
}

bool Func_Tree_GetChildText (CwSCall& call)
{
    return returnEntry (call, receiver (call).GetChildText (call.Integer (0)));
}

bool Func_Tree_SetChildText (CwSCall& call)
{
    return receiver (call).SetChildText (call.Integer (0), call.Text (1)) ||
           receiver (call).ElementPathError (call.Integer (0));
}

bool Func_Tree_GetTextAttr (CwSCall& call)
{
    return returnEntry (call, receiver (call).GetTextAttr (call.Integer (0), call.Text (1), call.GivenText (2)));
}

bool Func_Tree_SetTextAttr (CwSCall& call)
{
    return returnEntry (call, receiver (call).SetTextAttr (call.Integer (0), call.Text (1), call.Text (2)));
}

// --- search, comparison, text ---

bool Func_Tree_Find (CwSCall& call)
{
    constexpr std::int64_t any = 0xFFFFFFFF;
    const std::optional<std::int64_t> flags = call.UInt32 (5), fewest = call.UInt32 (6, any),
                                      most = call.UInt32 (7, any);
    if (!flags || !fewest || !most)
        return false;
    CwSTree::Criteria criteria {call.GivenText (0), call.GivenText (1), call.GivenText (2), call.GivenText (3),
                                static_cast<unsigned> (*flags)};
    if (*fewest != any)
        criteria.fewest = static_cast<std::uint32_t> (*fewest);
    if (*most != any)
        criteria.most = static_cast<std::uint32_t> (*most);
    return returnHandles (call, receiver (call).Find (call.Integer (4), criteria));
}

bool Func_Tree_GetDelta (CwSCall& call)
{
    const CwSTypeDesc recordType = CwSStructMan::Builtin ("ccTreeDelta");
    std::vector<std::string> compare;
    if (call.Has (2))
        for (const CwSValue& name : call[2].Get<CwSList> ().Values ())
            compare.emplace_back (name.GetString ());
    CwSList& records = call.result.Create<CwSList> (CwSTypeDesc::InitList (recordType));
    for (const CwSTree::Delta& delta :
         receiver (call).GetDelta (call[0].Get<CwSTree> (), call.Text (1), compare, call.Bool (3)))
    {
        CwSValue record;
        const std::span<CwSValue> members = record.Create<CwSStruct> (recordType).Values ();
        members[0].SetInteger (delta.oldNode);
        members[1].SetInteger (delta.newNode);
        for (const std::string& name : delta.attributes)
            members[2].Get<CwSList> ().AddString (name);
        records.Add (std::move (record));
    }
    return true;
}

bool Func_Tree_PlainString (CwSCall& call)
{
    const std::optional<std::int64_t> indent = call.UInt32 (0, 2), format = call.UInt32 (1);
    using Format = CwSTree::Format;
    return indent && format &&
           call.Return (receiver (call).PlainString (call.Integer (2), *indent,
                                                     *format == 1   ? Format::Xml
                                                     : *format == 2 ? Format::XmlText
                                                                    : Format::Text));
}

// --- JSON ---

namespace
{
unsigned jsonFlags (const CwSCall& call, std::size_t i)
{
    return static_cast<unsigned> (call.Integer (i));
}

const CwSValue none {};

const CwSValue& pathAt (const CwSCall& call, std::size_t i)
{
    return call.Has (i) ? call[i] : none;
}

// False after a message when a call names neither a path nor a node.
bool checkTarget (const CwSCall& call)
{
    return pathAt (call, 0).GetEffectiveType () != CwSType::Void || call.Has (1) ||
           CuFail (14761,
                   {"Bitte geben Sie einen Wert für einen der Parameter \"[*]\" und \"[*]\" an.",
                    "Please specify a value for one of the parameters \"[*]\" and \"[*]\"."},
                   "aPath", "iNode");
}
}

bool Func_Tree_JsonParse (CwSCall& call)
{
    return receiver (call).JsonParse (call.Text (0), jsonFlags (call, 1));
}

bool Func_Tree_JsonFormat (CwSCall& call)
{
    std::optional<CwSValue> text = receiver (call).JsonFormat (jsonFlags (call, 0));
    if (text)
        call.result = std::move (*text);
    return text.has_value ();
}

bool Func_Tree_JsonFindNode (CwSCall& call)
{
    return call.Return (
        receiver (call).JsonFindNode (pathAt (call, 0), jsonFlags (call, 2), call.Integer (1), call.Integer (3)));
}

bool Func_Tree_JsonGetAttr (CwSCall& call)
{
    if (!checkTarget (call))
        return false;
    const std::optional<Handle> node =
        receiver (call).JsonFindNode (pathAt (call, 0), jsonFlags (call, 2), call.Integer (1), call.Integer (3));
    if (!node || !receiver (call).JsonNodeToValue (*node, call.result, true))
        return false;
    if (!call.result.IsAny ())
        call.result.Wrap ();
    return true;
}

bool Func_Tree_JsonSetAttr (CwSCall& call)
{
    if (!checkTarget (call))
        return false;
    const std::optional<Handle> node = receiver (call).JsonFindNode (
        pathAt (call, 0), jsonFlags (call, 3) | CwSTree::JsonCreateMissing, call.Integer (1), 0);
    return node && receiver (call).JsonSetValue (*node, pathAt (call, 2));
}

bool Func_Tree_JsonGetType (CwSCall& call)
{
    const std::optional<CwSType> type = receiver (call).JsonGetType (call.Integer (0));
    return type && call.Return (static_cast<std::int64_t> (*type));
}

bool Func_Tree_JsonGetArraySize (CwSCall& call)
{
    const std::optional<Handle> first = receiver (call).GetFirstChild (call.Integer (0));
    return first && call.Return (receiver (call).CountSiblings (*first));
}

bool Func_Tree_JsonGetAttrNames (CwSCall& call)
{
    CwSList& names = call.result.Create<CwSMultiSz> ();
    std::optional<Handle> child = receiver (call).GetFirstChild (call.Integer (0));
    for (; child && *child != 0; child = receiver (call).GetNextSibling (*child))
        names.AddString (*receiver (call).GetNodeName (*child));
    return child.has_value ();
}
