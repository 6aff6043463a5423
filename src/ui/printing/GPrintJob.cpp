/*
 * Takes a print job from the choice of the printer to the check that the output has arrived. Print
 * () shows the dialog, has BeginFile () divert file output to a passing file, works out the area
 * and lets the derived class draw in PrintBody (). That calls StartPage () for each page, and the
 * first wanted one activates painter_; an inactive painter_ afterwards therefore means that
 * nothing was begun. file_ keeps the name that was chosen, and fresh_ holds the passing file until
 * CompleteFile ().
 */
#include "ui/printing/GPrintJob.h"

#include "base/CuFail.h"
#include "files/CuFileTarget.h"
#include "files/CuPath.h"
#include "platform/names.h"
#include "platform/ui/UiDialog.h"
#include "platform/ui/printers.h"
#include "platform/ui/text.h"

#include <QDir>
#include <QPrintDialog>
#include <QPrinterInfo>

int GPrintDialog::DoModal ()
{
    // With no printer installed, the job becomes a PDF in the home directory, named after the
    // document; a file name that is already set stays.
    if (QPrinterInfo::availablePrinterNames ().isEmpty () && printer_.outputFileName ().isEmpty ())
        printer_.setOutputFileName (QDir::home ().filePath (printer_.docName () + QStringLiteral (".pdf")));
    QPrintDialog dialog (&printer_, owner_);
    dialog.setWindowTitle (platform::toQt (CuPickText ({"Drucken", "Print"})));
    // StartPage () carries out a page range. It knows no selection and no current page, so the
    // dialog must not offer them.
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

// Virtual so that a derived class can return a GBogusPrintDialog and print without asking.
std::unique_ptr<GPrintDialog> GPrintJob::GetPrintDialog (QPrinter& printer)
{
    return std::make_unique<GPrintDialog> (printer, owner_);
}

GPrintJob::Result GPrintJob::Print ()
{
    if (GetPrintDialog (printer_)->DoModal () != UiDialog::Ok)
        return Result::Cancelled;
    // Must come after the dialog, which may set the output file, and before the first page, with
    // which the toolkit opens it.
    if (!BeginFile ())
        return Result::Failed;
    const QSize page = printer_.pageLayout ().paintRectPixels (printer_.resolution ()).size ();
    if (!printer_.isValid () || page.isEmpty ())
    {
        FailPrinter ();
        return Result::Failed;
    }
    const QMargins margins = GetMargins (page);
    // Margins that exceed the page would leave a negative width or height; normalized () swaps the
    // edges then.
    area_ = QRect (QPoint (), page).marginsRemoved (margins).normalized ();

    const bool isPrinted = PrintBody ();
    // No page was begun. If the body is content all the same, its pages were all outside the
    // range, and only then is this message the right one.
    if (!painter_.isActive ())
    {
        if (isPrinted)
            CuFail (12265,
                    {"Der Text hat keine der gewünschten Seiten.", "The text has none of the requested pages."});
        return Result::Failed;
    }
    // Has to precede end (), which would otherwise finish the document and hand it over.
    if (!isPrinted)
        printer_.abort ();
    // end () writes the last of the document, so IsTaken () can look for its end only afterwards.
    const bool isTaken = painter_.end () && printer_.printerState () != QPrinter::Error && IsTaken ();
    // Fail () returns false and is there for its message. CompleteFile () comes last, so an
    // incomplete document never gets that far.
    return isPrinted && (isTaken || Fail ()) && (!fresh_ || CompleteFile ()) ? Result::Printed : Result::Failed;
}

bool GPrintJob::StartPage ()
{
    // Skipped pages count too. With a range of 3 to 4, pages 1 and 2 go to nowhere_, page 3 begins
    // the print, page 4 calls newPage () and page 5 is dropped again.
    ++pages_;
    isSkipped_ = printer_.printRange () == QPrinter::PageRange &&
                 (pages_ < printer_.fromPage () || pages_ > printer_.toPage ());
    if (isSkipped_)
    {
        // The painter may still be active from the skipped page before, and an active one cannot
        // begin again.
        nowhere_.end ();
        return nowhere_.begin (&dropped_);
    }
    return (painter_.isActive () ? printer_.newPage () : painter_.begin (&printer_)) || Fail ();
}

// The toolkit would empty a file before the first page. What has the name stays until all of the new one is there.
bool GPrintJob::BeginFile ()
{
    file_ = CuPath::FromHostForm (platform::fromHostName (printer_.outputFileName ().toStdString ()));
    // A printer or a stream has no file to replace, so fresh_ stays empty.
    if (file_.empty () || CuDrive::IsStream (file_))
        return true;
    const auto full = CuPath::FullPath (file_);
    if (!full)
        return false;
    fresh_ = platform::NewFile (*full);
    if (!fresh_)
        return CuFail (10301, CuCannotCreate, file_, CuSysError ());
    printer_.setOutputFileName (QString::fromStdString (fresh_.passingPath ()));
    return true;
}

bool GPrintJob::OpenWritten (CuFileB& output) const
{
    if (!fresh_)
        return output.Open (file_, CuFileBOpenArgs::ReadWrite);
    // The passing file is opened through fresh_, but goes by the name that was chosen.
    output.Take (fresh_.open (), file_);
    return output.IsOpen ();
}

// The toolkit notices neither a full disk nor a print server that refuses the document.
bool GPrintJob::IsTaken () const
{
    if (file_.empty ())
    {
        const std::string refusal = platform::printerRefusal ();
        return refusal.empty () || CuFail (12265, "[*]", refusal) || FailPrinter ();
    }
    // A PDF ends with this mark, so one that was cut short lacks it. Messages are held back
    // meanwhile, as Print () calls Fail () for them.
    constexpr std::string_view end = "%%EOF\n";
    const CuMsgSuppress quiet;
    CuFileB output;
    return OpenWritten (output) && output.Seek (-std::ssize (end), platform::Origin::End) &&
           output.ReadAlloc (end.size ()) == end;
}

bool GPrintJob::FailPrinter () const
{
    return CuFail (12265, {"Der Drucker \"[*]\" ist nicht bereit.", "The printer \"[*]\" is not ready."},
                   platform::fromQt (printer_.printerName ()));
}

bool GPrintJob::CompleteFile ()
{
    CuFileB output;
    // Flushed and closed first, so that a late write error still keeps complete () from being
    // called.
    return OpenWritten (output) && output.Flush () && output.Close () &&
           (fresh_.complete () || CuFail (10301, CuCannotCreate, file_, CuSysError ()));
}

// The toolkit does not say why a file cannot be written. Whoever writes there next learns it.
bool GPrintJob::Fail () const
{
    // Appends 64 KiB to provoke the error again, this time with messages on. The result is false
    // in every case, so that callers can write "|| Fail ()".
    const std::string more (0x10000, '\0');
    CuFileB output;
    if (!file_.empty () && OpenWritten (output) && output.Seek (0, platform::Origin::End) && output.Write (more))
        output.Close ();
    return false;
}
