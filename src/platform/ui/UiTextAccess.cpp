/*
 * Gives screen readers and other assistive tools access to one-line text fields, and to spin boxes
 * through the line edit inside them. A factory handed to Qt makes one access object per widget;
 * that object keeps no copy of the text but asks the live edit each time. Changes go back through
 * the edit as well. Fields whose echo mode hides the input give out no text, and word or sentence
 * lookup builds on that same reading. A complaint about the input travels as a property of the
 * field, is read back as part of its description and is announced by an event when it changes.
 */
#include "platform/ui/UiTextAccess.h"

#include <QAbstractSpinBox>
#include <QAccessibleWidget>
#include <QLineEdit>
#include <QTextBoundaryFinder>

#include <algorithm>

namespace
{
// Name of the dynamic property that setComplaint writes and the description reads; both must use
// the same one.
constexpr char complaint[] = "complaint";

class LineAccess : public QAccessibleWidget, public UiTextAccess, public QAccessibleEditableTextInterface
{
public:
    explicit LineAccess (QLineEdit& edit) : LineAccess (edit, edit, QAccessible::EditableText) {}
    // The field is the widget that gets announced, the edit the one that holds the text. They
    // differ for a spin box and are the same for a plain line.
    LineAccess (QWidget& field, QLineEdit& edit, QAccessible::Role role)
        : QAccessibleWidget (&field, role), edit_ (edit)
    {
    }

    void* interface_cast (QAccessible::InterfaceType type) override
    {
        // The caller gets a bare void* and casts it back blindly, so each case must first convert
        // to exactly the base that was asked for.
        switch (type)
        {
        case QAccessible::TextInterface: return static_cast<QAccessibleTextInterface*> (this);
        case QAccessible::EditableTextInterface: return static_cast<QAccessibleEditableTextInterface*> (this);
        default: return QAccessibleWidget::interface_cast (type);
        }
    }

    QAccessible::State state () const override
    {
        QAccessible::State state = QAccessibleWidget::state ();
        state.readOnly = edit_.isReadOnly ();
        state.editable = true;
        state.passwordEdit = !isReadable ();
        return state;
    }

    QString text (QAccessible::Text kind) const override
    {
        // The value is what the screen shows, so a password field gives its mask characters here
        // and not its content.
        if (kind == QAccessible::Value)
            return edit_.displayText ();
        QString text = QAccessibleWidget::text (kind);
        if (kind != QAccessible::Description)
            return text;
        if (text.isEmpty ())
            text = edit_.placeholderText ();
        const QString wrong = edit_.property (complaint).toString ();
        // If one part is empty, the other stands alone. With both, "Too long" and "Your name"
        // become "Too long. Your name".
        return text.isEmpty () || wrong.isEmpty () ? wrong + text : wrong + QStringLiteral (". ") + text;
    }
    QString text (int start, int end) const override
    {
        return isReadable () ? edit_.text ().mid (start, end - start) : QString ();
    }
    int characterCount () const override { return static_cast<int> (edit_.text ().size ()); }

    int cursorPosition () const override { return edit_.cursorPosition (); }
    void setCursorPosition (int place) override { edit_.setCursorPosition (place); }
    void scrollToSubstring (int start, int end) override
    {
        // The end comes first and the start last, so that the start is what stays in sight if the
        // range is wider than the field.
        edit_.setCursorPosition (end);
        edit_.setCursorPosition (start);
    }

    // A line edit has one selection at most, which is why the methods here ignore the index and
    // adding a selection replaces the old one.
    int selectionCount () const override { return edit_.hasSelectedText () ? 1 : 0; }
    void selection (int, int* start, int* end) const override
    {
        *start = edit_.hasSelectedText () ? edit_.selectionStart () : cursorPosition ();
        *end = *start + static_cast<int> (edit_.selectedText ().size ());
    }
    void addSelection (int start, int end) override { edit_.setSelection (start, end - start); }
    void setSelection (int, int start, int end) override { addSelection (start, end); }
    void removeSelection (int) override { edit_.deselect (); }

    QRect characterRect (int place) const override
    {
        const QString letter = text (place, place + 1), all = edit_.text ();
        if (letter.isEmpty ())
            return {};
        const QFontMetrics font = edit_.fontMetrics ();
        const QRect caret = edit_.inputMethodQuery (Qt::ImCursorRectangle).toRect ();
        // Measured from the caret, whose place already includes any scrolling. With letters 8
        // pixels wide, the cursor at 5 and place 2, the left edge is 16 - 40 = -24 pixels from the
        // caret.
        const int left = caret.center ().x () + font.horizontalAdvance (all.left (place)) -
                         font.horizontalAdvance (all.left (edit_.cursorPosition ()));
        return {edit_.mapToGlobal (QPoint (left, caret.top ())),
                QSize (font.horizontalAdvance (letter), caret.height ())};
    }
    int offsetAtPoint (const QPoint& point) const override
    {
        return edit_.cursorPositionAt (edit_.mapFromGlobal (point));
    }
    QString attributes (int place, int* start, int* end) const override
    {
        *start = *end = place;
        return {};
    }

    void deleteText (int start, int end) override { replaceText (start, end, {}); }
    void insertText (int place, const QString& text) override { replaceText (place, place, text); }
    void replaceText (int start, int end, const QString& text) override // as the user's input
    {
        // Qt's read-only flag stops the user but not calls from code, so it has to be checked
        // here.
        if (edit_.isReadOnly () || !edit_.isEnabled ())
            return;
        // An empty range only moves the cursor to the start, so insert then adds without removing;
        // otherwise it replaces the selected part.
        edit_.setSelection (start, end - start);
        edit_.insert (text);
    }

private:
    bool isReadable () const { return edit_.echoMode () == QLineEdit::Normal; }

    QLineEdit& edit_;
};

// Numbers and dates with arrows.
class SpinAccess : public LineAccess, public QAccessibleValueInterface
{
public:
    SpinAccess (QAbstractSpinBox& box, QLineEdit& edit) : LineAccess (box, edit, QAccessible::SpinBox), box_ (box) {}

    void* interface_cast (QAccessible::InterfaceType type) override
    {
        return type == QAccessible::ValueInterface ? static_cast<QAccessibleValueInterface*> (this)
                                                   : LineAccess::interface_cast (type);
    }

    // QAbstractSpinBox declares no value itself. Going by property name serves whole and decimal
    // number boxes alike.
    QVariant currentValue () const override { return box_.property ("value"); }
    void setCurrentValue (const QVariant& value) override { box_.setProperty ("value", value); }
    QVariant minimumValue () const override { return box_.property ("minimum"); }
    QVariant maximumValue () const override { return box_.property ("maximum"); }
    QVariant minimumStepSize () const override { return box_.property ("singleStep"); }

private:
    QAbstractSpinBox& box_;
};

QAccessibleInterface* make (const QString&, QObject* object)
{
    if (auto* const box = dynamic_cast<QAbstractSpinBox*> (object))
    {
        auto* const inside = box->findChild<QLineEdit*> ();
        return inside ? new SpinAccess (*box, *inside) : nullptr;
    }
    auto* const edit = dynamic_cast<QLineEdit*> (object);
    // The edit within a spin box gets no object from here, as the box already speaks for it. Null
    // lets Qt ask its other factories.
    const bool isInside = edit && dynamic_cast<QAbstractSpinBox*> (edit->parentWidget ());
    return edit && !isInside ? new LineAccess (*edit) : nullptr;
}
}

void UiTextAccess::install ()
{
    // Qt keeps the object it made for a widget, so this has to run before the first widgets are
    // queried.
    QAccessible::installFactory (make);
}

// The toolkit hands no state on that would say it.
void UiTextAccess::setComplaint (QLineEdit& field, const QString& text)
{
    // Setting the same text again, or clearing a field that had no complaint, announces nothing.
    if (field.property (complaint).toString () == text)
        return;
    // The property must be set before the event goes out, since a listener may read the
    // description at once.
    field.setProperty (complaint, text);
    QAccessibleEvent event (&field, QAccessible::DescriptionChanged);
    QAccessible::updateAccessibility (&event);
}

// In "one two", place 1 gives "one" with 0 to 3, place 3 gives the space alone, and -1 gives
// "two".
QString UiTextAccess::textAtOffset (int place, QAccessible::TextBoundaryType kind, int* start, int* end) const
{
    const QString all = text (0, characterCount ());
    // Taken from the text received and not from characterCount, which also counts hidden input
    // where the text comes back empty.
    const int length = static_cast<int> (all.size ());
    if ((kind != QAccessible::WordBoundary && kind != QAccessible::SentenceBoundary) || length == 0)
        return QAccessibleTextInterface::textAtOffset (place, kind, start, end);

    QTextBoundaryFinder finder (
        kind == QAccessible::WordBoundary ? QTextBoundaryFinder::Word : QTextBoundaryFinder::Sentence, all);
    // Both ends of the text count as edges, which is what stops the two loops below.
    const auto isEdge = [&] (int at)
    {
        finder.setPosition (at);
        return at == 0 || at == length ||
               finder.boundaryReasons () & (QTextBoundaryFinder::StartOfItem | QTextBoundaryFinder::EndOfItem);
    };
    constexpr int atCursor = -2; // and -1 at the end
    place = place == atCursor ? cursorPosition () : place < 0 ? length : place;
    *start = std::min (place, length - 1);
    *end = *start + 1;
    while (!isEdge (*start))
        --*start;
    while (!isEdge (*end))
        ++*end;
    return all.mid (*start, *end - *start);
}
