#pragma once

#include <stdint.h>

#include "core/system/vector.h"

struct __VN_Model;
struct __VN_UserNode;
struct kluster;
struct VN_Vector;

// made by VN_dialogRepetitiveTransformation; the caller frees it
struct __VN_RepetitionData {
    int32_t count;                            // copies
    VN_Vector scaling, rotation, translation; // each step; radians
};

// Copying takes two passes: VN_modelCopyNode or VN_modelCopy for placement and geometry, then
// VN_modelCopyFromSetup once the copy has its elements. Both read VN_glbDuplic

__VN_Model *VN_modelCopyNode(__VN_Model *model, int single); // new, detached; 0 as part of a hierarchy

// new subtree; linking it to father is yours; WITH a father the later brothers are copied too
__VN_Model *VN_modelCopy(__VN_Model *model, __VN_Model *father);

// second pass: materials, textures, animation, by VN_glbDuplic
void VN_modelCopyFromSetup(__VN_Model *setup, __VN_Model *copy);

// global placement, whatever the fathers
void VN_modelCopyTransformation(__VN_Model *from, __VN_Model *to);

void VN_modelTransfoAnimCopy(__VN_Model *from, __VN_Model *to); // curves of the placement, and the path

// *to is overwritten; from null: untouched
void VN_userDataCopyFromSetup(const __VN_UserNode *from, __VN_UserNode **to);
void vn_userDataTransfer(const __VN_UserNode *from,
                         __VN_UserNode **to); // if the settings say so, else *to is null

// User data of points or polygons, if the settings say so: a cluster and its chains; both null when there is none. Points of a
// face have two indexes each
void VN_subelUserDataCopyFromSetup(const kluster *from, __VN_UserNode *const *chains, kluster **to,
                                   __VN_UserNode ***toChains, int indexesPerPoint = 1);
void VN_vrtPolUserDataCopyFromSetup(__VN_Model *from, __VN_Model *to); // both of a model
