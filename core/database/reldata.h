#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

enum VN_ExtractCrvType : int32_t;
struct VN_ARelation;
struct VN_RelAnimBoolData;
struct VN_RelDirData;
struct VN_RelPosLimData;
struct VN_RelRotLimData;
struct VN_RelZipData;
struct VN_UpdNode;
struct __VN_ExtractData;
struct __VN_Model;

enum VN_ExtractCrvType : int32_t { VN_EXTRACT_ISO, VN_EXTRACT_TRIM, VN_EXTRACT_PROJECTED };
// stores them
// the scene API starts from -999, 999, 0.5, 1, 1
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
};

struct VN_RelRotLimData {
    float minLimit[3]; // = -999 degrees
    float maxLimit[3]; // = 999
    int32_t minActive[3];
    int32_t maxActive[3];
    float minLimitRad[3];  // always degrees x 0.0174532925
    float maxLimitRad[3];  // likewise
    float dampingWidth;    // degrees
    float dampingStrength; // = 0.5
};

// data of a direction constraint
struct VN_RelDirData {
    int32_t limitReached; // 0 none, 1 in a damping band, 2 beyond a hard limit
};

struct VN_RelZipData {
    int32_t supIndex; // picked point of the support
    int32_t zipIndex; // of the zipped surface
    int32_t supFlag;  // which axis holds the rows ("U_SUP")
    int32_t zipFlag;  // likewise ("U_ZIP")
    int32_t ptDown;   // points before the picked one ("PT_DW")
    int32_t ptUp;     // points after it
    int32_t rwDown;   // rows before it ("RW_DW")
    int32_t rwUp;     // rows after it
};

// VN_animBoolAllocate
struct VN_RelAnimBoolData {
    int32_t active;       // = 1
    int32_t operation;    // = 1; 1 union, 2 intersection, 3 difference
    int32_t materialMode; // 0 none, 1 master, 2 slave, 3 respective
    int32_t removeEdges, removeVertices;
    int32_t materialAnimated;
};

// VN_extractDataAllocate, VN_extractDataDispose
struct __VN_ExtractData {
    int32_t inUDir;            // = 1; direction of the iso-curve
    VN_ExtractCrvType crvType; // only for NURBS surfaces
    double location;           // parameter; on a patch segment + fraction
    int32_t holeNo;            // contour of a face, 0 the outer one
    int32_t trimNo;            // in the surface's trims or projected curves
};

VN_RelAnimBoolData *VN_animBoolAllocate(); // with start values, as the next; the relation takes them over
__VN_ExtractData *VN_extractDataAllocate();
void VN_extractDataDispose(__VN_ExtractData **data);
void VN_animBooleanUpdate(VN_UpdNode *node, float time); // relation 245; the owner's 0 or 1 has no reader
void VN_zipUpdate(VN_UpdNode *node, float time);         // 255
void VN_extractionUpdate(VN_UpdNode *node, float time);  // 256
void VN_inverseUpdate(VN_UpdNode *node, float time);     // 260

// after points were renumbered; removes the relation when its point is gone
void VN_patchZipUpdateIndex(__VN_Model *model);
void VN_patchZipClearIndex(__VN_Model *model); // takes the zip marks off both surfaces
void VN_patchZipSetFlag(__VN_Model *model);    // puts the model's own mark back

// after "RELDATA"; record by id (table in relation.h), the caller's until added; null skipped
void *VN_elemdictReadRelationData(FILE *file, int id);

// chapter of the element that holds it
void VN_elemdictWriteRelationData(FILE *file, int chapter, VN_ARelation *rel);
void VN_elemdictDisposeRelationData(VN_ARelation *rel); // frees by id, data becomes null
