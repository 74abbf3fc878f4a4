#pragma once

#include <stdint.h>
#include <stdio.h>
#include <vector>

#include "core/construction/live_surface.h"
#include "core/construction/surface_frame.h"
#include "core/geometry/boolean.h"

struct VN_ARelation;
struct VN_UpdNode;
struct __VN_Elem;
struct __VN_Model;

// Records that relations carry as their data: relation.h lists them all by the relation's id.

// VN_REL_POSITION_LIMIT, a limited position. The initial values are those of the scene API
struct VN_RelPosLimData {
    float minLimit[3]; // = -999; measured from the centre
    float maxLimit[3]; // = 999
    int32_t minActive[3];
    int32_t maxActive[3];
    float dampingWidth;    // scene units
    float dampingStrength; // = 0.5; 0..1
    int32_t isRefWorld;    // = 1; centre: 1: world origin, 0: the reference
    int32_t isAreaBox;     // = 1; 1: the limits form a box, 0: a sphere
    float limitRadius;

    // The place, measured from the centre, where the last evaluation left the model. A model that is still there isn't
    // damped again
    int32_t isSettled;
    float settled[3];
};

// VN_REL_ROTATION_LIMIT, a limited rotation
struct VN_RelRotLimData {
    float minLimit[3]; // = -999 degrees
    float maxLimit[3]; // = 999
    int32_t minActive[3];
    int32_t maxActive[3];
    float minLimitRad[3];  // always degrees x 0.0174532925
    float maxLimitRad[3];  // always degrees x 0.0174532925
    float dampingWidth;    // degrees
    float dampingStrength; // = 0.5
    int32_t isSettled;     // as for VN_RelPosLimData
    float settled[3];      // radians
};

// Whether the rotation limits of a model restrict it
enum VN_LimitState : int32_t { VN_LIMIT_FREE, VN_LIMIT_DAMPED, VN_LIMIT_EXCEEDED };

// VN_REL_DIRECTION_CONSTRAINT, a direction constraint
struct VN_RelDirData {
    int32_t limitReached; // VN_LimitState
};

// How the rows of a band lie on a surface; without VN_ZIP_ROWS_ALONG_V they run along U. Older versions only know that
// flag, and don't move bands with the other flags
enum VN_ZipFlag : int32_t { VN_ZIP_ROWS_ALONG_V = 1, VN_ZIP_ROWS_TURNED = 8, VN_ZIP_POINTS_TURNED = 16 };

// VN_REL_SURFACE_ZIP, a surface zipped to another
struct VN_RelZipData {
    int32_t supIndex; // point picked on the support
    int32_t zipIndex; // point picked on the zipped surface
    int32_t supFlag;  // VN_ZipFlag
    int32_t zipFlag;
    int32_t ptDown; // number of points before the picked one
    int32_t ptUp;   // number of points after it
    int32_t rwDown; // number of rows before it
    int32_t rwUp;   // number of rows after it
};

// The operand that gives the result its materials.
enum VN_BooleanMaterial : int32_t {
    VN_BOOLEAN_MATERIAL_NONE,
    VN_BOOLEAN_MATERIAL_MASTER,
    VN_BOOLEAN_MATERIAL_SLAVE,
    VN_BOOLEAN_MATERIAL_RESPECTIVE
};

// VN_REL_ANIMATED_BOOLEAN, an animated boolean
struct VN_RelAnimBoolData {
    int32_t active;       // = 1
    int32_t operation;    // = VN_BOOLEAN_UNION; VN_BooleanOperation
    int32_t materialMode; // VN_BooleanMaterial
    int32_t removeEdges, removeVertices;
    int32_t materialAnimated;
    // the result has textures on its corners. 0 in older scenes, where the user may have given it other textures
    int32_t carriesTextures;

    // Not saved in files
    uint64_t madeFrom;        // digest of everything that the result was last made from
    int32_t copiedMode;       // materialMode with which the materials were copied, plus 1; 0: unknown
    int32_t copiedCount;      // number of the copied materials; below 0: unknown
    int32_t hasGaps;          // the user was told that the result has gaps
    vn_SurfaceNote lastNote = {}; // state of the result
};

enum VN_ExtractCrvType : int32_t { VN_EXTRACT_ISO, VN_EXTRACT_TRIM, VN_EXTRACT_PROJECTED };

// VN_REL_EXTRACTED_CURVE, a curve taken from a surface
struct __VN_ExtractData {
    int32_t inUDir;            // = 1; direction of the iso-curve
    VN_ExtractCrvType crvType; // only for NURBS surfaces
    double location;           // parameter of the curve; on a patch the segment plus a fraction
    int32_t holeNo;            // contour of a face; 0: the outer one
    int32_t trimNo;            // index among the surface's trims or projected curves
    uint64_t madeFrom;         // digest of what the curve was last taken from; not in files
    vn_SurfaceNote lastNote = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

// A record with start values, to be added with a relation
VN_RelAnimBoolData *VN_animBoolAllocate();

__VN_ExtractData *VN_extractDataAllocate();
void VN_extractDataDispose(__VN_ExtractData **data);

// Functions that the update list calls for these relations
void VN_animBooleanUpdate(VN_UpdNode *node, float time); // VN_REL_ANIMATED_BOOLEAN
void VN_zipUpdate(VN_UpdNode *node, float time);        // VN_REL_SURFACE_ZIP
void VN_extractionUpdate(VN_UpdNode *node, float time); // VN_REL_EXTRACTED_CURVE
void VN_inverseUpdate(VN_UpdNode *node, float time);    // VN_REL_INVERTED_MODEL

// --- In a scene description, the data stands in the line of its relation, between RELDATA and EndOfRELDATA.

// Call it when RELDATA was read. Returns a new record for a relation with this id, which the caller owns until it is
// added with the relation. Null: such relations have no data, or the block is damaged
void *VN_elemdictReadRelationData(FILE *file, int id);

// Writes the whole block, or nothing if the relation has no data. `chapter` is that of the element with the relation
void VN_elemdictWriteRelationData(FILE *file, int chapter, VN_ARelation *rel);

// Fittings, dynamics and obstacles keep their settings in the models. This copies the settings into the relation, and
// the next VN_elemdictWriteRelationData removes them again. 1: the relation has data to write
int VN_elemdictStoreRelationData(int chapter, __VN_Elem *elem, VN_ARelation *rel);

// Pointers to the sixteen settings of VN_REL_MODEL_DYNAMICS, in the order of its data. They belong to the root of the
// chain that has the model as its root or effector, or to the dynamic model itself. Empty if there are no settings
std::vector<int32_t *> vn_relDynamicsSettings(__VN_Model *model);

// A new record of zeros for a relation whose data is only numbers, and how many it has; size may be null. Returns null
// and 0 for any other id
float *vn_elemdictGenericRelDataAllocate(int id, int *size);

void VN_elemdictDisposeRelationData(VN_ARelation *rel); // frees it by the relation's id
