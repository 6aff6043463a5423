// A page of formatted text as wizards show it, on narrow and on wide screens.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "platform/files/drives.h"
#include "ui/texts/CmScriptFormatTextCtrl.h"

#include <QFile>
#include <QImage>
#include <QPainter>

namespace
{
// Adds nothing but an empty reaction to links, so a page can contain some without a script that
// answers them.
class Viewer : public CmScriptFormatTextCtrl
{
public:
    using CmScriptFormatTextCtrl::CmScriptFormatTextCtrl;
    void OnLinkClicked (const std::string&) override {}
};

// Saving and removing both ask here for the path, so that they mean the same file. It has to agree
// with the bitmap that page names. If the path has no counterpart on the host, value throws.
QString pictureFile ()
{
    return QString::fromStdString (platform::hostPath ({"C:\\bars.png"}).value ()); // as the page names it
}

// Some bars, as a script might draw them.
void savePicture ()
{
    // The size fits the six bars: the last one starts at 104 and is 14 wide, so it ends at 118 of
    // 120.
    QImage picture (120, 60, QImage::Format_RGB32);
    picture.fill (Qt::white);
    QPainter painter (&picture);
    // Each bar is 8 higher than the one before and starts 8 further up, so they all stand on the
    // lower edge: bar 0 goes from 54 to 60, bar 5 from 14 to 60. The green part of the colour
    // rises from 80 to 205, which stays below the limit of 255.
    for (int bar = 0; bar < 6; ++bar)
        painter.fillRect (4 + 20 * bar, 54 - 8 * bar, 14, 6 + 8 * bar, QColor (0, 80 + 25 * bar, 160));
    // Painting has to be finished before the picture is saved, so the painter is ended here and
    // not left to its destructor.
    painter.end ();
    picture.save (pictureFile ());
}

// The two languages are not exact translations. The German page has one more line in its table and
// a last block with a dotted line, and it tests wrapping with a very long word, where the English
// one uses a long path. So a change in the layout should be looked at in both.
std::string page ()
{
    // Raw literals keep the quotes of the attributes and the single backslash in C:\bars.png as
    // they are. Line breaks inside them are part of the page.
    return std::string (CuPickText ({R"(<?xml version="1.0" encoding="ISO-8859-1"?><text>
<block><column breaklines="n"><p><icon icon="ccIconLibWarning" size="big"/></p></column>
<column><p fontsize="16" style="b">Einrichtung des Arbeitsplatzes</p>
<p>Die Einrichtung ist <style style="b">fast fertig</style>. Zwei Schritte brauchen noch Ihre Entscheidung: Öffnen Sie dazu die <link id="a">Übersicht der Geräte</link>&#32;oder lesen Sie <link id="b">weitere Hinweise</link>.</p><p/></column></block>
<block><column><p fontsize="12" style="b">Was geschehen ist</p>
<p indent="25"><bullet font="symbol" indent="8">&#183;</bullet>Der Virenschutz wurde aktualisiert und prüft jetzt täglich um 12:30 Uhr.</p>
<p indent="25"><bullet font="symbol" indent="8">&#183;</bullet>Die Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft hat ein neues Laufwerk bekommen.</p>
<p indent="25"><bullet indent="8">1)</bullet>Erstens <style style="i" fg="Red">mit Vorsicht</style>, <style style="u">zweitens</style>&#32;ohne.</p><p/></column></block>
<table><headerstyle line="y" style="b"/><linestyle bg="F0F4FA"/><linestyle/><columnstyle breaklines="n"/><columnstyle/><columnstyle align="right" fixed="60"/>
<line><column><p>Gerät</p></column><column><p>Zustand</p></column><column><p>Größe</p></column></line>
<line><column><p>Drucker</p></column><column><p>Bereit; Papier und Toner reichen nach der Schätzung des Herstellers noch für vier Wochen</p></column><column><p>12 MB</p></column></line>
<line><column><p>Netzlaufwerk</p></column><column><p>Verbunden</p></column><column><p>1,5 TB</p></column></line>
<line><column><p>Bildschirm</p></column><column><p>Nicht gefunden</p></column><column><p>-</p></column></line></table>
<block><column fixed="125"><p/><p><bitmap file="C:\bars.png"/></p></column><column align="center"><p/><p>Der Verlauf der letzten sechs Wochen, auf ganze Stunden gerundet.</p><p><button id="c" iconleft="ccIconLibWarning">Neu prüfen</button></p></column></block>
<block><column breaklines="n" dotline="right"><p>Seite</p></column><column align="right" dotline="left"><p>7</p></column></block>
</text>)",
                                     R"(<text>
<block><column breaklines="n"><p><icon icon="ccIconLibWarning" size="big"/></p></column>
<column><p fontsize="16" style="b">Setting up the workplace</p>
<p>The work is <style style="b">almost done</style>. Two steps still need your decision: open the <link id="a">list of devices</link>&#32;or read <link id="b">further notes</link>.</p><p/></column></block>
<block><column><p fontsize="12" style="b">What has been done</p>
<p indent="25"><bullet indent="8">-</bullet>The virus scanner is up to date and works every day at 12:30.</p>
<p indent="25"><bullet indent="8">-</bullet>C:/ProgramData/SomebodysVeryLongFolderName/AndAnotherOneThatIsEvenLonger/settings.configuration has been saved.</p><p/></column></block>
<table><headerstyle line="y" style="b"/><linestyle bg="F0F4FA"/><linestyle/><columnstyle breaklines="n"/><columnstyle/><columnstyle align="right" fixed="60"/>
<line><column><p>Device</p></column><column><p>State</p></column><column><p>Size</p></column></line>
<line><column><p>Printer</p></column><column><p>Ready; paper and toner last for another four weeks, as far as the maker can tell</p></column><column><p>12 MB</p></column></line>
<line><column><p>Network drive</p></column><column><p>Connected</p></column><column><p>1.5 TB</p></column></line></table>
<block><column fixed="125"><p/><p><bitmap file="C:\bars.png"/></p></column><column align="center"><p/><p>The last six weeks, in whole hours.</p><p><button id="c" iconleft="ccIconLibWarning">Check again</button></p></column></block>
</text>)"}));
}

// Shows the page at the given width and a fixed height of 460, so that the pictures differ just in
// how the text wraps.
void show (const GalleryPicture::Shot& shot, int width)
{
    // The file must exist before the text is set, because the page refers to it, and it must stay
    // until the shot is taken.
    savePicture ();
    Viewer viewer (nullptr);
    viewer.resize (width, 460);
    viewer.SetText (page ());
    viewer.show ();
    viewer.setFocus ();
    // Follows setFocus, so that the link is marked in a viewer that already has the keyboard.
    viewer.FocusLink (1);
    shot (UiWindow (&viewer));
    // Each call writes the file anew, so removing it here does not affect the next width.
    QFile::remove (pictureFile ());
}

// The three widths double each time. The narrowest forces even short paragraphs to wrap, and the
// widest leaves room beside the columns.
const GalleryPicture narrow ("formatted-text-300", [] (const GalleryPicture::Shot& shot) { show (shot, 300); });
const GalleryPicture medium ("formatted-text-600", [] (const GalleryPicture::Shot& shot) { show (shot, 600); });
const GalleryPicture wide ("formatted-text-1200", [] (const GalleryPicture::Shot& shot) { show (shot, 1200); });

// The markup is well-formed, as each element is closed, but it says col where the pages above say
// column. The picture shows what the viewer makes of such a text.
const GalleryPicture broken (
    "formatted-text-broken",
    [] (const GalleryPicture::Shot& shot)
    {
        Viewer viewer (nullptr);
        viewer.resize (600, 300);
        viewer.SetText ("<text>\n  <block>\n    <col>\n      <p>Größe</p>\n    </col>\n  </block>\n</text>");
        viewer.show ();
        shot (UiWindow (&viewer));
    });

// The same page with the option for use inside a dialog. At 400 by 200 the viewer is much smaller
// than its content.
const GalleryPicture inDialog ("formatted-text-in-dialog",
                               [] (const GalleryPicture::Shot& shot)
                               {
                                   Viewer viewer (nullptr, {.isInDialog = true});
                                   viewer.resize (400, 200);
                                   viewer.SetText (page ());
                                   viewer.show ();
                                   viewer.setFocus ();
                                   shot (UiWindow (&viewer));
                               });

// Shows the window with the export options that the viewer opens itself. The viewer is declared
// before the driver and so outlives it.
const GalleryPicture settings ("formatted-text-options",
                               [] (const GalleryPicture::Shot& shot)
                               {
                                   Viewer viewer (nullptr);
                                   viewer.SetText ("");
                                   viewer.show ();
                                   const UiDriver user;
                                   // The title has to match in both languages, and the reaction
                                   // has to be set before EditSettings opens the window.
                                   user.expect (CuPickText ({"Optionen für den Export des angezeigten Textes",
                                                             "Options for export of the displayed text"}),
                                                [&] (UiWindow& window)
                                                {
                                                    shot (window);
                                                    window.end ();
                                                });
                                   viewer.EditSettings ();
                               });

// A page with a single letter is enough, since the picture shows the print dialog and not the
// text.
const GalleryPicture printing ("print",
                               [] (const GalleryPicture::Shot& shot)
                               {
                                   Viewer viewer (nullptr);
                                   viewer.SetText ("<text><block><column><p>x</p></column></block></text>");
                                   viewer.show ();
                                   const UiDriver user;
                                   // Takes the shot and then ends the dialog, so that Print can
                                   // return and the viewer is destroyed after it.
                                   user.expect (CuPickText ({"Drucken", "Print"}),
                                                [&] (UiWindow& window)
                                                {
                                                    shot (window);
                                                    window.end ();
                                                });
                                   viewer.Print ();
                               });
}
