// The window behind a script's dialogs: it covers the screen with a colour that changes from the top to the bottom,
// three texts and a picture.
#pragma once

#include "platform/ui/UiDialog.h"
#include "platform/ui/fonts.h"

#include <QImage>

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CmScriptBackDlg : public UiDialog
{
public:
    // Colours have red in the lowest byte.
    struct Look
    {
        std::string font;              // empty: one with serifs
        std::array<int, 3> heights {}; // points; the usual ones where one of them is 0
        std::string picture;
        std::uint32_t transparentColor = 0;
        std::uint32_t start = 0, end = 0;          // of the background
        std::uint32_t topText = 0, bottomText = 0; // of the first two texts, and of the last
    };

    CmScriptBackDlg (QWidget* owner, Look look);

    // The first two texts stand at the top, the third at the bottom. Nothing leaves a text as it is.
    void SetTexts (const std::array<std::optional<std::string_view>, 3>& texts);

protected:
    void prepare () override;
    void cancelled () override {}
    void paintEvent (QPaintEvent* event) override;

private:
    void draw (QPainter& painter, std::size_t text, int width, std::uint32_t color, int& y, bool upwards) const;

    const Look look_;
    const platform::InputBlock block_;
    std::vector<platform::TextMeasure> fonts_;
    QImage picture_;
    std::array<std::string, 3> texts_;
};
