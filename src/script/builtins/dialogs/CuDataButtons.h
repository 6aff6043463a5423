// The buttons of a data dialog, as scripts describe them (ccDialogButtons).
#pragma once

#include <array>
#include <string>

// Up to five that accept and five that cancel take the place of the usual ones; an empty text is no button.
struct CuDataButtons
{
    std::array<std::string, 5> ok, cancel;
    std::string clear, defaults, help;
};
