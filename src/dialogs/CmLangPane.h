// Languages to tick, those that are needed often before the others.
#pragma once

#include "platform/ui/UiTree.h"
#include "text/CuLanguageTable.h"
#include "ui/trees/CmActionPane.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CmLangPane : public CmActionPane
{
public:
    // The codes of the favorites, with "|" between them.
    CmLangPane (QWidget* parent, std::string_view favorites);

    // Numbers of languages; an empty list means all, also those that are not shown.
    void SetLanguages (const std::vector<int>& languages);
    std::optional<std::vector<int>> GetLanguages () const; // nothing where none is ticked

    std::string GetFavorites () const;
    void OpenGroups (); // as they are at the first time
    std::string Summary () const;
    UiTree& Tree () const { return *tree_; }

    std::function<void ()> changed;

protected:
    void FillMenu (UiMenu& menu) override;
    void OnMenuCommand (int command) override;

private:
    enum Command
    {
        SelectAll = 1,
        DeselectAll,
        SelectFavorites,
        AddFavorite,
        RemoveFavorite
    };
    struct Item : UiTreeItem
    {
        const CuLanguage* language = nullptr;
    };

    Item& Insert (Item* group, const CuLanguage* language, std::string_view name, int image);
    Item* Current () const { return static_cast<Item*> (tree_->current ()); }
    std::vector<Item*> Languages () const;
    void Tick (bool all, bool each);
    void Move (Item& item, Item& group);
    void TellChange () const;

    std::unique_ptr<UiTree> tree_;
    Item *any_ = nullptr, *favorites_ = nullptr, *others_ = nullptr;
};
