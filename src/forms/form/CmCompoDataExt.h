// What the script of a form can do with it: the Data functions, the structures that its handlers get, and the
// constants.
//
// Every form has an engine, a host and an extension of its own, so a call finds its form by the engine that it comes
// from. Most functions are allowed in some handlers only: the extension knows which one runs.
#pragma once

#include "forms/form/CmCompoDataEvent.h"
#include "script/extension/CwScriptExt.h"

#include <initializer_list>
#include <string_view>

class CmCompoData;

class CmCompoDataExt : public CwScriptExt
{
public:
    explicit CmCompoDataExt (CmCompoData& form) : form_ (form) {}

    CmCompoData& Form () const noexcept { return form_; }

    std::span<const CwSFuncDef> Functions () const override;
    std::span<const CwSTypeDesc> Structs () const override;
    std::span<const CwSConstDef> Constants () const override;

    static CwSTypeDesc StructType (std::string_view name);

    // The members in their order.
    static CwSValue MakeStruct (CwSTypeDesc type, std::initializer_list<CwSValue> members);
    static CwSValue MakeStruct (std::string_view name, std::initializer_list<CwSValue> members)
    {
        return MakeStruct (StructType (name), members);
    }

    // While one is alive, a handler of this kind runs.
    class Running
    {
    public:
        Running (CmCompoDataExt& extension, CmCompoDataEvent event)
            : events_ (extension.running_), before_ (extension.running_)
        {
            // The program's own checks may do what the author's may.
            const bool isCheck = event == CmCompoDataEvent::Validate2;
            events_.set (static_cast<std::size_t> (isCheck ? CmCompoDataEvent::Validate : event));
        }
        ~Running () { events_ = before_; }
        Running (const Running&) = delete;
        Running& operator= (const Running&) = delete;

    private:
        CmCompoDataEvents& events_;
        const CmCompoDataEvents before_;
    };

    // Whether one of the handlers runs in which a function is allowed; false after a message that lists them.
    bool CheckHandler (CmCompoDataEvents allowed) const;

private:
    CmCompoData& form_;
    CmCompoDataEvents running_;
};
