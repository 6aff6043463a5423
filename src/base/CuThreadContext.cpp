#include "base/CuThreadContext.h"

#include "base/CuFail.h"
#include "base/CuStartAccount.h"

#include <cstdlib>
#include <utility>

namespace
{
// A plain pointer, so that destructors that run late in the life of a thread still find a context.
constinit thread_local CuThreadContext* current = nullptr;
constinit thread_local bool ending = false;

struct Holder
{
    std::shared_ptr<CuThreadContext> context;

    ~Holder ()
    {
        current = nullptr;
        ending = true;
    }
};
thread_local Holder holder;

CuThreadContext& install (std::shared_ptr<CuThreadContext> context)
{
    current = context.get ();
    holder.context = std::move (context);
    return *current;
}
}

CuThreadContext& CuThreadContext::Get ()
{
    if (current)
        return *current;
    if (!ending)
        return install (std::make_shared<CuThreadContext> ());
    current = new CuThreadContext; // nobody is left to free it
    return *current;
}

CuThreadHandover CuThreadHandover::Create ()
{
    const CuThreadContext& creator = CuThreadContext::Get ();
    CuThreadHandover handover;
    handover.context_ = std::make_shared<CuThreadContext> ();
    CuThreadContext& worker = *handover.context_;
    worker.display = creator.display;
    worker.dialog = creator.dialog;
    worker.noProgramHeader = creator.noProgramHeader;
    worker.wrapBody = creator.wrapBody;
    worker.startAccount = creator.startAccount;
    return handover;
}

void CuThreadHandover::Install (const CuThreadHandover& handover)
{
    if (!handover.context_)
        return;
    // A worker has the rights of the thread that made it, which need not be its creator's.
    const auto& account = install (handover.context_).startAccount;
    if (!account || !account->user)
        platform::returnRights ();
    else if (!platform::takeRights (account->user->rights))
        std::abort (); // to work on with other rights would be worse
}

void CuThreadHandover::MergeAndFree (CuThreadHandover& handover)
{
    const std::shared_ptr<CuThreadContext> worker = std::exchange (handover.context_, nullptr);
    if (!worker)
        return;
    if (!worker->details.IsEmpty ())
        CuMsgLines::Buffer (worker->messageId).AddLine ("[*]", worker->details.Peek ());
    CuThreadContext& creator = CuThreadContext::Get ();
    creator.message.Append (worker->message.Peek ());
    if (worker->exitCode != 0)
        creator.exitCode = worker->exitCode;
}
