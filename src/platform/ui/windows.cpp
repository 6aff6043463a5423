#include "platform/ui/windows.h"

#include "platform/time.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/activeWindow.h"
#include "platform/ui/controls.h"
#include "platform/ui/screen.h"
#include "platform/ui/text.h"
#include "platform/ui/waitingInput.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QDeadlineTimer>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPointer>
#include <QWindow>

#include <unordered_map>

namespace platform
{
namespace
{
struct Table
{
    std::unordered_map<WindowId, QWidget*> windows;
    std::unordered_map<const QObject*, WindowId> ids;
    struct Block
    {
        int count = 0;
        bool isCancelled = false;
        WaitingInput* later = nullptr;
    };
    std::unordered_map<WindowId, Block> blocks;
    WindowId last = 0x10000; // above the numbers that callers use for commands and controls
};

Table& table ()
{
    static auto* const all = new Table;
    return *all;
}
}

std::string textOf (const QWidget& window)
{
    if (const auto* const label = dynamic_cast<const QLabel*> (&window); label && !label->text ().isEmpty ())
        return fromQt (label->text ());
    if (const auto* const button = dynamic_cast<const QAbstractButton*> (&window))
        return fromQt (button->text ());
    if (const auto* const edit = dynamic_cast<const QLineEdit*> (&window))
        return fromQt (edit->text ());
    if (const auto* const edit = dynamic_cast<const QPlainTextEdit*> (&window))
        return plainTextOf (*edit->document ());
    if (const auto* const box = dynamic_cast<const QComboBox*> (&window))
        return fromQt (box->currentText ());
    if (const auto* const box = dynamic_cast<const QGroupBox*> (&window))
        return fromQt (box->title ());
    const QString title = window.windowTitle ();
    const bool isDrawn = title.isEmpty () && !window.isWindow (); // then the text is what screen readers say
    return fromQt (isDrawn ? window.accessibleName () : title);
}

void setText (QWidget& window, std::string_view text)
{
    const QString content = toQt (text);
    if (auto* const label = dynamic_cast<QLabel*> (&window))
        label->setText (content);
    else if (auto* const button = dynamic_cast<QAbstractButton*> (&window))
        button->setText (content);
    else if (auto* const edit = dynamic_cast<QLineEdit*> (&window))
        edit->setText (content);
    else if (auto* const area = dynamic_cast<QPlainTextEdit*> (&window))
        area->setPlainText (content);
    else if (auto* const combo = dynamic_cast<QComboBox*> (&window))
        combo->setCurrentText (content);
    else if (auto* const box = dynamic_cast<QGroupBox*> (&window))
        box->setTitle (content);
    else
        window.setWindowTitle (content);
}

WindowId idOf (QWidget* window)
{
    if (!window)
        return 0;
    Table& all = table ();
    WindowId& id = all.ids[window];
    if (id != 0)
        return id;
    id = ++all.last;
    all.windows[id] = window;
    QObject::connect (window, &QObject::destroyed,
                      [id = id, window]
                      {
                          table ().windows.erase (id);
                          table ().ids.erase (window);
                      });
    return id;
}

QWidget* windowOf (WindowId id)
{
    const auto found = table ().windows.find (id);
    return found == table ().windows.end () ? nullptr : found->second;
}

bool setText (WindowId id, std::string_view text)
{
    return askGui (
        [&]
        {
            QWidget* const window = windowOf (id);
            if (window)
                setText (*window, text);
            return window != nullptr;
        });
}

std::string textOf (WindowId id)
{
    return askGui (
        [&]
        {
            const QWidget* const window = windowOf (id);
            return window ? textOf (*window) : std::string ();
        });
}

InputBlock::InputBlock (QWidget* window) : window_ (window ? idOf (window->window ()) : 0)
{
    if (window_ != 0)
        ++table ().blocks[window_].count;
}

InputBlock::~InputBlock ()
{
    if (window_ != 0 && --table ().blocks[window_].count == 0)
        table ().blocks.erase (window_);
}

bool InputBlock::isCancelled () const
{
    return window_ != 0 && table ().blocks[window_].isCancelled;
}

// Hears what comes for a window, whichever of its controls gets it in the end.
class InputDelay::Ear : public QObject, public WaitingInput
{
private:
    bool eventFilter (QObject* window, QEvent* event) override
    {
        switch (event->type ())
        {
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick: keep (*window, *event); break;
        default: break;
        }
        return false;
    }
};

InputDelay::InputDelay (QWidget* window) : InputBlock (window), ear_ (std::make_unique<Ear> ())
{
    if (window_ == 0 || table ().blocks[window_].later) // an outer one keeps it all
        return;
    table ().blocks[window_].later = ear_.get ();
    if (QWindow* const handle = window->window ()->windowHandle ())
        handle->installEventFilter (ear_.get ());
}

InputDelay::~InputDelay ()
{
    if (window_ != 0 && table ().blocks[window_].later == ear_.get ())
        table ().blocks[window_].later = nullptr;
}

void InputDelay::forgetCancel ()
{
    if (window_ != 0)
        table ().blocks[window_].isCancelled = false;
}

void InputDelay::bring ()
{
    auto* const dialog = dynamic_cast<UiDialog*> (windowOf (window_));
    if (!dialog || ear_->isEmpty ())
        return;
    dialog->whenIdle (
        [dialog, input = std::make_shared<WaitingInput> (std::move (*ear_))]
        {
            // In the active window, a field marks its text for whoever comes to it; else he would write behind it.
            for (const QDeadlineTimer patience (200); !dialog->isActiveWindow () && !patience.hasExpired ();)
                pumpWithoutInput ();
            input->bring ();
        });
}

void noteRefused (QWidget& control, const QEvent& event)
{
    constexpr int cancelButton = 2;
    const bool isCancel =
        event.type () == QEvent::Close ||
        (event.type () == QEvent::KeyPress && static_cast<const QKeyEvent&> (event).key () == Qt::Key_Escape) ||
        (event.type () == QEvent::MouseButtonPress && controlIdOf (control) == cancelButton);
    Table& all = table ();
    const auto block = all.blocks.find (all.ids[control.window ()]);
    if (block == all.blocks.end ())
        return;
    block->second.isCancelled |= isCancel;
    if (isCancel) // he will be asked
        lastDeed () = tickCount64 ();
    WaitingInput* const later = block->second.later;
    if (later && (event.type () == QEvent::Shortcut || event.type () == QEvent::InputMethod))
        later->keep (control, event);
    if (later && isCancel && event.type () != QEvent::Close)
        later->dropLast ();
}

bool isBlocked (const QWidget* window)
{
    const Table& all = table ();
    if (all.blocks.empty () || !window)
        return false;
    const auto id = all.ids.find (window->window ());
    return id != all.ids.end () && all.blocks.contains (id->second);
}
}
