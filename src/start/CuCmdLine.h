// The command line: a list of parameters describes what it may hold, and takes the values that were given.
//
// Values stand alone, in the order of the list, or behind their names ("/CONFIG:a=1"); switches stand anywhere. What
// people ask the program about itself (HELP, its modules, its options as a form) is answered here as well.
#pragma once

#include "base/CuText.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwCfgFile;

struct CuCmdLineParam
{
    enum class Kind
    {
        Select,
        Switch,
        Number,
        Text,
        File,
        Directory,
        Path,
        IpAddress,
        Key,
        Entry,
        EntryOrKey
    };

    std::string name;
    CuText title = ""; // of the value; empty: that of its kind
    CuText help = "";
    Kind kind = Kind::Text;
    bool isMandatory = false, isHidden = false, isExported = true;
    std::string value;     // until one is given: the default. Of a Select, all its choices: "Read|Write"
    std::string extension; // of a File, for names without one
    std::int32_t number = 0;
    int selected = -1; // the choice, counted from 0
    bool isGiven = false;

    bool IsPath () const noexcept { return kind >= Kind::File && kind <= Kind::Path; }
    std::string GetChoice (int index) const;
};

class CuCmdLine
{
public:
    // `program` is the path of the program.
    CuCmdLine (std::span<CuCmdLineParam> params, std::string_view program, const CuText& description);

    // The arguments of the host in the program's own form. Both sides use the slash: it begins a switch, and the full
    // path of every file. Nobody who names a file shall have to think of that.
    std::vector<std::string> FromHost (std::span<char* const> arguments) const;

    // The exit code that tells a caller of this system that the options are in the file. To the host it is a success.
    static constexpr std::uint32_t OptionsExported = 0x4D6F7200;

    enum class Result
    {
        GoOn,
        Answered, // all that was asked for is done
        Invalid   // after a message
    };
    Result Parse (std::span<const std::string> arguments);

    std::string PrintHelp (bool isFull) const;
    std::string ExplainSyntax () const;
    static std::string ListModules ();

    // The parameters as the definition of a form, for programs that ask users for them.
    void ExportDataDefinition (CwCfgFile& file) const;

private:
    using Arguments = std::vector<std::string>;

    std::optional<Result> Answer (std::span<const std::string> arguments) const;
    std::optional<Result> ExplainItself (std::span<const std::string> arguments) const;
    bool ExportOptions (std::string_view path) const;
    bool WriteVersionInfoFile (std::string_view path) const;

    bool ValidateDescription () const;
    bool TakeSwitches (Arguments& arguments);
    bool TakeUnnamed (std::span<const std::string> arguments);
    bool TakeNamed (std::span<const std::string> arguments);
    bool CheckAllGiven () const;
    static bool CheckValues (std::string_view text, CuCmdLineParam& param);
    static bool CheckChoice (std::string_view text, CuCmdLineParam& param);
    CuCmdLineParam* FindNamedParam (std::string_view argument) const;

    static bool IsHelpWord (std::string_view argument);
    static std::string InCapitals (std::string text);
    std::string ProgramName () const; // in capitals, without directory and extension
    static std::string ParamSyntax (const CuCmdLineParam& param);
    static std::string_view ParamKindName (const CuCmdLineParam& param);

    const std::span<CuCmdLineParam> params_;
    const std::string program_;
    const CuText description_;
};
