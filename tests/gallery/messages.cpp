// Message boxes, from the shortest to the longest.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "ui/messages/CwMsgBox.h"

namespace
{
// Opens message boxes with different texts, icons and buttons and has each photographed while it
// is open. Every picture goes through box, which first registers an action for the title and then
// calls CwMsgBox::Show; the action takes the picture and ends the box, so that Show can return.
// The title passed in therefore serves both as the caption and as the key by which the window is
// found. Texts are picked inside the lambdas, because the language is not yet set when the picture
// objects are constructed.
void box (const GalleryPicture::Shot& shot, std::string_view title, std::string_view text, std::uint32_t style,
          const CwMsgBoxOptions& options = {})
{
    const UiDriver user;
    user.expect (title,
                 [&] (UiWindow& window)
                 {
                     shot (window);
                     window.end (0);
                 });
    CwMsgBox::Show (nullptr, title, text, style, options);
}

const GalleryPicture shortest ("message",
                               [] (const GalleryPicture::Shot& shot) {
                                   box (shot, "Velantis",
                                        CuPickText ({"Die Datei wurde gespeichert.", "The file has been saved."}),
                                        CwMsgBox::Ok);
                               });

const GalleryPicture question (
    "message-question",
    [] (const GalleryPicture::Shot& shot)
    {
        CwMsgBoxOptions options;
        options.dontShowEntry = "HKCU\\Software\\Test\\Question";
        box (shot, CuPickText ({"Assistent beenden", "Close wizard"}),
             CuPickText (
                 {"Sie haben Daten eingegeben, die noch nicht gespeichert sind. Wenn Sie den Assistenten jetzt "
                  "beenden, gehen sie verloren.\n\nMöchten Sie den Assistenten wirklich beenden?",
                  "You have entered data that has not been saved. If you close the wizard now, it will be lost.\n\n"
                  "Do you really want to close the wizard?"}),
             CwMsgBox::YesNoCancel | CwMsgBox::Question | CwMsgBox::SecondIsDefault, options);
    });

const GalleryPicture error (
    "message-error",
    [] (const GalleryPicture::Shot& shot)
    {
        CwMsgBoxOptions options;
        options.timeout = 100;
        box (shot, CuPickText ({"Velantis 1.3.20 - Fehler (Code 10501):", "Velantis 1.3.20 - Error (Code 10501):"}),
             CuPickText ({"Das Skript konnte nicht gestartet werden.\n\nFehler beim Öffnen des Registry-Schlüssels "
                          "\"HKEY_LOCAL_MACHINE\\Software\\Morvane\\Velantis\": Windows-Fehler 5: Zugriff verweigert "
                          "(RegOpenKeyExA)\n\nBitte wenden Sie sich an Ihren Systembetreuer.",
                          "The script could not be started.\n\nError opening the registry key "
                          "\"HKEY_LOCAL_MACHINE\\Software\\Morvane\\Velantis\": Windows error 5: Access denied "
                          "(RegOpenKeyExA)\n\nPlease contact your system administrator."}),
             CwMsgBox::AbortRetryIgnore | CwMsgBox::Error, options);
    });

const GalleryPicture many (
    "message-long",
    [] (const GalleryPicture::Shot& shot)
    {
        std::string text;
        for (int i = 1; i <= 90; ++i)
            text += CuPickText ({"Zeile ", "Line "}), text += std::to_string (i) + (i < 90 ? "\n" : "");
        box (shot, "Velantis", text, CwMsgBox::OkCancel | CwMsgBox::Warning);
    });

const GalleryPicture buttons (
    "message-buttons",
    [] (const GalleryPicture::Shot& shot)
    {
        CwMsgBoxOptions options;
        // The bars separate the buttons. A doubled ampersand stands for a visible one and a single
        // one marks the access key: &&T&hree reads &Three with the key H, because T is already
        // taken by &Two. In the same way F&ive leaves F to &Four. Keep the access keys distinct
        // within each language when changing a label.
        options.buttons = CuPickText ({"&Eins|&Zwei|&&&Drei|&Vier|&Fünf|&Sechs|&Alle übernehmen|&-&Abbrechen",
                                       "&One|&Two|&&T&hree|&Four|F&ive|&Six|&Accept all|&-&Cancel"});
        options.helpFile = "http://localhost/";
        box (shot, "Velantis", CuPickText ({"Welche der Möglichkeiten soll es sein?", "Which one shall it be?"}),
             CwMsgBox::Ok | CwMsgBox::Question, options);
    });
}
