// What there is to say about the item that is selected above. The text can be selected and copied, but not changed.
#pragma once

#include <QPlainTextEdit>

#include <string_view>

class CuDescription : public QPlainTextEdit
{
public:
    static constexpr int aThird = -1; // as a number of lines: as many as there are room for

    explicit CuDescription (QWidget* parent);

    void SetText (std::string_view text);

    // Shares the place between the control above and this one, which has so many lines; 0: it is hidden.
    void PlaceBelow (QWidget& above, const QRect& place, int lines);
};
