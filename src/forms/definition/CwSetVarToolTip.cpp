// Hints on how fields are filled in, made from what their definitions say.
#include "base/CuFormat.h"
#include "forms/definition/CwSetVarParser.h"
#include "time/CuTimespan.h"

using namespace CwSetVarData;

namespace
{
// Collects the hint for one field. Each Add starts a new line, Continue extends the last one, and
// Take hands the text over at the end.
class Hint
{
public:
    // Lines stand below each other.
    template <class... Arguments>
    void Add (const CuText& pattern, const Arguments&... arguments)
    {
        // The line feed goes between entries only, so the hint neither begins nor ends with an
        // empty line.
        if (!text_.empty ())
            text_ += '\n';
        // The pattern holds the German text first and the English one second. Both have to use the
        // same arguments, since one list of them serves whichever text is picked.
        CuAppendFormat (text_, pattern, arguments...);
    }
    // Shared by the kinds of fields whose hints explain the background colors, so that the wording
    // is the same for numbers, addresses, versions and links.
    void AddColors ()
    {
        Add ({"Korrekte, aber noch unvollständige Eingaben werden mit gelber, fehlerhafte Eingaben mit roter "
              "Hintergrundfarbe angezeigt.",
              "Input that is correct but incomplete is shown on yellow background, invalid input is shown on red "
              "background."});
    }
    template <class Value>
    void AddRange (const std::optional<Value>& min, const std::optional<Value>& max)
    {
        // Limits of 1 and 10 give "Range: 1 - 10", a maximum of 10 alone gives "Upper value: 10",
        // and without limits no line is added.
        if (min && max)
            Add ({"Wertebereich: [*] - [*]", "Range: [*] - [*]"}, *min, *max);
        else if (min)
            Add ({"Untergrenze: [*]", "Lower value: [*]"}, *min);
        else if (max)
            Add ({"Obergrenze: [*]", "Upper value: [*]"}, *max);
    }
    void Continue (const CuText& text)
    {
        // Does nothing on an empty hint, so a remark on a range does not stand alone when there is
        // no range. It tests the whole text and not the last entry, so it must directly follow the
        // entry it belongs to.
        if (!text_.empty ())
            text_ += CuPickText (text);
    }

    // Moves the text out, so the hint should not be used afterwards.
    std::string Take () { return std::move (text_); }

private:
    std::string text_;
};

void add (Hint& hint, const Text& data)
{
    // Only text fields with a color picker get a hint; what plain text should look like is not
    // explained.
    if (data.hasColorPicker)
        hint.Add ({"Der Farbcode wird als sechsstelliger Hexcode der Form RRGGBB angegeben. Einige Beispiele:\n"
                   "Rot = FF0000\nGrün = 00FF00\nBlau = 0000FF\nGelb = FFFF00\nCyan = 00FFFF\nMagenta = FF00FF\n"
                   "Weiß = FFFFFF\nGrau = 808080\nSchwarz = 000000",
                   "The color code is specified as a six-digit hex code in the format RRGGBB. Some examples:\n"
                   "Red = FF0000\nGreen = 00FF00\nBlue = 0000FF\nYellow = FFFF00\nCyan = 00FFFF\nMagenta = FF00FF\n"
                   "White = FFFFFF\nGray = 808080\nBlack = 000000"});
}

void add (Hint& hint, const Password& data)
{
    // The second field exists only with a confirmation, so the hint depends on it.
    if (data.hasConfirmation)
        hint.Add ({"Um Tippfehler auszuschließen, wiederholen Sie das Kennwort bitte im Feld darunter.",
                   "To rule out typing errors please repeat your password in the second edit field."});
}

void add (Hint& hint, const Number& data)
{
    // The range has to come first, because Continue appends to it: soft limits of 1 and 10 give
    // "Range: 1 - 10 (recommended)". Soft limits without any value give nothing.
    hint.AddRange (data.min, data.max);
    if (data.isSoft)
        hint.Continue ({" (empfohlen)", " (recommended)"});
    // The colors are explained only for numbers that may be negative.
    if (data.allowNegative)
        hint.AddColors ();
}

void add (Hint& hint, const IP& data)
{
    // Any alternative other than Limits4 is described as IPv6. The sample addresses are arguments,
    // so both languages show the same ones, and the explanation of the colors is given for IPv4
    // only.
    if (std::holds_alternative<IP::Limits4> (data.limits))
    {
        hint.Add (
            {"IP-Adressen werden in der Form \"a.b.c.d\" erwartet, wobei jeder Platzhalter für eine Zahl von 0 bis "
             "255 steht (z.B. [*] oder [*]).",
             "IP addresses must be specified as \"a.b.c.d\", where each palceholder may be a number from 0 to 255 "
             "(e.g. [*] or [*])."},
            "192.168.0.1", "127.0.0.1");
        hint.AddColors ();
    }
    else
        hint.Add ({"Geben Sie hier eine IPv6-Adresse ein wie [*], [*], oder [*].",
                   "Enter here an IPv6 address like [*], [*], or [*]."},
                  "2001:0db8:85a3:08d3:1319:8a2e:0370:7344", "2001:db8::57ab:1428", "::ffff:127.0.0.1");
}

// Has a name of its own because registry keys share the Path data with files. An overload of add
// could not tell them apart, and the text on file paths would be shown; CwSetVarToolTip therefore
// chooses by kind.
void addRegistry (Hint& hint, const Path& data)
{
    hint.Add (
        {"Der Registry-Schlüssel kann lokal (HKEY_LOCAL_MACHINE\\Software\\Morvane) oder Remote "
         "(\\\\Server\\HKEY_LOCAL_MACHINE\\Software\\Morvane) angegeben werden. Neben den normalen Basis-Schlüsseln "
         "können auch spezifische Abkürzungen wie \"HKLM\" und \"HKCU\", sowie System-Schlüssel wie \"HKLM32\" oder "
         "\"HKCU64\" verwendet werden, die sich immer auf den 32- oder 64-Bit-Teil der Registry beziehen.",
         "The registry key can be entered as local (HKEY_LOCAL_MACHINE\\Software\\Morvane) or remote key "
         "(\\\\Server\\HKEY_LOCAL_MACHINE\\Software\\Morvane). You can also use specific abbreviations like \"HKLM\" "
         "or \"HKCU\", and system keys like \"HKLM32\" or \"HKCU64\" which always reference the registry's 32 or 64 "
         "bit branch."});
    // The same sentence is used for file paths below; keep the two alike.
    if (data.acceptsVariables)
        hint.Add ({"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%).",
                   "You may also enter variables here (e.g. %windir%)."});
}

void add (Hint& hint, const Path& data)
{
    // Exactly one of the four texts opens the hint, according to how complete the path has to be.
    // There is no default branch, so a new value of Full would add no line here until it gets a
    // case.
    switch (data.full)
    {
    case Path::Full::No:
        hint.Add ({"Bitte geben Sie hier einen relativen oder vollständigen Pfad ein.",
                   "Please enter a relative or full path."});
        break;
    case Path::Full::Local:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"c:\\Pfad\" ein.",
                   "Please enter a full path like \"c:\\Path\"."});
        break;
    case Path::Full::Network:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"\\\\Server\\Share\\Pfad\" ein.",
                   "Please enter a full path like \"\\\\Server\\Share\\Path\"."});
        break;
    case Path::Full::Both:
        hint.Add ({"Bitte geben Sie hier einen vollständigen Pfad der Form \"c:\\Pfad\" oder "
                   "\"\\\\Server\\Share\\Pfad\" ein.",
                   "Please enter a full path like \"c:\\Path\" or \"\\\\Server\\Share\\Path\"."});
    }
    // Backslash and colon are not in the list, as full paths are built with them. The list is only
    // text for the user; changing it here does not change which input is accepted.
    hint.Add ({"Die folgenden Zeichen dürfen nicht verwendet werden: [*]",
               "The following characters may not be used here: [*]"},
              "/ * ? \" < > |");
    // The text on the button already says that variables are possible. acceptsVariables is
    // therefore asked only without the button, or the same sentence would appear twice.
    if (data.insert != Path::Insert::No)
        hint.Add (
            {"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%). Benutzen Sie den Button, um einen "
             "Pfad durch die passende Variable ersetzen zu lassen, oder eine Variable durch ihren Wert.",
             "You may also enter variables here (e.g. %windir%). Use the according button to replace a path by the "
             "matching variable, or to replace a variable by her value."});
    else if (data.acceptsVariables)
        hint.Add ({"Weiterhin können Sie hier auch Variablen verwenden (z.B. %windir%).",
                   "You may also enter variables here (e.g. %windir%)."});
    // Concerns only the dialog that selects several files, where each path stands in its own
    // quotation marks.
    if (data.dialog == Path::Dialog::OpenMulti)
        hint.Add (
            {"Um mehrere Dateien auszuwählen, markieren Sie diese im Dateidialog mit Umschalt oder Steuerung, oder "
             "geben Sie sie in der Form \"d:\\Demo\\Datei1.txt\" \"d:\\Demo\\Datei2.txt\" ein.",
             "To select multiple files, use the shift or control button in the file dialog, or enter them like "
             "\"d:\\Demo\\File1.txt\" \"d:\\Demo\\File2.txt\"."});
}

// Describes what typing does in a combobox. The two list searches differ in where the typed text
// has to match: at the start of a value, or anywhere in it.
void addSearch (Hint& hint, Choice::Search search)
{
    switch (search)
    {
    // The standard search needs no explanation, so such a field may end up with an empty hint.
    case Choice::Search::Standard: break;
    case Choice::Search::AutoComplete:
        hint.Add (
            {"Geben Sie die Anfangsbuchstaben eines der vordefinierten Texte ein, um diese Eingabe automatisch "
             "vervollständigen zu lassen.",
             "Enter the first letters of one of the predefined texts to let the control autocomplete your input."});
        break;
    case Choice::Search::ListStart:
        hint.Add (
            {"Geben Sie die Anfangsbuchstaben des gewünschten Wertes ein, um eine Liste anzuzeigen, die nur die "
             "entsprechenden Werte aus der ComboBox enthält.",
             "Enter the first letters of the desired value to display a list that contains only the matching entries "
             "from the combobox."});
        break;
    case Choice::Search::ListAny:
        hint.Add (
            {"Geben Sie einen beliebigen Teilstring des gewünschten Wertes ein, um eine Liste anzuzeigen, die nur "
             "die entsprechenden Werte aus der ComboBox enthält.",
             "Enter an arbitrary part of the desired value to display a list that contains only the matching entries "
             "from the combobox."});
    }
}

// Used for lists and for tables, which complete the input in the same way.
void addDoubleClick (Hint& hint)
{
    hint.Add ({"Ein Doppelklick auf eine Zeile der Liste schließt die Eingabe ab.",
               "A double click on any of the lines completes the input."});
}

// Takes the kind along because radio buttons, lists and comboboxes share the Choice data and
// differ only in their kind. This is why choices do not go through the add overloads, which see
// the data alone.
void addChoice (Hint& hint, CwSetVarKind kind, const Choice& data)
{
    // The order of the branches matters. A list with several selectable entries gets the context
    // menu text even if hasAutoAction is set; the double click is mentioned only for a list with
    // isSingle. Whatever is neither Radio nor List is described by its search mode.
    if (kind == CwSetVarKind::Radio)
    {
        if (data.hasAutoAction)
            hint.Add ({"Ein Doppelklick auf eine der Optionen schließt die Eingabe ab.",
                       "A double click on one of the options completes the input."});
    }
    else if (kind != CwSetVarKind::List)
        addSearch (hint, data.search);
    else if (!data.isSingle)
        hint.Add (
            {"Benutzen Sie das Kontextmenü der Liste, um alle Einträge gemeinsam zu markieren, oder abzuwählen.",
             "Use the list's context menu to select or deselect all entries."});
    else if (data.hasAutoAction)
        addDoubleClick (hint);
}

void add (Hint& hint, const TableInput& data)
{
    // Without the automatic action a double click does not complete the input, so nothing is said.
    if (data.hasAutoAction)
        addDoubleClick (hint);
}

void add (Hint& hint, const Float& data)
{
    // Zero selects the free notation here, not whole numbers. Such fields are told about 1.7e-8
    // too, whereas a field with, say, 2 decimal places is told only about the normal format.
    if (data.decimalPlaces == 0)
        hint.Add (
            {"Die Fließpunktzahl wird im normalen (3.1415) oder wissenschaftlichen (1.7e-8) Format erwartet, wobei "
             "der Punkt die Nachkommastellen einleitet.",
             "Floating point number must be specified in normal (3.1415) or scientific (1.7e-8) notation. Decimal "
             "places are introduced by a dot (.)."});
    else
        hint.Add (
            {"Die Fließpunktzahl wird im normalen (3.1415) Format erwartet, wobei der Punkt die Nachkommastellen "
             "einleitet.",
             "Floating point number must be specified in normal (3.1415) notation. Decimal places are introduced by "
             "a dot (.)."});
    hint.AddColors ();
}

void add (Hint& hint, const Link& data)
{
    // The expected format is the display text of the link itself, put into both languages as an
    // argument.
    hint.Add ({"URLs werden im Format \"[*]\" erwartet.", "URLs have to be specified as \"[*]\"."}, data.display);
    hint.AddColors ();
}

// The parameter has no name because the text is the same for all versions; the type alone selects
// this overload.
void add (Hint& hint, const Version&)
{
    hint.Add (
        {"Versionsangaben werden in einem der folgenden Formate erwartet: \"major\", \"major.minor\", "
         "\"major.minor.revision\" oder \"major.minor.revision.build\", wobei jeder der Platzhalter für eine Zahl "
         "steht.",
         "Versions must be entered as in one of the following formats: \"major\", \"major.minor\", "
         "\"major.minor.revision\" or \"major.minor.revision.build\", where each placeholder is a number."});
    hint.AddColors ();
}

void add (Hint& hint, const ColumnTree& data)
{
    // As the control numbers its options.
    constexpr std::uint64_t canDrag = 0x400000, canCopy = 0x800000, canDragOut = 0x1000000;
    // Sentences are gathered here first, because each call of Add would put them on lines of their
    // own. Each ends in a space, so that the next can follow directly.
    std::string text;
    if (!data.menu.empty ())
        text += CuPickText (
            {"Klicken Sie das Eingabefeld mit rechts an, um das Kontextmenü zu öffnen, das alle notwendigen "
             "Befehle bereitstellt. ",
             "Right click the control to open a context menu that contains all commands. "});
    // Copying and dragging out are described only together with dragging. Flags of 0xC00000
    // contain canDrag and canCopy and give two sentences, while 0x800000 alone gives none.
    if (data.flags & canDrag)
    {
        text += CuPickText (
            {"Um die Reihenfolge der Elemente zu ändern, oder ein Element in ein anderes Verzeichnis zu "
             "verschieben, greifen Sie das Element mit der Maus, und ziehen es an die gewünschte Position. ",
             "To change the order of the elements or to move an element into another directory, grab the "
             "element with the mouse and drag it to the desired position. "});
        if (data.flags & canCopy)
            text += CuPickText (
                {"Halten Sie beim Ziehen die Strg-Taste gedrückt, um eine Kopie des Elementes zu erzeugen. ",
                 "Press the Ctrl button while dragging to create a copy of the element. "});
        if (data.flags & canDragOut)
            text += CuPickText ({"Ziehen Sie ein Element vollständig aus dem Eingabefeld heraus, um es zu löschen. ",
                                 "Drag an element out of the control to delete it. "});
    }
    // The language has been picked already, so the text counts for both. It is passed as the
    // pattern, so the sentences above must not contain placeholders such as [*].
    if (!text.empty ())
        hint.Add (text);
}

void add (Hint& hint, const TimeSpan& data)
{
    // The same flag picks the notation explained here and the one in which the limits are written
    // below, so that the user sees the limits in the form to be typed.
    if (data.isExtended)
        hint.Add (
            {"Die Zeitspanne wird eingegeben als z.B. \"1d 2h 3m 4s\" (1 Tag, 2 Stunden, 3 Minuten, 4 Sekunden). "
             "Teile, die Sie nicht benötigen, müssen nicht angegeben werden; \"2h 30m\" steht z.B. für 2 Stunden 30 "
             "Minuten.",
             "The time span is entered as e.g. \"1d 2h 3m 4s\" (1 day, 2 hours, 3 minutes, 4 seconds). Parts you "
             "don't need don't have to be specified; \"2h 30m\" stands for 2 hours 30 minutes, for example."});
    else
        hint.Add (
            {"Zeitspannen werden in einem der folgenden Formate erwartet: \"tage\", \"tage:stunden\", "
             "\"tage:stunden:minuten\" oder \"tage:stunden:minuten:sekunden\", wobei \"stunden\" im Bereich von 0 "
             "bis "
             "23 liegen muß, \"minuten\" und \"sekunden\" im Bereich von 0 bis 59.",
             "Time spans can be entered in any of the following formats: \"days\", \"days:hours\", "
             "\"days:hours:minutes\", or \"days:hours:minutes:seconds\", where \"hours\" is a number from 0 to 23, "
             "\"minutes\" and \"seconds\" are numbers from 0 to 59."});
    // Turns the limits from seconds into text but keeps a missing one missing. AddRange can then
    // still choose between range, lower value, upper value and nothing.
    const auto text = [&data] (const std::optional<std::uint64_t>& seconds)
    { return seconds ? std::optional (FormatTimespan (*seconds, data.isExtended)) : std::nullopt; };
    hint.AddRange (text (data.min), text (data.max));
}

// Takes the data types without an overload of their own, as std::visit needs a valid call for each
// alternative. The overloads above are not templates and win on an exact match. A new data type
// therefore compiles without a hint, and nothing points out that one is absent.
void add (Hint&, const auto&) {}
}

// Makes the hint for a field from its kind and data, then adds the pointer to help. Kinds whose
// data does not say enough are handled first; the others are sorted out by the type of their data.
std::string CwSetVarToolTip (const CwSetVarVar& variable)
{
    Hint hint;
    // As yields a null pointer for other data, which makes this the test for choices. The registry
    // branch dereferences its pointer without such a test, so a variable of that kind must hold
    // Path data.
    if (const auto* const choice = variable.As<Choice> ())
        addChoice (hint, variable.kind, *choice);
    else if (variable.kind == CwSetVarKind::Registry)
        addRegistry (hint, *variable.As<Path> ());
    else if (variable.kind == CwSetVarKind::EMail)
    {
        // Recognized by the kind, before the visit could treat the field by its data alone.
        hint.Add ({"EMail-Adressen werden in der Form \"name@domain.de\" erwartet.",
                   "Email addresses have to be specified as \"name@domain.com\"."});
        hint.AddColors ();
    }
    else
        std::visit ([&hint] (const auto& data) { add (hint, data); }, variable.data);

    // Stands last, below the hints on the input. It depends on the topic and not on the help file,
    // since a topic is what ReadHelp requires before it assigns either.
    if (!variable.helpTopic.empty ())
        hint.Add (
            {"Weitere Informationen erhalten Sie, indem Sie den Cursor in das Eingabefeld setzen und die F1-Taste "
             "drücken.",
             "For further information please click the control and press the F1 button."});
    // Empty if nothing applied, which callers have to expect.
    return hint.Take ();
}
