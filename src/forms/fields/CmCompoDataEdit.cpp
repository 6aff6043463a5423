#include "forms/fields/CmCompoDataEdit.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QPlainTextEdit>

QWidget* CmCompoDataEdit::MakeWindow (QWidget* parent, unsigned style)
{
    if (style & CmStyle::Multiline)
    {
        auto* const edit = new QPlainTextEdit (parent);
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
    QObject::connect (edit, &QLineEdit::textChanged, edit, [this] { OnChanged (); });
    return edit;
}

void CmCompoDataEdit::OnChanged ()
{
    hidden_.reset ();
    FireChanged ();
}

bool CmCompoDataEdit::KeyBefore (const QKeyEvent& key)
{
    if (!isQuickSearch_ || key.modifiers () != Qt::AltModifier ||
        (key.key () != Qt::Key_Up && key.key () != Qt::Key_Down))
        return CmCompoDataCtl::KeyBefore (key);
    FireFindText (key.key () == Qt::Key_Down);
    return true;
}
