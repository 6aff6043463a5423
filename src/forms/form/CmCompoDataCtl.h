// What all controls of fields have in common: each makes a widget of its own class, and belongs to its form.
#pragma once

#include "forms/form/CmCompoData.h"
#include "forms/form/CmCompoDataConn.h"

#include <memory>

template <class Control, class Self, unsigned traits = CmCompoDataConn::Plain>
class CmCompoDataCtl : public CmCompoDataConn
{
public:
    template <class... Arguments>
    static Self& New (CmCompoData& form, Arguments&&... arguments)
    {
        return form.Own (std::make_unique<Self> (form, std::forward<Arguments> (arguments)...));
    }

    explicit CmCompoDataCtl (CmCompoData& form, const CwSetVarVar* help = nullptr)
        : CmCompoDataConn (form, traits, help)
    {
    }

    // None in a form that is only measured.
    Control* GetControl () const { return static_cast<Control*> (Window ()); }
};
