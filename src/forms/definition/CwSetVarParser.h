// Makes the variables of a form from its definition, and decides whether the handlers in there may do everything.
#pragma once

#include "forms/definition/CwSetVarDefinition.h"

#include <memory>
#include <string>

class CwSetVarKeys;

class CwSetVarParser
{
public:
    CwSetVarParser (CwSetVarDefinition& result, CwSetVarSource& source, std::shared_ptr<CwCfgFile> config)
        : result_ (result), source_ (source), config_ (std::move (config))
    {
    }

    bool Parse ();

private:
    // What variables are like that do not say otherwise.
    struct Defaults
    {
        bool isRequired = true, isNullable = false, ignoresInitialValue = false, hasToolTip = false;
    };

    void ReadMessages ();
    bool ReadForm ();
    bool ReadDefaults ();
    bool ReadVariables ();
    bool ReadVariable (const std::string& name);
    std::string HelpPath (const std::string& file) const;
    bool ReadHelp (CwSetVarKeys& keys, CwSetVarVar& variable);
    static bool CheckColumns (CwSetVarKeys& keys, const CwSetVarVar& variable);
    static void CheckCustomMenu (CwSetVarKeys& keys, const std::string& menu);
    bool CheckNames ();

    // ---- CwSetVarApproval.cpp
    bool Approve ();
    bool HasValidStamp () const;
    bool AskService ();
    bool HasHandlersOf (std::string_view file) const;

    CwSetVarDefinition& result_;
    CwSetVarSource& source_;
    std::shared_ptr<CwCfgFile> config_;
    Defaults defaults_;
};
