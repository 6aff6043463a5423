#include "ui/printing/GPrintJob.h"

#include "base/CuFail.h"
#include "files/CuFileB.h"
#include "files/CuPath.h"
#include "platform/names.h"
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
    dialog.setOption (QAbstractPrintDialog::PrintPageRange, true);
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
    {
        CuFail (12265, {"Der Drucker \"[*]\" ist nicht bereit.", "The printer \"[*]\" is not ready."},
                platform::fromQt (printer_.printerName ()));
        return Result::Failed;
    }
    const QMargins margins = GetMargins (page);
    area_ = QRect (QPoint (), page).marginsRemoved (margins).normalized ();

    const bool isPrinted = PrintBody ();
    if (!painter_.isActive ())
    {
        if (isPrinted)
            CuFail (12265, {"Der Text hat keine der gewünschten Seiten.", "The text has none of the wanted pages."});
        return Result::Failed;
    }
    if (!isPrinted)
        printer_.abort ();
    const bool isTaken = painter_.end () && printer_.printerState () != QPrinter::Error && IsFileWhole ();
    return isPrinted && (isTaken || Fail ()) ? Result::Printed : Result::Failed;
}

bool GPrintJob::StartPage ()
{
    ++pages_;
    isSkipped_ = printer_.printRange () == QPrinter::PageRange &&
                 (pages_ < printer_.fromPage () || pages_ > printer_.toPage ());
    if (isSkipped_)
    {
        nowhere_.end ();
        return nowhere_.begin (&dropped_);
    }
    return (painter_.isActive () ? printer_.newPage () : painter_.begin (&printer_)) || Fail ();
}

std::string GPrintJob::File () const
{
    return CuPath::FromHostForm (platform::fromHostName (printer_.outputFileName ().toStdString ()));
}

// The toolkit does not notice a full disk.
bool GPrintJob::IsFileWhole () const
{
    if (File ().empty ())
        return true;
    constexpr std::string_view end = "%%EOF\n";
    const CuMsgSuppress quiet;
    CuFileB output;
    return output.Open (File ()) && output.Seek (-std::ssize (end), platform::Origin::End) &&
           output.ReadAlloc (end.size ()) == end;
}

// The toolkit does not say why a file cannot be written. Whoever writes there next learns it.
bool GPrintJob::Fail () const
{
    const std::string more (0x10000, '\0');
    CuFileB output;
    if (!File ().empty () && output.Open (File (), CuFileBOpenArgs::Append) && output.Write (more))
        output.Close ();
    return false;
}
