#pragma once

#include <stdint.h>

enum VN_SelectState : int32_t;
struct __VN_GrafNode;
struct __VN_Model;
struct __VN_RepetitionData;
class vn_CopiedTogether;
struct VN_GrafList;

// What the duplicating commands share. Copies are new nodes of the current scene.

// Returns why the model can't be copied, as a text for the user. Null: it can be copied.
const char *vn_whyNotCopied(const __VN_GrafNode *model);

// How copies are joined, as VN_glbDuplic says: below a new null, to the parents of their models, or not at all
struct vn_CopyGroup {
    int hasParents = 0; // 0: copies have no parents
    int isForAll = 0;   // 1: all copies are joined to the null, not to the parents of their models
    int isForRoots = 0; // 1: copies of models without a parent are joined to the null
    __VN_GrafNode *null = nullptr;
};
vn_CopyGroup vn_groupCopies(VN_GrafList *list, int copies);

// A copy that is to be made
struct vn_ModelCopy {
    __VN_GrafNode *node; // of the model that is copied
    __VN_Model *model;
    VN_SelectState state; // alone, or with its branch
    bool isInstance = false;
    bool isSelected = false;
    // Moves the copy; null: the copy stays at the place of the model
    const __VN_RepetitionData *step = nullptr;
};

// Adds the copy to the scene as a new object. Null: out of memory
__VN_GrafNode *vn_copyModel(const vn_ModelCopy &wanted, const vn_CopyGroup &group,
                            vn_CopiedTogether &together);

// Called when all copies are made: selects the null or, without one, the last copy. A null without children is deleted.
void vn_closeCopyGroup(VN_GrafList *list, const vn_CopyGroup &group, __VN_GrafNode *last);

bool vn_branchHasLattice(__VN_Model *root); // whether any model of the branch has an active lattice

// Makes `instance` an instance of the model or, if the model is an instance itself, of its master.
void vn_makeInstanceOf(__VN_Model *instance, __VN_Model *model);

// Copies a light, material, 3D texture or wave with its shaders, and selects the copy. Returns null if such objects
// can't be copied.
__VN_GrafNode *vn_copyObject(const __VN_GrafNode *node);
