#pragma once

#include "core/model/model_types.h"

struct VN_ElemDict;
struct __VN_Model;

// An instance is a model that shows another one, its master, in a place of its own. It has role
// VN_ALGO_INSTANCE, and a relation in the dictionary leads from its element to the master's. One master may
// have many instances

void VN_instSetRelation(__VN_Model *instance, __VN_Model *master);
__VN_Model *VN_modelMasterFromInstance(__VN_Model *instance); // null: none

// the same in another scene
__VN_Model *VN_elemdictModelMasterFromInstance(VN_ElemDict *dict, __VN_Model *instance);
int VN_modelIsMaster(__VN_Model *model);

// The instances in a copied hierarchy get the masters of those in its source. siblings 1: the brothers behind
// the two as well
void VN_copyInstanceRelation(__VN_Model *source, __VN_Model *copy, int siblings);

// While a master is drawn in an instance's place, its geometry hangs on itself. Gives the former latdep: set
// that again afterwards
__VN_Model *VN_instanceSetMasterDependency(__VN_Model *model, __VN_Model *master);

// The next instance of a hierarchy that isn't marked as visited, or with `all` the first one at all; context is
// null. VN_instanceInitializeVisit clears the marks of the whole scene
__VN_Model *VN_findInstanceInHierarchy(__VN_Model *model, __VN_Model *context, int all);
void VN_instanceInitializeVisit();

// 1: under target, the hierarchy would come to stand inside itself; context is null
int vn_instanceCheckCycle(__VN_Model *target, __VN_Model *model, __VN_Model *context);
