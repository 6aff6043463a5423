// The steps of some work, one below the other: done, at work, to come. Each tells screen readers which it is.
#pragma once

#include <QScrollArea>

#include <span>
#include <string_view>
#include <vector>

class QLabel;

class CuStepList : public QScrollArea
{
public:
    explicit CuStepList (QWidget* parent);

    // `current` counts from 0; any other number is none.
    void SetSteps (std::span<const std::string_view> steps, int current);

    int WantedHeight () const;

    // Left of the texts, for the sign of a step.
    static constexpr int SignWidth = 24;

protected:
    void resizeEvent (QResizeEvent* event) override;

private:
    class Step;

    int RowHeight () const;

    std::vector<Step*> steps_;
    int current_ = -1;
};
