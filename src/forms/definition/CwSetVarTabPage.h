// One page of a form that has several.
#pragma once

#include <string>

struct CwSetVarLayoutItem;

struct CwSetVarTabPage
{
    std::string name;    // by which variables ask for it, without regard to case
    std::string caption; // what its tab says
    bool isUsed = false;
    CwSetVarLayoutItem* frame = nullptr; // made by the layout
};
