/*
 * Lets screen readers read a formatted text and use its links, through Qt's accessibility
 * interfaces. Qt calls make to get an Access for a control; this gives out the text and the places
 * of its characters, and has a LinkAccess as child for each link or button. readText fixes the
 * number of each character, and characterRect and offsetAtPoint run it again to get from numbers
 * to elements and back. When the text changes, TextChanged has to be called, as it drops the
 * children made for the old one.
 */
#include "ui/texts/CuFormatTextAccess.h"

#include "platform/ui/text.h"
#include "ui/texts/CmScriptFormatTextCtrl.h"
#include "ui/texts/CuReadOnlyAccess.h"

#include <QAccessible>

#include <algorithm>
#include <vector>

namespace
{
// A part of the text in the order in which it is read, with its first character's number.
struct Piece
{
    int start = 0;
    // Points into the document, so a Piece must not be kept beyond a change of the text.
    const CwFormatElement* element = nullptr;
};

class Access;

// Keeps the number of a link and looks its element up at each call, so that after a change it
// becomes invalid instead of holding a dangling pointer. It has no QObject of its own, which is
// why Access registers it by hand.
class LinkAccess : public QAccessibleInterface, public QAccessibleActionInterface
{
public:
    LinkAccess (CmScriptFormatTextCtrl& control, int number) : control_ (control), number_ (number) {}

    bool isValid () const override { return element () != nullptr; }
    QObject* object () const override { return nullptr; }
    QAccessibleInterface* childAt (int, int) const override { return nullptr; }
    QAccessibleInterface* parent () const override { return QAccessible::queryAccessibleInterface (&control_); }
    QAccessibleInterface* child (int) const override { return nullptr; }
    int childCount () const override { return 0; }
    int indexOfChild (const QAccessibleInterface*) const override { return -1; }
    void setText (QAccessible::Text, const QString&) override {}

    QString text (QAccessible::Text kind) const override
    {
        const CwFormatElement* const link = element ();
        if (!link || kind != QAccessible::Name)
            return {};
        return platform::toQt (link->text.empty () ? link->control->id : link->text); // some have an icon only
    }

    QRect rect () const override
    {
        const CwFormatElement* const link = element ();
        // An element's place is in document coordinates; Origin turns it into one in the viewport,
        // and mapToGlobal into one on the screen. childAt goes the same way back.
        return link ? QRect (control_.viewport ()->mapToGlobal (link->place.topLeft () + control_.Origin ()),
                             link->place.size ())
                    : QRect ();
    }

    QAccessible::Role role () const override
    {
        const CwFormatElement* const link = element ();
        return link && link->control->isButton ? QAccessible::PushButton : QAccessible::Link;
    }

    QAccessible::State state () const override
    {
        QAccessible::State state;
        state.focusable = true;
        state.focused = control_.hasFocus () && control_.FocusedLink () == number_;
        state.linked = role () == QAccessible::Link;
        return state;
    }

    void* interface_cast (QAccessible::InterfaceType type) override
    {
        // The caller gets a bare void pointer, so the cast must pick the action base first; this
        // itself would point to the other base.
        return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*> (this) : nullptr;
    }
    QStringList actionNames () const override { return {pressAction (), setFocusAction ()}; }
    QStringList keyBindingsForAction (const QString&) const override { return {}; }
    void doAction (const QString& name) override
    {
        // Both actions move the focus, and only the press goes on to follow the link.
        control_.setFocus ();
        control_.FocusLink (number_);
        // Stays last: should following lead to TextChanged, forgetLinks deletes this very object.
        if (name == pressAction ())
            control_.Follow (number_);
    }

private:
    const CwFormatElement* element () const { return control_.Document ().Hot (number_); }

    CmScriptFormatTextCtrl& control_;
    const int number_;
};

class Access : public CuReadOnlyAccess
{
public:
    explicit Access (CmScriptFormatTextCtrl& control) : CuReadOnlyAccess (control), control_ (control) {}
    ~Access () override { forgetLinks (); }

    // Qt's cache owns the registered interfaces, and deleting them by their ids destroys them.
    // links_ is already empty while that happens.
    void forgetLinks ()
    {
        for (const QAccessible::Id link : std::exchange (links_, {}))
            QAccessible::deleteAccessibleInterface (link);
    }

    int childCount () const override { return control_.Document ().HotCount (); }
    QAccessibleInterface* child (int number) const override
    {
        if (number < 0 || number >= childCount ())
            return nullptr;
        // Makes the missing children up to the one asked for, so that the index in links_ is
        // always the number of the link: a first call for 3 makes 0 to 3.
        for (int next = static_cast<int> (links_.size ()); next <= number; ++next)
            links_.push_back (QAccessible::registerAccessibleInterface (new LinkAccess (control_, next)));
        return QAccessible::accessibleInterface (links_[static_cast<std::size_t> (number)]);
    }
    int indexOfChild (const QAccessibleInterface* child) const override
    {
        for (std::size_t number = 0; number < links_.size (); ++number)
            if (QAccessible::accessibleInterface (links_[number]) == child)
                return static_cast<int> (number);
        return -1;
    }
    QAccessibleInterface* childAt (int x, int y) const override
    {
        const QPoint place = control_.viewport ()->mapFromGlobal (QPoint (x, y)) - control_.Origin ();
        // No hit becomes -1, which child answers with nullptr; focusChild does the same.
        return child (control_.Document ().HitTest (place).value_or (-1));
    }
    QAccessibleInterface* focusChild () const override { return child (control_.FocusedLink ().value_or (-1)); }

    QRect characterRect (int place) const override
    {
        std::vector<Piece> pieces;
        readText (&pieces);
        // Finds the last piece that starts at or before place. With starts at 0, 6 and 12, place 8
        // belongs to the piece at 6, and before holds its first 8 - 6 + 1 = 3 characters.
        const auto behind = std::ranges::upper_bound (pieces, place, {}, &Piece::start);
        if (behind == pieces.begin ())
            return {};
        const Piece& piece = *std::prev (behind);
        const QString before = platform::toQt (piece.element->text).left (place - piece.start + 1);
        const platform::TextMeasure& font = *piece.element->style.font;
        // The edges are the widths of the text with and without the character, so neighbouring
        // boxes meet without a gap. For a space put in behind a piece, this gives the box of the
        // piece's last character.
        const int right = static_cast<int> (font.width (platform::fromQt (before)));
        const int left = static_cast<int> (font.width (platform::fromQt (before.chopped (1))));
        const QPoint corner = piece.element->place.topLeft () + control_.Origin () + QPoint (left, 0);
        return {control_.viewport ()->mapToGlobal (corner), QSize (right - left, font.lineHeight ())};
    }

    int offsetAtPoint (const QPoint& point) const override
    {
        std::vector<Piece> pieces;
        readText (&pieces);
        const QPoint place = control_.viewport ()->mapFromGlobal (point) - control_.Origin ();
        for (const Piece& piece : pieces)
            if (piece.element->place.contains (place))
            {
                const QString text = platform::toQt (piece.element->text);
                int count = 0;
                // Steps on while the next character ends at or before the point. With three
                // characters of width 7 and the point at 15, 7 and 14 are passed and count is 2;
                // the first condition keeps it on the last character.
                while (count + 1 < text.size () &&
                       static_cast<int> (piece.element->style.font->width (
                           platform::fromQt (text.left (count + 1)))) <= place.x () - piece.element->place.x ())
                    ++count;
                return piece.start + count;
            }
        return -1;
    }

    void scrollToSubstring (int start, int) override
    {
        // Only the start is brought into view. The rectangle comes in screen coordinates and is
        // turned back into those of the document for ShowPlace.
        const QRect character = characterRect (start);
        const QPoint place = control_.viewport ()->mapFromGlobal (character.topLeft ());
        control_.ShowPlace ({place - control_.Origin (), character.size ()});
    }

private:
    // Paragraph by paragraph; the lines of one are put together again.
    QString readText (std::vector<Piece>* pieces = nullptr) const
    {
        QString text;
        const CwFormatText& document = control_.Document ();
        for (const CwFormatText::Line& line : document.Lines ())
        {
            // Two lines Hello and world of one paragraph give Hello world, the second piece
            // starting at 6. A line that continues a word is joined without a space.
            if (!text.isEmpty () && !line.continuesWord)
                text += line.startsParagraph ? u'\n' : u' ';
            for (std::size_t at = line.firstElement; at < line.endElement; ++at)
            {
                const CwFormatElement& element = document.Elements ()[at];
                // Noted before the text is added, while size () is still the number of its first
                // character.
                if (pieces && !element.text.empty ())
                    pieces->push_back ({static_cast<int> (text.size ()), &element});
                text += platform::toQt (element.text);
                if (element.IsBullet ())
                    text += u' ';
            }
        }
        return text;
    }

    // Readers ask for it word by word.
    QString wholeText () const override
    {
        // exchange stores the new revision and returns the old one, so the text is put together
        // once for each change. This needs a revision that changes with the text, and 0 only while
        // there is none.
        if (std::exchange (knownRevision_, control_.Revision ()) != control_.Revision ())
            knownText_ = readText ();
        return knownText_;
    }

    CmScriptFormatTextCtrl& control_;
    mutable QString knownText_;
    mutable int knownRevision_ = 0;
    mutable std::vector<QAccessible::Id> links_;
};

QAccessibleInterface* make (const QString&, QObject* object)
{
    auto* const control = dynamic_cast<CmScriptFormatTextCtrl*> (object);
    // For other objects the answer is nullptr, which leaves them to Qt's other factories.
    return control ? new Access (*control) : nullptr;
}
}

void CuFormatTextAccess::Install ()
{
    // A static is initialised once, so further calls do not install the factory again.
    static const bool isInstalled = (QAccessible::installFactory (make), true);
    static_cast<void> (isInstalled);
}

void CuFormatTextAccess::TextChanged (CmScriptFormatTextCtrl& control)
{
    if (!QAccessible::isActive ())
        return;
    // The old children go before the event is sent, so that a reader that answers it at once gets
    // new ones.
    if (auto* const access = dynamic_cast<Access*> (QAccessible::queryAccessibleInterface (&control)))
        access->forgetLinks ();
    QAccessibleEvent event (&control, QAccessible::VisibleDataChanged);
    QAccessible::updateAccessibility (&event);
}

void CuFormatTextAccess::LinkFocused (CmScriptFormatTextCtrl& control, int link)
{
    if (!QAccessible::isActive ())
        return;
    QAccessibleEvent event (&control, QAccessible::Focus);
    // The link has no QObject to send the event for, so the control sends it with the child's
    // index, the same number that Access::child takes.
    event.setChild (link);
    QAccessible::updateAccessibility (&event);
}
