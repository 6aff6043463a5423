// A data-entry form before it has any window: its definition, and the places of its controls.
//
// The form engine, CmCompoData, is one of these. It sets the metrics, loads a definition, has the layout made and goes
// through its items to make the controls. Only Layout needs a display.
#pragma once

#include "forms/definition/CwSetVarDefinition.h"
#include "forms/layout/CwSetVarButtons.h"
#include "forms/layout/CwSetVarLayoutItem.h"
#include "forms/layout/CwSetVarLayoutMetrics.h"
#include "platform/ui/fonts.h"
#include "text/CuWordWrap.h"

#include <QRect>

#include <list>
#include <optional>
#include <string_view>

class CwScript;
class QWidget;

// What a layout has to know about the world.
struct CwSetVarSurroundings
{
    CuTxt::Measure textWidth; // in the font of the form's window
    int lineHeight = 0;
    QSize frame; // that the desktop puts around the window
    QSize workArea;
    platform::FontSpec font {}; // the same, for documents
    CwScript* engine = nullptr; // knows the pictures that scripts have made for them
};

class CwSetVarDlgLayout : public CwSetVarDefinition
{
public:
    explicit CwSetVarDlgLayout (std::string_view keyText = {}, CuEnvelope keyMode = {});

    // ---- Set by the host before a definition is loaded

    // Negative margins become the base ones.
    void SetMetrics (const CwSetVarLayoutMetrics& metrics);
    const CwSetVarLayoutMetrics& Metrics () const noexcept { return metrics_; }

    // The form fills this part of its window, which keeps its size.
    void SetHostArea (const QRect& area);
    void SetMinLabelWidth (int width) noexcept { minLabelWidth_ = width; }

    bool Load (QWidget* window, CwSetVarSource& source, std::string_view mainSection, const CwSetVarButtons& buttons,
               const LoadOptions& options);
    void Clear ();

    // ---- The layout

    // Gives the items, buttons and the scroll bar their places, and its size to a window that has no host area. May be
    // called again. False: the form cannot be shown, and why is reported.
    bool Layout ();

    // The same where somebody else measures texts and screen; the window keeps its size.
    bool ComputeLayout (const CwSetVarSurroundings& around);
    QSize WantedSize () const noexcept { return wantedSize_; }

    // FirstItem (); while (NextItem (item)) ...
    void FirstItem ();
    bool NextItem (CwSetVarItemView& view);

    // With their places, as the layout has them; the host's offset is in there.
    CwSetVarButtons& Buttons () noexcept { return buttons_; }
    QRect ScrollBarPlace () const;
    int GetRequiredWidth () const noexcept { return requiredWidth_; }
    int GetLabelWidth () const noexcept { return labelWidth_; }

protected:
    CwScript* callingEngine_ = nullptr;

private:
    friend class CwSetVarArrangement;

    CwSetVarLayoutMetrics metrics_;
    CwSetVarButtons buttons_;
    std::optional<QRect> hostArea_;
    int minLabelWidth_ = 0;
    int requiredWidth_ = 0, labelWidth_ = 0;
    QSize wantedSize_; // of the inside of the window
    QRect scrollBar_;
    std::list<CwSetVarLayoutItem> items_;
    std::list<CwSetVarLayoutItem>::iterator nextItem_ = items_.end ();
};
