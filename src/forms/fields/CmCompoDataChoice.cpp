/*
 * Keeps two parallel lists, the texts shown and the values they stand for, and translates between
 * a value and its place. Definitions and handlers both end in SetEntries, which is where the lists
 * are filled and their lengths compared. ValueOfOne and StateOfOne use the places to turn what a
 * control holds into a value and back. Change replaces the entries of a field that already exists:
 * first the lists in its variable, then the control, then its initial value.
 */
#include "forms/fields/CmCompoDataChoice.h"

#include "base/CuListText.h"
#include "base/CuStr.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/form/CmCompoDataConn.h"
#include "forms/functions/CmCompoDataCall.h"
#include "script/value/CwSMap.h"

#include <algorithm>

// A negative "Max" is raised to 0, so -3 and 0 mean the same afterwards. "Lines" and "Virtual" are
// taken as they are given.
CmCompoDataChoice::CmCompoDataChoice (CwSetVarKeys& keys)
    : isSorted (keys.IsOn ("Sort")),
      lines (keys.Integer ("Lines", 5)),
      max (std::max (keys.Integer ("Max"), 0)),
      virtualCount (keys.Integer ("Virtual"))
{
}

void CmCompoDataChoice::ReadEntries (CwSetVarKeys& keys, std::string_view display, std::string_view values)
{
    // SetEntries has already told what does not fit; this adds the section in which it happened.
    if (!SetEntries (display, values))
        keys.Fail (0,
                   {"Die Variablendefinition in Sektion [[*]] ist fehlerhaft.",
                    "Invalid variable definition in section [[*]]."},
                   keys.Section ());
}

void CmCompoDataChoice::ReadRequiredEntries (CwSetVarKeys& keys)
{
    const std::string display = keys.RequireList ("Display", 10808);
    // RequireList is called just to report the missing key. A key that is there but empty passes,
    // and its text goes to SetEntries below.
    if (!keys.Has ("Values"))
        keys.RequireList ("Values", 10809);
    if (keys.IsValid ())
        ReadEntries (keys, display, keys.Text ("Values"));
}

bool CmCompoDataChoice::SetEntries (std::string_view newDisplay, std::string_view newValues)
{
    // The old entries go before anything is checked, so a failure leaves an empty choice and not
    // the former one. The arguments must therefore not point into these lists.
    display.clear ();
    values.clear ();
    if (newDisplay.empty () && newValues.empty ())
        return true;
    std::vector<std::string> displayed = CuSplitEscaped (newDisplay, '|', '\\'),
                             internal = CuSplitEscaped (newValues, '|', '\\');
    // "Red|Green" with "1|2" gives two pairs; with "1" the counts are 2 and 1, and the call fails.
    // The members are filled after this test, which keeps both lists equally long.
    if (displayed.size () != internal.size ())
        return CuFail (10810,
                       {"Die Anzahl der Anzeigestrings und der intern zugeordneten Werte stimmt nicht überein.",
                        "The number of display strings and internally used values does not match."});
    display = std::move (displayed);
    values = std::move (internal);
    return true;
}

int CmCompoDataChoice::PlaceOf (std::string_view value) const
{
    // With duplicate values the first place wins.
    const auto found =
        std::ranges::find_if (values, [value] (const std::string& entry) { return CuStrIEqual (entry, value); });
    return found == values.end () ? -1 : static_cast<int> (found - values.begin ());
}

std::optional<std::string> CmCompoDataChoice::ValueAt (int place) const
{
    // The counterpart of PlaceOf for no choice, which is an empty value and not an error. With two
    // entries, 0 and 1 give their values, while 2 or -2 give nothing.
    if (place == -1)
        return "";
    return place >= 0 && static_cast<std::size_t> (place) < values.size ()
               ? std::optional (values[static_cast<std::size_t> (place)])
               : std::nullopt;
}

std::optional<std::string> CmCompoDataChoice::ValueOfOne (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    return variable.As<CmCompoDataChoice> ()->ValueAt (std::get<int> (input.value));
}

CwSetVarRaw CmCompoDataChoice::StateOfOne (const CwSetVarVar& variable, const std::string* value)
{
    return value ? variable.As<CmCompoDataChoice> ()->PlaceOf (*value) : -1;
}

int CmCompoDataChoice::Width (const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth) const
{
    return metrics.hasFixedListWidth ? CwSetVarLayoutMetrics::usualWidth
                                     : CwSetVarLayoutMetrics::WidestOf (display, textWidth);
}

unsigned CmCompoDataChoice::SortedStyle () const
{
    return isSorted ? CmStyle::Sorted : 0u;
}

bool CmCompoDataChoice::Change (CwSCall& call, std::initializer_list<const CwSetVarKind*> kinds,
                                void (*fill) (CmCompoDataField& field))
{
    using namespace CmCompoDataCall;
    return onField (call, changing, kinds,
                    [&call, fill] (CmCompoData& form, CmCompoDataField& field)
                    {
                        // Without the second argument the entries stay as they are, and the call
                        // still succeeds.
                        if (!call.Has (1))
                            return true;
                        std::vector<std::string> display, values;
                        for (const CwSMap::Entry& entry : call[1].Get<CwSMap> ())
                        {
                            display.emplace_back (entry.key.GetString ());
                            values.emplace_back (entry.value.GetString ());
                        }
                        // SetEntries splits the texts again, so a '|' within a key or value has to
                        // be escaped here to stay part of its entry.
                        const auto join = [] (std::span<const std::string> items)
                        { return items.empty () ? std::string () : CuJoinEscaped (items, '|', '\\'); };
                        if (!field.variable->As<CmCompoDataChoice> ()->SetEntries (join (display), join (values)))
                            return false;
                        // The form counts as busy while the control is filled, and redrawing is
                        // off until the initial value has been applied to the new entries.
                        const CmCompoData::Busy busy (form);
                        field.Main ()->SetWndRedraw (false);
                        fill (field);
                        form.RepeatInitialValue (field);
                        field.Main ()->SetWndRedraw (true);
                        return true;
                    });
}
