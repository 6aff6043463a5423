// Writes text files. Owners collect a text and flush it; what was not flushed is not written.
//
// A new file gets the encoding that was asked for, with its mark. Where none was asked for, and in a file that goes on,
// CuTextForm tells.
#pragma once

#include "base/CuStrBuf.h"
#include "files/CuFileB.h"
#include "files/CuTextForm.h"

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

    CuFileOut () = default;
    ~CuFileOut ();
    CuFileOut (const CuFileOut&) = delete;
    CuFileOut& operator= (const CuFileOut&) = delete;

    // Several programs append to the file at the same time, and none of them loses a line. To be set before opening.
    void SetSharedLog (bool on) noexcept { isSharedLog_ = on; }

    // The file whose place the new one will take: messages call it so. To be set before opening.
    void SetReplaced (std::string_view path) { replaced_ = path; }

    // What the file will begin with if it is new, as far as that tells its form. To be set before opening.
    void SetStart (std::string_view text) { start_ = text.substr (0, 2); }

    bool Open (std::string_view name, bool append = false, CuTextEncoding encoding = CuTextEncoding::Default);
    bool Open (std::string_view name, bool append, const CuTextForm& form); // of a new file

    // The text that the next Flush writes.
    CuStrVar& Pending () noexcept { return pending_; }

    // Line feeds become CR LF, unless the text has a CR already, or goes on in a file whose first line ends with a line
    // feed. Afterwards nothing is pending, even on a failure.
    bool Flush ();

    // Does not flush.
    bool Close ();

    bool HasLineFeeds () const noexcept { return form_.hasLineFeeds; } // and no CR before them
    bool HasFailed () const noexcept { return hasFailed_; }

private:
    bool OpenFile (std::string_view name, bool append);
    bool ReadForm (std::uint64_t size);
    void MakeMarkedFile (std::string_view name) const;
    std::optional<std::string> Encode ();
    bool FindLetters ();
    bool Settle (CuTextEncoding letters);

    CuFileB file_;
    CuStrVar pending_;
    CuTextForm form_;
    std::string replaced_, start_;
    bool isOpen_ = false, isContinued_ = false; // at the end of what is there
    bool hasLetters_ = false;                   // beyond ASCII, that were written since
    bool isSharedLog_ = false, hasFailed_ = false;
};
