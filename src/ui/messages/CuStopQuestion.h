// For windows whose script works and does not come to its end.
#pragma once

class QWidget;

// Asks whether the program shall stop and quit. What a script does may wait for something that never comes, such as the
// end of a program that waits itself.
void CuAskToStop (QWidget* owner);
