// Objects for unpacking that change where files are written.
#pragma once

#include "archive/CuArcIO.h"

// A file that is in use is not replaced at once: the new one is put beside it and takes its place when the machine
// starts next. Files outside of the directory that is unpacked into are not touched: the reader refuses them.
class CuDelayedIO : public virtual CuArcIO
{
public:
    explicit CuDelayedIO (std::string_view directory) : directory_ (directory) {}
    ~CuDelayedIO () override { DropFresh (); }

    bool MapTarget (const std::string& name, std::string& target, const CuArcEntry* entry) override;
    bool TargetWritten (const std::string& target) override;

    bool IsReplacePending () const noexcept { return replacePending_; }

private:
    void DropFresh ();

    const std::string directory_;
    std::string used_, fresh_;                // the new file beside the one in use, until it has its content
    std::optional<platform::Path> rewritten_; // an old file that gets new content now
    bool replacePending_ = false;
};

// Unpacks one directory of the archive, without its own name. The caller selects its entries.
class CuSubdirIO : public virtual CuArcIO
{
public:
    explicit CuSubdirIO (std::string_view directory);

    bool MapTarget (const std::string& name, std::string& target, const CuArcEntry* entry) override;

private:
    std::size_t prefixLength_;
};
