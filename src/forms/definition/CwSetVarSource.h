// Where the definition of a form comes from: a file, a configuration file that is already open, or a text.
//
// Whatever it was, once opened it is a text that can be read again, handed on and stored. Files and texts may hold
// placeholders, (*name*), that are replaced by values of the caller or of a file beside the definition (extension
// dvar).
#pragma once

#include "base/CuNamedList.h"

#include <memory>
#include <optional>
#include <string>

class CwCfgFile;

class CwSetVarSource
{
public:
    static CwSetVarSource FromFile (std::string file, bool usesDvarFile = false, CuNameValueList values = {});
    // The text is what the object was read from, where that is known: errors in handlers name its lines.
    static CwSetVarSource FromConfig (std::shared_ptr<CwCfgFile> config, std::string text = {});
    static CwSetVarSource FromText (std::string text, std::string name);

    // The same object at every call. Nothing when the definition cannot be read; why is reported.
    std::shared_ptr<CwCfgFile> OpenConfig ();

    // The values of the file beside the definition.
    std::optional<CuNameValueList> LoadDvarValues () const;

    // What the definition came from; a text has the name that it was given.
    const std::string& FileName () const noexcept { return name_; }

    // Once opened, with the values in their places.
    const std::string& Text () const noexcept { return text_; }

    // The text is not that of a file, but what an object has written.
    bool IsObject () const noexcept { return isObject_; }

    // Somebody who knows the definition vouches for its handlers.
    void Approve () noexcept { isApproved_ = true; }
    bool IsApproved () const noexcept { return isApproved_; }

private:
    CwSetVarSource () = default;
    bool Read ();

    bool isText_ = false; // text_ holds the definition
    bool isObject_ = false;
    std::string name_, text_;
    bool usesDvarFile_ = false, isApproved_ = false;
    CuNameValueList values_;
    std::shared_ptr<CwCfgFile> config_;
};
