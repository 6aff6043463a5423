// Objects for unpacking that change where files are written.
#pragma once

#include "archive/CuArcIO.h"

// A file that is in use is not replaced at once: the new one is put beside it and takes its place when the machine starts
// next.
class CuDelayedIO : public virtual CuArcIO
{
public:
    bool MapTarget (const std::string& name, std::string& target, const CuArcEntry* entry) override;

    bool IsReplacePending () const noexcept { return replacePending_; }

private:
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
