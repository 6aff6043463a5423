// Reads text files line by line, whatever they are written in, as texts of the program.
//
// A line ends at CR, LF, CR LF or the end of the file. Tabs become blanks up to the next third column, and blanks at the
// end of a line are dropped. What cannot be read is an error with its line and column, never a line left out.
#pragma once

#include "files/CuFileB.h"
#include "files/CuTextEncoding.h"

#include <cstdint>
#include <string>
#include <string_view>

class CuFileIn
{
public:
    CuFileIn () = default;
    ~CuFileIn ();
    CuFileIn (const CuFileIn&) = delete;
    CuFileIn& operator= (const CuFileIn&) = delete;

    // Characters that code page 1252 lacks become "?" instead of an error. To be set before opening.
    void SetLenient (bool on) noexcept { isLenient_ = on; }

    bool Open (std::string_view name);
    bool Close ();

    // False at the end of the file, and after an error.
    bool ReadLine ();
    bool HasFailed () const noexcept { return hasFailed_; }

    const std::string& Line () const noexcept { return line_; }
    std::uint64_t LineNumber () const noexcept { return lineNumber_; } // from 1

    // The part of the line that its reader has not consumed.
    std::string_view Current () const noexcept { return std::string_view (line_).substr (consumed_); }
    void Consume (std::size_t count) noexcept;
    void SkipSpaces () noexcept;

    // Default while no file is open.
    CuTextEncoding Encoding () const noexcept { return encoding_; }

private:
    CuFileB file_;
    std::string line_;
    std::size_t consumed_ = 0;
    std::uint64_t lineNumber_ = 0;
    CuTextEncoding encoding_ = CuTextEncoding::Default;
    bool isLenient_ = false, hasFailed_ = false;
};
