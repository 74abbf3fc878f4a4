#pragma once

#include <stdint.h>

// The lists of the database dialogs as icons: small pictures of the elements in a grid, which are selected by a click.

struct VN_DbIcon {
    int32_t x, y, width, height;
    uint32_t *pixels; // bottom row first, null = looked for and not found, shared by copies
};
