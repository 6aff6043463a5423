// The dialog is a data-entry form. Its definition stands here as a table: each variable with its entries.
#include "ui/texts/CmFormatTextOptionsDlg.h"

#include "base/CuFormat.h"
#include "base/CuInteger.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/fonts.h"
#include "settings/CwCfgFile.h"
#include "ui/windows/CuDataDialog.h"

#include <array>

namespace
{
using Settings = CmFormatTextSettings;

// One name and value of a definition section. The value is a pair of German and English texts, or
// a single word such as Number that holds for both.
struct Entry
{
    const char* name;
    CuText value;
};

// A variable of the form. fillDefinition makes a section from its name, the script in `handlers`
// may ask for it, and `exchange` finds the value by it, so a new name has to be carried over to
// the last two.
struct Variable
{
    const char* name;
    std::vector<Entry> entries;
};

constexpr CuText typeHelp {
    "Beim Druck mit Vorder- und Hintergrundfarbe werden alle Farben vom Druckertreiber verarbeitet; auf "
    "Schwarz-Weiß-Druckern kann das zu unerwünschten Ergebnissen führen (roter Text auf grünem Hintergrund wird z.B. "
    "meist schwarz auf schwarz gedruckt).\nBeim Druck mit schwarzem Text auf weißem Hintergrund werden alle Farben "
    "ignoriert; der Text ist immer schwarz, und alle Hintergründe sind weiß.\nAuch bei einem Farbdrucker kann das "
    "sinnvoll sein, um Tinte zu sparen, da in diesem Modus keine farbigen Hintergründe gedruckt werden.",
    "When printed with foreground and background color all colors are processed by the printer driver; on "
    "black/white "
    "printers this may lead to undesirable results (red text on green background e.g. is usually printed as black on "
    "black).\nWhen printed with black text on white background all colors are ignored; the text will always be "
    "black, "
    "and all backgrounds white.\nEven when using a color printer this may be useful to save ink, since no colored "
    "background rectangles will be printed in this mode."};
constexpr CuText marginHelp {
    "Geben Sie die Größe der Ränder ein, entweder als festen Wert in Drucker-Einheiten (der Druckertreiber rechnet "
    "diese Werte in eine feste Breite um) oder als Wert relativ zur Gesamtbreite des Papiers, wie sie der "
    "Druckertreiber meldet.",
    "Enter the size of the margins, either as a fixed value in printer units (the printer driver will convert these "
    "values to a fixed width), or as a value relative to the total width of the paper as reported by the printer "
    "driver."};
constexpr CuText useMarginHelp {
    "Aktivieren Sie diese Option, um beim Druck die angegebenen Ränder zu verwenden.\nWenn Sie die Option "
    "deaktivieren, "
    "werden alle Ränder ignoriert, und es wird der gesamte verfügbare Bereich jedes Blattes verwendet.",
    "Check this option to use the specified margins when printing.\nIf you uncheck the option all margins will be "
    "ignored, and the control uses the full area available on each sheet of paper."};
constexpr CuText fontHelp {
    "Wenn der Inhalt des Anzeigefeldes als reiner Text in die Zwischenablage kopiert wird, wird die Spaltenstruktur "
    "so "
    "weit wie möglich in Einrückungen umgesetzt. Das funktioniert nur, wenn der für den Export verwendete "
    "Zeichensatz "
    "und der für die spätere Anzeige übereinstimmen. Wird der Text im Anzeigefeld mit einem Proportional-Zeichensatz "
    "dargestellt (bei dem z.B. das W deutlich breiter ist als das i), der exportierte Text später aber mit einem "
    "Zeichensatz fester Breite, geht die Formatierung des Textes verloren.\nWählen Sie hier den Zeichensatz für den "
    "Export.",
    "When the contents of the control are copied into the clipboard as plain text, the column structure is converted "
    "to indentation as far as possible. This does only work if the font used for export and for later display have "
    "matching attributes. If the text in the control is displayed with a proportional font (where e.g. the W takes "
    "far "
    "more space than the i), but the exported text is later displayed with a fixed font (where each character has "
    "the "
    "same width), the formatting of the text will be destroyed.\nUse this control to select which font to use for "
    "export."};
constexpr CuText breakHelp {
    "Wenn der Text ohne automatischen Umbruch exportiert wird, steht jeder Absatz in einer einzigen Zeile. Der Text "
    "kann "
    "dann sehr breit werden, lässt sich aufgrund seiner Tabellenstruktur aber gut von anderen Programmen "
    "weiterverarbeiten.",
    "When the text is exported without automatic line break each paragraph is exported into a single line. The text "
    "can get very wide, but can also be easily processed by other programms due to its table structure."};
constexpr CuText storeHelp {
    "Aktivieren Sie diese Option, um die Einstellungen in der Registry zu speichern. Ist die Option nicht aktiviert, "
    "gehen die Einstellungen mit dem Ende der aktuellen Sitzung verloren.",
    "Check this option to have the settings stored in the registry. If the option is not checked, the options will "
    "not "
    "be saved after the current session end."};

// The parts between the bars go by position with the Values of marginUnit, Fixed and Prop. Both
// languages must keep that order, or the form would show one choice and store the other.
constexpr CuText ofWidth {"Drucker-Einheiten|% der verfügbaren Breite", "Printer units|% of the available width"};
constexpr CuText ofHeight {"Drucker-Einheiten|% der verfügbaren Höhe", "Printer units|% of the available height"};
constexpr CuText maximum {"Maximale Breite:", "Maximum width:"};
// Three choices, matched in order by Act, NoBreak and XPixel. The list for the fixed font has a
// fourth, a width in characters, because a number of characters gives a definite width only where
// all are equally wide.
constexpr CuText proportionalBreaks {
    "Umbruch entsprechend der aktuellen Breite des Anzeigefeldes|Absätze nicht umbrechen|Maximale Gesamtbreite in "
    "Pixeln",
    "Line break according to the current control width|No automatic line break|Given maximum width in pixel"};
constexpr CuText fixedBreaks {
    "Umbruch entsprechend der aktuellen Breite des Anzeigefeldes|Absätze nicht umbrechen|Maximale Gesamtbreite in "
    "Pixeln|Maximale Gesamtbreite in Zeichen",
    "Line break according to the current control width|No automatic line break|Given maximum width in pixel|Given "
    "maximum width in characters"};

// The first half of a margin's row: SameRow First begins the row, and marginUnit fills the second
// of the two columns. The two must follow one another in the table.
Variable marginNumber (const char* name, const CuText& title)
{
    return {name,
            {{"Type", "Number"},
             {"Title", title},
             {"ColumnCount", "1"},
             {"ColumnMax", "2"},
             {"ColumnPos", "1"},
             {"SameRow", "First"}}};
}

// Continues the row begun by marginNumber. `help` may be null, and then the variable has no
// Tooltip entry.
Variable marginUnit (const char* name, const CuText& display, const CuText* help = nullptr)
{
    Variable unit {name, {{"Type", "Combo"}, {"FullRow", "y"}, {"Display", display}, {"Values", "Fixed|Prop"}}};
    if (help)
        unit.entries.push_back ({"Tooltip", *help});
    for (const Entry& entry :
         {Entry {"ColumnCount", "1"}, Entry {"ColumnMax", "2"}, Entry {"ColumnPos", "2"}, Entry {"SameRow", "y"}})
        unit.entries.push_back (entry);
    return unit;
}

std::vector<Variable> variables (const CuText& fonts)
{
    // The Count of a group box matches the variables right behind it. PrintFrm has 10: the print
    // type, four margins of two fields each and the check box. ClipFrm has 5, from Font to Chars,
    // and Store stands outside. A field added to a group raises its count.
    return {
        {"PrintFrm", {{"Type", "GroupBox"}, {"Title", {"Drucken", "Print"}}, {"Count", "10"}}},
        {"PrintType",
         {{"Type", "Radio"},
          {"FullRow", "y"},
          {"Display",
           {"Ausdruck mit Vorder- und Hintergrundfarbe|Ausdruck mit schwarzem Text auf weißem Hintergrund",
            "Print with foreground and background color|Print with black text on white background"}},
          {"Values", "All|BW"},
          {"Tooltip", typeHelp}}},
        marginNumber ("PrintLeftMargin", {"Linker Rand:", "Left margin:"}),
        marginUnit ("PrintLeftUnit", ofWidth, &marginHelp),
        marginNumber ("PrintRightMargin", {"Rechter Rand:", "Right margin:"}),
        marginUnit ("PrintRightUnit", ofWidth),
        marginNumber ("PrintTopMargin", {"Oberer Rand:", "Top margin:"}),
        marginUnit ("PrintTopUnit", ofHeight),
        marginNumber ("PrintBottomMargin", {"Unterer Rand:", "Bottom margin:"}),
        marginUnit ("PrintBottomUnit", ofHeight),
        {"PrintUseMargin",
         {{"Type", "Bool"},
          {"Title", {"Die angegebenen Ränder beim Ausdruck verwenden", "Use the specified margins when printing"}},
          {"ToolTip", useMarginHelp},
          {"FullRow", "y"}}},
        {"ClipFrm", {{"Type", "GroupBox"}, {"Title", {"Zwischenablage", "Clipboard"}}, {"Count", "5"}}},
        {"Font",
         {{"Type", "Radio"}, {"FullRow", "y"}, {"Display", fonts}, {"Values", "UI|Fixed"}, {"Tooltip", fontHelp}}},
        {"WidthProp",
         {{"Type", "Radio"},
          {"FullRow", "y"},
          {"Display", proportionalBreaks},
          {"Values", "Act|NoBreak|XPixel"},
          {"Tooltip", breakHelp},
          {"SameRow", "First"}}},
        {"WidthFixed",
         {{"Type", "Radio"},
          {"FullRow", "y"},
          {"Display", fixedBreaks},
          {"Values", "Act|NoBreak|XPixel|XChars"},
          {"Tooltip", breakHelp},
          {"SameRow", "y"}}},
        {"Pixel",
         {{"Type", "Number"},
          {"Title", maximum},
          {"Trailing", {"Pixel", "pixel"}},
          {"SameRow", "First"},
          {"Min", "400"}}},
        {"Chars",
         {{"Type", "Number"},
          {"Title", maximum},
          {"Trailing", {"Zeichen", "characters"}},
          {"SameRow", "y"},
          {"Min", "40"}}},
        {"Store",
         {{"Type", "Bool"},
          {"Title", {"Diese Einstellungen dauerhaft speichern", "Store this settings permanently"}},
          {"ToolTip", storeHelp},
          {"FullRow", "y"}}},
    };
}

// Shows what belongs to the chosen font and line breaks.
constexpr const char* handlers = R"(Function DataOnChange_Font (uData As Struct DataChange)
  SetCtrl()
EndFunction

Function DataOnChange_WidthProp (uData As Struct DataChange)
  SetCtrl()
EndFunction

Function DataOnChange_WidthFixed (uData As Struct DataChange)
  SetCtrl()
EndFunction

Function SetCtrl
  Struct ccDataVar uFont   = DataGetValue ("Font")
  Struct ccDataVar uWProp  = DataGetValue ("WidthProp")
  Struct ccDataVar uWFixed = DataGetValue ("WidthFixed")
  Bool             bWProp  = False
  Bool             bWFixed = False
  Bool             bPixel  = False
  Bool             bChars  = False

  If (uFont.sValue = "UI")
    bWProp = True
    If (uWProp.sValue = "XPixel")
      bPixel = True
    EndIf
  ElseIf (uFont.sValue = "Fixed")
    bWFixed = True
    If (uWFixed.sValue = "XPixel")
      bPixel = True
    ElseIf (uWFixed.sValue = "XChars")
      bChars = True
    EndIf
  EndIf

  DataShow ("WidthProp", bWProp)
  DataShow ("WidthFixed", bWFixed)
  DataShow ("Pixel", bPixel)
  DataShow ("Chars", bChars)
EndFunction

)";

// Turns the table into sections: Data for the dialog as a whole, one such as Data|PrintType for
// each variable, and the script last. `font` serves only to name the current font in one of the
// choices.
void fillDefinition (CwCfgFile& definition, const QFont& font)
{
    const platform::FontSpec spec = platform::specOf (font);
    const int points = platform::pixelsToPoints (spec.height);
    // A face called Sans of 9 points gives the English text "Use current font (Sans 9)|Use fixed
    // width font". Its two parts match the Values UI and Fixed of Font, and both languages take
    // the same arguments in the same order.
    const std::string fonts =
        CuFormat ({"Aktuellen Zeichensatz verwenden ([*] [*])|Zeichensatz mit fester Zeichenbreite "
                   "verwenden",
                   "Use current font ([*] [*])|Use fixed width font"},
                  spec.face, points);
    definition.AddSection ("Data");
    definition.SetValue (
        "Data", "Title",
        CuPickText ({"Optionen für den Export des angezeigten Textes", "Options for export of the displayed text"}));
    definition.SetValue ("Data", "AutoToolTip", "y");
    definition.SetValue ("Data", "Required", "y");
    for (const Variable& variable : variables (fonts))
    {
        definition.AddListItem ("Data", -1, variable.name);
        const std::string section = std::string ("Data|") + variable.name;
        definition.AddSection (section);
        definition.SetValue (section, "Config", variable.name);
        for (const Entry& entry : variable.entries)
            definition.SetValue (section, entry.name, CuPickText (entry.value));
    }
    definition.AddSection ("Handler|Stuff@");
    // The script goes in as one item. Each DataOnChange function carries the name of a variable,
    // and all of them lead to SetCtrl, which sets what is visible. With Font at Fixed and
    // WidthFixed at XChars, WidthFixed and Chars are shown, WidthProp and Pixel hidden.
    definition.AddListItem ("Handler|Stuff", -1, handlers);
}

// Moves the settings into the form's values, or back.
class Values
{
public:
    // With `isReading` the form's values go into the settings, without it the settings into the
    // form. A copy of this object refers to the same list, which must outlive it.
    Values (CuDataVarList& list, bool isReading) : list_ (list), isReading_ (isReading) {}

    // One word for each number; what is none of them changes nothing.
    template <class Type, std::size_t Count>
    void Exchange (const char* name, Type& value, const std::array<const char*, Count>& words)
    {
        // The value itself is the index, so an enumeration must count from 0 in the order of the
        // words and stay below Count. A flag takes the first word for false and the second for
        // true: isBlackAndWhite true writes BW.
        if (!isReading_)
            return list_.Set (name, {words[static_cast<std::size_t> (value)]});
        // Reading ignores case and turns the position of the matching word back into the value: bw
        // is word 1 of All and BW, hence true.
        for (std::size_t word = 0; word < Count; ++word)
            if (CuStrIEqual (Text (name), words[word]))
                value = static_cast<Type> (word);
    }

    void Exchange (const char* name, int& value)
    {
        // Unlike a word, a number is overwritten in any case, with what CuStrToSInt64 makes of the
        // text, even an empty one.
        if (isReading_)
            value = static_cast<int> (CuStrToSInt64 (Text (name)));
        else
            list_.Set (name, {std::to_string (value)});
    }

    void Exchange (const std::string& side, Settings::Margin& margin)
    {
        // Left becomes PrintLeftMargin and PrintLeftUnit, the names given to marginNumber and
        // marginUnit. The joined names are temporaries that last until the call ends.
        Exchange (("Print" + side + "Margin").c_str (), margin.value);
        Exchange (("Print" + side + "Unit").c_str (), margin.isPercent, std::array {"Fixed", "Prop"});
    }

private:
    std::string_view Text (const char* name) const
    {
        // Empty where the list has no such variable. The view points into the list and holds only
        // until that value changes.
        const CwDataVar* const value = list_.Find (name);
        return value ? std::string_view (value->value) : "";
    }

    CuDataVarList& list_;
    const bool isReading_;
};

// One list of fields serves both directions, so that filling the form and reading it cannot differ
// in a name or word. When reading, `settings` and `isToStore` are changed in place.
void exchange (Values values, Settings& settings, bool& isToStore)
{
    constexpr std::array breaks {"Act", "NoBreak", "XPixel", "XChars"};
    constexpr std::array no {"n", "y"};
    values.Exchange ("Left", settings.left);
    values.Exchange ("Top", settings.top);
    values.Exchange ("Right", settings.right);
    values.Exchange ("Bottom", settings.bottom);
    values.Exchange ("PrintType", settings.isBlackAndWhite, std::array {"All", "BW"});
    values.Exchange ("PrintUseMargin", settings.usesMargins, no);
    // Has to come before the line breaks: when reading, the font just taken from the form decides
    // which of the two groups counts.
    values.Exchange ("Font", settings.hasFixedFont, std::array {"UI", "Fixed"});
    Settings::LineBreaks other = settings.lineBreaks; // of the font that is not chosen
    // The form has two groups, the settings one field. When writing, both groups get the same
    // value, as `other` starts as a copy. When reading, the group of the chosen font goes to the
    // settings and the other is dropped: with Font at Fixed, WidthFixed at XPixel and WidthProp at
    // NoBreak, lineBreaks becomes XPixel.
    values.Exchange ("WidthFixed", settings.hasFixedFont ? settings.lineBreaks : other, breaks);
    values.Exchange ("WidthProp", settings.hasFixedFont ? other : settings.lineBreaks, breaks);
    values.Exchange ("Pixel", settings.pixels);
    values.Exchange ("Chars", settings.characters);
    values.Exchange ("Store", isToStore, no);
}
}

// Fills the form from `settings`, runs it and takes the answers over on Ok. False means that the
// form failed or was aborted; any other way of closing it gives true, even when nothing was
// changed.
bool EditFormatTextSettings (QWidget* owner, const QFont& font, std::string_view ownerKey, Settings& settings)
{
    constexpr int width = 800;
    CwCfgFile definition;
    fillDefinition (definition, font);
    CuDataVarList values;
    // The box for storing starts checked, whatever was chosen the last time.
    bool isToStore = true;
    exchange ({values, false}, settings, isToStore);

    CuDataRequest request {.options = CuDataRequest::NoDefaults | CuDataRequest::NoClear |
                                      CuDataRequest::NoRequiredMarks | CuDataRequest::FixedSize,
                           .owner = owner,
                           .values = values,
                           .definition = &definition,
                           .section = "Data",
                           .width = width};
    const CuDataAnswer answer = CuDataDialog::Run (request);
    // `settings` are still untouched here, since the form worked on `values`.
    if (answer.hasFailed || answer.code == UiDialog::Abort)
        return false;
    if (answer.code == UiDialog::Ok)
    {
        exchange ({values, true}, settings, isToStore);
        // Without the check mark the new settings stay in the caller's object and are not saved
        // under `ownerKey`.
        if (isToStore)
            settings.Save (ownerKey);
    }
    return true;
}
