// Objects chosen from trees.
#include "base/CuText.h"
#include "dialogs/CmScriptAdd.h"
#include "gallery/gallery.h"
#include "platform/ui/UiDialog.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "ui/trees/CmScriptTreeCtrl.h"

namespace
{
std::string pick (const CuText& text)
{
    return std::string (CuPickText (text));
}

// A table of text with four columns: a place, a name, a description of two lines, and a last one
// that is filled only for the rows among the servers. The place repeats after four rows, so even a
// few devices cover places of one and of two parts as well as an empty one.
struct Devices : CwSTable
{
    explicit Devices (int count) : CwSTable (CwSTypeDesc::InitTable (CwSType::String, 4))
    {
        const std::string places[] = {pick ({"Drucker\\Laserdrucker", "Printers\\Laser printers"}),
                                      pick ({"Drucker\\Tintenstrahldrucker", "Printers\\Inkjet printers"}),
                                      pick ({"Server", "Servers"}), ""};
        for (int i = 0; i < count; ++i)
        {
            const std::string number = std::to_string (i + 1);
            // For i = 2 the row is "Servers", "Device 3", the description and "2370". The sixth
            // row has the long name instead, without a number, since the number is added only to
            // the short names.
            AddRow (std::array {
                CwSValue::String (places[i % 4]),
                CwSValue::String (
                    i == 5 ? pick ({"Farbdrucker der Abteilung für Öffentlichkeitsarbeit und Veranstaltungen",
                                    "Colour printer of the department for public relations and events"})
                           : pick ({"Gerät ", "Device "}) + number),
                CwSValue::String (pick ({"Steht im ersten Stock, neben der Küche.\nWird nachts ausgeschaltet.",
                                         "On the first floor, beside the kitchen.\nSwitched off at night."})),
                CwSValue::String (i % 4 == 2 ? "2370" : "")});
        }
    }
};

// The text is picked at the first call, which comes from inside a picture's function and not while
// the pictures are being set up. The reference stays valid because the string is static.
const std::string& header ()
{
    static const std::string text =
        pick ({"Bitte wählen Sie die Geräte aus, die ersetzt werden sollen. Geräte, die Sie nicht auswählen, bleiben "
               "noch ein Jahr lang in Betrieb und werden dann erneut geprüft.",
               "Please choose the devices that are to be replaced. Those that you do not choose remain in use for "
               "another year, and are checked again then."});
    return text;
}

// The inner function copies the pointers name and choice and not their text, so both must outlive
// the picture, as string literals do. A choice that is not null makes the user go to the third
// device and press the space bar before the picture is taken.
GalleryPicture tree (const char* name, int count, std::uint64_t options, int lines, const char* choice = nullptr)
{
    return {name, [=] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                // The expectation has to stand before TreeDlg is called: its handler works on the
                // open dialog, takes the picture and then cancels, so that the call can return.
                user.expect ("Velantis",
                             [&] (UiWindow& window)
                             {
                                 if (choice)
                                 {
                                     window.choose (pick ({"Gerät 3", "Device 3"}));
                                     window.key (Qt::Key_Space);
                                 }
                                 shot (window);
                                 window.end (UiDialog::Cancel);
                             });
                CmScriptAdd host ({});
                CwSList result;
                host.TreeDlg (
                    Devices (count),
                    {.title = "Velantis", .header = header (), .options = options, .descriptionLines = lines},
                    result);
            }};
}

// Here chosen is the number of entries that the list already has when the dialog opens; with 0 it
// starts empty.
GalleryPicture list (const char* name, int chosen, std::uint64_t options)
{
    return {name, [=] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                user.expect ("Velantis",
                             [&] (UiWindow& window)
                             {
                                 shot (window);
                                 window.end (UiDialog::Cancel);
                             });
                CmScriptAdd host ({});
                CwSMultiSz values, result;
                // Six entries run from "3|1|will be fetched" to "18|6|will be fetched". The first
                // number goes up in steps of three and stays below the 40 devices of the tree.
                for (int i = 1; i <= chosen; ++i)
                    values.AddString (std::to_string (i * 3) + "|" + std::to_string (i) +
                                      pick ({"|wird abgeholt", "|will be fetched"}));
                const Devices devices (40);
                const CwSWindows::ListChoice choice {
                    .title = "Velantis", .header = header (), .options = options, .descriptionLines = 3};
                // The arguments hold the address of values, so the objects they are made from are
                // named locals that live until TreeListDlg has returned.
                CwSTreeListDlgArgs arguments {.tree = devices, .choice = choice, .values = &values, .result = result};
                host.TreeListDlg (arguments);
            }};
}

using Tree = CmScriptTreeCtrl;
const GalleryPicture pictures[] = {
    tree ("tree", 9, Tree::Sorted | Tree::OpenAll, 3),
    tree ("tree-empty", 0, 0, 3),
    tree ("tree-boxes", 60, Tree::Multiple | Tree::OpenAll, 0, "3"),
    tree ("tree-kept-open", 9, Tree::KeepOpen, CuDescription::aThird, "3"),
    list ("tree-list", 6, Tree::Sorted | Tree::OpenAll | Tree::WithCount | Tree::WithText | Tree::SortByHand),
    list ("tree-list-plain", 0, Tree::Sorted)};
}
