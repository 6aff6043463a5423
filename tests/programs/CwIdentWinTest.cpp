#include "programs/CwIdentWin.h"

#include "fakeDesktop.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

namespace
{
using Action = CwWindowRequest::Action;

CwWindowCriterion criterion (const char* className, const char* text)
{
    return {std::nullopt, className, text};
}
}

TEST (CwIdentWin, reactsToWindowsAsDescribed)
{
    FakeDesktop desktop;
    desktop.all = {
        {1, 2, "#32770", "Save \"changes\"?"}, {2, 0, "Editor", "letter.txt"}, {3, 0, "Editor", "notes.txt"}};
    desktop.inside[1] = {{10, 0, "Button", "&Yes", 6},       {11, 0, "#32770"},
                         {12, 0, "Edit", "a \"b\" é", 0, 1}, {13, 0, "Group"},
                         {14, 0, "Edit", "hidden", 0, 1},    {15, 0, "Static", "end"}};

    struct Case
    {
        const char* what;
        CwWindowRequest request;
        platform::WindowId found;
    };
    const Case cases[] = {
        {"by title", {{criterion ("*", "NOTES*")}}, 3},
        {"by a button", {{{}, criterion ("button", "*yes")}}, 1},
        {"by its number", {{{}, {6, {}, {}}}}, 1},
        {"by its owner", {{{}}, criterion ("Editor", "letter*")}, 1},
        {"wrong owner", {{{}}, criterion ("Editor", "notes*")}, 0},
        {"only in the window itself", {{{}, criterion ("Edit", "*")}}, 0},
        {"also in dialogs within", {{{}, criterion ("Edit", "a \"\"b\"\" ?")}, {}, true}, 1},
        {"as a copied literal has it", {{{}, criterion ("Edit", "a \"b\" ?")}, {}, true}, 1},
        {"but not in other controls", {{{}, criterion ("Edit", "hidden")}, {}, true}, 0},
    };
    CwIdentWin watch (desktop.Screen ());
    for (const Case& test : cases)
    {
        CwWindowRequest request = test.request;
        request.action = Action::Remember;
        request.interval = 0;
        const CwIdentWin::Id id = watch.AddRequest (request);
        watch.WaitForScan ();
        EXPECT_EQ (watch.GetFoundWindow (id), test.found) << test.what;
        EXPECT_EQ (watch.GetMatchCount (id), test.found != 0 ? 1u : 0u) << test.what;
        watch.RemoveRequest (id);
        EXPECT_EQ (watch.GetMatchCount (id), 0u);
    }

    const CwIdentWin::Id closing = watch.AddRequest ({{criterion ("Editor", "n*")}, {}, false, Action::Close, 0, 0});
    watch.WaitForScan ();
    watch.WaitForScan ();
    EXPECT_GE (watch.GetMatchCount (closing), 2u);
    watch.RemoveRequest (0);
    EXPECT_TRUE (desktop.TakeDone ().starts_with ("close 3 close 3"));

    watch.AddRequest ({{criterion ("#32770", "*")}, {}, false, Action::Command, 6, 0}); // a new thread
    watch.WaitForScan ();
    watch.RemoveRequest (0);
    EXPECT_TRUE (desktop.TakeDone ().starts_with ("press 1 6"));
}

TEST (CwIdentWin, endsWaitsWhenItIsStopped)
{
    FakeDesktop desktop;
    CwIdentWin watch (desktop.Screen ());
    watch.WaitForScan (); // nobody watches
    watch.AddRequest ({{{}}});
    std::atomic<bool> isOver = false;
    std::thread waiting (
        [&]
        {
            while (!isOver)
                watch.WaitForScan ();
        });
    std::this_thread::sleep_for (std::chrono::milliseconds (30));
    watch.RemoveRequest (0);
    isOver = true;
    waiting.join ();
}

TEST (CwIdentWin, listsWhatStandsInAWindow)
{
    FakeDesktop desktop;
    desktop.inside[1] = {{10, 0, "Group", "a"},    {11, 0, "#32770", "b", 0, 1}, {12, 0, "Edit", "c", 0, 2},
                         {13, 0, "#32770", "d"},   {14, 0, "Edit", "e", 0, 1},   {15, 0, "Edit", "f", 0, 1},
                         {16, 0, "Button", "g", 7}};
    const auto list = [&] (CwIdentWin::Descend descend)
    {
        std::string all;
        for (const CwIdentWin::Child& child : CwIdentWin::EnumChildWindows (desktop, 1, descend))
            all += child.text + std::to_string (child.depth) + std::to_string (child.position) + " ";
        return all;
    };
    EXPECT_EQ (list (CwIdentWin::Descend::No), "a01 d02 g03 ");
    EXPECT_EQ (list (CwIdentWin::Descend::IntoDialogs), "a01 d02 e11 f12 g03 ");
    EXPECT_EQ (list (CwIdentWin::Descend::IntoAll), "a01 b11 c21 d02 e11 f12 g03 ");
}

TEST (CwIdentWin, escapesTexts)
{
    EXPECT_EQ (CwIdentWin::EscapeText ("Größe \"a\" <b>\n\x8F"
                                       "0416 x"),
               "Größe \"\"a\"\" ?b??? x");
}
