#pragma once

#include <stdint.h>

// Where the points of the edited object lie in a view, so that clicks find them.

struct VN_PickPoint {
    int32_t index, x, y;
};

// Made at the first projection and kept with the view. Mesh commands free both blocks with free() and set the view's
// field to null, so they must be allocated with VN_malloc
struct VN_PickProjection {
    int32_t count;
    VN_PickPoint *entries;             // owned; three for each f-curve key (key, in handle, out handle)
    float matrix[4][4], inverse[4][4]; // global matrix of the node
};
