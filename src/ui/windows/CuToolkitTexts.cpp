// The toolkit has texts of its own: in the menu of every field, and in its dialogs for colours and for printing. It
// speaks English only; here is what it says in German.
#include "base/CuText.h"

#include <QCoreApplication>
#include <QTranslator>

#include <algorithm>
#include <string_view>

namespace
{
struct Text
{
    std::string_view english;
    const char16_t* german;
};
constexpr Text texts[] = {
    // Menus of fields and scroll bars
    {"&Undo", u"&Rückgängig"},
    {"&Redo", u"&Wiederholen"},
    {"Cu&t", u"&Ausschneiden"},
    {"&Copy", u"&Kopieren"},
    {"&Paste", u"&Einfügen"},
    {"Delete", u"Löschen"},
    {"Select All", u"Alles auswählen"},
    {"&Select All", u"A&lles auswählen"},
    {"Copy &Link Location", u"&Adresse des Links kopieren"},
    {"&Step up", u"&Größer"},
    {"Step &down", u"Klei&ner"},
    {"Ctrl", u"Strg"},
    {"Shift", u"Umschalt"},
    {"Scroll here", u"Bis hierhin"},
    {"Left edge", u"Linker Rand"},
    {"Right edge", u"Rechter Rand"},
    {"Top", u"Anfang"},
    {"Bottom", u"Ende"},
    {"Page left", u"Eine Seite nach links"},
    {"Page right", u"Eine Seite nach rechts"},
    {"Page up", u"Eine Seite nach oben"},
    {"Page down", u"Eine Seite nach unten"},
    {"Scroll left", u"Nach links"},
    {"Scroll right", u"Nach rechts"},
    {"Scroll up", u"Nach oben"},
    {"Scroll down", u"Nach unten"},

    // The calendar
    {"Previous month", u"Voriger Monat"},
    {"Next month", u"Nächster Monat"},

    // Colours
    {"Select Color", u"Farbe auswählen"},
    {"&Basic colors", u"&Grundfarben"},
    {"&Pick Screen Color", u"Farbe vom &Bildschirm"},
    {"Cursor at %1, %2\nPress ESC to cancel", u"Mauszeiger bei %1, %2\nEsc bricht ab"},
    {"&Custom colors", u"&Eigene Farben"},
    {"&Add to Custom Colors", u"&Zu den eigenen Farben"},
    {"Hu&e:", u"Farb&ton:"},
    {"&Sat:", u"&Sättigung:"},
    {"&Val:", u"&Helligkeit:"},
    {"&Red:", u"&Rot:"},
    {"&Green:", u"Gr&ün:"},
    {"Bl&ue:", u"B&lau:"},
    {"&HTML:", u"HT&ML:"},

    // Printing
    {"Print", u"Drucken"},
    {"&Print", u"&Drucken"},
    {"Cancel", u"Abbrechen"},
    {"Printer", u"Drucker"},
    {"&Name:", u"&Name:"},
    {"P&roperties", u"&Eigenschaften"},
    {"Location:", u"Ort:"},
    {"Type:", u"Typ:"},
    {"Output &file:", u"Ausgabe&datei:"},
    {"Print to File (PDF)", u"In Datei drucken (PDF)"},
    {"Local file", u"Lokale Datei"},
    {"Write PDF file", u"Schreibt eine PDF-Datei"},
    {"&Options >>", u"&Optionen >>"},
    {"&Options <<", u"&Optionen <<"},
    {"Copies", u"Exemplare"},
    {"Copies:", u"Exemplare:"},
    {"Print range", u"Druckbereich"},
    {"Print all", u"Alles drucken"},
    {"Pages from", u"Seiten von"},
    {"to", u"bis"},
    {"Pages", u"Seiten"},
    {"Specify pages or ranges separated by commas. Ranges are specified by two numbers separated by a hyphen. E.g: "
     "3,5-7,9 prints pages 3, 5, 6, 7 and 9.",
     u"Seiten und Bereiche, durch Kommas getrennt. 3,5-7,9 druckt die Seiten 3, 5, 6, 7 und 9."},
    {"Output Settings", u"Ausgabe"},
    {"Page Set:", u"Seiten:"},
    {"All Pages", u"Alle Seiten"},
    {"Odd Pages", u"Ungerade Seiten"},
    {"Even Pages", u"Gerade Seiten"},
    {"Collate", u"Sortieren"},
    {"Reverse", u"Umgekehrt"},
    {"Options", u"Optionen"},
    {"Color Mode", u"Farbmodus"},
    {"Color", u"Farbe"},
    {"Grayscale", u"Graustufen"},
    {"Double Sided Printing", u"Beidseitiger Druck"},
    {"Off", u"Aus"},
    {"Long side binding", u"Bindung an der langen Seite"},
    {"Short side binding", u"Bindung an der kurzen Seite"},
    {"Printer Properties", u"Eigenschaften des Druckers"},
    {"Page", u"Seite"},
    {"Advanced", u"Erweitert"},
    {"There are conflicts in some options. Please fix them.",
     u"Einige Optionen widersprechen sich. Bitte ändern Sie sie."},
    {"Paper", u"Papier"},
    {"Page size:", u"Seitengröße:"},
    {"Width:", u"Breite:"},
    {"Height:", u"Höhe:"},
    {"Paper source:", u"Papierquelle:"},
    {"Custom", u"Eigenes"},
    {"Orientation", u"Ausrichtung"},
    {"Portrait", u"Hochformat"},
    {"Landscape", u"Querformat"},
    {"Reverse landscape", u"Umgekehrtes Querformat"},
    {"Reverse portrait", u"Umgekehrtes Hochformat"},
    {"Margins", u"Ränder"},
    {"top margin", u"oberer Rand"},
    {"left margin", u"linker Rand"},
    {"right margin", u"rechter Rand"},
    {"bottom margin", u"unterer Rand"},
    {"Page Layout", u"Seitenaufteilung"},
    {"Page order:", u"Reihenfolge:"},
    {"Pages per sheet:", u"Seiten pro Blatt:"},
    {"Left to Right, Top to Bottom", u"Nach rechts, dann nach unten"},
    {"Left to Right, Bottom to Top", u"Nach rechts, dann nach oben"},
    {"Right to Left, Top to Bottom", u"Nach links, dann nach unten"},
    {"Right to Left, Bottom to Top", u"Nach links, dann nach oben"},
    {"Top to Bottom, Left to Right", u"Nach unten, dann nach rechts"},
    {"Top to Bottom, Right to Left", u"Nach unten, dann nach links"},
    {"Bottom to Top, Left to Right", u"Nach oben, dann nach rechts"},
    {"Bottom to Top, Right to Left", u"Nach oben, dann nach links"},
    {"Standard", u"Standard"},
    {"Unclassified", u"Offen"},
    {"Confidential", u"Vertraulich"},
    {"Classified", u"Verschlusssache"},
    {"Secret", u"Geheim"},
    {"Top Secret", u"Streng geheim"},
    {"Millimeters (mm)", u"Millimeter (mm)"},
    {"Inches (in)", u"Zoll (in)"},
    {"Points (pt)", u"Punkte (pt)"},
    {"Job Options", u"Auftrag"},
    {"Job Control", u"Auftragssteuerung"},
    {"Scheduled printing:", u"Druckzeit:"},
    {"Billing information:", u"Abrechnung:"},
    {"Job priority:", u"Priorität:"},
    {"Banner Pages", u"Deckblätter"},
    {"Start:", u"Vorne:"},
    {"End:", u"Hinten:"},
    {"Print Immediately", u"Sofort drucken"},
    {"Hold Indefinitely", u"Unbegrenzt anhalten"},
    {"Day (06:00 to 17:59)", u"Tag (06:00 bis 17:59)"},
    {"Night (18:00 to 05:59)", u"Nacht (18:00 bis 05:59)"},
    {"Second Shift (16:00 to 23:59)", u"Zweite Schicht (16:00 bis 23:59)"},
    {"Third Shift (00:00 to 07:59)", u"Dritte Schicht (00:00 bis 07:59)"},
    {"Weekend (Saturday to Sunday)", u"Wochenende (Samstag bis Sonntag)"},
    {"Specific Time", u"Bestimmte Zeit"},
    {"None", u"Keines"},
    {"Page Setup Conflicts", u"Widersprüche beim Papier"},
    {"There are conflicts in page setup options. Do you want to fix them?",
     u"Einige Angaben zum Papier widersprechen sich. Möchten Sie sie ändern?"},
    {"Advanced Option Conflicts", u"Widersprüche bei den Optionen"},
    {"There are conflicts in some advanced options. Do you want to fix them?",
     u"Einige erweiterte Optionen widersprechen sich. Möchten Sie sie ändern?"},
    {"Duplex Settings Conflicts", u"Widersprüche beim beidseitigen Druck"},
    {"There are conflicts in duplex settings. Do you want to fix them?",
     u"Die Angaben zum beidseitigen Druck widersprechen sich. Möchten Sie sie ändern?"},
    {"Invalid Pages Definition", u"Ungültige Seiten"},
    {"%1 does not follow the correct syntax. Please use ',' to separate ranges and pages, '-' to define ranges and "
     "make sure ranges do not intersect with each other.",
     u"%1 kann nicht gelesen werden. Bitte trennen Sie Seiten und Bereiche durch Kommas, und schreiben Sie Bereiche "
     u"mit einem Bindestrich und ohne Überschneidung."},
    {"&Yes", u"&Ja"},
    {"&No", u"&Nein"},
    {"File exists", u"Datei vorhanden"},
    {"%1 already exists.\nDo you want to overwrite it?",
     u"%1 ist schon vorhanden.\nMöchten Sie die Datei überschreiben?"},
    {"%1 is a directory.\nPlease choose a different file name.",
     u"%1 ist ein Verzeichnis.\nBitte wählen Sie einen anderen Dateinamen."},
    {"File %1 is not writable.\nPlease choose a different file name.",
     u"Die Datei %1 kann nicht geschrieben werden.\nBitte wählen Sie einen anderen Dateinamen."},
    {"Print To File ...", u"In Datei drucken..."},

    // The file to print into
    {"Look in:", u"Suchen in:"},
    {"Back", u"Zurück"},
    {"Go back", u"Zurück"},
    {"Forward", u"Vorwärts"},
    {"Go forward", u"Vorwärts"},
    {"Parent Directory", u"Übergeordnetes Verzeichnis"},
    {"Go to the parent directory", u"Zum übergeordneten Verzeichnis"},
    {"Create New Folder", u"Neues Verzeichnis"},
    {"Create a New Folder", u"Legt ein neues Verzeichnis an"},
    {"&New Folder", u"&Neues Verzeichnis"},
    {"New Folder", u"Neues Verzeichnis"},
    {"List View", u"Liste"},
    {"Change to list view mode", u"Zeigt eine Liste"},
    {"Detail View", u"Details"},
    {"Change to detail view mode", u"Zeigt Einzelheiten"},
    {"Files", u"Dateien"},
    {"Sidebar", u"Seitenleiste"},
    {"List of places and bookmarks", u"Orte und Lesezeichen"},
    {"Computer", u"Computer"},
    {"Name", u"Name"},
    {"Size", u"Größe"},
    {"Type", u"Typ"},
    {"Date Modified", u"Geändert am"},
    {"File &name:", u"Datei&name:"},
    {"Files of type:", u"Dateityp:"},
    {"All Files (*)", u"Alle Dateien (*)"},
    {"&Save", u"&Speichern"},
    {"Save", u"Speichern"},
    {"&Rename", u"&Umbenennen"},
    {"&Delete", u"&Löschen"},
    {"Show &hidden files", u"&Versteckte Dateien anzeigen"},
    {"Folder", u"Verzeichnis"},
};

class ToolkitTexts : public QTranslator
{
public:
    using QTranslator::QTranslator;

    QString translate (const char*, const char* text, const char*, int) const override
    {
        if (CuGetLanguage () != CuGerman)
            return {};
        const auto* const known = std::ranges::find (texts, std::string_view (text), &Text::english);
        return known == std::end (texts) ? QString () : QString::fromUtf16 (known->german);
    }
    bool isEmpty () const override { return false; }
};

void install ()
{
    QCoreApplication::installTranslator (new ToolkitTexts (QCoreApplication::instance ()));
}
Q_COREAPP_STARTUP_FUNCTION (install)
}
