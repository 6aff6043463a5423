// A user that exists while the test runs. Only root can make one.
#pragma once

#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

class TestUser
{
public:
    explicit TestUser (std::string password = "Löwe, 7 %s\"$x") : password (std::move (password))
    {
        static int count = 0;
        name = "velantis-" + std::to_string (getpid ()) + static_cast<char> ('a' + count++);
        isThere_ = geteuid () == 0 && std::system (("useradd --create-home --shell /bin/sh " + name).c_str ()) == 0;
        if (FILE* const tool = isThere_ ? popen ("chpasswd", "w") : nullptr)
        {
            std::fputs ((name + ':' + utf8 (this->password) + '\n').c_str (), tool);
            isThere_ = pclose (tool) == 0;
        }
    }
    ~TestUser ()
    {
        if (geteuid () == 0 && std::system (("userdel --remove " + name + " 2>/dev/null").c_str ()) != 0)
            ADD_FAILURE () << name << " is still there";
    }
    TestUser (const TestUser&) = delete;
    TestUser& operator= (const TestUser&) = delete;

    explicit operator bool () const noexcept { return isThere_; }

    std::string name, password;

private:
    static std::string utf8 (const std::string& text)
    {
        std::string result;
        for (const unsigned char c : text)
            if (c < 0x80)
                result += static_cast<char> (c);
            else
                (result += static_cast<char> (0xC0 | c >> 6)) += static_cast<char> (0x80 | (c & 0x3F));
        return result;
    }

    bool isThere_ = false;
};

#define NEEDS_TEST_USER(user) \
    if (!(user))              \
    GTEST_SKIP () << "only root can make the user that this test logs on"
