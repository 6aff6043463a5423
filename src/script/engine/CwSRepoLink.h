// REPOSITORYLINK: a script's way to a repository, with the line that it is at.
#pragma once

#include "script/engine/CwSRepository.h"

#include <memory>
#include <optional>

class CwSRepoLink : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::RepoLink;

    void Connect (std::shared_ptr<CwSRepository> repository) noexcept;

    CwSRepository* CheckRepository () const; // null, after a message, until the link is connected

    CwSRepository::Row row = 0;

    // For loops over all lines: moves to the first line from `next` on, and sets `next` to where the loop goes on.
    // False at the end, and then the link is at no line. What the body of the loop does to the line before it does not
    // matter; if it has left the link in another repository than `walked`, the loop cannot go on: nothing, after a
    // message.
    std::optional<bool> MoveOn (CwSRepository::Row& next, const CwSRepository* walked);

private:
    std::shared_ptr<CwSRepository> repository_;
};
