// What the program's own buttons share: one look, which follows the mouse, the focus and the keys. A button with the
// focus is pressed by Enter as well as by the space bar.
#pragma once

#include "drawing/CuDrawing.h"

#include <QAbstractButton>

class CmDrawnButton : public QAbstractButton
{
public:
    // The text may mark the letter that presses the button together with Alt.
    explicit CmDrawnButton (QWidget* parent, std::string_view text = {});

    QSize sizeHint () const override;

    // No frame and no face until it is used.
    void SetFlat (bool flat);

protected:
    virtual unsigned DrawState () const; // of CuStuff::ButtonState
    virtual CuStuff::ButtonItem Icons () const { return {}; }

    void paintEvent (QPaintEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;

private:
    bool isFlat_ = false;
};
