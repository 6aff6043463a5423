// What the user has entered on a data page and kept under a name, to fill in the page again.
//
// All templates of a page lie in one key of the registry, each as a text: a mark, then name, value, flags and extended
// text of each variable. Values of passwords are enciphered there; those that were kept in the clear can be read.
// Several wizards may be open, so each writes only what it knows, and takes away only what was removed in it.
#pragma once

#include "base/CuDataVarList.h"
#include "base/CuStr.h"

#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

class CuInputTemplates
{
public:
    using Names = std::set<std::string, CuNameLess>;

    struct Template
    {
        std::string name;
        CuDataVarList values;
        std::optional<std::string> kept; // as the registry has it, until the user changes it
    };

    explicit CuInputTemplates (std::string registryKey) : key_ (std::move (registryKey)) {}

    // What cannot be read is left out.
    void Load ();

    // Variables with these names hold passwords. False after a message; then nothing that was there is lost.
    bool Save (const std::vector<std::string>& passwords);

    const std::vector<Template>& All () const noexcept { return templates_; }
    const Template* Find (std::string_view name) const;
    void Keep (std::string_view name, CuDataVarList values); // in place of what the name stood for
    void Remove (std::string_view name);
    void Sort ();

private:
    std::string key_;
    std::vector<Template> templates_;
    std::vector<std::string> removed_;
    Names passwords_; // all that ever were: a script may have given the page another definition meanwhile
};
