// A file of bytes. It is read and written in exact amounts, and every failing call reports the file's name.
//
// A failure is remembered until the file is closed: Write and Seek fail from then on, so a writer may go on
// and look once, at the end.
#pragma once

#include "base/CuText.h"
#include "platform/files/files.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

// With the file's name and the reason.
inline constexpr CuText CuCannotCreate = {"Beim Neuerzeugen der Datei \"[*]\" ist ein Fehler aufgetreten: [*]",
                                          "Couldn't create the file \"[*]\": [*]"};

struct CuFileBOpenArgs
{
    enum Mode
    {
        Read,
        Create,   // empties a file that is there, makes the directories that are missing
        Append,   // at its end; made when it is missing
        ReadWrite // made when it is missing
    };

    std::string_view name;
    Mode mode = Read;

    // How often a failed attempt is repeated, and how many milliseconds later. With an error given, only that one is
    // worth another attempt.
    int retries = 0;
    std::uint32_t pause = 0;
    platform::ErrorCode retryError = platform::error::none;

    // For files to which several programs append: whatever is written goes behind what is there then.
    bool shared = false;

    // A new file is for its owner alone until its rights are set.
    bool isPrivate = false;

    // What is read goes on to where others may read it.
    bool isCopied = false;

    // A pipe is read, which may take until somebody writes to it.
    bool waits = true;
};

class CuFileB
{
public:
    CuFileB () = default;
    CuFileB (CuFileB&&) noexcept = default;
    CuFileB& operator= (CuFileB&&) noexcept = default;
    ~CuFileB () { Close (); }

    // Closes the file that is open first.
    bool Open (const CuFileBOpenArgs& args);
    bool Open (std::string_view name, CuFileBOpenArgs::Mode mode = CuFileBOpenArgs::Read)
    {
        return Open ({.name = name, .mode = mode});
    }

    // For reading, and reads what the file begins with; all of it when that is less than there is room for. Nothing
    // after a failure.
    std::optional<std::size_t> OpenAndRead (std::string_view name, std::span<char> start);

    // Goes on with a file that somebody else has opened, and that messages call by this name.
    void Take (platform::File file, std::string_view name);

    // Some hosts tell only here that earlier data could not be written.
    bool Close ();

    // All of it or a failure.
    bool Read (void* data, std::size_t size);
    bool Write (std::string_view data);

    // The same as a text of its own. The amount may come from the file itself: no more memory is taken than there is
    // data.
    std::optional<std::string> ReadAlloc (std::uint64_t size);

    // As much as there is; 0 at the end of the file.
    std::optional<std::size_t> ReadSome (void* data, std::size_t size);

    // Writes at the end of the file, where this one stands. What could be written in part only goes away again, unless
    // somebody else has written behind it: it would be glued to what comes next.
    bool Append (std::string_view data);

    bool Flush (); // down to the disk
    bool Seek (std::int64_t distance, platform::Origin origin = platform::Origin::Begin);
    std::optional<std::uint64_t> Tell ();
    std::optional<std::uint64_t> GetSize () const; // 0 also where the host does not know it

    // For a file that was just opened: how much there is to read. Where the host does not know, it is read for that.
    std::optional<std::uint64_t> MeasureSize ();

    bool IsOpen () const noexcept { return static_cast<bool> (file_); }
    const std::string& Name () const noexcept { return name_; } // as it was given

    // What messages call it from now on: a file that takes another one's place goes by the name of that.
    void ShowAs (std::string_view name) { name_ = name; }

    // For what only the platform can do with it.
    platform::File& Handle () noexcept { return file_; }

private:
    template <class... Arguments>
    bool Fail (int id, const CuText& pattern, const Arguments&... arguments);

    platform::File file_;
    std::string name_;
    bool atEnd_ = false, hasFailed_ = false;
};
