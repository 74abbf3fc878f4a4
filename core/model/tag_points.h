#pragma once

#include <vector>

#include "core/deform/lattice.h"

struct __VN_GrafNode;
struct __VN_Model;

// Tags mark the points that other commands work on. Every shape of a model has the same ones; a model that an active lattice
// bends has its tags on the points of the lattice.

enum class vn_TagOper { NONE, TAG, CLEAR, TOGGLE };

int vn_nbTaggable(__VN_Model *model); // points, numbered over all contours
inline int vn_nbLatticePoints(const VN_Lattice *lattice)
{
    return int(lattice->nx) * lattice->ny * lattice->nz;
}
std::vector<bool> vn_tagsOf(__VN_Model *model); // by point
void vn_tagPoints(__VN_GrafNode *node, const std::vector<bool> &chosen, vn_TagOper oper);
void vn_modelSaveHistoryTags(__VN_GrafNode *node); // before they come or go

// Of the selected models
void VN_tagAll();
void VN_tagClear(int saveHistory);
void VN_tagInverse();

// Without those that the lattice of an ancestor bends: they have no points that could be seen apart from it
std::vector<__VN_GrafNode *> vn_selectedTaggable();
