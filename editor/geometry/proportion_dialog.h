#pragma once

#include <stdint.h>

// Proportional editing: points that are near a dragged one come along.

extern int32_t VN_editProp;   // it is on
void vn_proportionalToggle(); // menu
void vn_dialogProportional(); // menu
