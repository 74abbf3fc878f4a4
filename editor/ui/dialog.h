#pragma once

// Dialogs on the screen are made here, but effects have them, too: what both call is declared in the core.

#include "core/dialog/on_screen.h"
