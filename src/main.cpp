#include "report/CuExit.h"
#include "start/CApp.h"

int main (int count, char** arguments)
{
    const int code = CApp::Get ().Run ({arguments + 1, static_cast<std::size_t> (count > 0 ? count - 1 : 0)});
    CuExpectExit ();
    return code;
}
