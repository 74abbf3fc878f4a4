#pragma once

#include <stdint.h>

#include <vector>

#include "core/geometry/point_numbers.h"

enum VN_IModifType : int32_t;
enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_Mesh;

// Clusters, user data and the joints of an envelope refer to points of a model by number, and user data also to
// polygons. When a command changes these numbers, the references must follow:
//
//     VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
//     ... edit the geometry; the operations write the new number of each old point into the table ...
//     VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
//     or VN_indexModifFree if the edit failed
//
// A table has an entry for each old number: the new number, or -1 if the point is gone.

// Initial content of a table: each number itself, all -1, or in reverse order
enum VN_IModifType : int32_t { VN_IMODIF_IDENTITY, VN_IMODIF_REMOVED, VN_IMODIF_REVERSED };

bool vn_modelHasNumberedData(const __VN_Model *model); // true: data refer to its points or polygons by number

// Returns a table for the new numbers of all points. Null: nothing refers to them, or it is a face
int *VN_indexModifAllocate(__VN_Model *model, VN_IModifType type);
int *VN_indexPolygonAllocate(__VN_Model *model); // IDENTITY; null: no user data on polygons

// Apply a table, free it and set it to null. Without a table they do nothing. withClusterElements 1: clusters that
// become empty also lose their element and animation
void VN_indexModifPropagate(__VN_Model *model, int **table, int withClusterElements);
void VN_indexPolygonPropagate(__VN_Model *model, int **table);

// Applies VN_gblIndex between two edits and starts a new table, since each operation uses the numbers before it. Does
// nothing without a table
void vn_clustersFollow(__VN_Model *model);

// Call this after a mesh model got a mesh whose first polygons are those of `former`, but in which several vertices
// may have taken the place of one. Clusters then contain all of these vertices in place of the former one, and their
// keys move them by the same offset
void vn_clustersFollowSplitVertices(__VN_Model *model, const VN_Mesh *former);

// Call this after the direction of curves was reversed: keys of clusters contain handles, and faces have no table
void vn_clustersFollowReversal(__VN_Model *model);

// Applies a table to the clusters only. For clusters of a new model that are still in the list of the model it comes
// from, whose user data and skin must not change
void vn_renumberOnlyClusters(__VN_Model *model, int **table);
void VN_indexModifFree(int **table); // sets *table to null

// Frees the tables at the end of a command, even if the user aborts it
struct vn_FreeIndexTables {
    vn_FreeIndexTables() = default;
    vn_FreeIndexTables(const vn_FreeIndexTables &) = delete;
    ~vn_FreeIndexTables()
    {
        VN_indexModifFree(&VN_gblIndex);
        VN_indexModifFree(&VN_gblIndex2);
    }
};

// A table with a known length; points beyond it are gone. Faces need both geometries, since their points are numbered
// through all contours, but in clusters by contour.
struct vn_Renumbering {
    const int32_t *table;
    int32_t count;
    void *faceBefore = nullptr, *faceAfter = nullptr;

    int operator()(int old) const { return old >= 0 && old < count ? table[old] : -1; }
};
void vn_renumberPoints(__VN_Model *model, const vn_Renumbering &numbers, bool withClusterElements);
// Clusters and user data, but not the joints of a skin
void vn_renumberClusters(__VN_Model *model, const vn_Renumbering &numbers, bool withClusterElements);
void vn_renumberPolygons(__VN_Model *model, const vn_Renumbering &numbers);

// Returns these numbers, with a replacement for points that are gone: the nearest new point that no old one uses. So
// whatever held a corner that was cut off still holds a point there
std::vector<int32_t> vn_numbersByPosition(const vn_Renumbering &numbers, void *before,
                                          VN_ModelType typeBefore, void *after, VN_ModelType type);
