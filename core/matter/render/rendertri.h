#pragma once

#include <memory>
#include <span>
#include <stdint.h>
#include <vector>

#include "core/geometry/render_triangle.h"

struct __VN_Model;

// The vertices and triangles that the renderer needs of a model, for all kinds of geometry. They are arrays of the
// model (renVrt, renTri), freed with free. VN_collect makes them; for each frame, geometry.h adds their positions in
// camera space and in the picture, planes and flags.

// Makes render vertices, triangles and texture coordinates; hidden and matte models get none. The arrays stay from
// frame to frame while shape, materials and textures don't change
void VN_collect(__VN_Model *model);

// Makes the arrays of small models before VN_collect is called, in parallel on all cores, and doesn't count them in
// VN_stats. Returns those models; VN_collect then finds their arrays up to date
std::vector<__VN_Model *> vn_collectSmallModels(std::span<__VN_Model *const> models);

// The first step of VN_collect: makes only vertices and triangles, which replace the model's. detail -1: the surface's
// own detail. Without memory it throws std::bad_alloc, and the model has no arrays
void VN_makeVertices(__VN_Model *model, int detail);

// The geometry on which textures are projected: the surface before it was deformed, so that textures stick to it
void *vn_restGeometry(const __VN_Model *model);

// The second step of VN_collect: makes only texture coordinates. Triangles on a picture's seam get vertices of their
// own, so the arrays may move
void VN_textureVerts(__VN_Model *model);

// Triangles are made for a right-handed coordinate system and a model that isn't mirrored. In all other cases this
// function reverses them; VN_collect calls it itself. Each triangle keeps its first corner, whose normal is that of a
// flat polygon
void vn_orientTriangles(const __VN_Model *model, std::span<tn> triangles);

// The texture coordinates of a vertex in a texture that lies by the surface's own ones (VN_T2D_UV)
__VN_Tcoord vn_uvOfVertex(const VN_RVertex &vertex);

void VN_bounding2triangle(__VN_Model *model); // makes only the triangles of its bounding box

void vn_freeRenderArrays(__VN_Model *model); // frees the three arrays that VN_collect makes

bool vn_hasOneMaterial(const __VN_Model *model); // true: all triangles have the same material, or none

// Call it when the mesh of a model has changed. It takes the model's arrays away and keeps them for the next frame,
// which writes new contents into them: this is faster than new memory
void vn_outdateRenderArrays(__VN_Model *model);
void vn_disposeRenderArrays(__VN_Model *model); // for a model that is deleted; also frees outdated arrays

// Hashes that change with the model's shape, and with everything that its render arrays depend on; 0: it has no shape
uint64_t vn_shapeState(const __VN_Model *model);
uint64_t vn_renderSourceState(const __VN_Model *model);

// Keeps the render arrays of a hierarchy and its brothers for later frames: VN_collect gives them to the next model
// that has the same vn_renderSourceState
void vn_saveRenderArrays(__VN_Model *first);
extern std::shared_ptr<void> vn_keptForNextFrame; // what the renderer keeps of the last frame
void vn_dropSavedArrays();                        // frees the arrays that no model has taken over
