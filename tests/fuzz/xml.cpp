// Markup comes with scripts: whatever the text, reading it ends with a tree or with a message.
#include "report/CuMsgSink.h"
#include "text/CwXml.h"

#include <cstdint>
#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput (const std::uint8_t* data, std::size_t size)
{
    CuMsgSink::ClearError ();
    CwXmlDoc document;
    const bool isRead =
        XmlReadDocument ({reinterpret_cast<const char*> (data), size}, document, CwXmlEmptyTexts::Keep);
    if (isRead != CuThreadContext::Get ().details.IsEmpty ())
        std::abort ();
    return 0;
}
