// One extension library: the records that the program keeps of what it brings.
#pragma once

#include "platform/error.h"
#include "platform/programs/library.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/catalogue/CwSNameIndex.h"
#include "script/catalogue/CwSSignature.h"
#include "script/extension/QtzExtension.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CwSStructMan;

// A function as the engine knows all functions, and how it is called.
struct CwSExtFunction : CwSFuncDef
{
    CwSSignature ownSignature;
    const char* exportName = nullptr;
    const platform::Library* library = nullptr;
    std::uint8_t* encoding = nullptr;
    mutable std::atomic<QtzCallFunction*> entry = nullptr; // looked up by the first call
};

struct CwSExtConstant
{
    const char* name = nullptr;
    CwSTypeDesc type;
    const char* getter = nullptr;
    mutable std::optional<CwSValue> value;
};

class CwScriptExtDll
{
public:
    // For a library that is not there, but may be missing.
    CwScriptExtDll (std::string_view path, platform::ErrorCode error);

    // Reads what the library brings, and makes its structures known. Nothing after a message.
    static std::unique_ptr<CwScriptExtDll> Read (std::string_view path, std::shared_ptr<platform::Library> library,
                                                 CwSStructMan& structs);
    ~CwScriptExtDll ();

    const std::string& Name () const noexcept { return name_; } // the file's, without its directory
    const std::string& Path () const noexcept { return path_; }
    bool IsLoaded () const noexcept { return library_ != nullptr; }
    platform::ErrorCode Error () const noexcept { return error_; } // why it is not loaded

    // For a further engine: false, after a message, where it knows another structure of the same name.
    bool AddStructs (CwSStructMan& structs) const;

    const CwSFuncDef* FindFunction (std::string_view name) const noexcept { return functionIndex_.Find (name); }
    const CwSExtConstant* FindConstant (std::string_view name) const noexcept { return constantIndex_.Find (name); }

    // Null after a message. The library is asked once.
    const CwSValue* GetValue (const CwSExtConstant& constant) const;

    std::span<const CwSExtFunction> Functions () const noexcept { return functions_; }
    std::span<const CwSExtConstant> Constants () const noexcept { return constants_; }

    int useCount = 1;               // of the declarations that hold it
    bool complainIfMissing = false; // one of them did

private:
    bool Import (const QtzExtInfo& info, CwSStructMan& structs);
    bool ReadStruct (const QtzExtStruct& record);
    template <class Type>
    bool ReadRecords (const QtzExtInfo& info, const CwSStructMan& structs);

    std::string name_, path_;
    std::shared_ptr<platform::Library> library_;
    platform::ErrorCode error_ = platform::error::none;
    bool hasWideTexts_ = false;
    std::vector<CwSTypeDesc> structs_;
    std::vector<CwSExtFunction> functions_;
    std::vector<CwSExtConstant> constants_;
    CwSNameIndex<CwSExtFunction> functionIndex_;
    CwSNameIndex<CwSExtConstant> constantIndex_;
};
