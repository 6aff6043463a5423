// Files that people copy or drag from their file manager. They come as addresses, such as file:///home/anna/a%20letter,
// or several as paths, one a line.
#pragma once

class QLineEdit;

namespace CuStuff
{
// For fields that hold paths: makes one of each file that is pasted, several in quotes.
void TakeFileAddresses (QLineEdit& edit);
}
