/*
 * Reads a whole text file line by line through CuFileIn, with the markers replaced on request, and
 * writes one through ReplaceText.
 */
#include "files/CuFile.h"

#include "files/CuFileIn.h"
#include "files/CuReplaceFile.h"
#include "text/CuExpand.h"

#include <vector>

std::optional<std::string> CuFile::ReadAllLines (std::string_view path, const ReadOptions& options,
                                                 CuTextEncoding* encoding)
{
    CuFileIn file;
    file.SetLenient (options.lenient);
    std::string text;
    if (file.Open (path))
        while (file.ReadLine ())
            (text += file.Line ()) += '\n';
    // Set before the check for failure, so the caller learns the encoding even when no text comes
    // back.
    if (encoding)
        *encoding = file.Encoding ();
    if (file.HasFailed ())
        return std::nullopt;
    if (options.variables)
        CuStuff::ReplaceMarkers (text, options.open, options.close, *options.variables, options.spacing);
    return text;
}

bool CuFile::WriteAllText (std::string_view path, std::string_view text)
{
    return ReplaceText (path, text);
}
