// The lists that simple HTML and the text of an editor know.
#pragma once

enum class CuTextList
{
    None,
    Bulleted,
    Numbered
};
