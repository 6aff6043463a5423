#include "forms/definition/CwSetVarHint.h"

#include "forms/definition/CwSetVarVar.h"

std::string CwSetVarHint::Of (const CwSetVarVar& variable)
{
    CwSetVarHint hint;
    if (variable.kind->hint)
        variable.kind->hint (hint, variable);
    if (!variable.helpTopic.empty ())
        hint.Add (
            {"Weitere Informationen erhalten Sie, indem Sie den Cursor in das Eingabefeld setzen und die F1-Taste "
             "drücken.",
             "For further information please click the control and press the F1 button."});
    return std::move (hint.text_);
}

void CwSetVarHint::AddColors ()
{
    Add ({"Korrekte, aber noch unvollständige Eingaben werden mit gelber, fehlerhafte Eingaben mit roter "
          "Hintergrundfarbe angezeigt.",
          "Input that is correct but incomplete is shown on yellow background, invalid input is shown on red "
          "background."});
}

void CwSetVarHint::AddDoubleClick ()
{
    Add ({"Ein Doppelklick auf eine Zeile der Liste schließt die Eingabe ab.",
          "A double click on any of the lines completes the input."});
}

void CwSetVarHint::Continue (const CuText& text)
{
    if (!text_.empty ())
        text_ += CuPickText (text);
}
