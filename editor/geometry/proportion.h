#pragma once

#include <stdint.h>

extern int32_t VN_editProp; // it is on

void vn_proportionalToggle(); // menu
void vn_dialogProportional(); // menu
