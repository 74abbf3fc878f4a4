#pragma once

struct VN_ElemDict;
struct VN_RelDict;
struct __VN_Elem;
struct __VN_Model;

// The objects of a scene are read from separate files, so they don't have pointers to each other. After a load these
// functions connect them by the relations and names in the scene's description. They only process elements with isNew
// VN_ELEM_LOADING. Call them after VN_graflistBuildFromElemDict (graflist.h), in the order of the load.

void vn_edUpdateClusterPointers(VN_ElemDict *dict); // finds clusters in their models, by name
// Names the curves of shape and cluster weights after their shapes and clusters
void vn_edUpdateWeightFcvNames(VN_ElemDict *dict);

// Sets the pointers of all objects in a chapter from their relations of one type in one group (VN_RelGroup): materials,
// textures, paths, fittings, waves, dynamics, selective lights, custom effects
void vn_scnRelationsFromElemDict(VN_ElemDict *dict, VN_RelDict *unused, int chapter, int group, int id);

// Does this for one element of an open scene. Afterwards the object uses exactly what these relations lead to
void vn_useRelated(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int id);

void VN_modelUpdateDep(); // updates the deformers of all models in the current graph list
void vn_treeUpdateDeformers(__VN_Model *root); // updates one hierarchy

// Replaces placeholders by shader instances in materials, textures, lights and, for a whole scene, render settings
void vn_edUpdateUdfPointers(VN_ElemDict *dict, int wholeScene);
// The same for the shaders in LIGHTS, TEXTURES2D or TEXTURES3D. 0: it is another chapter
int connectUdfToChapterElems(VN_ElemDict *dict, int chapter);

void vn_edUpdateRootModelSRT(VN_ElemDict *dict); // sets the placement of root models from the description
