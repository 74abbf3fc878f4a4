#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_GrafList;

// What the duplicating commands share. Copies are new nodes of the current scene.

// Returns why the model can't be copied, as a text for the user. Null: it can be copied.
const char *vn_whyNotCopied(const __VN_GrafNode *model);

// How copies are joined, as VN_glbDuplic says: below a new null, to the parents of their models, or not at all
struct vn_CopyGroup {
    int link, always, roots; // parameters of VN_duplicAndConnectGrafnode
    __VN_GrafNode *null;
};
vn_CopyGroup vn_groupCopies(VN_GrafList *list, int copies);

// Called when all copies are made: selects the null or, without one, the last copy. A null without children is deleted.
void vn_closeCopyGroup(VN_GrafList *list, const vn_CopyGroup &group, __VN_GrafNode *last);

bool vn_branchHasLattice(__VN_Model *root); // whether any model of the branch has an active lattice

// Makes `instance` an instance of the model or, if the model is an instance itself, of its master.
void vn_instanceLike(__VN_Model *instance, __VN_Model *model);

// Copies a light, material, 3D texture or wave with its shaders, and selects the copy. Returns null if such objects
// can't be copied.
__VN_GrafNode *vn_copyObject(const __VN_GrafNode *node);
