// The address of a page, of the parts that the definition names.
#include "forms/definition/CwSetVarCheck.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "forms/fields/CmCompoDataKinds.h"
#include "forms/form/CmCompoDataBuild.h"
#include "forms/form/CmCompoDataControls.h"
#include "text/CuRegex.h"

#include <array>

using namespace CwSetVarCheck;

namespace
{
struct Link
{
    // The display form goes into hints and messages. The edit pattern also accepts an address that
    // is still being typed, such as "htt", while the final pattern asks for a complete one.
    std::string display, editPattern, finalPattern;
};

// ---- Its definition

struct LinkPart
{
    unsigned mask, flags; // where these bits are so
    std::string_view display, editPattern, finalPattern;
};

constexpr std::array linkParts {
    LinkPart {0x3, 0x2, "https://", "[hH]([tT]([tT]([pP]([sS](:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]://"},
    LinkPart {0x3, 0x1, "http://", "[hH]([tT]([tT]([pP](:(/(/)?)?)?)?)?)?", "[hH][tT][tT][pP]://"},
    LinkPart {0x3, 0x0, "http(s)://", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]?://"},
    LinkPart {0x3, 0x3, "http(s)://", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?", "[hH][tT][tT][pP][sS]?://"},
    LinkPart {0x40, 0x40, "User", "([^/?@:]*", "[^/?@:]+"},
    LinkPart {0xC0, 0xC0, ":Pwd", "(:[^/?@:]*)?", ":[^/?@:]+"},
    LinkPart {0x40, 0x40, "@", "@)?", "@"},
    LinkPart {0x4, 0x4, "Server", "[^/?@:]*", "[^/?@:]+"},
    LinkPart {0x8, 0x8, ":Port", "(:\\d*)?", ":\\d+"},
    LinkPart {0x10, 0x10, "/Path", "(/[^?@]*)?", "/[^?@]+"},
    LinkPart {0x20, 0x20, "?Extra", "(\\?[^@]*)?", "\\?[^@]+"}};

std::any define (CwSetVarKeys& keys, CwSetVarVar&)
{
    // Only the low 16 bits count. A missing entry is the same as 0, and so is 0x10000.
    const unsigned flags = static_cast<unsigned> (keys.Flags ("Flags").value_or (0)) & 0xFFFF;
    // Without flags, anything may follow the scheme. The loop below would match just the
    // "http(s)://" row for 0 and so allow no server after it.
    if (flags == 0)
        return Link {"http(s)://...", "[hH]([tT]([tT]([pP]([sS]?(:(/(/)?)?)?)?)?)?)?.*",
                     "[hH][tT][tT][pP][sS]?://.+"};
    Link data;
    for (const LinkPart& part : linkParts)
        if ((flags & part.mask) == part.flags)
        {
            data.display += part.display;
            data.editPattern += part.editPattern;
            data.finalPattern += part.finalPattern;
        }
    return data;
}

void hint (CwSetVarHint& hint, const CwSetVarVar& variable)
{
    hint.Add ({"URLs werden im Format \"[*]\" erwartet.", "URLs have to be specified as \"[*]\"."},
              variable.As<Link> ()->display);
    hint.AddColors ();
}

// ---- Its value

std::string check (const CwSetVarVar& variable, const CwSetVarInput& input)
{
    const auto& data = *variable.As<Link> ();
    const std::string& text = input.Text ();
    if (text.empty ())
        return missing (variable, {"Bitte geben Sie einen Link ein.", "Please enter a link."});
    bool isLink = false;
    // A false result means that the matching itself failed, and its report is returned. A text
    // that merely doesn't match leaves isLink false and gets the message below.
    if (!CuRegexMatchText (data.finalPattern, text, isLink))
        return takeReport ();
    return isLink ? std::string ()
                  : say ({"Bitte geben Sie die URL im Format \"[*]\" ein.",
                          "Please use a format like \"[*]\" for this URL."},
                         data.display);
}

bool build (CmCompoDataBuild& make, const CwSetVarItemView& item)
{
    const auto& data = *item.variable->As<Link> ();
    CmCompoDataVEditPat& box = CmCompoDataVEditPat::New (make.Form (), item.variable);
    const CmCompoDataBuild::Line line = make.StartLine (item, box, 0);
    // The patterns are set between the start and the end of the line. If they are refused, Finish
    // is not called and the build fails.
    return box.SetPatterns (data.editPattern, data.finalPattern) && make.Finish (line);
}
}

const CwSetVarKind CmCompoDataKinds::Link {
    .define = define, .hint = hint, .check = check, .build = build, .isText = true};
