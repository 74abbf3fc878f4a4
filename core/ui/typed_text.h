#pragma once

#include <string>

struct __VN_Dialog;

std::string vn_typedText(__VN_Dialog *dialog, int item); // of a text edit; "" when nothing is typed
void vn_showNumber(__VN_Dialog *dialog, int item, double value, int decimals = 6); // in a text edit
