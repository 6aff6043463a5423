// Prints formatted text on pages with a header and a footer.
//
// These are patterns with placeholders: {\d} and {\ds} for the date, long and short, {\t} for the time, {\p} for the
// page, {\dom} and {\usr} for the user. {\c} centres the rest of a line, {\r} puts it to the right, {\n} begins the
// second line, and {\def} is the usual header or footer.
#pragma once

#include "formattext/CmFormatTextSettings.h"
#include "formattext/CwFormatText.h"
#include "ui/printing/GPrintJob.h"

#include <string>

class CwScript;

struct CmFormatTextPrintOptions
{
    std::string header, footer; // empty: none
    CmFormatTextSettings settings;
    CwScript* engine = nullptr;
};

class CmFormatTextPrintJob : public GPrintJob
{
public:
    CmFormatTextPrintJob (QWidget* owner, const CwFormatText& text, CmFormatTextPrintOptions options);

protected:
    QMargins GetMargins (QSize page) override;
    bool PrintBody () override;

private:
    const CwFormatText::Source source_; // a handler may show another text while the user chooses a printer
    const CmFormatTextPrintOptions options_;
};

// Asks for the printer first; who cancels has not failed. False after a message.
bool PrintFormatText (QWidget* owner, const CwFormatText& text, CmFormatTextPrintOptions options);
