// A small button that shows only an icon, for the tools of lists and edits.
#pragma once

#include "ui/buttons/CmDrawnButton.h"

class CmIconButton : public CmDrawnButton
{
public:
    enum class Mode
    {
        Normal,
        Picture, // looks the same in every state, even disabled
        Calm     // ignores the mouse, the keys and the focus
    };

    // Without an icon for it, a disabled button shows a pale form of the other.
    explicit CmIconButton (QWidget* parent, const QIcon& icon = {}, const QIcon& disabledIcon = {});

    void SetIcons (const QIcon& icon, const QIcon& disabledIcon = {});
    void SetMode (Mode mode);

protected:
    unsigned DrawState () const override;
    CuStuff::ButtonItem Icons () const override;

private:
    QIcon icon_, disabledIcon_;
    Mode mode_ = Mode::Normal;
};
