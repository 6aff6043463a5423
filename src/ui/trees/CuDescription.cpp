#include "ui/trees/CuDescription.h"

#include "base/CuText.h"
#include "platform/ui/text.h"

#include <QTextDocument>

#include <algorithm>

CuDescription::CuDescription (QWidget* parent) : QPlainTextEdit (parent)
{
    setReadOnly (true);
    setTabChangesFocus (true);
    setAccessibleName (platform::toQt (CuPickText ({"Beschreibung", "Description"})));
}

void CuDescription::SetText (std::string_view text)
{
    setPlainText (platform::toQt (platform::readable (text)));
}

void CuDescription::PlaceBelow (QWidget& above, const QRect& place, int lines)
{
    constexpr int gap = 5;
    constexpr int spare = 1; // without which the toolkit counts the last line as hidden
    const int frame = 2 * (frameWidth () + static_cast<int> (document ()->documentMargin ())) + spare;
    const int line = fontMetrics ().lineSpacing (), room = place.height () - gap;
    setVisible (lines != 0);
    if (lines == 0)
        return above.setGeometry (place);
    const int wanted = lines > 0 ? std::min (lines, room) * line + frame : room * 35 / 100;
    const int height = std::max (std::min (wanted, room - line - frame), 0);
    above.setGeometry (place.adjusted (0, 0, 0, -height - gap));
    setGeometry (place.left (), place.bottom () + 1 - height, place.width (), height);
}
