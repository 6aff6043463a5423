// The pictures of the wizard's window, by their numbers in the resource file.
#pragma once

#include <QColor>
#include <QPixmap>

#include <cstdint>
#include <span>
#include <unordered_map>

class CwCompRes;

struct CuWizardPicture
{
    QPixmap pixels;
    QColor background; // invalid: that of the place where it stands

    QSize Size () const { return pixels.deviceIndependentSize ().toSize (); }
    bool IsDark () const { return background.isValid () && qGray (background.rgb ()) < 128; } // texts on it are white
};

class CuWizardPictures
{
public:
    // The numbers that the window always asks for.
    enum Number
    {
        Head = 0,       // at the top left
        HeadFiller = 1, // repeated below it
        BarTop = 2,     // above the buttons of the pages
        BarFiller = 3,
        BarBottom = 4
    };

    // What is added to the number of a button.
    enum State
    {
        Usual,
        NotToBeChosen,
        Current,
        Pressed,
        UnderMouse
    };
    static constexpr int StateCount = 5;

    // A picture that leaves so many pixels of the bar free has a text beside it.
    static constexpr int RoomForText = 96;

    // Adds the pictures that can be read; false after a message for each of the others.
    bool Add (const CwCompRes& resources, std::span<const int> numbers);

    const CuWizardPicture* Find (int number) const; // null without one

    // The picture of the usual state where the button has none for this one.
    const CuWizardPicture* FindButton (int button, State state) const;

    int BarWidth () const noexcept { return barWidth_; } // of the widest picture that stands there

private:
    std::unordered_map<int, CuWizardPicture> pictures_;
    int barWidth_ = 0;
};
