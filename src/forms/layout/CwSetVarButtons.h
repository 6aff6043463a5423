// The buttons below a form. One that has no text is not there.
#pragma once

#include <QRect>

#include <string>
#include <vector>

struct CwSetVarButtons
{
    static constexpr std::size_t Most = 5; // of OK and of Cancel

    struct Button
    {
        int id = 0;
        std::string text;
        QRect place; // given by the layout
    };

    std::vector<Button> ok, cancel;
    Button clear, defaults, help;
    bool hasClear = false, hasDefaults = false, hasHelp = false;

    CwSetVarButtons () = default;

    // An id of 0 means no such button.
    CwSetVarButtons (int okId, int cancelId, bool hasClear, bool hasDefaults, bool hasHelp);

    // Buttons that should be there and have no text, or only ".", get their usual one.
    void InitTexts ();

    // In the order in which they stand, those without text too: OK, Clear, Defaults, Help, Cancel.
    std::vector<Button*> InOrder ();
};
