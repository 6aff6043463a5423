// The editor for formatted texts.
#include "base/CuText.h"
#include "gallery/gallery.h"
#include "ui/texts/CmScriptRichEditCtrl.h"

#include <QTextEdit>
#include <QVBoxLayout>

namespace
{
using Editor = CmScriptRichEditCtrl;

// Shows the editor for formatted text in a plain window: filled, empty and narrow, or read-only.
// No dialog loop is involved, so show calls shot directly, while the window on the stack still
// exists; the editor and the layout belong to that window and go with it. The array at the end
// registers the variants, each with its own options.
void show (const GalleryPicture::Shot& shot, unsigned options, bool isFilled, int width = 440)
{
    QWidget window;
    auto* const column = new QVBoxLayout (&window);
    auto* const editor = new Editor (&window, options);
    column->addWidget (editor);
    if (isFilled)
        editor->SetContent (
            CuPickText ({"{\\rtf1\\ansi\\uc1 \\b Einrichtung\\b0  des \\ul Arbeitsplatzes\\ulnone\\par\n"
                         "\\pard{\\*\\pn\\pnlvlblt}\\fi-360\\li360 Rechner anschlie\\'dfen\\par Konto anlegen\\par\n"
                         "\\pard{\\*\\pn\\pnlvlbody}\\fi-360\\li720 Name\\par Kennwort\\par\n\\pard\\li360\\i Danach "
                         "ist er fertig.\\i0\\par}",
                         "{\\rtf1\\ansi\\uc1 \\b Setting up\\b0  the \\ul workplace\\ulnone\\par\n"
                         "\\pard{\\*\\pn\\pnlvlblt}\\fi-360\\li360 Connect the computer\\par Make the account\\par\n"
                         "\\pard{\\*\\pn\\pnlvlbody}\\fi-360\\li720 Name\\par Password\\par\n\\pard\\li360\\i Then "
                         "it is done.\\i0\\par}"}));
    window.resize (width, 240);
    window.show ();
    editor->setFocus ();
    shot (UiWindow (&window));
}

const GalleryPicture pictures[] = {
    {"rich-edit", [] (auto& shot) { show (shot, Editor::Toolbar | Editor::WordWrap, true); }},
    {"rich-edit-empty", [] (auto& shot) { show (shot, Editor::Toolbar | Editor::WordWrap, false, 200); }},
    {"rich-edit-read-only", [] (auto& shot) { show (shot, Editor::ReadOnly | Editor::Borderless, true); }}};
}
