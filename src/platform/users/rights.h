// Whose rights the calling thread has: usually those of the program, for a while perhaps those of another user.
//
// The host keeps them for each thread, and a thread that is started has those of its starter. Only a program that runs
// as root can take on the rights of others; it can also go back, since only the effective ones change. What the program
// keeps for itself, such as its registry, it reaches with its own rights at any time.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace platform
{
struct Rights
{
    std::uint32_t user = 0, group = 0; // the host's numbers
    std::vector<std::uint32_t> groups;

    bool operator== (const Rights&) const = default;
};

// Where they differ from those of the program.
std::optional<Rights> borrowedRights ();

// Error 1314 where the program may not do this; then nothing has changed.
bool takeRights (const Rights& rights);
void returnRights ();

// For a new process that is about to be a program of that user: there is no way back. It works in the memory of this
// program, so nothing here asks for any.
bool becomeUser (const Rights& rights);

// Whether the calling thread has root's rights now. Costs nothing as long as no thread has ever had others than the
// program.
bool actsAsRoot () noexcept;

// While one lives, the thread has the rights of the program, or those that the program had borrowed when something was
// named that it uses now.
class ProgramRights
{
public:
    explicit ProgramRights (const std::optional<Rights>& named = std::nullopt);
    ~ProgramRights ();
    ProgramRights (const ProgramRights&) = delete;
    ProgramRights& operator= (const ProgramRights&) = delete;

private:
    const std::optional<Rights> borrowed_;
    const bool changes_;
};

// While one lives, the files that root makes in this thread belong to another user from their first moment; nothing
// else changes, and nothing for others.
class MakesFor
{
public:
    MakesFor (std::uint32_t user, std::uint32_t group);
    ~MakesFor ();
    MakesFor (const MakesFor&) = delete;
    MakesFor& operator= (const MakesFor&) = delete;

    // False, with EPERM, where the administrator has no power over that user: those of the host are nobody in a
    // container.
    explicit operator bool () const noexcept { return isSet_; }

private:
    const bool isRoot_;
    bool isSet_;
};
}
