#pragma once

#include <stdint.h>

#include "core/system/vector.h"

enum VN_ModelType : int32_t;
struct __VN_Grafport;
struct __VN_Model;
struct VN_Vector;

// Proportional editing: when points are dragged, those around them follow, the less the farther away they are. A
// drag finds out once which points follow, from where they are when it begins:
//
//     VN_ProporTag *tags = VN_propTagAllocate(nbModels);
//     VN_propTagInit(model, tags, 0);                      // for each model: copies its geometry, weighs its points
//     ... at each step: the geometry back from tags[0].saved, then
//     VN_applyProportion(tags[0].proportion, tags[0].type, geometry, {0, 0, 0}, way);
//     vn_propTagsFree(&tags, nbModels);

// The weight falls along a cubic curve: from (0, 1), bent by two control points, to its end at the falloff distance
struct VN_ProportionSettings {
    float limit; // = 1; what lies there or beyond doesn't follow; above 0
    float profile
        [6]; // = .333 .666 .666 .333 1 0; the points after the first: distance, weight. The last distance = limit
    int32_t connected;  // only points that hang together with the dragged ones, over others that follow
    int32_t taggedOnly; // only tagged ones
    int32_t inWorld;    // = 1; distances are measured in the world, else in the model
    int32_t byRows;     // patches, NURBS surfaces: a window of rows and columns in place of a distance
    int32_t elliptic;   // it is an ellipse, not a rectangle
    int32_t nbU, nbV;   // = 1; half its size
};
extern VN_ProportionSettings vn_proportion;

enum VN_ProportionFlag : uint16_t {
    VN_PROPORTION_FOLLOWS = 0x10,
    VN_PROPORTION_MIRROR_0 = 0x20, // spline keys that mirror a tagged one across plane 0, 1, 2,
    VN_PROPORTION_MIRROR_1 = 0x40,
    VN_PROPORTION_MIRROR_2 = 0x80,
    VN_PROPORTION_ODD = 0x100 // in an odd half cycle
};

// Of a point, by its number as control_points.h counts them
struct VN_Proportion {
    float distance; // from the nearest dragged point
    float weight;   // = 1; share of the motion
    uint16_t flags; // VN_ProportionFlag
};

// Of a selected model
struct VN_ProporTag {
    int32_t active;  // 1 = has tagged points
    VN_Vector total; // the transform since the drag began, kept by it
    VN_ModelType type;
    void *saved;               // owned copy of the geometry before it
    VN_Proportion *proportion; // owned
};

VN_ProporTag *VN_propTagAllocate(int count);
void VN_propTagInit(__VN_Model *model, VN_ProporTag *tags, int index); // fills one
void vn_propTagsFree(VN_ProporTag **tags, int count);                  // with what they own

// One for each point of the model's working geometry, free it; null for models without points. What follows its
// tagged points, or one point that is dragged from `place`. Marks on the geometry which do
VN_Proportion *vn_proportionOfTagged(__VN_Model *model);
VN_Proportion *vn_proportionOfPoint(__VN_Model *model, int point, VN_Vector place);

// What follows is drawn highlighted, with VN_shwAer, until that is ended
void vn_highlightFollowing(const VN_Proportion *records, VN_ModelType type, void *geometry);
void vn_endHighlight(VN_ModelType type, void *geometry);

// The weights at 101 distances, from 0 to the limit; between them they change evenly
class vn_ProportionProfile
{
  public:
    explicit vn_ProportionProfile(const VN_ProportionSettings &settings);
    float weight(float distance) const;

  private:
    float limit, table[101];
};

// Each moves the points that follow by their share. The geometry is as it was when the drag began
void VN_applyProportion(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector from,
                        VN_Vector to);

// radians; the model's gmat
void VN_applyProportionRot(__VN_Grafport *view, VN_Proportion *records, VN_ModelType type, void *geometry,
                           VN_Vector angles, const float matrix[4][4]);
void VN_applyProportionScl(VN_Proportion *records, VN_ModelType type, void *geometry, VN_Vector scale);
