#include "script/engine/CwSRepoLink.h"

#include "base/CuFail.h"
#include "base/CuStr.h"
#include "script/catalogue/CwSFuncDef.h"
#include "script/engine/CwScript.h"
#include "script/loading/CwSProgram.h"

#include <limits>

namespace
{
constexpr int failed = 14766;

const CwSObjectKind kind (CwSType::RepoLink, [] () -> CwSRefVar* { return new CwSRepoLink; });

using Repositories = std::vector<std::shared_ptr<CwSRepository>>;

// The repositories of one engine, or of the whole process.
struct Connected : CwSState
{
    Repositories repositories;
};

const CwSRepoDecl* findDeclaration (const CwScript* engine, std::string_view name)
{
    if (const CwSProgram* const program = engine ? engine->Program () : nullptr)
        for (const CwSLoadedFile& file : program->files)
            for (const CwSRepoDecl* const declaration : file.lists.repositories)
                if (CuStrIEqual (declaration->name, name))
                    return declaration;
    CuFail (failed,
            {"Das unbekannte Repository \"[*]\" kann nicht verbunden werden.",
             "The unknown repository \"[*]\" cannot be connected."},
            name);
    return nullptr;
}

// The repository of that declaration, made when it is the first one.
std::shared_ptr<CwSRepository> findRepository (Repositories& repositories, const CwSRepoDecl& declaration)
{
    const auto found = std::ranges::find_if (repositories, [&] (const auto& known)
                                             { return CuStrIEqual (known->Definition ().name, declaration.name); });
    if (found == repositories.end ())
        return repositories.emplace_back (std::make_shared<CwSRepository> (declaration));
    const CwSRepoDef& known = (*found)->Definition ();
    if (known == CwSRepoDef (declaration))
        return *found;
    CuFail (
        failed,
        {"Das Repository wurde ursprünglich definiert in \"[*]\", Zeile [*]; die Definition dort stimmt nicht "
         "überein "
         "mit der aktuellen Definition aus \"[*]\", Zeile [*].",
         "The repository was defined in \"[*]\" (line [*]); this definition does not match the current definition in "
         "\"[*]\" (line [*])."},
        known.file, known.line, declaration.file, declaration.line);
    return nullptr;
}

std::shared_ptr<CwSRepository> findGlobal (const CwSRepoDecl& declaration)
{
    static std::mutex mutex;
    static Repositories& repositories = *new Repositories; // threads may outlive the end of `main`
    const std::lock_guard lock (mutex);
    return findRepository (repositories, declaration);
}

CwSRepoLink& receiver (CwSCall& call)
{
    return call.receiver->Get<CwSRepoLink> ();
}

CwSValue unwrapped (CwSValue value)
{
    value.Unwrap ();
    return value;
}
}

void CwSRepoLink::Connect (std::shared_ptr<CwSRepository> repository) noexcept
{
    repository_ = std::move (repository);
    row = 0;
}

CwSRepository* CwSRepoLink::CheckRepository () const
{
    if (!repository_)
        CuFail (failed, {"Zugriff auf ein nicht initialisiertes Repository.",
                         "Trying to access a repository without proper initialization."});
    return repository_.get ();
}

std::optional<bool> CwSRepoLink::MoveOn (CwSRepository::Row& next, const CwSRepository* walked)
{
    constexpr auto end = std::numeric_limits<CwSRepository::Row>::max ();
    if (next != end && repository_.get () != walked)
    {
        CwSRepository::FailRow (next);
        return std::nullopt;
    }
    row = repository_->NextRow (next);
    const CwSRepository::Row following = row ? repository_->NextRow (row + 1) : 0;
    next = following ? following : end;
    return row != 0;
}

bool Func_RepositoryLink_Connect (CwSCall& call)
{
    const CwSRepoDecl* const declaration = findDeclaration (call.engine, call.Text (0));
    if (!declaration)
        return false;
    auto repository = declaration->isGlobal
                          ? findGlobal (*declaration)
                          : findRepository (call.engine->State<Connected> ().repositories, *declaration);
    if (!repository)
        return false;
    receiver (call).Connect (std::move (repository));
    return true;
}

bool Func_RepositoryLink_Add (CwSCall& call)
{
    CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    if (!repository)
        return false;
    const auto row = repository->AddRow (call.From (0));
    link.row = row.value_or (0);
    return row.has_value ();
}

bool Func_RepositoryLink_Find (CwSCall& call)
{
    CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    if (!repository)
        return false;
    const auto row = repository->FindRow (call.From (0));
    link.row = row.value_or (0);
    call.result.SetBool (link.row != 0);
    return row.has_value ();
}

bool Func_RepositoryLink_Get (CwSCall& call)
{
    const CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    if (!repository || !repository->GetValue (link.row, call.Text (0), call.result))
        return false;
    call.result.Wrap ();
    return true;
}

bool Func_RepositoryLink_Set (CwSCall& call)
{
    const CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    return repository && repository->SetValue (link.row, call.Text (0), unwrapped (call[1]));
}

bool Func_RepositoryLink_AddToList (CwSCall& call)
{
    const CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    return repository && repository->AppendToList (link.row, call.Text (0), unwrapped (call[1]));
}

bool Func_RepositoryLink_Delete (CwSCall& call)
{
    CwSRepoLink& link = receiver (call);
    CwSRepository* const repository = link.CheckRepository ();
    return repository && repository->DeleteRow (std::exchange (link.row, 0));
}

bool Func_RepositoryLink_Clear (CwSCall& call)
{
    CwSRepository* const repository = receiver (call).CheckRepository ();
    if (repository)
        repository->Clear ();
    return repository;
}

bool Func_RepositoryLink_GetNum (CwSCall& call)
{
    CwSRepository* const repository = receiver (call).CheckRepository ();
    return repository && call.Return (repository->GetRowCount ());
}

// The index grows by itself, whatever size the script has in mind.
bool Func_RepositoryLink_SetHashSize (CwSCall& call)
{
    return receiver (call).CheckRepository () && call.UInt32 (0);
}
