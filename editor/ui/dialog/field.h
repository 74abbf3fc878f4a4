#pragma once

#include "core/dialog/items.h"

int vn_textedAcceptChar(int character, const VN_Scroll *item); // 1: may be typed there
