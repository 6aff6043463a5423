// The actions as a box or a tree lists them: some entries only tell what the next ones have in common, others cannot be
// chosen now.
#pragma once

#include "plan/WizardModel.h"

#include <span>
#include <string>
#include <string_view>
#include <vector>

struct CuActionEntry
{
    std::string text;
    WizardAction* action = nullptr; // null for a heading

    bool CanBeChosen () const noexcept { return action && action->isActive; }
};

namespace CuStuff
{
std::vector<CuActionEntry> ListActions (std::span<WizardAction> actions);

// What a box with these entries shows.
std::string ActionBoxText (const CuActionEntry& entry);

// Where the selection goes that stood at `previous` and was moved to `wanted`: entries that cannot be chosen are passed
// over, in the direction of the move if possible. -1: nothing can be chosen.
int NearestAction (std::span<const CuActionEntry> entries, int previous, int wanted);
}
