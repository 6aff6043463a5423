// Texts in the codes of others: file names, markup, URLs, Base64.
#include "script/builtins/common.h"

#include "base/CuBase64.h"
#include "base/CuFail.h"
#include "base/CuStrBuf.h"
#include "files/CuFileB.h"
#include "files/CuReplaceFile.h"
#include "platform/names.h"
#include "platform/text.h"
#include "script/value/CwSRange.h"
#include "script/value/CwSStringMode.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "text/CwSimpleHtml2FormatText.h"

#include <algorithm>
#include <array>

namespace
{
constexpr int utf16 = 1200; // what EncodeBase64Str encodes: its texts go to programs that work with Unicode

// Characters that code page 1252 lacks are held as in names of files, see platform/names.h.
std::u16string unitsOf (std::string_view text)
{
    std::u16string units;
    units.reserve (text.size ());
    while (!text.empty ())
    {
        const std::optional<char16_t> encoded = text[0] < 0x80 ? std::nullopt : platform::readEncodedUnit (text);
        units += encoded.value_or (platform::unicodeOf (text[0]));
        text.remove_prefix (encoded ? platform::encodedLength : 1);
    }
    return units;
}

bool returnFileName (CwSCall& call, CuStrBuf::FileNameForm form)
{
    CuStrVar name (call.Text (0));
    name.EncodeFileName (form);
    return call.Return (name.Detach ());
}
}

bool Func_CnvS2FileName (CwSCall& call)
{
    return returnFileName (call, call.Bool (1) ? CuStrBuf::FileNameForm::Escaped : CuStrBuf::FileNameForm::Replaced);
}

bool Func_CnvS2FileNameEx (CwSCall& call)
{
    const std::int64_t mode = call.Integer (1, 2);
    if (mode < 0 || mode > 2)
        return CwSFailParameter ("iMode", mode);
    return returnFileName (call, static_cast<CuStrBuf::FileNameForm> (mode));
}

bool Func_CnvS2Xml (CwSCall& call)
{
    CuStrVar text;
    text.AppendHtml (call.Text (0), call.Bool (1));
    return call.Return (text.Detach ());
}

bool Func_CnvSimpleHtml2FormatText (CwSCall& call)
{
    CwSimpleHtml2FormatText converter;
    converter.Tokenize (call.Text (0));
    return call.Return (std::string (converter.Text ()));
}

bool Func_CnvSimpleHtml2Rtf (CwSCall& call)
{
    CuSimpleHtml2Rtf converter;
    converter.Tokenize (call.Text (0));
    return call.Return (std::string (converter.Text ()));
}

bool Func_CnvSimpleRtf2Html (CwSCall& call)
{
    CuSimpleRtf2Html converter;
    return converter.Tokenize (call.Text (0)) && call.Return (std::string (converter.Text ()));
}

bool Func_CnvString (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (1);
    return mode && call.Return (ConvertStringByMode (call.Text (0), *mode));
}

bool Func_EncodeBase64Str (CwSCall& call)
{
    if (!CwSCheckTextLength (call.Text (0).size () * 8 / 3))
        return false;
    const std::string bytes = platform::encodeText (unitsOf (call.Text (0)), utf16).value_or ("");
    CwSText* const text = CwSText::NewRoom (CuBase64Length (bytes.size ()));
    call.result = CwSValue (text);
    CuBase64Encode (bytes, text->Data ());
    return true;
}

bool Func_DecodeBase64Str (CwSCall& call)
{
    std::string bytes = CuBase64Decode (call.Text (0));
    if (bytes.size () % 2 != 0)
        bytes += '\0';
    return call.Return (platform::fromUtf16 (platform::decodeText (bytes, utf16).value_or (u"")));
}

bool Func_EncodeBase64 (CwSCall& call)
{
    const std::string path = CwSPath (call, 0);
    if (call.checkOnly)
        return true;
    CuFileB file;
    const std::optional<std::uint64_t> size = file.Open (path) ? file.MeasureSize () : std::nullopt;
    if (!size)
        return false;
    if (*size > CwSMaxTextLength / 4 * 3)
        return CuFail (14761,
                       {"Die Datei \"[*]\" ist zu groß für einen Text.", "The file \"[*]\" is too large for a text."},
                       path);
    CwSText* const text = CwSText::NewRoom (CuBase64Length (*size));
    const CwSValue result (text);
    std::array<char, 3 << 14> piece;
    for (std::uint64_t done = 0; done < *size; done += piece.size ())
    {
        const std::size_t length = std::min<std::uint64_t> (piece.size (), *size - done);
        if (!file.Read (piece.data (), length))
            return false;
        CuBase64Encode ({piece.data (), length}, text->Data () + CuBase64Length (done));
    }
    call.result = result;
    return file.Close ();
}

bool Func_DecodeBase64 (CwSCall& call)
{
    const std::string path = CwSPath (call, 1);
    return call.checkOnly || CuFile::ReplaceContent (path, CuBase64Decode (call.Text (0)));
}
