// The program as people start it, and what they see of it.
#pragma once

#include "places.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <string_view>
#include <sys/wait.h>

inline std::filesystem::path home ()
{
    return std::getenv ("VELANTIS_HOME");
}

inline std::string readText (const std::filesystem::path& path)
{
    std::ostringstream text;
    text << std::ifstream (path).rdbuf ();
    return text.str ();
}

inline void writeText (const std::filesystem::path& path, std::string_view text)
{
    std::ofstream (path) << text;
}

struct Outcome
{
    int exitCode = -1;
    std::string output, errors; // the latter without the breaks of its lines
};

// A command for the shell, in the home; $V is the program, also where its path has blanks.
inline Outcome run (const std::string& command)
{
    const std::string line = "cd '" + home ().string () + "' && V='" VELANTIS_PROGRAM "' IFS='\n' && { " + command +
                             "\n} >output 2>errors </dev/null";
    const int status = std::system (line.c_str ());
    Outcome outcome {WIFEXITED (status) ? WEXITSTATUS (status) : -1, readText (home () / "output"),
                     readText (home () / "errors")};
    for (char& c : outcome.errors)
        c = c == '\n' ? ' ' : c;
    return outcome;
}
