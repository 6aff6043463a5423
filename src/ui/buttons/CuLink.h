// A word that opens something: underlined, in a colour of its own, with another one under the mouse or while it has the
// focus.
#pragma once

#include <QAbstractButton>

#include <string_view>

class CuLink : public QAbstractButton
{
public:
    CuLink (std::string_view text, QWidget* parent);

    QSize sizeHint () const override;

protected:
    void paintEvent (QPaintEvent* event) override;
    void enterEvent (QEnterEvent* event) override;
    void leaveEvent (QEvent* event) override;
    void nextCheckState () override;

private:
    bool isHot_ = false;
};
