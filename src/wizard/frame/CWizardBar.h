// The bar at the side of the wizard: whose wizard it is, which pages are done, where the user is, and what comes next.
//
// Pictures that leave room beside them get a text: the name of the program, the titles of the pages. To the keyboard
// the bar is one control; Up and Down move in it.
#pragma once

#include <QAbstractButton>

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class CuTextBlock;
class CuWizardPictures;
class CWizardButton;

class CWizardBar : public QWidget
{
public:
    struct Row
    {
        enum class Place
        {
            Done,
            Current,
            ToCome
        };
        int button; // the number of its pictures
        std::string title;
        Place place;

        bool operator== (const Row&) const = default;
    };

    CWizardBar (QWidget* parent, const CuWizardPictures& pictures);

    void SetProgramName (std::string_view name);

    // `top`: how high the head of the window is.
    void SetRows (std::vector<Row> rows, int top);

    const std::vector<CWizardButton*>& Buttons () const noexcept { return buttons_; }

    // How wide it wants to be: without pages it shows the picture in its head only.
    int WantedWidth (bool hasButtons) const;

    std::function<void (int row)> chosen;

protected:
    void paintEvent (QPaintEvent* event) override;
    void resizeEvent (QResizeEvent* event) override;
    void wheelEvent (QWheelEvent* event) override;
    void keyPressEvent (QKeyEvent* event) override;

private:
    void PlaceRows ();
    void ShowCurrent ();
    int CurrentRow () const; // -1: none
    int FocusedRow () const;
    int RowsTop () const;
    int VisibleCount () const;

    const CuWizardPictures& pictures_;
    CuTextBlock* name_;
    std::vector<Row> rows_;
    std::vector<CWizardButton*> buttons_; // one for each row, and some that wait
    int top_ = 0, rowsBottom_ = 0;
    int first_ = 0; // of the rows in sight
};
