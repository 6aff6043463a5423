// The options of lists, tables, trees and explorers: scripts and definitions of forms have one numbering, the controls
// another. What a control does not know is dropped.
#pragma once

#include <cstdint>

std::uint64_t CnvListFlags (std::uint64_t flags) noexcept;
std::uint64_t CnvTableInputFlags (std::uint64_t flags) noexcept;
std::uint64_t CnvTreeFlags (std::uint64_t flags) noexcept;
std::uint64_t CnvExplorerFlags (std::uint64_t flags) noexcept;
