#include "base/CuDelayCallback.h"

#include "platform/time.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

namespace
{
struct Receiver : CuDelayCallback
{
    std::vector<std::string> texts;
    int empty = 0;

    void Notify (std::optional<std::string_view> text) override
    {
        texts.emplace_back (text.value_or (""));
        empty += !text;
    }
};
}

TEST (CuDelayCallback, tellsSeldomButKeepsCounting)
{
    Receiver receiver;
    receiver.SetTotal (20);
    const std::uint64_t start = platform::tickCount64 ();
    for (int i = 0; i < 10; ++i)
        receiver.Progress (1, "a.txt");
    const std::uint64_t pauses = (platform::tickCount64 () - start) / 250; // none, unless the machine is very busy
    EXPECT_EQ (receiver.texts[0], "1 / 20: a.txt");
    EXPECT_GE (receiver.empty + pauses, 9u);

    std::this_thread::sleep_for (std::chrono::milliseconds (260));
    receiver.Progress (1, "b.txt", "[1] ([2])");
    EXPECT_EQ (receiver.texts.back (), "b.txt (11)");
    std::this_thread::sleep_for (std::chrono::milliseconds (260));
    receiver.SetTotal (0);
    receiver.Progress (2, "c.txt");
    EXPECT_EQ (receiver.texts.back (), "2: c.txt");
}
