#pragma once

#include <string>

struct __VN_Dialog;

std::string vn_typedText(__VN_Dialog *dialog, int item); // of a text edit; "" when nothing is typed
