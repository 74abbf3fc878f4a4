#pragma once

struct __VN_Elem;
struct VN_Camera;
struct VN_ElemDict;
struct VN_PreviewStructure;

// A second dictionary of a scene, for renderers that work on elements and relations. Its elements share the scene's
// objects, under the same indexes; instances are replaced by expansions, whose parts stand behind all others, and what an
// editor previews, VN_prevStruct, is put on its model.

// Fills the caller's raw record. expand 1 replaces instances by what they show. addDefault 1 gives a material to models
// without one: its element, or null
__VN_Elem *VN_createRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, int expand, int addDefault);

// Evaluates the scene at so many seconds, and brings the dictionary in step
void VN_renderSceneUpdate(float time, VN_Camera *camera, VN_ElemDict *scene, VN_ElemDict *render);

// The same flag and element as at its creation
void VN_deleteRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, __VN_Elem *defaultMaterial,
                               int expanded);

void VN_initializePreviewStruct(VN_PreviewStructure *preview); // clears it

// The scene's element of the instance that the render dictionary's model `index` is the top of, or null
__VN_Elem *VN_instanceElem(int index, VN_ElemDict *scene, VN_ElemDict *render);

// ---- Steps of the creation

void VN_expandInstances(VN_ElemDict *scene, VN_ElemDict *render);
__VN_Elem *vn_renderAddDefaultMaterial(VN_ElemDict *dict, int *index); // index may be null

// Roots without materials get that one; sons get what their father has and they lack
void VN_propagateMaterial(VN_ElemDict *dict, int defaultMaterial);

// ---- Steps of the update

void VN_transferInstLocalTransforms(VN_ElemDict *scene, VN_ElemDict *render); // placements and geometry
void VN_updateInstTransforms(VN_ElemDict *scene,
                             VN_ElemDict *render);              // placements, then the matrices below them
void VN_propagateTransform(VN_ElemDict *dict, __VN_Elem *elem); // matrices of a hierarchy

// An element's selection state goes to all below it; expansions show as their instances do
void VN_propagateSelectFlag(VN_ElemDict *dict, __VN_Elem *elem);
void vn_renderUpdateInstanceHiddenAndSelect(VN_ElemDict *scene, VN_ElemDict *render);

void vn_disposeExpansions(VN_ElemDict *render); // at the end, with their elements' objects
