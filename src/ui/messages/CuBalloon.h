// A note that points at a control and says what is wrong there. It goes away by itself, with the next click or key
// outside, and with the control.
#pragma once

#include <string_view>

class QWidget;

namespace CuBalloon
{
// There is one balloon at a time.
void Show (QWidget& control, std::string_view title, std::string_view text);
void Hide (const QWidget& control);
}
