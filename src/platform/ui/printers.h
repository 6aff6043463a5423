// The printers that the host knows.
#pragma once

#include <chrono>
#include <string>

namespace platform
{
// False where the print server has not named them within that time, during which windows live but take no input. The
// toolkit asks for them whenever it makes a printer, and would wait without an end.
bool printersAnswer (std::chrono::milliseconds patience = std::chrono::seconds (10));

// Why the print server has not taken the document that this thread has just sent; empty where it has.
std::string printerRefusal ();
}
