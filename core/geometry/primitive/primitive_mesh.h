#pragma once

#include <stdint.h>

struct VN_Mesh;

// VN_nbPolMax allows so many rows of so many polygons, at least one in each. Ask before any allocation
bool vn_primitiveFits(int64_t rows, int64_t columns);

// Vertices and polygons that the caller fills, then VN_meshUpdate. Null when memory runs out
VN_Mesh *vn_primitiveAllocate(int64_t nbVertices, int64_t nbPolygons);
