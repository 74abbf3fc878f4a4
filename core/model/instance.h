#pragma once

struct __VN_Model;
struct VN_ElemDict;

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

// What an instance shows of its master: what is visible of a visible one. Who hides a master puts it away with all below
// it, and the instances stay whole. Only what live booleans and trimmed surfaces are made from was hidden before, and stays so,
// as does what hangs on a cutter
struct vn_InstanceSight {
    bool isShown;            // the instance
    const __VN_Model *whole; // its master if that is hidden, or null

    bool shows(__VN_Model *part, bool isPartVisible) const;
};
int vn_isDisplayed(__VN_Model *model); // not hidden in the views

// While a master is drawn in an instance's place, its geometry hangs on itself. Gives the former latdep: set
// that again afterwards
__VN_Model *VN_instanceSetMasterDependency(__VN_Model *model, __VN_Model *master);

// The next instance of a hierarchy that isn't marked as visited, or with `all` the first one at all; context is
// null. VN_instanceInitializeVisit clears the marks of the whole scene
__VN_Model *VN_findInstanceInHierarchy(__VN_Model *model, __VN_Model *context, int all);
void VN_instanceInitializeVisit();

// 1: under target, the hierarchy would come to stand inside itself; context is null
int vn_instanceCheckCycle(__VN_Model *target, __VN_Model *model, __VN_Model *context);

// For renderers: a copy of the hierarchy in which every instance has become what it shows (`expand` 1). The new
// models have their place in the world; geometry, materials and textures are borrowed. show 0: none of them is
// shown, else what instances of that model show. With a father the brothers behind the model are copied too, and the
// father isn't told of them. null: no memory, or it would show itself without end
__VN_Model *VN_modelExpandAllWithoutGeometry(__VN_Model *model, __VN_Model *father, int show, int expand);

// without envelope data, `shown` not set
__VN_Model *VN_modelExpandAllWithoutGeometryAbsolute(__VN_Model *model, __VN_Model *father, int expand);
void VN_instanceDispose(__VN_Model **expansion, int siblings); // for both, never VN_modelDispose

// An expansion of the master takes the instance's place in the world, whatever father it has; the second one,
// for expansions without father, also its element, materials and textures, and places all below it
void VN_instanceCopyTransformation(__VN_Model *instance, __VN_Model *expansion);
void VN_expandCopyInfoFromInstance(__VN_Model *instance, __VN_Model *expansion);

// When `from` has any. The array of materials is new, and goes with the expansion
void VN_instanceMaterialShare(__VN_Model *from, __VN_Model *to);
void VN_instanceTextureShare(__VN_Model *from, __VN_Model *to);

// 1: such arrays outlive their expansions, for renderers that keep copies of the records, until
// VN_deleteMemReferences frees them and sets 0 again
void VN_setRegisterInstMatArraysBool(int on);
void VN_deleteMemReferences();
