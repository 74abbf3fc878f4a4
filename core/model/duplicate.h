#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Model;
struct __VN_UserNode;
struct kluster;
struct VN_Vector;

// Made by VN_dialogRepetitiveTransformation; the caller frees it
struct __VN_RepetitionData {
    int32_t count;                            // number of copies
    VN_Vector scaling, rotation, translation; // of each step; radians
};

// Copying takes two passes: VN_modelCopyNode or VN_modelCopy for placement and geometry, then
// VN_modelCopyFromSetup once the copy has its elements. Both read VN_glbDuplic

__VN_Model *VN_modelCopyNode(__VN_Model *model, int single); // without a father; single 0: for a hierarchy

// Copies a subtree. The caller links the copy to `father`. If `father` isn't null, the later brothers of the model are
// copied too
__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father);

// The second pass: copies materials, textures and animation as VN_glbDuplic says
void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy);

// Gives `to` the same placement in the world, whatever the fathers of the two are
void VN_modelCopyTransformation(__VN_Model *from, __VN_Model *to);

void VN_modelTransfoAnimCopy(__VN_Model *from, __VN_Model *to); // curves of the placement, and the path

// Returns what a copy uses in place of a model that its original uses, such as a path: the model's copy if both are
// copied together, otherwise the model itself
__VN_Model *vn_usedByCopy(__VN_Model *usedByOriginal);

// All models of a branch are copied together. While an object of this class exists, so are several branches; those with
// paths and curves have to be copied before the branches that use them
class vn_CopiedTogether
{
  public:
    vn_CopiedTogether();
    ~vn_CopiedTogether();
    vn_CopiedTogether(const vn_CopiedTogether &) = delete;
};

// Tells copies of a branch, while an object of this class exists, whether deformers above the branch will act on them,
// too. If not, the copies keep the shape that these have given to the originals.
class vn_CopiedBranch
{
  public:
    vn_CopiedBranch(const __VN_Model *branch, bool staysBelowDeformers);
    ~vn_CopiedBranch();
    vn_CopiedBranch(const vn_CopiedBranch &) = delete;
};

// Overwrites *to; if `from` is null, *to stays as it is
void VN_userDataCopyFromSetup(const __VN_UserNode *from, __VN_UserNode **to);
// Copies only if the settings say so, else *to is null
void vn_userDataTransfer(const __VN_UserNode *from, __VN_UserNode **to);

// Copies the user data of points or polygons if the settings say so: a cluster and its chains. Both are null if there
// is no user data. Points of a face have two indexes each
void VN_subelUserDataCopyFromSetup(const kluster *from, __VN_UserNode *const *chains, kluster **to,
                                   __VN_UserNode ***toChains, int indexesPerPoint = 1);
void VN_vrtPolUserDataCopyFromSetup(__VN_Model *from, __VN_Model *to); // of both points and polygons
