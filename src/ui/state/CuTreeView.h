// Walking trees, and finding their items again by path: the texts from the top down to the item.
//
// A path of several texts is written as an escaped list with "|", so that texts may hold any character. Older stored
// paths separate them by the character 1.
#pragma once

#include "platform/ui/UiTree.h"

#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace CuStuff
{
// From the root down, with the separator between two texts unless one of them has it there already.
std::string TreeItemPath (const UiTreeItem& item, char separator = 0);

// From below `top`, or from the root, as an escaped list.
std::string TreeItemPathList (const UiTreeItem* top, const UiTreeItem& item);

// The path lists of all open items below `top`, or in the whole tree, the last one first.
std::vector<std::string> TreeCollectExpanded (const UiTree& tree, const UiTreeItem* top);

// None where one of the texts has no item.
UiTreeItem* TreeFindPath (const UiTree& tree, UiTreeItem* top, std::string_view pathList);
UiTreeItem* TreeFindPathChain (const UiTree& tree, UiTreeItem* top, std::string_view path);

void TreeSelectPath (UiTree& tree, std::string_view path, char separator);

enum class TreeAction
{
    Collapse = 1,
    Expand = 2,
    Toggle = 3
};
void TreeExpandNode (UiTree& tree, UiTreeItem& item, TreeAction action);

// All items below, children before their parent; no item: the whole tree.
void TreeExpandAll (UiTree& tree, UiTreeItem* item, TreeAction action, bool includeItem = false);

// The selection moves to the next item, the one before or the parent. A parent without children is closed.
void TreeDeleteItem (UiTree& tree, UiTreeItem& item);

// In the order of the tree, from the last item to the first and back; `wrapped` tells of that.
UiTreeItem* TreeNextItem (const UiTree& tree, const UiTreeItem& item, bool& wrapped);
UiTreeItem* TreePrevItem (const UiTree& tree, const UiTreeItem& item, bool& wrapped);

// Directories before the others, by name; no parent: the whole tree.
void TreeSort (UiTree& tree, UiTreeItem* parent, const std::function<bool (const UiTreeItem&)>& isDirectory);

// Selects the next item that fits, or none, with the flags of CuFindCursor. The search goes through the tree as it
// stands on the screen when all is open. `start` is looked at; without one, the search begins behind the current item.
void TreeFind (UiTree& tree, UiTreeItem* start, unsigned flags, const std::function<bool (const UiTreeItem&)>& fits);

// Lets the root's children be fetched anew.
void TreeRefreshRoot (UiTree& tree);

// The given columns share what the others leave of the width, each with 50 pixels at least. Without any, a single
// column takes it all.
void StretchColumns (UiTree& tree, std::span<const int> columns);
}

// Builds a tree of paths such as directories: an item's parents are made when they are missing.
class CuTreePathIndex
{
public:
    // Network paths begin with two separators, which stay.
    CuTreePathIndex (UiTree& tree, char separator, bool hasNetworkPaths)
        : tree_ (tree), separator_ (separator), hasNetworkPaths_ (hasNetworkPaths)
    {
    }

    using Inserted = std::function<void (UiTreeItem& item, std::string_view text)>;
    UiTreeItem* Insert (std::string_view path, int image, int openImage, const Inserted& inserted = {},
                        bool* isNew = nullptr);

private:
    std::string_view normalise (std::string_view path) const;

    UiTree& tree_;
    char separator_;
    bool hasNetworkPaths_;
    std::unordered_map<std::string, UiTreeItem*> items_; // by path in lower case
};
