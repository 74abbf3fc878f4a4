#pragma once

#include <stdint.h>

// Entries of the preferences menu, 160
enum vn_PreferenceItem {
    ITEM_INCREMENTS = 4,
    ITEM_CLASSICAL_SCALING = 5,
    ITEM_RIGHT_HAND = 6,
    ITEM_BUSY_CURSOR = 7,
    ITEM_MOUSE_WARP = 9,
    ITEM_BACKGROUND_COLOUR = 10,
    ITEM_ANIMATION = 12,
    ITEM_AUTOSAVE = 13
};

// The setting behind a check mark; null for the entries that open a dialog
int32_t *vn_preferenceOfItem(int item);
