// What a kind of field is like: what definitions say of it, which values it takes, how much room it wants, and which
// controls it has.
//
// Each kind is described in one file of its own, in forms/fields, that ends with one of these; nobody else has to tell
// kinds apart. What it leaves out is as most fields have it: a text, in a box of one line.
#pragma once

#include "text/CuWordWrap.h"

#include <any>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

class CmCompoDataBuild;
class CwSetVarHint;
class CwSetVarKeys;
struct CmCompoDataField;
struct CwSetVarHeights;
struct CwSetVarItemView;
struct CwSetVarLayoutMetrics;
struct CwSetVarSurroundings;
struct CwSetVarVar;

// Stands for a line break where a definition or a value has only one line.
inline constexpr char CwSetVarLineBreak = '\xFE';

// The state of a control: on or off and the place in a list (-1: none) are numbers, all others texts.
using CwSetVarRaw = std::variant<int, std::string>;

// What a control holds, as the checks of its variable get it.
struct CwSetVarInput
{
    CwSetVarRaw value;
    bool isForeign = false; // a combo box has a text that is none of its entries
    std::string complaint;  // of the control itself, about what it holds
    bool isUsed = false;    // asked by the form: histories remember it
    bool isTyped = true;    // else a script has given it, or it was confirmed

    const std::string& Text () const { return std::get<std::string> (value); }
};

struct CwSetVarKind
{
    // All but fields belong to the layout, and have no value to speak of.
    enum class Role
    {
        Field,
        Label,
        Box, // around the variables that follow
        Line
    };
    Role role = Role::Field;

    // ---- Its definition

    // Reads the keys that only this kind has and reports what is wrong to them. Gives what the others here need to know
    // of it: `variable.As<Data> ()`.
    std::any (*define) (CwSetVarKeys& keys, CwSetVarVar& variable) = nullptr;
    void (*hint) (CwSetVarHint& hint, const CwSetVarVar& variable) = nullptr; // on how it is filled in
    bool canBeRequired = true;                                                // else an empty value is always allowed

    // ---- Its value

    // What is wrong with it, in words that tell what to do; empty: nothing. Most controls that are more than a text
    // know that themselves.
    std::string (*check) (const CwSetVarVar& variable, const CwSetVarInput& input) = nullptr;

    // What scripts and hosts get for what the control holds; nothing where there is none.
    std::optional<std::string> (*valueOf) (const CwSetVarVar& variable, const CwSetVarInput& input) = nullptr;

    // What the control holds for a value; no value is not the same as an empty one.
    CwSetVarRaw (*stateOf) (const CwSetVarVar& variable, const std::string* value) = nullptr;
    bool (*isNoValue) (std::string_view value) = nullptr; // which texts say so

    // ---- Its place

    // Of the control alone. The height is that of its lines, without what stands beside it.
    int (*width) (CwSetVarVar& variable, const CwSetVarLayoutMetrics& metrics,
                  const CuTxt::Measure& textWidth) = nullptr;
    int (*height) (const CwSetVarVar& variable, const CwSetVarHeights& heights) = nullptr;
    int (*heightIn) (const CwSetVarVar& variable, int width,
                     const CwSetVarSurroundings& around) = nullptr; // at least

    // Titles stand beside this part of the control; none: beside all of it.
    int (*firstLine) (const CwSetVarVar& variable, const CwSetVarHeights& heights) = nullptr;
    bool hasOwnTitle = false; // in the control

    // Texts below each other in the control, which are broken where they are too long.
    const std::vector<std::string>& (*options) (const CwSetVarVar& variable) = nullptr;

    // Whether it can take the height that is left on its page.
    bool (*stretches) (const CwSetVarVar& variable) = nullptr;

    // ---- Its controls

    bool (*build) (CmCompoDataBuild& make, const CwSetVarItemView& item) = nullptr; // false after a message
    void (*read) (const CmCompoDataField& field, CwSetVarInput& input) = nullptr;
    void (*write) (CmCompoDataField& field, const CwSetVarRaw& state) = nullptr;
    void (*clear) (CmCompoDataField& field) = nullptr; // none: an empty text is written

    bool isText = false;       // handlers can select and insert in there
    bool isSearchable = false; // and look for something in here
    bool isName = false;       // no blank begins or ends it
};

// Without regard to case; null: there is no such type.
const CwSetVarKind* FindSetVarType (std::string_view name);

std::string ListSetVarTypes (); // "Bool, Button", for messages
