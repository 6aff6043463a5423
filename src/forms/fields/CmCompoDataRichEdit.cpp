#include "forms/fields/CmCompoDataRichEdit.h"

class CmCompoDataRichEdit::Editor : public CmScriptRichEditCtrl
{
public:
    Editor (QWidget* parent, CmCompoDataRichEdit& control)
        : CmScriptRichEditCtrl (parent, control.options_), control_ (control)
    {
    }

protected:
    void OnContentChanged () override { control_.FireChanged (); }

private:
    CmCompoDataRichEdit& control_;
};

QWidget* CmCompoDataRichEdit::MakeWindow (QWidget* parent, unsigned)
{
    return new Editor (parent, *this);
}

std::string CmCompoDataRichEdit::GetText () const
{
    return On<Editor> (std::string (), [] (const Editor& editor)
                       { return editor.IsEmpty () ? std::string () : editor.GetContent (); });
}

void CmCompoDataRichEdit::SetText (std::string_view rtf)
{
    On<Editor> ([rtf] (Editor& editor) { editor.SetContent (rtf); });
}
