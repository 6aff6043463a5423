#include "ui/printing/CmFormatTextPrintUnit.h"

#include "base/CuFail.h"
#include "base/CuStrBuf.h"
#include "formattext/CwFormatPages.h"
#include "system/CuIdentity.h"
#include "time/CuDateText.h"
#include "ui/messages/CwMsgBox.h"
#include "ui/printing/GPrintTextLineParser.h"

#include <algorithm>

namespace
{
constexpr int usualPoints = 10;
}

CmFormatTextPrintUnit::CmFormatTextPrintUnit (GPrintJob& job, std::string face, int points, std::string header,
                                              std::string footer)
    : GPrintUnit (job),
      face_ (std::move (face)),
      headerPattern_ (std::move (header)),
      footerPattern_ (std::move (footer)),
      points_ (points > 0 ? points : usualPoints)
{
}

void CmFormatTextPrintUnit::DefineColumns ()
{
    AddColumn (0, "", 1);
    LayoutColumns ();
}

GPrintUnit::Fonts CmFormatTextPrintUnit::CreateFonts ()
{
    constexpr int pointsPerInch = 72;
    platform::FontSpec font {face_.empty () ? "MS Shell Dlg" : face_, points_ * Job ().Dpi () / pointsPerInch};
    const QFont plain = platform::fontFrom (font);
    font.bold = true;
    return {.body = plain, .heading = platform::fontFrom (font), .header = plain, .footer = plain};
}

bool CmFormatTextPrintUnit::PrintDocument (const std::string& markup, bool isBlackAndWhite, CwScript* engine,
                                           QWidget* owner)
{
    constexpr double screenDpi = 96;
    Prepare ();
    CwFormatText text (engine);
    if (!Fit (text,
              {.markup = markup,
               .face = face_,
               .points = points_,
               .options = isBlackAndWhite ? CwFormatText::BlackAndWhite : 0u,
               .scale = {Job ().DpiX () / screenDpi, Job ().Dpi () / screenDpi}},
              owner))
        return false;

    for (const CwFormatPage& page : CwBreakPages (text, Area ().height ()))
    {
        if (!StartPage ())
            return false;
        QPainter& painter = Job ().Painter ();
        painter.save ();
        painter.translate (Area ().x (), Area ().y () - page.top);
        painter.setClipRect (0, page.top, Area ().width (), std::min (page.bottom - page.top, Area ().height ()));
        for (const CwFormatElement* const element : page.elements)
            if (!isBlackAndWhite || element->kind != CwFormatElement::Kind::Rectangle || element->isFixed)
                element->Draw (painter, false, true);
        painter.restore ();
        EndPage ();
    }
    return true;
}

// A text that is wider than the page may fit with smaller letters, if the user wants them.
bool CmFormatTextPrintUnit::Fit (CwFormatText& text, CwFormatText::Source source, QWidget* owner) const
{
    constexpr int mostPoints = 6;
    const int width = Area ().width ();
    if (!text.Parse (source))
        return false;
    const int needed = text.Layout (width).width ();
    if (needed <= width)
        return true;
    for (int points = 1; points <= mostPoints && source.pointsAdded == 0; ++points)
    {
        const CuMsgSuppress quiet;
        CwFormatText::Source smaller = source;
        smaller.pointsAdded = -points;
        if (text.Parse (smaller) && text.Layout (width).width () <= width)
            source.pointsAdded = -points;
    }

    const std::string tooWide = CuFormat (
        {"Der Text kann mit den aktuellen Einstellungen nicht gedruckt werden. Der bedruckbare Bereich hat eine "
         "Breite "
         "von [*] Einheiten, während der Text in seiner aktuellen Formatierung mindestens [*] Einheiten benötigt.",
         "The text cannot be printed with the current settings. The printable are has a width of [*] units, while "
         "the "
         "text in its current formatting requires a minimum width of [*] units."},
        width, needed);
    if (const int points = -source.pointsAdded; points > 0)
    {
        const std::string offer =
            points == 1
                ? CuFormat ({"Der Text kann gedruckt werden, wenn alle Zeichensätze im Text um einen Punkt "
                             "verkleinert werden.",
                             "The text can be printed when all fonts in the text are scaled down by one point."})
                : CuFormat ({"Der Text kann gedruckt werden, wenn alle Zeichensätze im Text um [*] Punkte "
                             "verkleinert werden.",
                             "The text can be printed when all fonts in the text are scaled down by [*] points."},
                            points);
        CwMsgBox::Options options;
        options.buttons = CuPickText ({"&Zeichensatz verkleinern|&-&Abbrechen", "Use &smaller font|&-&Cancel"});
        if (CwMsgBox::Show (owner, "Velantis", tooWide + '\n' + offer, CwMsgBox::Question, options) == 0)
            return text.Parse (source) && text.Layout (width).width () <= width;
    }
    return CuFail (12265, "[*]", tooWide);
}

std::optional<std::string> CmFormatTextPrintUnit::ExpandPlaceholders (std::string_view pattern, bool isHeader) const
{
    if (pattern.empty ())
        return std::nullopt;
    CuStrVar text (pattern);
    text.ReplaceAll ("{\\def}", isHeader ? "{\\d}, {\\t}{\\r}{\\dom}\\{\\usr}"
                                         : CuPickText ({"{\\n}{\\c}Seite {\\p}", "{\\n}{\\c}Page {\\p}"}));
    if (text.ReplaceAll ("{\\n}", "\n") > 1)
        return std::nullopt; // there is room for two lines

    const CuMsgSuppress quiet;
    const platform::Account user = CuStuff::GetUserAndDomain ();
    const std::string domain = user.domain.empty () ? CuStuff::GetComputerName (false).value_or ("") : user.domain;
    const auto replace = [&] (const char* placeholder, std::string_view value)
    { text.ReplaceAll (placeholder, value, true); };
    replace ("{\\c}", std::string (1, GPrintTextLineParser::Center));
    replace ("{\\r}", std::string (1, GPrintTextLineParser::Right));
    replace ("{\\p}", std::to_string (Job ().PageNumber ()));
    replace ("{\\d}", CuStuff::FormatDate (0, CuDateMode::LongText));
    replace ("{\\ds}", CuStuff::FormatDate (0, CuDateMode::Points));
    replace ("{\\t}", CuStuff::FormatTime (0, CuDateMode::LongText));
    replace ("{\\usr}", user.name);
    replace ("{\\dom}", domain);
    return text.Detach ();
}

void CmFormatTextPrintUnit::PrintHeader ()
{
    Job ().Painter ().setPen (Qt::black);
    if (auto text = ExpandPlaceholders (headerPattern_, true))
        PrintTextBlock ({.text = std::move (*text),
                         .place = Area ().translated (0, -2 * HeaderFont ().lineHeight ()),
                         .lineHeight = HeaderFont ().lineHeight (),
                         .font = &HeaderFont ()});
}

void CmFormatTextPrintUnit::PrintFooter ()
{
    Job ().Painter ().setPen (Qt::black);
    if (auto text = ExpandPlaceholders (footerPattern_, false))
        PrintTextBlock ({.text = std::move (*text),
                         .place = Area ().translated (0, Area ().height ()),
                         .lineHeight = FooterFont ().lineHeight (),
                         .font = &FooterFont ()});
}
