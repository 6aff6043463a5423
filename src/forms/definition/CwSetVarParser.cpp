#include "forms/layout/CwSetVarDlgLayout.h"

bool CwSetVarDlgLayout::ParseDefinition (CwSetVarSource&, const CwCfgFile&)
{
    return false;
}
