#pragma once

#include <stdint.h>

struct VN_BoolSetup;
struct VN_Mesh;
struct VN_PlaneCoef;
struct VN_Vector;

// settings, on the caller's stack
struct VN_BoolSetup {
    int32_t operation; // 1 union, 2 intersection, 3 difference
    // 0 one mesh; 1 two meshes, one an operand; 2 the first operand's faces; 3 the second's
    int32_t resultMode;
    int32_t materialMode;     // 0 none, 1 master, 2 slave, 3 respective; only the caller reads it
    int32_t facesCleanup;     // switch
    int32_t edgesCleanup;     // switch
    float matrix[4][4];       // second operand's space to the first's
    float normalMatrix[4][4]; // transposed inverse
    int32_t materialOffset;   // added to the second operand's indexes
    int32_t materialLimit;    // above it the index becomes 0
};

// -1 given up; results new or null; changes second: pass a copy
int VN_computeBoolean(VN_BoolSetup *setup, VN_Mesh *first, VN_Mesh *second, VN_Mesh **result,
                      VN_Mesh **result2);

// new, the part where ax + by + cz + d <= 0; null = nothing left
VN_Mesh *VN_meshClipPlanes(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes);

// new, cut by that many planes between the corners
VN_Mesh *VN_meshCutPlanes(VN_Mesh *mesh, VN_Vector min, VN_Vector max, int nx, int ny, int nz);
