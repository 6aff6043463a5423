// Data-entry forms, as their examples define them, and all kinds of fields: `forms/` has them by subject. Each of the
// latter is shown as it opens, and in a window that somebody has made smaller or larger.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "places.h"
#include "platform/files/drives.h"
#include "ui/windows/CuDataDialog.h"

namespace
{
// One list serves all forms in this file, so a name that two forms share starts with the same
// value in both. Values with words in them come in both languages, while numbers, paths and the
// like are the same for both.
CuDataVarList startValues ()
{
    CuDataVarList values;
    // The language is picked when the value is set, so each run of a picture follows the language
    // of that moment.
    const auto set = [&values] (const char* name, const CuText& text)
    { values.Set (name, {.value = std::string (CuPickText (text)), .extended = {}}); };
    set ("Name", "srv01");
    set ("Host", "MAIL-02");
    set ("Colour", "2060C0");
    set ("Number", "8080");
    set ("Code", "NB-");
    set ("Share", "C:\\Program Files");
    set ("Address6", "fe80::1");
    set ("Mail", "anna@");
    set ("Amount", "38.5");
    set ("Span", "1d 2h");
    set ("Locked", {"Anna Berg am 5.3.2024", "Anna Berg on 5 March 2024"});
    set ("Place", "h");
    set ("Reason", "n");
    set ("Roles", "w|f");
    set ("Level", "7");
    set ("Leave", "1|3|2027|14|3|2027");
    set ("Pairs", {"2|Schlüssel|Wert|||Farbe|Grün|Größe|12", "2|Key|Value|||Colour|Green|Size|12"});
    set ("States", {"2|Dienst|Startet|||Druck|sofort|Post|nie", "2|Service|Starts|||Printing|at once|Mail|never"});
    set ("Ticks", "3|||||||1|Kernel|80 MB|0|Editor|12 MB");
    // In the raw literal \09 stays as three characters, for the reader of the value to interpret.
    // In an ordinary literal, \0 would become a zero character followed by a 9.
    set ("Nodes", {R"({N"Platten\0920 GB"{}{N"System\0912 GB"{}{}N"Daten\098 GB"{}{}}})",
                   R"({N"Disks\0920 GB"{}{N"System\0912 GB"{}{}N"Data\098 GB"{}{}}})"});
    set ("Letter", {"{\\rtf1 Liebe Anna,\\par dieser Brief ist {\\b wichtig}.}",
                    "{\\rtf1 Dear Anna,\\par this letter is {\\b important}.}"});
    set ("Rules", {"Gäste melden sich am Empfang an.", "Guests are announced at the reception."});
    set ("Frame", {"{\\rtf1 Bitte bis Freitag.}", "{\\rtf1 By Friday, please.}"});
    set ("Text", "<text><block><column><p>One</p><p style='b'>Two</p></column></block></text>");
    set ("Rest", "ls -l /srv");
    set ("Order", "2|||||SRV-2|Hamburg|SRV-1|Berlin");
    set ("Plain", "1|||Anna|Jörg");
    set ("Marks", R"({N"Disks\0920 GB"{"Selectable""y""Selected""y"}{}N"Files\092 GB"{"Selectable""y"}{}})");
    set ("Log", {"<b>Dateien kopiert</b>\n<color=Blue>Server erreicht</color>",
                 "<b>Files copied</b>\n<color=Blue>Server reached</color>"});
    return values;
}

// Builds a picture that opens the form from the given file, turns to a page, changes the size and
// takes the shot. The title must be the one that the form itself shows, in both languages, because
// the window is recognised by it. The arguments are captured by value, since the picture is taken
// long after this function has returned.
GalleryPicture form (const char* name, const std::string& file, const CuText& title, int page = 0,
                     QSize growth = {0, 0})
{
    return {name, [=] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                // The reaction has to be in place before Run opens the window, because it is what
                // ends the window again.
                user.expect (CuPickText (title),
                             [&] (UiWindow& window)
                             {
                                 window.wait (50);
                                 // Each Ctrl+Tab turns one page further, so page 0 sends no key
                                 // and leaves the form as it opens.
                                 for (int i = 0; i < page; ++i)
                                     window.key (Qt::Key_Tab, Qt::ControlModifier);
                                 // The growth is added to the size that the form has chosen for
                                 // itself. With smaller, a form of 500 by 400 is asked to become
                                 // 380 by 240, though Qt does not go below the window's minimum
                                 // size. The default of 0 by 0 changes nothing.
                                 window.widget ()->resize (window.widget ()->size () + growth);
                                 shot (window);
                                 window.end (0);
                             });
                // Made anew for each run, so that nothing entered in one form gets into the next
                // picture.
                CuDataVarList values = startValues ();
                // File names are relative to the directory of the tests, which is why the example
                // further down starts with "..".
                CuDataRequest request {
                    .values = values, .file = platform::programPath (VELANTIS_TESTS "/" + file), .section = "Data"};
                CuDataDialog::Run (request);
            }};
}

const GalleryPicture server = form ("data", "forms/definition/server.cfg", {"Serverdaten", "Server"});
const GalleryPicture layout = form ("data-layout", "forms/definition/layout.cfg", "Layout");
const GalleryPicture more = form ("data-more", "forms/definition/layout.cfg", "Layout", 1);
const GalleryPicture lists = form ("data-lists", "forms/definition/lists.cfg", "Lists");
// The same file three times, once for each of the pages 0, 1 and 2.
const GalleryPicture options = form ("data-options", "gallery/forms/options.cfg", {"Optionen", "Options"});
const GalleryPicture options2 = form ("data-options-2", "gallery/forms/options.cfg", {"Optionen", "Options"}, 1);
const GalleryPicture options3 = form ("data-options-3", "gallery/forms/options.cfg", {"Optionen", "Options"}, 2);
const GalleryPicture colleague =
    form ("data-colleague", "../examples/newColleague.cfg", {"Neu im Team", "New colleague"});

// One form with the names of its three pictures: as it opens, made larger and made smaller. The
// file is looked up in gallery/forms.
struct Kinds
{
    const char *name, *grown, *shrunk, *file;
    CuText title;
};
constexpr QSize larger {260, 180}, smaller {-120, -160};
// As a constant expression the table is ready before ofKinds is initialized from it at the start
// of the program. For this, CuText has to remain usable in constant expressions.
constexpr Kinds kinds[] = {
    {"data-texts", "data-texts-large", "data-texts-small", "texts.cfg", {"Texte", "Texts"}},
    {"data-choices", "data-choices-large", "data-choices-small", "choices.cfg", {"Auswahl", "Choices"}},
    {"data-trees", "data-trees-large", "data-trees-small", "trees.cfg", {"Bäume", "Trees"}},
    {"data-tables", "data-tables-large", "data-tables-small", "tables.cfg", {"Tabellen", "Tables"}},
    {"data-prose", "data-prose-large", "data-prose-small", "prose.cfg", {"Lange Texte", "Long texts"}},
    {"data-places", "data-places-large", "data-places-small", "places.cfg", {"Anordnung", "Places"}}};
// Makes three pictures from each of the six rows, so 18 in all, and keeps them until the program
// ends. The vector moves or copies its elements when it grows, so a GalleryPicture has to stand
// that.
const auto ofKinds = []
{
    std::vector<GalleryPicture> all;
    for (const Kinds& kind : kinds)
    {
        const std::string file = std::string ("gallery/forms/") + kind.file;
        all.push_back (form (kind.name, file, kind.title));
        all.push_back (form (kind.grown, file, kind.title, 0, larger));
        all.push_back (form (kind.shrunk, file, kind.title, 0, smaller));
    }
    return all;
}();
}
