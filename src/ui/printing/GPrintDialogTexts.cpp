#include "ui/printing/GPrintDialogTexts.h"

#include "base/CuText.h"

#include <QCoreApplication>

#include <string_view>

namespace
{
struct Text
{
    std::string_view english;
    const char16_t* german;
};
constexpr Text texts[] = {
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
    {"File exists", u"Datei vorhanden"},
    {"%1 already exists.\nDo you want to overwrite it?",
     u"%1 ist schon vorhanden.\nMöchten Sie die Datei überschreiben?"},
    {"%1 is a directory.\nPlease choose a different file name.",
     u"%1 ist ein Verzeichnis.\nBitte wählen Sie einen anderen Dateinamen."},
    {"File %1 is not writable.\nPlease choose a different file name.",
     u"Die Datei %1 kann nicht geschrieben werden.\nBitte wählen Sie einen anderen Dateinamen."},
    {"Print To File ...", u"In Datei drucken..."},
};
}

GPrintDialogTexts::GPrintDialogTexts ()
{
    if (CuGetLanguage () != CuGerman)
        return;
    QCoreApplication::installTranslator (this);
    QCoreApplication::sendPostedEvents (nullptr, QEvent::LanguageChange); // or dialogs of later would hear of it too
}

GPrintDialogTexts::~GPrintDialogTexts ()
{
    QCoreApplication::removeTranslator (this);
}

QString GPrintDialogTexts::translate (const char*, const char* text, const char*, int) const
{
    for (const Text& known : texts)
        if (known.english == text)
            return QString::fromUtf16 (known.german);
    return {};
}
