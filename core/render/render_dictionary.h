#pragma once

struct VN_ElemDict;
struct __VN_Elem;
struct __VN_Model;

// A second dictionary of a scene, for renderers that work on elements and relations. Its elements share the scene's
// objects, under the same indexes; instances are replaced by expansions, whose parts stand behind all others, and what an
// editor previews is put on its model. VN_createRenderDictionary makes it, VN_renderSceneUpdate moves it on frame by
// frame, VN_deleteRenderDictionary ends it (rencontrol.h).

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
                             VN_ElemDict *render); // placements, then the matrices below them
void VN_propagateTransform(VN_ElemDict *dict, __VN_Elem *elem);               // matrices of a hierarchy

// An element's display or selection state goes to all below it; expansions show as their instances do
void VN_propagateHiddenFlag(VN_ElemDict *dict, __VN_Elem *elem);
void VN_propagateSelectFlag(VN_ElemDict *dict, __VN_Elem *elem);
void vn_renderUpdateInstanceHiddenAndSelect(VN_ElemDict *scene, VN_ElemDict *render);

void vn_disposeExpansions(VN_ElemDict *render); // at the end, with their elements' objects
