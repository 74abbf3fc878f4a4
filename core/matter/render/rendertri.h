#pragma once

#include <memory>
#include <span>
#include <stdint.h>
#include <vector>

#include "core/geometry/render_triangle.h"

struct __VN_Model;

// A model as the renderer sees it: vertices and triangles, whatever kind of geometry it is. They are arrays of the model
// (renVrt, renTri), freed with free. VN_collect makes them; their places in camera space and on the picture, planes and
// flags follow for each frame (geometry.h).

// Render vertices, triangles and texture pairs; none for hidden or matte models. A model with the same shape, materials
// and textures as when they were made keeps them from frame to frame
void VN_collect(__VN_Model *model);

// The same ahead of it, and uncounted, for those that are small: all cores make them side by side. Answers which; VN_collect then
// finds them as they have to be
std::vector<__VN_Model *> vn_collectAhead(std::span<__VN_Model *const> models);

// Its first step: only vertices and triangles, in place of those that the model has. detail -1: the surface's own. All of
// them, or std::bad_alloc and none
void VN_makeVertices(__VN_Model *model, int detail);

// From which textures are projected: they stick to the surface as it was before it was deformed
void *vn_restGeometry(const __VN_Model *model);

// Its second: only texture pairs. Triangles on a picture's seam get vertices of their own, so that arrays may move
void VN_textureVerts(__VN_Model *model);

// Those who make triangles do it for a right-handed frame and a model that isn't mirrored: whoever takes them as they come
// turns them here. Each keeps its first corner, whose normal is that of a flat polygon
void vn_turnTriangles(const __VN_Model *model, std::span<tn> triangles);

// The pair of a vertex in a texture that goes by the surface's own coordinates (VN_T2D_UV)
__VN_Tcoord vn_ownPair(const VN_RVertex &vertex);

void VN_bounding2triangle(__VN_Model *model); // only its box, into its own four fields

void vn_freeRenderArrays(__VN_Model *model); // all three arrays of VN_collect

bool vn_hasOneMaterial(const __VN_Model *model); // all triangles the same one, or none

// Its mesh has changed: it loses those that a frame has kept, and the next one fills them again. New memory takes longer
// than new contents
void vn_outdateRenderArrays(__VN_Model *model);
void vn_disposeRenderArrays(__VN_Model *model); // with these: the model goes

// Numbers that change with its shape, and with all that render arrays are made from; 0: it has no shape
uint64_t vn_shapeState(const __VN_Model *model);
uint64_t vn_renderSource(const __VN_Model *model);

// Those of a hierarchy and its brothers that later frames could keep go to VN_collect: the next model that is made from the
// same gets them
void vn_saveRenderArrays(__VN_Model *first);
extern std::shared_ptr<void> vn_keptForNextFrame; // by the renderer, of the last one
void vn_dropSavedArrays();                        // those that nobody got
