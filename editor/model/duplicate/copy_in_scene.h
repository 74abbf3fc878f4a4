#pragma once

struct __VN_GrafNode;
struct __VN_Model;
struct VN_GrafList;

// What the duplicating commands have in common. Copies are new nodes of the current scene.

// Null: it may be copied, else what to tell the user
const char *vn_whyNotCopied(const __VN_GrafNode *model);

// How copies hang together, by VN_glbDuplic: under a new null, or where their models do
struct vn_CopyGroup {
    int link, always, roots; // as VN_duplicAndConnectGrafnode wants them
    __VN_GrafNode *null;
};
vn_CopyGroup vn_groupCopies(VN_GrafList *list, int copies);

// When all are made, selects the null, or without one the last copy. A null without children goes
void vn_closeCopyGroup(VN_GrafList *list, const vn_CopyGroup &group, __VN_GrafNode *last);

int vn_branchHasLattice(__VN_Model *root); // an active one, on any of its models

// An instance of what the model shows, when that is one itself
void vn_instanceLike(__VN_Model *instance, __VN_Model *model);

// The copy of a light, material, 3D texture or wave with its shaders, selected. Null: there is none of such a thing
__VN_GrafNode *vn_copyObject(const __VN_GrafNode *node);
