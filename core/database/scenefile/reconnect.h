#pragma once

struct VN_ElemDict;
struct VN_RelDict;
struct __VN_Elem;
struct __VN_Model;

// The objects of a scene are read from files of their own, so none knows another. After a load these functions tie
// them together, by the relations and names that the scene's description brought. Each looks only at elements with
// isNew VN_ELEM_ENTERED. They follow VN_graflistBuildFromElemDict (graflist.h), in the order of the load.

void vn_edUpdateClusterPointers(VN_ElemDict *dict); // elements of CLUSTERS find theirs in the model, by name
void vn_edUpdateWeightFcvNames(
    VN_ElemDict *dict); // curves of shape and cluster weights are named after these

// The pointers of the objects in one chapter, from their relations of one type in one group (VN_RelGroup): materials,
// textures, paths, fittings, waves, dynamics, selective lights, custom effects
void vn_scnRelationsFromElemDict(VN_ElemDict *dict, VN_RelDict *unused, int chapter, int group, int id);

// The same for one element of an open scene, which uses exactly what its relations of that type tell, and nothing more
void vn_useRelated(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int id);

void VN_modelUpdateDep(); // deformers of all models in the current graph list follow what they depend on
void vn_treeUpdateDep(__VN_Model *root); // of one hierarchy

// Materials, textures, lights and, for a whole scene, the render settings were read with placeholders for their
// shader instances, which now take the place
void vn_edUpdateUdfPointers(VN_ElemDict *dict, int wholeScene);
int connectUdfToChapterElems(VN_ElemDict *dict,
                             int chapter); // LIGHTS, TEXTURES2D or TEXTURES3D; 0 for others

void vn_edUpdateRootModelSRT(VN_ElemDict *dict); // the placement that the description has for root models
