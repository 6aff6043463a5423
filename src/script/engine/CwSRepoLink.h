// REPOSITORYLINK: a script's way to a repository, with the line that it is at.
#pragma once

#include "script/engine/CwSRepository.h"

#include <memory>

class CwSRepoLink : public CwSRefVar
{
public:
    static constexpr CwSType type = CwSType::RepoLink;

    void Connect (std::shared_ptr<CwSRepository> repository) noexcept;

    CwSRepository* CheckRepository () const; // null, after a message, until the link is connected

    CwSRepository::Row row = 0;

    // For loops over all lines: moves to the first line from `next` on, and sets `next` to where the loop goes on.
    // False at the end, and then the link is at no line. What the body of the loop does to the line before it does not
    // matter.
    bool MoveOn (CwSRepository::Row& next);

private:
    std::shared_ptr<CwSRepository> repository_;
};
