#include "forms/form/CmCompoDataControls.h"

#include "base/CuText.h"
#include "platform/ui/controls.h"
#include "platform/ui/text.h"
#include "ui/windows/CuWindow.h"

#include <QCoreApplication>
#include <QLocale>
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

QWidget* withHook (CmVEdit* edit, unsigned style, CmCompoDataConn& control)
{
    edit->setReadOnly (style & CmStyle::ReadOnly);
    edit->changed = [&control] { control.FireChanged (); };
    return edit;
}
}

QWidget* CmCompoDataStatic::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const label = new QLabel (parent);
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

QWidget* CmCompoDataScrollBar::MakeWindow (QWidget* parent, unsigned)
{
    auto* const bar = new QScrollBar (Qt::Vertical, parent);
    QObject::connect (bar, &QScrollBar::valueChanged, bar, [this] (int top) { owner_.ScrollPage (top); });
    return bar;
}

QWidget* CmCompoDataGroupLine::MakeWindow (QWidget* parent, unsigned)
{
    return new CGroupLine (parent);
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
                      [this, button]
                      {
                          owner_.OnCommand (platform::controlIdOf (*button));
                          FireChanged ();
                      });
    return button;
}

QWidget* CmCompoDataVEditPat::MakeWindow (QWidget* parent, unsigned style)
{
    return withHook (new CmVEdit_Pat (parent), style, *this);
}

bool CmCompoDataVEditPat::SetPatterns (std::string_view partial, std::string_view complete,
                                       CmVEdit_Pat::Characters characters, unsigned flags)
{
    return On<CmVEdit_Pat> (true, [&] (CmVEdit_Pat& edit)
                            { return edit.SetPattern (partial, complete, std::move (characters), flags); });
}

void CmCompoDataVEditPat::SetPatternType (CmVEdit_Pat::Type type)
{
    On<CmVEdit_Pat> ([type] (CmVEdit_Pat& edit) { edit.SetPredefinedPattern (type); });
}

QWidget* CmCompoDataVEditInt::MakeWindow (QWidget* parent, unsigned style)
{
    return withHook (new CmVEdit_Int (parent, isSigned_, limits_), style, *this);
}

QWidget* CmCompoDataStyleList::MakeWindow (QWidget* parent, unsigned)
{
    return new CmStyleList (parent, CmStyleList::Mode::Text);
}

QWidget* CmCompoDataDateTime::MakeWindow (QWidget* parent, unsigned style)
{
    auto* const edit =
        new UiDateEdit (parent, style & CmStyle::Time ? UiDateEdit::Kind::Time : UiDateEdit::Kind::Date,
                        style & CmStyle::CanBeEmpty, CuReadersLocale ());
    edit->changed = [this] { FireChanged (); };
    return edit;
}
