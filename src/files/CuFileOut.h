// Writes text files. Owners collect a text and flush it; what was not flushed is not written.
//
// A new file gets the encoding that was asked for, with its mark; where none was, it is UTF-8 if its letters would read as
// others in code page 1252. A file that is appended to keeps its own, so that what is in it reads afterwards as it did
// before.
#pragma once

#include "base/CuStrBuf.h"
#include "files/CuFileB.h"
#include "files/CuTextEncoding.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class CuFileOut
{
public:
    // What CuTextEncoding::Default stands for; scripts change it for the whole program.
    static CuTextEncoding DefaultEncoding () noexcept;
    static void SetDefaultEncoding (CuTextEncoding encoding) noexcept;

    // A text as a new file in an encoding has it, with the mark. Its line feeds stay.
    static std::string BytesOf (std::string text, CuTextEncoding encoding);

    CuFileOut () = default;
    ~CuFileOut ();
    CuFileOut (const CuFileOut&) = delete;
    CuFileOut& operator= (const CuFileOut&) = delete;

    // Several programs append to the file at the same time, and none of them loses a line. To be set before opening.
    void SetSharedLog (bool on) noexcept { isSharedLog_ = on; }

    bool Open (std::string_view name, bool append = false, CuTextEncoding encoding = CuTextEncoding::Default);

    void ShowAs (std::string_view name) { file_.ShowAs (name); } // see CuFileB

    // The text that the next Flush writes.
    CuStrVar& Pending () noexcept { return pending_; }

    // Line feeds become CR LF, unless the text has a CR already, or goes on in a file whose first line ends with a line feed.
    // Afterwards nothing is pending, even on a failure.
    bool Flush ();

    // Does not flush.
    bool Close ();

    bool HasLineFeeds () const noexcept { return hasLineFeeds_; } // and no CR before them
    bool HasFailed () const noexcept { return hasFailed_; }
    CuTextEncoding Encoding () const noexcept { return encoding_; } // Default while no file is open

private:
    bool OpenFile (std::string_view name, bool append, bool isFree);
    bool DetectEncoding (std::uint64_t size);
    void MakeMarkedFile (std::string_view name) const;
    std::optional<std::string> Encode ();

    CuFileB file_;
    CuStrVar pending_;
    CuTextEncoding encoding_ = CuTextEncoding::Default;
    bool isUnmarked_ = false; // the encoding is known when there is a letter beyond ASCII to write
    bool hasLineFeeds_ = false;
    bool isSharedLog_ = false, hasFailed_ = false;
};
