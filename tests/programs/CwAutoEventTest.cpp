#include "programs/CwAutoEvent.h"

#include "messages.h"
#include "platform/desktop/guiThread.h"

#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <thread>

namespace
{
using Tray = platform::TrayIcon;

// An icon that a test can click.
struct FakeTray : Tray
{
    static inline Handler handler;
    static inline std::string shown;

    bool load (std::string_view iconFile) override
    {
        platform::callGui ([] {}); // as a real one does
        return iconFile != "bad.ico" || platform::fail (platform::error::fileNotFound);
    }
    bool show (std::string_view tip, const std::vector<MenuItem>& menu) override
    {
        shown = std::string (tip) + " " + std::to_string (menu.size ());
        return true;
    }
    ~FakeTray () override { shown.clear (); }
};

constexpr CuScreenPart screen {nullptr, nullptr,
                               [] (Tray::Handler handler) -> std::unique_ptr<Tray>
                               {
                                   FakeTray::handler = std::move (handler);
                                   return std::make_unique<FakeTray> ();
                               }};
}

TEST (CwAutoEvent, queuesWhatHappensToTheIcon)
{
    CwAutoEvent events (&screen);
    EXPECT_EQ (events.GetWaitHandle (), nullptr);
    ASSERT_TRUE (events.SetTrayIcon ("good.ico", "Backup", {{"Open", 17}, {}, {"Close", 18}}));
    EXPECT_EQ (FakeTray::shown, "Backup 3");
    ASSERT_TRUE (events.GetWaitHandle ());
    EXPECT_FALSE (events.GetWaitHandle ()->isSet ());

    FakeTray::handler (Tray::Action::RightClick, 0);
    FakeTray::handler (Tray::Action::Command, 17);
    FakeTray::handler (Tray::Action::MiddleDoubleClick, 0);
    EXPECT_TRUE (events.GetWaitHandle ()->isSet ());
    EXPECT_EQ (events.PeekEvent ()->code, 4u);
    EXPECT_EQ (events.GetEvent ()->code, 4u);
    const auto command = events.GetEvent ();
    EXPECT_EQ (command->code, 8u);
    EXPECT_EQ (command->parameter, 17u);
    EXPECT_EQ (events.GetEvent ()->code, 7u);
    EXPECT_FALSE (events.GetEvent ());
    EXPECT_FALSE (events.GetWaitHandle ()->isSet ());

    events.SetAccepted ({CwAutoEvent::Hotkey});
    FakeTray::handler (Tray::Action::LeftClick, 0);
    EXPECT_FALSE (events.PeekEvent ());

    EXPECT_FALSE (events.SetTrayIcon ("bad.ico"));
    EXPECT_NE (takeMessages ().find ("\"bad.ico\""), std::string::npos);
    EXPECT_EQ (FakeTray::shown, "");
    EXPECT_TRUE (events.SetTrayIcon ("")) << "there is none any more";
}

TEST (CwAutoEvent, canBeAskedWhileAWorkerSetsTheIcon)
{
    CwAutoEvent events (&screen);
    std::atomic<bool> isSet = false;
    std::thread worker ([&] { isSet = events.SetTrayIcon ("good.ico"); });
    std::this_thread::sleep_for (std::chrono::milliseconds (100)); // it waits for this thread
    events.GetWaitHandle ();
    platform::pumpUntil ([&isSet] { return isSet.load (); });
    worker.join ();
    EXPECT_TRUE (events.GetWaitHandle ());
}
