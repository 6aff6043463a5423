// The frame of a wizard: a window that shows one page of several, its title above it, and a bar at the side that tells
// which pages there are. It knows the way from page to page.
//
// Who derives from it brings the pages, their pictures, and the buttons below them.
#pragma once

#include "platform/ui/UiDialog.h"
#include "platform/ui/UiKeys.h"
#include "wizard/frame/CmWizardPage.h"
#include "wizard/frame/CuWizardPictures.h"

#include <QPointer>

#include <string>
#include <vector>

class CuTextBlock;
class CWizardBar;
class QPlainTextEdit;

class CmWizard : public UiDialog, public UiKeys
{
public:
    explicit CmWizard (QWidget* owner = nullptr);
    ~CmWizard () override;

    // In the order in which they are shown; they must live as long as the frame is used.
    void SetPages (std::vector<CmWizardPage*> pages);
    const std::vector<CmWizardPage*>& Pages () const noexcept { return pages_; }
    CmWizardPage* CurrentPage () const noexcept { return current_; } // null before the first is shown

    // Shows the page or, where it takes no part now, the nearest before it that does, else the nearest behind it.
    void SetActivePage (CmWizardPage& page);

    // Asks the page whether it may be left; the way back is always open.
    void NextPage ();
    void PreviousPage ();

    // Asks all pages in their order whether they may be left. False where one refuses.
    bool LeaveAllPages ();

    // To all pages, or those behind one.
    void NotifyPagesChanged (unsigned changes, const CmWizardPage* after = nullptr);

    // The page has changed as a whole while it was in sight.
    void ShowAgain ();

    bool IsFirstPage () const;
    bool IsLastPage () const;

    void ShowPageHelp ();

    // The page comes first, whenever its controls were made, then the buttons below it, then the bar.
    void SetTabOrder ();

    CuWizardPictures pictures;

    int LineHeight () const { return fontMetrics ().height (); }
    int BarWidth () const noexcept { return barWidth_; }

    bool keyBefore (QWidget* control, const QKeyEvent& key) override;

protected:
    static constexpr int sideMargin = 8;

    // Asks the page for its title and subtitle, and places everything that belongs to the frame.
    void UpdateHead ();
    void UpdateLayout (); // the places only

    // The focus is on its way from one page to the next: what it would leave stays as it is until it has arrived.
    bool IsChangingPage () const noexcept { return isChangingPage_; }

    virtual void OnPageChanged () = 0;
    virtual void SetDefaultFocus () = 0; // where the page leaves it to the frame

    // Return was pressed anywhere but in a text of several lines. True: that was all.
    virtual bool HandleReturnKey (QWidget& control) = 0;

    // The user has chosen a page in the bar.
    virtual void GoToPage (CmWizardPage& page) = 0;

    void SetProgramName (std::string_view name); // beside the picture in the head of the bar

    // The controls below the pages, in the order in which Tab goes through them. The bar comes last.
    virtual std::vector<QWidget*> ButtonsBelow () const = 0;

    void keyPressEvent (QKeyEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void paintEvent (QPaintEvent* event) override;

private:
    void ShowActivePage ();
    bool FillBar (); // whether pages can stand in it, now or later
    void PlacePage (const QRect& title);

    std::vector<CmWizardPage*> pages_;
    CmWizardPage* current_ = nullptr;
    CWizardBar* bar_;
    CuTextBlock *title_, *subtitle_;
    QPlainTextEdit* text_;        // of pages that are only that
    QPointer<QWidget> described_; // the button that has the text beside its name, for screen readers
    std::vector<CmWizardPage*> pagesInBar_;
    int barWidth_ = 0;
    int headBottom_ = 0, pageBottom_ = 0; // where the lines are
    bool isShowingHelp_ = false, isChangingPage_ = false;
};
