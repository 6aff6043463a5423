// The titles of a list's columns. Those that can be clicked can be reached by the Tab key as well: the arrow keys
// choose one, together with Ctrl they change its width, and the space bar clicks it.
#pragma once

#include <QHeaderView>

class UiHeader : public QHeaderView
{
public:
    explicit UiHeader (QWidget* parent);

protected:
    void paintSection (QPainter* painter, const QRect& place, int column) const override;
    void keyPressEvent (QKeyEvent* event) override;
    void focusInEvent (QFocusEvent* event) override;
    void focusOutEvent (QFocusEvent* event) override;

private:
    void choose (int column);

    int current_ = 0;
};
