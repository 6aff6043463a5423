/*
 * Decides which buttons a form shows and in which order. The constructor creates OK and Cancel
 * from their ids and lets InitTexts fill in the texts; the layout then goes through InOrder, skips
 * buttons without text and writes places through the pointers.
 */
#include "forms/layout/CwSetVarButtons.h"

#include "base/CuText.h"

CwSetVarButtons::CwSetVarButtons (int okId, int cancelId, bool hasClear, bool hasDefaults, bool hasHelp)
    : hasClear (hasClear), hasDefaults (hasDefaults), hasHelp (hasHelp)
{
    if (okId)
        ok.push_back ({.id = okId});
    if (cancelId)
        cancel.push_back ({.id = cancelId});
    InitTexts ();
}

void CwSetVarButtons::InitTexts ()
{
    const auto give = [] (Button& button, bool isWanted, const CuText& usual)
    {
        // Clearing comes first, so "." on a button that is not wanted leaves it without text.
        if (button.text == ".")
            button.text.clear ();
        if (button.text.empty () && isWanted)
            button.text = CuPickText (usual);
    };
    for (Button& button : ok)
        give (button, true, "OK");
    for (Button& button : cancel)
        give (button, true, {"Abbrechen", "Cancel"});
    give (clear, hasClear, {"Löschen", "Clear"});
    give (defaults, hasDefaults, {"Vorgabewerte", "Defaults"});
    give (help, hasHelp, {"Hilfe", "Help"});
}

// The pointers lead into ok and cancel, so they hold only until one of these vectors grows or
// shrinks.
std::vector<CwSetVarButtons::Button*> CwSetVarButtons::InOrder ()
{
    std::vector<Button*> buttons;
    for (Button& button : ok)
        buttons.push_back (&button);
    buttons.insert (buttons.end (), {&clear, &defaults, &help});
    for (Button& button : cancel)
        buttons.push_back (&button);
    return buttons;
}
