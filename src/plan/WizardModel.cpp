/*
 * Finds pages and actions by id and decides whether a scripted wizard fits the limits of the
 * window. Check works in stages: the parts that must exist, then the counts and separators, then
 * OrderPages for the references and the common order, and last the button ids. A failed stage ends
 * it, so the later ones can build on what the earlier ones have proved. Check also changes the
 * model: it clears the separator of the last action and replaces the list of pages, so pointers
 * into that list have to be fetched again afterwards.
 */
#include "plan/WizardModel.h"

#include "base/CuFail.h"

#include <algorithm>
#include <cstdlib>

bool WizardAction::Has (const WizardPage& page) const noexcept
{
    return std::ranges::any_of (pages, [&] (const std::string& id) { return CuStrIEqual (id, page.id); });
}

// Searches from the front, so of equal ids the first in the current order wins. The pointer goes
// into the vector and lasts only until pages are added or the vector is replaced.
WizardPage* WizardModel::FindPage (std::string_view id) noexcept
{
    const auto found = std::ranges::find_if (pages, [&] (const auto& page) { return CuStrIEqual (page.id, id); });
    return found == pages.end () ? nullptr : &*found;
}

WizardAction* WizardModel::FindAction (std::string_view id) noexcept
{
    const auto found =
        std::ranges::find_if (actions, [&] (const auto& action) { return CuStrIEqual (action.id, id); });
    return found == actions.end () ? nullptr : &*found;
}

// ---- What the window can show

namespace
{
// The limit itself is still allowed: with maxActions, 40 actions pass and 41 fail.
bool checkCount (int id, const CuText& message, std::size_t count, std::size_t most)
{
    return count <= most || CuFail (id, message, count, most);
}

// The last action needs no line: nothing follows it.
bool checkLines (std::vector<WizardAction>& actions)
{
    // back needs at least one action, which Check has made sure of before. Clearing comes before
    // counting: of six actions that all ask for a line, five are counted, and five are allowed.
    actions.back ().lineFollows = false;
    std::string ids;
    for (const WizardAction& action : actions)
        if (action.lineFollows)
            (ids += ids.empty () ? "" : "\n") += action.id;
    const auto count = std::ranges::count_if (actions, &WizardAction::lineFollows);
    return count <= static_cast<int> (WizardModel::maxLines) ||
           CuFail (108,
                   {"Es wurden [*] Aktionen mit Trennstrichen definiert, das Programm unterstützt jedoch maximal [*] "
                    "Trennstriche.\n\nDie folgenden Aktionen enthalten alle einen Trennstrich:\n[*]",
                    "The wizard defines [*] actions with separators, while the programs supports a maximum of [*] "
                    "separators.\n\nThe following actions contain a separator:\n[*]"},
                   count, WizardModel::maxLines, ids);
}

// A button has five pictures, so the pages that one action shows need as many numbers each.
bool checkButtons (WizardModel& model, const WizardAction& action)
{
    // Ids collide when they lie less than five apart: 100 and 104 would share picture 104, while
    // 100 and 105 fit.
    constexpr int picturesPerButton = 5;
    bool ok = true;
    for (auto first = action.pages.begin (); first != action.pages.end (); ++first)
        for (auto second = first + 1; second != action.pages.end (); ++second)
        {
            // FindPage finds both pages, because OrderPages has already rejected unknown ids. The
            // wide type keeps the difference of two extreme ints from overflowing.
            const std::int64_t a = model.FindPage (*first)->text.buttonId,
                               b = model.FindPage (*second)->text.buttonId;
            if (a != WizardPageText::noButton && b != WizardPageText::noButton &&
                std::abs (a - b) < picturesPerButton)
                ok = CuFail (115,
                             {"In der Aktion \"[*]\" überschneiden sich die Button-Ids der Seiten \"[*]\" ([*]) und "
                              "\"[*]\" ([*]).",
                              "In action \"[*]\" the button ids of page \"[*]\" ([*]) and \"[*]\" ([*]) overlap."},
                             action.id, *first, a, *second, b);
        }
    return ok;
}
}

bool WizardModel::Check (bool showActionAlways)
{
    if (!actionPage)
        return CuFail (105,
                       {"Die Aktions-Seite wurde nicht definiert. Wenn die Seite nicht angezeigt werden soll, "
                        "definieren Sie bitte eine einzige Aktion, die dann die anzuzeigenden Data-Seiten angibt.",
                        "The action page was not defined. If you want to skip this page, please define one single "
                        "action which references your data pages."});
    if (actions.empty ())
        return CuFail (106,
                       {"Es wurde keine Aktion definiert. Wenn die Aktions-Seite nicht angezeigt werden soll, "
                        "definieren Sie bitte eine einzige Aktion, die dann die anzuzeigenden Data-Seiten angibt.",
                        "No action was defined. If you want to skip the action page, please define one single action "
                        "which references your data pages."});
    // A lone action without pages passes only with showActionAlways; otherwise there would be
    // neither a choice nor a data page to show.
    if (actions.size () == 1 && actions[0].pages.empty () && !showActionAlways)
        return CuFail (111,
                       {"Es wurde nur eine einzige Aktion definiert, der keine Seiten zugeordnet wurden. Bitte "
                        "definieren Sie entweder zwei Aktionen, oder weisen Sie der Aktion mindestens eine Seite zu.",
                        "The wizard defines only one single action with no associated data pages. Please define "
                        "either two actions, or assign at least one page to the action."});
    // The chain stops at the first failed test. OrderPages comes last, so its repeated searches
    // run over 50 pages at most.
    if (!checkCount (107,
                     {"Es wurden [*] Aktionen definiert, das Programm unterstützt jedoch maximal [*] Aktionen.",
                      "The wizard defines [*] actions, while the program supports a maximum of [*] actions."},
                     actions.size (), maxActions) ||
        !checkLines (actions) ||
        !checkCount (109,
                     {"Es wurden [*] Data-Seiten definiert, das Programm unterstützt jedoch maximal [*] Data-Seiten.",
                      "The wizard defines [*] data pages, while the program supports a maximum of [*] data pages."},
                     pages.size (), maxPages) ||
        !OrderPages ())
        return false;
    bool ok = true;
    // The &= calls checkButtons for each action even after a failure, so that one run reports the
    // overlaps of them all.
    for (const WizardAction& action : actions)
        ok &= checkButtons (*this, action);
    return ok;
}
