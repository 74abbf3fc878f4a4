#pragma once

#include <stdint.h>

struct VN_BoolSetup;
struct VN_Mesh;
struct VN_PlaneCoef;
struct VN_Vector;
enum VN_EdgeFlag : uint16_t;

// Boolean operations on meshes, and cuts by planes. Results are new, linked meshes in the space of the first operand.
// They keep the materials, normals, texture coordinates, colours and marked edges of the sources, which don't change.

enum VN_BooleanOperation : int32_t { VN_BOOLEAN_UNION = 1, VN_BOOLEAN_INTERSECTION, VN_BOOLEAN_DIFFERENCE };

enum VN_BooleanResult : int32_t {
    VN_BOOLEAN_ONE_MESH,
    VN_BOOLEAN_TWO_MESHES, // what is left of each operand
    VN_BOOLEAN_FIRST_ONLY,
    VN_BOOLEAN_SECOND_ONLY
};

constexpr const char *VN_BOOLEAN_GAPS = "The result has gaps: move one of the models a little.";

// Settings of a boolean operation. The caller owns the record
struct VN_BoolSetup {
    int32_t operation;        // VN_BooleanOperation; a difference is the first without the second
    int32_t resultMode;       // VN_BooleanResult
    int32_t materialMode;     // VN_BooleanMaterial; only the caller reads it
    int32_t facesCleanup;     // switch: polygons in one plane are joined where they have the same material
    int32_t edgesCleanup;     // switch: vertices on straight lines are removed; else only new ones are
    float matrix[4][4];       // second operand's space to the first's
    float normalMatrix[4][4]; // transposed inverse of `matrix`
    int32_t materialOffset;   // added to the material indexes of the second operand
    int32_t materialLimit;    // a larger index becomes 0
};

// Returns 0 when done; a result in which nothing is left is null. 1: done, but closed operands gave a surface with
// gaps, so show the user VN_BOOLEAN_GAPS. -1: no memory or no such operation; both results are null.
//
// Polygons may have holes, need not be flat, and may touch those of the other operand in any way. Closed operands give
// closed results. Separate bodies of one operand may overlap or contain each other. An operand whose normals point
// inwards stands for all the space outside its surface. An open operand should cut the other one through; the space
// behind it counts as its inside. If closed operands give a result with gaps, further attempts repair surfaces that
// cross themselves, use coarser tolerances, and fill small gaps.
//
// Tolerances depend on the size of both operands together: details smaller than 1/50000 of it may vanish
int VN_computeBoolean(VN_BoolSetup *setup, VN_Mesh *first, VN_Mesh *second, VN_Mesh **result,
                      VN_Mesh **result2);

// The part of the mesh where ax + by + cz + d <= 0 for every plane, open at the cuts; null: nothing is left
VN_Mesh *VN_meshClipPlanes(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes);

// Like VN_meshClipPlanes, but with another mark for the edges between neighbours that don't share their vertices in
// `mesh`. VN_meshClipPlanes marks them VN_EDGE_HARD_BY_HAND, which also shows between polygons in one plane
VN_Mesh *vn_meshClip(VN_Mesh *mesh, int count, const VN_PlaneCoef *planes, VN_EdgeFlag seamFlag);

// The same surface, cut by nx, ny and nz planes at equal distances between the corners `min` and `max`. Null: no
// polygons, or more than VN_nbPolMax of them; that limit counts only with `tooMany`, which is then set
VN_Mesh *VN_meshCutPlanes(VN_Mesh *mesh, VN_Vector min, VN_Vector max, int nx, int ny, int nz,
                          bool *tooMany = nullptr);
