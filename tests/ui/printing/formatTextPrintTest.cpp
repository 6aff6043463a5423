/*
 * Drives print jobs to the end without a person at the dialog and checks what reaches the paper. A
 * job class overrides GetPrintDialog, sets the QPrinter up there for a file or a printer name, and
 * returns a bogus dialog, after which Print produces its result. The tests then look at the
 * written PDF, at the result and at the error details that the job left in CuThreadContext. That
 * error state outlives the job, so tests that provoke a failure clear it before they end. Page
 * breaking, button drawing and line parsing are tested below the level of a job.
 */
#include "ui/printing/CmFormatTextPrintJob.h"

#include "base/CuFail.h"
#include "driver/UiDriver.h"
#include "formattext/CwFormatPages.h"
#include "ui/printing/GPrintTextLineParser.h"
#include "ui/printing/GPrintUnit.h"

#include "fileSizeLimit.h"
#include "silentServer.h"

#include <QPainter>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <thread>

namespace
{
// Knows one printer, and has nothing but its name to say to a document.
class PrintServer : public SilentServer
{
public:
    // The base class is constructed before thread_, so the socket is there when Serve begins to
    // accept on it.
    PrintServer () : thread_ ([this] { Serve (); }) {}
    ~PrintServer ()
    {
        // Shutting the socket down makes a blocked accept fail, which ends the loop in Serve.
        // Without it, join would wait forever.
        shutdown (socket_, SHUT_RDWR);
        thread_.join ();
    }

private:
    void Serve () const
    {
        using namespace std::literals;
        // The suffix sv keeps the embedded zero bytes, at which a plain C string would end.
        // Content-Length counts what follows the blank line: 9 + 28 + 34 + 23 + 23 = 117, so
        // another printer name changes it. The literals are split after \x12 and \x1B because the
        // "a" that follows would be read as one more hex digit.
        constexpr std::string_view answer = "HTTP/1.1 200 OK\r\nConnection: close\r\nContent-Length: 117\r\n\r\n"
                                            "\2\0\0\0\0\0\0\1\1"
                                            "\x47\0\x12"
                                            "attributes-charset\0\5utf-8"
                                            "\x48\0\x1B"
                                            "attributes-natural-language\0\2en"
                                            "\4\x42\0\x0C"
                                            "printer-name\0\5Laser"
                                            "\x41\0\x0C"
                                            "printer-info\0\5Laser\3"sv;
        // The close stands in the loop's last clause so that continue closes the client as well.
        for (int client; (client = accept (socket_, nullptr, nullptr)) >= 0; close (client))
        {
            const timeval patience {.tv_sec = 1, .tv_usec = 0}; // some connections are opened for later
            // Clients are served one after the other. A connection that sends nothing would hold
            // up the rest, so recv gives up after a second.
            setsockopt (client, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
            std::string request;
            // Reads byte by byte, so that it stops exactly where the condition becomes true and
            // takes nothing of the body along with the header. The end of the connection or the
            // timeout ends it too.
            const auto read = [&] (const auto& isWhole)
            {
                for (char c = 0; !isWhole () && recv (client, &c, 1, 0) == 1;)
                    request += c;
            };
            read ([&] { return request.ends_with ("\r\n\r\n"); });
            constexpr std::string_view length = "Content-Length: ", goOn = "HTTP/1.1 100 Continue\r\n\r\n";
            const std::size_t at = request.find (length);
            if (at == request.npos)
                continue;
            // The size of the header plus that of the body. stoul stops at the line end behind the
            // number.
            const std::size_t whole = request.size () + std::stoul (request.substr (at + length.size ()));
            // Sent unasked, since a client that announces its body with "Expect: 100-continue" may
            // hold it back until this arrives.
            send (client, goOn.data (), goOn.size (), MSG_NOSIGNAL);
            read ([&] { return request.size () == whole; });
            send (client, answer.data (), answer.size (), MSG_NOSIGNAL);
        }
    }

    std::thread thread_;
};

// Prints into a file and asks nobody.
class FileJob : public CmFormatTextPrintJob
{
public:
    FileJob (const CwFormatText& text, CmFormatTextPrintOptions options, QString file)
        : CmFormatTextPrintJob (nullptr, text, std::move (options)), file_ (std::move (file))
    {
    }

    int from = 0, to = 0; // 0: all pages

protected:
    // The printer is set up before the dialog is built on it, in place of what a person would have
    // chosen. With from at 0 no range is set.
    std::unique_ptr<GPrintDialog> GetPrintDialog (QPrinter& printer) override
    {
        printer.setOutputFileName (file_);
        if (from > 0)
        {
            printer.setPrintRange (QPrinter::PageRange);
            printer.setFromTo (from, to);
        }
        return std::make_unique<GBogusPrintDialog> (printer);
    }

private:
    const QString file_;
};

// Each line yields two texts, a label and a content. The font size runs from 8 to 16 and starts
// again after nine lines, so the line heights differ and page ends do not fall into a regular
// pattern. EXPECT is used because ASSERT needs a function that returns void.
CwFormatText document (int lines)
{
    std::string markup = "<text>";
    for (int i = 0; i < lines; ++i)
        markup += "<block><column breaklines='n'><p>Zeile " + std::to_string (i) + "</p></column><column bg='" +
                  (i % 2 ? "Yellow" : "White") + "'><p fontsize='" + std::to_string (8 + i % 9) +
                  "'>Der Inhalt</p></column></block>";
    CwFormatText text;
    EXPECT_TRUE (text.Parse ({.markup = markup + "</text>", .points = 10}));
    return text;
}
}

TEST (FormatTextPages, cutNoLine)
{
    const UiDriver user;
    std::string lines;
    for (int i = 0; i < 200; ++i)
        lines += "<p>Zeile</p>";
    // Both documents hold 400 texts: 200 rows of two, and two columns of 200 paragraphs. In the
    // second, the lines of a block must be parted between pages, not just the blocks.
    CwFormatText rows = document (200), columns;
    ASSERT_TRUE (columns.Parse ({.markup = "<text><block><column fixed='99'>" + lines + "</column><column>" + lines +
                                           "</column></block></text>",
                                 .points = 10}));
    for (CwFormatText* const text : {&rows, &columns})
        for (const int height : {500, 503, 506, 509}) // pages end elsewhere in their last lines
        {
            const QSize size = text->Layout (400);
            const std::vector<CwFormatPage> pages = CwBreakPages (*text, height);
            // A page that ends early to spare a line only adds to the number of pages, so the
            // total height divided by the page height, rounded down, is the least there can be.
            EXPECT_GE (pages.size (), static_cast<std::size_t> (size.height () / height));
            std::size_t texts = 0;
            for (const CwFormatPage& page : pages)
                for (const CwFormatElement* const element : page.elements)
                    if (!element->text.empty ())
                    {
                        ++texts;
                        EXPECT_GE (element->place.y (), page.top);
                        EXPECT_LE (element->Bottom (), page.top + height);
                    }
            // Fewer would mean that a text was lost between two pages, more that one was put on
            // both.
            EXPECT_EQ (texts, 400u);
        }
}

TEST (FormatTextPrint, makesPages)
{
    const UiDriver user;
    const QTemporaryDir folder;
    const QString file = folder.filePath (QStringLiteral ("page.pdf"));
    const CwFormatText text = document (150);
    EXPECT_EQ (FileJob (text, {.header = "{\\def}", .footer = "{\\def}"}, file).Print (), GPrintJob::Result::Printed);
    EXPECT_GT (std::filesystem::file_size (file.toStdString ()), 5000u);
    // Prints the given range over the same file and returns the number of pages that the PDF
    // itself states.
    const auto countPages = [&] (int from, int to)
    {
        CwFormatText shown = document (150);
        FileJob job (shown, {}, file);
        shown.Reset (); // what was to be seen is printed
        job.from = from;
        job.to = to;
        EXPECT_EQ (job.Print (), GPrintJob::Result::Printed);
        std::ifstream printed (file.toStdString (), std::ios::binary);
        const std::string data {std::istreambuf_iterator<char> (printed), {}};
        // The page tree of a PDF gives its number of pages after "/Count ", which is 7 characters
        // long. stoi stops at the first character that is no digit. Without the entry the result
        // is 0, which fails the comparison.
        const std::size_t count = data.find ("/Count ");
        return count == data.npos ? 0 : std::stoi (data.substr (count + 7));
    };
    EXPECT_EQ (countPages (0, 0), 4);
    // Both ends of the range are printed: 2 and 3 make two pages.
    EXPECT_EQ (countPages (2, 3), 2);
    // Keeps a copy for somebody who wants to look at it. It is the last print, so it has pages 2
    // and 3 alone.
    if (const char* const copy = std::getenv ("VELANTIS_PRINTED"))
        std::filesystem::copy_file (file.toStdString (), copy, std::filesystem::copy_options::overwrite_existing);
}

TEST (FormatTextPrint, saysWhatItCannotPrint)
{
    const UiDriver user;
    CuSetLanguage (CuEnglish);
    const QTemporaryDir folder;
    const CwFormatText text = document (1);
    // On Linux this device can be opened, but writing to it fails for lack of space. The missing
    // folder below fails already when the file is opened.
    EXPECT_EQ (FileJob (text, {}, QStringLiteral ("/dev/full")).Print (), GPrintJob::Result::Failed);
    EXPECT_NE (CuThreadContext::Get ().details.Peek ().find ("full"), std::string_view::npos); // and why
    EXPECT_EQ (FileJob (text, {}, folder.filePath (QStringLiteral ("missing/page.pdf"))).Print (),
               GPrintJob::Result::Failed);

    // A line that is a little too wide is offered in smaller letters.
    CwFormatText wide;
    ASSERT_TRUE (wide.Parse ({.markup = "<text><block><column breaklines='n'><p>" + std::string (105, 'x') +
                                        "</p></column></block></text>",
                              .points = 10}));
    const QString file = folder.filePath (QStringLiteral ("page.pdf"));
    // The answer has to be registered before Print, because the box comes up while Print is
    // running.
    user.expect ("Velantis",
                 [] (UiWindow& box)
                 {
                     EXPECT_TRUE (box.shows ("scaled down by"));
                     box.press ("Cancel");
                 });
    EXPECT_EQ (FileJob (wide, {}, file).Print (), GPrintJob::Result::Failed);
    EXPECT_EQ (CuThreadContext::Get ().messageId, 12265);
    // Refusing the smaller letters must leave no file behind, not even an empty one.
    EXPECT_FALSE (std::filesystem::exists (file.toStdString ()));
    user.expect ("Velantis", [] (UiWindow& box) { box.press ("Use smaller font"); });
    EXPECT_EQ (FileJob (wide, {}, file).Print (), GPrintJob::Result::Printed);
    CuMsgLines::ClearError ();

    // What was printed before is worth more than half of the new.
    const auto before = std::filesystem::file_size (file.toStdString ());
    {
        // makesPages shows that 150 lines, there with header and footer, take more than 5000
        // bytes, so this job breaks off in the middle of writing. The block keeps the limit to
        // this one job.
        const FileSizeLimit limit (5000);
        EXPECT_EQ (FileJob (document (150), {}, file).Print (), GPrintJob::Result::Failed);
    }
    EXPECT_NE (CuThreadContext::Get ().details.Peek ().find ("page.pdf"), std::string_view::npos);
    // The file still has the size of the earlier print, so the failed job has not replaced or
    // shortened it.
    EXPECT_EQ (std::filesystem::file_size (file.toStdString ()), before);
    CuMsgLines::ClearError ();
}

TEST (FormatTextPrint, saysThatAPrinterTakesNothing)
{
    const UiDriver user;
    CuSetLanguage (CuEnglish);
    const PrintServer server;
    // Sends the CUPS client library to the server above, which must therefore exist first to know
    // its port.
    setenv ("CUPS_SERVER", ("127.0.0.1:" + std::to_string (server.port)).c_str (), 1);
    class Job : public CmFormatTextPrintJob
    {
    public:
        using CmFormatTextPrintJob::CmFormatTextPrintJob;

    protected:
        std::unique_ptr<GPrintDialog> GetPrintDialog (QPrinter& printer) override
        {
            // A printer name in place of a file name makes the job ask the print server about this
            // printer.
            printer.setPrinterName (QStringLiteral ("Laser"));
            return std::make_unique<GBogusPrintDialog> (printer);
        }
    };
    EXPECT_EQ (Job (nullptr, document (1), {}).Print (), GPrintJob::Result::Failed);
    EXPECT_NE (CuThreadContext::Get ().details.Peek ().find ("\"Laser\" is not ready"), std::string_view::npos);
    CuMsgLines::ClearError ();
}

TEST (FormatTextPrint, followsNoLinkOfAnotherUser)
{
    constexpr uid_t other = 65534;
    const UiDriver user;
    const QTemporaryDir folder;
    const std::string file = folder.filePath (QStringLiteral ("secret")).toStdString (),
                      link = folder.filePath (QStringLiteral ("page.pdf")).toStdString ();
    // The stream is a temporary that is closed at the end of the statement, so the six bytes are
    // in the file before the link is made.
    std::ofstream (file) << "secret";
    std::filesystem::create_symlink (file, link);
    // lchown changes the owner of the link itself, where chown would change the file it points to.
    // Giving it away needs privileges, so the test is skipped for ordinary users.
    if (lchown (link.c_str (), other, other) != 0)
        GTEST_SKIP () << "only the administrator could do harm";
    EXPECT_EQ (FileJob (document (1), {}, QString::fromStdString (link)).Print (), GPrintJob::Result::Failed);
    // Six bytes are the length of "secret": the job has not written through the link.
    EXPECT_EQ (std::filesystem::file_size (file), 6u);
    CuMsgLines::ClearError ();
}

TEST (FormatTextPrint, drawsTheBordersOfButtons)
{
    const UiDriver user;
    // 3780 dots per meter are about 96 per inch, so the paper has four times that, in line with
    // the scale given to Parse.
    constexpr int scale = 4, dotsPerMeter = 3780 * scale;
    CwFormatText text;
    ASSERT_TRUE (text.Parse (
        {.markup = "<text><block><column><p><button id='a' minwidth='80'>a</button></p></column></block></text>",
         .points = 10,
         .scale = {scale, scale}}));
    QImage paper (text.Layout (100 * scale), QImage::Format_RGB32);
    paper.setDotsPerMeterX (dotsPerMeter);
    paper.setDotsPerMeterY (dotsPerMeter);
    // A new QImage has undefined pixels, which could count as dark below.
    paper.fill (Qt::white);
    const CwFormatElement& button = *text.Hot (0);
    QPainter painter (&paper);
    button.Draw (painter, false, true);
    painter.end ();
    int dark = 0;
    // Goes down one column of pixels, 80 from the left edge, through the top quarter of the
    // button. A border one pixel wide at scale 1 should be about 4 dark pixels here; 3 are enough.
    for (int y = 0; y < button.place.height () / 4; ++y)
        dark += paper.pixelColor (button.place.x () + 20 * scale, button.place.y () + y).lightness () < 200;
    EXPECT_GE (dark, scale - 1) << "as wide as on the screen";
}

TEST (PrintTextLine, cutsAtItsMarks)
{
    // The literal is split because 7 and b are hex digits and would be taken into the escapes
    // before them.
    GPrintTextLineParser parser ("a\x1C\x1E"
                                 "7\n\x1F"
                                 "b\x1F\x1F");
    std::string pieces;
    while (const auto piece = parser.Next ())
        pieces += piece->text + std::to_string (static_cast<int> (piece->align)) + (piece->hasLeader ? "." : "") +
                  (piece->isNewLine ? "/" : "") + "|";
    // A piece is written as its text, the number of its alignment, "." for a leader and "/" for a
    // new line. "72.|" is thus the text 7 with alignment 2 and a leader. Of the two marks after b,
    // the first stays in the text.
    EXPECT_EQ (pieces, "a0|72.|b\x1F"
                       "1/|");
}

// A cell whose lines never fit does not print pages for ever.
TEST (PrintUnit, endsRowsThatHaveNoRoom)
{
    const UiDriver user;
    class Unit : public GPrintUnit
    {
    public:
        using GPrintUnit::GPrintUnit;
        // Read by CreateFonts, so it has to be set before Prepare.
        int height = 0;

    protected:
        void DefineColumns () override
        {
            AddColumn (0, "Name", 0.1);
            LayoutColumns ();
        }
        Fonts CreateFonts () override
        {
            const QFont small = platform::fontFrom ({"Arial", 50});
            return {platform::fontFrom ({"Arial", height}), small, small, small};
        }
    };
    class Job : public GPrintJob
    {
    public:
        Job (QString file, int height) : GPrintJob (nullptr, "test"), file_ (std::move (file)), height_ (height) {}

    protected:
        std::unique_ptr<GPrintDialog> GetPrintDialog (QPrinter& printer) override
        {
            printer.setOutputFileName (file_);
            return std::make_unique<GBogusPrintDialog> (printer);
        }
        // Puts 500 words into one narrow wrapping cell, so that its row has to go on over further
        // pages.
        bool PrintBody () override
        {
            Unit unit (*this);
            unit.height = height_;
            unit.Prepare ();
            EXPECT_TRUE (unit.StartPage ());
            unit.PrintHeadingRow ();
            std::string text;
            for (int word = 0; word < 500; ++word)
                text += "word ";
            unit.PrintColumn (0, text, GPrintUnit::Overflow::Wrap);
            unit.EndRow (true);
            unit.EndPage ();
            return true;
        }

    private:
        const QString file_;
        const int height_;
    };
    const QTemporaryDir folder;
    const QString file = folder.filePath (QStringLiteral ("page.pdf"));
    // At 200 the cell must spread over several pages, at least 3. At 100000 the job must give up
    // after 2 pages at most. The upper bounds are what catches a row that never ends.
    for (const auto& [height, atLeast, atMost] : {std::tuple (200, 3, 100), std::tuple (100000, 1, 2)})
    {
        Job job (file, height);
        EXPECT_EQ (job.Print (), GPrintJob::Result::Printed);
        EXPECT_GE (job.PageNumber (), atLeast);
        EXPECT_LE (job.PageNumber (), atMost);
    }
}
