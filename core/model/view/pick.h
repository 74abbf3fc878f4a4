#pragma once

#include <stdint.h>

struct VN_PickPoint;

// a view's projected points, made at the first projection and kept with the view. Mesh commands
// release both blocks with free and null the view's field: allocate with VN_malloc
struct VN_PickProjection {
    int32_t count;
    VN_PickPoint *entries;             // owned; three for each f-curve key (key, in handle, out handle)
    float matrix[4][4], inverse[4][4]; // global matrix of the node
};

struct VN_PickPoint {
    int32_t index, x, y;
};
