#pragma once

#include <stdint.h>

struct VN_ARelation;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_FcvAccessInfo;
struct __VN_Elem;
struct fcurve;

// Reads and writes parameters of elements of the current scene by their f-curve type. The values are those in the
// objects, as the last evaluation or write has left them.

// Tells which parameter is meant if there are several of a type, else {1, 0, 0}
struct VN_FcvAccessInfo {
    // = 1; for scaling, rotation and translation the coordinate system; for VN_FCV_SHAPE_WEIGHTS and
    // VN_FCV_CLUSTER_WEIGHTS the index among the curves of that type, from 0; -1 means the first
    int32_t first;
    int32_t second; // index of the cluster's element (VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS)
    int32_t third;  // stored, but not used here
};

// Returns the curve of a parameter or null, and the relation that leads to the curve. *found 0: there is no such
// parameter. customName: name of an effect's value, only for VN_FCV_CUSTOM_VALUE
fcurve *VN_edElementStaticFcvGet(__VN_Elem *elem, int fcvType, const VN_FcvAccessInfo *access, int *relid,
                                 int *group, const char *customName, int *found);

// A parameter that was looked up once, so that it can be read or written in each frame. Valid until relations or
// elements change
struct vn_Parameter {
    const struct vn_ParameterKind *kind; // null: there is no such parameter
    void *record;
    fcurve *fcv; // null: no curve
    int32_t fcvType, coordSys;
    const struct vn_CurveTarget *target; // not null: the value is written as by a curve
};
vn_Parameter vn_edFindParameter(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                                const char *customName);
int vn_parameterGet(const vn_Parameter &parameter, VN_AttributeValue *value); // 0: `value` isn't changed
int vn_parameterSet(const vn_Parameter &parameter, VN_AttributeValue *value);

// For code that writes the parameter from an update list. If the parameter places a model, only its value is written
// from now on, since the list updates the matrices of the model and of all models below it later
void vn_parameterDeferMatrices(vn_Parameter *parameter);

// Look up the parameter and read or write it
int VN_edElementStaticValueGet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, const char *customName);

// Returns 1 even if the object refused the value
int VN_edElementStaticValueSet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, int unused, const char *customName);

// The relation to the expression that drives a parameter, or null; fcvType -1: any parameter
VN_ARelation *VN_edExprRelGetFromFcvID(VN_ElemDict *dict, __VN_Elem *elem, int fcvType);
int VN_relGetFcvNumber(int attribId); // number of curves of an attribute, -1: unknown attribute
