#include "dialogs/CmLangPane.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/icons.h"
#include "ui/state/CuTreeView.h"
#include "ui/trees/CuTreeMarks.h"

#include <algorithm>

namespace
{
constexpr int openFolder = 0, closedFolder = 1, star = 2, globe = 3;

void sortByName (UiTree& tree, UiTreeItem& group)
{
    tree.sortChildren (&group, [] (const UiTreeItem& a, const UiTreeItem& b)
                       { return CuStrICmp (a.text (), b.text ()) < 0; });
}
}

CmLangPane::CmLangPane (QWidget* parent, std::string_view favorites)
    : CmActionPane (parent, Button::Text), tree_ (std::make_unique<UiTree> (this))
{
    CuUseTreeMarks (*tree_);
    for (const int icon : {2350, 2348, 2346, 2354})
        tree_->images.push_back (platform::iconOf (icon));
    tree_->expanded = [] (UiTreeItem& item, bool isOpen)
    {
        if (item.image == openFolder || item.image == closedFolder)
            item.image = isOpen ? openFolder : closedFolder;
    };
    tree_->markClicked = [this] (UiTreeItem& item)
    {
        const bool on = item.mark != Checked;
        if (&item == any_)
            Tick (on, on);
        else
        {
            tree_->setMark (item, on ? Checked : Unchecked);
            if (!on)
                tree_->setMark (*any_, Unchecked);
        }
        TellChange ();
    };

    any_ = &Insert (
        nullptr, nullptr,
        CuPickText ({"Für alle Sprachen (auch nicht aufgeführte)", "Apply to all Languages (also not listed ones)"}),
        globe);
    any_->mark = Unchecked;
    favorites_ = &Insert (nullptr, nullptr, CuPickText ({"Favoriten", "Favorites"}), star);
    others_ = &Insert (nullptr, nullptr, CuPickText ({"Andere Sprachen", "Other Languages"}), closedFolder);
    for (const CuLanguage& language : CuLanguages ())
    {
        const bool isFavorite = CuStrIStr (favorites, language.code) != std::string_view::npos;
        Insert (isFavorite ? favorites_ : others_, &language, CuPickText (language.name), globe).mark = Unchecked;
    }
    sortByName (*tree_, *favorites_);
    sortByName (*tree_, *others_);
    SetView (*tree_);
    SetButtonText (CuPickText ({"Ak&tion", "Ac&tion"}));
}

CmLangPane::Item& CmLangPane::Insert (Item* group, const CuLanguage* language, std::string_view name, int image)
{
    auto item = std::make_unique<Item> ();
    item->setText (name);
    item->language = language;
    item->image = image;
    return static_cast<Item&> (*tree_->insert (group, std::move (item)));
}

void CmLangPane::OpenGroups ()
{
    const bool hasFavorites = favorites_->childCount () > 0;
    tree_->setOpen (*favorites_, hasFavorites);
    tree_->setOpen (*others_, !hasFavorites);
}

std::vector<CmLangPane::Item*> CmLangPane::Languages () const
{
    std::vector<Item*> items;
    for (const Item* const group : {favorites_, others_})
        for (int i = 0; i < group->childCount (); ++i)
            items.push_back (static_cast<Item*> (group->item (i)));
    return items;
}

void CmLangPane::TellChange () const
{
    if (changed)
        changed ();
}

void CmLangPane::Tick (bool all, bool each)
{
    tree_->setMark (*any_, all ? Checked : Unchecked);
    for (Item* const item : Languages ())
        tree_->setMark (*item, each ? Checked : Unchecked);
}

// ---- Values

void CmLangPane::SetLanguages (const std::vector<int>& languages)
{
    constexpr int primary = 0x3FF; // without the country
    Tick (languages.empty (), languages.empty ());
    for (const int language : languages)
        for (Item* const item : Languages ())
            if (item->language->id == (language & primary))
                tree_->setMark (*item, Checked);
    TellChange ();
}

std::optional<std::vector<int>> CmLangPane::GetLanguages () const
{
    std::vector<int> languages;
    if (any_->mark == Checked)
        return languages;
    for (const Item* const item : Languages ())
        if (item->mark == Checked)
            languages.push_back (item->language->id);
    return languages.empty () ? std::nullopt : std::optional (languages);
}

std::string CmLangPane::GetFavorites () const
{
    std::string codes;
    for (int i = 0; i < favorites_->childCount (); ++i)
        codes.append (codes.empty () ? "" : "|").append (static_cast<Item*> (favorites_->item (i))->language->code);
    return codes;
}

std::string CmLangPane::Summary () const
{
    const auto languages = GetLanguages ();
    if (!languages)
        return std::string (CuPickText ({"Es wurde keine Sprache ausgewählt", "No language has been selected"}));
    if (languages->empty ())
        return std::string (
            CuPickText ({"Alle (auch nicht aufgeführte Sprachen)", "All (also not listed languages)"}));
    return CuFormat (languages->size () == 1
                         ? CuText {"Es wurde eine Sprache ausgewählt", "One language has been selected"}
                         : CuText {"Es wurden [*] Sprachen ausgewählt", "[*] languages have been selected"},
                     languages->size ());
}

// ---- The menu

void CmLangPane::FillMenu (UiMenu& menu)
{
    const Item* const item = Current ();
    const auto add = [&] (Command command, const CuText& text, bool isEnabled = true)
    { menu.add (command, CuPickText (text))->setEnabled (isEnabled); };
    add (SelectAll, {"&Alle Sprachen auswählen", "&Select all languages"});
    add (DeselectAll, {"Alle Sprachen ab&wählen", "&Deselect all languages"});
    add (SelectFavorites, {"Alle &Favoriten auswählen", "Select all &Favorites"});
    menu.addLine ();
    add (AddFavorite, {"Zu den Favoriten &hinzufügen", "&Add to Favorites"}, item && item->parentItem () == others_);
    add (RemoveFavorite, {"Aus den Favoriten &entfernen", "&Remove from Favorites"},
         item && item->parentItem () == favorites_);
}

void CmLangPane::OnMenuCommand (int command)
{
    switch (command)
    {
    case SelectAll:
    case DeselectAll: Tick (false, command == SelectAll); break;
    case SelectFavorites:
        for (int i = 0; i < favorites_->childCount (); ++i)
            tree_->setMark (*favorites_->item (i), Checked);
        break;
    case AddFavorite: return Move (*Current (), *favorites_);
    case RemoveFavorite: return Move (*Current (), *others_);
    default: return;
    }
    TellChange ();
}

void CmLangPane::Move (Item& item, Item& group)
{
    Item& moved = Insert (&group, item.language, item.text (), item.image);
    moved.mark = item.mark;
    tree_->setOpen (group, true);
    tree_->setCurrentItem (&moved);
    delete &item;
    sortByName (*tree_, group);
    tree_->scrollToItem (&moved);
}
