#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Vector;

// Proportional editing: when points are dragged, the points around them follow, the less the farther away they are.
// Which points follow is computed once, from their positions at the start of the drag:
//
//     VN_ProporTag *tags = VN_propTagAllocate(nbModels);
//     VN_propTagInit(model, tags, 0);                      // for each model: copies its geometry, computes weights
//     ... at each step: restore the geometry from tags[0].saved, then
//     VN_applyProportion(tags[0].proportion, tags[0].type, geometry, {0, 0, 0}, motion);
//     vn_propTagsFree(&tags, nbModels);

// The weight falls along a cubic Bézier curve, from weight 1 at distance 0 to the end at distance `limit`
struct VN_ProportionSettings {
    float limit; // points at this distance or farther don't follow; above 0, initially 1
    // Distance and weight of control points 2 to 4, initially .333 .666 .666 .333 1 0; entry 4 equals `limit`
    float profile[6];
    int32_t connected;  // only points that are connected with the dragged ones through points that follow
    int32_t taggedOnly; // only tagged points follow
    int32_t inWorld;    // 1: measures distances in the world, 0: in the model; initially 1
    int32_t byRows;     // patches and NURBS surfaces: uses a window of rows and columns instead of a distance
    int32_t elliptic;   // the window is an ellipse instead of a rectangle
    int32_t nbU, nbV;   // half the size of the window, initially 1
};
extern VN_ProportionSettings vn_proportion;

enum VN_ProportionFlag : uint16_t {
    VN_PROPORTION_FOLLOWS = 0x10,
    VN_PROPORTION_MIRROR_0 = 0x20, // MIRROR_0 to 2: spline keys that mirror a tagged key across plane 0 to 2
    VN_PROPORTION_MIRROR_1 = 0x40,
    VN_PROPORTION_MIRROR_2 = 0x80,
    VN_PROPORTION_ODD = 0x100 // the key is in an odd half cycle
};

// Data of a point; its index is the point number of control_points.h
struct VN_Proportion {
    float distance; // to the nearest dragged point
    float weight;   // share of the motion, initially 1
    uint16_t flags; // VN_ProportionFlag
};

// Data of a selected model
struct VN_ProporTag {
    int32_t active;  // 1: it has tagged points
    VN_Vector total; // the transform since the start of the drag; for the command that drags
    VN_ModelType type;
    void *saved;               // owned; copy of the geometry before the drag
    VN_Proportion *proportion; // owned
};

VN_ProporTag *VN_propTagAllocate(int count);
void VN_propTagInit(__VN_Model *model, VN_ProporTag *tags, int index); // fills tags[index]
void vn_propTagsFree(VN_ProporTag **tags, int count);                  // also frees the copies and records

// Return a record for each point of the model's working geometry, for its tagged points or for one point that is
// dragged from `position`. Also mark the points that follow in the geometry. The caller frees the array. Null: the
// model has no points
VN_Proportion *vn_proportionOfTagged(__VN_Model *model);
VN_Proportion *vn_proportionOfPoint(__VN_Model *model, int point, VN_Vector position);

// Highlights what follows the drag, if VN_shwAer is on, until vn_endHighlight
void vn_highlightFollowing(const VN_Proportion *records, VN_ModelType type, void *geometry);
void vn_endHighlight(VN_ModelType type, void *geometry);

// A table of the weights at 101 distances from 0 to the limit, with linear interpolation
class vn_ProportionProfile
{
  public:
    explicit vn_ProportionProfile(const VN_ProportionSettings &settings);
    float weight(float distance) const;

  private:
    float limit, table[101];
};

// These functions move each point by its share of the motion. The geometry must be as it was when the drag began
void VN_applyProportion(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector from,
                        VN_Vector to);

// angles in radians; matrix: the model's gmat
void VN_applyProportionRot(__VN_Grafport *view, VN_Proportion *records, VN_ModelType type, void *geometry,
                           VN_Vector angles, const float matrix[4][4]);
void VN_applyProportionScl(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector scale);
