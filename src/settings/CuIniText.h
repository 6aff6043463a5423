// The lines of an INI file as they stand there, in whatever letters it is written.
//
// Lines stay bytes of the file: whoever looks for one reads few of them as texts, and whoever changes one leaves the
// others alone.
#pragma once

#include "files/CuTextForm.h"

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CuIniText
{
public:
    using Lines = std::vector<std::string_view>;

    CuIniText () = default;
    CuIniText (const CuIniText&) = delete;
    CuIniText& operator= (const CuIniText&) = delete;

    bool Load (std::string_view name);
    void Create (std::string_view name); // for a file that is not there yet
    bool Save (const Lines& lines);

    // Moves to the next line; false behind the last one.
    bool Next ();
    void Rewind () noexcept { next_ = 0; }

    // Goes on to the next line that begins with "[".
    bool NextHeader ();

    // Without the blanks at its start.
    std::string_view Line () const noexcept { return line_; }
    Lines AllLines ();

    // A line, or a part of one, as a text of the program, until the next call. What is no valid text becomes a
    // character that none has.
    std::string_view Read (std::string_view part);

    // A text of its own; nothing, and the reason among the messages, where it is no valid one.
    std::optional<std::string> ReadExactly (std::string_view part);

    // A text as the file has it.
    std::string Write (std::string_view text);

private:
    void SetForm (const CuTextForm& form);
    CuTextEncoding Letters ();
    std::string_view AsItStands (std::string_view line) const;

    std::string name_, bytes_; // without a mark; UTF-8 for a file in UTF-16
    CuTextForm form_;
    CuTextEncoding letters_ = CuTextEncoding::Default; // of the bytes; found out when one beyond ASCII matters
    std::size_t next_ = 0;
    std::string_view line_;
    std::string read_;
};
