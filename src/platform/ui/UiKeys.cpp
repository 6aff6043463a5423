/*
 * Turns the toolkit's keys into the numbers that scripts know, and links controls for the Tab key.
 * keyNumber goes from the particular to the general: the number pad, then digits and letters, then
 * function keys, then the table of the rest; the first that knows the key answers.
 */
#include "platform/ui/UiKeys.h"

#include <QKeyEvent>
#include <QWidget>

#include <algorithm>
#include <iterator>

namespace
{
struct KeyNumber
{
    int key, number;
};
// Several keys may share a number, as Return and Enter do, but the first entry found for a key
// counts.
constexpr KeyNumber keyNumbers[] = {
    {Qt::Key_Backspace, 8},      {Qt::Key_Tab, 9},          {Qt::Key_Backtab, 9},       {Qt::Key_Clear, 12},
    {Qt::Key_Return, 13},        {Qt::Key_Enter, 13},       {Qt::Key_Shift, 16},        {Qt::Key_Control, 17},
    {Qt::Key_Alt, 18},           {Qt::Key_Pause, 19},       {Qt::Key_CapsLock, 20},     {Qt::Key_Escape, 27},
    {Qt::Key_Space, 32},         {Qt::Key_PageUp, 33},      {Qt::Key_PageDown, 34},     {Qt::Key_End, 35},
    {Qt::Key_Home, 36},          {Qt::Key_Left, 37},        {Qt::Key_Up, 38},           {Qt::Key_Right, 39},
    {Qt::Key_Down, 40},          {Qt::Key_Select, 41},      {Qt::Key_Print, 44},        {Qt::Key_Insert, 45},
    {Qt::Key_Delete, 46},        {Qt::Key_Help, 47},        {Qt::Key_Meta, 91},         {Qt::Key_Menu, 93},
    {Qt::Key_NumLock, 144},      {Qt::Key_ScrollLock, 145}, {Qt::Key_Semicolon, 186},   {Qt::Key_Equal, 187},
    {Qt::Key_Plus, 187},         {Qt::Key_Comma, 188},      {Qt::Key_Minus, 189},       {Qt::Key_Period, 190},
    {Qt::Key_Slash, 191},        {Qt::Key_QuoteLeft, 192},  {Qt::Key_BracketLeft, 219}, {Qt::Key_Backslash, 220},
    {Qt::Key_BracketRight, 221}, {Qt::Key_Apostrophe, 222}};
// Enter is not among these, so that of the number pad gets its 13 from the table above.
constexpr KeyNumber keypad[] = {{Qt::Key_Asterisk, 106}, {Qt::Key_Plus, 107},  {Qt::Key_Minus, 109},
                                {Qt::Key_Period, 110},   {Qt::Key_Comma, 110}, {Qt::Key_Slash, 111}};

template <std::size_t count>
int numberIn (const KeyNumber (&numbers)[count], int key)
{
    const auto* const found = std::ranges::find (numbers, key, &KeyNumber::key);
    return found == std::end (numbers) ? 0 : found->number;
}
}

int platform::keyNumber (const QKeyEvent& event)
{
    const int key = event.key ();
    const bool isDigit = key >= Qt::Key_0 && key <= Qt::Key_9;
    // The 5 of the number pad is 53 - 48 + 96 = 101, while that above the letters stays 53. A 0
    // means not found here, and the search goes on below.
    if (event.modifiers () & Qt::KeypadModifier)
        if (const int number = isDigit ? key - Qt::Key_0 + 96 : numberIn (keypad, key))
            return number;
    if (isDigit || (key >= Qt::Key_A && key <= Qt::Key_Z))
        return key;
    // F5 is 4 behind F1 and gives 116.
    if (key >= Qt::Key_F1 && key <= Qt::Key_F24)
        return key - Qt::Key_F1 + 112;
    return numberIn (keyNumbers, key);
}

// The list must not be empty, since its first control tells the window; with one control nothing
// is linked.
void platform::setTabOrder (const std::vector<QWidget*>& controls)
{
    // Where the next control is the first of the window that takes the focus, and this one the last, the toolkit holds
    // that they follow one another already; but others will come behind this one.
    QWidget end (controls.front ()->window ());
    // Able to take the focus, it counts as a stop behind the last control while the pairs are
    // linked. It leaves the window when the function ends.
    end.setFocusPolicy (Qt::TabFocus);
    for (std::size_t i = 1; i < controls.size (); ++i)
        QWidget::setTabOrder (controls[i - 1], controls[i]);
}
