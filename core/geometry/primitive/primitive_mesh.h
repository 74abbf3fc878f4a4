#pragma once

#include <stdint.h>

struct VN_Mesh;

// Returns whether VN_nbPolMax allows this number of polygons; both factors must be at least 1. Call it before
// allocating
bool vn_primitiveFits(int64_t rows, int64_t columns);

// Returns a mesh with empty vertices and polygons. Fill them and call VN_meshUpdate. Null without memory
VN_Mesh *vn_primitiveAllocate(int64_t nbVertices, int64_t nbPolygons);
