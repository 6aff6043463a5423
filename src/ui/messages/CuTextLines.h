// Lines of a message, drawn as they were broken; more than fit are scrolled. Some at the end may change, such as a
// countdown. To screen readers they are a label.
#pragma once

#include "platform/ui/fonts.h"

#include <QLabel>

#include <string>
#include <vector>

class QScrollBar;

class CuTextLines : public QLabel
{
public:
    CuTextLines (const platform::TextMeasure& measure, QWidget* parent);

    void SetText (std::vector<std::string> lines, std::vector<std::string> end = {});
    void SetEnd (std::vector<std::string> end);

    const std::vector<std::string>& Lines () const noexcept { return lines_; }
    int Count () const noexcept { return static_cast<int> (lines_.size ()); }

    // The bar moves by whole lines; the last page ends with the last line.
    void ScrollWith (QScrollBar& bar);

protected:
    void paintEvent (QPaintEvent* event) override;
    void wheelEvent (QWheelEvent* event) override;

private:
    void changed ();

    const platform::TextMeasure& measure_;
    std::vector<std::string> lines_;
    std::size_t fixed_ = 0; // lines that stay
    QScrollBar* bar_ = nullptr;
};
