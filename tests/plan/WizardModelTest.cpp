/*
 * Tests how a WizardModel puts its pages in order and which models it refuses. The function
 * makeModel builds a small model from one line of text; OrderPages then sorts its pages in place,
 * and Check tells whether it keeps the limits. A failure is returned as false, with the reason
 * waiting in takeMessages. Messages are compared by HasSubstr, so an expected text may be a part
 * of the whole, and an empty one fits anything.
 */
#include "plan/WizardModel.h"
#include "messages.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace
{
// "P1 P2|A:P1 P2|B:P2 P1": the pages, then the actions with theirs.
WizardModel makeModel (std::string_view text)
{
    // An empty list gives no parts, so the action "B:" has no pages. A separator at the end adds
    // no empty part either: "P1 P2 " gives P1 and P2.
    const auto split = [] (std::string_view list, char separator)
    {
        std::vector<std::string> parts;
        // The last part has no separator behind it, so both limits stop at the size: for "P1", end
        // is 2 and 2 characters are removed, not 3.
        for (std::size_t end; !list.empty (); list.remove_prefix (std::min (end + 1, list.size ())))
        {
            end = std::min (list.find (separator), list.size ());
            parts.emplace_back (list.substr (0, end));
        }
        return parts;
    };
    WizardModel model;
    // Check wants an action page. The case in hasLimits that tests this takes it away again.
    model.actionPage.emplace ();
    const std::vector<std::string> parts = split (text, '|');
    for (const std::string& id : split (parts[0], ' '))
        model.pages.push_back ({.id = id, .text = {.buttonId = WizardPageText::noButton}});
    // The first part holds the pages, so the actions begin at 1. From "B:P2 P1" come the id B and
    // the pages P2 and P1.
    for (std::size_t i = 1; i < parts.size (); ++i)
        model.actions.push_back (
            {.id = parts[i].substr (0, parts[i].find (':')),
             .pages = split (std::string_view (parts[i]).substr (parts[i].find (':') + 1), ' ')});
    return model;
}
}

TEST (WizardModel, ordersPagesForAllActions)
{
    // A page that no action names keeps its place, as P2 does in the second case, and ids match in
    // any letter case. In the last case neither action contradicts itself: A wants P1 before P2,
    // while B wants P2 before P3 before P1, which closes the circle.
    const struct
    {
        const char* model;
        const char* expected; // the order or the message
    } cases[] {
        {"P3 P1 P2|A:P1 P2|B:P2 P3", "P1 P2 P3 "},
        {"P1 P2 P3|A:P3 P1", "P2 P3 P1 "},
        {"P1 P2|A:p1 p2|B:", "P1 P2 "},
        {"P1|A:P1 P2", "Action \"A\" references the unknown page \"P2\"."},
        {"P1|A:P1 p1", "Action \"A\" references the page \"P1\" more than once."},
        {"P1 P2|A:P1 P2|B:P2 P1", "The following actions are part of the conflict:\n"
                                  "Action \"A\" positions page \"P1\" before page \"P2\".\n"
                                  "Action \"B\" positions page \"P2\" before page \"P1\"."},
        {"P0 P1 P2 P3|A:P0 P1 P2|B:P2 P3 P1", "conflict:\n"
                                              "Action \"A\" positions page \"P0\" before page \"P1\".\n"
                                              "Action \"A\" positions page \"P1\" before page \"P2\".\n"
                                              "Action \"B\" positions page \"P2\" before page \"P3\".\n"
                                              "Action \"B\" positions page \"P3\" before page \"P1\"."},
    };
    for (const auto& [text, expected] : cases)
    {
        WizardModel model = makeModel (text);
        std::string order;
        // If the order fails, order stays empty and the messages alone are compared.
        if (model.OrderPages ())
            for (const WizardPage& page : model.pages)
                order += page.id + " ";
        EXPECT_THAT (order + takeMessages (), HasSubstr (expected)) << text;
    }
}

// Every way through these pages would be more than anybody can wait for.
TEST (WizardModel, ordersManyWaysThroughThePages)
{
    std::string text, actions;
    for (int i = 0; i < 50; ++i)
        text += "P" + std::to_string (i) + " ";
    // Step 3 gives P3, P6 and so on up to P48. The numbers rise within each action, so the actions
    // cannot contradict one another.
    for (int step = 1; step <= 40; ++step)
    {
        actions += "|A" + std::to_string (step) + ":";
        for (int i = step % 5; i < 50; i += step)
            actions += "P" + std::to_string (i) + " ";
    }
    text.pop_back ();
    WizardModel model = makeModel (text + actions);
    EXPECT_TRUE (model.OrderPages ());
    // A1 names P1 to P49 in a row and A5 puts P0 before P5, so no other page can be the last.
    EXPECT_EQ (model.pages.at (49).id, "P49");
}

TEST (WizardModel, hasLimits)
{
    const struct
    {
        void (*change) (WizardModel& model);
        const char* message;
    } cases[] {
        {[] (WizardModel& model) { model.actionPage.reset (); }, "The action page was not defined."},
        {[] (WizardModel& model) { model.actions.clear (); }, "No action was defined."},
        {[] (WizardModel& model)
         {
             // An only action is refused if it has no pages, so B has to go and A has to lose its
             // own.
             model.actions.resize (1);
             model.actions[0].pages.clear ();
         },
         "The wizard defines only one single action with no associated data pages."},
        {[] (WizardModel& model) { model.actions.resize (41); }, "The wizard defines 41 actions, while the program "
                                                                 "supports a maximum of 40 actions."},
        {[] (WizardModel& model)
         {
             // With A and B these make seven actions with a line, more than the 5 that are
             // allowed.
             for (const char* const id : {"C", "D", "E", "F", "G"})
                 model.actions.push_back ({.id = id});
             for (WizardAction& action : model.actions)
                 action.lineFollows = true;
         },
         "maximum of 5 separators.\n\nThe following actions contain a separator:\nA\nB\nC\nD\nE\nF"},
        {[] (WizardModel& model) { model.pages.resize (51); }, "defines 51 data pages"},
        {[] (WizardModel& model)
         {
             // Ids that are 4 apart overlap. The last case has them 5 apart, the higher one first,
             // and passes.
             model.pages[0].text.buttonId = 100;
             model.pages[1].text.buttonId = 104;
         },
         "In action \"A\" the button ids of page \"P1\" (100) and \"P2\" (104) overlap."},
        {[] (WizardModel& model)
         {
             model.actions.back ().lineFollows = true;
             model.pages[0].text.buttonId = 105;
             model.pages[1].text.buttonId = 100;
         },
         ""},
    };
    for (const auto& [change, message] : cases)
    {
        WizardModel model = makeModel ("P1 P2|A:P1 P2|B:P2");
        change (model);
        // An empty message stands for a model that Check must accept.
        EXPECT_EQ (model.Check (false), !*message);
        EXPECT_THAT (takeMessages (), HasSubstr (message));
    }
}
