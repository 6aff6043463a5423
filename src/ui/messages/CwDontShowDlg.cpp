/*
 * Shows a list with a check box for each message, checked where the message is to appear. The
 * entries come as pairs of registry entry and description; prepare measures the texts, places the
 * controls and fills the list. Ok writes the state of the rows back to the registry and leaves the
 * dialog open if that fails, while Cancel writes nothing. Without a screen, an error is reported
 * instead.
 */
#include "ui/messages/CwDontShowDlg.h"

#include "base/CuListText.h"
#include "base/CuStr.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "report/CuMsgSink.h"
#include "settings/CwReg.h"
#include "ui/windows/CuScreen.h"
#include "ui/windows/CuWindow.h"

#include <QLabel>
#include <QPushButton>

#include <algorithm>

namespace
{
using platform::metrics::border;

constexpr int margin = 8, top = 10, visibleLines = 10, checkBoxRoom = 55;

class Dialog : public UiDialog
{
public:
    Dialog (QWidget* owner, std::string_view title, std::string_view entries)
        : UiDialog (owner), items_ (CuSplitEscaped (entries, '|', '\\'))
    {
        setTitle (title.empty () ? CuPickText ({"Anzeige von Meldungen", "Messages"}) : title);
        // Drops a last entry without description, since fill reads items_[i + 1] for each even i.
        if (items_.size () % 2 != 0)
            items_.pop_back ();
    }

protected:
    void prepare () override
    {
        CuStuff::SetWindowIconFromModule (*this);
        const std::string_view prompt =
            CuPickText ({"Bitte legen Sie hier fest, welche &Meldungen angezeigt werden sollen:",
                         "Please select which &messages you would like to see:"});
        const std::string_view okText = "&Ok", cancelText = CuPickText ({"&Abbrechen", "&Cancel"});
        const int lineHeight = platform::TextMeasure (font ()).lineHeight ();
        // Both buttons are as wide as the longer text needs, with at least 100 for the text
        // itself.
        const int buttonWidth = std::max ({CuStuff::FitTextToWidth (okText, font ()),
                                           CuStuff::FitTextToWidth (cancelText, font ()), 100}) +
                                2 * border + 12;
        const int buttonHeight = lineHeight + 2 * border + 10;
        int width = std::max (CuStuff::FitTextToWidth (prompt, font ()), 2 * buttonWidth + 10);
        // Starts at 1 in steps of 2, which visits the descriptions and skips the registry entries.
        for (std::size_t i = 1; i < items_.size (); i += 2)
            width = std::max (width, CuStuff::TextWidth (items_[i], font ()) + checkBoxRoom);
        // Very long descriptions must not make the dialog wider than the screen.
        width = std::min (width, CuWorkAreaWidth () - 2 * margin);

        list_ = new UiReportList (this);
        const int listHeight = visibleLines * list_->rowHeight () + 2 * border;
        auto* const label = new QLabel (platform::toQt (prompt), this);
        label->setGeometry (margin, top, width, lineHeight);
        // Makes the underlined letter of the prompt move the focus to the list.
        label->setBuddy (list_);
        list_->setAccessibleName (platform::toQt (CuWithoutMnemonic (prompt)));
        const int listTop = top + lineHeight + 4, buttonTop = listTop + listHeight + 12;
        list_->setGeometry (margin, listTop, width, listHeight);
        fill ();

        const auto addButton = [&] (std::string_view text, int x, int answer)
        {
            auto* const button = new QPushButton (platform::toQt (text), this);
            button->setGeometry (x, buttonTop, buttonWidth, buttonHeight);
            // This is the close below with an answer, which hides the one of QWidget.
            connect (button, &QPushButton::clicked, this, [this, answer] { close (answer); });
            return button;
        };
        addButton (okText, margin, Ok)->setDefault (true);
        addButton (cancelText, margin + width - buttonWidth, Cancel);

        setFixedSize (width + 2 * margin, buttonTop + buttonHeight + margin);
        CuCenterWindow (*this, size ());
        list_->setFocus ();
    }

private:
    void fill ()
    {
        const CuMsgSuppress quiet;
        list_->setCheckable (true);
        for (std::size_t i = 0; i < items_.size (); i += 2)
        {
            UiTreeItem* const item = list_->add (items_[i + 1]);
            // The row carries its registry entry along, because sorting changes the order and the
            // index into items_ would no longer fit.
            item->data = items_[i];
            // The stored value means "do not show", the reverse of the check mark: 1 gives an
            // empty box, and other results a checked one.
            list_->setChecked (*item, CwReg::GetUInt32 (items_[i]) != 1u);
        }
        list_->sort ([] (const UiTreeItem& a, const UiTreeItem& b) { return CuStrICmp (a.text (), b.text ()) < 0; });
        // Set after sorting, so that the selection begins with the row that is then on top.
        list_->setCurrentItem (list_->root ());
    }

    void close (int answer)
    {
        // save runs only for Ok. If it fails, end is not called, and the user can try again or
        // cancel.
        if (answer != Ok || save ())
            return end (answer);
        CuThreadContext::Get ().message.Assign (
            CuPickText ({"Beim Speichern der Einstellungen ist ein Fehler aufgetreten.",
                         "An error occurred while saving the settings."}));
        CuMsgSink::Report (platform::idOf (this), CuMsgKind::Error, 0, 0);
    }

    // Stops at the first entry that cannot be written; those before it keep their new values. An
    // unchecked row writes 1, a checked one 0. The cast relies on fill having stored a
    // std::string.
    bool save () const
    {
        for (int i = 0; i < list_->count (); ++i)
        {
            const UiTreeItem& item = *list_->root (i);
            if (!CwReg::SetUInt32 (std::any_cast<const std::string&> (item.data), {}, !list_->isChecked (item)))
                return false;
        }
        return true;
    }

    std::vector<std::string> items_; // entry, description, entry, ...
    UiReportList* list_ = nullptr;
};
}

void CwDontShowDlg::Show (QWidget* owner, std::string_view title, std::string_view entries)
{
    if (platform::hasScreen ())
        return platform::callGui ([&] { Dialog (owner, title, entries).run (); });
    // Without a screen there is no dialog to own the message, so it is reported with owner 0.
    CuFail (13001, {"Der Dialog konnte nicht initialisiert werden: [*]", "Couldn't initialize the dialog: [*]"},
            CuSysError (platform::error::notSupported, "InitCommonControlsEx"));
    CuMsgSink::Report (0, CuMsgKind::Error, 0, 0);
}
