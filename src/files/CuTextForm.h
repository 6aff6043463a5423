// How the text of a file is written, so that other programs of this host can read it and this one finds its own letters
// again. Whoever writes text files asks here.
//
// A file that is changed stays what it was. Without a mark, letters have to tell themselves what they are written in: a
// new file is in code page 1252, and in UTF-8 where it would read as others, or has letters that the code page lacks.
#pragma once

#include "files/CuTextEncoding.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct CuTextForm
{
    CuTextEncoding letters = CuTextEncoding::Default; // Default: there is nothing beyond ASCII yet
    bool isSettled = false;                           // by a mark, or because somebody wants it so
    bool hasMark = false;
    bool hasLineFeeds = false; // and no CR before them
    bool isOld = false;        // of a file that was there

    // Of a new file. Default stands for what scripts have chosen for the whole program.
    static CuTextForm New (CuTextEncoding wanted);

    // Of a file, as far as its start tells.
    static std::optional<CuTextForm> Of (std::string_view start, std::string_view name = {});

    // Where the first line goes on behind that start, the end of the file tells how its lines end.
    void FindLineEnds (CuFileB& file, std::uint64_t size, std::string_view start);

    // For a text that takes the place of a file, if there is one, and for which nobody wants an encoding.
    static CuTextForm ToReplace (std::string_view path);

    // The letters of a file without a mark are found out by looking at all of it. That is worth it only for a text
    // which has some.
    void FindLetters (const CuUnmarkedText& old);
    void FindLetters (std::string_view path);

    // What the first letters beyond ASCII are written in. Where lines end as this host's do, its programs expect UTF-8,
    // and many refuse the whole file for anything else.
    CuTextEncoding FirstLetters () const;

    // For a new file that begins with "#!", which tells the host who runs it: no mark may stand there, and no CR behind
    // the name. Gives whether it is one.
    bool SuitProgram (std::string_view text);

    std::string_view Mark () const;

    // All that a file with this text holds. Its line ends stay.
    std::string BytesOf (std::string text) const;
};

// Turns a text, or lines of it, into the bytes of a file.
class CuTextEncoder
{
public:
    CuTextEncoder (const CuTextForm& form, std::string_view text);

    CuTextEncoding Letters () const noexcept { return letters_; }
    bool IsUtf8Already () const noexcept { return isUtf8_; }
    std::string Encode (std::string text) const;

private:
    CuTextEncoding letters_;
    bool isUtf8_ = false; // scripts can convert texts themselves, and nothing is encoded twice
};
