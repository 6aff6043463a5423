// The pages of a printed document.
#pragma once

#include "formattext/CwFormatText.h"
#include "ui/printing/GPrintUnit.h"

class CmFormatTextPrintUnit : public GPrintUnit
{
public:
    CmFormatTextPrintUnit (GPrintJob& job, std::string face, int points, std::string header, std::string footer);

    bool PrintDocument (const std::string& markup, bool isBlackAndWhite, CwScript* engine, QWidget* owner);

    // The pattern with all that the placeholders stand for; nothing where there is nothing to print.
    std::optional<std::string> ExpandPlaceholders (std::string_view pattern, bool isHeader) const;

protected:
    void DefineColumns () override;
    Fonts CreateFonts () override;
    void PrintHeader () override;
    void PrintFooter () override;

private:
    bool Fit (CwFormatText& text, CwFormatText::Source source, QWidget* owner) const;

    const std::string face_, headerPattern_, footerPattern_;
    const int points_;
};
