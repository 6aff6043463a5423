#include "forms/fields/CmCompoDataList.h"

#include "base/CuFindCursor.h"
#include "base/CuStr.h"
#include "base/CuText.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/text.h"

#include <QKeyEvent>

namespace
{
void find (CmCompoDataConn& list, const CmCompoDataSearch& search, int current)
{
    CuFindCursor at (list.LbGetCount (), search.StartLine (), current, search.flags);
    if (at.IsDone ())
        return;
    list.LbSetCurSel (-1);
    for (; !at.IsDone (); at.Next ())
        if (at.Tests () && CuStrIStr (list.LbGetText (at.Position ()), search.text) != std::string::npos)
            return list.LbSetCurSel (at.Position ());
}
}

void CmCompoDataList::Find (const CmCompoDataSearch& search)
{
    find (*this, search, LbGetCurSel ());
}

QWidget* CmCompoDataList::MakeWindow (QWidget* parent, unsigned)
{
    auto* const list = new QListWidget (parent);
    if (mode_ == Mode::Pages)
    {
        list->setAccessibleName (platform::toQt (CuPickText ({"Seiten", "Pages"})));
        list->setHorizontalScrollBarPolicy (Qt::ScrollBarAlwaysOff);
        list->setWordWrap (true);
    }
    QObject::connect (list, &QListWidget::itemSelectionChanged, list,
                      [this]
                      {
                          if (mode_ == Mode::Pages)
                              owner_.ShowSelectedPage ();
                          else
                              FireChanged ();
                      });
    if (mode_ == Mode::FieldWithAction)
        QObject::connect (list, &QListWidget::itemDoubleClicked, list, [this] { owner_.DoubleClicked (); });
    return list;
}

// ---- Check lists

// What the keyboard has reached counts, selected or not.
void CmCompoDataCheckList::Find (const CmCompoDataSearch& search)
{
    find (*this, search, On<QListWidget> (-1, [] (const QListWidget& list) { return list.currentRow (); }));
}

QWidget* CmCompoDataCheckList::MakeWindow (QWidget* parent, unsigned)
{
    auto* const list = new QListWidget (parent);
    list->setContextMenuPolicy (Qt::CustomContextMenu);
    QObject::connect (list, &QListWidget::itemChanged, list, [this] { FireChanged (); });
    QObject::connect (list, &QListWidget::customContextMenuRequested, list,
                      [this] (QPoint place) { ShowMenu (place); });
    return list;
}

bool CmCompoDataCheckList::KeyBefore (const QKeyEvent& key)
{
    if (CmCompoDataCtl::KeyBefore (key))
        return true;
    if (key.modifiers () != Qt::AltModifier || (key.key () != Qt::Key_Up && key.key () != Qt::Key_Down))
        return false;
    SelectMarked (key.key () == Qt::Key_Down ? 1 : -1);
    return true;
}

void CmCompoDataCheckList::ShowMenu (QPoint place)
{
    enum Command
    {
        SelectAll = 1,
        DeselectAll,
        PreviousMarked,
        NextMarked
    };
    QListWidget& list = *GetControl ();
    if (QListWidgetItem* const item = list.itemAt (place))
        list.setCurrentItem (item);

    UiMenu menu (&list);
    menu.add (SelectAll, CuPickText ({"Alle &auswählen", "&Select all"}));
    menu.add (DeselectAll, CuPickText ({"Alle ab&wählen", "&Deselect all"}));
    menu.add (PreviousMarked,
              CuPickText ({"&Vorige markierte Zeile\tAlt+Pfeil oben", "&Previous marked line\tAlt+Cursor up"}));
    menu.add (NextMarked,
              CuPickText ({"&Nächste markierte Zeile\tAlt+Pfeil unten", "&Next marked line\tAlt+Cursor down"}));
    switch (menu.track (list.viewport ()->mapToGlobal (place)))
    {
    case SelectAll: return CheckAll (true);
    case DeselectAll: return CheckAll (false);
    case PreviousMarked: return SelectMarked (-1);
    case NextMarked: return SelectMarked (1);
    default: return;
    }
}

void CmCompoDataCheckList::CheckAll (bool on)
{
    for (int item = 0; item < LbGetCount (); ++item)
        ClbSetCheck (item, on);
    FireChanged ();
}

// The one that is selected now is never looked at: without any other, nothing happens.
void CmCompoDataCheckList::SelectMarked (int step)
{
    const int count = LbGetCount (), selected = LbGetCurSel ();
    if (count == 0)
        return;
    const int start = selected >= 0 ? selected : step > 0 ? 0 : count - 1;
    for (int item = (start + step + count) % count; item != start; item = (item + step + count) % count)
        if (ClbGetCheck (item))
            return LbSetCurSel (item);
}
