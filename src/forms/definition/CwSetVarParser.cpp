/*
 * Turns the configuration file of a form into the members of a CwSetVarDefinition and reports in
 * German and English what is wrong with it. ParseDefinition runs a CwSetVarParser and adds a
 * headline when Parse fails. Parse takes the form's own entries and defaults first, because the
 * variables fall back on them. ReadVariable does the bulk of the work: it reads one section
 * through CwSetVarKeys, checks it and appends the finished variable. Results go straight into
 * result_, so a failed parse leaves it partly filled.
 */
#include "forms/definition/CwSetVarParser.h"

#include "base/CuListText.h"
#include "base/CuNumber.h"
#include "base/CuStr.h"
#include "files/CuDrive.h"
#include "files/CuPath.h"
#include "forms/definition/CwSetVarHint.h"
#include "forms/definition/CwSetVarKeys.h"
#include "settings/CuVariables.h"
#include "settings/CwCfgFile.h"

#include <algorithm>
#include <utility>

namespace
{
std::string withLineFeeds (std::string text)
{
    std::ranges::replace (text, CwSetVarLineBreak, '\n');
    return text;
}

// Stands in for the kind when the type name is not found, so that ReadVariable can still read and
// check the other entries before it reports the type. It has static storage because variables hold
// a pointer to their kind.
constexpr CwSetVarKind unknownKind;
}

bool CwSetVarDefinition::ParseDefinition (CwSetVarSource& source, std::shared_ptr<CwCfgFile> config)
{
    if (CwSetVarParser (*this, source, std::move (config)).Parse ())
        return true;
    const std::string& file = source.FileName ();
    constexpr int invalidValue = 15913;
    // The general number is used only when no earlier failure has left an id. After a specific
    // one, such as 10811 for a form without variables, 0 is passed instead.
    const int id =
        CuThreadContext::Get ().messageId == 0 ? invalidValue : 0; // scripts see by it that all is not well
    return file.empty () ? CuFail (id, {"Die Variablendefinition ist fehlerhaft:", "Invalid variable definition:"})
                         : CuFail (id,
                                   {"Die Variablendefinition der Datei \"[*]\" ist fehlerhaft:",
                                    "Invalid variable definition in file \"[*]\":"},
                                   file);
}

bool CwSetVarParser::Parse ()
{
    // Has to be set before ReadForm and ReadVariables, since HelpPath resolves help files against
    // it.
    result_.definitionFile_ = source_.FileName ();
    ReadMessages ();
    const bool isFormValid = ReadForm ();
    // A bad form entry is held back in isFormValid, so Approve and ReadDefaults still run and can
    // report their own failures. With a TabListRatio of 0.7, parsing stops only just before
    // ReadVariables.
    if (!Approve () || !ReadDefaults () || !isFormValid || !ReadVariables () || !CheckNames ())
        return false;
    // Handlers are collected only once the form, its variables and their names have passed.
    result_.handlerScript_ = CwSetVarDefinition::CollectHandlers (source_);
    return true;
}

void CwSetVarParser::ReadMessages ()
{
    // A message that lacks one of the languages gets an empty text for it, not the text of the
    // other language.
    for (const CwCfgMessage& message : config_->Messages ())
        result_.messages_.Set (message.name, {message.german.value_or (""), message.english.value_or ("")});
}

bool CwSetVarParser::ReadForm ()
{
    const std::string& section = result_.mainSection_;
    result_.helpFile_ = HelpPath (config_->GetValueLang (CuGetLanguage (), section, "HelpFile"));
    result_.helpTopic_ = config_->GetValueLang (CuGetLanguage (), section, "HelpTopic");
    result_.dialogIcon_ = config_->GetValue (section, "DialogIcon");
    // Includes the entries that ReadDefaults reads later. An entry that is newly supported in the
    // main section must be added here too, or it ends up in unread_ although it is used.
    constexpr std::string_view known[] = {"Title",    "HelpFile", "HelpTopic",          "DialogIcon", "TabListRatio",
                                          "Required", "Nullable", "IgnoreInitialValue", "AutoToolTip"};
    for (std::string& entry : config_->EntryNames (section))
        if (!CwSetVarIsOneOf (entry, known))
            result_.unread_.emplace_back (section, std::move (entry));

    const std::string ratio = config_->GetValue (section, "TabListRatio");
    // Without the entry, tabListRatio_ keeps the value it already has.
    if (ratio.empty ())
        return true;
    std::size_t used = 0;
    const auto value = CuReadDouble (ratio, &used);
    // The length check refuses trailing characters: "0.3x" would otherwise pass as 0.3. The range
    // is written as a negated "inside" test, so that a NaN, for which each comparison is false, is
    // refused as well. 0 and 0.25 pass, 0.05 does not.
    if (!value || used != ratio.size () || (*value != 0 && !(*value >= 0.1 && *value <= 0.5)))
    {
        // The detail is reported before the sentence that introduces it, as ParseDefinition also
        // does with its headline. In that sentence [1] is the section and [2] the entry, whatever
        // their order in the text.
        CuFail (0, {"Möglich sind 0 und 0.1 bis 0.5.", "It can be 0, or from 0.1 to 0.5."});
        return CuFail (10838,
                       {"Der Eintrag \"[2]\" der Sektion [[1]] hat einen ungültigen Wert:",
                        "Entry \"[2]\" in section [[1]] has an invalid value:"},
                       section, "TabListRatio");
    }
    result_.tabListRatio_ = *value;
    return true;
}

bool CwSetVarParser::ReadDefaults ()
{
    const std::string& section = result_.mainSection_;
    // The last arguments repeat the initial values in Defaults; change them together. The chain
    // ends at the first entry that cannot be read.
    return config_->GetBool (section, "Required", defaults_.isRequired, true) &&
           config_->GetBool (section, "Nullable", defaults_.isNullable, false) &&
           config_->GetBool (section, "IgnoreInitialValue", defaults_.ignoresInitialValue, false) &&
           config_->GetBool (section, "AutoToolTip", defaults_.hasToolTip, false);
}

bool CwSetVarParser::ReadVariables ()
{
    // The first variable that fails ends the loop; those before it stay in result_.variables_.
    for (const std::string& name : config_->ListItems (result_.mainSection_))
        if (!ReadVariable (name))
            return false;
    return !result_.variables_.empty () ||
           CuFail (10811,
                   {"Es wurden keine Variablen-Einträge in der Sektion [[*]] der Datei gefunden.",
                    "The file does not contain any variable definitions in section [[*]]."},
                   result_.mainSection_);
}

// Reads one variable in stages. Reading errors collect in keys and are asked for with IsValid at a
// few points, while conflicts between entries return at once. Only a variable that passes
// everything is added to the form, and only then are its unread entries noted.
bool CwSetVarParser::ReadVariable (const std::string& name)
{
    CwSetVarKeys keys (config_, name, {result_.key_, result_.keyMode_});
    if (!keys.Exists ())
        return keys.Fail (10802,
                          {"Die Variable \"[*]\" hat keine Beschreibung (die Datei enthält keine Sektion [[*]]).",
                           "Missing description for variable \"[*]\" (the section [[*]] does not exist)."},
                          name, keys.Section ());

    const std::string typeName = keys.Text ("Type");
    const CwSetVarKind* const type = FindSetVarType (typeName);
    const CwSetVarKind& kind = type ? *type : unknownKind;
    using Role = CwSetVarKind::Role;

    CwSetVarVar variable {.config = keys.Text ("Config"),
                          .title = keys.Shown ("Title"),
                          .trailing = keys.Shown ("Trailing"),
                          .description = withLineFeeds (keys.Shown ("Description")),
                          .toolTip = withLineFeeds (keys.Shown ("ToolTip")),
                          .customAction = keys.Shown ("CustomAction"),
                          .customMenu = keys.Shown ("CustomMenu"),
                          .requiredMessage = keys.Shown ("RequiredMsg"),
                          .kind = &kind};
    // Variables in the command are expanded here, once, so the stored command holds the values of
    // the time of parsing.
    if (const std::string command = keys.Text ("CheckCmd32"); !command.empty ())
        variable.checkCommand = CuStuff::ExpandVariables (command, CuStuff::AllSources);
    // Boxes and lines keep the initial column values, and their column entries are not asked for.
    if (kind.role != Role::Box && kind.role != Role::Line)
    {
        variable.columnPos = keys.Integer ("ColumnPos");
        variable.columnMax = keys.Integer ("ColumnMax");
        // A count of 0 leaves the initial value of columnCount in place. A negative count is taken
        // over, and CheckColumns refuses it if a position is given.
        if (const int count = keys.Integer ("ColumnCount"))
            variable.columnCount = count;
    }
    if (!ReadHelp (keys, variable))
        return false;

    // An entry of the variable's own section wins; otherwise the default of the main section
    // applies.
    variable.isRequired = keys.IsOn ("Required", defaults_.isRequired);
    variable.isNullable = keys.IsOn ("Nullable", defaults_.isNullable);
    variable.ignoresInitialValue = keys.IsOn ("IgnoreInitialValue", defaults_.ignoresInitialValue);
    const bool hasHint = keys.IsOn ("AutoToolTip", defaults_.hasToolTip);
    variable.isFullRow = keys.IsOn ("FullRow");
    variable.hasFixedFont = keys.IsOn ("FixedFont");
    variable.skipFocus = keys.OneOf<CwSetVarVar::SkipFocus> ("SkipFocus", "N|Y|IfNotEmpty");
    variable.sameRow = keys.OneOf<CwSetVarVar::SameRow> ("SameRow", "N|Y|First");
    variable.columnGroup = keys.OneOf<CwSetVarVar::ColumnGroup> ("ColumnGroup", "N|Y|FirstColumn|NextColumn");
    variable.initialStatus =
        keys.OneOf<CwSetVarVar::InitialStatus> ("InitialStatus", "Normal|Disabled|DisabledExcludeText|Hidden");
    // The reads above return values, not success, so this is where their errors first take effect.
    // The checks below can then rely on values that were readable.
    if (!keys.IsValid ())
        return false;

    if (variable.sameRow != CwSetVarVar::SameRow::No && variable.columnGroup != CwSetVarVar::ColumnGroup::No)
        return keys.Fail (
            10834,
            {"In der Sektion [[*]] dürfen die Einträge \"[*]\" und \"[*]\" nicht beide angegeben werden.",
             "In section [[*]] the entries \"[*]\" and \"[*]\" may not be combined."},
            keys.Section (), "SameRow", "ColumnGroup");
    // Only labels may do without a Config name; boxes and lines need one too.
    if (variable.config.empty () && kind.role != Role::Label)
        return keys.Fail (10814,
                          {"Die Variable \"[*]\" hat keine Config-Zuordnung (die Datei enthält in der Sektion [[*]] "
                           "keinen Eintrag \"[*]\").",
                           "Missing config name for variable \"[*]\" (the section [[*]] contains no entry \"[*]\")."},
                          name, keys.Section (), "Config");
    if (!CheckColumns (keys, variable))
        return false;
    // Returns nothing: a faulty menu is noted in keys and stops the variable at the IsValid checks
    // below.
    CheckCustomMenu (keys, variable.customMenu);
    // Asked this late so that the faults checked above are reported first. The list of possible
    // types comes before the sentence that names the wrong one.
    if (!type)
    {
        keys.Fail (0,
                   {"Der Eintrag \"[*]\" nennt eine dieser Arten von Feldern: [*]",
                    "The entry \"[*]\" names one of these kinds of fields: [*]"},
                   "Type", ListSetVarTypes ());
        return keys.Fail (10807,
                          {"Der Datentyp \"[*]\" der Variablen \"[*]\" ist unzulässig.",
                           "Invalid data type \"[*]\" for variable \"[*]\"."},
                          typeName, name);
    }
    // The kind reads its own entries here and can report errors through keys as well, hence the
    // second IsValid check. A kind without a define function leaves data as it was.
    if (keys.IsValid () && kind.define)
        variable.data = kind.define (keys, variable);
    if (!keys.IsValid ())
        return false;

    // Drops the requirement even if the definition asks for it, where the kind cannot be required
    // or the field is read-only.
    if (!kind.canBeRequired || variable.isReadOnly)
        variable.isRequired = false;
    // A full row leaves no place for a separate title. The text moves to unseenTitle and title
    // becomes empty, unless the kind shows its title itself.
    if (variable.isFullRow && !kind.hasOwnTitle)
        variable.unseenTitle = std::exchange (variable.title, {});
    // Comes after the data and the help topic are set, since the hint is made from the variable.
    // It goes on a new line below a tool tip from the definition, or stands alone if there is
    // none.
    if (const std::string hint = hasHint ? CwSetVarHint::Of (variable) : std::string (); !hint.empty ())
        (variable.toolTip += variable.toolTip.empty () ? "" : "\n") += hint;

    // The variable keeps a plain pointer to the page, so pages must stay at their address as long
    // as variables refer to them.
    variable.tabPage = &result_.GetTabPage (keys.Text ("TabPage"), config_.get ());
    // Must stay behind kind.define and the TabPage entry; entries read after this point would be
    // listed as unread.
    for (std::string& entry : keys.Unread ())
        result_.unread_.emplace_back (keys.Section (), std::move (entry));
    result_.variables_.push_back (std::move (variable));
    return true;
}

// Help files lie beside the definition, or in the current directory: a definition that a script has put together lies
// among the temporary files.
std::string CwSetVarParser::HelpPath (const std::string& file) const
{
    if (file.empty () || CuIsUrl (file))
        return file;
    std::string path = CuPath::FromHostForm (file);
    std::string beside = CuPath::MakeAbsolute (path, result_.definitionFile_, false);
    // The current directory counts only if the file is there and not beside the definition. If it
    // is in neither place, the path beside the definition is returned, so the result is not proof
    // that the file exists.
    return !CuDrive::FileExists (beside) && CuDrive::FileExists (path) ? path : beside;
}

bool CwSetVarParser::ReadHelp (CwSetVarKeys& keys, CwSetVarVar& variable)
{
    // The section name serves as topic here, and the entries HelpTopic and HelpFile are not asked
    // for.
    if (result_.hasHelpBySection_)
    {
        variable.helpFile = CwSetVarVar::NoHelpFile;
        variable.helpTopic = keys.Section ();
        return true;
    }
    // Without a topic there is no help for the variable, and a HelpFile entry alone has no effect.
    std::string topic = keys.Shown ("HelpTopic");
    if (topic.empty ())
        return true;
    std::string file = HelpPath (keys.Shown ("HelpFile"));
    // The form's help file has already been through HelpPath in ReadForm and is taken as it is.
    if (file.empty ())
        file = result_.helpFile_;
    if (file.empty ())
        return keys.Fail (10803,
                          {"Die Variable \"[*]\" definiert ein Hilfethema, hat aber keine zugeordnete Hilfedatei.",
                           "Missing help file for variable \"[*]\"."},
                          keys.Variable ());
    variable.helpFile = std::move (file);
    variable.helpTopic = std::move (topic);
    return true;
}

bool CwSetVarParser::CheckColumns (CwSetVarKeys& keys, const CwSetVarVar& variable)
{
    const int pos = variable.columnPos, max = variable.columnMax, count = variable.columnCount;
    // Zero means "not given", so either both values are set or neither is.
    if ((pos == 0) != (max == 0))
        return keys.Fail (10834,
                          {"In der Sektion [[*]] müssen beide Einträge zusammen angegeben werden:\n[*]\n[*]",
                           "In section [[*]] both entries must be specified:\n[*]\n[*]"},
                          keys.Section (), "ColumnPos", "ColumnMax");
    if (max < 0)
        return keys.Invalid ("ColumnMax", 10834);
    if (pos < 0 || pos > max)
        return keys.Invalid ("ColumnPos", 10834);
    // Positions count from 1. With ColumnMax 4 and ColumnPos 3 the field can span 4 - 3 + 1 = 2
    // columns, so a count of 3 fails. Without a position the count is not checked at all.
    return pos < 1 || (count >= 1 && count <= max - pos + 1) || keys.Invalid ("ColumnCount", 10834);
}

void CwSetVarParser::CheckCustomMenu (CwSetVarKeys& keys, const std::string& menu)
{
    constexpr std::size_t mostPairs = 40;
    if (menu.empty ())
        return;
    // A separator after a backslash does not split. "A|x|B|y" has 4 parts and so 2 pairs; 80 parts
    // are still accepted, 81 fail as odd and 82 as too many.
    const std::size_t count = CuSplitEscaped (menu, '|', '\\').size ();
    if (count % 2 != 0)
        keys.Fail (10833, {"Der Eintrag muß eine gerade Anzahl von Strings enthalten.",
                           "The entry must contain an even number of strings."});
    else if (count > 2 * mostPairs)
        keys.Fail (10833,
                   {"Der Eintrag darf nicht mehr als [*] String-Paare enthalten.",
                    "The entry may not contain more then [*] pairs of strings."},
                   mostPairs);
    else
        return;
    // Reached only after one of the complaints above; it adds which entry they are about.
    keys.Invalid ("CustomMenu");
}

// Each variable that has a later namesake is named.
bool CwSetVarParser::CheckNames ()
{
    std::string doubles;
    int count = 0;
    const auto& variables = result_.variables_;
    // Names are compared without regard to case, and variables without a Config name are passed
    // over. For "A", "a", "A" the first two each have a later namesake, so both are listed, count
    // is 2 and the plural message is used.
    for (auto variable = variables.begin (); variable != variables.end (); ++variable)
        if (!variable->config.empty () &&
            std::any_of (std::next (variable), variables.end (),
                         [&] (const CwSetVarVar& other) { return CuStrIEqual (other.config, variable->config); }))
        {
            (doubles += count ? "\n" : "") += variable->config;
            ++count;
        }
    if (count == 0)
        return true;
    return count == 1
               ? CuFail (10820,
                         {"Die Datei \"[*]\" definiert mehrere Data-Sektionen für die Variable \"[*]\".",
                          "File \"[*]\" contains multiple data sections for the variable \"[*]\"."},
                         config_->Title (), doubles)
               : CuFail (10821,
                         {"Die Datei \"[*]\" definiert mehrere Data-Sektionen für die folgenden Variablen:\n[*]",
                          "File \"[*]\" contains multiple data sections for the following variables:\n[*]"},
                         config_->Title (), doubles);
}
