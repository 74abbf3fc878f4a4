#pragma once

#include <functional>

struct __VN_Model;

// Calls visit for each model that is to be drawn where this one is: itself, or in place of an instance its master with all
// below it, which stand where the instance does for that time
void vn_eachShownPart(__VN_Model *model, const std::function<void(__VN_Model *)> &visit);
