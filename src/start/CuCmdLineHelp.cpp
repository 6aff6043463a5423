// What the command line tells about itself, as texts for people.
#include "base/CuFail.h"
#include "base/CuListText.h"
#include "base/CuModuleInfo.h"
#include "base/CuStr.h"
#include "report/CuConsole.h"
#include "report/CuScreenPart.h"
#include "start/CuCmdLine.h"
#include "text/CuSplitPath.h"
#include "text/CuWordWrap.h"

#include <algorithm>

namespace
{
using Kind = CuCmdLineParam::Kind;

constexpr int columns = 74;
constexpr std::string_view features = "Features: ANSI 32Bit MultiLang";

// The first line of a paragraph, and the others.
enum class Indent
{
    None,
    Hanging,
    All
};

struct Piece
{
    Indent indent;
    CuText text;
};

const Piece syntaxPieces[] = {
    {Indent::None,
     {"Die Parameter-Beschreibung verwendet die folgende Syntax:\n\n",
      "The following conventions are used to indicate command syntax:\n\n"}},
    {Indent::Hanging,
     {"- Wörter in Großbuchstaben stellen Schlüsselwörter dar, die ebenso eingegeben werden müssen. Ausnahme: "
      "Parameternamen (/WERT:Zahl) müssen nicht mit angegeben werden; sie sind jedoch erforderlich, wenn von "
      "mehreren optionalen Parametern nur einige angegeben werden.\n\n"
      "- Wörter in Groß-/Kleinschreibung stehen stellvertretend für die eigentlichen Parameterwerte; hier müssen die "
      "für den Programmlauf gewünschten Daten angegeben werden. Enthält ein Wert ein Leerzeichen, muß der gesamte "
      "Wert in \" eingeschlossen werden. Wenn das \"-Zeichen selbst Bestandteil des Wertes ist, wird es als \\\" "
      "angegeben. Um die Zeichenfolge \\\" in einen Wert aufzunehmen, muß sie als \\\\\\\" angegeben werden.",
      "- Words in upper case are keywords that must be typed as shown. Parameter names (e.g. /VALUE:Number) may be "
      "omitted as long as no optional parameters preceeding the actual one are missing on the command line.\n\n"
      "- Words in mixed case are placeholders for the actual parameter values. If a value contains space characters, "
      "the complete value must be enclosed in \". If the \" character is part of a parameter, it must be entered as "
      "\\\". The character string \\\" is specified as \\\\\\\"."}},
    {Indent::Hanging,
     {"\n\n- Optionale Parameter werden mit [ und ] eingeschlossen.\n\n"
      "- Elementlisten werden mit { und } eingeschlossen, die möglichen Werte durch | getrennt. Es muß genau einer "
      "dieser Werte angegeben werden.\n\n"
      "- Schalter werden in der Form /SCHALTER angezeigt; wenn dieser Text beim Aufruf angegeben wird, ist der "
      "Schalter gesetzt, andernfalls nicht.\n\n"
      "- Die Groß-/Kleinschreibung wird bei der Auswertung von Schaltern, Elementlisten und Parameternamen nicht "
      "beachtet.\n\nBeispiele:\n",
      "\n\n- Optional parameters are enclosed by [ and ].\n\n"
      "- Enumerations are enclosed by { and }, the enumeration's values are separated by |. Only one of these values "
      "can be supplied with the command.\n\n"
      "- Switches are described as /SWITCH; add this text anywhere on the command line to set the switch.\n\n"
      "- Upper and lower case are ignored in the names of switches, enumerations and parameter names.\n\n"
      "Examples:\n"}},
    {Indent::All,
     {"TEST /FILE:Datei [/TARGET:Verzeichnis] [/MODE:{Read|Write}] /SAFE\n\n"
      "TEST Demo.txt c:\\DemoFiles Read /SAFE\nTEST Demo.txt /MODE:Write\nTEST Demo.txt /SAFE\n"
      "TEST \"Demo File.txt\" /TARGET:c:\\DemoFiles /MODE:Read\n\n",
      "TEST /FILE:Input [/TARGET:Directory] [/MODE:{Read|Write}] /SAFE\n\n"
      "TEST Demo.txt c:\\DemoFiles Read /SAFE\nTEST Demo.txt /MODE:Write\nTEST Demo.txt /SAFE\n"
      "TEST \"Demo File.txt\" /TARGET:c:\\DemoFiles /MODE:Read\n\n"}},
    {Indent::None,
     {"Wenn die Kommandozeilen-Parameter Variablen unterstützen, können diese in den folgenden Formaten angegeben "
      "werden:\n\n",
      "In command line parameters which support variables, the following formats may be used:\n\n"}},
    {Indent::Hanging,
     {"- %Umgebungsvariable%: Dieser Text wird durch den Wert der Umgebungsvariablen ersetzt.\n\n"
      "- %RegistryEintrag%: Wenn der Text den vollständigen Pfadnamen eines Registry-Eintrags vom Typ Zeichenfolge "
      "oder DWord angibt, wird der Text durch den Wert des Eintrags ersetzt. Beispiel: "
      "%HKEY_LOCAL_MACHINE\\Software\\Morvane\\Entry%\n\n"
      "- %Datei|Sektion|Eintrag%: Wenn die angegebene Datei existiert und es sich um eine Konfigurationsdatei "
      "handelt, wird der Text durch den Wert des Eintrags der angegebenen Sektion ersetzt. Bei Aufruf von der "
      "Konsole muß ^| als Trennzeichen verwendet werden.\n\n",
      "- %EnvironmentVariable%: This text is replaced by the value of the environment variable.\n\n"
      "- %RegistryEntry%: When the text specifies the complete path of a registry entry of type String or DWord, it "
      "is replaced by this entry's value. Example: %HKEY_LOCAL_MACHINE\\Software\\Morvane\\Entry%\n\n"
      "- %File|Section|Entry%: When the specified file exists, the text is replaced by the value of the entry in the "
      "given section. When called from the console, ^| has to be used as separator.\n\n"}},
    {Indent::None,
     {"Wenn der Wert einer Variablen selbst ein oder mehrere Variablen enthält, werden auch diese ersetzt. Kann eine "
      "Variable nicht ersetzt werden, bleibt sie incl. der %-Zeichen im Text erhalten. Soll ein %-Zeichen als "
      "solches übergeben werden, muß es als %% angegeben werden (bzw. als ^%^% bei Aufruf von der Konsole aus). Wenn "
      "Registry- oder Datei-Variable in Aufrufen aus Batch-Dateien heraus verwendet werden sollen, müssen sie mit %% "
      "umgeben werden.\n\nBeispiele:\n",
      "If a variable's value contains other variables, they are also replaced by their respective values. If a "
      "variable cannot be replaced, it remains as part of the parameter. If the character % is part of a parameter, "
      "it must be specified as %% (or as ^%^% when called from the console). When registry or file variables are "
      "used in a command line that is called from within a batch file, they must be enclosed by %%.\n\nExamples:\n"}},
    {Indent::All,
     {"TEST Demo.txt\n  -> Aufruf mit Demo.txt\n"
      "TEST %windir%\\Demo.txt\n  -> Aufruf mit z.B: c:\\WinNt\\Demo.txt\n"
      "TEST %%windir%\\demo.ini^|Section^|Entry%\\Demo.txt\n  -> Pfad wird aus c:\\WinNt\\Demo.ini entnommen "
      "(Konsole)\n"
      "TEST %%%windir%\\demo.ini^|Section^|Entry%%\\Demo.txt\n"
      "  -> Pfad wird aus c:\\WinNt\\Demo.ini entnommen (Batch-Datei)",
      "TEST Demo.txt\n  -> Called with Demo.txt\n"
      "TEST %windir%\\Demo.txt\n  -> Called with e.g. c:\\WinNt\\Demo.txt\n"
      "TEST %%windir%\\demo.ini^|Section^|Entry%\\Demo.txt\n  -> The path is taken from c:\\WinNt\\Demo.ini "
      "(console)\n"
      "TEST %%%windir%\\demo.ini^|Section^|Entry%%\\Demo.txt\n"
      "  -> The path is taken from c:\\WinNt\\Demo.ini (batch file)"}}};

// In a window where the user has a screen.
void show (std::string_view text)
{
    const std::string title = CuFormat ("[*] [*]", CuProgramVersion.name, CuProgramVersion.VersionText ());
    const CuScreenPart* const screen = CuScreenPart::Get ();
    if (!screen || !screen->showText (title, text))
        CuStuff::PrintConsoleLine (CuTrimRight (text));
}

std::string_view defaultValue (const CuCmdLineParam& param, std::string& room)
{
    switch (param.kind)
    {
    case Kind::Switch: break;
    case Kind::Select: room = param.selected >= 0 ? param.GetChoice (param.selected) : std::string (); break;
    case Kind::Number: room = std::to_string (param.number); break;
    default: room = param.value;
    }
    return room;
}
}

std::optional<CuCmdLine::Result> CuCmdLine::ExplainItself (std::span<const std::string> arguments) const
{
    if (arguments.empty () || arguments.size () > 2 || !IsHelpWord (arguments[0]))
        return std::nullopt;
    if (arguments.size () == 1)
        show (PrintHelp (true));
    else if (CuStrIEqual (arguments[1], "SYNTAX"))
        show (ExplainSyntax ());
    else if (CuStrIEqual (arguments[1], "MODULE"))
        show (ListModules ());
    else
        return std::nullopt;
    return Result::Answered;
}

bool CuCmdLine::IsHelpWord (std::string_view argument)
{
    return argument == "?" || argument == "/?" || CuStrIEqual (argument, "HELP");
}

std::string CuCmdLine::InCapitals (std::string text)
{
    std::ranges::transform (text, text.begin (), CuToUpper);
    return text;
}

std::string CuCmdLine::ProgramName () const
{
    return InCapitals (CuStuff::SplitPath (program_).name);
}

std::string_view CuCmdLine::ParamKindName (const CuCmdLineParam& param)
{
    static constexpr CuText names[] = {{"Auswahl", "Select"},
                                       {"Schalter", "Switch"},
                                       {"Zahl", "Number"},
                                       {"Zeichenkette", "Text"},
                                       {"Dateiname", "File"},
                                       {"Verzeichnisname", "Directory"},
                                       {"Datei-/Verzeichnisname", "Pathname"},
                                       {"IP-Adresse", "IP address"},
                                       {"Schlüssel", "Key"},
                                       {"Eintrag", "Entry"},
                                       {"Eintrag/Schlüssel", "Entry/Key"}};
    const std::string_view title = CuPickText (param.title);
    return title.empty () ? CuPickText (names[static_cast<int> (param.kind)]) : title;
}

std::string CuCmdLine::ParamSyntax (const CuCmdLineParam& param)
{
    std::string syntax = '/' + InCapitals (param.name);
    if (param.kind == Kind::Select)
        syntax += ":{" + InCapitals (param.value) + '}';
    else if (param.kind != Kind::Switch)
        (syntax += ':') += ParamKindName (param);
    return param.isMandatory ? syntax : '[' + syntax + ']';
}

std::string CuCmdLine::PrintHelp (bool isFull) const
{
    const std::string name = ProgramName ();
    std::string line = name, text;
    for (const CuCmdLineParam& param : params_)
        if (!param.isHidden)
            (line += ' ') += ParamSyntax (param);
    if (isFull)
        text += CuPickText ({"Die Syntax dieses Befehls lautet:\n\n", "This command's syntax is:\n\n"});
    text += CuTxt::WrapParagraphs (line, columns, 0, static_cast<int> (name.size ()) + 1);
    CuAppendFormat (text, "\n\n[*]\n[*]\n\n",
                    CuTrimRight (CuTxt::WrapParagraphs (CuPickText (description_), columns)), features);

    for (const CuCmdLineParam& param : params_)
    {
        if (param.isHidden)
            continue;
        CuAppendFormat (text, "[*]\n[*]\n", ParamSyntax (param),
                        CuTrimRight (CuTxt::WrapParagraphs (CuPickText (param.help), columns, 2, 2, true)));
        std::string room;
        if (const std::string_view value = defaultValue (param, room); !param.isMandatory && !value.empty ())
            text += CuTxt::WrapParagraphs (
                CuFormat ({"Vorgabewert ist \"[*]\".\n", "Default value is \"[*]\".\n"}, value), columns, 2, 2, true);
    }
    if (!params_.empty ())
        text += '\n';
    if (isFull)
    {
        CuAppendFormat (text,
                        {"[*] [*] [*] erklärt die Bedeutung der hier verwendeten Syntax.\n",
                         "[*] [*] [*] explains the syntax used in this description.\n"},
                        name, "HELP", "SYNTAX");
        CuAppendFormat (
            text, {"[*] [*] [*] zeigt die verwendeten Module an.\n", "[*] [*] [*] shows the program's modules.\n"},
            name, "HELP", "MODULE");
    }
    return text;
}

std::string CuCmdLine::ExplainSyntax () const
{
    std::string text;
    for (const Piece& piece : syntaxPieces)
        text += CuTxt::WrapParagraphs (CuPickText (piece.text), columns, piece.indent == Indent::All ? 2 : 0,
                                       piece.indent == Indent::None ? 0 : 2, true);
    return text;
}

std::string CuCmdLine::ListModules ()
{
    const CuModuleInfo::List modules = CuModuleInfo::BuildList ();
    std::string text (CuPickText (
        {"Das Programm verwendet die folgenden Module:\n\n", "The program uses the following modules:\n\n"}));
    for (const std::string& module : CuSplitEscaped (modules.text, '|', '\\'))
        CuAppendFormat (text, "  [*]\n", module);
    CuAppendFormat (text, {"\nModul-ID: [*]-[*]", "\nModule ID: [*]-[*]"}, modules.idHigh, modules.idLow);
    return text;
}
