// Column trees, for handlers. Three functions work on the tree whose event is being handled, the others on a field.
#include "forms/fields/CmCompoDataColTree.h"
#include "forms/functions/CmCompoDataCall.h"

namespace
{
using namespace CmCompoDataCall;
using Tree = CmScriptQtzColTreeCtrl;

template <class Work>
bool onTree (CwSCall& call, std::optional<std::string_view> name, const Work& work)
{
    return onNamedField (call, name, anywhere, {CwSetVarItemKind::ColumnTree},
                         [&work] (const CmCompoData&, const CmCompoDataField& field)
                         { return work (*static_cast<CmCompoDataColTree*> (field.Main ())->GetControl ()); });
}

template <class Work>
bool onEvent (CwSCall& call, const Work& work)
{
    return onForm (call, bitOf (CmCompoDataEvent::ColumnTreeEvent),
                   [&] (const CmCompoData& form)
                   {
                       work (*form.CurrentTree ());
                       return true;
                   });
}

// An empty name means the current variable here.
std::optional<std::string_view> nameOrCurrent (const CwSCall& call)
{
    const std::string_view name = call.Text (0);
    return name.empty () ? std::nullopt : std::optional (name);
}
}

bool Func_DataColumnTree_GetNodeState (CwSCall& call)
{
    return onEvent (call, [&call] (const Tree& tree)
                    { call.result.SetInteger (static_cast<int> (tree.GetNodeState (call.Integer (0)))); });
}

bool Func_DataColumnTree_SelectNode (CwSCall& call)
{
    return onEvent (call, [&call] (Tree& tree) { tree.SelectNode (call.Integer (0)); });
}

bool Func_DataColumnTree_SetNodeState (CwSCall& call)
{
    return onEvent (call,
                    [&call] (Tree& tree)
                    {
                        const bool opens = call.Integer (1) == static_cast<int> (Tree::NodeState::Expanded);
                        tree.SetNodeState (call.Integer (0),
                                           opens ? Tree::NodeState::Expanded : Tree::NodeState::Collapsed,
                                           call.Bool (2));
                    });
}

bool Func_DataColumnTree_GetTree (CwSCall& call)
{
    return onTree (call, textAt (call, 0),
                   [&call] (const Tree& tree)
                   {
                       call.result.SetObject (static_cast<CwSTree*> (&tree.GetNodes ()));
                       return true;
                   });
}

bool Func_DataColumnTree_GetActNode (CwSCall& call)
{
    return onTree (call, textAt (call, 0),
                   [&call] (const Tree& tree)
                   {
                       call.result.SetInteger (tree.GetActNode ());
                       return true;
                   });
}

bool Func_DataColumnTree_GetSortColumn (CwSCall& call)
{
    return onTree (call, nameOrCurrent (call),
                   [&call] (const Tree& tree)
                   {
                       call.result.SetInteger (tree.GetSortColumn ());
                       return true;
                   });
}

bool Func_DataColumnTree_LoadState (CwSCall& call)
{
    return onTree (call, textAt (call, 0),
                   [] (Tree& tree)
                   {
                       tree.LoadStateQuiet ();
                       return true;
                   });
}

bool Func_DataColumnTree_SetHeader (CwSCall& call)
{
    return onTree (call, textAt (call, 1),
                   [&call] (Tree& tree)
                   {
                       tree.SetHeader (numbersAt (call, 0), call.Bool (2), call.Bool (3));
                       return true;
                   });
}

bool Func_DataColumnTree_Sort (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       return tree.SortNodes (call.engine, call.Text (0), call.Integer (1),
                                              {.isRecursive = call.Bool (2), .types = {}});
                   });
}

bool Func_DataColumnTree_SortEx (CwSCall& call)
{
    constexpr unsigned recursive = 1, descending = 2;
    return onTree (call, nameOrCurrent (call),
                   [&call] (Tree& tree)
                   {
                       const auto flags = static_cast<unsigned> (call.Integer (4));
                       Tree::SortRequest request {.isExtended = true,
                                                  .isRecursive = (flags & recursive) != 0,
                                                  .isDescending = (flags & descending) != 0,
                                                  .column = static_cast<int> (call.Integer (3, 1)),
                                                  .types = {}};
                       for (const int code : numbersAt (call, 5))
                       {
                           const auto type = static_cast<CwSType> (code);
                           using enum CwSType;
                           constexpr CwSType sortable[] = {String, Integer, Float,     Date,     Time,      Version,
                                                           Bool,   Binary,  IpAddress, DateTime, IpAddress6};
                           if (std::ranges::find (sortable, type) == std::end (sortable))
                               return CuFail (
                                   handlerError,
                                   {"Der Typ \"[*]\" kann nicht für die Sortierung einer Spalte verwendet werden.",
                                    "The type \"[*]\" cannot be used to sort a column."},
                                   GetContainerKeyword (type));
                           request.types.push_back (type);
                       }
                       return tree.SortNodes (call.engine, call.Text (1), call.Integer (2), request);
                   });
}

bool Func_DataColumnTree_LockWnd (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       tree.LockRedraw (call.Bool (0));
                       return true;
                   });
}

bool Func_DataColumnTree_SetTimer (CwSCall& call)
{
    return onTree (call, {},
                   [&call] (Tree& tree)
                   {
                       tree.SetScriptTimer (static_cast<int> (call.Integer (0)));
                       return true;
                   });
}
