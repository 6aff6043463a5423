// All that a host adds to the language: its own extensions, and the extension libraries that scripts declare.
//
// Engines of one host share it. Names of extensions go before those that a script declares, names of libraries behind
// them; of several extensions the one that was attached first wins.
#pragma once

#include "script/catalogue/CwSNameIndex.h"
#include "script/extension/CwScriptExt.h"

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class CwScriptExtDll;
class CwSStructMan;
struct CwSExtConstant;
struct CwSProgram;

class CwSExtensions
{
public:
    CwSExtensions ();
    ~CwSExtensions ();

    // ---- Extensions of the host

    // An extension must be detached before it ends. False after a message.
    bool Attach (CwScriptExt& extension);
    void Detach (const CwScriptExt& extension) noexcept;

    // After the extension has changed its constants.
    void UpdateConstants (const CwScriptExt& extension);

    // While one is alive, the constants are those that the program would bring about.
    class Check
    {
    public:
        Check (CwSExtensions& extensions, const CwSProgram& program) : extensions_ (extensions)
        {
            extensions_.Tell (&program);
        }
        ~Check () { extensions_.Tell (nullptr); }
        Check (const Check&) = delete;
        Check& operator= (const Check&) = delete;

    private:
        CwSExtensions& extensions_;
    };

    // The extension of a class, for its functions; null when there is none.
    template <class Extension>
    Extension* Find () const noexcept
    {
        for (const Entry& attached : attached_)
            if (auto* const extension = dynamic_cast<Extension*> (attached.extension))
                return extension;
        return nullptr;
    }

    std::vector<const CwScriptExt*> Attached () const;

    const CwSFuncDef* FindFunction (std::string_view name) const;
    const CwSConstDef* FindConstant (std::string_view name) const noexcept;
    std::optional<CwSTypeDesc> FindStruct (std::string_view name) const;

    // ---- Libraries

    // Loads what a program declares, before it runs. A library is loaded once and held by each declaration. False after
    // a message. The user, an engine, lets go of all that was loaded for it.
    struct Places
    {
        std::string_view directory; // where the host has libraries of its own
        std::string_view cabinet;   // that the script came from

        // A library does what it likes as soon as it is loaded. Scripts that may not use the system get none: its
        // functions are unknown to them.
        bool isDenied = false;
    };
    bool Load (const void* user, const CwSProgram& program, CwSStructMan& structs, const Places& places,
               bool checkOnly);
    void Unload (const void* user);

    const CwSFuncDef* FindLibraryFunction (std::string_view name) const noexcept;

    struct LibraryConstant
    {
        const CwScriptExtDll* library;
        const CwSExtConstant* constant;
    };
    std::optional<LibraryConstant> FindLibraryConstant (std::string_view name) const noexcept;

    std::span<const std::unique_ptr<CwScriptExtDll>> Libraries () const noexcept { return libraries_; }

    // Libraries that are missing may be the reason why a name is not known: what to tell then behind the message; empty
    // when none is missing.
    std::string ExplainLoadFailures (std::span<const std::string> missingScriptLibraries) const;

private:
    struct Entry
    {
        CwScriptExt* extension;
        CwSNameIndex<CwSFuncDef> functions;
        CwSNameIndex<CwSConstDef> constants;
    };
    struct Use
    {
        const void* user;
        std::string name; // of the library
    };

    void Tell (const CwSProgram* checked);
    bool LoadLibrary (std::string_view path, std::string_view script, std::string_view directory,
                      CwSStructMan& structs, bool complainIfMissing, bool checkOnly);
    void Release (std::string_view name);

    std::vector<Entry> attached_;
    std::vector<std::unique_ptr<CwScriptExtDll>> libraries_;
    std::vector<Use> uses_;
};
