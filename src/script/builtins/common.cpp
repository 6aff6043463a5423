#include "script/builtins/common.h"

#include "base/CuFail.h"
#include "platform/names.h"
#include "programs/CwDriveMask.h"
#include "script/engine/CwSOtherFile.h"
#include "script/value/CwSStructMan.h"

#include <algorithm>
#include <cassert>

void CwSNoteDrive (CwSCall& call, std::string_view path)
{
    if (!call.engine)
        return;
    CwDriveMask mask {call.engine->usedDriveMask};
    mask.AddPath (path);
    call.engine->usedDriveMask = mask.drives;
}

std::string CwSPath (CwSCall& call, std::size_t i)
{
    std::string path = CwSPathOf (call.Text (i));
    CwSNoteDrive (call, path);
    return path;
}

std::string CwSCodePath (CwSCall& call, std::size_t i)
{
    std::string path = call.checkOnly ? CwSPathOf (call.Text (i)) : CwSPathOfCode (*call.engine, call.Text (i));
    CwSNoteDrive (call, path);
    return path;
}

char CwSChar (const CwSCall& call, std::size_t i, char otherwise) noexcept
{
    const std::string_view text = call.Text (i);
    return text.empty () ? otherwise : text[0];
}

std::string_view CwSCharText (const CwSCall& call, std::size_t i, std::string_view otherwise)
{
    const std::string_view text = call.Text (i);
    return text.empty () ? otherwise : text.substr (0, platform::nameCharLength (text));
}

double CwSFloat (const CwSCall& call, std::size_t i) noexcept
{
    return call.Has (i) ? call[i].GetFloat () : 0;
}

std::vector<std::string_view> CwSTexts (const CwSCall& call, std::size_t i)
{
    std::vector<std::string_view> texts;
    if (!call.Has (i))
        return texts;
    const std::span<const CwSValue> values = std::as_const (call[i].Get<CwSList> ()).Values ();
    texts.reserve (values.size ());
    for (const CwSValue& value : values)
        texts.push_back (value.GetString ());
    return texts;
}

std::optional<platform::Account> CwSUser (const CwSCall& call, std::size_t i)
{
    if (!call.Has (i))
        return platform::Account ();
    const auto members = CwSReadStruct (call[i], "ccUserSpec");
    if (!members)
        return std::nullopt;
    const auto text = [&] (std::size_t member) { return std::string ((*members)[member].GetString ()); };
    platform::Account user {text (0), text (1), text (2)};
    const bool isNamed = !user.domain.empty () || !user.name.empty () || !user.sid.empty ();
    return isNamed ? std::move (user) : platform::currentAccount ();
}

CwSValue CwSTextList (std::span<const std::string> texts)
{
    CwSValue result;
    CwSList& list = result.Create<CwSMultiSz> ();
    list.Reserve (texts.size ());
    for (const std::string& text : texts)
        list.AddString (text);
    return result;
}

CwSValue CwSMakeStruct (std::string_view name, std::initializer_list<CwSValue> members)
{
    CwSValue result;
    const std::span<CwSValue> places = result.Create<CwSStruct> (CwSStructMan::Builtin (name)).Values ();
    assert (members.size () <= places.size () && std::equal (members.begin (), members.end (), places.begin (),
                                                             [] (const CwSValue& value, const CwSValue& place)
                                                             { return value.GetType () == place.GetType (); }));
    std::copy (members.begin (), members.end (), places.begin ());
    return result;
}

std::optional<std::vector<CwSValue>> CwSReadStruct (const CwSValue& structure, CwSTypeDesc declared)
{
    const std::span<const CwSMember> members = declared.Detail ().members;
    std::vector<CwSValue> values (members.size ());
    for (std::size_t i = 0; i < members.size (); ++i)
        if (!structure.Get<CwSStruct> ().GetMember (members[i].name, values[i], members[i].type))
            return std::nullopt;
    return values;
}

std::optional<std::vector<CwSValue>> CwSReadStruct (const CwSValue& structure, std::string_view name)
{
    return CwSReadStruct (structure, CwSStructMan::Builtin (name));
}

bool CwSReturnFloat (CwSCall& call, std::optional<double> value)
{
    if (value)
        call.result.SetFloat (*value);
    return value.has_value ();
}

bool CwSReturnTexts (CwSCall& call, const std::optional<std::vector<std::string>>& texts)
{
    if (texts)
        call.result = CwSTextList (*texts);
    return texts.has_value ();
}

bool CwSCheckTextLength (std::uint64_t length)
{
    return length <= CwSMaxTextLength ||
           CuFail (14761,
                   {"Der Text würde mit [*] Zeichen zu lang.", "The text would become too long ([*] characters)."},
                   length);
}
