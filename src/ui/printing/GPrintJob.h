// Prints one document: asks for the printer, knows the pages and their margins, and begins and ends them.
//
// All lengths are dots of the printer. Nothing reaches the printer before the first page begins, so a job that finds
// out that it cannot print leaves no empty sheet.
#pragma once

#include "files/CuFileB.h"
#include "platform/files/newFile.h"

#include <QMargins>
#include <QPainter>
#include <QPicture>
#include <QPrinter>
#include <QRect>

#include <memory>
#include <string>
#include <string_view>

class QWidget;

// Lets the user choose the printer and its settings.
class GPrintDialog
{
public:
    explicit GPrintDialog (QPrinter& printer, QWidget* owner = nullptr) : printer_ (printer), owner_ (owner) {}
    virtual ~GPrintDialog () = default;

    virtual int DoModal (); // UiDialog::Ok or UiDialog::Cancel

protected:
    QPrinter& printer_;
    QWidget* owner_;
};

// Takes the printer as it is, the usual one unless the caller has chosen another, and shows no window.
class GBogusPrintDialog : public GPrintDialog
{
public:
    using GPrintDialog::GPrintDialog;
    int DoModal () override;
};

class GPrintJob
{
public:
    enum class Result
    {
        Printed,
        Cancelled,
        Failed
    };

    explicit GPrintJob (QWidget* owner, std::string_view title);
    virtual ~GPrintJob ();
    GPrintJob (const GPrintJob&) = delete;
    GPrintJob& operator= (const GPrintJob&) = delete;

    Result Print ();

    // What the margins leave of the page, whose corner is at 0, 0.
    const QRect& Area () const noexcept { return area_; }
    int Dpi () const { return printer_.logicalDpiY (); }
    int DpiX () const { return printer_.logicalDpiX (); }
    QPainter& Painter () noexcept { return isSkipped_ ? nowhere_ : painter_; }

    // False where the printer does not take the page; then there is nothing more to print.
    bool StartPage ();
    int PageNumber () const noexcept { return pages_; } // from 1

protected:
    virtual std::unique_ptr<GPrintDialog> GetPrintDialog (QPrinter& printer);
    virtual QMargins GetMargins (QSize) { return {}; }
    virtual bool PrintBody () = 0;

    QWidget* Owner () const noexcept { return owner_; }

private:
    bool BeginFile ();
    bool OpenWritten (CuFileB& output) const;
    bool IsTaken () const;
    bool CompleteFile ();
    bool Fail () const;
    bool FailPrinter () const;

    QWidget* owner_;
    std::string file_; // empty: a printer
    platform::NewFile fresh_;
    QPrinter printer_;
    QPainter painter_;
    QPicture dropped_; // what stands on pages that nobody wants
    QPainter nowhere_;
    bool isSkipped_ = false;
    QRect area_;
    int pages_ = 0;
};
