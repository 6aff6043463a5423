/*
 * Shows a box with picture, name, description, links and one or two buttons, all placed by hand in
 * pixels. The widths are settled first, then the texts are wrapped to them, and their line counts
 * give the rows for everything below. prepare does this from top to bottom and leaves the buttons
 * and the final window size to addBottom. Show builds and runs the dialog on the GUI thread and
 * does nothing where there is no screen.
 */
#include "ui/dialogs/CwAboutDlg.h"

#include "base/CuFormat.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/icons.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "ui/buttons/CuLink.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QFrame>
#include <QLabel>
#include <QPushButton>

#include <algorithm>

namespace
{
using platform::metrics::border;

// The addresses stand in where the content gives none; the name appears in the line with the years
// in any case.
constexpr char makerName[] = "Morvane", makerAddress[] = "https://www.morvane.example",
               makerMail[] = "support@morvane.example";
constexpr int margin = 10, top = 7, pictureSize = 64, textGap = 10;
constexpr double textPart = 0.33; // of the screen's width

class Dialog : public UiDialog
{
public:
    Dialog (QWidget* owner, const CwAboutDlg::Content& content)
        : UiDialog (owner), content_ (content), measure_ (font ())
    {
        setTitle (content.title.empty () ? CuFormat ({"Über [*]", "About [*]"}, content.name) : content.title);
    }

protected:
    void prepare () override;

private:
    // The widths and addBottom all ask here, so that room is kept for the second button exactly
    // when it is made.
    bool hasExtra () const
    {
        return !content_.extraButton.empty () && !content_.extraTitle.empty () && !content_.extraText.empty ();
    }
    int buttonWidth () const;
    int buttonsWidth () const { return hasExtra () ? 2 * buttonWidth () + 10 : buttonWidth (); }
    std::string nameText () const;
    // Rows count from 0: with a line height of 16, row 3 begins at 7 + 3 * 16 = 55.
    int lineAt (int line) const { return top + line * measure_.lineHeight (); }
    void addText (int x, int y, const std::vector<std::string>& lines) { addText (x, y, lines, font ()); }
    void addText (int x, int y, const std::vector<std::string>& lines, const QFont& font);
    CuLink* addLink (int x, int y, std::string_view text, const std::string& target);
    int addPicture ();
    void addBottom (int y, int width);

    // Not a copy: the caller's content has to outlive the dialog. It does, since Show creates and
    // runs the dialog within one call.
    const CwAboutDlg::Content& content_;
    platform::TextMeasure measure_;
};

// Both buttons get the width that the longer caption needs, but at least 100.
int Dialog::buttonWidth () const
{
    int width = CuStuff::FitTextToWidth ("&Ok", font ());
    if (hasExtra ())
        width = std::max (width, CuStuff::FitTextToWidth (content_.extraButton, font ()));
    return std::max (width + 2 * border + 12, 100);
}

std::string Dialog::nameText () const
{
    return content_.version.empty () ? content_.name : CuFormat ("[*] ([*])", content_.name, content_.version);
}

void Dialog::addText (int x, int y, const std::vector<std::string>& lines, const QFont& font)
{
    // One label for each line, each exactly one line high, so that the rows stay in step with
    // lineAt. The font is set before the size is asked for, as bold text is wider.
    for (const std::string& line : lines)
    {
        auto* const label = new QLabel (platform::toQt (line), this);
        label->setTextFormat (Qt::PlainText);
        label->setFont (font);
        label->move (x, y);
        label->resize (label->sizeHint ().width (), measure_.lineHeight ());
        y += measure_.lineHeight ();
    }
}

CuLink* Dialog::addLink (int x, int y, std::string_view text, const std::string& target)
{
    auto* const link = new CuLink (text, this);
    link->move (x, y);
    link->resize (link->sizeHint ().width (), measure_.lineHeight ());
    // The target is captured by value, because the strings in prepare are gone by the time of a
    // click.
    connect (link, &QAbstractButton::clicked, this, [target] { CuStuff::OpenOnDesktop (target); });
    return link;
}

int Dialog::addPicture ()
{
    auto* const label = new QLabel (this);
    label->move (margin, top);
    if (content_.picture.isNull ())
        label->setPixmap (platform::iconPixmap (platform::icon::program, pictureSize));
    else
        label->setPixmap (QPixmap::fromImage (content_.picture));
    label->resize (label->sizeHint ());
    return label->height ();
}

void Dialog::prepare ()
{
    CuStuff::SetWindowIconFromModule (*this);
    const int pictureHeight = addPicture ();
    // Finds the picture because it is the only label so far; this has to come before the first
    // addText.
    const int pictureWidth = findChild<QLabel*> ()->width ();

    const std::string web = content_.webAddress.empty () ? makerAddress : content_.webAddress;
    const std::string mail = content_.mailAddress.empty () ? makerMail : content_.mailAddress;
    const std::string_view webLabel = CuPickText ({"Kontakt: ", "WWW: "}), mailLabel = "EMail: ";
    // The wider of the two labels sets the column, so that both links begin at the same x.
    const int labelWidth = std::max (CuStuff::TextWidth (webLabel, font ()), CuStuff::TextWidth (mailLabel, font ()));
    const int linkWidth = std::max (CuStuff::TextWidth (web, font ()), CuStuff::TextWidth (mail, font ()));

    // The widest of three needs: label with link, a share of the screen, and the buttons less what
    // the picture already covers. On a work area of 1920 with links of 250, the share wins with
    // 633.
    int textWidth = std::max ({labelWidth + linkWidth, static_cast<int> (textPart * CuWorkAreaWidth ()),
                               buttonsWidth () - pictureWidth - textGap});
    QFont bold = font ();
    bold.setBold (true);
    const platform::TextMeasure boldMeasure (bold);
    const std::vector<std::string> name = CuWrapLines (nameText (), boldMeasure, textWidth);
    // The line break in front leaves an empty row between the name and the description.
    const std::vector<std::string> about =
        CuWrapLines ("\n" + content_.description + "\nFeatures: ANSI 32Bit MultiLang", measure_, textWidth);
    // A line may have come out wider than asked, so the column grows to hold it. The further text
    // is wrapped afterwards and uses the final width.
    textWidth = std::max ({textWidth, CuWidestLine (name, boldMeasure), CuWidestLine (about, measure_)});
    const std::vector<std::string> more = CuWrapLines (content_.moreText, measure_, textWidth);

    // With a picture of 64 and text of 633, left is 84 and width 707. The text then ends at 717,
    // which is also margin + width, the right end of the line below.
    const int left = pictureWidth + 2 * margin, width = pictureWidth + textWidth + textGap;
    const int nameCount = static_cast<int> (name.size ()), moreCount = static_cast<int> (more.size ());
    // The rows below count from here. With one line of name and four of description it is 5: the
    // web link is in row 6, the mail in 7, the years in 9 and the further text from 11.
    const int count = nameCount + static_cast<int> (about.size ());
    addText (left, top, name, bold);
    addText (left, lineAt (nameCount), about);
    addText (left, lineAt (count + 1), {std::string (webLabel)});
    addLink (left + labelWidth, lineAt (count + 1), web, web);
    addText (left, lineAt (count + 2), {std::string (mailLabel)});
    addLink (left + labelWidth, lineAt (count + 2), mail, "MAILTO:" + mail);
    // The space at the end belongs to the measured width and keeps the link off the years.
    const std::string years = "\xA9 2004-2026 ";
    addText (left, lineAt (count + 4), {years});
    addLink (left + CuStuff::TextWidth (years, font ()), lineAt (count + 4), makerName, makerAddress);
    addText (left, lineAt (count + 6), more);

    // The number of rows down to the last one used: for a count of 5 that is 10 without further
    // text and 13 with two lines of it.
    const int lines = more.empty () ? count + 5 : count + 6 + moreCount;
    // Text and picture both start at top, which is 7, so the line at height + 14 lies 7 below the
    // taller of them, and the buttons' part begins 7 below the line.
    const int height = std::max (pictureHeight, lines * measure_.lineHeight ());
    auto* const line = new QFrame (this);
    line->setFrameStyle (QFrame::HLine | QFrame::Plain);
    line->setForegroundRole (QPalette::Mid);
    line->setGeometry (margin, height + 14, width, 2);
    addBottom (height + 23, width);
}

void Dialog::addBottom (int y, int width)
{
    const int lineHeight = measure_.lineHeight ();
    const std::vector<std::string> text = CuWrapLines (content_.buttonsText, measure_, width - buttonsWidth () - 10);
    // Leaves at least 20 more than the buttons are high. With a line height of 16 that is 48 for
    // buttons of 28, which then sit 10 below y.
    const int height = std::max (lineHeight + 32, static_cast<int> (text.size ()) * lineHeight);
    addText (margin, y, text);

    const int buttonWidth = this->buttonWidth (), buttonHeight = lineHeight + 12;
    const int buttonTop = y + (height - buttonHeight) / 2;
    auto* const ok = new QPushButton (QStringLiteral ("&Ok"), this);
    // The right edge is at width + 10, flush with the line above. The second button ends 10 before
    // this one, the gap that buttonsWidth reckons with.
    ok->setGeometry (width - buttonWidth + 10, buttonTop, buttonWidth, buttonHeight);
    ok->setDefault (true);
    connect (ok, &QPushButton::clicked, this, [this] { end (Ok); });
    if (hasExtra ())
    {
        auto* const extra = new QPushButton (platform::toQt (content_.extraButton), this);
        extra->setGeometry (width - 2 * buttonWidth, buttonTop, buttonWidth, buttonHeight);
        connect (extra, &QPushButton::clicked, this,
                 [this] { CwMsgBox::Show (this, content_.extraTitle, content_.extraText); });
        // The second button is made later but lies to the left, so the order of the Tab key is set
        // to follow the screen.
        setTabOrder (extra, ok);
    }
    ok->setFocus ();
    // The size has to be fixed first, since the centring uses it.
    setFixedSize (width + 2 * margin, y + height + top);
    CuCenterWindow (*this, size ());
}
}

void CwAboutDlg::Show (QWidget* owner, const Content& content)
{
    if (platform::hasScreen ())
        platform::callGui ([&] { Dialog (owner, content).run (); });
}
