#include "ui/fields/CComboBoxExt.h"

#include "base/CuStr.h"
#include "platform/ui/metrics.h"
#include "platform/ui/oneLine.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QCompleter>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListView>
#include <QPalette>
#include <QPointer>
#include <QSignalBlocker>
#include <QTimer>

#include <algorithm>
#include <ranges>

namespace
{
constexpr int recordRole = Qt::UserRole + 1; // the usual role stays free for what callers keep with an item

// The others are as high. A list measures all of its items whenever it is shown, also at each letter that is typed.
void measureOneItem (QAbstractItemView& view)
{
    if (auto* const list = qobject_cast<QListView*> (&view))
        list->setUniformItemSizes (true);
}
}

// While one is alive, items may come, go and be selected: what the user has typed is there again afterwards, with the
// caret where it was.
class CComboBoxExt::KeepTyped
{
public:
    explicit KeepTyped (CComboBoxExt& box) : box_ (box), text_ (box.text_)
    {
        if (const QLineEdit* const edit = box.lineEdit ())
        {
            typed_ = edit->text ();
            caret_ = edit->cursorPosition ();
            start_ = edit->selectionStart ();
            length_ = static_cast<int> (edit->selectedText ().size ());
        }
    }
    ~KeepTyped ()
    {
        box_.text_ = text_;
        QLineEdit* const edit = box_.lineEdit ();
        if (!edit || (edit->text () == typed_ && edit->cursorPosition () == caret_ &&
                      edit->selectedText ().size () == length_))
            return;
        if (edit->text () != typed_)
            box_.PutText (typed_);
        edit->setCursorPosition (caret_);
        if (length_ > 0)
            edit->setSelection (start_, length_);
    }
    KeepTyped (const KeepTyped&) = delete;
    KeepTyped& operator= (const KeepTyped&) = delete;

private:
    CComboBoxExt& box_;
    std::string text_;
    QString typed_;
    int caret_ = 0, start_ = 0, length_ = 0;
};

CComboBoxExt::CComboBoxExt (QWidget* parent, bool isEditable, bool isSorted)
    : QComboBox ((platform::startScreen (), parent)), isSorted_ (isSorted)
{
    connect (this, &QComboBox::activated, this, &CComboBoxExt::Choose);
    connect (this, &QComboBox::currentIndexChanged, this,
             [this] (int item)
             {
                 if (item < 0)
                     return;
                 text_ = platform::fromQt (itemText (item));
                 if (lineEdit () && lineEdit ()->text () != itemText (item)) // the toolkit keeps to its limit
                     PutText (itemText (item));
             });
    if (!isEditable)
        return;
    setEditable (true);
    setInsertPolicy (NoInsert);
    setCompleter (nullptr); // that of the toolkit completes by rules of its own

    // The list that stays open while the user types on. It shows the items of the box, which hides those that do not
    // fit.
    typedList_ = new QCompleter (model (), this);
    typedList_->setCompletionMode (QCompleter::UnfilteredPopupCompletion);
    typedList_->setWidget (lineEdit ());
    typedList_->popup ()->installEventFilter (this);
    measureOneItem (*typedList_->popup ());
    connect (typedList_, QOverload<const QModelIndex&>::of (&QCompleter::activated), this,
             [this] (const QModelIndex& index) { Take (index.row ()); });
    connect (lineEdit (), &QLineEdit::textEdited, this, &CComboBoxExt::OnEdited);
}

CComboBoxExt::~CComboBoxExt () = default;

void CComboBoxExt::SetHighlight (bool background, bool text)
{
    QPalette colors;
    if (background)
        colors.setColor (QPalette::Base, Qt::red);
    if (text)
        colors.setColor (QPalette::Text, Qt::red);
    setPalette (colors);
}

void CComboBoxExt::KeepTexts ()
{
    keepsTexts_ = true;
    // The toolkit looks for an item like the text, too.
    disconnect (lineEdit (), &QLineEdit::editingFinished, this, nullptr);
    disconnect (lineEdit (), &QLineEdit::returnPressed, this, nullptr);
}

int CComboBoxExt::AddString (std::string_view text, int id)
{
    records_.push_back (std::make_unique<ItemData> (ItemData {id, std::string (text), true}));
    return Insert (*records_.back ());
}

int CComboBoxExt::Insert (ItemData& record)
{
    int place = count ();
    if (isSorted_)
    {
        const auto items = std::views::iota (0, count ());
        const auto standsBefore = [&] (int item)
        { return CuStrICmp (platform::fromQt (itemText (item)), record.text) <= 0; };
        place = static_cast<int> (std::ranges::partition_point (items, standsBefore) - items.begin ());
    }
    const KeepTyped kept (*this);
    const bool hadSelection = currentIndex () >= 0;
    insertItem (place, platform::toQt (record.text));
    setItemData (place, QVariant::fromValue (static_cast<void*> (&record)), recordRole);
    if (!hadSelection)
        setCurrentIndex (-1); // the toolkit selects the first item of an empty list
    return place;
}

void CComboBoxExt::ResetContent ()
{
    clear ();
    clearEditText ();
    text_.clear ();
    records_.clear ();
}

CComboBoxExt::ItemData* CComboBoxExt::RecordOf (int item) const
{
    return static_cast<ItemData*> (itemData (item, recordRole).value<void*> ());
}

int CComboBoxExt::GetItemId (int item) const
{
    const ItemData* const record = RecordOf (item);
    return record ? record->id : -1;
}

int CComboBoxExt::SetItemId (int item, int id)
{
    ItemData* const record = RecordOf (item);
    if (!record)
        return -1;
    record->id = id;
    return 1;
}

int CComboBoxExt::ShowItem (ItemData& record)
{
    if (std::exchange (record.isShown, true))
        return -1;
    return Insert (record);
}

int CComboBoxExt::HideItem (ItemData& record)
{
    for (int item = 0; record.isShown && item < count (); ++item)
        if (RecordOf (item) == &record)
            return HideAt (item);
    return -1;
}

int CComboBoxExt::HideAt (int item)
{
    const KeepTyped kept (*this);
    RecordOf (item)->isShown = false;
    if (item == currentIndex ())
        setCurrentIndex (-1); // else a neighbour would be selected
    removeItem (item);
    return count ();
}

void CComboBoxExt::ShowAll ()
{
    for (const auto& record : records_)
        ShowItem (*record);
}

void CComboBoxExt::FitDropDownHeight ()
{
    const int row = std::max (view ()->sizeHintForRow (0), fontMetrics ().height ());
    const int room = platform::workAreaAt (QRect (mapToGlobal (QPoint ()), size ())).height () / 2;
    if (typedList_)
        typedList_->setMaxVisibleItems (std::clamp (count (), 1, room / row + 1));
}

void CComboBoxExt::SetText (std::string_view text)
{
    text_ = text;
    isTyped_ = false;
    if (lineEdit ())
        lineEdit ()->setText (platform::toQt (text));
}

void CComboBoxExt::showPopup ()
{
    ShowAll ();
    int widest = 0;
    if (fitsWidth)
        for (int item = 0; item < count (); ++item)
            widest = std::max (widest, fontMetrics ().horizontalAdvance (itemText (item)));
    const int margins =
        fontMetrics ().averageCharWidth () + 2 * platform::metrics::edge + platform::metrics::scrollBar;
    view ()->setMinimumWidth (widest > 0 ? widest + margins : 0);
    measureOneItem (*view ());
    QComboBox::showPopup ();
}

// The field may have a limit for what is typed. What is chosen, or was there before, stays whole.
void CComboBoxExt::PutText (const QString& text)
{
    if (text.size () > lineEdit ()->maxLength ())
        lineEdit ()->setMaxLength (static_cast<int> (text.size ()));
    lineEdit ()->setText (text);
}

void CComboBoxExt::Take (int item)
{
    setCurrentIndex (item);
    Q_EMIT activated (item);
}

void CComboBoxExt::Choose (int item)
{
    text_ = platform::fromQt (itemText (item));
    if (lineEdit ())
        PutText (itemText (item));
}

void CComboBoxExt::OnEdited ()
{
    platform::keepOneLine (*lineEdit ());
    text_ = platform::fromQt (lineEdit ()->text ());
    isTyped_ = true;
    if (currentIndex () >= 0) // else it would only forget what can be undone
    {
        const KeepTyped kept (*this);
        setCurrentIndex (-1);
    }
    if (typing == Typing::Complete && completes_)
        CompleteTyped ();
    else if (typing == Typing::Filter)
        FilterTyped ();
}

void CComboBoxExt::CompleteTyped ()
{
    QLineEdit* const edit = lineEdit ();
    const int caret = edit->cursorPosition (), length = static_cast<int> (edit->text ().size ());
    if (length == 0)
        return;
    for (int item = 0; item < count (); ++item)
        if (const std::string text = platform::fromQt (itemText (item)); CuStartsWith (text, text_))
        {
            setCurrentIndex (item);
            PutText (itemText (item));
            if (caret < length)
                return edit->setCursorPosition (caret);
            hasCompleted_ = edit->text ().size () > length;
            // From the end, so that the next letter takes the place of the rest and the caret stays in sight.
            return edit->setSelection (static_cast<int> (edit->text ().size ()),
                                       length - static_cast<int> (edit->text ().size ()));
        }
}

void CComboBoxExt::FilterTyped ()
{
    const auto fits = [this] (const ItemData& record)
    {
        return matchesAnywhere ? text_.empty () || CuStrIStr (record.text, text_) != std::string::npos
                               : CuStartsWith (record.text, text_);
    };
    const KeepTyped kept (*this);
    for (int item = count () - 1; item >= 0; --item)
        if (const ItemData* const record = RecordOf (item); record && !fits (*record))
            HideAt (item);
    for (const auto& record : records_)
        if (fits (*record))
            ShowItem (*record);

    if (count () == 0 || text_.empty ())
    {
        typedList_->popup ()->hide ();
        return ShowAll ();
    }
    FitDropDownHeight ();
    typedList_->popup ()->setFocusProxy (lineEdit ());
    typedList_->complete (rect ().translated (-lineEdit ()->pos ()));
}

void CComboBoxExt::TakeTyped ()
{
    if (!lineEdit ())
        return;
    const int before = currentIndex ();
    if (before < 0 || itemText (before) != lineEdit ()->text ())
        setCurrentIndex (keepsTexts_ ? findText (platform::toQt (text_)) : ItemLikeText ());
    PutText (platform::toQt (text_));
    if (std::exchange (isTyped_, false) && !keepsTexts_ && currentIndex () >= 0 && currentIndex () != before)
        Q_EMIT activated (currentIndex ()); // it is chosen only now
}

int CComboBoxExt::ItemLikeText () const
{
    for (int i = 1; i <= count (); ++i)
        if (const int item = i % count (); CuStrIEqual (platform::fromQt (itemText (item)), text_))
            return item;
    return -1;
}

// The keys come here before the field in the box gets them.
void CComboBoxExt::keyPressEvent (QKeyEvent* event)
{
    const bool isRefused = std::exchange (hasCompleted_, false) && event->key () == Qt::Key_Escape;
    completes_ = event->key () != Qt::Key_Delete && event->key () != Qt::Key_Backspace && !isRefused;
    if (isRefused) // the window stays
        return lineEdit ()->del ();
    const bool isArrow = event->key () == Qt::Key_Up || event->key () == Qt::Key_Down;
    if (isArrow && lineEdit () && currentIndex () < 0 && !text_.empty ())
    {
        const KeepTyped kept (*this);
        setCurrentIndex (ItemLikeText ()); // the neighbours of what has been typed follow
    }
    QComboBox::keyPressEvent (event);
}

void CComboBoxExt::focusInEvent (QFocusEvent* event)
{
    text_ = platform::fromQt (currentText ());
    QComboBox::focusInEvent (event);
}

// Who turns to another window has not left the field, nor has he whose window goes.
void CComboBoxExt::focusOutEvent (QFocusEvent* event)
{
    const QPointer next = QApplication::focusWidget ();
    if (event->reason () != Qt::PopupFocusReason && event->reason () != Qt::ActiveWindowFocusReason)
    {
        if (typedList_)
            typedList_->popup ()->hide (); // it would get the next letter
        TakeTyped ();
    }
    {
        // The toolkit would choose what was typed also when another window comes.
        const QSignalBlocker quiet (event->reason () == Qt::ActiveWindowFocusReason ? lineEdit () : nullptr);
        QComboBox::focusOutEvent (event);
    }

    // Where the typed item has disabled the next field, the focus came back. What is typed now is for the one behind.
    const bool isForward = event->reason () == Qt::TabFocusReason;
    if ((isForward || event->reason () == Qt::BacktabFocusReason) && hasFocus () && next &&
        !(next->isEnabled () && next->isVisible ()))
        focusNextPrevChild (isForward);
}

// The list tells which item was chosen only after it has gone; the tab key, which leaves the box, takes the marked one
// along.
bool CComboBoxExt::eventFilter (QObject* object, QEvent* event)
{
    if (typedList_ && object == typedList_->popup () && event->type () == QEvent::KeyPress)
    {
        const int key = static_cast<QKeyEvent*> (event)->key ();
        const QModelIndexList marked = typedList_->popup ()->selectionModel ()->selectedIndexes ();
        if ((key == Qt::Key_Tab || key == Qt::Key_Backtab) && !marked.empty ())
            Take (marked.front ().row ());
        // Without a marked item, the toolkit takes the first one also for a text that is good as it stands.
        if ((key == Qt::Key_Return || key == Qt::Key_Enter) && marked.empty () && (keepsTexts_ || ItemLikeText () >= 0))
        {
            typedList_->popup ()->hide ();
            TakeTyped ();
            return true;
        }
    }
    if (typedList_ && object == typedList_->popup () && event->type () == QEvent::Hide)
    {
        // The display may tell only now that the list has opened, and the toolkit then gives it the focus.
        typedList_->popup ()->setFocusProxy (QApplication::focusWidget ());
        QTimer::singleShot (0, this,
                            [this]
                            {
                                if (!typedList_->popup ()->isVisible ())
                                    ShowAll ();
                            });
    }
    return QComboBox::eventFilter (object, event);
}
