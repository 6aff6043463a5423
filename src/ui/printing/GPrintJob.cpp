#include "ui/printing/GPrintJob.h"

#include "base/CuText.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/text.h"

#include <QDir>
#include <QPrintDialog>
#include <QPrinterInfo>

int GPrintDialog::DoModal ()
{
    if (QPrinterInfo::availablePrinterNames ().isEmpty () && printer_.outputFileName ().isEmpty ())
        printer_.setOutputFileName (QDir::home ().filePath (printer_.docName () + QStringLiteral (".pdf")));
    QPrintDialog dialog (&printer_, owner_);
    dialog.setWindowTitle (platform::toQt (CuPickText ({"Drucken", "Print"})));
    dialog.setOption (QAbstractPrintDialog::PrintPageRange, false);
    dialog.setOption (QAbstractPrintDialog::PrintSelection, false);
    dialog.setOption (QAbstractPrintDialog::PrintCurrentPage, false);
    return dialog.exec () == QDialog::Accepted ? UiDialog::Ok : UiDialog::Cancel;
}

int GBogusPrintDialog::DoModal ()
{
    return UiDialog::Ok;
}

GPrintJob::GPrintJob (QWidget* owner, std::string_view title) : owner_ (owner), printer_ (QPrinter::HighResolution)
{
    printer_.setDocName (platform::toQt (title));
    printer_.setCreator (platform::toQt ("Velantis"));
}

GPrintJob::~GPrintJob ()
{
    painter_.end (); // before the printer goes
}

std::unique_ptr<GPrintDialog> GPrintJob::GetPrintDialog (QPrinter& printer)
{
    return std::make_unique<GPrintDialog> (printer, owner_);
}

GPrintJob::Result GPrintJob::Print ()
{
    if (GetPrintDialog (printer_)->DoModal () != UiDialog::Ok)
        return Result::Cancelled;
    const QSize page = printer_.pageLayout ().paintRectPixels (printer_.resolution ()).size ();
    if (!printer_.isValid () || page.isEmpty ())
        return Result::Failed;
    const QMargins margins = GetMargins (page);
    area_ = QRect (QPoint (), page).marginsRemoved (margins).normalized ();

    const bool isPrinted = PrintBody ();
    if (!painter_.isActive ())
        return Result::Failed; // not one page
    if (!isPrinted)
        printer_.abort ();
    return painter_.end () && isPrinted && printer_.printerState () != QPrinter::Error ? Result::Printed
                                                                                       : Result::Failed;
}

bool GPrintJob::StartPage ()
{
    ++pages_;
    return pages_ == 1 ? painter_.begin (&printer_) : printer_.newPage ();
}
