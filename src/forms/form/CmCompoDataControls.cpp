#include "forms/form/CmCompoDataControls.h"

#include "base/CuText.h"
#include "platform/ui/controls.h"
#include "platform/ui/text.h"

#include <QButtonGroup>
#include <QCoreApplication>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QWheelEvent>

namespace
{
// The wheel moves the page wherever it is turned, unless the control there has a use for it.
class Pane : public QWidget
{
public:
    Pane (QWidget* parent, CmCompoData& form) : QWidget (parent), form_ (form) {}

protected:
    void wheelEvent (QWheelEvent* event) override
    {
        if (!form_.ScrollByWheel (*event))
            QWidget::wheelEvent (event);
    }

private:
    CmCompoData& form_;
};

// The toolkit ends the program when it pastes an empty clipboard.
class TextArea : public QPlainTextEdit
{
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    void insertFromMimeData (const QMimeData* source) override
    {
        if (source->hasText ())
            QPlainTextEdit::insertFromMimeData (source);
    }
};

// A letter in a title leads to its field. Qt presses what it leads to when that is a button; here the chosen option
// gets the focus, and stays chosen.
class Title : public QLabel
{
public:
    using QLabel::QLabel;

protected:
    bool event (QEvent* event) override
    {
        auto* const first = event->type () == QEvent::Shortcut ? dynamic_cast<QRadioButton*> (buddy ()) : nullptr;
        if (!first)
            return QLabel::event (event);
        QAbstractButton* const chosen = first->group ()->checkedButton ();
        (chosen ? chosen : first)->setFocus (Qt::ShortcutFocusReason);
        window ()->setAttribute (Qt::WA_KeyboardFocusChange);
        return true;
    }
};
}

QWidget* CmCompoDataStatic::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const label = new Title (parent);
    label->setTextFormat (Qt::PlainText);
    label->setAlignment ((style & CmStyle::Right    ? Qt::AlignRight
                          : style & CmStyle::Center ? Qt::AlignHCenter
                                                    : Qt::AlignLeft) |
                         (style & CmStyle::Middle ? Qt::AlignVCenter : Qt::AlignTop));
    return label;
}

QWidget* CmCompoDataFrame::MakeWindow (QWidget* parent, unsigned)
{
    return new Pane (parent, owner_);
}

QWidget* CmCompoDataTab::MakeWindow (QWidget* parent, unsigned)
{
    auto* const tabs = new QTabWidget (parent);
    tabs->setAccessibleName (platform::toQt (CuPickText ({"Seiten", "Pages"})));
    QObject::connect (tabs, &QTabWidget::currentChanged, tabs, [this] { owner_.ShowSelectedPage (); });
    return tabs;
}

QWidget* CmCompoDataPageList::MakeWindow (QWidget* parent, unsigned)
{
    auto* const list = new CmSingleList (parent);
    list->setAccessibleName (platform::toQt (CuPickText ({"Seiten", "Pages"})));
    list->setHorizontalScrollBarPolicy (Qt::ScrollBarAlwaysOff);
    list->setWordWrap (true);
    QObject::connect (list, &QListWidget::itemSelectionChanged, list, [this] { owner_.ShowSelectedPage (); });
    return list;
}

QWidget* CmCompoDataScrollBar::MakeWindow (QWidget* parent, unsigned)
{
    auto* const bar = new QScrollBar (Qt::Vertical, parent);
    QObject::connect (bar, &QScrollBar::valueChanged, bar, [this] (int top) { owner_.ScrollPage (top); });
    return bar;
}

QWidget* CmCompoDataButtonStd::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const button = new QPushButton (parent);
    button->setDefault (style & CmStyle::Default);
    QObject::connect (button, &QPushButton::clicked, button,
                      [this, button] { owner_.OnCommand (platform::controlIdOf (*button)); });
    return button;
}

QWidget* CmCompoDataIconButton::MakeWindow (QWidget* parent, unsigned)
{
    auto* const button = new CmIconButton (parent);
    // What it does to the field comes first, so that the handler finds the new value.
    QObject::connect (button, &CmIconButton::clicked, button,
                      [this]
                      {
                          if (press)
                              press ();
                          FireChanged ();
                      });
    return button;
}

// ---- Texts

QWidget* CmCompoDataEdit::MakeWindow (QWidget* parent, unsigned style)
{
    if (style & CmStyle::Multiline)
    {
        auto* const edit = new TextArea (parent);
        edit->setReadOnly (style & CmStyle::ReadOnly);
        if (edit->isReadOnly ()) // looks like a line that cannot be changed
            edit->viewport ()->setBackgroundRole (QPalette::Window);
        edit->setLineWrapMode (style & CmStyle::WordWrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
        edit->setTabChangesFocus (true);
        QObject::connect (edit, &QPlainTextEdit::textChanged, edit, [this] { OnChanged (); });
        return edit;
    }
    auto* const edit = new QLineEdit (parent);
    edit->setReadOnly (style & CmStyle::ReadOnly);
    if (style & CmStyle::Password)
        edit->setEchoMode (QLineEdit::Password);
    QObject::connect (edit, &QLineEdit::textChanged, edit,
                      [this, edit] (const QString& text)
                      {
                          if (text == edit->text ()) // else it has been corrected, which came first
                              OnChanged ();
                      });
    return edit;
}

QWidget* CmCompoDataVEditPat::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const edit = new CmVEdit_Pat (parent);
    edit->setReadOnly (style & CmStyle::ReadOnly);
    edit->changed = [this] { FireChanged (); };
    if (type_ != CmVEdit_Pat::Type::None)
        edit->SetPredefinedPattern (type_);
    return edit;
}

bool CmCompoDataVEditPat::SetPatterns (std::string_view partial, std::string_view complete,
                                       CmVEdit_Pat::Characters characters, unsigned flags)
{
    return On<CmVEdit_Pat> (true, [&] (CmVEdit_Pat& edit)
                            { return edit.SetPattern (partial, complete, std::move (characters), flags); });
}

// ---- Combo boxes

// What the user does, after the box has dealt with it. On some screens Qt tells twice of an entry that was chosen with
// the keys, and always of one that was chosen before.
QWidget* CmCompoDataCombo::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const box = new CComboBoxExt (parent, style & CmStyle::Editable, style & CmStyle::Sorted);
    box->typing = typing_;
    box->matchesAnywhere = matchesAnywhere_;
    if (style & CmStyle::AnyText)
        box->KeepTexts ();
    const auto isNew = std::make_shared<bool> (false);
    QObject::connect (box, &QComboBox::currentIndexChanged, box, [isNew] { *isNew = true; });
    QObject::connect (box, &QComboBox::activated, box,
                      [this, isNew]
                      {
                          if (std::exchange (*isNew, false))
                              OnChanged ();
                      });
    if (box->lineEdit ())
        QObject::connect (box->lineEdit (), &QLineEdit::textEdited, box, [this] { OnChanged (); });
    return box;
}
