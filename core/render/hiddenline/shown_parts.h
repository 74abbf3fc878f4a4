#pragma once

#include <functional>

struct __VN_Model;

// Calls visit for each model to draw for this one: the model itself, or for an instance its master with all
// descendants. These are moved to the place of the instance during the call
void vn_eachShownPart(__VN_Model *model, const std::function<void(__VN_Model *)> &visit);
