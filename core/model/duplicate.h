#pragma once

#include <stdint.h>

#include <unordered_map>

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

// The branch that is copied
struct vn_CopiedBranch {
    const __VN_Model *root = nullptr; // null: all deformers are copied with the models that they act on
    // Deformers above the branch act on the copies, too. If not, the copies keep the shape that these deformers have
    // given to the originals
    bool staysBelowDeformers = false;
};

// Copies that are made together, by their originals. Models with paths and curves have to be copied before the branches
// that use them
class vn_CopiedTogether
{
  public:
    void add(const __VN_Model *original, __VN_Model *copy) { copies[original] = copy; }

    // Returns what a copy uses in place of a model that its original uses, such as a path: the model's copy if both are
    // copied together, otherwise the model itself
    __VN_Model *usedByCopy(__VN_Model *usedByOriginal) const;

  private:
    std::unordered_map<const __VN_Model *, __VN_Model *> copies;
};

enum vn_CopyUse : int32_t { VN_COPY_FOR_HIERARCHY, VN_SINGLE_COPY }; // for `single`
__VN_Model *VN_modelCopyNode(__VN_Model *model, int single);         // without a father
__VN_Model *VN_modelCopyNode(__VN_Model *model, int single, const vn_CopiedBranch &branch);

// Copies a subtree. The caller links the copy to `father`. If `father` isn't null, the later brothers of the model are
// copied too
__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father);
__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father, const vn_CopiedBranch &branch);

// The second pass: copies materials, textures and animation as VN_glbDuplic says. Without `together`, only the models
// of the branch are copied together
void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy);
void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy, const vn_CopiedBranch &branch,
                           vn_CopiedTogether &together);

// Gives `to` the same placement in the world, whatever the fathers of the two are
void VN_modelCopyTransformation(__VN_Model *from, __VN_Model *to);

// Copies the curves of the placement, and the path
void VN_modelTransfoAnimCopy(__VN_Model *from, __VN_Model *to, const vn_CopiedTogether &together);

// Overwrites *to; if `from` is null, *to stays as it is
void VN_userDataCopyFromSetup(const __VN_UserNode *from, __VN_UserNode **to);
// Copies only if the settings say so, else *to is null
void vn_userDataTransfer(const __VN_UserNode *from, __VN_UserNode **to);

// Copies the user data of points or polygons if the settings say so: a cluster and its chains. Both are null if there
// is no user data. Points of a face have two indexes each
void VN_subelUserDataCopyFromSetup(const kluster *from, __VN_UserNode *const *chains, kluster **to,
                                   __VN_UserNode ***toChains, int indexesPerPoint = 1);
void VN_vrtPolUserDataCopyFromSetup(__VN_Model *from, __VN_Model *to); // of both points and polygons
