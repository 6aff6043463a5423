// Letters that are put together from several keys, as é is from ´ and e. The toolkit does that while it reads the keys,
// maybe long before the window has come so far: such a letter overtook others, and lost its accent where the focus was
// not in its field yet. For this room only.
#pragma once

#include <QString>

#include <optional>

class QKeyEvent;

namespace platform
{
// What a key writes when it gets to its window. Nothing while other keys have to follow.
std::optional<QString> composedText (const QKeyEvent& key);
}
