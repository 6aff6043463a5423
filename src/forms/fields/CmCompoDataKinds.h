// The kinds of fields, by the names that definitions give them, in the order in which messages list them.
//
// Whoever adds a kind adds its name here, and a file beside this one that says what it is like:
//
//     const CwSetVarKind CmCompoDataKinds::Slider {.define = define, .height = height, .build = build, ...};
//
// That file also has the functions that handlers call for such fields. Their rows are in forms/functions/functions.tsv.
#pragma once

#include "forms/definition/CwSetVarKind.h"

// clang-format off
#define CM_COMPO_DATA_KINDS(KIND) \
    KIND (Label)                  \
    KIND (Bool)                   \
    KIND (Text)                   \
    KIND (Password)               \
    KIND (Number)                 \
    KIND (IP)                     \
    KIND (ComputerName)           \
    KIND (UserName)               \
    KIND (Path)                   \
    KIND (Registry)               \
    KIND (Combo)                  \
    KIND (List)                   \
    KIND (Radio)                  \
    KIND (EditCombo)              \
    KIND (MultiText)              \
    KIND (TextStore)              \
    KIND (DateTime)               \
    KIND (SimpleDate)             \
    KIND (Float)                  \
    KIND (EMail)                  \
    KIND (Link)                   \
    KIND (Version)                \
    KIND (Tree)                   \
    KIND (TreeList)               \
    KIND (ColumnTree)             \
    KIND (Table)                  \
    KIND (TableInput)             \
    KIND (TableState)             \
    KIND (TableEx)                \
    KIND (Explorer)               \
    KIND (RichEdit)               \
    KIND (TimeSpan)               \
    KIND (Groupbox)               \
    KIND (Line)                   \
    KIND (Slider)                 \
    KIND (FormatText)
// clang-format on

namespace CmCompoDataKinds
{
#define KIND(name) extern const CwSetVarKind name;
CM_COMPO_DATA_KINDS (KIND)
#undef KIND
}
