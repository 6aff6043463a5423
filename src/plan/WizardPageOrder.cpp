// One order of the pages for all actions.
//
// Each action says which of its pages follows which. These pairs are edges between pages: where they form a circle, no
// order suits them all. Otherwise the pages keep the order of their definition, except that a page waits for those that
// an action wants before it.
#include "base/CuFail.h"
#include "plan/WizardModel.h"

#include <algorithm>

namespace
{
// One wish of an action: `from` comes directly before `to` in its list. The pointers go into the
// model's vectors, so edges are of use only until OrderPages replaces the pages.
struct Edge
{
    const WizardPage *from, *to;
    const WizardAction* action; // that wants it
    enum
    {
        // checkPath sets OnPath when it enters an edge and Harmless when all that follows it has
        // been searched.
        Unknown,
        OnPath,
        Harmless // leads into no circle
    } state = Unknown;
};

// Runs first because the rest of OrderPages uses the found pages without testing for null. A page
// named twice has to be refused too: A, B, A would put A both before and after B.
bool checkReferences (WizardModel& model)
{
    for (const WizardAction& action : model.actions)
        for (auto id = action.pages.begin (); id != action.pages.end (); ++id)
        {
            if (!model.FindPage (*id))
                return CuFail (207,
                               {"Die Aktion \"[*]\" referenziert eine Seite mit der unbekannten Id \"[*]\".",
                                "Action \"[*]\" references the unknown page \"[*]\"."},
                               action.id, *id);
            if (std::any_of (id + 1, action.pages.end (), [&] (auto& other) { return CuStrIEqual (other, *id); }))
                return CuFail (208,
                               {"Die Aktion \"[*]\" referenziert die Seite mit der Id \"[*]\" mehrfach.",
                                "Action \"[*]\" references the page \"[*]\" more than once."},
                               action.id, *id);
        }
    return true;
}

// False, with a line for each edge on the way, where the edge leads into a circle.
bool checkPath (std::vector<Edge>& edges, Edge& edge)
{
    // An edge that is still on the path closes a circle. This call adds no message, since the one
    // that entered the edge first does so while returning.
    if (edge.state != Edge::Unknown)
        return edge.state == Edge::Harmless;
    // Has to be set before the recursion, or a circle would be followed without end.
    edge.state = Edge::OnPath;
    // Messages come while the calls return, the deepest edge first. If one action has A before B
    // and another B before A, the edge A-B enters B-A, which meets A-B on the path: B-A is
    // reported, then A-B, then OrderPages adds 206.
    for (Edge& next : edges)
        if (next.from == edge.to && !checkPath (edges, next))
            return CuFail (0,
                           {"Aktion \"[*]\" legt Seite \"[*]\" vor Seite \"[*]\".",
                            "Action \"[*]\" positions page \"[*]\" before page \"[*]\"."},
                           edge.action->id, edge.from->id, edge.to->id);
    edge.state = Edge::Harmless;
    return true;
}
}

bool WizardModel::OrderPages ()
{
    if (!checkReferences (*this))
        return false;
    std::vector<Edge> edges;
    // Starting at 1 gives no edge for an action with one page or none; A, B, C give A-B and B-C.
    // An edge that several actions want is kept once, under the first of them.
    for (const WizardAction& action : actions)
        for (std::size_t i = 1; i < action.pages.size (); ++i)
        {
            const Edge edge {FindPage (action.pages[i - 1]), FindPage (action.pages[i]), &action};
            if (std::ranges::none_of (edges, [&] (const Edge& known)
                                      { return known.from == edge.from && known.to == edge.to; }))
                edges.push_back (edge);
        }
    for (Edge& edge : edges)
        if (!checkPath (edges, edge))
            return CuFail (
                206,
                {"Ein Konflikt in der Reihenfolge der Seiten wurde erkannt. Die Reihenfolge der Seiten ist - "
                 "unabhängig "
                 "von der gewählten Aktion - immer gleich. Daher ist es nicht möglich, daß eine Aktion Seite1 vor "
                 "Seite2 anzeigt, und eine andere Aktion Seite2 vor Seite1. Wenn der Konflikt nicht aufzulösen ist, "
                 "muß von einer der Seiten eine Kopie erzeugt werden, die dann an der gewünschten Position eingefügt "
                 "wird.\nDie folgenden Aktionen sind an dem Konflikt beteiligt:",
                 "Detected a conflict in the order of pages. For each action, the order of the pages has to be "
                 "identical. Therefore it is not possible for one action to show Page1 before Page2, and for another "
                 "action to show Page2 before Page1. If the conflict cannot be resolved, you have to create a copy "
                 "of "
                 "one of the pages, and insert this copy into one of the actions at the according position.\nThe "
                 "following actions are part of the conflict:"});

    // Each round takes the first page, in the order of definition, that is not placed yet and that
    // no remaining edge points to. With A, B, C defined and an action that shows C, A, the result
    // is B, C, A.
    std::vector<const WizardPage*> order;
    while (order.size () < pages.size ())
    {
        const auto isFree = [&] (const WizardPage& page)
        {
            return std::ranges::find (order, &page) == order.end () &&
                   std::ranges::find (edges, &page, &Edge::to) == edges.end ();
        };
        // Needs no test for the end: without a circle, at least one of the pages left has no edge
        // pointing to it.
        const WizardPage* const next = &*std::ranges::find_if (pages, isFree);
        order.push_back (next);
        std::erase_if (edges, [&] (const Edge& edge) { return edge.from == next; });
    }
    std::vector<WizardPage> ordered;
    // The index leads back to the page itself, as nothing could be moved out of a pointer to
    // const. Each page stands in `order` once, so none is moved twice.
    for (const WizardPage* const page : order)
        ordered.push_back (std::move (pages[static_cast<std::size_t> (page - pages.data ())]));
    pages = std::move (ordered);
    return true;
}
