/*
 * Runs each key through one compose state that lasts as long as the process, and answers with the
 * key's own text, with nothing while a sequence is open, or with the finished letter.
 */
#include "platform/ui/composedLetters.h"

#include <QKeyEvent>

#include <xkbcommon/xkbcommon-compose.h>

#include <array>
#include <cstdlib>

namespace
{
const char* localeOfUser ()
{
    // A variable that is set but empty is passed over: an empty LC_ALL with LANG=de_DE.UTF-8 gives
    // de_DE.UTF-8.
    for (const char* const name : {"LC_ALL", "LC_CTYPE", "LANG"})
        if (const char* const value = std::getenv (name); value && *value)
            return value;
    return "C";
}

xkb_compose_state* makeState ()
{
    xkb_context* const context = xkb_context_new (XKB_CONTEXT_NO_FLAGS);
    if (!context)
        return nullptr;
    // It would complain on the terminal of what the tables of the system and the user lack.
    xkb_context_set_log_level (context, XKB_LOG_LEVEL_CRITICAL);
    xkb_compose_table* const table =
        xkb_compose_table_new_from_locale (context, localeOfUser (), XKB_COMPOSE_COMPILE_NO_FLAGS);
    xkb_compose_state* const state = table ? xkb_compose_state_new (table, XKB_COMPOSE_STATE_NO_FLAGS) : nullptr;
    xkb_compose_table_unref (table); // each holds what it is made of
    xkb_context_unref (context);
    return state;
}
}

std::optional<QString> platform::composedText (const QKeyEvent& key)
{
    // It remembers the keys of an unfinished sequence between calls, so each key has to be fed
    // once and in the order of typing.
    static xkb_compose_state* const state = makeState (); // as long as the process
    // Ignored are modifiers such as Shift, which leave an open sequence as it was.
    if (!state || xkb_compose_state_feed (state, key.nativeVirtualKey ()) == XKB_COMPOSE_FEED_IGNORED)
        return key.text ();
    const xkb_compose_status status = xkb_compose_state_get_status (state);
    if (status == XKB_COMPOSE_COMPOSING)
        return std::nullopt;
    std::array<char, 64> text {};
    if (status == XKB_COMPOSE_COMPOSED)
        xkb_compose_state_get_utf8 (state, text.data (), text.size ());
    // The buffer stays empty for plain keys and broken sequences.
    return text.front () ? QString::fromUtf8 (text.data ()) : key.text ();
}
