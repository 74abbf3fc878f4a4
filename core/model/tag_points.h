#pragma once

#include <vector>

#include "core/deform/lattice.h"

struct __VN_GrafNode;
struct __VN_Model;

// Tags mark the points on which other commands work. All shapes of a model have the same tags. If an active lattice
// deforms a model, the points of the lattice are tagged instead.

enum class vn_TagOper { NONE, TAG, CLEAR, TOGGLE };

int vn_nbTaggable(__VN_Model *model); // number of points that can be tagged, in all contours
inline int vn_nbLatticePoints(const VN_Lattice *lattice)
{
    return int(lattice->nx) * lattice->ny * lattice->nz;
}
std::vector<bool> vn_tagsOf(__VN_Model *model); // one entry for each point
void vn_tagPoints(__VN_GrafNode *node, const std::vector<bool> &chosen, vn_TagOper oper);
void vn_modelSaveHistoryTags(__VN_GrafNode *node); // before tags are set or cleared

// These change the tags of the selected models
void VN_tagAll();
void VN_tagClear(int saveHistory);
void VN_tagInverse();

// Selected models with points that can be tagged. Models that the lattice of an ancestor deforms are left out, since
// their points can't be seen apart from the lattice
std::vector<__VN_GrafNode *> vn_selectedTaggable();
