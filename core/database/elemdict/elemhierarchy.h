#pragma once

#include <vector>

struct VN_ElemDict;
struct VN_ElemList;
struct __VN_Elem;

// The hierarchies that elements form by their relations

// Updates levels and roots by a relation: VN_REL_PARENT_LINK in MODELS, VN_REL_CAMERA_PAIR in CAMERAS,
// VN_REL_LIGHT_PAIR in LIGHTS
void VN_elemdictUpdateHierInfo(VN_ElemDict *dict, int chapter, int group, int relId);
void vn_elemdictUpdateHierarchies(VN_ElemDict *dict);      // of models, cameras and lights
void VN_elemdictUpdateModelHierarchy(VN_ElemDict *dict);   // also sorts the models by hierarchy
void VN_elemdictSortAnimElements(VN_ElemList *list);       // sorts a chapter by hierarchy
void vn_elemlistHierChanged(VN_ElemList *list);            // it is sorted again when its order is needed
void vn_elemlistSortStale(VN_ElemList *list, int chapter); // sorts now, if the hierarchy has changed

// Updates elements that have lost their parent and all elements below them. The chapter is sorted later
void vn_elemdictUpdateRoots(VN_ElemDict *dict, int chapter, int group, int relId,
                            const std::vector<__VN_Elem *> &roots);

// Updates an element that has got a parent, and all elements below it. The parent's level and root must be right
void vn_elemdictUpdateChild(VN_ElemDict *dict, int chapter, int group, int relId, __VN_Elem *elem,
                            const __VN_Elem *parent);

// The list of a model and all its descendants, depth first; each element stands in it once
struct VN_TreeElem {
    __VN_Elem *elem;
    int parent; // the parent's place in the list; -1 for the first
};
std::vector<VN_TreeElem> vn_elemdictTree(VN_ElemDict *dict, __VN_Elem *root);

// The first child of a model. Only one loop over the children of a parent can run at a time
__VN_Elem *VN_elemdictFindSon(VN_ElemDict *dict, __VN_Elem *elem);
__VN_Elem *VN_elemdictFindNextSon(VN_ElemDict *dict, __VN_Elem *elem); // `elem` is again the parent
