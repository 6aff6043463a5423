// Trees as people know their files, and the choice of systems and languages.
#include "base/CuText.h"
#include "dialogs/CmScriptAdd.h"
#include "gallery/gallery.h"
#include "platform/ui/UiDialog.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSTable.h"
#include "script/value/CwSTree.h"

namespace
{
std::string pick (const CuText& text)
{
    return std::string (CuPickText (text));
}

// Builds a picture of a dialog that a script would open: it selects and toggles the chosen
// entries, takes the shot and cancels. The window is recognised by the title "Velantis", so
// whatever open does must use that title, as explorer and systems do.
template <class Open>
GalleryPicture dialog (const char* name, std::vector<CuText> chosen, Open open)
{
    return {name, [=] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                user.expect ("Velantis",
                             [&] (UiWindow& window)
                             {
                                 for (const CuText& text : chosen)
                                 {
                                     // The Space key acts on the entry chosen just before, so each
                                     // text gets both steps before the next one has its turn.
                                     window.choose (CuPickText (text));
                                     window.key (Qt::Key_Space);
                                 }
                                 shot (window);
                                 window.end (UiDialog::Cancel);
                             });
                // A new host for each run, so that no picture depends on what an earlier one left
                // behind.
                CmScriptAdd host ({});
                open (host);
            }};
}

// Creates the given number of directories with 12 files each: 4 of them make 52 nodes, and 0
// leaves an empty tree.
CwSValue files (int directories)
{
    CwSValue value;
    auto& tree = value.Create<CwSTree> ();
    for (int i = 1; i <= directories; ++i)
    {
        const auto directory = *tree.InsertNode (pick ({"Abteilung ", "Department "}) + std::to_string (i), {});
        tree.SetAttr (directory, "Description", pick ({"Dokumente der Abteilung", "Documents of the department"}));
        for (int j = 1; j <= 12; ++j)
        {
            // The number belongs to the second choice alone, because + binds more tightly than ?:.
            // So the third file has the long name without a number, and the others are called
            // "Report 1", "Report 2" and so on.
            const auto file =
                *tree.InsertNode (j == 3 ? pick ({"Protokoll der gemeinsamen Sitzung aller Abteilungen im Herbst",
                                                  "Minutes of the joint meeting of all departments in autumn"})
                                         : pick ({"Bericht ", "Report "}) + std::to_string (j),
                                  {}, directory);
            // Spreads the sizes without order: 37 KB for the first file, 74 KB for the second, and
            // 11 KB for the third, as 111 % 100 is 11.
            tree.SetAttr (file, "Size", std::to_string (j * 37 % 100) + " KB");
            tree.SetAttr (file, "Description", pick ({"Noch nicht freigegeben", "Not released yet"}));
        }
    }
    return value;
}

// The result, the tree and the columns are local and have to outlive the call, as the arguments
// refer to them.
void explorer (CmScriptAdd& host, int directories, std::uint32_t flags, bool hasColumns, int lines)
{
    CwSTable result (CwSTypeDesc::InitTable (CwSType::String, 3));
    CwSValue tree = files (directories), columns;
    auto& table = columns.Create<CwSTable> (CwSTypeDesc::InitTable (CwSType::String, 3));
    // Each row names an attribute, the title of its column and a "1". The first row has no
    // attribute name and is titled "Name". The table is filled in any case, but handed over only
    // if hasColumns is set.
    for (const auto& [attribute, title] : {std::pair {"", CuText {"Name", "Name"}}, {"Size", {"Größe", "Size"}}})
        table.AddRow (
            std::array {CwSValue::String (attribute), CwSValue::String (pick (title)), CwSValue::String ("1")});
    CwSExplorerDlgArgs arguments {
        .result = result,
        .tree = tree,
        .columns = hasColumns ? &columns : nullptr,
        .title = "Velantis",
        .header = CuPickText ({"Welche Dokumente sollen archiviert werden?", "Which documents are to be archived?"}),
        .flags = flags,
        .descriptionLines = lines};
    host.ExplorerDlg (arguments);
}

// The mode decides whether the dialog offers both lists or just one of them; the rest of the
// arguments stays the same.
void systems (CmScriptAdd& host, CwSDialogMode mode)
{
    CwSList result (CwSTypeDesc::InitList (CwSType::Integer));
    // The shift binds more tightly than the |, so the two numbers share one value: 0x32C7 in the
    // upper 16 bits and 0x1F40 in the lower ones, together 0x32C71F40.
    CwSOsLangDlgArgs arguments {
        .result = result, .mode = mode, .title = "Velantis", .systems = {0x1F40 | 0x32C7 << 16}};
    host.OsLangDlg (arguments);
}

// Each flag is a single bit, so they can be combined with |: inTree | inList is 4096 + 8192 =
// 12288.
constexpr std::uint32_t filesInTree = 2048, inTree = 4096, inList = 8192, openAll = 8;

const GalleryPicture pictures[] = {
    dialog ("explorer", {{"Abteilung 2", "Department 2"}, {"Bericht 5", "Report 5"}},
            [] (CmScriptAdd& host) { explorer (host, 4, inTree | inList, true, 2); }),
    dialog ("explorer-tree", {{"Bericht 1", "Report 1"}},
            [] (CmScriptAdd& host) { explorer (host, 3, filesInTree | inTree | openAll, false, 0); }),
    dialog ("explorer-empty", {}, [] (CmScriptAdd& host) { explorer (host, 0, inTree | inList, true, 0); }),
    dialog ("systems-languages", {{"Deutsch", "German"}},
            [] (CmScriptAdd& host) { systems (host, CwSDialogMode::Both); }),
    dialog ("systems", {}, [] (CmScriptAdd& host) { systems (host, CwSDialogMode::First); }),
    dialog ("languages", {{"Deutsch", "German"}}, [] (CmScriptAdd& host) { systems (host, CwSDialogMode::Second); })};
}
