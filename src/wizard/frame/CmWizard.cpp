/*
 * Leads through the pages and lays out title, page and bar around them. SetActivePage picks a page
 * that takes part and calls ShowAgain, which fills the head, shows the page, gives it the focus
 * and then reports by OnPageChanged. IsPageActive is asked anew at each step, so the way may
 * change while the user works. Hooks of a page may themselves change the page; hence the checks of
 * current_ after such calls. UpdateLayout sets the measures that paintEvent draws by.
 */
#include "wizard/frame/CmWizard.h"

#include "platform/ui/metrics.h"
#include "platform/ui/text.h"
#include "ui/fields/CuTextBlock.h"
#include "wizard/frame/CWizardBar.h"
#include "wizard/frame/CWizardButton.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPainter>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTextEdit>

#include <algorithm>
#include <ranges>

using platform::systemColor;
using platform::SystemColor;

namespace
{
constexpr int titleTop = 10, pageMargin = 12, subtitleLines = 3, longestLine = 640;

QFont scaled (QFont font, double factor)
{
    // Adding 0.5 rounds to the nearest pixel: 13 * 1.2 is 15.6 and gives 16.
    font.setPixelSize (static_cast<int> (font.pixelSize () * factor + 0.5));
    font.setBold (true);
    return font;
}

void setTextColor (QWidget& widget, SystemColor color)
{
    QPalette palette = widget.palette ();
    palette.setColor (QPalette::WindowText, systemColor (color));
    widget.setPalette (palette);
}

// Only texts that can be written in count. In one that is read-only, like text_, Return still
// belongs to the wizard.
bool isLongText (const QWidget& control)
{
    const auto* const plain = dynamic_cast<const QPlainTextEdit*> (&control);
    const auto* const rich = dynamic_cast<const QTextEdit*> (&control);
    return (plain && !plain->isReadOnly ()) || (rich && !rich->isReadOnly ());
}
}

CmWizard::CmWizard (QWidget* owner)
    : UiDialog (owner, Sizable | MinimizeBox | MaximizeBox),
      bar_ (new CWizardBar (this, pictures)),
      title_ (new CuTextBlock (this)),
      subtitle_ (new CuTextBlock (this)),
      text_ (new QPlainTextEdit (this))
{
    setTextColor (*subtitle_, SystemColor::SecondText);
    text_->setReadOnly (true);
    text_->setFrameStyle (QFrame::NoFrame);
    // Without the margin, the text starts at the same left edge as the title.
    text_->document ()->setDocumentMargin (0);
    // `row` is an index into pagesInBar_, which FillBar fills in step with the rows it gives to
    // the bar.
    bar_->chosen = [this] (int row) { GoToPage (*pagesInBar_[static_cast<std::size_t> (row)]); };
}

CmWizard::~CmWizard () = default;

void CmWizard::SetProgramName (std::string_view name)
{
    bar_->SetProgramName (name);
}

// ---- From page to page

void CmWizard::SetPages (std::vector<CmWizardPage*> pages)
{
    // The old page may not be in the new list. InitPage runs once the list is complete, so that a
    // page can already look at the others.
    current_ = nullptr;
    pages_ = std::move (pages);
    for (CmWizardPage* const page : pages_)
        page->InitPage ();
}

void CmWizard::SetActivePage (CmWizardPage& page)
{
    const auto wanted = std::ranges::find (pages_, &page);
    const auto isActive = [] (CmWizardPage* other) { return other->IsPageActive (); };
    CmWizardPage* target = nullptr;
    // Goes back from the wanted page. Of A, B, C and D with only A and D active, C leads to A;
    // with only D active, the search below finds D. A page that is not in the list gives the end,
    // and nothing happens.
    for (auto place = wanted; !target && place != pages_.end (); --place)
    {
        if (isActive (*place))
            target = *place;
        // Stepping back from the first element is not allowed, so the loop has to end here.
        if (place == pages_.begin ())
            break;
    }
    if (!target)
        if (const auto later = std::find_if (wanted, pages_.end (), isActive); later != pages_.end ())
            target = *later;
    if (!target || target == current_)
        return;
    // current_ changes first, because ShowAgain works on it. A hook may lead back: going from A to
    // B, whose OnBeforeShow returns to A, the inner call hides B, and here `before` equals
    // current_, so that A stays in sight.
    CmWizardPage* const before = std::exchange (current_, target);
    ShowAgain ();
    // Had the old page gone earlier, the focus would go from button to button on its way, and screen readers name each.
    if (before && before != current_)
        before->hide ();
}

void CmWizard::ShowAgain ()
{
    {
        // The old value comes back at the end of the block, before OnPageChanged. In a nested call
        // that is still true, so the outer change is not declared over too early.
        const QScopedValueRollback changing (isChangingPage_, true);
        UpdateHead ();
        if (current_) // a wizard may have nothing to ask
            ShowActivePage ();
    }
    OnPageChanged ();
}

void CmWizard::ShowActivePage ()
{
    CmWizardPage& page = *current_;
    page.OnBeforeShow ();
    page.UpdatePage ();
    // The nested call has already shown the other page and set its focus; going on would bring
    // this one up over it.
    if (current_ != &page) // a script has led elsewhere
        return;
    // A page of text stays hidden itself; text_ shows its subtitle in its place.
    page.setVisible (page.PageKind () == CmWizardPage::Kind::Controls);
    SetTabOrder ();
    // The button described last may be shown on the next page too and would still read out the old
    // text.
    if (described_)
        described_->setAccessibleDescription ({});
    described_ = nullptr;
    QWidget* const first = page.FirstControl ();
    if (!first)
    {
        // The frame has to choose its button first, as focusWidget () below asks for the result.
        SetDefaultFocus ();
        if (page.PageKind () == CmWizardPage::Kind::Text && focusWidget ())
        {
            described_ = focusWidget (); // what the eye reads first is said with the button
            described_->setAccessibleDescription (title_->text () + u'\n' + text_->toPlainText ());
        }
        return;
    }
    if (auto* const edit = dynamic_cast<QLineEdit*> (first))
        edit->selectAll ();
    first->setFocus ();
}

void CmWizard::SetTabOrder ()
{
    std::vector<QWidget*> order;
    if (QWidget* const last = current_ ? current_->LastControl () : nullptr)
        order.push_back (last);
    std::ranges::copy (ButtonsBelow (), std::back_inserter (order));
    std::ranges::copy (bar_->Buttons (), std::back_inserter (order));
    // Each widget goes to the end of the chain in turn, so they finish there in the order of the
    // list: the last control of the page, the buttons, the bar.
    for (QWidget* const button : order)
    {
        // The chain is a ring, so what comes before the window is its end. The search stops at the
        // window where nothing takes the focus.
        QWidget* last = previousInFocusChain ();
        while (last != this && last->focusPolicy () == Qt::NoFocus) // the toolkit puts nothing behind those
            last = last->previousInFocusChain ();
        setTabOrder (last, button);
    }
}

void CmWizard::NextPage ()
{
    CmWizardPage* const left = current_;
    // OnLeavePage may have changed the page itself; a further step would then skip one.
    if (!left || !left->OnLeavePage (true) || current_ != left)
        return;
    // Pages that take no part are passed over. If none is left, the current page stays.
    for (auto next = std::ranges::find (pages_, left); next != pages_.end (); ++next)
        if (*next != left && (*next)->IsPageActive ())
            return SetActivePage (**next);
}

void CmWizard::PreviousPage ()
{
    const auto current = std::ranges::find (pages_, current_);
    for (CmWizardPage* const page : std::ranges::subrange (pages_.begin (), current) | std::views::reverse)
        if (page->IsPageActive ())
            return SetActivePage (*page);
}

bool CmWizard::LeaveAllPages ()
{
    // Stops at the first refusal: the pages behind it are not asked. Those that take no part are
    // asked too.
    return std::ranges::all_of (pages_, [] (CmWizardPage* page) { return page->OnLeavePage (true); });
}

void CmWizard::NotifyPagesChanged (unsigned changes, const CmWizardPage* after)
{
    // `after` must be one of the pages, as the step behind it is taken without a test.
    auto place = after ? std::ranges::find (pages_, after) + 1 : pages_.begin ();
    for (; place != pages_.end (); ++place)
        (*place)->OnPagesChanged (changes);
}

bool CmWizard::IsFirstPage () const
{
    // Only pages that take part count: of A, B and C with A inactive, B is the first. With no
    // active page, both this and IsLastPage are true.
    const auto first = std::ranges::find_if (pages_, &CmWizardPage::IsPageActive);
    return first == pages_.end () || *first == current_;
}

bool CmWizard::IsLastPage () const
{
    const auto last = std::ranges::find_if (pages_ | std::views::reverse, &CmWizardPage::IsPageActive);
    return last == pages_.rend () || *last == current_;
}

// ---- Keys

void CmWizard::ShowPageHelp ()
{
    // F1 does nothing while help is still being shown. current_ is tested first, so that the flag
    // is not left set when there is no page.
    if (!current_ || std::exchange (isShowingHelp_, true))
        return;
    current_->ShowPageHelp ();
    isShowingHelp_ = false;
}

bool CmWizard::keyBefore (QWidget* control, const QKeyEvent& key)
{
    switch (key.key ())
    {
    case Qt::Key_F1: ShowPageHelp (); return true;
    case Qt::Key_Return:
    // A Return that is held down is used up without effect, or it would run through several pages.
    // In a text that can be written in, it stays a line break.
    case Qt::Key_Enter: return !isLongText (*control) && (key.isAutoRepeat () || HandleReturnKey (*control));
    default: return false;
    }
}

// Whoever works on a page does not want to leave the wizard with Escape.
void CmWizard::keyPressEvent (QKeyEvent* event)
{
    // Escape is dropped while the focus is inside the page; from the buttons or the bar it reaches
    // the dialog.
    if (event->key () != Qt::Key_Escape || !current_ || !current_->isAncestorOf (focusWidget ()))
        UiDialog::keyPressEvent (event);
}

// ---- Layout

// The bar keeps its width while pages come and go: whoever clicks twice on an action would else hit the bar with the
// second click.
bool CmWizard::FillBar ()
{
    std::vector<CWizardBar::Row> rows;
    bool hasButtons = false;
    pagesInBar_.clear ();
    // Changes twice in the loop: to Current just before the row of the current page is made, to
    // ToCome right after it. This works even where the current page has no button.
    auto place = CWizardBar::Row::Place::Done;
    for (CmWizardPage* const page : pages_)
    {
        if (page == current_)
            place = CWizardBar::Row::Place::Current;
        const auto button = page->GetButtonId ();
        const bool hasButton = button && pictures.Find (*button);
        // Counts pages that take no part now as well, which is what keeps the width steady.
        hasButtons |= hasButton;
        if (hasButton && page->IsPageActive ())
        {
            rows.push_back ({*button, page->Title (), place});
            pagesInBar_.push_back (page);
        }
        if (page == current_)
            place = CWizardBar::Row::Place::ToCome;
    }
    bar_->SetRows (std::move (rows), headBottom_);
    return hasButtons;
}

void CmWizard::UpdateHead ()
{
    if (current_)
    {
        const bool isText = current_->PageKind () == CmWizardPage::Kind::Text;
        const std::string subtitle = current_->Subtitle ();
        title_->setFont (scaled (font (), isText ? 1.45 : 1.2));
        title_->SetText (current_->Title ());
        // A page of text has its subtitle in text_ instead; the field not in use is emptied.
        subtitle_->SetText (isText ? "" : subtitle);
        text_->setPlainText (platform::toQt (isText ? platform::readable (subtitle) : ""));
        text_->setAccessibleName (title_->text ());
        current_->setAccessibleName (title_->text ());
        current_->setAccessibleDescription (platform::toQt (platform::readable (subtitle)));
    }
    UpdateLayout ();
}

void CmWizard::UpdateLayout ()
{
    const int lineHeight = LineHeight (), buttonsHeight = lineHeight + 2 * platform::metrics::border + 32;
    const int titleHeight = QFontMetrics (scaled (font (), 1.2)).height ();
    const CuWizardPicture* const head = pictures.Find (CuWizardPictures::Head);
    // Whichever is higher, the picture or the texts. With lines of 16 and a title of 20, the texts
    // need 20 + 48 + 27 = 95: the subtitle goes from 35 to 83, which leaves 12 above the line.
    headBottom_ = std::max (head ? head->Size ().height () : 0, titleHeight + subtitleLines * lineHeight + 27);
    pageBottom_ = height () - buttonsHeight - 2;
    // FillBar passes headBottom_ on to the bar, so that must be set before, and the page is placed
    // only once the width is known.
    barWidth_ = bar_->WantedWidth (FillBar ());
    bar_->setGeometry (0, 0, barWidth_, height ());
    PlacePage ({barWidth_ + sideMargin, titleTop, width () - barWidth_ - 2 * sideMargin, titleHeight});
    update ();
}

void CmWizard::PlacePage (const QRect& title)
{
    const bool isText = current_ && current_->PageKind () == CmWizardPage::Kind::Text;
    const int lines = subtitleLines * LineHeight (), top = headBottom_ + pageMargin;
    subtitle_->setVisible (!isText);
    text_->setVisible (isText);
    // Without a subtitle the title may use its room too.
    title_->setGeometry (title.adjusted (0, 0, 0, isText ? lines + 5 : 0));
    subtitle_->setGeometry (title.left () + 16, title.height () + 15, title.width () - 16, lines);
    if (isText)
    {
        // In a wide window the text stays at longestLine. The size is set before the length is
        // measured, because the width decides where lines wrap.
        text_->setGeometry (title.left (), top, std::min (title.width (), longestLine), pageBottom_ - top);
        // It is a control only where there is more than can be seen.
        const bool isLong = text_->document ()->size ().height () * LineHeight () > text_->height ();
        // The document of a QPlainTextEdit gives its height in lines, hence the factor above: 30
        // lines of 16 are 480 and need the focus for scrolling in a field of 400.
        text_->setFocusPolicy (isLong ? Qt::StrongFocus : Qt::NoFocus);
    }
    for (CmWizardPage* const page : pages_) // also those that are looked at before they are shown
        page->setGeometry (title.left (), top, title.width (), pageBottom_ - 5 - top);
}

void CmWizard::resizeEvent (QResizeEvent* event)
{
    UiDialog::resizeEvent (event);
    UpdateLayout ();
}

void CmWizard::paintEvent (QPaintEvent*)
{
    QPainter painter (this);
    const bool isText = current_ && current_->PageKind () == CmWizardPage::Kind::Text;
    const int left = barWidth_, right = width ();
    const auto line = [&] (int x, int y, int width, int height)
    { painter.fillRect (x, y, width, height, systemColor (SystemColor::Line)); };
    // On a page of text the ground of the head goes on down to the buttons.
    painter.fillRect (left, 0, right - left, isText ? pageBottom_ : headBottom_, systemColor (SystemColor::Window));
    line (left, headBottom_, right - left, 1);
    line (left, pageBottom_, right - left, 1);
    // Without a bar there is nothing to divide.
    if (left > 0)
        line (left, 0, 1, height ());
}
