#include "script/value/CwSGraphic.h"

#include "base/CuFail.h"
#include "base/CuSysError.h"
#include "base/CuText.h"
#include "platform/files/files.h"
#include "platform/names.h"
#include "platform/text.h"
#include "text/CuWordWrap.h"

#include <qrcodegen/qrcodegen.hpp>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>

namespace
{
const CwSObjectKind kind (CwSType::Graphic, [] () -> CwSRefVar* { return new CwSGraphic; });

constexpr int messageId = 15970;

bool failCreate ()
{
    return CuFail (messageId, {"Fehler beim Erzeugen einer Grafik: [*]", "Could not create the graphic: [*]"},
                   CuSysError ("CImage::Create"));
}

bool failEmpty ()
{
    return CuFail (messageId,
                   {"Fehler bei der Abfrage des [*]-Attributes der Grafik: [*]",
                    "Could not read the graphic's [*] attribute: [*]"},
                   "Bitmap", CuSysError (platform::error::invalidHandle, "GetObject"));
}

template <class Reason>
bool failCapture (const Reason& reason)
{
    return CuFail (messageId, {"Fehler beim Erstellen eines Screenshots: [*]", "Could not capture a screenshot: [*]"},
                   reason);
}

// The part of the picture that a script names. What begins far outside is taken as beginning a little nearer.
platform::Box boxIn (const platform::Picture& picture, const platform::Box& box)
{
    static constexpr int furthest = -0x8000;
    const auto start = [] (int edge) { return edge == -1 ? 0 : std::max (edge, furthest); };
    const auto end = [] (int edge, int size) { return edge == -1 ? size : std::clamp (edge, furthest, size); };
    return {start (box.left), start (box.top), end (box.right, picture.width ()),
            end (box.bottom, picture.height ())};
}

bool isEmpty (const platform::Box& box)
{
    return box.left >= box.right || box.top >= box.bottom;
}

platform::Box unite (const platform::Box& a, const platform::Box& b)
{
    return {std::min (a.left, b.left), std::min (a.top, b.top), std::max (a.right, b.right),
            std::max (a.bottom, b.bottom)};
}

platform::Box intersect (const platform::Box& a, const platform::Box& b)
{
    return {std::max (a.left, b.left), std::max (a.top, b.top), std::min (a.right, b.right),
            std::min (a.bottom, b.bottom)};
}

// In place of the last three characters.
std::string withEllipsis (std::string_view line)
{
    std::array<std::size_t, 3> last {};
    for (std::size_t at = 0; at < line.size (); at += platform::nameCharLength (line.substr (at)))
        last = {last[1], last[2], at};
    return std::string (line.substr (0, last[0])) + "...";
}

std::string_view extensionOf (std::string_view path)
{
    const std::string_view name = path.substr (path.find_last_of ("\\/") + 1);
    const std::size_t dot = name.rfind ('.');
    return dot == name.npos ? std::string_view () : name.substr (dot + 1);
}

enum class Mode
{
    Full,
    PrimaryMonitor,
    SecondaryMonitor,
    TertiaryMonitor,
    ActiveWindow,
    ActiveWindowWhole
};

// What a mode shows; a monitor or a window that is missing gives the whole screen.
platform::Box findArea (Mode mode, const platform::Pictures& pictures, const std::vector<platform::Monitor>& monitors)
{
    platform::Box all = monitors[0].all;
    std::optional<platform::Box> first, second, third;
    for (const platform::Monitor& monitor : monitors)
    {
        all = unite (all, monitor.all);
        (monitor.isPrimary ? first : !second ? second : third) = monitor.all;
    }
    switch (mode)
    {
    case Mode::PrimaryMonitor: return first.value_or (all);
    case Mode::SecondaryMonitor: return second.value_or (all);
    case Mode::TertiaryMonitor: return third.value_or (all);
    case Mode::Full: return all;
    default: break;
    }
    const std::optional<platform::Box> window = pictures.activeWindow ();
    if (!window || mode == Mode::ActiveWindowWhole)
        return window.value_or (all);
    // The monitor that shows most of it.
    const auto shown = [&window] (const platform::Monitor& monitor)
    {
        const platform::Box part = intersect (*window, monitor.all);
        return isEmpty (part) ? 0 : std::int64_t {part.width ()} * part.height ();
    };
    const auto monitor = std::ranges::max_element (monitors, {}, shown);
    return shown (*monitor) > 0 ? intersect (*window, monitor->work) : *window;
}
}

bool CwSGraphic::Create (std::int64_t width, std::int64_t height, int bits)
{
    constexpr int screenBits = 32;
    picture_.reset ();
    if (const platform::Pictures* const pictures = platform::Pictures::get ())
        picture_ = pictures->create (width, std::abs (height), bits < 1 ? screenBits : bits);
    return picture_ || failCreate ();
}

bool CwSGraphic::Load (std::string_view path)
{
    picture_.reset ();
    if (const platform::Pictures* const pictures = platform::Pictures::get ())
        picture_ = pictures->load (path);
    return picture_ ||
           CuFail (messageId,
                   {"Fehler beim Laden der Grafikdatei \"[*]\": [*]", "Could not load the graphic file \"[*]\": [*]"},
                   path, CuSysError ("CImage::Load"));
}

bool CwSGraphic::Save (std::string_view path) const
{
    constexpr platform::ErrorCode unspecified = 0x80004005, fromSystem = 0x80070000;
    if (!picture_)
        return CuFail (messageId,
                       {"Das Graphic-Objekt kann nicht gespeichert werden, da es noch keine Grafik enthält.",
                        "The object cannot be saved sinc it does not contain a graphic yet."});
    const std::optional<std::string> content = picture_->encode (extensionOf (path));
    if (content && platform::replaceFile ({std::string (path)}, *content))
        return true;
    return CuFail (
        messageId,
        {"Fehler beim Speichern der Grafikdatei \"[*]\": [*]", "Could not save the graphic file \"[*]\": [*]"}, path,
        CuSysError (content ? fromSystem | platform::lastError () : unspecified, "CImage::Save"));
}

std::optional<std::int64_t> CwSGraphic::DrawText (std::string_view text, const platform::PictureFont& font,
                                                  std::uint32_t colour, const Box& box, unsigned flags)
{
    if (!picture_)
        return failEmpty (), std::nullopt;
    const Box area = boxIn (*picture_, box);
    const std::unique_ptr<platform::PictureText> writer = picture_->write (font, colour, area);
    const int lineHeight = writer->lineHeight ();
    if (isEmpty (area) || area.height () < lineHeight)
        return 0;
    const CuTxt::WrappedText wrapped = CuTxt::WrapText (
        text, static_cast<unsigned> (area.width ()),
        [&writer] (std::string_view part) { return writer->width (part); }, true);
    const int fit = std::min (wrapped.count, area.height () / lineHeight);
    int y = flags & TextBottom ? area.bottom - fit * lineHeight : area.top;
    std::string_view rest = wrapped.text;
    for (int i = 0; i < fit; ++i, y += lineHeight)
    {
        std::string line (rest.substr (0, rest.find ('\0')));
        rest.remove_prefix (std::min (line.size () + 1, rest.size ()));
        if (i + 1 == fit && fit < wrapped.count && flags & TextEllipsis)
            line = withEllipsis (line);
        const int x = flags & TextRight ? area.right - static_cast<int> (writer->width (line)) : area.left;
        writer->draw (x, y, line);
    }
    return wrapped.count - fit;
}

bool CwSGraphic::FillRect (std::uint32_t colour, const Box& box, std::uint16_t transparency)
{
    constexpr std::uint16_t opaque = 255;
    if (!picture_)
        return failEmpty ();
    if (const Box area = boxIn (*picture_, box); !isEmpty (area))
        picture_->fill (area, colour, std::min (transparency, opaque));
    return true;
}

bool CwSGraphic::Screenshot (std::uint32_t mode)
{
    const platform::Pictures* const pictures = platform::Pictures::get ();
    if (!pictures)
        return failCapture (CuSysError ("EnumDisplayMonitors"));
    const std::vector<platform::Monitor> monitors = pictures->monitors ();
    if (monitors.empty ())
        return failCapture (
            CuPickText ({"Keine Monitor-Informationen verfügbar.", "No monitor information available."}));
    if (mode > static_cast<std::uint32_t> (Mode::ActiveWindowWhole))
        return failCapture (CuPickText ({"Ungültiger Modus.", "Invalid mode."}));
    const Box area = findArea (static_cast<Mode> (mode), *pictures, monitors);
    picture_ = pictures->capture (area);
    return picture_ || failCapture (CuSysError ("BitBlt"));
}

bool CwSGraphic::SetQrCode (std::string_view text, int pixels, int border)
{
    using qrcodegen::QrCode;
    constexpr std::uint32_t black = 0, white = 0xFFFFFF;
    constexpr std::size_t longest = 7089; // digits, with the least error correction

    std::optional<QrCode> code;
    try
    {
        if (text.size () <= longest)
        {
            // Readers take the bytes for Latin-1, or guess. What Latin-1 lacks, such as a euro sign, is written as
            // UTF-8, and the code says so; a script may have converted the text already.
            constexpr long utf8 = 26;
            const bool isConverted =
                std::ranges::any_of (text, [] (char c) { return c >= 0x80 && c < 0xA0; }) && !platform::isUtf8 (text);
            const std::string bytes = isConverted ? platform::toHostText (text) : std::string (text);
            std::vector<qrcodegen::QrSegment> segments = qrcodegen::QrSegment::makeSegments (bytes.c_str ());
            if (isConverted)
                segments.insert (segments.begin (), qrcodegen::QrSegment::makeEci (utf8));
            code = QrCode::encodeSegments (segments, QrCode::Ecc::QUARTILE);
        }
    }
    catch (const qrcodegen::data_too_long&)
    {
    }
    if (!code)
        return CuFail (messageId, {"Der Text kann nicht als QR-Code dargestellt werden (z.B. weil er zu lang ist).",
                                   "The text cannot be displayed as a QR code (e.g. because it is too long)."});
    border = std::max (border, 0);
    pixels = std::max (pixels, 1);
    const int size = code->getSize ();
    const std::int64_t modules = size + std::int64_t {2} * border;
    if (!Create (std::min<std::int64_t> (modules, INT_MAX) * pixels,
                 std::min<std::int64_t> (modules, INT_MAX) * pixels, 0))
        return false;
    picture_->fill ({0, 0, picture_->width (), picture_->height ()}, white, 255);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            if (code->getModule (x, y))
            {
                const int left = pixels * (border + x), top = pixels * (border + y);
                picture_->fill ({left, top, left + pixels, top + pixels}, black, 255);
            }
    return true;
}

CwSRefVar* CwSGraphic::MakeCopy () const
{
    auto* const copy = new CwSGraphic;
    if (picture_)
        copy->picture_ = picture_->copy ();
    return copy;
}
