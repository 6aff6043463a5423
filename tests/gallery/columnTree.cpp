// Column trees as forms show them: empty, filled, and with texts that are too long.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "platform/ui/text.h"
#include "ui/trees/CmScriptQtzColTreeCtrl.h"

#include <QHeaderView>
#include <QVBoxLayout>

namespace
{
using Tree = CmScriptColTreeCtrl;

// Returns a string of its own, so that callers can append to it, as fill does with the numbers of
// the workplaces.
std::string pick (const CuText& text)
{
    return std::string (CuPickText (text));
}

// Makes the abstract side of the control harmless for a picture: changes of the content and events
// of the tree lead to nothing, so no script is needed behind it.
class SampleTree : public CmScriptQtzColTreeCtrl
{
public:
    using CmScriptQtzColTreeCtrl::CmScriptQtzColTreeCtrl;

    // The texts of a node's columns stand in one string, separated by tabs. Without an attribute
    // the node gets none, and an attribute without a value gets "y". If the insertion yields no
    // handle, the result is 0, which is also the default for the parent.
    Handle Add (const CuText& texts, Handle parent = 0, const char* attribute = nullptr, const char* value = "y")
    {
        const Handle node = GetNodes ().InsertNode (CuPickText (texts), std::nullopt, parent).value_or (0);
        if (attribute)
            GetNodes ().SetAttr (node, attribute, value);
        return node;
    }

protected:
    void OnContentChanged () override {}
    std::optional<std::string> OnTreeEvent (const TreeEvent&) override { return std::nullopt; }
};

// Pictures differ in the options alone. The three titles have to match the three texts of a full
// row in fill and the three widths in show.
Tree::Definition definitionOf (std::uint64_t options)
{
    return {.options = options,
            .titles = {pick ({"Bezeichnung", "Name"}), pick ({"Standort", "Location"}), pick ({"Größe", "Size"})},
            .menu = {pick ({"&Öffnen||Eingabe", "&Open||Enter"}), "1"},
            .stretchColumns = {1}};
}

void fill (SampleTree& tree, bool isLong)
{
    const auto servers = tree.Add ({"Server", "Servers"}, 0, "Type", "1");
    tree.Add ({"Dateiserver\tHamburg, Rechenzentrum\t12 TB", "File server\tHamburg, data centre\t12 TB"}, servers,
              "Selected");
    tree.Add ({"Druckserver\tBerlin\t500 GB", "Print server\tBerlin\t500 GB"}, servers);
    // The tab at the end leaves the third column of this row empty.
    const auto desks = tree.Add ({"Arbeitsplätze\t2. Stock\t", "Workplaces\tSecond floor\t"}, 0, "Type", "1");
    if (isLong)
        tree.Add (
            {"Arbeitsplatz der Abteilung für Öffentlichkeitsarbeit und Veranstaltungen\tNebengebäude, dritter "
             "Stock, am Ende des Ganges links\tnoch nicht festgelegt",
             "Workplace of the department of public relations and events\tAnnexe, third floor, at the end of the "
             "corridor on the left\tnot settled yet"},
            desks);
    // Three short rows, or twelve together with the long one. For i = 2 the English row becomes
    // "Workplace 2", "2.2" and "64 GB", and it is the one row whose ColText differs from "0".
    for (int i = 1; i <= (isLong ? 12 : 3); ++i)
    {
        const std::string name =
            pick ({"Arbeitsplatz ", "Workplace "}) + std::to_string (i) + "\t2." + std::to_string (i);
        tree.Add (name + "\t64 GB", desks, "ColText", i == 2 ? "2171571" : "0");
    }
    // Runs after the children are in, so that icons and expansion are set on parents that already
    // have them.
    for (const auto node : {servers, desks})
    {
        tree.GetNodes ().UpdateNodeIcons (*tree.GetNodes ().FindNode (node));
        tree.SetNodeState (node, SampleTree::NodeState::Expanded, false);
    }
    tree.SelectNode (desks);
    tree.GetNodes ().SelectPending ();
}

// For contents, 0 leaves the tree empty, 1 fills in short texts, and 2 adds the texts that are too
// long for their columns.
void show (const GalleryPicture::Shot& shot, std::uint64_t options, int contents, QSize size = {560, 260})
{
    QWidget window;
    auto* const column = new QVBoxLayout (&window);
    // The window is the parent and deletes the tree when it goes out of scope, which is after the
    // shot.
    auto* const tree = new SampleTree (&window, definitionOf (options));
    tree->GetTree ().setAccessibleName (QStringLiteral ("Tree"));
    column->addWidget (tree);
    const int widths[] = {200, 100, 90};
    tree->SetHeader (widths, true, false);
    if (contents > 0)
        fill (*tree, contents > 1);
    window.resize (size);
    window.show ();
    tree->setFocus ();
    // An empty tree has no node to show the focus on, so with sortable columns the header takes it
    // over from the tree.
    if (options & Tree::SortColumns && contents == 0)
        tree->GetTree ().header ()->setFocus ();
    shot (UiWindow (&window));
}

const GalleryPicture pictures[] = {
    {"column-tree", [] (auto& shot) { show (shot, Tree::SelectAllNodes | Tree::SortColumns, 1); }},
    {"column-tree-empty", [] (auto& shot) { show (shot, Tree::SortColumns, 0); }},
    {"column-tree-long",
     [] (auto& shot) { show (shot, Tree::SelectAllNodes | Tree::OneNodePerParent | Tree::CompactButton, 2); }},
    {"column-tree-plain", [] (auto& shot) {
         show (shot, Tree::NoGrid | Tree::NoButtons, 1, {400, 200});
     }}};
}
