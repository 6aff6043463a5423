/*
 * Keeps the number of a control as a dynamic property of its widget, finds the class name by
 * trying a table of kinds from top to bottom, and presses a button by looking for its number among
 * all descendants of a window.
 */
#include "platform/ui/controls.h"

#include "platform/ui/UiReportList.h"

#include <QAbstractButton>
#include <QComboBox>
#include <QDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QScrollBar>
#include <QTextEdit>

namespace platform
{
namespace
{
constexpr char idProperty[] = "controlId";
constexpr int cancel = 2;

template <class Widget>
bool is (const QWidget& window)
{
    return dynamic_cast<const Widget*> (&window) != nullptr;
}

bool isDrawnText (const QWidget& window)
{
    return !window.isWindow () && !window.accessibleName ().isEmpty ();
}

// The first kind that fits.
struct Kind
{
    bool (*fits) (const QWidget& window);
    const char* name;
};
// A cast also fits derived classes, so a special kind has to stand before a general one. Drawn
// text comes last, as any named child widget would pass for it.
constexpr Kind kinds[] = {
    {is<QDialog>, "#32770"},
    {is<QAbstractButton>, "Button"},
    {is<QLabel>, "Static"},
    {is<QLineEdit>, "Edit"},
    {is<QPlainTextEdit>, "Edit"},
    {is<QTextEdit>, "RichEdit20A"},
    {is<QComboBox>, "ComboBox"},
    {is<UiReportList>, "SysListView32"},
    {is<UiTree>, "SysTreeView32"},
    {is<QListView>, "ListBox"},
    {is<QProgressBar>, "msctls_progress32"},
    {is<QScrollBar>, "ScrollBar"},
    {isDrawnText, "Static"},
};
}

void setControlId (QWidget& control, int id)
{
    control.setProperty (idProperty, id);
}

// Without the property, the empty variant converts to 0.
int controlIdOf (const QWidget& control)
{
    return control.property (idProperty).toInt ();
}

const char* classNameOf (const QWidget& window)
{
    for (const Kind& kind : kinds)
        if (kind.fits (window))
            return kind.name;
    return "Window";
}

void pressControl (QWidget& window, int id)
{
    // The first button with the number ends the search. If it is disabled, click() does nothing,
    // and the window stays open even for 2.
    for (QAbstractButton* const button : window.findChildren<QAbstractButton*> ())
        if (controlIdOf (*button) == id)
            return button->click ();
    if (id == cancel)
        window.close ();
}
}
