// Saving a whole file so that a full disk or a lost connection costs nothing: the old content stays until all of the
// new one is there.
#pragma once

#include "files/CuFileB.h"
#include "files/CuTextEncoding.h"
#include "platform/files/newFile.h"
#include "platform/files/plainContent.h"

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace CuFile
{
// Not there for certain, and not merely out of reach: only then may somebody begin with an empty one.
bool IsMissing (std::string_view path);

// Makes the file, and the directories above it, where they are missing. Waits a while for others who have it open.
bool ReplaceContent (std::string_view path, std::string_view bytes, platform::Flush flush = platform::Flush::Always);

// A text with line feeds, written as CuTextForm tells.
bool ReplaceText (std::string_view path, std::string_view text);

// The same for one that comes with its line ends: line feeds alone, or CR LF.
using TextFor = std::function<std::string (bool hasLineFeeds)>;
bool ReplaceText (std::string_view path, const TextFor& textFor, CuTextEncoding encoding,
                  platform::Flush flush = platform::Flush::Always);

// For those who write the new content themselves: the name of a new file beside the one that it shall replace, and
// putting it into the place of that. Until then it is its owner's alone.
std::optional<std::string> MakeBeside (std::string_view path);
bool ReplaceBy (std::string_view path, std::string_view fresh);

// For several files that belong together, as platform/files/replaceTogether.h tells. The first one tells of the others.
struct Replacement
{
    std::string path, fresh;
};
bool ReplaceTogether (std::span<const Replacement> files, bool isPrivate);
}

// The same for content that comes piece by piece. What is not complete at the end goes away.
class CuFileReplacement
{
public:
    // With `isPrivate`, a new file is its owner's alone until takeRights is called.
    bool Open (std::string_view path, bool isPrivate = false);
    bool IsNew () const noexcept { return fresh_.isNew (); }
    bool Write (std::string_view data) { return file_.Write (data); }
    bool Complete ();

    CuFileB& File () noexcept { return file_; }
    platform::File Completed () const { return fresh_.open (); } // in its place, unless the old one had to stay

private:
    platform::NewFile fresh_;
    CuFileB file_;
};
