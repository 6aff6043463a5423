#include "ui/printing/CmFormatTextPrintJob.h"

#include "base/CuFail.h"
#include "platform/ui/printers.h"
#include "ui/printing/CmFormatTextPrintUnit.h"

namespace
{
int dotsOf (const CmFormatTextSettings::Margin& margin, int page)
{
    constexpr int whole = 100;
    return margin.isPercent && margin.value < whole ? margin.value * page / whole : margin.value;
}
}

CmFormatTextPrintJob::CmFormatTextPrintJob (QWidget* owner, const CwFormatText& text,
                                            CmFormatTextPrintOptions options)
    : GPrintJob (owner, "Velantis"), source_ (text.ParsedSource ()), options_ (std::move (options))
{
}

QMargins CmFormatTextPrintJob::GetMargins (QSize page)
{
    const CmFormatTextSettings& settings = options_.settings;
    if (!settings.usesMargins)
        return {};
    return {dotsOf (settings.left, page.width ()), dotsOf (settings.top, page.height ()),
            dotsOf (settings.right, page.width ()), dotsOf (settings.bottom, page.height ())};
}

bool CmFormatTextPrintJob::PrintBody ()
{
    CmFormatTextPrintUnit unit (*this, source_.face, source_.points, options_.header, options_.footer);
    return unit.PrintDocument (source_.markup, options_.settings.isBlackAndWhite, options_.engine, Owner ());
}

bool PrintFormatText (QWidget* owner, const CwFormatText& text, CmFormatTextPrintOptions options)
{
    if (!platform::printersAnswer ())
        return CuFail (12265, {"Der Druckserver antwortet nicht.", "The print server does not answer."});
    CmFormatTextPrintJob job (owner, text, std::move (options));
    return job.Print () != GPrintJob::Result::Failed;
}
