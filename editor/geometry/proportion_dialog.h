#pragma once

#include <stdint.h>

// Proportional editing: points near a dragged point move with it.

extern int32_t VN_editProp; // 1: switched on
void vn_proportionalToggle();
void vn_dialogProportional();
