// Lets the user see messages again that he has switched off with "Don't show this message again", or switch off others.
#pragma once

#include <string_view>

class QWidget;

class CwDontShowDlg
{
public:
    // Pairs in an escaped list with "|": the registry entry of a message, as the message box gets it, and what the user
    // reads about it.
    static void Show (QWidget* owner, std::string_view title, std::string_view entries);
};
