#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/geometry/digest.h"
#include "core/geometry/extrusion/profile.h"
#include "core/model/model_types.h"

struct __VN_ExtrusionData;
struct __VN_Model;
struct __VN_RevolutionData;

// The curves of a spline, a NURBS curve or a face, in the world, as one face. Null: another kind of model, or no
// contour that can be drawn. Empty holes are left out, the others run against the contour
vn_FacePtr vn_worldFace(const __VN_Model *model);

// What a contour with holes becomes when it is extruded or revolved into surfaces: one for each curve, and caps at the ends.
// A single surface is a model by itself. Several parts are the sons of an empty one: a face "bottom", the surfaces,
// a face "top". Made again, each part keeps its model, and so its place, material and name.
struct vn_SolidParts {
    VN_ModelType type = VN_MODELTYPE_NULL; // of the surfaces
    std::vector<void *> surfaces;          // the outer one first; null: could not be made
    vn_FacePtr bottom, top;

    bool complete() const;
};

// From the rows where the surfaces begin and end. Of NURBS surfaces the rows lie across V, or with inU across U. Caps look
// away from the solid: either the bottom is turned round or the top
void vn_addCaps(vn_SolidParts *parts, bool inU, bool turnBottom);

// Takes the parts over in any case. *model null: a new one of that name. False: a part is missing, and the model stays
// as it is
bool vn_modelTakeParts(__VN_Model **model, const char *name, vn_SolidParts *parts);

// Those that hold the geometry: the solid itself, or its parts
std::vector<__VN_Model *> vn_solidModels(__VN_Model *solid);

// Makes a solid anew, or for the first time. False: not possible, *why: if the user should know
using vn_SolidBuilder = std::function<bool(__VN_Model **solid, std::string *why)>;

// Makes the solid of a relation again, unless nothing has changed since the last time: neither `inputs`, its curves and
// settings, nor its own geometry. *madeFrom and *refused belong to the relation and begin at 0
void vn_solidFollow(__VN_Model *solid, vn_Digest inputs, uint64_t *madeFrom, int32_t *refused,
                    const vn_SolidBuilder &build);

std::string vn_tooManyPolygons(); // the message
bool vn_isClosedCurve(const __VN_Model *model);
VN_SplineType vn_rowType(int stored); // of rows in the new direction: no bezier, nor what a file may hold

// ---- As the data of a relation say. *result null: a new model. False as vn_SolidBuilder

// "extru". `path` only along a path
bool vn_extrudeModel(const __VN_Model *contour, const __VN_Model *path, __VN_Model **result,
                     const __VN_ExtrusionData &data, std::string *why);

// "revol". `axis` only for those along a curve
bool vn_revolveModel(const __VN_Model *contour, __VN_Model *axis, __VN_Model **result,
                     const __VN_RevolutionData &data, std::string *why);
