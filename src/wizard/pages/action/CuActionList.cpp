#include "wizard/pages/action/CuActionList.h"

#include "base/CuFormat.h"

std::vector<CuActionEntry> CuStuff::ListActions (std::span<WizardAction> actions)
{
    std::vector<CuActionEntry> entries;
    for (WizardAction& action : actions)
    {
        if (!action.headerLine.empty ())
            entries.push_back ({action.headerLine, nullptr});
        entries.push_back ({CuWithoutMnemonic (action.label), &action});
    }
    return entries;
}

std::string CuStuff::ActionBoxText (const CuActionEntry& entry)
{
    return entry.CanBeChosen () ? entry.text : CuFormat (entry.action ? "( [*] )" : "--- [*] ---------", entry.text);
}

int CuStuff::NearestAction (std::span<const CuActionEntry> entries, int previous, int wanted)
{
    const int count = static_cast<int> (entries.size ());
    const auto find = [&] (int step)
    {
        int place = wanted;
        while (place >= 0 && place < count && !entries[static_cast<std::size_t> (place)].CanBeChosen ())
            place += step;
        return place >= 0 && place < count ? place : -1;
    };
    if (wanted < 0 || wanted >= count)
        return -1;
    const int step = previous >= wanted && wanted > 0 ? -1 : 1;
    const int found = find (step);
    return found >= 0 ? found : find (-step);
}
