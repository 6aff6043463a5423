// Writes GIF files, which the toolkit only reads.
#pragma once

#include <string>

class QImage;

namespace platform
{
// At most 256 colours: the picture's own, and of those that hardly differ only one. A picture with more is mixed from
// dots in the colours of a fixed table.
QImage withFewColours (const QImage& image);

std::string encodeGif (const QImage& image);
}
