#pragma once

#include <stdint.h>

struct __VN_Model;
struct VN_ElemDict;

// An instance is a model that shows another one, its master, at a place of its own. Its role is VN_ALGO_INSTANCE, and a
// relation leads from its element to the master's. A master may have many instances

void VN_instSetRelation(__VN_Model *instance, __VN_Model *master);
__VN_Model *VN_modelMasterFromInstance(__VN_Model *instance); // null: none

// The same in another scene
__VN_Model *VN_elemdictModelMasterFromInstance(VN_ElemDict *dict, __VN_Model *instance);
int VN_modelIsMaster(__VN_Model *model);

// Gives the instances of a copied hierarchy the same masters as in the source. siblings 1: also for the brothers behind
// the two models
void VN_copyInstanceRelation(__VN_Model *source, __VN_Model *copy, int siblings);

// What an instance shows of its master: the visible parts of a visible master. If the user hides a master with all
// below it, its instances still show it whole, except for models from which live booleans and trimmed surfaces are
// made, and all that hangs on a cutter
struct vn_InstanceSight {
    bool isShown;             // whether the instance itself is shown
    const __VN_Model *master; // the master if it is hidden, else null

    bool shows(__VN_Model *part, bool isPartVisible) const;
};
bool vn_isDisplayed(__VN_Model *model); // not hidden in the views

// While a master is drawn at the place of an instance, its geometry must depend on the master alone. Returns the former
// latdep, which the caller sets again afterwards
__VN_Model *VN_instanceSetMasterDependency(__VN_Model *model, __VN_Model *master);

// Returns the next instance of a hierarchy that isn't marked as visited, or the first instance if `all` is set;
// `context` is null. VN_instanceInitializeVisit clears the marks of the whole scene
__VN_Model *VN_findInstanceInHierarchy(__VN_Model *model, __VN_Model *context, int all);
void VN_instanceInitializeVisit();

// 1: below `target`, the hierarchy would contain itself through an instance; `context` is null
int vn_instanceCheckCycle(__VN_Model *target, __VN_Model *model, __VN_Model *context);

enum vn_Expansion : int32_t { VN_COPY_INSTANCES, VN_EXPAND_INSTANCES }; // for `expand`
enum vn_ExpansionSight : int32_t { VN_HIDE_PARTS, VN_SHOW_PARTS };      // for `show`

// For renderers: copies a hierarchy and, with VN_EXPAND_INSTANCES, replaces each instance by what it shows. The new
// models have their places in the world; geometry, materials and textures are borrowed. VN_SHOW_PARTS: they are shown
// if instances of the model show them. If `father` isn't null, the brothers behind the model are copied too, but
// `father` doesn't get the copies as sons. null: no memory, or an instance contains itself
__VN_Model *VN_modelExpandAllWithoutGeometry(__VN_Model *model, __VN_Model *father, int show, int expand);

// The same without envelope data; `shown` isn't set
__VN_Model *VN_modelExpandAllWithoutGeometryAbsolute(__VN_Model *model, __VN_Model *father, int expand);
void VN_instanceDispose(__VN_Model **expansion, int siblings); // frees both kinds of expansions

// Moves an expansion of the master to the instance's place in the world, whatever father it has. The second function is
// for expansions without a father: it also copies the instance's element, materials and textures, and places all models
// below
void VN_instanceCopyTransformation(__VN_Model *instance, __VN_Model *expansion);
void VN_expandCopyInfoFromInstance(__VN_Model *instance, __VN_Model *expansion);

// Do nothing if `from` has no materials or textures. The array of materials is new, and is freed with the expansion
void VN_instanceMaterialShare(__VN_Model *from, __VN_Model *to);
void VN_instanceTextureShare(__VN_Model *from, __VN_Model *to);

// 1: the arrays of materials outlive their expansions, for renderers that keep copies of the records, until
// VN_deleteMemReferences frees the arrays and sets 0 again
void VN_setRegisterInstMatArraysBool(int on);
void VN_deleteMemReferences(); // frees the arrays that were kept
