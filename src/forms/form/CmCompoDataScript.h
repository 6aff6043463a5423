// The script of a form, with an engine and a host of its own: the handlers that its definition has for its fields.
//
// It may use only what a text from outside may, unless somebody has approved the definition or the host of the form
// vouches for it.
#pragma once

#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CmCompoData;
class CmCompoDataExt;
struct CwSMsg;

class CmCompoDataScript
{
public:
    CmCompoDataScript (CmCompoData& form, CmCompoDataExt& extension);
    ~CmCompoDataScript ();
    CmCompoDataScript (const CmCompoDataScript&) = delete;
    CmCompoDataScript& operator= (const CmCompoDataScript&) = delete;

    // Reads the handlers, under the name of the file that they are from, and makes them ready to run. With a list of
    // messages they are only checked. False after a message.
    bool Load (std::string_view name, std::vector<CwSMsg>* messages);

    // Lets go of what belongs to the handlers. False after a message.
    bool Finish ();

    const CwSProgram& Program () const noexcept { return program_; }

    // False after a message. A script that ends itself has not failed, unless an answer is due.
    bool Call (std::string_view function, std::span<const CwSValue> arguments, CwSValue& result);

private:
    class Host;

    CmCompoData& form_;
    CmCompoDataExt& extension_;
    std::unique_ptr<Host> host_;
    CwSProgram program_;
    std::unique_ptr<CwScript> engine_;
    bool isPrepared_ = false;
};
