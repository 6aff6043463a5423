// The icon beside the clock that scripts have, with its menu.
#pragma once

#include "platform/desktop/desktop.h"

std::unique_ptr<platform::TrayIcon> CuMakeTrayIcon (platform::TrayIcon::Handler handler);
