// Script libraries from anybody. Random bytes hardly ever have the right checksums and cipher, so most of the input is
// taken for what lies inside of them.
#include "report/CuMsgSink.h"
#include "script/loading/CwSLibrary.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput (const unsigned char* data, std::size_t size)
{
    if (size == 0)
        return 0;
    const std::string_view input (reinterpret_cast<const char*> (data) + 1, size - 1);
    const int kind = data[0] % 16;
    CuMsgSink::ClearError ();
    const bool isRead = kind == 0 ? ReadLibrary ("C:\\a.qtb", input).has_value ()
                                  : ReadLibraryContent ("C:\\a.qtb", 1 + kind % 2, input).has_value ();
    if (!isRead && CuThreadContext::Get ().details.IsEmpty ())
        std::abort (); // a failure without a word
    return 0;
}
