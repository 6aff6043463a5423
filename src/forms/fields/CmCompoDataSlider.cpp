#include "forms/fields/CmCompoDataSlider.h"

#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "base/CuListText.h"

QWidget* CmCompoDataSlider::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const slider = new QSlider (Qt::Horizontal, parent);
    const bool above = style & CmStyle::TicksAbove, below = style & CmStyle::TicksBelow;
    slider->setTickPosition (above && below ? QSlider::TicksBothSides
                             : above        ? QSlider::TicksAbove
                             : below        ? QSlider::TicksBelow
                                            : QSlider::NoTicks);
    QObject::connect (slider, &QSlider::valueChanged, slider, [this] { OnMoved (); });
    return slider;
}

void CmCompoDataSlider::SetDisplay (Display display, CmCompoDataStatic& label)
{
    display_ = std::move (display);
    label_ = &label;
    UpdateLabel ();
}

void CmCompoDataSlider::UpdateLabel ()
{
    if (label_)
        label_->SetWndText (TextFor (SliderGetPos () + display_.offset));
}

std::string CmCompoDataSlider::TextFor (int value) const
{
    if (value == 1 && !display_.one.empty ())
        return display_.one;
    const std::vector<std::string> others = CuSplitEscaped (display_.others, '|', '\\');
    for (std::size_t i = 0; i + 1 < others.size (); i += 2)
        if (std::atoi (others[i].c_str ()) == value)
            return others[i + 1];
    return CuFormat (display_.format, value);
}

void CmCompoDataSlider::OnMoved ()
{
    UpdateLabel ();
    FireChanged ();
}
