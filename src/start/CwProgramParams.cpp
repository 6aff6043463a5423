#include "start/CwProgramParams.h"

#include <algorithm>

const CuText CwProgramDescription {"Das Programm zeigt einen frei konfigurierbaren Wizard an, der dem Benutzer die "
                                   "Eingabe der erforderlichen Daten in komfortabler Weise erlaubt.",
                                   "The program shows a freely configurable wizard dialog in which the user can "
                                   "comfortably enter the required data."};

CwProgramParams::CwProgramParams ()
{
    using Kind = CuCmdLineParam::Kind;
    params = {
        {.name = "QTZ",
         .title = {"Wizard-Definitionsdatei", "Wizard definition file"},
         .help = {"Die Datei mit der Wizard-Definition. Im Fall einer QVK-Datei wird diese automatisch in ein "
                  "temporäres Verzeichnis entpackt, und dann dort die Datei \"Velantis.qtz\" ausgeführt. Andernfalls "
                  "wird diese Datei direkt als QTZ-Datei ausgeführt.\n"
                  "Wenn keine Datei angegeben wird, verwendet das Programm die QJN- oder QTZ-Datei gleichen Namens, "
                  "die neben dem Wizard liegt.",
                  "The file with the wizard definition. In case of a QVK file the program unpacks the archive into a "
                  "temporary directory and then calls the file \"Velantis.qtz\" in this directory. Otherwise the "
                  "file will be executed as a QTZ file.\n"
                  "When no file is specified the program uses the QJN or QTZ file in the program directory."},
         .kind = Kind::File,
         .extension = "qtz"},
        {.name = "CONFIG",
         .title = {"Konfiguration", "Configuration"},
         .help =
             {"Über diesen Parameter können beliebige zusätzliche Werte an das Skript übergeben werden, die dieses "
              "dann intern abfragen und auswerten kann. Werte werden in der Form\n  \"Name=Wert\"\nangegeben; wenn "
              "mehrere Werte übergeben werden sollen, können diese mit dem |-Zeichen verknüpft werden:\n"
              "  \"Name=Wert|Name2=Wert2\"\n"
              "Wenn ein \\-Zeichen Bestandteil von Name oder Wert ist, muß es als \\\\ angegeben werden; ein "
              "|-Zeichen muß als \\| angegeben werden, damit es als Text und nicht als Trennzeichen interpretiert "
              "wird.\n"
              "Wenn mehrere Werte angegeben werden, muß der gesamte Parameter in \" eingeschlossen werden.",
              "This parameter allows to set arbitrary name/value pairs which can be evaluated internally by the "
              "script. A name/value pair is set in the style\n  \"name=value\"\nIf more than one name/value pair is "
              "to be set, the pairs can be connected delimited with the pipe symbol (|), e.g.:\n"
              "  \"name1=value1|name2=value2\"\n"
              "If a backslash (\\) is part of a name or value, it must be escaped as \\\\; a pipe symbol (|) must be "
              "escaped as \\| to be considered as part of a name or value and not as delimiter.\n"
              "If more than one name/value pair is set the parameter must be included in quotes (\")."}},
        {.name = "CONFIGPATH",
         .title = {"Konfiguration/Pfade", "Configuration/Pathes"},
         .help = {"Dieser Parameter wird analog zu \"CONFIG\" angegeben, und hat keine Sonderbehandlung des Zeichens "
                  "\"\\\". Er wird verwendet, wenn unverarbeitete Pfade als Konfigurationswerte an das Skript "
                  "übergeben werden sollen (wenn z.B. Variablen übergeben werden, auf deren Formatierung der "
                  "Aufrufer keinen Einfluß hat).\n"
                  "Die Auswertung erfolgt nach \"CONFIG\", hier angegebene Werte können die vorher gesetzten also "
                  "überschreiben.",
                  "This parameter is evaluated the same way as \"CONFIG\", but has no special treatement of the "
                  "\"\\\" character. It is used when unprocessed path names have to be set as configuration values "
                  "(e.g. when variables with path values are part of the command line).\n"
                  "The parameter is evaluated after \"CONFIG\", so values defined here can overwrite values that "
                  "have been set beforehand."}},
        {.name = "CONFIGFILE",
         .title = {"Konfigurations-Datei", "Configuration file"},
         .help =
             {"Alternativ zur direkten Angabe auf der Kommandozeile können die Konfigurationswerte über eine externe "
              "Datei definiert werden, deren Pfadname hier angegeben wird. Es handelt sich dabei um eine Ini-Datei, "
              "in der eine Sektion die Werte in der Form\n  Name=Wert\ndefiniert.\n"
              "Wird nur mit \"CONFIGSEC\" der Name einer Sektion, aber keine Datei angegeben, verwendet das Programm "
              "den Pfadnamen des ausgeführten Skriptes mit der Erweiterung \"qxr\" als Name der Konfigurationsdatei.",
              "When the configuration values cannot be specified on the command line, this parameter can name the "
              "path of an external INI file that is used to define the configuration values. The specified section "
              "contains the configuration values in the form\n  Name=Value\n"
              "If only \"CONFIGSEC\" is used to specify the name of a section but no file name is given, the program "
              "uses the pathname of the executed script with the extension \"qxr\" as the name of the configuration "
              "file."},
         .kind = Kind::File,
         .extension = "cfg"},
        {.name = "CONFIGSEC",
         .title = {"Konfigurations-Sektion", "Configuration section"},
         .help = {"Der Name der Sektion in der Konfigurationsdatei, aus der die Konfigurationswerte gelesen werden.",
                  "The name of the section in the configuration file from which the configuration values are read."},
         .value = "Config"}};
}

CuNameValueParser::Parameters CwProgramParams::Configuration () const
{
    const auto valueOf = [this] (std::string_view name)
    {
        const auto param = std::ranges::find (params, name, &CuCmdLineParam::name);
        return param->isGiven ? std::optional (param->value) : std::nullopt;
    };
    return {valueOf ("CONFIG"), valueOf ("CONFIGPATH"), valueOf ("CONFIGFILE"), valueOf ("CONFIGSEC")};
}
