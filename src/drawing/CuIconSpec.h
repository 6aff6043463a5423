// Icons as scripts and definitions name them:
//
//     ccIconOs2003  2370      an icon of the program, by its constant or its number
//     *.txt                   the icon of files of this kind
//     logo.ico                an icon file, relative to the directory of the definition
//     setup.exe|3             the fourth icon inside a program
#pragma once

#include <QIcon>

#include <string>
#include <string_view>
#include <vector>

// Nothing where there is no such icon.
QIcon LoadIconFromSpec (std::string_view specification, std::string_view baseDirectory = {});

// The icons that one control has loaded; those that could not be found are not looked for again.
struct CuSpecIcon
{
    std::string specification;
    int image = 0, overlay = 0;
};
using CuSpecIcons = std::vector<CuSpecIcon>;

// Where a control keeps its icons. An overlay's number is its place in the second list, which begins with none.
struct CuImageLists
{
    std::vector<QIcon>& images;
    std::vector<QIcon>* overlays = nullptr;
};

// The place of the icon in the list, to which it is added at the first time. With `overlay`, it becomes one that can be
// drawn over others, and gets a number for that. A second control can have the same icons.
int AddSpecIconToImageList (CuSpecIcons& known, std::string_view specification, int defaultImage,
                            const CuImageLists& lists, std::string_view baseDirectory = {},
                            const CuImageLists* second = nullptr, int* overlay = nullptr);
