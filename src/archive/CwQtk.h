// Cabinets: components that travel as one file, with a descriptor of what they are and the files that belong to them.
//
// A cabinet is an archive with one block more. The descriptor tells more than this program asks for; what only the
// makers of cabinets understand keeps its place here under a plain name.
#pragma once

#include "archive/CwQtkTexts.h"

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace CwQtk
{
enum class Kind : std::uint16_t
{
    Component = 0,
    Dialog = 2,
    Function = 3,
    Deployment = 4
};

// What a component can do, by the place of the part in its table.
enum class Action : std::size_t
{
    InstallMachine,
    UninstallMachine,
    InstallUser,
    UninstallUser
};

struct Part
{
    static constexpr std::uint16_t None = 0xFFFF, WithoutFiles = 1;

    std::uint16_t id;
    std::string name;
    std::uint16_t flags;
};

struct EmbeddedFile
{
    std::string name, content;
};

struct Property
{
    std::string name, value;
};
using Properties = std::vector<Property>;

struct PropertySection
{
    std::string name;
    Properties properties;
    std::vector<Properties> sets;
};

struct DialogSection
{
    struct Item
    {
        struct Link
        {
            std::uint16_t numbers[2];
            std::string item;
        };

        std::string name;
        std::uint16_t numbers[3];
        std::array<LanguageTexts, 4> texts;
        std::string icon;
        std::vector<Link> links;
    };
    struct Entry
    {
        std::array<std::vector<std::string>, 4> lists;
        std::array<std::string, 4> texts;
        std::string numbers; // as stored
    };
    struct ItemEntries
    {
        std::string item;
        std::vector<Entry> entries;
    };

    std::array<LanguageTexts, 2> texts;
    std::uint16_t number;
    std::vector<std::array<std::string, 2>> pairs;
    std::vector<Item> items;
    std::vector<ItemEntries> entries;
};

struct FunctionSection
{
    struct Parameter
    {
        enum Flags : std::uint32_t
        {
            First = 1,
            Second = 2,
            Third = 8
        };

        std::string name;
        std::array<LanguageTexts, 2> texts;
        std::uint16_t number;
        std::uint32_t numbers[2];
        std::string typeCode;
        std::uint32_t flags;
    };

    LanguageTexts title;
    std::array<std::string, 5> texts; // empty: absent
    std::array<LanguageTexts, 2> descriptions;
    std::array<bool, 2> flags;
    std::uint32_t numbers[2];
    std::vector<Parameter> parameters;
};

struct DeploymentSection
{
    struct Package
    {
        std::array<std::string, 6> texts;
        std::uint32_t numbers[2];
        std::vector<std::array<std::string, 2>> pairs;
        std::vector<std::string> names;
        std::vector<std::pair<std::string, std::uint32_t>> numbered;
    };
    struct Rule
    {
        std::array<std::string, 9> texts;
        std::uint32_t number;
    };

    std::uint32_t number;
    std::string text, data;
    std::vector<Package> packages;
    std::vector<Rule> rules;
    std::string rest; // further lists, as stored
};

struct Descriptor
{
    std::string file; // the full path of the cabinet
    std::uint16_t format;
    std::array<std::uint32_t, 7> identity; // number 2 is the checksum of the embedded files

    // What scripts learn about a component. Nothing but this order says which value is which: it is that in which they
    // are asked for, and the name by which a cabinet's texts are replaced comes first.
    std::string guid, company, author, languages;
    std::uint32_t version, build, configVersion;
    LanguageTexts category, title, description, comment;

    std::string text;
    std::vector<std::uint32_t> values;
    std::vector<Part> parts;
    std::array<std::string, 2> data;
    std::string icon; // an icon file
    std::vector<EmbeddedFile> embeddedFiles;
    std::vector<std::pair<std::uint16_t, std::string>> numberedTexts;
    std::vector<std::pair<std::array<std::string, 3>, std::uint16_t>> textRecords;
    std::vector<PropertySection> sections;
    CuNameValueList properties;
    std::variant<std::monostate, DialogSection, FunctionSection, DeploymentSection> section;

    bool IsValidPart (std::size_t index) const noexcept;
    bool Can (Action action) const noexcept { return IsValidPart (static_cast<std::size_t> (action)); }
    bool IsPropertyYes (std::string_view name) const noexcept;
};

// Texts that take the place of those in a cabinet, by the code or the number of their language.
struct Override
{
    struct Item
    {
        std::string name;
        std::array<CuNameValueList, 4> texts;
    };

    std::string guid;
    CuNameValueList title, category, description;
    std::array<CuNameValueList, 2> dialogTexts;
    std::vector<Item> items;
};

struct ReadOptions
{
    Kind kind = Kind::Component;
    std::string_view directory {};         // the files go to "Files" below it; empty: they stay packed
    std::span<const std::size_t> parts {}; // only if one of them needs files; empty: in any case
    std::span<const Override> overrides {};

    // Whether a text is the code of a type, as signatures have them. Without it nobody asks.
    std::function<bool (std::string_view code)> isTypeCode {};
};

// A path without an extension gets that of the kind. Failures are reported.
std::optional<Descriptor> ReadCabinet (std::string_view path, const ReadOptions& options = {});
}
