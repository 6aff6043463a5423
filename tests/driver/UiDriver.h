// The user of tests: presses, types, chooses and reads what a person could.
//
//     const UiDriver user;
//     user.expect ("Question", [] (UiWindow& box) { box.press ("Yes"); });
//     EXPECT_EQ (CwMsgBox::Show (...), 6);
//
// A dialog keeps its caller waiting, so a test says beforehand what it will do with it. Dialogs and menus that nobody
// expects are closed and fail the test, and so does a dialog that is still there when its user has done everything.
// Windows stand on a screen of 1280 by 1024 pixels at 96 dpi that nobody sees, unless the environment names another.
#pragma once

#include <QImage>
#include <QPointer>
#include <QWidget>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class UiWindow
{
public:
    explicit UiWindow (QWidget* window) : window_ (window) {}

    bool isOpen () const { return window_ && window_->isVisible (); }
    QWidget* widget () const { return window_; }
    std::string title () const;

    // What can be read in the window, from the top to the bottom: labels, buttons, edits, rows of lists.
    std::vector<std::string> texts () const;
    bool shows (std::string_view part) const;

    // The letters that lead to more than one control, with what is written there. Menus have letters of their own.
    std::string sharedLetters () const;

    // A button, a box or an item by what is written on it, without its underlined letter. Fails the test where it is
    // not to be seen or not to be used.
    void press (std::string_view text);
    bool isChecked (std::string_view text) const;
    bool isEnabled (std::string_view text) const;

    // At the control that has the focus.
    void type (std::string_view text);
    void key (Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier);
    QWidget* focus () const;

    // An item of a list, a tree, a combo box or a menu.
    void choose (std::string_view text);

    void click (QPoint place, Qt::MouseButton button = Qt::LeftButton);

    // What window managers do when a dialog above it has gone: letters of titles work again.
    void bringToFront ();

    // Lets time pass while the windows live.
    void wait (int milliseconds) const;

    QImage picture () const;

    // Ends a dialog as no user could.
    void end (int answer = 0);

    template <class Widget>
    Widget* find () const
    {
        for (QWidget* const child : window_->findChildren<QWidget*> ())
            if (auto* const found = dynamic_cast<Widget*> (child))
                return found;
        return nullptr;
    }

private:
    QWidget* control (std::string_view text) const;

    QPointer<QWidget> window_;
};

class UiDriver
{
public:
    using Action = std::function<void (UiWindow& window)>;

    UiDriver ();
    ~UiDriver (); // fails the test where an expected window has not come

    UiDriver (const UiDriver&) = delete;
    UiDriver& operator= (const UiDriver&) = delete;

    // The next dialog; menus have no title.
    void expect (std::string_view title, Action action) const;
    void expectMenu (std::string_view choice) const;

    // A window that is open now. Fails the test where there is none.
    static UiWindow window (std::string_view title);
    static std::vector<std::string> openWindows ();

    // The addresses and files that the program wanted to open on the desktop since the last call; nothing is opened.
    static std::vector<std::string> opened ();
};
