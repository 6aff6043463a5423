/*
 * Opens help on the desktop, or says in a message box why it cannot. ShowHelp first settles the
 * subject, a topic or a number, and then the target. Addresses get the subject appended and, where
 * they mean local files, become paths; a help file is opened as it is, and its subject appears
 * only in the verbose description. ShowHelpTopic is the short way for the command Topic.
 */
#include "ui/messages/CuHelp.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"
#include "files/CuPath.h"
#include "settings/CuSettings.h"
#include "text/CuUrlEscapes.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/windows/CuWindow.h"

#include <string>

namespace
{
const char* nameOf (CuStuff::HelpCommand command)
{
    switch (command)
    {
    case CuStuff::HelpCommand::Topic: return "HH_DISPLAY_TOPIC";
    case CuStuff::HelpCommand::Contents: return "HH_DISPLAY_TOC";
    case CuStuff::HelpCommand::Index: return "HH_DISPLAY_INDEX";
    case CuStuff::HelpCommand::Search: return "HH_DISPLAY_SEARCH";
    case CuStuff::HelpCommand::Context: return "HH_HELP_CONTEXT";
    }
    // Reached by numbers that were cast to the type without being one of its values.
    return "?";
}

// Joins place and topic with one slash: "docs//" and "a.htm" give "docs/a.htm". Only the topic "."
// leaves the place as it is.
std::string addressOf (std::string_view place, bool isTopic, std::string_view topic)
{
    std::string address (place);
    if (!isTopic || topic != ".")
    {
        while (address.ends_with ('/'))
            address.pop_back ();
        address += address.ends_with (':') ? "//" : "/";
        address += topic;
    }
    constexpr std::string_view file = "file://";
    if (const auto link = CuPath::FromFileLink (address); link || !CuStartsWith (address, file))
        return link.value_or (address);
    // The search for doubled backslashes below starts at 1, so the pair that begins a network path
    // survives. It stays at the same place after each removal, which reduces three in a row to
    // one.
    std::string path = CuPath::FromHostForm (address.substr (file.size ()));
    // "%MainDir%" ends with a backslash, and what comes behind it may begin with another one.
    for (std::size_t at = 1; (at = path.find ("\\\\", at)) != path.npos;)
        path.erase (at, 1);
    // Authors write blanks as %20, but the name of a directory may hold such signs itself.
    const bool isThere = CuPathExists (path) || CuPathExists (path.substr (0, path.rfind ('#')));
    // The path is taken literally if it exists with or without its "#" part. So a directory really
    // named "a%20b" is found, and otherwise "a%20b.htm" becomes "a b.htm".
    return isThere ? path : CuWithoutUrlEscapes (path);
}

std::string describe (std::string_view file, bool isAddress, CuStuff::HelpCommand command, std::string_view topic)
{
    const auto number = static_cast<std::uint32_t> (command);
    if (isAddress)
        return CuFormat ({"Hilfe wurde angefordert\nURL: \"[*]\"\nType: [*] ([*])",
                          "User asked for help\nURL: \"[*]\"\nType: [*] ([*])"},
                         file, nameOf (command), number);
    if (command != CuStuff::HelpCommand::Topic)
        return CuFormat ({"Hilfe wurde angefordert\nId: [*]\nTyp: [*] ([*])\nHilfedatei: \"[*]\"",
                          "User asked for help\nId: [*]\nType: [*] ([*])\nHelp file: \"[*]\""},
                         topic, nameOf (command), number, file);
    return CuFormat ({"Hilfe wurde angefordert\nTopic: \"[*]\"\nTyp: [*] ([*])\nHilfedatei: \"[*]\"",
                      "User asked for help\nTopic: \"[*]\"\nType: [*] ([*])\nHelp file: \"[*]\""},
                     topic, nameOf (command), number, file);
}
}

void CuStuff::ShowHelp (QWidget* owner, std::string_view file, HelpCommand command, std::string_view topic,
                        std::uint32_t id)
{
    const bool isTopic = command == HelpCommand::Topic, isAddress = CuIsUrl (file);
    // From here on the number travels as text, so an address with the command Context and id 15
    // ends in "/15".
    const std::string subject = isTopic ? std::string (topic) : std::to_string (id);
    const std::string target = isAddress ? addressOf (file, isTopic, subject) : std::string (file);

    const auto verbose = GetConfigValue ("HelpVerbose", ConfigUser | ConfigMachine);
    // Comes before the check for the file, so that a missing help file is described as well.
    if (verbose && CuStrIEqual (*verbose, "yes"))
        CwMsgBox::Show (owner, "Velantis", describe (target, isAddress, command, subject));
    else if (!isAddress && !CuPathExists (target))
        CwMsgBox::Show (owner, "Velantis",
                        CuFormat ({"Die Hilfsdatei des Programms \"[*]\" wurde nicht gefunden.",
                                   "Could not find help file \"[*]\"."},
                                  target));
    else if (!OpenOnDesktop (target))
        CwMsgBox::Show (
            owner, "Velantis",
            CuFormat ({"Die Hilfe \"[*]\" kann nicht angezeigt werden, da auf diesem Computer kein Programm "
                       "dafür eingerichtet ist.",
                       "The help \"[*]\" cannot be shown: no program on this computer is set up for it."},
                      target));
}

void CuStuff::ShowHelpTopic (QWidget* owner, std::string_view file, std::string_view topic)
{
    ShowHelp (owner, file, HelpCommand::Topic, topic);
}
