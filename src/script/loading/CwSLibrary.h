// Script libraries: one file that carries the sources of several scripts and further files that they need, checked,
// enciphered and compressed. A library can name others that it needs.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A file that came in a library. Scripts ask for it by its id, and get a path.
class CwSLibBinFile
{
public:
    CwSLibBinFile (std::string_view library, std::string_view id, std::string_view name, std::string data)
        : library_ (library), id_ (id), name_ (name), data_ (std::move (data))
    {
    }

    const std::string& Library () const noexcept { return library_; } // its path
    const std::string& Id () const noexcept { return id_; }
    const std::string& Name () const noexcept { return name_; }

    // The path of a temporary file that lives as long as this object. It is written when first asked for; nothing after
    // a message.
    std::optional<std::string> GetPath () const;

private:
    struct Delete
    {
        void operator() (const std::string* path) const;
    };

    std::string library_, id_, name_;
    mutable std::string data_; // until it is written
    mutable std::unique_ptr<const std::string, Delete> path_;
};

struct CwSLibContent
{
    struct Source
    {
        std::string name, text;
    };
    struct Dependency
    {
        std::string file;
        bool complainIfMissing = true;
    };

    std::vector<Source> sources;
    std::vector<CwSLibBinFile> binFiles;
    std::vector<Dependency> libraries;
};

// Nothing after a message that names the path.
std::optional<CwSLibContent> ReadLibraryFile (std::string_view path);

// The same for a library whose bytes are in memory already, and for what lies inside its envelope. The bytes may come
// from anybody.
std::optional<CwSLibContent> ReadLibrary (std::string_view path, std::string_view bytes);
std::optional<CwSLibContent> ReadLibraryContent (std::string_view path, std::uint32_t version,
                                                 std::string_view content);
