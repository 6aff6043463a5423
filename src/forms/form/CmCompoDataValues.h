// Between the controls of a field and the state that the checks of its variable know: one pair of functions for each way
// in which controls hold a value. The table of item kinds says which kind uses which.
#pragma once

#include "forms/layout/CwSetVarItemKind.h"

namespace CmCompoDataValues
{
// `input` comes empty.
void readText (const CmCompoDataField& field, CwSetVarInput& input);
void readCheckedText (const CmCompoDataField& field, CwSetVarInput& input); // by the patterns of its edit
void readFloat (const CmCompoDataField& field, CwSetVarInput& input);
void readVersion (const CmCompoDataField& field, CwSetVarInput& input);
void readMultiText (const CmCompoDataField& field, CwSetVarInput& input);
void readTextStore (const CmCompoDataField& field, CwSetVarInput& input);
void readPassword (const CmCompoDataField& field, CwSetVarInput& input);
void readCheck (const CmCompoDataField& field, CwSetVarInput& input);
void readRadio (const CmCompoDataField& field, CwSetVarInput& input);
void readCombo (const CmCompoDataField& field, CwSetVarInput& input);
void readEditCombo (const CmCompoDataField& field, CwSetVarInput& input);
void readList (const CmCompoDataField& field, CwSetVarInput& input);
void readCheckList (const CmCompoDataField& field, CwSetVarInput& input);
void readDateTime (const CmCompoDataField& field, CwSetVarInput& input);
void readSimpleDate (const CmCompoDataField& field, CwSetVarInput& input);
void readSlider (const CmCompoDataField& field, CwSetVarInput& input);
void readStyleText (const CmCompoDataField& field, CwSetVarInput& input);
void readRichEdit (const CmCompoDataField& field, CwSetVarInput& input);
void readTable (const CmCompoDataField& field, CwSetVarInput& input);
void readTableInput (const CmCompoDataField& field, CwSetVarInput& input);
void readTree (const CmCompoDataField& field, CwSetVarInput& input);
void readColumnTree (const CmCompoDataField& field, CwSetVarInput& input);
void readExplorer (const CmCompoDataField& field, CwSetVarInput& input);
void readBox (const CmCompoDataField& field, CwSetVarInput& input); // always "1"

void writeText (CmCompoDataField& field, const CwSetVarRaw& state);
void writeTextStore (CmCompoDataField& field, const CwSetVarRaw& state);
void writePassword (CmCompoDataField& field, const CwSetVarRaw& state);
void writeCheck (CmCompoDataField& field, const CwSetVarRaw& state);
void writeRadio (CmCompoDataField& field, const CwSetVarRaw& state);
void writeCombo (CmCompoDataField& field, const CwSetVarRaw& state);
void writeEditCombo (CmCompoDataField& field, const CwSetVarRaw& state);
void writeList (CmCompoDataField& field, const CwSetVarRaw& state);
void writeCheckList (CmCompoDataField& field, const CwSetVarRaw& state);
void writeDateTime (CmCompoDataField& field, const CwSetVarRaw& state);
void writeSimpleDate (CmCompoDataField& field, const CwSetVarRaw& state);
void writeSlider (CmCompoDataField& field, const CwSetVarRaw& state);
void writeStyleText (CmCompoDataField& field, const CwSetVarRaw& state);
void writeRichEdit (CmCompoDataField& field, const CwSetVarRaw& state);
void writeTable (CmCompoDataField& field, const CwSetVarRaw& state);
void writeTableInput (CmCompoDataField& field, const CwSetVarRaw& state);
void writeTree (CmCompoDataField& field, const CwSetVarRaw& state);
void writeExplorer (CmCompoDataField& field, const CwSetVarRaw& state);
void writeColumnTree (CmCompoDataField& field, const CwSetVarRaw& state);
}
