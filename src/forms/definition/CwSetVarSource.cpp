/*
 * Brings a form definition from a file, an open configuration or a text to the same state: a text
 * and a parsed CwCfgFile. The factories store what they are given; OpenConfig reads and parses at
 * the first successful call and keeps the object for later ones. For files it goes through Read,
 * which fills the placeholders before anything is parsed.
 */
#include "forms/definition/CwSetVarSource.h"

#include "files/CuFile.h"
#include "settings/CwCfgFile.h"
#include "text/CuExpand.h"
#include "text/CuSplitPath.h"

#include <utility>

CwSetVarSource CwSetVarSource::FromFile (std::string file, bool usesDvarFile, CuNameValueList values)
{
    CwSetVarSource source;
    source.name_ = std::move (file);
    source.usesDvarFile_ = usesDvarFile;
    source.values_ = std::move (values);
    return source;
}

CwSetVarSource CwSetVarSource::FromConfig (std::shared_ptr<CwCfgFile> config, std::string text)
{
    CwSetVarSource source;
    source.name_ = config->FileName ();
    // An empty text means that the source is not known, so the object writes its own. This has to
    // happen before config is moved away below.
    source.isObject_ = text.empty ();
    source.text_ = source.isObject_ ? config->GetText () : std::move (text);
    source.isText_ = true;
    source.config_ = std::move (config);
    return source;
}

CwSetVarSource CwSetVarSource::FromText (std::string text, std::string name)
{
    CwSetVarSource source;
    source.name_ = std::move (name);
    source.text_ = std::move (text);
    source.isText_ = true;
    return source;
}

std::shared_ptr<CwCfgFile> CwSetVarSource::OpenConfig ()
{
    if (config_)
        return config_;
    auto config = std::make_shared<CwCfgFile> ();
    if (!(isText_ || Read ()) || !config->OpenText (text_, name_))
        return nullptr;
    return config_ = std::move (config);
}

bool CwSetVarSource::Read ()
{
    if (usesDvarFile_)
    {
        auto values = LoadDvarValues ();
        if (!values)
            return false;
        // Replaces the caller's values altogether; the two lists are not merged.
        values_ = *std::move (values);
    }
    auto text = CuFile::ReadAllLines (name_);
    if (!text)
        return false;
    text_ = *std::move (text);
    if (values_.Count () > 0)
        CuStuff::ReplaceMarkers (text_, "(*", "*)", values_, true);
    values_.Clear ();
    // Keeps OpenConfig from reading the file again if parsing the text fails and it is called once
    // more.
    isText_ = true;
    return true;
}

std::optional<CuNameValueList> CwSetVarSource::LoadDvarValues () const
{
    CwCfgFile file;
    if (!file.OpenFile (CuStuff::SetExtension (name_, "dvar", true)))
        return {};
    // A file without entries gives an empty list, which is not a failure; only an empty optional
    // is.
    CuNameValueList values;
    for (const std::string& name : file.EntryNames ("Data"))
        values.Set (name, file.GetValue ("Data", name));
    return values;
}
