// A slider, with a text beside it that says what it stands at.
#include "base/CuFormat.h"
#include "base/CuListText.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "forms/functions/CmCompoDataCall.h"
#include "platform/ui/fonts.h"

#include <QSignalBlocker>
#include <QSlider>

#include <algorithm>
#include <cstdlib>

namespace
{
// Defines a slider field with an optional text beside it, from its keys in the definition to a
// script function that changes it at run time. define fills a Slider, width measures the text and
// leaves the result in the variable, and build needs that result to share the place between both
// controls. Moves by the user and moves by code both end in OnMoved, which rewrites the text and
// reports the change. The slider control borrows the Slider and the text control through pointers,
// so both must stay alive as long as it uses them.
struct Slider
{
    int min = 0, max = 0, lineSize = 1, pageSize = 5;
    bool hasTicksTop = false, hasTicksBottom = false;

    // What is shown is the position and this number. The format has "[*]" for it, in place of it stands another for 1,
    // and an escaped list of numbers has a text for each.
    int displayAdd = 0;
    std::string displayFormat, displayFormat1, displayFormatOther;
};

// ---- Its definition

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // Without both ends there is no slider to describe, so the result is an empty std::any. The
    // range and step checks below do not do this: they complain, but the data is still returned.
    if (!keys.Require ("Min") || !keys.Require ("Max"))
        return {};
    Slider data {.min = keys.Integer ("Min"),
                 .max = keys.Integer ("Max"),
                 .lineSize = keys.Integer ("LineSize", 1),
                 .pageSize = keys.Integer ("PageSize", 5),
                 .hasTicksTop = keys.IsOn ("TicksTop"),
                 .hasTicksBottom = keys.IsOn ("TicksBottom"),
                 .displayAdd = keys.Integer ("DisplayAdd"),
                 .displayFormat = keys.Shown ("DisplayFormat"),
                 .displayFormat1 = keys.Shown ("DisplayFormat1"),
                 .displayFormatOther = keys.Shown ("DisplayFormatOther")};
    // The range needs at least two positions. The branches form one chain, so only the first
    // problem found is reported.
    if (data.min >= data.max)
    {
        // With Min 5 and Max 5, [1] becomes 6, the lowest Max allowed, and [2] becomes 5, the
        // value given. The sum is done in 64 bits because Min may be the largest int.
        keys.Fail (0,
                   {"Der eingegebene Wert darf nicht kleiner als [*] sein; [*] ist kein zulässiger Wert.",
                    "[2] is not a valid value. Please enter a value not less than [1]."},
                   std::int64_t (data.min) + 1, data.max);
        keys.Invalid ("Max", 10835);
    }
    else if (data.lineSize < 1)
        keys.Invalid ("LineSize", 10835);
    else if (data.pageSize < 1)
        keys.Invalid ("PageSize", 10835);
    return data;
}

// ---- Its place

// The room for the value of a slider: the widest text that it can show.
int valueWidth (const Slider& slider, const CuTxt::Measure& textWidth)
{
    // Both ends are shifted by displayAdd, as the shown value is; 64 bits keep the sum from
    // overflowing.
    const std::int64_t first = std::int64_t {slider.min} + slider.displayAdd;
    const std::int64_t last = std::int64_t {slider.max} + slider.displayAdd;
    // The end with the larger absolute value decides the number of digits, and a negative end adds
    // a sign. For -5 to 120 the sample is "-888", which has room for both ends and all between.
    const std::size_t digits = std::to_string (std::max (std::abs (first), std::abs (last))).size ();
    const std::string sample = (first < 0 || last < 0 ? "-" : "") + std::string (digits, '8');

    std::vector<std::string> texts {slider.displayFormat1};
    if (!slider.displayFormat.empty ())
        texts.push_back (CuFormat (slider.displayFormat, sample));
    const std::vector<std::string> others = CuSplitEscaped (slider.displayFormatOther, '|', '\\');
    // The list alternates numbers and texts, so the texts are at the odd indexes: "0|none|5|half"
    // gives "none" and "half". All are measured, even those whose number is outside the range.
    for (std::size_t i = 1; i < others.size (); i += 2)
        texts.push_back (others[i]);
    return CwSetVarLayoutMetrics::WidestOf (texts, textWidth);
}

int width (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics, const CuTxt::Measure& textWidth)
{
    constexpr int sliderWidth = 100;
    const int value = valueWidth (*variable.As<Slider> (), textWidth);
    // build reads this back as parts.front (), so the width must have been measured before the
    // controls are made.
    variable.measured.parts = {value};
    return sliderWidth + metrics.gap + value;
}

int height (const CwSetVarVar& variable, const CwSetVarHeights& heights)
{
    const auto& data = *variable.As<Slider> ();
    // Ticks on one side fit into the two text heights that a slider without ticks gets too; only
    // ticks on both sides need a third.
    return heights.text * (data.hasTicksTop && data.hasTicksBottom ? 3 : 2);
}

// ---- Its controls

// The text beside a slider. A handler can widen the range beyond what there was room for: then the slider gets shorter.
class CmCompoDataSliderText : public CmCompoDataStatic
{
public:
    // The slider is kept by reference because giving this text more room means taking it from the
    // slider.
    CmCompoDataSliderText (CmCompoData& form, CmCompoDataConn& slider) : CmCompoDataStatic (form), slider_ (slider) {}

    void TakeRoom (int width)
    {
        // The room only ever grows: a later, narrower range keeps the widest width asked for so
        // far.
        width_ = std::max (width_, width);
        QWidget &text = *Window (), &slider = *slider_.Window ();
        // A text 30 wide that needs 42 lacks 12: its left edge moves 12 to the left and the slider
        // loses 12. The right edge of the text and the gap between the two stay as they were.
        const int missing = std::max (width_ - text.width (), 0);
        text.setGeometry (text.geometry ().adjusted (-missing, 0, 0, 0));
        slider.resize (slider.width () - missing, slider.height ());
    }

    void MoveWnd (const QRect& place) override
    {
        CmCompoDataStatic::MoveWnd (place);
        // The new place knows nothing of the extra room, so it is taken again from width_. The
        // slider must already have its own new place, as it is shortened from its current width.
        TakeRoom (0);
    }

private:
    CmCompoDataConn& slider_;
    int width_ = 0;
};

class CmCompoDataSlider
    : public CmCompoDataCtl<QSlider, CmCompoDataSlider, CmCompoDataConn::Help | CmCompoDataConn::Focus>
{
public:
    using CmCompoDataCtl::CmCompoDataCtl;

    void SetDisplay (const Slider& data, CmCompoDataSliderText& label)
    {
        // Only the address is kept, so data must outlive the slider's use of it. data_ and label_
        // are set together, which is why a check of label_ is enough before data_ is used.
        data_ = &data;
        label_ = &label;
        UpdateLabel ();
    }

    int SliderGetPos () const;
    void SliderSetPos (int position); // as if the user had moved it
    void SliderSetRange (int minimum, int maximum);

protected:
    QWidget* MakeWindow (QWidget* parent, unsigned style) override;

private:
    void OnMoved ();
    void UpdateLabel ();
    std::string TextFor (int value) const;

    const Slider* data_ = nullptr;
    CmCompoDataSliderText* label_ = nullptr;
};

QWidget* CmCompoDataSlider::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const slider = new QSlider (Qt::Horizontal, parent);
    const bool above = style & CmStyle::TicksAbove, below = style & CmStyle::TicksBelow;
    slider->setTickPosition (above && below ? QSlider::TicksBothSides
                             : above        ? QSlider::TicksAbove
                             : below        ? QSlider::TicksBelow
                                            : QSlider::NoTicks);
    // The slider is also the context of the connection, so the connection ends with the widget.
    // The lambda holds this, so the control has to live as long as the widget can send signals.
    QObject::connect (slider, &QSlider::valueChanged, slider, [this] { OnMoved (); });
    return slider;
}

void CmCompoDataSlider::UpdateLabel ()
{
    // There is no label before SetDisplay, nor when the text has no width. With displayAdd 1,
    // position 3 is shown as 4.
    if (label_)
        label_->SetWndText (TextFor (SliderGetPos () + data_->displayAdd));
}

std::string CmCompoDataSlider::TextFor (int value) const
{
    // The text for 1 comes first and so wins over an entry for 1 in the list. The value compared
    // here already includes displayAdd.
    if (value == 1 && !data_->displayFormat1.empty ())
        return data_->displayFormat1;
    const std::vector<std::string> others = CuSplitEscaped (data_->displayFormatOther, '|', '\\');
    // Each step takes a number and the text after it. For "0|none|5|half" and 5, the first pair
    // does not match and the second returns "half". A last number without a text is passed over,
    // and the first match wins.
    for (std::size_t i = 0; i + 1 < others.size (); i += 2)
        if (std::atoi (others[i].c_str ()) == value)
            return others[i + 1];
    return CuFormat (data_->displayFormat, value);
}

void CmCompoDataSlider::OnMoved ()
{
    UpdateLabel ();
    FireChanged ();
}

int CmCompoDataSlider::SliderGetPos () const
{
    return On<QSlider> (0, [] (QSlider& slider) { return slider.value (); });
}

void CmCompoDataSlider::SliderSetPos (int position)
{
    QSlider* const slider = GetControl ();
    if (!slider)
        return;
    {
        // The signal is held back so that OnMoved runs exactly once, from the call below. QSlider
        // sends no valueChanged when the value stays the same, but the change is to be reported
        // even then.
        const QSignalBlocker quiet (slider);
        slider->setValue (position);
    }
    // The text is made from the position read back from the slider: in a range of 0 to 100, asking
    // for 150 shows the value for 100.
    OnMoved ();
}

void CmCompoDataSlider::SliderSetRange (int minimum, int maximum)
{
    On<QSlider> (
        [=] (QSlider& slider)
        {
            // QSlider moves a position that falls outside the new range, and this happens silently
            // here. The text is not rewritten either, so a caller whose position may be cut has to
            // call SliderSetPos afterwards.
            const QSignalBlocker quiet (slider);
            slider.setRange (minimum, maximum);
        });
    if (!label_)
        return;
    // A copy takes the new ends, since data_ is the definition and stays unchanged. It is measured
    // in the label's own font, so the label must have its window by now.
    Slider range = *data_;
    range.min = minimum;
    range.max = maximum;
    const platform::TextMeasure measure (label_->Window ()->font ());
    label_->TakeRoom (valueWidth (range, [&measure] (std::string_view text) { return measure.width (text); }));
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    CwSetVarVar& variable = *item.variable;
    const auto& data = *variable.As<Slider> ();
    const CmCompoData::ControlState state = make.InitialState (variable);
    const int label = variable.measured.parts.front (), gap = make.Form ().Metrics ().gap;
    QRect place = item.place;
    // With a place 200 wide, a gap of 6 and a text of 40, the slider gets 154 and the text starts
    // 160 from the left. Without a text the slider fills the whole place.
    if (label > 0)
        place.setWidth (place.width () - gap - label);

    CmCompoDataSlider& slider = CmCompoDataSlider::New (make.Form (), &variable);
    CmCompoDataField& field = make.AddField (item, {&slider});
    make.Create (slider, item,
                 CmStyle::TabStop | (data.hasTicksTop ? CmStyle::TicksAbove : 0u) |
                     (data.hasTicksBottom ? CmStyle::TicksBelow : 0u),
                 place);
    // This has to come before a position is set, because a new QSlider goes from 0 to 99 and would
    // cut larger values. No label is known yet, so nothing is measured.
    slider.SliderSetRange (data.min, data.max);
    if (QSlider* const window = slider.GetControl ())
    {
        window->setSingleStep (data.lineSize);
        window->setPageStep (data.pageSize);
    }
    if (label > 0)
    {
        auto& text = make.Form ().Own (std::make_unique<CmCompoDataSliderText> (make.Form (), slider));
        make.AddCompanion (variable, text);
        text.isFixed = true;
        text.Create ({}, CmStyle::Middle, {place.x () + place.width () + gap, place.y (), label, place.height ()},
                     make.Parent ());
        // This comes after the text has been created, as it writes the first text into it at once.
        slider.SetDisplay (data, text);
    }
    return make.Finish (field, item, state, item.place);
}

void read (const CmCompoDataField& field, CwSetVarInput& input)
{
    // The bare position is the value of the field; displayAdd and the formats affect only what is
    // shown.
    input.value = std::to_string (static_cast<CmCompoDataSlider*> (field.Main ())->SliderGetPos ());
}

// Without a value, it stands at its lower end.
void write (CmCompoDataField& field, const CwSetVarRaw& state)
{
    auto& slider = *static_cast<CmCompoDataSlider*> (field.Main ());
    const auto& text = std::get<std::string> (state);
    slider.SliderSetPos (text.empty () ? slider.GetControl ()->minimum () : std::atoi (text.c_str ()));
}
}

bool Func_DataSlider_Change (CwSCall& call)
{
    using namespace CmCompoDataCall;
    // The arguments 1 to 4 are the lower end, the upper end, the line step and the page step. One
    // without a number leaves its setting as it is.
    return onField (call, usual, {&CmCompoDataKinds::Slider},
                    [&call] (CmCompoData& form, CmCompoDataField& field)
                    {
                        auto& slider = *static_cast<CmCompoDataSlider*> (field.Main ());
                        QSlider& window = *slider.GetControl ();
                        // Taken before the range changes, as setRange may move the slider and the
                        // old position would be lost.
                        const int position = window.value ();
                        // The first value may have been beyond the range until now.
                        const auto& first = field.variable->initialValue;
                        const int wanted = first ? std::atoi (first->value.c_str ()) : position;
                        // An initial value of 150 in a range of 0 to 100 leaves the slider at 100.
                        // As 150 clamps to exactly that position, it counts as cut. Without an
                        // initial value, wanted equals position and nothing counts as cut.
                        const bool isCut = wanted != position &&
                                           std::clamp (wanted, window.minimum (), window.maximum ()) == position;
                        const std::optional<int> minimum = numberAt (call, 1), maximum = numberAt (call, 2);
                        slider.SliderSetRange (minimum.value_or (window.minimum ()),
                                               maximum.value_or (window.maximum ()));
                        // setRange has already moved the slider silently. Setting the new end
                        // again brings the text up to date and reports the change: a position of 5
                        // with a new minimum of 10 becomes 10.
                        if (minimum && position < *minimum)
                            slider.SliderSetPos (*minimum);
                        else if (maximum && position > *maximum)
                            slider.SliderSetPos (*maximum);
                        // This waits until the new range is in force, since the old one would cut
                        // the value at the same end again.
                        if (isCut)
                            form.RepeatInitialValue (field, true);
                        if (const auto size = numberAt (call, 3))
                            window.setSingleStep (*size);
                        if (const auto size = numberAt (call, 4))
                            window.setPageStep (*size);
                        return true;
                    });
}

const CwSetVarKind CmCompoDataKinds::Slider {.define = define,
                                             .canBeRequired = false,
                                             .width = width,
                                             .height = height,
                                             .build = build,
                                             .read = read,
                                             .write = write};
