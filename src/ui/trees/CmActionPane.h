// A list or tree with the button "Action" beside it. The button's menu is the context menu of the list too, and is made
// anew each time it opens.
#pragma once

#include "platform/ui/UiKeys.h"
#include "ui/buttons/CmMenuButton.h"

class UiTree;

class CmActionPane : public QWidget, public UiKeys, protected CmMenuButtonCB
{
public:
    enum class Button
    {
        Text,
        Compact, // an arrow only
        None
    };

    CmActionPane (QWidget* parent, Button button);
    ~CmActionPane () override;

    QSize sizeHint () const override { return {400, 200}; }

    // Numbers for the parts, counted from the one behind `id`; 0 gives none. The next free one comes back.
    virtual int SetControlIds (int id);

    // Names the list for those who cannot see which one the button stands beside.
    void NameButton (const QString& list);

protected:
    // The list belongs to the caller, and must go before this does. The Tab key leads from it to the button, and to
    // those that stand below.
    void SetView (UiTree& view, std::initializer_list<QWidget*> below = {});
    void SetButton (Button button);

    // "Action", but with another letter marked: where a dialog has two of them.
    void SetButtonText (std::string_view text);

    virtual bool HasMenu () const { return button_ != Button::None; } // for the list
    virtual void FillMenu (UiMenu& menu) = 0;
    virtual void OnMenuCommand (int command) = 0;

    // The context menu of the list; owners may show another one.
    virtual void ShowContextMenu (QPoint screenPlace) { menuButton_.ShowMenuAt (screenPlace); }

    // The right button was pressed here: the item there becomes the current one.
    virtual void SelectAt (QPoint inView);

    // What else stands below the button, at this place.
    virtual void LayOutBelowButton (QPoint) {}
    virtual int WidthBelowButton () const { return 0; }

    void OnMenuButton (CmMenuButton& button, UiMenu& menu) override;
    bool keyBefore (QWidget*, const QKeyEvent&) override { return false; }
    void contextMenuEvent (QContextMenuEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void changeEvent (QEvent* event) override;
    void LayOut ();

private:
    Button button_;
    UiTree* view_ = nullptr;
    UiMenu menu_;
    CmMenuButton menuButton_;
};
