#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_Pspoint;
struct VN_RVertex;
struct VN_Vector;
struct __VN_Material;
struct __VN_Model;
struct __VN_Tcoord;
struct tn;

// made when geometry is cut into render triangles
// Arrays of the model (renVrt, renTri), zeroed by their makers, freed with free. The makers fill u,
// v, position, normal, refPosition, color, and of triangles vertex, material, renderFlags,
// elemIndex, next.

struct VN_Pspoint {
    float x, y;
};

struct VN_RVertex {
    float u, v;         // own pair
    VN_Vector position; // model space
    VN_Vector normal;
    VN_Vector refPosition; // rest position, from which textures are projected
    VN_Vector camPosition; // camera space
    VN_Pspoint screen;     // sub-pixels
    VN_Vector camNormal;   // unit
    __VN_Tcoord *tcoords;  // into the model's pool: the material's textures, then the model's
    uint32_t color;        // = 0xB2B2B2; red lowest byte
};

struct tn {
    VN_RVertex *vertex[3];
    VN_Vector normal; // (P1 - P0) x (P2 - P0), not unit
    float d;          // plane constant
    float invD;
    int32_t axis;  // 1 x, 2 y, 3 z: largest normal part
    float invAxis; // 1 / that part
    __VN_Material *material;
    uint32_t renderFlags;
    int32_t seeThrough;
    int32_t elemIndex; // model's elem
    tn *next;          // same model
};

// render vertices, triangles and texture pairs anew; none for hidden or matte models
void VN_collect(__VN_Model *model);

// only vertices and triangles; detail -1 = the surface's own
void VN_makeVertices(__VN_Model *model, int detail);

// only texture pairs; splits triangles at seams, so arrays may move
void VN_textureVerts(__VN_Model *model);

void vn_freeRenderArrays(__VN_Model *model); // all three arrays of VN_collect
