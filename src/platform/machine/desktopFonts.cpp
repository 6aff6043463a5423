// The desktop writes a font as its face, its style in words and its size: "Cantarell, Bold Italic 11".
#include "platform/machine/desktopFonts.h"

#include "platform/error.h"
#include "platform/machine/inside/hostWork.h"
#include "platform/names.h"
#include "platform/programs/environment.h"

#include <algorithm>
#include <array>
#include <charconv>

namespace platform
{
namespace
{
constexpr std::string_view tool = "/usr/bin/gsettings";

struct Weight
{
    std::string_view word;
    int weight;
};

// Of several words with one weight the first is written.
constexpr Weight weights[] = {{"Thin", 100},       {"Ultra-Light", 200}, {"Extra-Light", 200}, {"Light", 300},
                              {"Semi-Light", 350}, {"Book", 380},        {"Regular", 400},     {"Normal", 400},
                              {"Medium", 500},     {"Semi-Bold", 600},   {"Demi-Bold", 600},   {"Bold", 700},
                              {"Ultra-Bold", 800}, {"Extra-Bold", 800},  {"Heavy", 900},       {"Black", 900}};

bool isKnownDesktop ()
{
    return (':' + environment ("XDG_CURRENT_DESKTOP").value_or ("") + ':').find (":GNOME:") != std::string::npos;
}

std::vector<std::string> setting (std::string_view action, DesktopFontUse use)
{
    if (use == DesktopFontUse::titles)
        return {std::string (action), "org.gnome.desktop.wm.preferences", "titlebar-font"};
    return {std::string (action), "org.gnome.desktop.interface", "font-name"};
}

// Takes the last word of a text.
std::string_view takeLast (std::string_view& text)
{
    const std::size_t blank = text.rfind (' ');
    const std::string_view word = text.substr (blank + 1);
    text = text.substr (0, blank == text.npos ? 0 : blank);
    return word;
}

DesktopFont readFont (std::string_view text)
{
    DesktopFont font;
    std::string_view rest = text;
    if (const std::string_view size = takeLast (rest);
        std::from_chars (size.data (), size.data () + size.size (), font.points).ptr != size.data ())
        text = rest;
    while (true)
    {
        rest = text;
        const std::string_view word = takeLast (rest);
        const auto known = std::ranges::find (weights, word, &Weight::word);
        if (known != std::end (weights))
            font.weight = known->weight;
        else if (word == "Italic" || word == "Oblique")
            font.isItalic = true;
        else
            break;
        text = rest;
    }
    font.face = fromHostText (text.substr (0, text.find_last_not_of (", ") + 1));
    return font;
}

std::string writeFont (const DesktopFont& font)
{
    const auto nearest = std::ranges::min_element (
        weights, {}, [&] (const Weight& one) { return std::abs (one.weight - font.weight); });
    std::array<char, 32> size;
    char* const end = std::to_chars (size.begin (), size.end (), font.points).ptr;
    std::string text = toHostText (font.face) + ", ";
    text.append (nearest->word).append (font.isItalic ? " Italic " : " ").append (size.data (), end);
    return text;
}
}

std::optional<DesktopFont> desktopFont (DesktopFontUse use)
{
    const auto answer = isKnownDesktop () ? runHostTool (tool, setting ("get", use)) : std::nullopt;
    if (!answer || answer->exitCode != 0)
        return std::nullopt;
    const std::string& text = answer->output; // between apostrophes
    const std::size_t start = text.find_first_of ("'\""), end = text.find_last_of ("'\"");
    return start < end ? std::optional (readFont (std::string_view (text).substr (start + 1, end - start - 1)))
                       : std::nullopt;
}

bool Machine::setDesktopFont (DesktopFontUse use, const DesktopFont& font)
{
    if (!isKnownDesktop ())
        return fail (error::notSupported);
    std::string value = "'";
    for (const char c : writeFont (font))
        (value += c == '\'' || c == '\\' ? "\\" : "") += c;
    std::vector<std::string> arguments = setting ("set", use);
    arguments.push_back (value + "'");
    const auto answer = runHostTool (tool, std::move (arguments));
    return answer && (answer->exitCode == 0 || fail (error::accessDenied));
}
}
