/*
 * Fills menus from an escaped list of pairs and turns the chosen command back into the text for
 * the form's handler. The list is split whenever the menu opens, and a choice is looked up in that
 * split copy. The second class has a fixed menu that clears or resets one page or all.
 */
#include "forms/form/CmCompoDataMenuButton.h"

#include "base/CuListText.h"
#include "base/CuText.h"

#include <algorithm>

QWidget* CmCompoDataMenuButton::MakeWindow (QWidget* parent, unsigned)
{
    auto* const button = new CmMenuButton (
        parent, "", nullptr, [this] (int command) { OnChosen (command); }, this);
    // Left empty here, as OnMenuButton fills it at each opening.
    button->SetMenu (new UiMenu (button));
    return button;
}

void CmCompoDataMenuButton::SetMenuButtonIcon (const QIcon& icon)
{
    On<CmMenuButton> ([&icon] (CmMenuButton& button) { button.SetIcon (icon); });
}

void CmCompoDataMenuButton::ShowMenuAt (QPoint place)
{
    On<CmMenuButton> ([place] (CmMenuButton& button) { button.ShowMenuAt (place); });
}

void CmCompoDataMenuButton::OnMenuButton (CmMenuButton&, UiMenu& menu)
{
    menu.clear ();
    shown_ = CuSplitEscaped (text_, '|', '\\');
    // "Red|r|Blue|b" gives two items; a last text without a partner is dropped. Separators count
    // as items too, which matters for the numbers in marked_.
    for (int item = 0; item < static_cast<int> (shown_.size ()) / 2; ++item)
        if (const std::string& text = shown_[static_cast<std::size_t> (item) * 2]; text.empty ())
            menu.addLine ();
        else
        {
            menu.add (item + 1, text);
            menu.check (item + 1, std::ranges::find (marked_, item) != marked_.end ());
        }
}

void CmCompoDataMenuButton::OnChosen (int command)
{
    // Item i has command i + 1 and its handler text at 2i + 1, so command 2 reads place 3, the "b"
    // above. Command 0 wraps to a huge number and fails the comparison.
    if (const auto place = static_cast<std::size_t> (command) * 2 - 1; place < shown_.size ())
        owner_.CallDataOnCustomAction (field_, std::string (shown_[place])); // whose handler may open the menu anew
}

QWidget* CmCompoDataMenuButtonStd::MakeWindow (QWidget* parent, unsigned)
{
    constexpr int currentPage = 1, allPages = 2;
    auto* const button =
        new CmMenuButton (parent, "", nullptr,
                          [this] (int command)
                          {
                              // The page is asked for at the time of the choice. In a form without
                              // pages CurrentPage gives AllPages, so both commands do the same.
                              const int page = command == currentPage ? owner_.CurrentPage () : CmCompoData::AllPages;
                              isDefaults_ ? owner_.ResetFields (page) : owner_.ClearFields (page);
                          });
    auto* const menu = new UiMenu (button);
    menu->add (currentPage, CuPickText (isDefaults_ ? CuText {"Aktuelle &Seite auf Vorgabewerte setzen",
                                                              "Reset &current page to default values"}
                                                    : CuText {"Aktuelle &Seite löschen", "Clear &current page"}));
    menu->add (allPages, CuPickText (isDefaults_ ? CuText {"&Alle Seiten auf Vorgabewerte setzen",
                                                           "Reset &all pages to default values"}
                                                 : CuText {"&Alle Seiten löschen", "Clear &all pages"}));
    button->SetMenu (menu);
    return button;
}
