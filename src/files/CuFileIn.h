// Reads text files line by line, whatever they are written in, as texts of the program.
//
// A line ends at CR, LF, CR LF or the end of the file. Tabs become blanks up to the next third column, and blanks at
// the end of a line are dropped. What cannot be read is an error with its line and column, never a line left out.
#pragma once

#include "files/CuFileB.h"
#include "files/CuTextEncoding.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

class CuFileIn
{
public:
    CuFileIn () = default;
    ~CuFileIn ();
    CuFileIn (const CuFileIn&) = delete;
    CuFileIn& operator= (const CuFileIn&) = delete;

    // Letters that code page 1252 lacks, and what is no valid text, become "?". To be set before opening.
    void SetLenient (bool on) noexcept { isLenient_ = on; }

    bool Open (std::string_view name);
    bool Close ();

    // False at the end of the file, and after an error.
    bool ReadLine ();
    bool HasFailed () const noexcept { return hasFailed_; }

    const std::string& Line () const noexcept { return line_; }
    std::uint64_t LineNumber () const noexcept { return lineNumber_; } // from 1
    std::uint64_t ExpectedLines () const noexcept;                     // of the whole file, if it goes on like this

    // The part of the line that its reader has not consumed.
    std::string_view Current () const noexcept { return std::string_view (line_).substr (consumed_); }
    void Consume (std::size_t count) noexcept;

    // Default while no file is open. In a file without a mark, Ansi until a letter beyond ASCII has been read.
    CuTextEncoding Encoding () const noexcept { return encoding_; }

private:
    bool Fill (std::size_t count);
    std::string_view Available () const noexcept { return std::string_view (buffer_).substr (position_); }
    bool HasSize () const noexcept { return size_ > 0; }
    bool IsLast (std::size_t length) const noexcept { return left_ == 0 && Available ().size () == length; }
    bool IsWide () const noexcept
    {
        return encoding_ == CuTextEncoding::Utf16Le || encoding_ == CuTextEncoding::Utf16Be;
    }

    std::size_t Column () const noexcept { return line_.size () - surplus_; }

    bool DetectEncoding ();
    bool LookAhead ();

    void AppendLetters ();
    void Append (char32_t character);
    char32_t UnitAt (std::size_t at) const noexcept; // of UTF-16
    bool SkipLineFeed ();
    std::optional<char32_t> NextCharacter ();
    std::optional<char32_t> NextByte ();
    std::optional<char32_t> NextUtf8 ();
    std::optional<char32_t> NextWide ();
    std::optional<char32_t> Take (char32_t character, std::size_t length) noexcept;
    std::optional<char32_t> NulByte (std::size_t length);
    std::optional<char32_t> Fail ();

    CuFileB file_;
    std::string buffer_; // the next part of the file, read from `position_` on
    std::size_t position_ = 0;
    std::uint64_t size_ = 0; // of the file; 0: some of the host do not know it, or can be read only once
    std::uint64_t left_ = 0; // so much of it is not in the buffer yet

    std::string line_;
    std::size_t consumed_ = 0;
    std::size_t surplus_ = 0; // letters that code page 1252 lacks take several bytes
    std::uint64_t lineNumber_ = 0;
    CuTextEncoding encoding_ = CuTextEncoding::Default;
    bool isEncodingKnown_ = false; // otherwise the first letter beyond ASCII decides
    bool isBehindReturn_ = false;  // a line feed that follows belongs to the line before
    bool isLenient_ = false, hasFailed_ = false, isAtEnd_ = false;
};
