// Configuration files: sections of entries (name=value) and list items (lines without a name), with comments.
//
// A file is held in memory as a whole and written as a whole; what it says, comments included, stays in its order. It
// may hold sections in several versions, [Name@version], of which one is selected: what that one lacks is taken from
// the sections without a version. It may begin with a block of texts in German and in English; an entry [*ID*] stands
// for the text ID.
//
// Names count without regard to case. Looking for something never reports anything; only the checked calls do.
#pragma once

#include "settings/CwCfgNodes.h"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwCfgFile
{
public:
    enum Flags : unsigned
    {
        SelectedOnly = 1, // no sections without a version in place of missing ones
        ItemMode = 2,     // every line is a list item; name=value is found among them
        EqualEntries = 4, // a section may hold entries of one name
        Lenient = 8,      // lines outside of sections are passed over, sections may be there twice
        NoVersionChecks = 0x10,
        KeepRawLines = 0x20, // raw sections keep blanks and empty lines
        NoVersions = 0x40,   // an @ inside of a section's name belongs to it
        NoRawSections = 0x80 // an @ at its end does
    };

    // To be set before reading; Clear leaves them alone.
    unsigned flags = 0;

    CwCfgFile ();
    CwCfgFile (const CwCfgFile&) = delete;
    CwCfgFile& operator= (const CwCfgFile&) = delete;
    void Clear ();

    enum class Mode
    {
        Create, // nothing is read
        Read,
        ReadIfThere
    };

    // All content is replaced. A file that is not valid, or cannot be read, leaves nothing.
    bool OpenFile (std::string_view name, Mode mode = Mode::Read);
    bool OpenText (std::string_view text, std::string_view name = {}); // that of the file the text came from
    // The title stands in messages where a file has its name.
    bool OpenLines (std::span<const std::string> lines, std::string title = {});

    // With `keepName`, the file goes by the new name from now on.
    bool SaveFile (std::string_view name, bool keepName = true);
    bool WriteFile ();

    // Whether all of it would be read back as it is; what would not is reported, with the name of the file. Saving asks
    // this first, and so does whoever hands out the text.
    bool CheckWritable (std::string_view path) const;

    // The text of the file. It names the versions, if there are any, in the section [Info].
    std::string GetText ();
    std::vector<std::string> GetLines ();

    const std::string& FileName () const noexcept { return fileName_; }
    const std::string& Title () const noexcept { return fileName_.empty () ? title_ : fileName_; }

    void CopyFrom (const CwCfgFile& other, bool withNameAndFlags);

    // Over all that the file says, except for one section; `wide` takes the texts in UTF-16.
    std::uint32_t Checksum (bool wide, std::string_view excludedSection = {}) const;

    // Sections. An @ at the end of a name makes a new one raw.
    CwCfgSection* FindSection (std::string_view name);
    const CwCfgSection* FindSection (std::string_view name) const;
    bool HasSection (std::string_view name) const { return FindSection (name) != nullptr; }
    CwCfgSection& AddSection (std::string_view name); // or finds it
    void RemoveSection (std::string_view name);
    bool GetSectionChecked (std::string_view name, bool needsEntries, bool needsItems) const;
    std::vector<std::string> SectionNames () const;

    // Entries, as they stand in the file.
    std::optional<std::string> FindEntry (std::string_view section, std::string_view name) const;
    bool HasEntry (std::string_view section, std::string_view name) const;
    std::vector<std::string> EntryNames (std::string_view section) const;
    void RemoveEntry (std::string_view section, std::string_view name);

    // Values: the file's own text in place of [*ID*], in the language of the program unless another one is given. A
    // language's own entry, Name.DE, goes before the plain one.
    std::string GetValue (std::string_view section, std::string_view name, std::string_view fallback = {}) const;
    std::string GetValueLang (int language, std::string_view section, std::string_view name) const;
    std::string EntryText (std::string_view value, std::optional<int> language = {}) const;

    // GetEntryChecked, GetEntryOneOf and GetBool report what is missing or wrong.
    bool GetEntryChecked (std::string_view section, std::string_view name, std::optional<int> language = {},
                          bool mayBeEmpty = false) const;
    bool GetEntryOneOf (std::string_view section, std::string_view name, std::string_view choices, int& index,
                        int fallback, bool required = false) const;
    bool GetBool (std::string_view section, std::string_view name, bool& value, bool fallback,
                  bool required = false) const; // Y or N

    // An entry that stands for a text of the file changes that text.
    void SetValue (std::string_view section, std::string_view name, std::string_view value);
    void SetBool (std::string_view section, std::string_view name, bool value);
    void SetInt (std::string_view section, std::string_view name, int value);

    // List items. Scripts see them up to the first empty one. A new item goes behind so many others; -1 is the end.
    std::vector<std::string> ListItems (std::string_view section) const;
    bool HasListItem (std::string_view section, std::string_view text) const;
    void AddListItem (std::string_view section, int position, std::string_view text);
    void RemoveListItem (std::string_view section, std::string_view text);

    // Comments. Unless it is taken as it is, every line of a new one begins with "; ".
    std::string GetSectionComment (std::string_view section) const;
    std::string GetEntryComment (std::string_view section, std::string_view name) const;
    std::string GetListItemComment (std::string_view section, std::string_view text) const;
    void SetSectionComment (std::string_view section, std::string_view comment, bool asIs = false);
    void SetEntryComment (std::string_view section, std::string_view name, std::string_view comment,
                          bool asIs = false);
    void SetListItemComment (std::string_view section, std::string_view text, std::string_view comment,
                             bool asIs = false);

    const CwCfgNodes<CwCfgMessage>& Messages () const noexcept { return messages_; }

    struct QuickSearchField
    {
        std::string name, description;
        int column = 0; // from 0
    };

    // Adds fields to the definition of a form that find a line of a control while the user types. They go behind an
    // item, to the front where it is empty, or to the end.
    void AddQuickSearch (std::string_view section, std::string_view id, std::optional<std::string_view> behind,
                         std::span<const QuickSearchField> fields, std::string_view control = {});

private:
    friend class CwCfgReader;

    bool Parse (std::string_view text);
    bool Write (std::string_view path);
    bool CheckWritable (std::string_view path, const CwCfgSection& section) const;
    CwCfgVersion& Version (std::string_view name); // made when it is new
    void NameVersions ();

    std::optional<std::string_view> FindValue (const CwCfgSection* section, std::string_view name) const;
    std::optional<std::string_view> FindValueLang (std::optional<int> language, const CwCfgSection* section,
                                                   std::string_view name) const;
    const CwCfgMessage* MessageOf (std::string_view value) const;
    std::string* EntryComment (std::string_view section, std::string_view name);
    std::string* ListItemComment (std::string_view section, std::string_view text);
    bool SetMessage (const CwCfgSection& section, std::string_view name, std::string_view text);

    std::list<CwCfgVersion> versions_; // the first one has no name
    CwCfgVersion* selected_ = nullptr;
    CwCfgNodes<CwCfgMessage> messages_;
    std::string fileName_, title_;
};
