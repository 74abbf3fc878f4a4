#pragma once

#include <span>
#include <stdint.h>

struct __VN_GrafNode;

// Like vn_modelSaveHistoryPoints (core/model/history.h), for a mesh of which only the vertices `moving` move. If
// `moving` is empty, any vertex may move
int vn_modelSaveHistoryVertices(__VN_GrafNode *node, std::span<const int32_t> moving);
