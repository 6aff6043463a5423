// The program's standard output.
//
// Somebody may follow a long run in a file or a pipe, so what is printed goes out at once. To hand a line over takes
// the host longer than a script needs for the next one, though: lines that follow within a few milliseconds wait for
// each other, no longer than that, and never past a point where somebody could miss them. That is when another program
// starts, when an error is printed, when the place where the lines go is opened as a file, and at the end. On a
// terminal no line waits.
#pragma once

#include "platform/error.h"

#include <string>
#include <string_view>

namespace platform
{
struct HostInfo;

// A text of the program in the host's encoding. Names of files may hold characters that control a terminal, by which
// somebody else could clear it or worse: there they are question marks, and so are all such characters among the
// errors.
enum class PrintTarget
{
    Output,
    Errors
};
std::string printableText (std::string_view text, PrintTarget target);

// In the host's encoding.
void printOutput (std::string_view text);

// Passes on what waits. Gives the reason why a part of the output is missing, as on a full disk: the first failure. A
// reader who has gone misses nothing, nor does somebody who started the program without an output.
ErrorCode flushOutput ();

// Whether something is yet to be passed on.
bool isOutputWaiting ();

// For a program that may neither take memory nor wait for a lock: one line on the standard error output, in the host's
// encoding, and the same at the end of the log, if one has been named.
void printLastLine (std::string_view line, std::string_view logLine) noexcept;
void nameLastLog (std::string_view hostPath) noexcept;

// For whoever opens a file: true if it is the output itself. From then on everything gets there in the order in which
// it was written. What has been asked about the file before is old.
bool noteOpened (const HostInfo& file);

// Whether a path of the host is, also behind links, one of its names for what this program has open: /dev/stdout,
// /dev/fd/3. What is written there comes behind the rest, and nothing takes its place.
bool namesHandle (const std::string& host);

// The stream that "/dev/stdin", "/dev/stdout" or "/dev/stderr" names, as the program was given it: by these names the
// host opens neither the journal of a service nor what belongs to a user who has started the program as another one.
// -1 for all other paths, which leaves errno.
int copyStream (const std::string& host);

// Standard streams that the program was started without lead nowhere from now on. Else the first files that it opens
// would take their places, and get what is printed. A handle stays free for libraries that are read late. To be called
// once, at the start.
void openMissingStreams () noexcept;
}
