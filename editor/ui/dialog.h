#pragma once

// Dialogs are shown here, but effects use them too, so their functions are declared in the core.

#include "core/dialog/on_screen.h"
