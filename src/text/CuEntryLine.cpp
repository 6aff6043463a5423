#include "text/CuEntryLine.h"

#include "base/CuFail.h"
#include "base/CuStr.h"

bool CuStuff::CheckEntryLine (std::string_view file, std::string_view section, std::string_view name,
                              std::string_view value)
{
    const auto isOneLine = [] (std::string_view text)
    { return text.find_first_of ("\r\n") == std::string_view::npos; };
    const bool isHeader = CuSkipBlanks (name).starts_with ('[');
    return (isOneLine (section) && isOneLine (name) && isOneLine (CuTrimRight (value)) && !isHeader) ||
           FailEntryLine (file, section, name);
}

bool CuStuff::FailEntryLine (std::string_view file, std::string_view section, std::string_view name)
{
    return CuFail (
        10707,
        {"Der Eintrag \"[*]\" in der Sektion [[*]] der Datei \"[*]\" kann nicht geschrieben werden, da er "
         "beim Lesen kein einzelner Eintrag mehr wäre. Bitte prüfen Sie ihn auf Zeilenumbrüche, auf = oder | im "
         "Namen "
         "und auf [ am Anfang.",
         "The entry \"[*]\" of section [[*]] in file \"[*]\" cannot be written, since it would not be read "
         "back as one entry. Please check it for line breaks, for = or | in its name and for [ at its start."},
        name, section, file);
}
