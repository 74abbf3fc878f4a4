#pragma once

#include <span>
#include <stdint.h>

struct __VN_GrafNode;

// vn_modelSaveHistoryPoints (core/model/history.h) of a mesh where no others than these vertices move; none: nobody knows
int vn_modelSaveHistoryVertices(__VN_GrafNode *node, std::span<const int32_t> moving);
