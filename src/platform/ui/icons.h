// The program's icons. Scripts, menus and controls name them by number; src/resources/icons says which is which.
//
// Each is there in all the sizes that screens ask for, so that it is never scaled.
#pragma once

#include <QIcon>
#include <QImage>
#include <QPixmap>

#include <string_view>

namespace platform
{
namespace icon
{
inline constexpr int program = 128;
inline constexpr int error = 32513, question = 32514, warning = 32515, information = 32516;
}

// A plain tile for numbers that nobody has drawn.
QIcon iconOf (int number);
bool hasIcon (int number);

// For labels, at the scale of the screen.
QPixmap iconPixmap (int number, int size);

// The icon that desktops show for files with a name like this one; the file need not exist.
QIcon fileIcon (std::string_view name);
QIcon folderIcon ();

// The icon in the contents of a picture file, with all the sizes that it holds. Nothing where it is none.
QIcon iconFromData (std::string_view data);
}
