// A slider, with a text beside it that says what it stands at.
#pragma once

#include "forms/form/CmCompoDataControls.h"

#include <QSlider>

class CmCompoDataSlider
    : public CmCompoDataCtl<QSlider, CmCompoDataSlider, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    struct Display
    {
        std::string format; // with "[*]" for the value
        std::string one;    // in place of it for 1
        std::string others; // an escaped list of values, each with its text
        int offset = 0;     // from the position to the value
    };
    void SetDisplay (Display display, CmCompoDataStatic& label);
    void UpdateLabel ();

    // The position is a new one, whoever moved it there.
    void OnMoved ();

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    std::string TextFor (int value) const;

    Display display_;
    CmCompoDataStatic* label_ = nullptr;
};
