// Tells people what is wrong with a path that they have typed.
#include "files/CuFileMask.h"
#include "files/CuPath.h"

#include "base/CuFormat.h"
#include "base/CuStr.h"

namespace
{
constexpr CuText networkForm = {" - eine UNC-Pfadangabe muß in der Form \\\\Server\\Share\\Pfad vorliegen.",
                                " - UNC pathes have to be specified like \\\\server\\share\\path."};

struct Checked
{
    CuPathKind kind = CuPathKind::Any;
    std::size_t rest = 0; // behind the drive or the share
};

// Up to the next backslash; none where the path goes on with another one.
std::string_view nameAt (std::string_view path, std::size_t start)
{
    return start < path.size () ? path.substr (start, path.find ('\\', start) - start) : std::string_view ();
}

std::string checkRoot (std::string_view path, Checked& found)
{
    if (path.size () < 2)
        return {};
    if (path[1] == ':')
    {
        found = {CuPathKind::Local, 2};
        const char letter = CuToLower (path[0]);
        return letter >= 'a' && letter <= 'z' ? std::string ()
                                              : CuFormat ({"\"[*]\" ist kein gültiger Laufwerksbuchstabe.",
                                                           "\"[*]\" is not a valid drive letter."},
                                                          path[0]);
    }
    if (!path.starts_with ("\\\\"))
        return {};

    const std::string_view server = nameAt (path, 2), share = nameAt (path, 2 + server.size () + 1);
    found = {CuPathKind::Network, std::min (path.size (), 2 + server.size () + 1 + share.size ())};
    if (server.empty ())
        return CuFormat ({"Fehlende Angabe eines Servers hinter dem einleitenden \\\\",
                          "Missing server name following the initial \\\\"}) +
               CuFormat (networkForm);
    if (share.empty ())
        return CuFormat ({"Fehlende Angabe eines Shares hinter dem Namen des Servers",
                          "Missing share name following the server name"}) +
               CuFormat (networkForm);
    return {};
}

std::string checkKind (CuPathKind wanted, CuPathKind found)
{
    if (wanted == CuPathKind::Any || wanted == found || (wanted == CuPathKind::Full && found != CuPathKind::Any))
        return {};
    switch (wanted)
    {
    case CuPathKind::Local:
        return CuFormat ({"Bitte geben Sie einen lokalen Pfad ein, der mit einem Laufwerksbuchstaben beginnt.",
                          "Please enter a local path, starting with a drive letter."});
    case CuPathKind::Network:
        return CuFormat ({"Bitte geben Sie eine UNC-Pfadangabe in der Form \\\\Server\\Share\\Pfad ein.",
                          "Please enter an UNC path like \\\\server\\share\\path."});
    default:
        return CuFormat ({"Bitte geben Sie einen vollständigen Pfadnamen ein, der mit einer Laufwerksangabe beginnt.",
                          "Please enter a full path name (including a drive specification)."});
    }
}

std::string checkRest (std::string_view path, std::size_t rest)
{
    std::string_view bad = "\\\\";
    std::size_t position = path.find (bad, rest);
    if (position == std::string_view::npos)
    {
        bad = ":";
        position = path.find (bad, rest);
    }
    if (position == std::string_view::npos)
        return {};

    std::string reason = CuFormat ({"\"[*]\" ist kein gültiger Bestandteil eines Pfades (an [*]. Position: \"[*]\")",
                                    "\"[*]\" is not valid within pathes (at [*]. position: \"[*]\")"},
                                   bad, position + 1, path.substr (position));
    if (CuIsWhite (path[0]))
        reason +=
            '\n' + CuFormat ({"Der Pfad beginnt mit einem Leerzeichen, möglicherweise ist das die Ursache des "
                              "Problems.",
                              "A possible reason for the problem might be the trailing blank in the path name."});
    return reason;
}
}

bool CuCheckPathName (std::string_view path, std::string& reason, CuPathKind kind, bool allowWildcards)
{
    reason.clear ();
    std::string plain (path);
    CuPath::Take64Marker (plain);
    if (path.empty ())
        return true;
    if (!CuIsValidPathText (plain, allowWildcards))
    {
        reason = CuFormat ({"Eine Pfadangabe darf keines der folgenden Zeichen enthalten: [*]",
                            "Path names may not contain any of the following letter: [*]"},
                           CuForbiddenPathChars (allowWildcards));
        return false;
    }
    Checked found;
    reason = checkRoot (plain, found);
    if (reason.empty ())
        reason = checkKind (kind, found.kind);
    if (reason.empty ())
        reason = checkRest (plain, found.rest);
    return reason.empty ();
}
