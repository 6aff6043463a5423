// A small administration service for tests. It belongs to an ordinary user, also when the administrator runs them.
#pragma once

#include "base/CuBlowFish.h"
#include "base/CuBytes.h"
#include "base/CuCrc.h"
#include "base/CuMemFmt.h"
#include "platform/files/home.h"
#include "platform/programs/pipe.h"
#include "platform/users/accounts.h"
#include "settings/CuSettings.h"
#include "settings/CwReg.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <functional>
#include <initializer_list>
#include <string>
#include <string_view>
#include <thread>

// Answers one client after the other on a thread of its own. The handler runs on that thread too,
// so what it shares with the test needs the usual care. Its result is written as it is, so it has
// to build the whole frame, as Frame does.
class Service
{
public:
    using Handler = std::function<std::string (std::uint32_t type, CuByteReader question)>;

    explicit Service (Handler handler) : handler_ (std::move (handler))
    {
        // As root, the pipe is made under the other user so that it belongs to that one. The home
        // directory has to change hands first, while the rights for that are still there.
        const bool isRoot = geteuid () == 0;
        if (isRoot && (chown (platform::homeDirectory ().c_str (), nobody, nobody) != 0 || seteuid (nobody) != 0))
            std::abort ();
        // Read before the switch back, so it names the owner of the pipe.
        account = platform::currentAccount ().name;
        server_ = platform::PipeServer::create ("WmMvnAdmSvc");
        // Only the effective user was changed, so the way back to root is open.
        if (isRoot && seteuid (0) != 0)
            std::abort ();
        // Starts last, as Serve needs the pipe.
        thread_ = std::thread ([this] { Serve (); });
    }

    ~Service ()
    {
        // Ends the waiting in accept; without it join would never return.
        stop_.set ();
        thread_.join ();
    }

    // An answer as it travels.
    static std::string Frame (std::string_view answer, std::uint32_t version = 1)
    {
        // The frame holds the version, the stored and the plain length, a checksum of both
        // lengths, the stored bytes and their checksum. That makes 16 bytes before the data and 4
        // behind it.
        const std::string stored = CuBlowFish (CuBuiltinKey (CuKey::Service)).Pack (answer, CuEnvelope::With);
        CuByteWriter frame, lengths;
        frame.Put (version);
        lengths.Put (static_cast<std::uint32_t> (stored.size ()));
        lengths.Put (static_cast<std::uint32_t> (answer.size ()));
        frame.PutBytes (lengths.Data ());
        frame.Put (CuCrc32 (0, lengths.Data ()));
        frame.PutBytes (stored);
        frame.Put (CuCrc32 (0, stored));
        return frame.Data ();
    }

    std::string account;

private:
    static constexpr uid_t nobody = 65534;

    void Serve ()
    {
        while (auto client = server_->accept ({&stop_, {}}))
        {
            // Five numbers of 4 bytes: version, type, plain length, stored length and a checksum
            // of the 16 bytes before it. The lengths stand the other way round than in Frame.
            const std::string header = client->read (20);
            if (header.size () < 20)
                continue; // only a look
            CuByteReader numbers (header);
            EXPECT_EQ (numbers.Get<std::uint32_t> (), 1u);
            const auto type = numbers.Get<std::uint32_t> (), plain = numbers.Get<std::uint32_t> ();
            const std::string stored = client->read (numbers.Get<std::uint32_t> ());
            EXPECT_EQ (numbers.Get<std::uint32_t> (), CuCrc32 (0, header.substr (0, 16)));
            EXPECT_EQ (CuByteReader (client->read (4)).Get<std::uint32_t> (), CuCrc32 (0, stored));
            auto question = CuBlowFish (CuBuiltinKey (CuKey::Service)).Unpack (stored, CuEnvelope::With).value ();
            // Cuts off what the cipher's blocks of 8 bytes may have added behind the question.
            question.resize (plain);
            client->write (handler_ (type, CuByteReader (question)));
        }
    }

    Handler handler_;
    platform::Event stop_;
    std::optional<platform::PipeServer> server_;
    std::thread thread_;
};

// From now on the answers of this account count.
inline void trust (const std::string& account)
{
    // ASSERT_TRUE leaves only this function; the test that called it goes on, though marked as
    // failed.
    ASSERT_TRUE (CuRegSetStr ("HKLM\\Software\\Morvane\\Control\\ServiceAccount", account));
}

// Fields of an answer with plain ones.
inline std::string plain (std::initializer_list<std::uint16_t> words, std::string_view rest = {})
{
    // Two words and the rest "ab" give 2 * 2 + 2 = 6 bytes.
    CuByteWriter bytes;
    for (const std::uint16_t word : words)
        bytes.Put (word);
    bytes.PutBytes (rest);
    return bytes.Data ();
}

inline std::string typed (std::uint16_t version, const std::function<void (CuMemFmt&)>& write)
{
    CuMemFmt answer;
    write (answer);
    // A version of 0 stands for none, and the answer then begins with the typed data.
    return (version ? plain ({version}) : "") + std::string (answer.Data ());
}
