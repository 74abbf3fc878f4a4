#pragma once

struct __VN_Elem;
struct VN_Camera;
struct VN_ElemDict;
struct VN_PreviewStructure;

// A second dictionary of a scene, for renderers that work on elements and relations. Its elements share the scene's
// objects and have the same indexes. Instances are replaced by expansions, whose parts come after all other models, and
// the object that an editor previews, VN_prevStruct, is put on its model.

// Fills in an uninitialized record of the caller. expand 1 replaces instances by their expansions. addDefault 1 gives a
// default material to models without one, and returns its element; else returns null
__VN_Elem *VN_createRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, int expand, int addDefault);

// Evaluates the scene at a time in seconds, and updates the dictionary
void VN_renderSceneUpdate(float time, VN_Camera *camera, VN_ElemDict *scene, VN_ElemDict *render);

// Pass the same flag as to VN_createRenderDictionary, and the element that it returned
void VN_deleteRenderDictionary(VN_ElemDict *scene, VN_ElemDict *render, __VN_Elem *defaultMaterial,
                               int expanded);

void VN_initializePreviewStruct(VN_PreviewStructure *preview); // clears it

// Returns the scene's element of the instance whose expansion begins with model `index` of the render dictionary, or
// null
__VN_Elem *VN_instanceElem(int index, VN_ElemDict *scene, VN_ElemDict *render);

// ---- Steps of the creation

void VN_expandInstances(VN_ElemDict *scene, VN_ElemDict *render);
__VN_Elem *vn_renderAddDefaultMaterial(VN_ElemDict *dict, int *index); // index may be null

// Gives the default material to roots without materials, and passes materials on to sons that have none
void VN_propagateMaterial(VN_ElemDict *dict, int defaultMaterial);

// ---- Steps of the update

void VN_transferInstLocalTransforms(VN_ElemDict *scene, VN_ElemDict *render); // copies placement and geometry

// Copies placements, then computes the matrices below them
void VN_updateInstTransforms(VN_ElemDict *scene, VN_ElemDict *render);

// Computes the matrices of a hierarchy
void VN_propagateTransform(VN_ElemDict *dict, __VN_Elem *elem);

// Copies an element's selection state to its descendants; expansions are visible if their instances are
void VN_propagateSelectFlag(VN_ElemDict *dict, __VN_Elem *elem);
void vn_renderUpdateInstanceHiddenAndSelect(VN_ElemDict *scene, VN_ElemDict *render);

// For VN_deleteRenderDictionary. Also frees the objects of their elements
void vn_disposeExpansions(VN_ElemDict *render);
