// The look of the toolkit's controls, in all their states, and all icons.
#include "gallery/gallery.h"
#include "platform/ui/UiMenu.h"
#include "platform/ui/UiReportList.h"
#include "platform/ui/icons.h"
#include "platform/ui/text.h"

#include <QCheckBox>
#include <QComboBox>
#include <QGridLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>

namespace
{
// Qt's own widgets need a QString, while the Ui classes below are given the plain text.
QString german (const char* text)
{
    return platform::toQt (text);
}

// Puts a tree and a list side by side into row 5. Each spans two columns, so together they take up
// the four columns that the rows above use. The grid's widget becomes the owner of both.
void addTree (QGridLayout& grid)
{
    auto* const tree = new UiTree;
    tree->images = {platform::iconOf (2348), platform::iconOf (1), platform::iconOf (2)};
    // The first of the four entries is an empty icon. The items below set their mark to 3, 2 or 1,
    // so a change of this list must keep those numbers within it.
    tree->marks = {QIcon (), platform::iconOf (2361), platform::iconOf (2340), platform::iconOf (2342)};
    UiTreeItem* const root = tree->insert (nullptr, "Software");
    root->mark = 3;
    // The first letter decides on the mark: "Server" gets 2, the other two get 1. A further name
    // with S would get 2 as well.
    for (const char* const name : {"Arbeitsplätze", "Server", "Drucker"})
        tree->insert (root, name, 1)->mark = *name == 'S' ? 2 : 1;
    UiTreeItem* const more = tree->insert (root, "Weitere");
    tree->insert (more, "Datei", 2);
    tree->insert (nullptr, "Hardware")->isCut = true;
    // Expanded after its children are in. The item "Weitere" has a child too, but no such call.
    root->setExpanded (true);
    tree->setCurrentItem (root->item (1));
    grid.addWidget (tree, 5, 0, 1, 2);

    auto* const list = new UiReportList;
    const std::string titles[] = {"Name", "Größe", "Geändert"};
    list->setColumns (titles);
    list->setCheckable (true);
    // The sizes run from 5 KB for i = 0 to 412 KB for i = 11, so their lengths differ. Ticks go to
    // i = 0, 3, 6 and 9, which are the protocols 1, 4, 7 and 10.
    for (int i = 0; i < 12; ++i)
    {
        UiTreeItem* const item = list->add ("Protokoll " + std::to_string (i + 1));
        item->setText (1, std::to_string (i * 37 + 5) + " KB");
        item->setText (2, "31.12.2026");
        list->setChecked (*item, i % 3 == 0);
    }
    list->setSortMark (0, false);
    list->setCurrentItem (list->root (2));
    // Has to follow setColumns, since a header ignores the resizing of a section that it does not
    // have yet.
    list->header ()->resizeSection (0, 130);
    grid.addWidget (list, 5, 2, 1, 2);
}

// Lays the controls out by kind: row 0 has the buttons, 1 the check boxes, 2 the radio buttons, 3
// the input fields, 4 the progress bar with an editable list and a label, and 5 the trees.
const GalleryPicture controls ("controls",
                               [] (const GalleryPicture::Shot& shot)
                               {
                                   // The widgets below are created without a parent. Adding them
                                   // to the grid makes them children of this window, which deletes
                                   // them at the end of the function.
                                   QWidget window;
                                   auto* const grid = new QGridLayout (&window);
                                   grid->setSpacing (10);
                                   // Returns the button, so that the calls below can go on to make
                                   // one the default and give another a menu.
                                   const auto button = [&] (const char* text, int column, bool isEnabled = true)
                                   {
                                       auto* const shown = new QPushButton (german (text));
                                       shown->setEnabled (isEnabled);
                                       grid->addWidget (shown, 0, column);
                                       return shown;
                                   };
                                   button ("&Weiter >", 0)->setDefault (true);
                                   button ("< &Zurück", 1);
                                   button ("&Hilfe", 2, false);
                                   // A button does not take over the menu that it is given, so the
                                   // window is named as its parent and deletes it.
                                   button ("&Menü", 3)->setMenu (new UiMenu (&window));

                                   int column = 0;
                                   // The four pairs of states: on and off, first enabled, then
                                   // disabled. The explicit tuple in the first entry gives the
                                   // list its type, and the entries in plain braces are converted
                                   // to it.
                                   for (const auto& [text, isOn, isEnabled] : {std::tuple ("&Ausgewählt", true, true),
                                                                               {"&Nicht", false, true},
                                                                               {"Gesperrt", true, false},
                                                                               {"Gesperrt", false, false}})
                                   {
                                       auto* const box = new QCheckBox (german (text));
                                       auto* const radio = new QRadioButton (german (text));
                                       // Radio buttons with the same parent exclude each other by
                                       // default, but here the first and the third are to be on at
                                       // the same time.
                                       radio->setAutoExclusive (false);
                                       box->setChecked (isOn), radio->setChecked (isOn);
                                       box->setEnabled (isEnabled), radio->setEnabled (isEnabled);
                                       grid->addWidget (box, 1, column);
                                       // The column moves on here, after both controls of this
                                       // state have used it: the check box stands right above its
                                       // radio button.
                                       grid->addWidget (radio, 2, column++);
                                   }

                                   auto* const edit = new QLineEdit (german ("Eingabe mit Fokus"));
                                   grid->addWidget (edit, 3, 0);
                                   grid->addWidget (new QLineEdit (german ("Eingabe")), 3, 1);
                                   auto* const locked = new QLineEdit (german ("Gesperrt"));
                                   locked->setEnabled (false);
                                   grid->addWidget (locked, 3, 2);
                                   auto* const combo = new QComboBox;
                                   // The first item added to an empty list becomes the current
                                   // one, so the closed list shows "Auswahlliste".
                                   combo->addItems ({german ("Auswahlliste"), german ("Zwei")});
                                   grid->addWidget (combo, 3, 3);

                                   auto* const bar = new QProgressBar;
                                   // The range is left at Qt's default of 0 to 100, so the bar is
                                   // filled to 62 percent.
                                   bar->setValue (62);
                                   bar->setTextVisible (false);
                                   bar->setFixedHeight (12);
                                   grid->addWidget (bar, 4, 0, 1, 2);
                                   auto* const editable = new QComboBox;
                                   editable->setEditable (true);
                                   editable->addItem (german ("Editierbar"));
                                   grid->addWidget (editable, 4, 2);
                                   // Umlauts and a euro sign show whether text gets through the
                                   // conversion intact. The euro sign is not part of Latin-1, so a
                                   // conversion by way of that would lose it.
                                   grid->addWidget (new QLabel (german ("Ein Text: äöüß, 5 €")), 4, 3);
                                   addTree (*grid);

                                   window.resize (700, 440);
                                   window.show ();
                                   // Focus and selection go to this field alone, so that it can be
                                   // compared with its neighbour, which has neither.
                                   edit->setFocus ();
                                   edit->selectAll ();
                                   shot (UiWindow (&window));
                               });

// Nothing here pops the menu up, so the steps that a widget otherwise goes through when it is
// first shown are done by hand before the shot.
const GalleryPicture menu ("menu",
                           [] (const GalleryPicture::Shot& shot)
                           {
                               UiMenu menu;
                               // The tab separates the name from the shortcut, and the number at
                               // the end picks the icon. Entries without that number show how
                               // names line up beside those with icons.
                               menu.add (1, "&Öffnen...\tStrg+O", 2350);
                               menu.add (2, "&Speichern\tStrg+S");
                               menu.addLine ();
                               menu.add (3, "&Ausschneiden\tStrg+X", 2582);
                               menu.add (4, "&Kopieren\tStrg+C", 2583);
                               menu.add (5, "&Einfügen\tStrg+V", 2584);
                               // Entries are found by their number, so enable, check and find have
                               // to come after the add that introduces it.
                               menu.enable (5, false);
                               menu.addLine ();
                               menu.add (6, "&Zeilenumbruch");
                               menu.check (6, true);
                               menu.addSubmenu ("&Ansicht")->add (7, "&Groß");
                               // Polishing applies the style, and the size depends on it. In the
                               // other order the menu could be measured with the wrong fonts and
                               // margins.
                               menu.ensurePolished ();
                               menu.adjustSize ();
                               // Highlights "Kopieren" as if the mouse were on it. That entry is
                               // enabled and has an icon, so the highlight is seen behind both.
                               menu.setActiveAction (menu.find (4));
                               shot (UiWindow (&menu));
                           });

// Tries each number below 33000 and arranges the icons that exist in 24 columns. An icon with a
// number beyond that would be missing from the picture, so the limit has to grow with the icons.
const GalleryPicture icons ("icons",
                            [] (const GalleryPicture::Shot& shot)
                            {
                                QWidget window;
                                auto* const grid = new QGridLayout (&window);
                                grid->setSpacing (6);
                                constexpr int columns = 24;
                                int place = 0;
                                for (int number = 0; number < 33000; ++number)
                                    if (platform::hasIcon (number))
                                    {
                                        for (const int size : {16, 32})
                                        {
                                            auto* const label = new QLabel;
                                            label->setPixmap (platform::iconPixmap (number, size));
                                            label->setAlignment (Qt::AlignCenter);
                                            // Each icon takes two rows, with the small size above
                                            // the large one. For place 25 the row is 25 / 24 * 2 =
                                            // 2 for 16 pixels and 3 for 32 pixels, both in column
                                            // 1.
                                            grid->addWidget (label, place / columns * 2 + (size == 32),
                                                             place % columns);
                                        }
                                        // Counts the icons found and not the numbers tried, so
                                        // gaps in the numbering leave no gaps in the grid.
                                        ++place;
                                    }
                                // No size is set, so the window takes the one that the layout asks
                                // for and grows with the number of icons.
                                window.show ();
                                shot (UiWindow (&window));
                            });
}
