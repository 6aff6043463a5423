#include "system/CwIdentWin.h"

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
    desktop.inside[1] = {{10, 1, "Button", "&Yes", 6}, {11, 1, "#32770", ""}, {12, 1, "Group", ""}};
    desktop.inside[11] = {{13, 11, "Edit", "a \"b\" é"}};
    desktop.inside[12] = {{14, 12, "Edit", "hidden"}};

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

TEST (CwIdentWin, escapesTexts)
{
    EXPECT_EQ (CwIdentWin::EscapeText ("Größe \"a\" <b>\n"), "Größe \"\"a\"\" ?b??");
}
