// Who made the program, which version it is, and where to ask.
#pragma once

#include <QImage>

#include <string>
#include <string_view>

class QWidget;

class CwAboutDlg
{
public:
    struct Content
    {
        std::string title; // empty: "About ..."
        std::string name, version, description;
        std::string buttonsText;             // at the left of the buttons
        std::string moreText;                // below everything else
        std::string webAddress, mailAddress; // empty: those of the maker

        // A second button that shows a message; only where all three are given.
        std::string extraButton, extraTitle, extraText;

        QImage picture; // none: the program's own
    };

    static void Show (QWidget* owner, const Content& content);
};
