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

// VN_REL_POSITION_LIMIT, a limited position. The scene API starts from -999, 999, 0.5, 1, 1
struct VN_RelPosLimData {
    float minLimit[3]; // from the centre
    float maxLimit[3];
    int32_t minActive[3];
    int32_t maxActive[3];
    float dampingWidth;    // scene units
    float dampingStrength; // 0..1
    int32_t isRefWorld;    // centre: 1 world origin, 0 the reference
    int32_t isAreaBox;     // 1 the limits, 0 the sphere
    float limitRadius;

    // Where the last evaluation left the model, from the centre. What still is there isn't damped again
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
    int32_t isSettled;     // as for positions
    float settled[3];      // radians
};

// Whether the rotation limits of a model hold it back
enum VN_LimitState : int32_t { VN_LIMIT_FREE, VN_LIMIT_DAMPED, VN_LIMIT_EXCEEDED };

// VN_REL_DIRECTION_CONSTRAINT, a direction constraint
struct VN_RelDirData {
    int32_t limitReached; // VN_LimitState
};

// How the rows of a band lie on a surface: along U where nothing is set. Older versions know the first one only, and leave
// bands with the others where they are
enum VN_ZipFlag : int32_t { VN_ZIP_ROWS_ALONG_V = 1, VN_ZIP_ROWS_TURNED = 8, VN_ZIP_POINTS_TURNED = 16 };

// VN_REL_SURFACE_ZIP, a surface zipped to another
struct VN_RelZipData {
    int32_t supIndex; // picked point of the support
    int32_t zipIndex; // of the zipped surface
    int32_t supFlag;  // VN_ZipFlag
    int32_t zipFlag;
    int32_t ptDown; // points before the picked one
    int32_t ptUp;   // points after it
    int32_t rwDown; // rows before it
    int32_t rwUp;   // rows after it
};

// Which operand gives the result its materials.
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
    // the result has them, by corners; not in older scenes, whose user may have given it others
    int32_t carriesTextures;

    // Not in files
    uint64_t madeFrom;        // digest of what the result was last made from
    int32_t copiedMode;       // for which its materials were copied, plus 1; 0 unknown
    int32_t copiedCount;      // of these; below 0 unknown
    int32_t hasGaps;          // the user knows that it has
    vn_SurfaceNote left = {}; // the result
};

enum VN_ExtractCrvType : int32_t { VN_EXTRACT_ISO, VN_EXTRACT_TRIM, VN_EXTRACT_PROJECTED };

// VN_REL_EXTRACTED_CURVE, a curve taken from a surface
struct __VN_ExtractData {
    int32_t inUDir;            // = 1; direction of the iso-curve
    VN_ExtractCrvType crvType; // only for NURBS surfaces
    double location;           // parameter; on a patch segment + fraction
    int32_t holeNo;            // contour of a face, 0 the outer one
    int32_t trimNo;            // in the surface's trims or projected curves
    uint64_t madeFrom;         // digest of what the curve was last taken from; not in files
    vn_SurfaceNote left = {};
    vn_SurfaceFrame frame = {}; // stored as far as it is set
};

// With start values; the relation takes them over
VN_RelAnimBoolData *VN_animBoolAllocate();

__VN_ExtractData *VN_extractDataAllocate();
void VN_extractDataDispose(__VN_ExtractData **data);

// What the relations do when their turn comes in the update list
// VN_REL_ANIMATED_BOOLEAN; the owner's 0 or 1 has no reader
void VN_animBooleanUpdate(VN_UpdNode *node, float time);
void VN_zipUpdate(VN_UpdNode *node, float time);        // VN_REL_SURFACE_ZIP
void VN_extractionUpdate(VN_UpdNode *node, float time); // VN_REL_EXTRACTED_CURVE
void VN_inverseUpdate(VN_UpdNode *node, float time);    // VN_REL_INVERTED_MODEL

// In a scene description the data stands in the relation's line, from RELDATA to EndOfRELDATA.

// Behind RELDATA. A new record of the relation's id, the caller's until it is added with the relation; null when
// relations of that id have none, or the block is no good
void *VN_elemdictReadRelationData(FILE *file, int id);

// The whole block; nothing for a relation without data. `chapter` is that of the element that holds the relation
void VN_elemdictWriteRelationData(FILE *file, int chapter, VN_ARelation *rel);

// Fittings, dynamics and obstacles have their settings in the models. This copies them into the relation, from
// where the next VN_elemdictWriteRelationData takes them away. 1: the relation has data to write
int VN_elemdictStoreRelationData(int chapter, __VN_Elem *elem, VN_ARelation *rel);

// The sixteen settings of VN_REL_MODEL_DYNAMICS, in its order, where they lie in memory: at the root of the chain that
// the model is root or effector of, or at a dynamic model itself. Empty without such a record
std::vector<int32_t *> vn_relChainSettings(__VN_Model *model);

// The zeroed record of such a relation and how many numbers it holds; null, 0 for any other id. *size may be null
float *vn_elemdictGenericRelDataAllocate(int id, int *size);

void VN_elemdictDisposeRelationData(VN_ARelation *rel); // frees by id, data becomes null
