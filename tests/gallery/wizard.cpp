// The wizard's window on each kind of page, as small as it can be and as large as a usual screen.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "places.h"
#include "platform/files/drives.h"
#include "wizard/CDebugDlg.h"
#include "wizard/CDlg.h"

#include <QTimer>

namespace
{
// The points at which a picture can be taken. Data lies on a way of its own; the others follow one
// another on a single walk through the wizard, in the order given here.
enum class Stage
{
    Choice,
    Data,
    Summary,
    Progress,
    Report,
    Results
};

std::string text (const CuText& both)
{
    return std::string (CuPickText (both));
}

// Goes through the wizard like its user, takes the picture on the way and leaves.
void take (const GalleryPicture::Shot& shot, Stage wanted, QSize size)
{
    const UiDriver user;
    // The language is set before the dialog is built and before the first text is picked, because
    // the driver finds windows and buttons by their words in that language.
    CDataExt::Globals ().Set ("Language", text ({"German", "English"}));
    CDlg dialog (platform::programPath (VELANTIS_TESTS "/gallery/wizard/colleagues.cfg"));
    // The walk passes several stages, but only the wanted one is photographed, so one call takes
    // one picture.
    const auto at = [&] (UiWindow& window, Stage stage)
    {
        if (stage == wanted)
            shot (window);
    };
    user.expect (text ({"Neue Kolleginnen und Kollegen", "New colleagues"}),
                 [&] (UiWindow& window)
                 {
                     const std::string next = text ({"> Weiter", "> Next"});
                     // A default QSize counts as empty and stands for the smallest size that the
                     // window allows.
                     window.widget ()->resize (size.isEmpty () ? window.widget ()->minimumSize () : size);
                     if (wanted == Stage::Data)
                     {
                         window.press (text ({"Rechte ändern", "Change rights"})); // has many pages
                         // Goes on page by page until the wanted entry is seen, so the number of
                         // pages before it does not matter. The entry must exist in the
                         // configuration, since nothing else ends the loop.
                         while (!window.shows ("MAIL-02, Hamburg"))
                             window.press (next);
                         shot (window);
                         return window.end ();
                     }
                     window.press (text ({"Neue Kollegin oder neuen Kollegen einrichten", "Set up a new colleague"}));
                     at (window, Stage::Choice);
                     window.press (next);
                     window.press (next);
                     at (window, Stage::Summary);
                     // While the script tells of its steps.
                     QTimer::singleShot (0, window.widget (), [&] { at (window, Stage::Progress); });
                     // The timer has to be set before this press: it fires from the event loop
                     // while the script is at work, and by the time the press returns the progress
                     // page may be over. Its function refers to locals of this handler, which are
                     // still alive then.
                     window.press (text ({"Fertigstellen", "Finish"}));
                     window.choose (text ({"Warnung", "Warning"}));
                     at (window, Stage::Report);
                     window.press (next);
                     at (window, Stage::Results);
                     window.end ();
                 });
    dialog.run ();
}

// One stage with the names of its two pictures, the first at the smallest size and the second at
// 1280 by 900.
struct Page
{
    const char *small, *large;
    Stage stage;
};
constexpr Page pages[] = {{"wizard-choice", "wizard-choice-large", Stage::Choice},
                          {"wizard-data", "wizard-data-large", Stage::Data},
                          {"wizard-summary", "wizard-summary-large", Stage::Summary},
                          {"wizard-progress", "wizard-progress-large", Stage::Progress},
                          {"wizard-report", "wizard-report-large", Stage::Report},
                          {"wizard-results", "wizard-results-large", Stage::Results}};

// The value itself does not matter: initialising it runs the loop at program start. The
// GalleryPicture objects are temporaries, so it is their construction that counts, twelve times
// for six pages. The functions keep references to the entries of pages, which is static and
// therefore stays.
const bool areThere = []
{
    for (const Page& page : pages)
    {
        GalleryPicture (page.small, [&page] (const GalleryPicture::Shot& shot) { take (shot, page.stage, {}); });
        GalleryPicture (page.large,
                        [&page] (const GalleryPicture::Shot& shot) {
                            take (shot, page.stage, {1280, 900});
                        });
    }
    return true;
}();

const GalleryPicture entryPoints ("wizard-calls",
                                  [] (const GalleryPicture::Shot& shot)
                                  {
                                      CDebugDlg dialog (nullptr);
                                      // This dialog is presented and not run, so the code goes on
                                      // at once and can add the entries, take the picture and end
                                      // the dialog itself, without a driver.
                                      dialog.present ();
                                      for (const char* const call :
                                           {"VxepInitAuth ()", "VxepInit ()", "VxepDefinePage_Person ()",
                                            "VxepDefineAction_New ()", "VxepPrepareWizard ()",
                                            "VxepChangeAction (\"New\", \"VH\")"})
                                          dialog.AddEntry (call);
                                      shot (UiWindow (&dialog));
                                      dialog.end (0);
                                  });
}
