// The program's own small dialogs.
#include "base/CuText.h"
#include "dialogs/CmRegDlg.h"
#include "gallery/gallery.h"
#include "settings/CwReg.h"
#include "ui/dialogs/CuBrowseForFolder.h"
#include "ui/dialogs/CuFileDialog.h"
#include "ui/dialogs/CwAboutDlg.h"
#include "ui/dialogs/CwWorkingDlg.h"
#include "ui/messages/CwDontShowDlg.h"

namespace
{
// Makes the reaction for dialogs that need nothing but a shot. The shot comes first, as there is
// nothing left to show once the window has ended. It is captured by reference, so the reaction
// must not be used after the picture's function has returned.
UiDriver::Action takeAndClose (const GalleryPicture::Shot& shot)
{
    return [&shot] (UiWindow& window)
    {
        shot (window);
        window.end (0);
    };
}

// Create returns while the dialog stays open, so no driver has to wait for it: the texts and the
// progress are set from here, and the window is then looked up by its title. Both layouts go
// through the same calls, including the one without a bar.
void working (const GalleryPicture::Shot& shot, const CwWorkingDlg::Layout& layout)
{
    CwWorkingDlg dialog;
    dialog.Create (nullptr, "", layout);
    dialog.SetText (0, CuPickText ({"Dateien werden kopiert...", "Copying files..."}));
    dialog.SetText (1, "C:\\Program Files\\Morvane\\Velantis\\Wizards\\Accounts\\Resources\\background.bmp");
    dialog.SetProgress (35, 0, 100);
    // The text must equal the dialog's own title in the current language, or the window is not
    // found.
    shot (UiDriver::window (std::string (CuPickText ({"Vorgang wird bearbeitet...", "Working..."}))));
}

const GalleryPicture progress ("working",
                               [] (const GalleryPicture::Shot& shot) { working (shot, {.cancel = true}); });

// Replaces the bar with an animation and sets the line counts itself, where the picture above
// keeps the defaults.
const GalleryPicture animated ("working-animated", [] (const GalleryPicture::Shot& shot)
                               { working (shot, {.animation = 1, .bar = false, .lines1 = 1, .lines2 = 1}); });

const GalleryPicture messages (
    "dontshow",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        user.expect (CuPickText ({"Anzeige von Meldungen", "Messages"}), takeAndClose (shot));
        // The text is a list of keys and descriptions in turn, separated by bars, here two of
        // each. The four backslashes in the source become two in the string, so the key reads
        // HKCU\\Software\\a with both of them doubled.
        CwDontShowDlg::Show (nullptr, "",
                             CuPickText ({"HKCU\\\\Software\\\\a|Hinweis, dass ein Neustart nötig ist|"
                                          "HKCU\\\\Software\\\\b|Frage vor dem Beenden des Assistenten",
                                          "HKCU\\\\Software\\\\a|Note that a restart is needed|"
                                          "HKCU\\\\Software\\\\b|Question before the wizard ends"}));
    });

// The expectation comes before the call, as in the other pictures that use a driver: the call
// opens the dialog, and the reaction closes it.
const GalleryPicture folders (
    "folders",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        user.expect (CuPickText ({"Verzeichnis auswählen", "Choose a directory"}), takeAndClose (shot));
        CuStuff::BrowseForFolder (nullptr, {.initial = "C:\\Windows\\System32"});
    });

const GalleryPicture registry (
    "registry",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        user.expect (CuPickText ({"Registry-Auswahl", "Registry Selection"}), takeAndClose (shot));
        constexpr char key[] = "HKCU\\Software\\Morvane\\Jobs";
        // The values are written before the dialog opens, so that it finds the key with a text, a
        // number and a list of texts, one of each kind. The entry "Count" that it is asked to
        // start with is among them.
        CuRegSetStr (key, "Folder", "C:\\Jobs\\Archive");
        CwReg::WriteValue (key, "Count", CwRegValue::FromNumber (31));
        CwReg::WriteValue (key, "Users", CwRegValue::FromTexts ({"Ann", "Bob"}));
        CmRegDlg (nullptr, {.key = key, .entry = "Count"}).run ();
    });

const GalleryPicture files ("files",
                            [] (const GalleryPicture::Shot& shot)
                            {
                                const UiDriver user;
                                user.expect (CuPickText ({"Öffnen", "Open"}), takeAndClose (shot));
                                // The choice is a variable and not a temporary, as the dialog is
                                // handed the object itself.
                                CuStuff::FileChoice choice {.initial = "C:\\Windows",
                                                            .filters = CuStuff::ParseFileFilters ("")};
                                CuStuff::FileDialog (nullptr, choice);
                            });

const GalleryPicture about (
    "about",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        user.expect (CuPickText ({"Über Velantis", "About Velantis"}), takeAndClose (shot));
        CwAboutDlg::Content content {.name = "Velantis", .version = "1.3.20"};
        content.description = CuPickText ({"Frei konfigurierbarer Assistent", "Freely configurable wizard"});
        content.extraButton = CuPickText ({"&Modulversionen anzeigen", "Show &module versions"});
        // Both the title and the text behind the extra button are filled with a placeholder, since
        // the picture shows just the button.
        content.extraTitle = content.extraText = "-";
        CwAboutDlg::Show (nullptr, content);
    });
}
