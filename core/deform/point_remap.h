#pragma once

#include <stdint.h>

#include <vector>

#include "core/geometry/point_numbers.h"

enum VN_IModifType : int32_t;
enum VN_ModelType : int32_t;
struct __VN_Model;

// Clusters, user data and the joints of an envelope hold points of a model by their numbers, user data polygons too.
// When a command gives them new numbers, these must follow:
//
//     VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
//     ... the geometry is edited, and the operations write into the table where each old point is now ...
//     VN_indexModifPropagate(model, &VN_gblIndex, 1); // or, when the edit failed, VN_indexModifFree
//
// A table has an entry for each old number: the new one, -1 gone.

// what it begins with: all entries i, all -1, reversed
enum VN_IModifType : int32_t { VN_IMODIF_IDENTITY, VN_IMODIF_REMOVED, VN_IMODIF_REVERSED };

int vn_modelHasNumberedData(const __VN_Model *model); // something hangs on its points or polygons

int *VN_indexModifAllocate(__VN_Model *model, VN_IModifType type); // new; null: nothing to follow, or a face
int *VN_indexPolygonAllocate(__VN_Model *model);                   // identity; null: no user data on polygons

// Both do nothing without a table; they free and clear it. full 1: clusters left empty lose element and animation too
void VN_indexModifPropagate(__VN_Model *model, int **table, int full);
void VN_indexPolygonPropagate(__VN_Model *model, int **table);

// Between two edits: each operation tells only of its own numbers, so VN_gblIndex begins anew. Nothing without a table
void vn_clustersFollow(__VN_Model *model);

// After the shapes of a model were turned round: clusters keep the handles of curves beside their points, and the points of
// faces, which have no table
void vn_clustersFollowTurn(__VN_Model *model);

// The clusters alone: those of a new model, which stand in the list of the one that they come from for as long. Its user
// data and skin still belong to its own points
void vn_indexClustersPropagate(__VN_Model *model, int **table);
void VN_indexModifFree(int **table); // clears

// Frees the tables that its command has made, also where the user gives it up
struct vn_IndexTablesEnd {
    vn_IndexTablesEnd() = default;
    vn_IndexTablesEnd(const vn_IndexTablesEnd &) = delete;
    ~vn_IndexTablesEnd()
    {
        VN_indexModifFree(&VN_gblIndex);
        VN_indexModifFree(&VN_gblIndex2);
    }
};

// The same with a table of known length: what it doesn't reach is gone. The numbers of a face run on over its contours,
// while its clusters count the points of each: so both geometries are needed.
struct vn_Renumbering {
    const int32_t *table;
    int32_t count;
    void *faceBefore = nullptr, *faceAfter = nullptr;

    int operator()(int old) const { return old >= 0 && old < count ? table[old] : -1; }
};
void vn_renumberPoints(__VN_Model *model, const vn_Renumbering &numbers, int full);
void vn_renumberClusters(__VN_Model *model, const vn_Renumbering &numbers,
                         int full); // all but the joints of a skin
void vn_renumberPolygons(__VN_Model *model, const vn_Renumbering &numbers);

// The same numbers, and for each point that they say is gone the free one of the new geometry that lies nearest to its place:
// a corner that was cut off is still held by what held it
std::vector<int32_t> vn_numbersByPlace(const vn_Renumbering &numbers, void *before, VN_ModelType typeBefore,
                                       void *after, VN_ModelType type);
