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

// Returns the curves of a spline, a NURBS curve or a face as one face in world coordinates. Empty holes are left out;
// the others run opposite to the outer contour. Null: another type of model, or no outer contour.
vn_FacePtr vn_worldFace(const __VN_Model *model);

// The surfaces of an extruded or revolved contour with holes: one for each curve, and caps at the ends. A single
// surface is the geometry of the solid itself. Several parts are children of an empty model: a face "bottom", the
// surfaces, a face "top". When the solid is built anew, each part keeps its model, and so its place, material and name.
struct vn_SolidParts {
    VN_ModelType type = VN_MODELTYPE_NULL; // of the surfaces
    std::vector<void *> surfaces;          // the outer one first; null: failed
    vn_FacePtr bottom, top;

    bool complete() const;
};

// Makes caps from the borders where the surfaces begin and end: with VN_CAPS_IN_U, the borders at the start and end
// of u. Patches always use these, since v runs along their contour. One of the caps is reversed, so that both face
// away from the solid.
enum vn_CapDirection : bool { VN_CAPS_IN_V, VN_CAPS_IN_U };
enum vn_TurnedCap : bool { VN_TURN_TOP, VN_TURN_BOTTOM };
void vn_addCaps(vn_SolidParts *parts, bool inU, bool turnBottom);

// Gives the parts to a model, and takes ownership of them in any case. *model null: makes a new model. name: for new
// surfaces. Returns false if a part is missing; the model is unchanged then.
bool vn_modelTakeParts(__VN_Model **model, const char *name, vn_SolidParts *parts);

// Returns the models that hold the geometry: the solid itself, or its parts.
std::vector<__VN_Model *> vn_solidModels(__VN_Model *solid);

// Builds a solid; *solid null: makes a new model. Returns false if this failed; *why is set if the user should know the
// reason.
using vn_SolidBuilder = std::function<bool(__VN_Model **solid, std::string *why)>;

// Builds the solid of a relation anew if `inputs`, a digest of its curves and settings, or its own geometry has changed
// since the last time. *madeFrom and *refused belong to the data of the relation and start at 0.
void vn_solidFollow(__VN_Model *solid, vn_Digest inputs, uint64_t *madeFrom, int32_t *refused,
                    const vn_SolidBuilder &build);

std::string vn_tooManyPolygons(); // the message for the user
bool vn_isClosedCurve(const __VN_Model *model);
VN_SplineType vn_rowType(int stored); // type across the rows: linear for bezier and invalid values

// ---- Build by the data of a relation. *result null: make a new model. The results are those of vn_SolidBuilder

// New surfaces are named "extru". path: only for VN_EXTRUDE_PATH.
bool vn_extrudeModel(const __VN_Model *contour, const __VN_Model *path, __VN_Model **result,
                     const __VN_ExtrusionData &data, std::string *why);

// New surfaces are named "revol". axis: only for revolutions about a curve.
bool vn_revolveModel(const __VN_Model *contour, __VN_Model *axis, __VN_Model **result,
                     const __VN_RevolutionData &data, std::string *why);
