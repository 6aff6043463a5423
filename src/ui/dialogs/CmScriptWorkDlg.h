// The window in which a script keeps a log of its work: a status above lines that grow. At the end the user closes it.
//
// It stands while the program works, so its owner cannot be used meanwhile; dialogs open above it.
#pragma once

#include "drawing/CuButtonBitmaps.h"
#include "platform/ui/UiDialog.h"

#include <QTimer>

#include <string>
#include <string_view>

class CmStyleList;
class QLabel;
class QPushButton;

class CmScriptWorkDlg : public UiDialog
{
public:
    static constexpr int WholeScreen = -1;

    enum PictureAt
    {
        Left = 1, // and any number that is not listed here
        Right = 2,
        Top = 4,
        Bottom = 8,
        LeftMulti = 16 // drawn down the whole side, as CuButtonBitmaps loads it
    };

    struct Look
    {
        std::string title; // empty: a plain one
        std::string picture;
        int pictureAt = Left;
        int width = 0, height = 0; // inside the frame; 0: the usual ones
    };

    CmScriptWorkDlg (QWidget* owner, Look look);

    void SetStatus (std::string_view text);
    void AddLine (std::string_view text); // with the marks of CmStyleList

    // For threads that write the status themselves.
    platform::WindowId StatusWnd () const noexcept { return statusWnd_; }

    // From now on the user can close it. The window stays until its owner, who looks at IsClosed, destroys it.
    void ShowCloseButton ();
    bool IsClosed () const noexcept { return isClosed_; }

protected:
    void prepare () override;
    void cancelled () override;
    void paintEvent (QPaintEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;

private:
    QSize pictureSize () const;
    void layOut ();

    const Look look_;
    const platform::InputBlock block_;
    CuButtonBitmaps side_;
    QImage picture_;
    std::string status_;
    QTimer pause_; // between two that are painted: to paint takes longer than many a step of the script's work
    QLabel* statusLabel_ = nullptr;
    platform::WindowId statusWnd_ = 0;
    CmStyleList* lines_ = nullptr;
    QPushButton* ok_ = nullptr;
    bool isClosed_ = false;
};
