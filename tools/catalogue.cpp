// Turns the tables of built-ins, which people read and edit, into C++ source.
//
// usage: catalogue <folder with functions.tsv, perhaps methods.tsv and constants.tsv> <folder for the results>
//
// A type or a parameter list is written in the tables as in a script ("sName AS STRING, OPTIONAL iFlags AS INTEGER")
// and becomes the code that the program reads ("MS'sName'OI'iFlags'"). SECRET marks an argument that no message may
// show. Each function and method is bound to the C++ function Func_<Name> or Func_<Type>_<Name>. In a table that tells
// the entry points from which each may be called, that is run<Func_<Name>, entry points...>.
#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <string>
#include <vector>

namespace
{
using Row = std::map<std::string, std::string>; // by the names of the columns

std::string place = "catalogue"; // of the row that is worked on

[[noreturn]] void fail (const std::string& message)
{
    std::cerr << place << ": " << message << '\n';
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

// Scripts know it without regard to case, and two of one name would hide each other.
void checkName (const Row& row, std::set<std::string>& known)
{
    const std::string& name = row.at ("name");
    if (name.empty () || !std::ranges::all_of (name, [] (unsigned char c) { return std::isalnum (c) || c == '_'; }))
        fail ("no name: \"" + name + "\" (tabs stand between the columns)");
    std::string key = row.contains ("receiver") ? row.at ("receiver") + '.' + name : name;
    std::ranges::transform (key, key.begin (), [] (unsigned char c) { return std::tolower (c); });
    if (!known.insert (key).second)
        fail (name + " is there already");
}

// The rows behind the title line, which names the columns. Empty cells at the end may be left out.
std::vector<Row> readTable (const std::string& path)
{
    std::ifstream file (path);
    std::string line;
    if (!std::getline (file, line))
        fail ("cannot read " + path);
    const std::vector<std::string> columns = split (line, "\t");
    std::vector<Row> rows;
    std::set<std::string> names;
    for (int number = 2; std::getline (file, line); ++number)
    {
        place = path + ':' + std::to_string (number);
        std::vector<std::string> cells = split (line, "\t");
        if (cells.size () > columns.size ())
            fail ("too many columns");
        cells.resize (columns.size ());
        Row& row = rows.emplace_back (Row {{"place", place}});
        for (std::size_t i = 0; i < columns.size (); ++i)
            row[columns[i]] = cells[i];
        checkName (row, names);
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
    static const std::map<std::string, unsigned> flags {{"long", 0x02},         {"callbacks", 0x04},
                                                        {"unrestricted", 0x10}, {"hidden", 0x20},
                                                        {"deprecated", 0x40},   {"engine", 0x100}};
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

void writeFunctions (std::vector<Row> rows, std::ostream& declarations, std::ostream& result)
{
    for (Row& row : rows)
    {
        place = row["place"];
        const auto receiver = types.find (row["receiver"]);
        if (receiver == types.end ())
            fail ("unknown receiver " + row["receiver"]);
        std::string function = "Func_" + row["name"];
        if (!row["receiver"].empty ())
            function = std::string ("Func_") + receiver->second.functionName + "_" + row["name"];
        if (!row.contains ("entry points"))
            declarations << "CwSFunction " << function << ";\n";
        else
            function = "run<" + function + (row["entry points"].empty () ? "" : ", ") + row["entry points"] + ">";
        const Parameters parameters = readParameters (row["parameters"]);
        result << "{\"" << row["name"] << "\", \"" << codeOf (row["result"]) << "\", \"" << receiver->second.code
               << "\", \"" << parameters.signature << "\", " << function << ", " << readFlags (row["flags"]) << ", "
               << parameters.secret << "},\n";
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

void writeConstants (std::vector<Row> rows, std::ostream& result)
{
    const std::map<std::string, int> groups {{"", 0}, {"dir", 1}, {"lang", 2}, {"sublang", 4}};
    for (Row& row : rows)
    {
        place = row["place"];
        const auto group = groups.find (row["group"]);
        if (group == groups.end ())
            fail ("unknown group " + row["group"]);
        result << "{\"" << row["name"] << "\", " << constantValue (row["type"], row["value"]) << ", " << group->second
               << "},\n";
    }
}
}

int main (int count, char** arguments)
{
    if (count != 3)
        fail ("usage: catalogue <tables> <results>");
    const std::filesystem::path target = arguments[2];
    std::ofstream declarations (target / "declarations.inc");
    for (const auto& file : std::filesystem::directory_iterator (arguments[1]))
        if (file.path ().extension () == ".tsv")
        {
            std::ofstream result (target / file.path ().stem ().concat (".inc"));
            if (file.path ().stem () == "constants")
                writeConstants (readTable (file.path ()), result);
            else
                writeFunctions (readTable (file.path ()), declarations, result);
            if (!result.flush ())
                fail ("cannot write to " + target.string ());
        }
    return declarations.flush () ? 0 : 1;
}
