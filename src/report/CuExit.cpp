#include "report/CuExit.h"

#include "base/CuText.h"
#include "platform/desktop/guiThread.h"
#include "platform/files/output.h"
#include "platform/memory.h"
#include "platform/names.h"
#include "platform/programs/process.h"
#include "platform/signals.h"

#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>
#include <thread>

namespace
{
constexpr std::uint32_t outOfMemory = 200;

// What the host's allocator refused; the handler is not told.
constinit thread_local std::size_t refused = 0;

// Room for what is still done at the exit.
std::unique_ptr<char[]> reserve;

// True for the first thread that comes; the others wait here for the end of the program. False when the first one
// comes again, since a destructor at the exit, or the last report itself, has failed too.
bool isFirst (std::atomic<std::thread::id>& first)
{
    const std::thread::id self = std::this_thread::get_id ();
    std::thread::id known;
    if (first.compare_exchange_strong (known, self))
        return true;
    if (known != self)
        first.wait (known);
    return false;
}

std::atomic<bool> isExpected = false;

[[noreturn]] void end (std::uint32_t code)
{
    isExpected = true;
    static std::atomic<std::thread::id> first;
    if (!isFirst (first))
        std::_Exit (CuExitStatus (code));
    platform::tellExitCode (code);
    std::exit (CuExitStatus (code));
}

// The thread may have been in the middle of anything: a print, a window of the toolkit, a report. So this takes no
// memory and no lock, and looks at no switches. What is done at the exit does, and may have to wait for ever.
void reportOutOfMemory ()
{
    static std::atomic<std::thread::id> first;
    if (!isFirst (first))
        std::_Exit (outOfMemory);
    constexpr unsigned longestExit = 10; // seconds
    platform::endWithin (longestExit, outOfMemory);
    const bool isGerman = CuKnownLanguage () == CuGerman;
    char line[100], logLine[100];
    std::snprintf (line, sizeof line,
                   isGerman ? "Es steht kein dynamischer Speicher mehr zur Verf\xC3\xBCgung (%zu)!\n"
                            : "Out of memory (%zu)!\n",
                   refused);
    std::snprintf (logLine, sizeof logLine,
                   isGerman ? "Es steht kein dynamischer Speicher mehr zur Verfügung (%zu)!\r\n"
                            : "Out of memory (%zu)!\r\n",
                   refused);
    platform::printLastLine (line, logLine);
    reserve.reset ();
    CuExit (outOfMemory);
}

// How all memory of the program is asked for.
template <class Take>
void* take (std::size_t size, Take takeFromHost)
{
    while (true)
    {
        if (void* const block = takeFromHost ())
            return block;
        const std::new_handler handler = std::get_new_handler ();
        if (!handler || platform::LargeBlocksMayFail::holdsFor (size))
            throw std::bad_alloc ();
        refused = size;
        handler ();
    }
}
}

void CuExit (std::uint32_t code)
{
    platform::leaveToGui ([code] { end (code); });
    end (code);
}

void CuExplainExit ()
{
    // What belongs to the thread goes first. The statics stay: others may still be copying files with them.
    struct Explainer
    {
        ~Explainer ()
        {
            if (isExpected)
                return;
            const std::string text = platform::toHostText (
                CuPickText ({"Die Anzeige ist nicht mehr da. Das Programm wurde deshalb beendet.\n",
                             "The display has gone. That is why the program has ended.\n"}));
            std::fwrite (text.data (), 1, text.size (), stderr);
            std::quick_exit (1);
        }
    };
    thread_local const Explainer explainer;
}

void CuExpectExit () noexcept
{
    isExpected = true;
}

void CuEndWhenOutOfMemory () noexcept
{
    std::set_new_handler (
        []
        {
            std::fputs ("Velantis: Out of memory!\n", stderr);
            std::_Exit (outOfMemory);
        });
}

void CuReportWhenOutOfMemory ()
{
    reserve = std::make_unique_for_overwrite<char[]> (1 << 20);
    std::set_new_handler (reportOutOfMemory);
}

// The sanitizers have an allocator of their own.
#ifndef VELANTIS_SANITIZED
void* operator new (std::size_t size)
{
    return take (size, [size] { return std::malloc (size + (size == 0)); });
}

void* operator new (std::size_t size, std::align_val_t alignment)
{
    const auto step = static_cast<std::size_t> (alignment);
    return take (size, [=] { return std::aligned_alloc (step, (size + (size == 0) + step - 1) / step * step); });
}
#endif
