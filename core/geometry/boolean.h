#pragma once

#include <stdint.h>

struct VN_BoolSetup;
struct VN_Mesh;
struct VN_PlaneCoef;
struct VN_Vector;
enum VN_EdgeFlag : uint16_t;

// Solids united, cut from each other and cut by planes. All results are new meshes in the first one's space, linked,
// with the sources' materials, normals, texture coordinates, colours and marked edges. What went in stays as it is.

enum VN_BooleanOperation : int32_t { VN_BOOLEAN_UNION = 1, VN_BOOLEAN_INTERSECTION, VN_BOOLEAN_DIFFERENCE };

enum VN_BooleanResult : int32_t {
    VN_BOOLEAN_ONE_MESH,
    VN_BOOLEAN_TWO_MESHES, // what is left of each operand
    VN_BOOLEAN_FIRST_ONLY,
    VN_BOOLEAN_SECOND_ONLY
};

constexpr const char *VN_BOOLEAN_GAPS = "The result has gaps: move one of the models a little.";

// settings, on the caller's stack
struct VN_BoolSetup {
    int32_t operation;        // VN_BooleanOperation; a difference is the first without the second
    int32_t resultMode;       // VN_BooleanResult
    int32_t materialMode;     // VN_BooleanMaterial; only the caller reads it
    int32_t facesCleanup;     // switch: polygons in one plane are joined where they have the same material
    int32_t edgesCleanup;     // switch: all vertices on straight lines go, not only new ones
    float matrix[4][4];       // second operand's space to the first's
    float normalMatrix[4][4]; // transposed inverse
    int32_t materialOffset;   // added to the second operand's indexes
    int32_t materialLimit;    // above it the index becomes 0
};

// 0: done, and the results are null where nothing is left. 1: done, but closed operands gave a surface with gaps: tell the
// user VN_BOOLEAN_GAPS. -1: no memory, or no such operation; both are null.
//
// Polygons may have holes, need not be flat, and may touch those of the other operand in any way; closed operands give
// closed results. Bodies of one operand may go through each other or lie in each other. An operand that looks inwards counts
// as all that is around it. An open one should part the other clearly: what lies behind it counts as its inside.
//
// Distances go by the size of both together: what is smaller than 1/50000 of it may vanish
int VN_computeBoolean(VN_BoolSetup *setup, VN_Mesh *first, VN_Mesh *second, VN_Mesh **result,
                      VN_Mesh **result2);

// The part where ax + by + cz + d <= 0 for all of them, open where it was cut; null = nothing left
VN_Mesh *VN_meshClipPlanes(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes);

// The same, but edges between neighbours that had points of their own get this mark. There it is VN_EDGE_HARD_BY_HAND, which
// also shows between polygons in one plane
VN_Mesh *vn_meshClip(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes, VN_EdgeFlag parted);

// The same surface, cut by that many planes between the corners; null = no polygons. With `tooMany` also as soon as there
// are more than VN_nbPolMax
VN_Mesh *VN_meshCutPlanes(VN_Mesh *mesh, VN_Vector min, VN_Vector max, int nx, int ny, int nz,
                          bool *tooMany = nullptr);
