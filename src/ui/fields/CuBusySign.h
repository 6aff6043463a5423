// A sign that moves while the program works: a ring that turns, as long as it is in sight.
#pragma once

#include "platform/ui/UiTimers.h"

#include <QWidget>

class CuBusySign : public QWidget
{
public:
    explicit CuBusySign (QWidget* parent);

protected:
    void showEvent (QShowEvent* event) override;
    void hideEvent (QHideEvent* event) override;
    void paintEvent (QPaintEvent* event) override;

private:
    int angle_ = 0;
    UiTimers timer_;
};
