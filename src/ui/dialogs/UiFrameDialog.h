// The frame of the dialogs that scripts open: a header that says what it is about, the content below it, buttons at the
// bottom, and a picture at the left where the script has one. The user may size the window, and finds it again as he
// left it.
//
// A dialog derives from it, makes its controls in `makeContent` and gives them their places in `placeContent`.
#pragma once

#include "drawing/CuButtonBitmaps.h"
#include "platform/ui/UiDialog.h"

#include <optional>
#include <string>
#include <vector>

class QLabel;
class QPushButton;
class QSizeGrip;

class UiFrameDialog : public UiDialog
{
public:
    struct Look
    {
        std::string title, header;
        std::string picture; // as CuButtonBitmaps loads it; one that cannot be read is left out
        std::optional<std::string>
            stateKey; // where the registry keeps the place of the window; none: it is forgotten
    };

    enum class Buttons
    {
        None,
        Ok,
        Cancel,
        OkCancel
    };

    // The key that a script has given: none where it wants nothing remembered, the usual one where it is empty.
    static std::optional<std::string> StateKey (std::optional<std::string_view> given, std::string_view usual);

    UiFrameDialog (QWidget* owner, Look look, Buttons buttons = Buttons::OkCancel,
                   unsigned frame = Sizable | MaximizeBox);

    // What OK, Enter and a double click do: ends the dialog with OK, or says why it cannot end yet.
    void confirm ();

protected:
    // Called once. A dialog that cannot start ends here.
    virtual void makeContent () = 0;

    // Called again whenever the size changes.
    virtual void placeContent (const QRect& place) = 0;

    // How large the content would like to be at the start, and may become at least.
    virtual QSize contentSize () const { return {620, 320}; }
    virtual QSize smallestContent () const { return {300, 160}; }

    // Has the focus at the start.
    virtual QWidget* mainControl () const = 0;

    // Has it after a message: what `takeChoice` objects to is mended there.
    virtual QWidget* choiceControl () const { return mainControl (); }

    // Takes over what the user has chosen. A text says what is wrong with that: he reads it, and the dialog stays.
    virtual std::string takeChoice () { return {}; }

    // The last question before the dialog ends with what was chosen. False: it stays.
    virtual bool agrees () { return true; }

    const Look& look () const noexcept { return look_; }

    // As high and wide as all buttons of these dialogs.
    QSize buttonSize (const std::vector<std::string_view>& texts) const;

    void prepare () override;
    void resizeEvent (QResizeEvent* event) override;
    void paintEvent (QPaintEvent* event) override;
    void done (int answer) override;

private:
    QPushButton* addButton (std::string_view text);
    void restorePlace ();
    void layOut ();

    Look look_;
    const Buttons kind_;
    CuButtonBitmaps picture_;
    QLabel* header_ = nullptr;
    std::vector<QPushButton*> buttons_;
    QSizeGrip* grip_ = nullptr;
};
