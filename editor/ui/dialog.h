#pragma once

// Dialogs are shown here, but effects use them too, so their functions are declared in the core.

#include "core/dialog/on_screen.h"

// For VN_dialDraw. The first drawing opens the window
enum : int { VN_DIALOG_REDRAW, VN_DIALOG_FIRST_DRAWING };
