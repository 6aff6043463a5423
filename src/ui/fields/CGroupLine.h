// A line across a dialog with a heading set into it, above the controls that belong together.
#pragma once

#include <QLabel>

#include <string>
#include <string_view>

class CGroupLine : public QLabel
{
public:
    // Without a text, the line goes from end to end. It stands at the height of the text, or in the middle of the
    // control (Qt::AlignVCenter).
    explicit CGroupLine (QWidget* parent, std::string_view text = {},
                         Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignTop);

    void SetText (std::string_view text);

    QSize sizeHint () const override;

protected:
    void paintEvent (QPaintEvent* event) override;

private:
    Qt::Alignment alignment_;
};
