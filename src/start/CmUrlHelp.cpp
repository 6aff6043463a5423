#include "start/CmUrlHelp.h"

#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "report/CuScreenPart.h"
#include "settings/CuVariables.h"
#include "settings/CwCfgFile.h"

bool CmUrlHelp::LoadIndex (std::string_view path)
{
    topics_.Clear ();
    default_.reset ();
    if (!CuDrive::FileExists (path))
        return true;
    CwCfgFile file;
    if (!file.OpenFile (path))
        return false;

    bool isValid = true;
    const auto read = [&] (std::string_view section, std::string_view name) -> std::optional<std::string>
    {
        std::string address = file.GetValueLang (CuGetLanguage (), section, name);
        if (address.empty ())
            address = file.GetValue (section, name);
        if (address.empty ())
            return std::nullopt;
        if (!CuIsUrl (address))
            isValid = CuFail (12267,
                              {"Der Eintrag \"[*]\" der Sektion [[*]] enthält die ungültige URL \"[*]\".",
                               "The entry \"[*]\" in section [[*]] contains the invalid URL \"[*]\"."},
                              name, section, address);
        return address;
    };
    default_ = read ("Global", "Default");
    for (const std::string& topic : file.EntryNames ("Ids"))
        if (!topics_.Find (topic))
            topics_.Set (topic, read ("Ids", topic));
    return isValid ||
           CuFail (
               0, {"Beim Einlesen der Datei \"[*]\" ist ein Fehler aufgetreten:", "Could not read the file \"[*]\":"},
               path);
}

void CmUrlHelp::SetVariable (std::string_view name, std::string_view value)
{
    variables_.Set (name, std::string (value));
}

std::optional<std::string> CmUrlHelp::GetTopicUrl (std::string_view topic) const
{
    const std::optional<std::string>* const own = topics_.Find (topic);
    const std::optional<std::string>& address = own ? *own : default_;
    return address ? std::optional (CuStuff::ExpandVariables (*address, 0, &variables_)) : std::nullopt;
}

void CmUrlHelp::ShowTopic (CuWindowId owner, std::string_view topic) const
{
    const auto address = GetTopicUrl (topic);
    const CuScreenPart* const screen = address ? CuScreenPart::Get () : nullptr;
    if (screen)
        screen->showHelp (owner, *address);
}

CmUrlHelp::MenuTexts CmUrlHelp::GetMenuTexts (std::string_view pageTopic, std::string_view programTopic,
                                              unsigned flags) const
{
    const auto addressOf = [this] (std::string_view topic)
    { return topic == "." ? std::string (topic) : GetTopicUrl (topic).value_or (""); };
    const std::string page = addressOf (pageTopic), program = addressOf (programTopic);
    MenuTexts texts;
    if (!page.empty () && !CuStrIEqual (page, program))
    {
        texts.page = CuPickText (flags & IsPage ? CuText ("Hilfe zu dieser Seite...", "Help on this page...")
                                                : CuText ("Hilfe zu diesem Fenster...", "Help on this window..."));
        if (flags & ShowsKey)
            texts.page += "\tF1";
    }
    if (!program.empty ())
        texts.program = CuPickText ({"Hilfe zum Programm...", "Help on program..."});
    return texts;
}
