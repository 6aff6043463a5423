// A text on as many lines as there is room for. One that is longer ends in "...", and the whole is its tool tip.
#pragma once

#include <QLabel>

#include <string_view>

class CuTextBlock : public QLabel
{
public:
    explicit CuTextBlock (QWidget* parent, Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignTop);

    void SetText (std::string_view text);

    // How high the text is when it is so many pixels wide.
    int HeightFor (int width) const;

protected:
    void paintEvent (QPaintEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;

private:
    struct Lines
    {
        QStringList texts;
        bool isWhole = true;
    };
    Lines Break (int width, int maxLines) const;
    int RoomForLines () const;
};
