// Turns the tables of built-ins, which people read and edit, into C++ source.
//
// usage: catalogue <folder with functions.tsv, methods.tsv and constants.tsv> <folder for the results>
//
// A type or a parameter list is written in the tables as in a script ("sName AS STRING, OPTIONAL iFlags AS INTEGER")
// and becomes the code that the program reads ("MS'sName'OI'iFlags'"). SECRET marks an argument that no message may
// show. Each function and method is bound to the C++ function Func_<Name> or Func_<Type>_<Name>; it is declared weak,
// so that the table can name functions before somebody has written them.
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace
{
using Row = std::vector<std::string>;

[[noreturn]] void fail (const std::string& message)
{
    std::cerr << "catalogue: " << message << '\n';
    std::exit (1);
}

std::vector<std::string> split (const std::string& text, const std::string& separator)
{
    std::vector<std::string> parts;
    std::size_t start = 0, end;
    while ((end = text.find (separator, start)) != std::string::npos)
    {
        parts.push_back (text.substr (start, end - start));
        start = end + separator.size ();
    }
    parts.push_back (text.substr (start));
    return parts;
}

// The rows behind the title line, each filled up to the number of its columns.
std::vector<Row> readTable (const std::string& path)
{
    std::ifstream file (path);
    std::string line;
    if (!std::getline (file, line))
        fail ("cannot read " + path);
    const std::size_t columns = split (line, "\t").size ();
    std::vector<Row> rows;
    while (std::getline (file, line))
    {
        rows.push_back (split (line, "\t"));
        if (rows.back ().size () > columns)
            fail ("too many columns in " + path + ": " + line);
        rows.back ().resize (columns);
    }
    return rows;
}

struct Type
{
    const char* code;
    const char* functionName; // the part of Func_<Type>_<Method>
};

const std::map<std::string, Type> types {
    {"", {"Vo", ""}},
    {"ANY", {"A", ""}},
    {"ARRAY", {"Ar0", "Array"}},
    {"BINARY", {"X", "Binary"}},
    {"BINFILE", {"Bf", "BinFile"}},
    {"BOOL", {"B", ""}},
    {"DATE", {"D", "Date"}},
    {"DATETIME", {"Dt", "DateTime"}},
    {"DYNSTRUCT", {"Ds", "DynStruct"}},
    {"FFIND", {"Ff", "FFind"}},
    {"FLOAT", {"F", ""}},
    {"GRAPHIC", {"Gr", "Graphic"}},
    {"INIFILE", {"In", "IniFile"}},
    {"INTEGER", {"I", ""}},
    {"IPADDRESS", {"Ip", "IpAddress"}},
    {"IPADDRESS6", {"Ip6", "IpAddress6"}},
    {"LIST", {"Li0", "List"}},
    {"LIST OF STRING", {"LiS", "StringList"}},
    {"MAP", {"Ma0", "Map"}},
    {"MAP STRING TO STRING", {"MaSS", "StringMap"}},
    {"REPOSITORYLINK", {"Rl", "RepositoryLink"}},
    {"RFIND", {"Rf", "RFind"}},
    {"STRING", {"S", ""}},
    {"STRUCT", {"U0", "Struct"}},
    {"TABLE", {"Ta0", "Table"}},
    {"TIME", {"T", "Time"}},
    {"TIMERULE", {"Tim", "TimeRule"}},
    {"TREE", {"Tr", "Tree"}},
    {"VALUELIST", {"Vl0", ""}},
    {"VERSION", {"V", "Version"}},
    {"WMI", {"W", "Wmi"}},
};

// Removes a word from the start of the text, if it stands there.
bool take (std::string& text, const std::string& word)
{
    if (text.compare (0, word.size (), word) != 0)
        return false;
    text.erase (0, word.size ());
    return true;
}

std::string codeOf (std::string type)
{
    if (const auto known = types.find (type); known != types.end ())
        return known->second.code;
    if (take (type, "STRUCT "))
        return "U" + type + ".0";
    if (take (type, "LIST OF "))
        return "Li" + codeOf (type);
    for (const auto& [word, code] : {std::pair {"ARRAY [", "Ar"}, std::pair {"TABLE [", "Ta"}})
        if (take (type, word))
        {
            const auto size = type.find ("] OF ");
            return code + type.substr (0, size) + codeOf (type.substr (size + 5));
        }
    const auto to = type.find (" TO ");
    if (take (type, "MAP ") && to != std::string::npos)
        return "Ma" + codeOf (type.substr (0, to - 4)) + codeOf (type.substr (to));
    fail ("unknown type " + type);
}

struct Parameters
{
    std::string signature;
    unsigned secret = 0; // bit n: parameter n, counted from 0
};

Parameters readParameters (const std::string& text)
{
    Parameters result;
    if (text.empty ())
        return result;
    unsigned bit = 1;
    for (std::string parameter : split (text, ", "))
    {
        if (parameter == "...")
        {
            result.signature += '.';
            continue;
        }
        result.signature += take (parameter, "OPTIONAL ") ? 'O' : 'M';
        if (take (parameter, "SECRET "))
            result.secret |= bit;
        bit <<= 1;
        const auto parts = split (parameter, " AS ");
        if (parts.size () != 2)
            fail ("no parameter: " + parameter);
        result.signature += codeOf (parts[1]) + "'" + parts[0] + "'";
    }
    return result;
}

unsigned readFlags (const std::string& text)
{
    static const std::map<std::string, unsigned> flags {
        {"long", 0x02}, {"callbacks", 0x04}, {"unrestricted", 0x10}, {"hidden", 0x20}, {"deprecated", 0x40}};
    unsigned result = 0;
    for (std::istringstream words (text); words >> std::ws && !words.eof ();)
    {
        std::string word;
        words >> word;
        const auto flag = flags.find (word);
        if (flag == flags.end ())
            fail ("unknown flag " + word);
        result |= flag->second;
    }
    return result;
}

struct Function
{
    std::string receiver, name, parameters, result, flags;
};

void writeFunctions (const std::vector<Function>& functions, std::ostream& declarations, std::ostream& table)
{
    for (const Function& function : functions)
    {
        const auto receiver = types.find (function.receiver);
        if (receiver == types.end ())
            fail ("unknown receiver " + function.receiver);
        std::string implementation = "Func_" + function.name;
        if (!function.receiver.empty ())
            implementation = std::string ("Func_") + receiver->second.functionName + "_" + function.name;
        const Parameters parameters = readParameters (function.parameters);
        declarations << "extern CwSFunction " << implementation << " __attribute__ ((weak));\n";
        table << "{\"" << function.name << "\", \"" << codeOf (function.result) << "\", \"" << receiver->second.code
              << "\", \"" << parameters.signature << "\", " << implementation << ", " << readFlags (function.flags)
              << ", " << parameters.secret << "},\n";
    }
}

// The fixed value of a constant and the function that computes it, as in a CwSConstDef.
std::string constantValue (const std::string& type, std::string value)
{
    if (take (value, "folder "))
        return "\"\", CwSConstFolder<platform::Folder::" + value + ">";
    if (take (value, "environment "))
        return "\"\", CwSConstEnvironment<\"" + value + "\">";
    if (value == "computer name")
        return "\"\", CwSConstComputerName";
    if (value == "user name")
        return "\"\", CwSConstUserName";

    if (type == "INTEGER")
        value = "std::int64_t {" + value + "}";
    else if (type == "BOOL")
        value = value == "True" ? "true" : "false";
    else if (type == "VERSION")
        value = "{\"" + value + "\", CwSType::Version}";
    else if (type == "VOID")
        value = "nullptr";
    else if (type != "STRING" && type != "FLOAT")
        fail ("unknown type of a constant: " + type);
    return value + ", nullptr";
}
}

int main (int count, char** arguments)
{
    if (count != 3)
        fail ("usage: catalogue <tables> <results>");
    const std::string source = std::string (arguments[1]) + "/", target = std::string (arguments[2]) + "/";

    std::vector<Function> functions, methods;
    for (const Row& row : readTable (source + "functions.tsv"))
        functions.push_back ({"", row[0], row[1], row[2], row[3]});
    for (const Row& row : readTable (source + "methods.tsv"))
        methods.push_back ({row[0], row[1], row[2], row[3], row[4]});

    std::ofstream declarations (target + "declarations.inc"), functionTable (target + "functions.inc"),
        methodTable (target + "methods.inc"), constantTable (target + "constants.inc");
    writeFunctions (functions, declarations, functionTable);
    writeFunctions (methods, declarations, methodTable);

    const std::map<std::string, int> groups {{"", 0}, {"dir", 1}, {"lang", 2}, {"sublang", 4}};
    for (const Row& row : readTable (source + "constants.tsv"))
    {
        const auto group = groups.find (row[3]);
        if (group == groups.end ())
            fail ("unknown group " + row[3]);
        constantTable << "{\"" << row[0] << "\", " << constantValue (row[1], row[2]) << ", " << group->second
                      << "},\n";
    }
    for (std::ofstream* file : {&declarations, &functionTable, &methodTable, &constantTable})
        if (!file->flush ())
            fail ("cannot write to " + target);
    return 0;
}
