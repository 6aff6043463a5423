#include "script/builtins/values/CwSFFind.h"

#include "base/CuFail.h"
#include "files/CuFileMask.h"
#include "files/CuPath.h"
#include "files/CuWalk.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/value/CwSPathOf.h"
#include "script/value/CwSStruct.h"
#include "script/value/CwSStructMan.h"
#include "time/CuFileTime.h"

namespace
{
const CwSObjectKind kind (CwSType::FFind, [] () -> CwSRefVar* { return new CwSFFind; });

CwSFFind& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSFFind> ();
}

bool isDirectory (const platform::FileInfo& entry) noexcept
{
    return entry.attributes & platform::attribute::directory;
}

// What matches a pattern in full form, in the order of the names.
std::optional<std::vector<platform::FileInfo>> listMatches (const platform::Path& pattern)
{
    const std::size_t nameStart = pattern.text.rfind ('\\') + 1;
    const std::string_view mask = std::string_view (pattern.text).substr (nameStart);
    if (!CuHasWildcards (mask))
    {
        const std::optional<platform::FileInfo> entry = platform::fileInfo (pattern);
        return entry ? std::optional (std::vector {*entry}) : std::nullopt;
    }
    auto entries = CuWalk::Read (pattern.upTo (nameStart), false, platform::Detail::All, mask);
    if (entries)
        std::erase_if (*entries, [&] (const auto& entry) { return !CuMatchSearch (mask, entry.name); });
    return entries;
}

// Scripts ask for the creation by 1, for the last access by 2; anything else is the last change.
FileTime timeOf (const platform::FileInfo& entry, std::int64_t mode) noexcept
{
    return CuToLocalFileTime (mode == 1   ? entry.times.created
                              : mode == 2 ? entry.times.accessed
                                          : entry.times.written);
}
}

std::optional<bool> CwSFFind::FindFirst (std::string_view pattern, bool directories)
{
    found_.clear ();
    current_ = 0;
    const auto path = CuPath::FullPath (pattern, 15960);
    if (!path)
        return std::nullopt;
    if (path->text.empty () || path->text.ends_with ('\\'))
        return false; // nothing, or a root, which is in no directory
    auto matches = listMatches (*path);
    if (!matches)
    {
        const platform::ErrorCode error = platform::lastError ();
        if (error == platform::error::fileNotFound || error == platform::error::pathNotFound)
            return false;
        CuFail (15901,
                {"Fehler bei der Suche nach dem Dateimuster \"[*]\": [*]", "Error while searching for \"[*]\": [*]"},
                pattern, CuSysError (error, "FindFirstFileW"));
        return std::nullopt;
    }
    std::erase_if (*matches, [&] (const auto& entry) { return isDirectory (entry) != directories; });
    found_ = std::move (*matches);
    return !found_.empty ();
}

std::optional<bool> CwSFFind::FindNext ()
{
    if (!Current ())
        return std::nullopt;
    return ++current_ < found_.size ();
}

const platform::FileInfo* CwSFFind::Current () const
{
    if (current_ < found_.size ())
        return &found_[current_];
    CuFail (
        15903,
        {"Die Funktion kann nur nach einem erfolgreichen Aufruf von FindFirst...() oder FindNext() verwendet werden",
         "Function can be called only after a successful call to FindFirst...() or FindNext()"});
    return nullptr;
}

bool Func_FFind_FindFirstFile (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindFirst (CwSPathOf (call.Text (0)), false));
}

bool Func_FFind_FindFirstDir (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindFirst (CwSPathOf (call.Text (0)), true));
}

bool Func_FFind_FindNext (CwSCall& call)
{
    return call.ReturnBool (receiver (call).FindNext ());
}

bool Func_FFind_Name (CwSCall& call)
{
    const platform::FileInfo* const entry = receiver (call).Current ();
    return entry && call.Return (entry->name);
}

bool Func_FFind_Size (CwSCall& call)
{
    const platform::FileInfo* const entry = receiver (call).Current ();
    return entry && call.Return (static_cast<std::int64_t> (entry->size));
}

bool Func_FFind_Date (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (0);
    const platform::FileInfo* const entry = mode ? receiver (call).Current () : nullptr;
    if (entry)
        call.result.SetDate (CuFileTimeDate (timeOf (*entry, *mode)));
    return entry;
}

bool Func_FFind_Time (CwSCall& call)
{
    const std::optional<std::int64_t> mode = call.UInt32 (0);
    const platform::FileInfo* const entry = mode ? receiver (call).Current () : nullptr;
    if (entry)
        call.result.SetTime (CuFileTimeTimeOnly (timeOf (*entry, *mode)));
    return entry;
}

bool Func_FFind_ActElem (CwSCall& call)
{
    const platform::FileInfo* const entry = receiver (call).Current ();
    if (!entry)
        return false;
    CwSStruct& element = call.result.Create<CwSStruct> (CwSStructMan::Builtin ("ccFFind"));
    element.SetMember ("sName", CwSValue::String (entry->name));
    element.SetMember ("iSize", CwSValue::Integer (static_cast<std::int64_t> (entry->size)));
    element.SetMember ("bIsDir", CwSValue::Bool (isDirectory (*entry)));
    constexpr std::pair<const char*, const char*> times[] {
        {"dDateCreate", "tTimeCreate"}, {"dDateAccess", "tTimeAccess"}, {"dDate", "tTime"}};
    for (std::size_t i = 0; i < std::size (times); ++i)
    {
        const FileTime time = timeOf (*entry, static_cast<std::int64_t> (i + 1));
        element.SetMember (times[i].first, CwSValue::Date (CuFileTimeDate (time)));
        element.SetMember (times[i].second, CwSValue::Time (CuFileTimeTimeOnly (time)));
    }
    return true;
}
