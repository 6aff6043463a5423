// Divides a document that has been laid out into pages. No line is cut: one that does not fit any more begins the next
// page, together with those that stand beside it.
#pragma once

#include "formattext/CwFormatText.h"

#include <vector>

struct CwFormatPage
{
    int top = 0, bottom = 0;                      // in the document
    std::vector<const CwFormatElement*> elements; // in the order in which they are drawn
};

std::vector<CwFormatPage> CwBreakPages (const CwFormatText& text, int height);
