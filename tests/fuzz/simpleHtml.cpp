// Reads any input as HTML and as RTF. Whatever it is, the formatted text that it becomes is well-formed markup, and the
// RTF can be read again.
#include "report/CuMsgSink.h"
#include "text/CuSimpleHtml2Rtf.h"
#include "text/CuSimpleRtf2Html.h"
#include "text/CwSimpleHtml2FormatText.h"
#include "text/CwXml.h"

#include <cstdint>
#include <cstdlib>

namespace
{
void check (std::string_view html)
{
    CwSimpleHtml2FormatText formatted;
    formatted.Tokenize (html);
    CwXmlDoc document;
    const std::string markup =
        "<?xml version='1.0' encoding='ISO-8859-1'?><column>" + std::string (formatted.Text ()) + "</column>";
    if (!XmlReadDocument (markup, document))
        std::abort ();

    CuSimpleHtml2Rtf rtf;
    rtf.Tokenize (html);
    if (!CuSimpleRtf2Html ().Tokenize (rtf.Text ()))
        std::abort ();
}
}

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    const CuMsgSuppress quiet;
    const std::string_view text (reinterpret_cast<const char*> (data), size);
    check (text);
    CuSimpleRtf2Html html;
    if (html.Tokenize (text))
        check (html.Text ());
    return 0;
}
