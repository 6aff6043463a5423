// Keys that a window sees before the control that has the focus: first those nearest to the control, then those around
// them. A form, its page and its frame thus each have their say.
#pragma once

#include <vector>

class QKeyEvent;
class QWidget;

// To be derived from by widgets, beside QWidget.
class UiKeys
{
public:
    virtual ~UiKeys () = default;

    // True: the key has done its work, and nobody else gets it.
    virtual bool keyBefore (QWidget* control, const QKeyEvent& key) = 0;
};

namespace platform
{
// The number by which scripts know a key: a capital letter, a digit, 13 for Enter. 0 for keys that have none.
int keyNumber (const QKeyEvent& key);

// The Tab key leads through the controls in this order, and from the last one to what followed the first.
void setTabOrder (const std::vector<QWidget*>& controls);
}
