// Help for the user: an address or a file that his desktop has a viewer for.
#pragma once

#include <cstdint>
#include <string_view>

class QWidget;

namespace CuStuff
{
// Commands as help files know them.
enum class HelpCommand : std::uint32_t
{
    Topic = 0,
    Contents = 1,
    Index = 2,
    Search = 3,
    Context = 15
};

// `topic` belongs to the command Topic, where "." is the start page; all others take a number. With the setting
// HelpVerbose nothing is opened, and a message box tells what was asked for.
void ShowHelp (QWidget* owner, std::string_view file, HelpCommand command, std::string_view topic,
               std::uint32_t id = 0);
void ShowHelpTopic (QWidget* owner, std::string_view file, std::string_view topic);
}
