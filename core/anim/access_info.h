#pragma once

#include <stdint.h>

struct VN_ARelation;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_FcvAccessInfo;
struct __VN_Elem;
struct fcurve;

// Parameters of elements of the current scene by f-curve type, as the objects hold them now: what the last
// evaluation or the last write has left there.

// Which one is meant where there are several of a type. {1, 0, 0} when that doesn't matter
struct VN_FcvAccessInfo {
    // = 1; coordinate system of scaling, rotation, translation; for VN_FCV_SHAPE_WEIGHTS and
    // VN_FCV_CLUSTER_WEIGHTS the rank among the curves of that type, from 0, -1 the first
    int32_t first;
    int32_t second; // element index of the cluster (VN_FCV_CLUSTER_INTERPOLATION, VN_FCV_CLUSTER_WEIGHTS)
    int32_t third;  // carried along
};

// The curve of a parameter or null, with the relation that leads to it; *found 0: there is no such parameter.
// customName: only of VN_FCV_CUSTOM_VALUE, a value of an effect
fcurve *VN_edElementStaticFcvGet(__VN_Elem *elem, int fcvType, const VN_FcvAccessInfo *access, int *relid,
                                 int *group, const char *customName, int *found);

// A parameter that has been looked up, for who reads or writes it in each frame. Good until relations or elements change
struct vn_Parameter {
    const struct vn_ParameterKind *kind; // null: there is no such parameter
    void *record;
    fcurve *fcv; // or null
    int32_t fcvType, coordSys;
    const struct vn_CurveTarget *target; // or null: written as by a curve
};
vn_Parameter vn_edFindParameter(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                                const char *customName);
int vn_parameterGet(const vn_Parameter &parameter, VN_AttributeValue *value); // 0: value stays
int vn_parameterSet(const vn_Parameter &parameter, VN_AttributeValue *value);

// For what writes it from an update list: the place of a model becomes its value alone, since its matrices and those of
// all below it follow in their turn
void vn_parameterInTurn(vn_Parameter *parameter);

// The two steps in one
int VN_edElementStaticValueGet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, const char *customName);

// 1 also when the object refused the value
int VN_edElementStaticValueSet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, int unused, const char *customName);

// that of the expression which drives the parameter, or null; type -1: any
VN_ARelation *VN_edExprRelGetFromFcvID(VN_ElemDict *dict, __VN_Elem *elem, int fcvType);
int VN_relGetFcvNumber(int attribId); // how many curves an attribute has, -1 none
