#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct VN_ARelation;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_FcvAccessInfo;
struct __VN_Elem;
struct fcurve;

// which instance of a parameter
struct VN_FcvAccessInfo {
    // = 1; coordinate system of scaling, rotation, translation; for types 154 and 184 the rank among
    // the curves of that type, from 0, -1 the first
    int32_t first;
    int32_t second; // element index of the cluster (types 183, 184)
    int32_t third;  // carried along
};

// *found 0: no such parameter
fcurve *VN_edElementStaticFcvGet(__VN_Elem *elem, int fcvType, const VN_FcvAccessInfo *access, int *relid,
                                 int *group, const char *customName, int *found);

// name null but for type 566
int VN_edElementStaticValueGet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, const char *customName);

// 1 also when refused
int VN_edElementStaticValueSet(__VN_Elem *elem, int chapter, int fcvType, const VN_FcvAccessInfo *access,
                               VN_AttributeValue *value, int unused, const char *customName);
VN_ARelation *VN_edExprRelGetFromFcvID(VN_ElemDict *dict, __VN_Elem *elem, int fcvType); // -1 any
