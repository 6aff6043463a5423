// A sign that moves while the program works: a ring that turns.
#pragma once

#include "platform/ui/UiTimers.h"

#include <QWidget>

class CuBusySign : public QWidget
{
public:
    explicit CuBusySign (QWidget* parent);

protected:
    void paintEvent (QPaintEvent* event) override;

private:
    int angle_ = 0;
    UiTimers timer_;
};
