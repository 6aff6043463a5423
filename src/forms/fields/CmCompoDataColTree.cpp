/*
 * Connects a column tree control with the form: what happens in the tree goes to the script's
 * handler, and the tree's nodes travel as the text of a TREE value. The nested Tree is the window
 * that MakeWindow creates; it passes its events and changes back to the control that owns it.
 * Events that the form starts itself take the same path through Fire, with the current node.
 * Searching compares the texts of the items, either as a whole or column by column.
 */
#include "forms/fields/CmCompoDataColTree.h"

#include "base/CuListText.h"
#include "base/CuStr.h"
#include "ui/state/CuTreeView.h"

#include <algorithm>

class CmCompoDataColTree::Tree : public CmScriptQtzColTreeCtrl
{
public:
    Tree (QWidget* parent, CmCompoDataColTree& control)
        : CmScriptQtzColTreeCtrl (parent, control.definition_, control.icons_), control_ (control)
    {
    }

    using CmScriptQtzColTreeCtrl::Event;

    // Without an answer from the handler the result is empty, which Validate passes on as "nothing
    // is wrong".
    std::string Fire (Event event) { return OnTreeEvent ({.event = event, .node = GetActNode ()}).value_or (""); }

protected:
    void OnContentChanged () override { control_.FireChanged (); }
    std::optional<std::string> OnTreeEvent (const TreeEvent& event) override
    {
        // A tree that has no field yet has nobody to report to, so its event ends here without an
        // answer.
        if (!control_.Field ())
            return {};
        return control_.owner_.CallDataOnColumnTreeEvent (
            control_, {static_cast<int> (event.event), event.node, event.id, event.startNode, event.isCopy});
    }

private:
    CmCompoDataColTree& control_;
};

QWidget* CmCompoDataColTree::MakeWindow (QWidget* parent, unsigned)
{
    return new Tree (parent, *this);
}

std::string CmCompoDataColTree::GetContent () const
{
    return On<Tree> (std::string (),
                     [] (Tree& tree)
                     {
                         // Messages of a failed conversion are kept from the user; the content is
                         // then an empty text.
                         const CuMsgSuppress quiet;
                         CwSValue value;
                         value.SetObject (static_cast<CwSTree*> (&tree.GetNodes ()));
                         return CwSValue::ConvertToType (ConvParseText, value, CwSType::String)
                                    ? std::string (value.GetString ())
                                    : std::string ();
                     });
}

void CmCompoDataColTree::SetContent (std::string_view text)
{
    On<Tree> (
        [text] (Tree& tree)
        {
            const CuMsgSuppress quiet;
            CwSValue value = CwSValue::String (text);
            // Empty text is not even converted. Like text that is no tree, it leads to a null
            // pointer for SetContent instead of a tree.
            const bool isTree =
                !text.empty () && CwSValue::ConvertToType (ConvParseText, value, CwSTypeDesc::InitTree ());
            tree.SetContent (isTree ? &value.Get<CwSTree> () : nullptr);
        });
}

void CmCompoDataColTree::FireInit ()
{
    On<Tree> ([] (Tree& tree) { tree.Fire (Tree::Event::Init); });
}

void CmCompoDataColTree::FireSelChanged ()
{
    On<Tree> ([] (Tree& tree) { tree.Fire (Tree::Event::SelectionChanged); });
}

void CmCompoDataColTree::FireSort ()
{
    On<Tree> (
        [] (Tree& tree)
        {
            // With 0 as the sort column no event is sent.
            if (tree.GetSortColumn () != 0)
                tree.Fire (Tree::Event::SortColumn);
        });
}

std::string CmCompoDataColTree::Validate ()
{
    return On<Tree> (std::string (), [] (Tree& tree) { return tree.Fire (Tree::Event::Validate); });
}

// ---- Searching

namespace
{
bool fits (const UiTreeItem& item, const CmCompoDataSearch& search)
{
    // The texts of an item are separated by tabs, and columns count from 0: in "Anna<tab>Berlin"
    // column 1 is "Berlin". A negative column, or one beyond the last text, does not match.
    const std::vector<std::string> texts = CuSplit (item.texts (), '\t');
    const auto holds = [&texts] (int column, std::string_view text)
    {
        const auto place = static_cast<std::size_t> (column);
        return column >= 0 && place < texts.size () && CuStrIStr (texts[place], text) != std::string::npos;
    };
    // Without columns and criteria the text is looked for in the whole item, tabs included.
    return search.criteria.empty () && search.columns.empty ()
               ? CuStrIStr (item.texts (), search.text) != std::string::npos
               : CuIsFound (search.text, search.columns, search.criteria, holds);
}
}

void CmCompoDataColTree::Find (const CmCompoDataSearch& search)
{
    On<CmScriptQtzColTreeCtrl> (
        [&search] (CmScriptQtzColTreeCtrl& control)
        {
            CuStuff::TreeFind (control.GetTree (), control.GetNodes ().FindNode (search.start), search.flags,
                               [&search] (const UiTreeItem& item) { return fits (item, search); });
        });
}
