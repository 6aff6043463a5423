// A text to read, plain or rich, in a window that keeps its place.
#pragma once

#include "ui/dialogs/UiFrameDialog.h"

#include <string>

class QTextBrowser;

class CmScriptDescDlg : public UiFrameDialog
{
public:
    struct Description
    {
        std::string text;
        bool isRich = false; // RTF
        std::string title;   // empty: the usual one
        std::string heading; // above the text, if there is one
    };

    CmScriptDescDlg (QWidget* owner, Description description);

protected:
    void makeContent () override;
    void placeContent (const QRect& place) override;
    QWidget* mainControl () const override;

private:
    const Description description_;
    QTextBrowser* text_ = nullptr;
};
