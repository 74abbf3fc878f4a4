#pragma once

#include <memory>
#include <span>
#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct __VN_Material;
struct __VN_Model;
struct __VN_Tcoord;

// A model as the renderer sees it: vertices and triangles, whatever kind of geometry it is. They are arrays of the model
// (renVrt, renTri), freed with free. VN_collect makes them; their places in camera space and on the picture, planes and
// flags follow for each frame (geometry.h).

struct VN_Pspoint {
    float x, y;
};

// There are millions. What only texture pairs are made from gives its place to what a frame needs.
struct VN_RVertex {
    VN_Vector position; // model space
    VN_Vector normal;
    union {
        VN_Vector refPosition; // rest position, from which textures are projected
        VN_Vector camPosition; // frame: camera space
    };
    union {
        struct {
            float u, v; // on the surface itself
        };
        VN_Pspoint screen; // frame: column and row in samples
    };
    VN_Vector camNormal;  // frame: unit
    uint32_t color;       // = 0xB2B2B2; red lowest byte
    float moment;         // of a moving model's ghost: 0 when the shutter opens, 1 when it closes
    __VN_Tcoord *tcoords; // in the model's tcoord: a pair for each texture of the material, then of the model
};

constexpr int vn_shutterMoments = 64; // that ghosts tell apart while the shutter is open

// There are millions: what can be worked out from the vertices as fast as it would be fetched isn't kept
struct tn {
    VN_RVertex *vertex[3];
    __VN_Material *material;
    int32_t elemIndex;    // of the model
    uint16_t renderFlags; // VN_RenderFlag
    // Of the open shutter, in which an opaque ghost of a model that changes its shape is there; 0 of them: in all
    int8_t firstMoment, nbMoments;
};

// Render vertices, triangles and texture pairs; none for hidden or matte models. A model with the same shape, materials
// and textures as when they were made keeps them from frame to frame
void VN_collect(__VN_Model *model);

// The same ahead of it, and uncounted, for those that are small: all cores make them side by side. Answers which; VN_collect then
// finds them as they have to be
std::vector<__VN_Model *> vn_collectAhead(std::span<__VN_Model *const> models);

// Its first step: only vertices and triangles, in place of those that the model has. detail -1: the surface's own
void VN_makeVertices(__VN_Model *model, int detail);

// Its second: only texture pairs. Triangles on a picture's seam get vertices of their own, so that arrays may move
void VN_textureVerts(__VN_Model *model);

void vn_freeRenderArrays(__VN_Model *model); // all three arrays of VN_collect

bool vn_hasOneMaterial(const __VN_Model *model); // all triangles the same one, or none

// Its mesh has changed: it loses those that a frame has kept, and the next one fills them again. New memory takes longer
// than new contents
void vn_outdateRenderArrays(__VN_Model *model);

// Numbers that change with its shape, and with all that render arrays are made from; 0: it has no shape
uint64_t vn_shapeState(const __VN_Model *model);
uint64_t vn_renderSource(const __VN_Model *model);

// Those of a hierarchy and its brothers that later frames could keep go to VN_collect: the next model that is made from the
// same gets them
void vn_saveRenderArrays(__VN_Model *first);
extern std::shared_ptr<void> vn_keptForNextFrame; // by the renderer, of the last one
void vn_dropSavedArrays(); // those that nobody got
