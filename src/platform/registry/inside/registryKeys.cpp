/*
 * Finds, makes and fills keys as rows that hold the id of the level above, the full folded path
 * and the last level's name as it was written. A missing key is made by climbing to a level that
 * exists and adding the rest on the way back. Nothing but fillWithStart opens a transaction here.
 */
#include "platform/registry/inside/registryKeys.h"

#include "platform/registry/inside/registryContents.h"
#include "platform/time.h"

#include <algorithm>

namespace platform::registry
{
namespace
{
std::int64_t now ()
{
    return static_cast<std::int64_t> (systemTime ());
}

bool mayBeNamed (std::string_view path)
{
    constexpr std::size_t longestName = 255;
    constexpr std::ptrdiff_t deepest = 512;
    // Only the last level is looked at, because makeKey asks again for each level that it has to
    // add.
    const std::string_view name = path.substr (path.rfind ('\\') + 1);
    return (name.size () <= longestName && std::ranges::count (path, '\\') <= deepest &&
            std::ranges::none_of (name, [] (char c) { return c < ' '; })) ||
           fail (error::invalidParameter);
}
}

std::optional<std::int64_t> findKey (Store& store, std::string_view folded)
{
    Query query (store, Sql::findKey, folded);
    return query.next () ? std::optional (query.number (0)) : std::nullopt;
}

bool touchKey (Store& store, std::int64_t key)
{
    return Query (store, Sql::touchKey, key, now ()).run ();
}

std::optional<std::int64_t> makeKey (Store& store, std::string_view name, std::string_view folded, bool& created)
{
    created = false;
    // Only a plain "not found" leads to a new key. After another failure, such as a timeout, the
    // key may well exist.
    if (const auto known = findKey (store, folded); known || lastError () != error::fileNotFound)
        return known;
    if (!mayBeNamed (name))
        return std::nullopt;
    std::int64_t parent = 0;
    if (!folded.empty ())
    {
        // Folding keeps the length, so one position cuts both strings: \Software\Foo splits at 9
        // into \Software and Foo. The tree itself has an empty path and the parent 0.
        const std::size_t above = folded.rfind ('\\');
        bool ignored;
        const auto madeAbove = makeKey (store, name.substr (0, above), folded.substr (0, above), ignored);
        if (!madeAbove || !touchKey (store, *madeAbove))
            return std::nullopt;
        parent = *madeAbove;
        name.remove_prefix (above + 1);
    }
    if (!Query (store, Sql::addKey, parent, folded, name, now ()).run ())
        return std::nullopt;
    created = true;
    return findKey (store, folded);
}

bool putValue (Store& store, std::int64_t key, std::string_view name, std::uint32_t type, std::string_view data)
{
    const std::string folded = foldName (name);
    // A value that exists keeps its position and the spelling of its name; only type and data are
    // replaced.
    return Query (store, Sql::writeValue, key, folded, name, std::int64_t {type}, data).run ();
}

bool fillWithStart (Store& store, bool machine)
{
    Transaction transaction (store);
    for (const StartValue& start : startContents (machine))
    {
        bool created;
        const auto key = makeKey (store, start.key, foldName (start.key), created);
        // The closing zero is part of the data: "6.3" is kept as four bytes. Leaving early lets
        // the transaction roll back.
        if (!key || (start.type && !putValue (store, *key, start.name, start.type, start.text + '\0')))
            return false;
    }
    return transaction && transaction.commit ();
}
}
