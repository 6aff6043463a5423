// Spreads the height that is left on a page over the controls that can use it: lists, trees and long texts grow, all
// others move down.
#pragma once

#include <span>

struct CwSetVarLayoutItem;

// The items of one page, from the top to the bottom. Columns of a block become equally high even where nothing is left.
// Returns by how much the page grew.
int CwSetVarStretch (std::span<CwSetVarLayoutItem* const> items, int spareHeight);
