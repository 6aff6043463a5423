// What scripts open: each dialog as it comes, without anything in it, and with more than fits.
#include "base/CuText.h"
#include "dialogs/CmScriptAdd.h"
#include "gallery/gallery.h"
#include "platform/programs/process.h"
#include "script/builtins/dialogs/DialogArguments.h"
#include "script/value/CwSList.h"
#include "script/value/CwSTable.h"
#include "settings/CwCfgFile.h"
#include "ui/dialogs/CmScriptWorkDlg.h"

namespace
{
// Opens the dialogs that scripts can call, with little, no or too much content, and photographs
// them. Most pictures are made by dialog, which registers takeAndClose for the common title,
// creates a CmScriptAdd as host and lets a lambda call the wanted method with arguments built on
// the spot. Servers and ServerTable produce content of any size for them. The log and the
// background are not ended by an action: the code goes on after showing them and calls shot
// itself.
std::string pick (const char* german, const char* english)
{
    return std::string (CuPickText ({german, english}));
}

std::string longText ()
{
    return pick (
        "Bitte wählen Sie die Server aus, die heute Nacht neu gestartet werden sollen. Während des Neustarts "
        "sind die Dienste dieser Server nicht erreichbar; ihre Benutzer erhalten vorher eine Nachricht.\n"
        "Ein Server, den Sie nicht auswählen, bleibt, wie er ist.",
        "Please choose the servers that are to be restarted tonight. During the restart the services of these "
        "servers cannot be reached; their users get a message before.\n"
        "A server that you do not choose stays as it is.");
}

// The action keeps only a reference to shot, so it has to run before the caller's shot goes away.
// That holds here because the callers open the dialog, and so trigger the action, before they
// return.
UiDriver::Action takeAndClose (const GalleryPicture::Shot& shot)
{
    return [&shot] (UiWindow& window)
    {
        shot (window);
        window.end (UiDialog::Cancel);
    };
}

// A dialog of a script; `open` calls the host.
template <class Open>
GalleryPicture dialog (const char* name, Open open)
{
    // The result is constructed directly in the caller's variable or array element, so the picture
    // is registered once. The lambda keeps its own copy of open, because it runs long after this
    // function has returned.
    return {name, [open] (const GalleryPicture::Shot& shot)
            {
                const UiDriver user;
                // Every lambda given to this function has to use this same title for its dialog;
                // with another one the action would not find the window.
                user.expect ("Velantis", takeAndClose (shot));
                CmScriptAdd host ({});
                open (host);
            }};
}

struct Servers : CwSMultiSz
{
    explicit Servers (int count)
    {
        // Every seventh entry is long, to show how wide texts are handled. With 5 entries there is
        // none, with 200 there are 28, from number 7 to number 196. A count of 0 leaves the list
        // empty.
        for (int i = 1; i <= count; ++i)
            AddString (i % 7 == 0 ? "Backup server in the second computing centre, behind the firewall, number " +
                                        std::to_string (i)
                                  : "Server " + std::to_string (i));
    }
};

struct ServerTable : CwSTable
{
    // The table has four text columns, so the titles below and the cells of each row have to
    // number four as well.
    explicit ServerTable (int rows) : CwSTable (CwSTypeDesc::InitTable (CwSType::String, 4))
    {
        // The titles are picked when the table is built, which happens inside the picture lambdas
        // and thus after the language has been set.
        const std::array<std::string, 4> titles {"Name", pick ("Standort", "Location"), pick ("Größe", "Size"),
                                                 pick ("Letzte Sicherung", "Last backup")};
        for (int i = 0; i < 4; ++i)
            SetColumnTitle (i, titles[static_cast<std::size_t> (i)]);
        // Row 3, for example, becomes SRV-3, Frankfurt, 360 GB; rows whose number is not divisible
        // by 3 get München. With 0 rows only the titles remain.
        for (int i = 1; i <= rows; ++i)
            AddRow (std::array {CwSValue::String ("SRV-" + std::to_string (i)),
                                CwSValue::String (i % 3 == 0 ? "Frankfurt" : "München"),
                                CwSValue::String (std::to_string (i * 120) + " GB"),
                                CwSValue::String ("12.11.2026")});
    }
};

const GalleryPicture pictures[] = {
    dialog ("list",
            [] (CmScriptAdd& host)
            {
                CwSList result;
                host.ListDlg (Servers (5),
                              {.title = "Velantis",
                               .header = CuPickText ({"Welche Server sollen neu gestartet werden?",
                                                      "Which servers are to be restarted?"}),
                               .options = 3,
                               .minSelect = 1},
                              result);
            }),
    dialog ("list-empty",
            [] (CmScriptAdd& host)
            {
                CwSList result;
                host.ListDlg (Servers (0), {.title = "Velantis"}, result);
            }),
    dialog ("list-full",
            [] (CmScriptAdd& host)
            {
                // The result is needed for the call only: takeAndClose cancels the dialog, and
                // nobody reads what was selected.
                CwSList result;
                host.ListDlg (Servers (200), {.title = "Velantis", .header = longText (), .options = 1}, result);
            }),
    dialog ("table",
            [] (CmScriptAdd& host)
            {
                CwSList result;
                host.TableDlg (ServerTable (6), {.title = "Velantis", .header = longText (), .options = 3}, result);
            }),
    dialog ("table-single",
            [] (CmScriptAdd& host)
            {
                CwSList result;
                host.TableDlg (ServerTable (40), {.title = "Velantis", .options = 2}, result);
            }),
    dialog ("programs",
            [] (CmScriptAdd& host)
            {
                CwSTable programs (CwSTypeDesc::InitTable (CwSType::String, 4));
                // The running gallery itself serves as the example program, so the file in the
                // table belongs to a process that really exists.
                const auto own = platform::processInfo (platform::currentProcessId ());
                const std::array<CwSValue, 4> cells {CwSValue::String (pick ("Textverarbeitung", "Word processor")),
                                                     CwSValue::String (own->file), CwSValue::String ("4"),
                                                     CwSValue::String ("")};
                programs.AddRow (cells);
                CwSProcessDlgArgs arguments {
                    .programs = programs,
                    .title = "Velantis",
                    .header = CuPickText ({"Bitte beenden Sie diese Programme:", "Please close these programs:"}),
                    .timeout = 90};
                host.ProcessDlg (arguments);
            }),
};

const GalleryPicture font (
    "font",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        // This dialog brings its own title, which depends on the language, so the helper with the
        // fixed title cannot be used.
        user.expect (CuPickText ({"Schriftart auswählen", "Choose a font"}), takeAndClose (shot));
        CwSFontDlgArgs arguments;
        // The temporary host lives until the end of this statement, and so for as long as the
        // dialog is open.
        CmScriptAdd ({}).FontDlg (arguments);
    });

// Shows the input dialog for a table with the given number of rows. With 0 rows the label is left
// empty as well, so the empty variant differs in more than its missing rows.
void takeTableInput (CmScriptAdd& host, int rows)
{
    CwCfgFile definition;
    // Section Server lists a single field, Name, which is bound to Col1, although the table has
    // four columns. The section name has to be the one passed in the arguments below.
    definition.OpenText ("[Server]\nName\n[Data|Name]\nConfig=Col1\nType=Text\n");
    const ServerTable table (rows);
    CwSValue result;
    CwSTableInputDlgArgs arguments {.result = result,
                                    .table = table,
                                    .definition = definition,
                                    .section = "Server",
                                    .title = "Velantis",
                                    .header = CuPickText ({"Welche Server gibt es?", "Which servers are there?"}),
                                    .options = 2,
                                    .maximum = 100,
                                    .label = rows == 0 ? "" : CuPickText ({"&Standort:", "&Location:"})};
    host.TableInputDlg (arguments);
}

const GalleryPicture tableInput =
    dialog ("table-input-dialog", [] (CmScriptAdd& host) { takeTableInput (host, 12); });
const GalleryPicture emptyTableInput =
    dialog ("table-input-dialog-empty", [] (CmScriptAdd& host) { takeTableInput (host, 0); });

// The log does not wait for the user: after present the code goes on, fills the window and takes
// the picture while log is still alive.
void takeLog (const GalleryPicture::Shot& shot, int lines, bool isFinished)
{
    const UiDriver user;
    CmScriptWorkDlg log (nullptr, {});
    log.present ();
    log.SetStatus (CuPickText ({"Die Server werden aktualisiert. Das kann einige Minuten dauern.",
                                "The servers are being updated. This may take some minutes."}));
    // Every fourth line is an error in bold red, so 30 lines contain seven of them, from 4 to 28.
    // With 0 lines the log stays empty.
    for (int i = 1; i <= lines; ++i)
        log.AddLine (i % 4 == 0 ? "<b><color=Red>Server " + std::to_string (i) + "</color></b>: no answer"
                                : "Server " + std::to_string (i) + ": ok");
    if (isFinished)
        log.ShowCloseButton ();
    shot (UiWindow (&log));
}

const GalleryPicture log ("log", [] (const GalleryPicture::Shot& shot) { takeLog (shot, 30, false); });
const GalleryPicture emptyLog ("log-empty", [] (const GalleryPicture::Shot& shot) { takeLog (shot, 0, false); });
const GalleryPicture finishedLog ("log-finished",
                                  [] (const GalleryPicture::Shot& shot) { takeLog (shot, 30, true); });

const GalleryPicture background (
    "background",
    [] (const GalleryPicture::Shot& shot)
    {
        const UiDriver user;
        CmScriptAdd host ({});
        // The call returns while the background stays up, so the text can be set afterwards. The
        // window is then fetched from the host, which has to live until the picture is taken.
        host.BackgroundDlgShow ({.colorStart = 0xFF0000, .colorTop = 0xFFFFFF, .colorBottom = 0xFFFFFF});
        const std::string text = longText ();
        host.BackgroundDlgText (CuPickText ({"Installation der Arbeitsplätze", "Installation of the workplaces"}),
                                text, "Morvane");
        shot (UiWindow (host.GetHostCWnd ()));
    });
}
