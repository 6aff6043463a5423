// Shows formatted text: people scroll it, follow its links, copy and print it.
//
// Only what is seen is drawn. Everything can be done without a mouse: Tab goes from link to link, Return follows one,
// and the menu has the rest. What the text says can be read to people, see CuFormatTextAccess.
#pragma once

#include "base/CuText.h"
#include "formattext/CmFormatTextSettings.h"
#include "formattext/CwFormatText.h"
#include "platform/ui/metrics.h"

#include <QAbstractScrollArea>

#include <optional>
#include <string>
#include <string_view>

struct CmFormatTextOptions
{
    std::string header, footer; // of printed pages, see CmFormatTextPrintJob
    std::string settingsKey;    // where the registry keeps what CmFormatTextSettings says; empty: the usual place
    CwScript* engine = nullptr; // knows the pictures that scripts have made
    bool isInDialog = false;    // without a frame, on the colour of dialogs
    bool hasLinks = true;       // none where they would lead nowhere
};

class CmScriptFormatTextCtrl : public QAbstractScrollArea
{
public:
    using Options = CmFormatTextOptions;

    // What stands around the text outside of dialogs: the frame, and some room in it.
    static constexpr int inset = platform::metrics::edge + 4;

    explicit CmScriptFormatTextCtrl (QWidget* parent, Options options = {});

    // A text that is no markup is shown as it is, with what is wrong with it.
    void SetText (std::string_view markup);
    const std::string& Markup () const noexcept { return markup_; }

    // The next text finds pictures and fonts as they are then, not as they were loaded before.
    void ResetBeforeNextText () noexcept { isToReset_ = true; }

    const CwFormatText& Document () const noexcept { return text_; }
    int Revision () const noexcept { return revision_; } // another one for each text

    // Where the document's left upper corner is in the window.
    QPoint Origin () const;

    // The link or button that the keyboard has reached; nothing before the first one.
    std::optional<int> FocusedLink () const noexcept { return focused_; }
    void FocusLink (std::optional<int> number);
    void Follow (int number);

    // Scrolls to a part of the document.
    void ShowPlace (const QRect& place);

    // Each tells the user where it fails.
    void CopyText ();
    void CopyMarkup ();
    void Print ();
    void EditSettings ();

protected:
    // The control may show another text meanwhile, or be gone afterwards.
    virtual void OnLinkClicked (const std::string& id) = 0;

    void paintEvent (QPaintEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void focusInEvent (QFocusEvent* event) override;
    void focusOutEvent (QFocusEvent* event) override;
    void scrollContentsBy (int dx, int dy) override;
    void keyPressEvent (QKeyEvent* event) override;
    void wheelEvent (QWheelEvent* event) override;
    void mousePressEvent (QMouseEvent* event) override;
    void mouseMoveEvent (QMouseEvent* event) override;
    void contextMenuEvent (QContextMenuEvent* event) override;
    bool viewportEvent (QEvent* event) override;
    bool focusNextPrevChild (bool next) override;
    void changeEvent (QEvent* event) override;

private:
    bool Parse (std::string_view markup);
    void ShowFailure (std::string_view markup);
    void LayOut ();
    bool HasRing () const;
    void UpdateHover (std::optional<QPoint> place);
    void Repaint (std::optional<int> link);
    int NotchesOf (int turned);
    void Report (const CuText& text);

    const Options options_;
    CmFormatTextSettings settings_;
    CwFormatText text_;
    std::string markup_; // as it was given
    bool isToReset_ = false;
    int revision_ = 0;
    int restOfNotch_ = 0;              // of the wheel, for which the text has been scrolled
    int margin_ = 0;                   // room for the ring of the focus
    QSize laidOutFor_;                 // the room without scroll bars
    std::optional<int> hot_, focused_; // links by their numbers, under the mouse and at the keyboard
};
