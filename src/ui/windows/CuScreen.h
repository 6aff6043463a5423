// Where windows stand, and how wide they may be: sizes that follow the desktop's work area.
#pragma once

#include "platform/ui/fonts.h"
#include "platform/ui/metrics.h"

#include <string>
#include <string_view>
#include <vector>

class QWidget;

// Gives a window its size and centres it over its owner, inside the work area; a control, in its parent.
// `isClientSize`: the frame comes on top.
void CuCenterWindow (QWidget& window, QSize size, bool isClientSize = true);

// The work area of the monitor that shows most of a window.
QRect CuMonitorWorkArea (const QRect& window);
int CuWorkAreaWidth ();
int CuWorkAreaHeight ();

// A window's width: the one that was asked for, 800 without one, inside the work area and at least that part of it.
int CuFitWidth (double fraction, int requested);

// Lines of at most `maxWidth` pixels, broken between words.
std::vector<std::string> CuWrapLines (std::string_view text, const platform::TextMeasure& measure, int maxWidth);
int CuWidestLine (const std::vector<std::string>& lines, const platform::TextMeasure& measure);

// What a tool tip shows of a text: several lines where it is long.
std::string CuTipText (std::string_view text);
