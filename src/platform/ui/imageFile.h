// Pictures from the contents of their files.
//
// The toolkit itself reads few formats. It asks all libraries that the host has for others, which takes as long as to
// open a window, even when it is told that the file is one of its own. Here, only files of other formats make it do
// that.
#pragma once

#include <QImage>

#include <string_view>

namespace platform
{
// A null image where the file is none, or a damaged one.
QImage imageFromFile (std::string_view contents);
}
