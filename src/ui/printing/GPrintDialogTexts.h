// The print dialog is the toolkit's, which speaks English only. While one of these is alive, it speaks the language of the
// program.
#pragma once

#include <QTranslator>

class GPrintDialogTexts : public QTranslator
{
public:
    GPrintDialogTexts ();
    ~GPrintDialogTexts () override;

    QString translate (const char* context, const char* text, const char* remark, int count) const override;
    bool isEmpty () const override { return false; }
};
