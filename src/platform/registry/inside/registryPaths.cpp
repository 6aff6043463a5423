/*
 * Turns a root and the subkey below it into a path in one of the two trees, once as it was written
 * and once folded. The root's own path comes first, then the cleaned levels; after that the user's
 * identifier is replaced, the result folded and the 32-bit view applied. Both strings have the
 * same length at every level, and callers cut them at the same positions.
 */
#include "platform/registry/inside/registryPaths.h"

#include "platform/users/accounts.h"

#include <algorithm>
#include <array>

namespace platform::registry
{
namespace
{
constexpr std::array<char, 256> makeFolding ()
{
    // Starts with each byte as itself, so whatever is no small letter stays as it is, and folding
    // twice changes nothing more.
    std::array<char, 256> folding {};
    for (int code = 0; code < 256; ++code)
        folding[code] = static_cast<char> (code);
    for (int code = 'a'; code <= 'z'; ++code)
        folding[code] = static_cast<char> (code - 0x20);
    for (int code = 0xE0; code <= 0xFE; ++code)
        if (code != 0xF7) // the division sign
            folding[code] = static_cast<char> (code - 0x20);
    for (int code : {0x9A, 0x9C, 0x9E}) // š œ ž
        folding[code] = static_cast<char> (code - 0x10);
    folding[0xFF] = '\x9F'; // ÿ
    return folding;
}

constexpr std::array<char, 256> folding = makeFolding ();

constexpr std::string_view software = "\\SOFTWARE", software32 = "\\WOW6432Node";
constexpr std::string_view classes = "\\SOFTWARE\\Classes";
constexpr std::string_view currentConfig = "\\SYSTEM\\CurrentControlSet\\Hardware Profiles\\Current";

// Below the software of the machine.
constexpr std::array<std::string_view, 4> shared = {"\\CLASSES", "\\CLIENTS", "\\POLICIES",
                                                    "\\MICROSOFT\\WINDOWS NT\\CURRENTVERSION"};

// Whether the folded path is `key` or lies below it.
bool isWithin (std::string_view path, std::string_view key)
{
    // The character after the key must end a level: \SOFTWARE2 is not within \SOFTWARE.
    return path.starts_with (key) && (path.size () == key.size () || path[key.size ()] == '\\');
}

void appendLevels (std::string& path, std::string_view subkey)
{
    while (!subkey.empty ())
    {
        const std::size_t length = std::min (subkey.find ('\\'), subkey.size ());
        if (length > 0)
            (path += '\\') += subkey.substr (0, length);
        subkey.remove_prefix (std::min (length + 1, subkey.size ()));
    }
}

// Moves a path below \SOFTWARE into or out of the 32-bit tree. With a view other than bits64,
// \Software\Foo becomes \Software\WOW6432Node\Foo.
void applyView (StoredPath& path, View view)
{
    if (!isWithin (path.folded, software))
        return;
    static const std::string& folded32 = *new std::string (foldName (software32)); // until the very end
    std::string_view rest = std::string_view (path.folded).substr (software.size ());
    const bool named32 = isWithin (rest, folded32);
    if (named32)
        rest.remove_prefix (software32.size ());
    const bool isShared = std::ranges::any_of (shared, [&] (std::string_view key) { return isWithin (rest, key); });
    // Shared keys leave the 32-bit tree even when the caller names it:
    // \SOFTWARE\WOW6432Node\Classes becomes \SOFTWARE\Classes in every view. Otherwise a path that
    // names the tree stays there, also with bits64.
    const bool want32 = !isShared && (named32 || view != View::bits64);
    if (want32 == named32)
        return;
    // The folded path was made before, so both strings get the same change at the same place.
    for (std::string* text : {&path.name, &path.folded})
        if (named32)
            text->erase (software.size (), software32.size ());
        else
            text->insert (software.size (), text == &path.name ? software32 : folded32);
}

// HKEY_USERS names its keys by the security identifiers of the accounts.
void replaceOwnSid (std::string& path)
{
    const std::size_t length = std::min (path.find ('\\', 1), path.size ());
    // The length is asked first because substr would throw for an empty path. Only the first level
    // is replaced, which leads to the same keys as HKEY_CURRENT_USER.
    if (length > ownHive.size () && foldName (path.substr (1, length - 1)) == foldName (programSid ()))
        path.replace (1, length - 1, ownHive);
}
}

std::string foldName (std::string_view name)
{
    std::string folded (name);
    // As a plain char, a letter above 0x7F could be a negative index.
    for (char& c : folded)
        c = folding[static_cast<unsigned char> (c)];
    return folded;
}

std::size_t StoredPath::parentLength () const noexcept
{
    // \Software\Foo gives 9 and \Software gives 0; the tree itself has no backslash and gives 0
    // too.
    const std::size_t last = name.rfind ('\\');
    return last == std::string::npos ? 0 : last;
}

StoredPath storedPath (const Place& place)
{
    StoredPath path;
    path.machine = place.root != Root::currentUser && place.root != Root::users;
    switch (place.root)
    {
    case Root::classesRoot: path.name = classes; break;
    case Root::currentConfig: path.name = currentConfig; break;
    case Root::currentUser: (path.name = '\\') += ownHive; break;
    case Root::localMachine:
    case Root::users: break;
    }
    appendLevels (path.name, place.subkey);
    if (place.root == Root::users)
        replaceOwnSid (path.name);
    // Folding waits until the identifier is replaced, and applyView needs the folded path to
    // compare.
    path.folded = foldName (path.name);
    if (path.machine)
        applyView (path, place.view);
    return path;
}

bool isRoot (const StoredPath& path)
{
    static const auto& roots = *new std::array {foldName (classes), foldName (currentConfig)};
    if (path.folded.empty ())
        return true;
    if (path.machine)
        return std::ranges::find (roots, path.folded) != std::end (roots);
    // The path is not empty here, so there is a backslash to drop. The name of the own hive equals
    // its folded form.
    return std::string_view (path.folded).substr (1) == ownHive;
}

std::vector<std::string> sharedSubkeys (const StoredPath& path)
{
    static const std::string& tree32 = *new std::string (std::string (software) + foldName (software32));
    std::vector<std::string> keys;
    if (!path.machine || !isWithin (path.folded, tree32))
        return keys;
    const std::string_view below = std::string_view (path.folded).substr (tree32.size ());
    // Only the level directly above a shared key gets it: the 32-bit tree itself gets CLASSES,
    // CLIENTS and POLICIES, its \MICROSOFT\WINDOWS NT gets CURRENTVERSION.
    for (std::string_view key : shared)
        if (key.substr (0, key.rfind ('\\')) == below)
            keys.push_back (std::string (software).append (key));
    return keys;
}
}
