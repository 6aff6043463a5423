// Data-entry forms, from definitions as administrators write them.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "messages.h"
#include "settings/CwCfgFile.h"
#include "ui/windows/CuDataDialog.h"

#include <gtest/gtest.h>

namespace
{
// Runs data-entry forms from definitions held as text and hands each open form to the gallery for
// its picture. Three raw strings hold the definitions; take reads one into a CwCfgFile, joins it
// with the values from startValues and runs it through CuDataDialog. The form is ended from
// inside, by an action that take registers under the window title before the run, so the titles
// passed to take have to agree with the definition in both languages. The GalleryPicture objects
// at the end register themselves during static initialization; their lambdas run later, once the
// language is set.
constexpr char server[] = R"([Data]
Title=Server
Title.DE=Serverdaten
Required=N
Intro
Name
Port
Mode
Roles
UseProxy
Proxy
Comment

[Data|Intro]
Type=Label
Description=The server is set up with these values. Everybody in the department sees its name.
Description.DE=Mit diesen Angaben wird der Server eingerichtet. Seinen Namen sehen alle in der Abteilung.

[Data|Name]
Type=ComputerName
Config=Name
Title=&Name:
Required=Y
ToolTip=Name of the server
ToolTip.DE=Name des Servers

[Data|Port]
Type=Number
Config=Port
Title=&Port:
Min=1
Max=65535

[Data|Mode]
Type=Combo
Config=Mode
Title=&Mode:
Title.DE=&Betriebsart:
Display=Fast|Safe
Display.DE=Schnell|Sicher
Values=f|s

[Data|Roles]
Type=List
Config=Roles
Title=&Roles:
Title.DE=&Aufgaben:
Lines=3
Display=Web|Mail|Files
Display.DE=Webseiten|Postfächer|Dateien
Values=w|m|f

[Data|UseProxy]
Type=Bool
Config=UseProxy
Title=Use a pro&xy
Title.DE=Pro&xy verwenden

[Data|Proxy]
Type=Link
Config=Proxy
Title=Proxy &address:
Title.DE=Pro&xy-Adresse:
Flags=ccLinkHttp+ccLinkServer+ccLinkPort
InitialStatus=Disabled

[Data|Comment]
Type=MultiText
Config=Comment
Title=&Comment:
Title.DE=Be&merkung:
Lines=3
AutoWordWrap=Y
Nullable=Y
)";

// The text has to begin with exactly [Data] and a newline, because form-page-list cuts off that
// many characters and puts its own start in front. Each name listed under [Data] has a section
// [Data|name], whose TabPage is one of the keys under [DataTabs], General or More, so a renamed
// key has to be changed in both places.
constexpr char pages[] = R"([Data]
Title=Backup
Title.DE=Datensicherung
Required=N
Box
Host
Share
Rule
Left
Right
Speed
When
Period
Folder
Secret
Kind
Notes

[DataTabs]
General=General
General.DE=Allgemein
More=Schedule
More.DE=Zeitplan

[Data|Box]
Type=Groupbox
Config=Box
Title=Target
Title.DE=Ziel
Count=2
TabPage=General

[Data|Host]
Type=IP
Config=Host
Title=&Host:
Title.DE=&Rechner:
TabPage=General

[Data|Share]
Type=Text
Config=Share
Title=&Share:
Title.DE=&Freigabe:
Max=12
Trailing=(no blanks)
Trailing.DE=(ohne Leerzeichen)
CustomAction=Look for shares
CustomAction.DE=Freigaben suchen
TabPage=General

[Data|Rule]
Type=Line
Config=Rule
Title=Limits
Title.DE=Grenzen
TabPage=General

[Data|Left]
Type=Float
Config=Left
Title=Fr&om:
Title.DE=&Von:
DecimalPlaces=2
SameRow=First
ColumnPos=1
ColumnMax=2
TabPage=General

[Data|Right]
Type=Float
Config=Right
Title=&To:
Title.DE=&Bis:
DecimalPlaces=2
SameRow=Y
ColumnPos=2
ColumnMax=2
TabPage=General

[Data|Folder]
Type=Path
Config=Folder
Title=Fol&der:
Title.DE=&Ordner:
PathType=Directory
FullPath=Local
InsertVar=Environment
TabPage=General

[Data|Secret]
Type=Password
Config=Secret
Title=Pass&word:
Title.DE=&Kennwort:
Confirm=Y
ShowPassword=Y
Nullable=Y
TabPage=General

[Data|Speed]
Type=Slider
Config=Speed
Title=S&peed:
Title.DE=Ge&schwindigkeit:
Min=0
Max=10
TicksBottom=Y
DisplayFormat=[*] MB/s
TabPage=More

[Data|When]
Type=DateTime
Config=When
Title=&When:
Title.DE=&Wann:
DateTimeType=DateTime
TabPage=More

[Data|Period]
Type=SimpleDate
Config=Period
Title=&Period:
Title.DE=&Zeitraum:
ShowControl=7
RequiredControl=0
Range=Y
MinYear=2015
MaxYear=2030
TabPage=More

[Data|Kind]
Type=Radio
Config=Kind
Title=&Kind:
Title.DE=&Art:
Display=Everything|What has changed
Display.DE=Alles|Was sich geändert hat
Values=a|c
TabPage=More

[Data|Notes]
Type=MultiText
Config=Notes
Title=&Notes:
Title.DE=&Notizen:
Lines=0
TabPage=More

[Handler|Main@]
Function DataOnCustomAction_Share (uData As Struct DataCustomAction)
EndFunction
)";

// Row is not listed under [Data]: it is the section that Pairs names in DataSec, and its columns
// Col1 and Col2 have their fields in [Data|Col1] and [Data|Col2]. Note brings its text along as
// ConstantValue and so needs no start value.
constexpr char lists[] = R"([Data]
Title=Project
Title.DE=Projekt
Required=N
Files
Pairs
Nodes
Letter
Note
Steps

[DataTabs]
Lists=Lists
Lists.DE=Listen
Texts=Texts
Texts.DE=Texte

[Data|Files]
Type=Table
Config=Files
Title=&Files:
Title.DE=&Dateien:
Flags=ccListMulti+ccListSort
Table=2|Name|Size||2|report.txt|10|letter.txt|9
Table.DE=2|Name|Größe||2|Bericht.txt|10|Brief.txt|9
TabPage=Lists

[Data|Pairs]
Type=TableInput
Config=Pairs
Title=&Pairs:
Title.DE=&Paare:
Layout=Key|Value
Layout.DE=Schlüssel|Wert
Flags=ccListSort
DataFile=.
DataSec=Row
TabPage=Lists

[Data|Nodes]
Type=ColumnTree
Config=Nodes
Title=&Nodes:
Title.DE=&Knoten:
Columns=Name|Size
Columns.DE=Name|Größe
Menu=&Add|1|&Delete|2
TabPage=Lists

[Data|Letter]
Type=RichEdit
Config=Letter
Title=&Letter:
Title.DE=&Brief:
ContentType=SimpleRtf
Lines=6
AutoWordWrap=Y
TabPage=Texts

[Data|Note]
Type=FormatText
Config=Note
Title=No&te:
Title.DE=&Hinweis:
Extended=Y
Transparent=Y
ConstantValue=<text><block><column><p style="b">Attention</p><p>Everybody who works on this project can read these texts, also in the years to come.</p></column></block></text>
ConstantValue.DE=<text><block><column><p style="b">Achtung</p><p>Alle, die an diesem Projekt arbeiten, können diese Texte lesen, auch in den kommenden Jahren.</p></column></block></text>
TabPage=Texts

[Data|Steps]
Type=FormatText
Config=Steps
Title=&Steps:
Title.DE=&Schritte:
Lines=4
TabPage=Texts

[Row]
Title=Pair
Title.DE=Paar
Col1
Col2

[Data|Col1]
Type=Text
Config=Col1
Title=&Key:

[Data|Col2]
Type=Text
Config=Col2
Title=&Value:
)";

// The keys are Config names from the lists definition. The other two forms get the same values,
// but none of their fields uses one of these names. The text for Steps is picked when this runs,
// so the language has to be set before.
CuDataVarList startValues ()
{
    CuDataVarList values;
    values.Set ("Files", {"1"});
    values.Set ("Steps", {std::string (CuPickText ({"<b>Dateien kopiert</b>\n<color=Green>Server erreicht</color>",
                                                    "<b>Files copied</b>\n<color=Green>Server reached</color>"}))});
    // Split at the bars this gives 2, Key, Value, two empty parts and then Colour, Green, Size,
    // 12: two titles, followed by two pairs.
    values.Set ("Pairs", {"2|Key|Value|||Colour|Green|Size|12"});
    // The raw literal keeps the backslashes for the reader of the value; in an ordinary literal
    // \09 would turn into a NUL and a 9. The \09 stands between name and size, so the first node
    // is Disks with 20 GB, and its children have 12 and 8.
    values.Set ("Nodes", {R"({N"Disks\0920 GB"{}{N"System\0912 GB"{}{}N"Data\098 GB"{}{}}})"});
    return values;
}

void take (const GalleryPicture::Shot& shot, const char* definition, const CuText& title, int page = 0)
{
    const UiDriver user;
    // The action has to be registered before Run, since it is what ends the dialog. The title is
    // picked in the current language, as in Serverdaten for German, and has to match Title or
    // Title.DE of the definition.
    user.expect (CuPickText (title),
                 [&] (UiWindow& window)
                 {
                     // Page 0 sends no key and shows the form as it opens; page 1 sends Ctrl+Tab
                     // once and so reaches the second tab.
                     for (int i = 0; i < page; ++i)
                         window.key (Qt::Key_Tab, Qt::ControlModifier);
                     shot (window);
                     window.end ();
                 });
    CwCfgFile file;
    CuDataVarList values = startValues ();
    // The request only points to the file, so the file has to outlive the run.
    CuDataRequest request {.values = values, .definition = &file, .section = "Data"};
    // If the definition cannot be read, the dialog is not started at all. Either failure is
    // reported with the collected messages, and the recorded failure gives the process for this
    // look a non-zero exit code.
    if (!file.OpenText (definition) || CuDataDialog::Run (request).hasFailed)
        ADD_FAILURE () << takeMessages ();
}

const GalleryPicture formServer ("form-server",
                                 [] (const GalleryPicture::Shot& shot) {
                                     take (shot, server, {"Serverdaten", "Server"});
                                 });
const GalleryPicture formPages ("form-pages",
                                [] (const GalleryPicture::Shot& shot) {
                                    take (shot, pages, {"Datensicherung", "Backup"});
                                });
const GalleryPicture formPages2 ("form-pages-2",
                                 [] (const GalleryPicture::Shot& shot) {
                                     take (shot, pages, {"Datensicherung", "Backup"}, 1);
                                 });
const GalleryPicture formPageList ("form-page-list",
                                   [] (const GalleryPicture::Shot& shot)
                                   {
                                       constexpr std::string_view head = "[Data]\n";
                                       // The head is 7 characters long, so pages + 7 starts at
                                       // Title=Backup. The result reads [Data], TabListRatio=0.2,
                                       // Title=Backup and so on, which puts the extra setting into
                                       // the [Data] section and leaves the rest of the form
                                       // unchanged.
                                       const std::string definition =
                                           std::string (head) + "TabListRatio=0.2\n" + (pages + head.size ());
                                       take (shot, definition.c_str (), {"Datensicherung", "Backup"});
                                   });
const GalleryPicture formLists ("form-lists",
                                [] (const GalleryPicture::Shot& shot) {
                                    take (shot, lists, {"Projekt", "Project"});
                                });
const GalleryPicture formLists2 ("form-lists-2",
                                 [] (const GalleryPicture::Shot& shot) {
                                     take (shot, lists, {"Projekt", "Project"}, 1);
                                 });
}
