// The program's own small controls: buttons, combo boxes, group lines, checked edits, lists with styles.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"
#include "ui/buttons/CmIconButton.h"
#include "ui/buttons/CmMenuButton.h"
#include "ui/buttons/CmODButton.h"
#include "ui/fields/CComboBoxExt.h"
#include "ui/fields/CGroupLine.h"
#include "ui/fields/CmVEdit_Int.h"
#include "ui/texts/CmStyleList.h"

#include <QApplication>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QTest>

namespace
{
std::string pick (const CuText& text)
{
    return std::string (CuPickText (text));
}

void addButtons (QGridLayout& grid, QWidget& window)
{
    // Both menu buttons use this one menu. It belongs to the window, so neither button has to
    // delete it.
    auto* const menu = new UiMenu (&window);
    menu->add (1, pick ({"&Bearbeiten", "&Edit"}));
    menu->add (2, pick ({"&Löschen", "&Delete"}));

    auto* const row = new QHBoxLayout;
    auto* const next = new CmODButton (nullptr, pick ({"&Weiter >", "&Next >"}));
    next->SetDefaultLook (true);
    row->addWidget (next);
    row->addWidget (new CmODButton (nullptr, pick ({"< &Zurück", "< &Back"})));
    auto* const locked = new CmODButton (nullptr, pick ({"Abbrechen", "Cancel"}));
    locked->setEnabled (false);
    row->addWidget (locked);
    row->addWidget (new CmMenuButton (nullptr, pick ({"&Optionen", "&Options"}), menu));
    auto* const lockedMenu = new CmMenuButton (nullptr, pick ({"Ansicht", "View"}), menu);
    lockedMenu->setEnabled (false);
    row->addWidget (lockedMenu);
    row->addWidget (new QPushButton (platform::toQt (pick ({"&Hilfe", "&Help"}))));
    row->addStretch ();
    // The row has no parent until here; adding it to the grid also makes its buttons children of
    // the window. It spans all three columns, so its width does not depend on the edits below.
    grid.addLayout (row, 0, 0, 1, 3);

    auto* const tools = new QHBoxLayout;
    tools->setSpacing (2);
    for (const int icon : {2573, 2574, 2575, 2582, 2583, 2584})
        tools->addWidget (new CmIconButton (nullptr, platform::iconOf (icon)));
    auto* const pale = new CmIconButton (nullptr, platform::iconOf (2580));
    pale->setEnabled (false);
    tools->addWidget (pale);
    auto* const flat = new CmIconButton (nullptr, platform::iconOf (2352));
    flat->SetFlat (true);
    tools->addWidget (flat);
    tools->addStretch ();
    grid.addLayout (tools, 1, 0, 1, 3);
}

void addEdits (QGridLayout& grid)
{
    const auto label = [&] (int row, int column, const CuText& text)
    { grid.addWidget (new QLabel (platform::toQt (CuPickText (text))), row, column); };
    auto* const line = new CGroupLine (nullptr, pick ({"Eingaben", "Inputs"}));
    grid.addWidget (line, 2, 0, 1, 3);

    label (3, 0, {"Gültig:", "Valid:"});
    label (3, 1, {"Ungewöhnlich:", "Unusual:"});
    label (3, 2, {"Unfertig:", "Unfinished:"});
    // The values below match the labels above them: 15 lies within both 10 to 100 and 10 to 20, 50
    // only within the first range, and 1 is below both but can still become 15 by typing on.
    const CmVEdit_Int::Limits limits {10, 100, 10, 20};
    for (int column = 0; const char* const text : {"15", "50", "1"})
    {
        auto* const edit = new CmVEdit_Int (nullptr, true, limits);
        edit->SetText (text);
        grid.addWidget (edit, 4, column++);
    }
    // The three boxes differ by column: the first shows entry 0, the second entry 1 with the
    // highlight set, and the third entry 0 again, with false as its second constructor argument.
    for (int column = 0; column < 3; ++column)
    {
        auto* const box = new CComboBoxExt (nullptr, column != 2);
        for (const CuText& text : {CuText {"Arbeitsplatz", "Workplace"}, CuText {"Server", "Server"}})
            box->AddString (CuPickText (text));
        box->setCurrentIndex (column % 2);
        box->SetHighlight (false, column == 1);
        grid.addWidget (box, 5, column);
    }
    grid.addWidget (new CGroupLine (nullptr, pick ({"Mitte", "Centre"}), Qt::AlignHCenter | Qt::AlignVCenter), 6, 0);
    grid.addWidget (new CGroupLine (nullptr, pick ({"Rechts", "Right"}), Qt::AlignRight), 6, 1);
    auto* const locked = new CGroupLine (nullptr, pick ({"Gesperrt", "Disabled"}));
    locked->setEnabled (false);
    grid.addWidget (locked, 6, 2);
    // Without a text, and across all three columns, this shows the bare line.
    grid.addWidget (new CGroupLine (nullptr), 7, 0, 1, 3);
}

void addList (QGridLayout& grid)
{
    auto* const list = new CmStyleList (nullptr, CmStyleList::Mode::Log);
    grid.addWidget (list, 8, 0, 1, 3);
    list->resize (560, 170);
    list->AddString (pick ({"<b>Einrichtung des Arbeitsplatzes</b><line>", "<b>Setting up the workplace</b><line>"}));
    list->AddString (
        pick ({"Dateien kopiert: <color=Green>in Ordnung</color>", "Files copied: <color=Green>done</color>"}));
    // This entry is much longer than the others and mixes colour, bold, underline and italics, so
    // that styles and a long text can be judged together.
    list->AddString (pick ({"<color=C03020><b>Fehler:</b></color> Der Server antwortet <u>nicht</u>; <i>nächster "
                            "Versuch in 5 Minuten</i>, und danach alle zehn Minuten, bis er wieder da ist.",
                            "<color=C03020><b>Error:</b></color> The server does <u>not</u> answer; <i>next try in 5 "
                            "minutes</i>, and then every ten minutes until it is there again."}));
    // The angle brackets are written as entities because the list reads tags in its entries; the
    // first line is meant to show Step 1 <ok>.
    for (int i = 1; i <= 5; ++i)
        list->AddString (pick ({"Schritt ", "Step "}) + std::to_string (i) + " &lt;ok&gt;");
}

const GalleryPicture smallControls ("small-controls",
                                    [] (const GalleryPicture::Shot& shot)
                                    {
                                        QWidget window;
                                        auto* const grid = new QGridLayout (&window);
                                        grid->setSpacing (10);
                                        addButtons (*grid, window);
                                        addEdits (*grid);
                                        addList (*grid);
                                        window.resize (600, 460);
                                        window.show ();
                                        // The window is on the stack and takes its children with
                                        // it, so the picture has to be taken before the lambda
                                        // ends.
                                        shot (UiWindow (&window));
                                    });

const GalleryPicture balloon ("balloon",
                              [] (const GalleryPicture::Shot& shot)
                              {
                                  QWidget window;
                                  auto* const grid = new QGridLayout (&window);
                                  auto* const edit = new CmVEdit_Int (nullptr, true, {});
                                  edit->SetText ("123");
                                  grid->addWidget (edit);
                                  window.resize (300, 60);
                                  window.show ();
                                  // The edit gets the focus before the key is sent, as it would
                                  // when a user types. The letter x does not belong in a number,
                                  // and this input is what brings up the balloon.
                                  edit->setFocus ();
                                  QTest::keyClicks (edit, QStringLiteral ("x"));
                                  // The balloon is a top-level window of its own and not a child
                                  // of the edit, so it is looked up among all windows of the
                                  // application by its type. Hidden tooltips are passed over, and
                                  // the first visible one is photographed in place of the window
                                  // with the edit.
                                  for (QWidget* const widget : QApplication::topLevelWidgets ())
                                      if (widget->windowType () == Qt::ToolTip && widget->isVisible ())
                                          return shot (UiWindow (widget));
                              });
}
