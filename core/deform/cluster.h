#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_ClusterData;
struct VN_ClusterKey;
struct VN_Vector;

// Clusters: named sets of a model's points. A cluster can be animated by itself: its keys hold the positions of its
// points, and the curves of its element say how keys are blended at a time. Constraints can tie a cluster's centre to
// another model.
//
//     kluster *tip = VN_klusterAddToList(model, vn_klusterNewName(model), /*makesElement=*/1);
//     vn_klusterSetFromTagged(model, tip);    // it holds the tagged points, and is the active cluster
//     vn_clusterAddKey(model);                // a key at the current frame, with the present positions

enum VN_ClusterState : int32_t {
    VN_CLUSTERSTATE_ACTIVE,
    VN_CLUSTERSTATE_INACTIVE,
    VN_CLUSTERSTATE_DELETE,
    VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM, // the animation will be deleted
    VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM
};

// A set of points. User data of points and polygons use one, too, which is in no list: VN_subelUserDataDispose frees
// it.
struct kluster {
    char *name; // owned; null or empty for user data
    int32_t nbPoints;
    int32_t *indexes; // owned, ascending; for a face, pairs (contour, point), where -1 is the outer spline
    int32_t state;    // VN_ClusterState, initially INACTIVE; stored in files
    VN_ClusterData *anim; // owned or null
    kluster *next;
    uint32_t serial; // number of its allocation; a cluster that undo creates again keeps its number
};

// The position of a point that belongs to several animated clusters
enum VN_ClusterMode : int32_t {
    VN_CLUSTERS_MEAN,
    VN_CLUSTERS_DISPLACE // the original position plus all displacements; needs orgdef
};

// Settings for all animated clusters of a model
struct VN_Cluster {
    int32_t active; // 0: no cluster moves; stored in files
    int16_t mode;   // VN_ClusterMode; stored in files
};

// The animation of one cluster
struct VN_ClusterData {
    int32_t active;        // initially 1; stored in files
    VN_ClusterKey *curKey; // the key that was added or shown last; not owned
    int16_t kind;          // VN_ShapeInterpolation; stored in files
    int32_t nbKeys;
    VN_ClusterKey *keys; // owned list
};

// The first key of a cluster. Null: it isn't animated
inline VN_ClusterKey *vn_firstClusterKey(const kluster *cluster)
{
    return cluster->anim ? cluster->anim->keys : nullptr;
}

struct VN_ClusterKey {
    // Owned; positions, not offsets. Floats per point of the cluster: 3 for a mesh, 4 for a patch or NURBS (as stored,
    // times w), 9 for a spline or a face (in-handle, position, out-handle; for a NURBS face the position three times)
    float *entries;
    int32_t nbEntries;
    VN_ClusterKey *next;
};

// The place of a cluster relative to the model that its centre is tied to
struct VN_ClusCtrData {
    float matrix[4][4]; // no other members: files contain just 16 floats. Initially the identity
};

// ---- Creating clusters

kluster *VN_klusterAllocate(); // not in a list

// Adds a cluster without points. Takes ownership of the name, unless it returns null: out of memory. makesElement 1:
// also adds an element to the scene
kluster *VN_klusterAddToList(__VN_Model *model, char *name, int makesElement);
char *vn_klusterNewName(const __VN_Model *model); // a new string: "cls" and a free number
// 1: no cluster of the model has the name, except perhaps `cluster` itself
int vn_klusterNameIsFree(const __VN_Model *model, const kluster *cluster, const char *name);
// Also renames its element and the element's files
void vn_klusterRename(const __VN_Model *model, kluster *cluster, const char *name);

// Replaces the cluster's points by the tagged ones, and makes it the active cluster. Keys keep the positions of points
// that stay; new points get their present position in all keys. 0: no point is tagged
int vn_klusterSetFromTagged(__VN_Model *model, kluster *cluster);
int vn_klusterTaggedCount(const __VN_Model *model);

// ---- Deleting clusters

void VN_klusterDisposeAll(__VN_Model *model);              // also their animation and elements
void vn_klusterDisposeEmpty(__VN_Model *model, bool withElements = true); // clusters without points
void VN_klusterDisposeFlagged(__VN_Model *model);          // deletes what VN_ClusterState marks for deletion

// ---- Questions

kluster *VN_klusterGetByName(__VN_Model *model, const char *name);
// The first cluster of the list with equal name and points
kluster *VN_findCluster(kluster *cluster, kluster *list, __VN_Model *model);
// Number of its i-th point; in a face, within its contour
int VN_klusterGetTrueIndex(__VN_Model *model, kluster *cluster, int i);

// Mean of its points, in the model's space
VN_Vector vn_klusterCentre(__VN_Model *model, kluster *cluster);

// The number of clusters that contain a point; constrainedOnly 1: the number of constraints on the centres of these
// clusters
int VN_klusterCountVertexRef(__VN_Model *model, int point, int constrainedOnly);

// ---- The active cluster, which commands work on

kluster *VN_klusterGetActive(__VN_Model *model);

// cluster null: no cluster is active. tag 1: tags the points of the cluster and no others; without a cluster it calls
// VN_tagClear(saveHistory)
void VN_klusterActivate(__VN_Model *model, kluster *cluster, int tag = 0, int saveHistory = 1);

// ---- Lists of clusters, for copies of models

// Returns copies that belong to no model yet. applyMatrix 1: transforms the keys by the model's matrix. Animation is
// copied only with makesElement 1
kluster *VN_modelklusterListDuplicate(__VN_Model *model, int applyMatrix, int makesElement, int withAnim);
// The model then owns the list; its former list isn't freed
void VN_klusterListAssignToModel(__VN_Model *model, kluster *list);
kluster *VN_klusterListMerge(kluster *a, kluster *b); // appends b to a, and makes names unique

// ---- After changes of the geometry. For new point numbers see point_remap.h

int VN_modelklusterListCvtToFace(__VN_Model *model);   // after the model became a face; -1: out of memory
void VN_klustersAddVector(kluster *list, VN_Vector v); // moves all keys of spline clusters
void VN_clustersApplyTransformation(__VN_Model *model, const float matrix[4][4]); // transforms all keys
// Stores where the model is now, relative to `reference`
void VN_klusterCnsSetData(__VN_Model *model, __VN_Model *reference, VN_ClusCtrData *data);

// ---- Animation. The first four functions work on the active cluster

// Adds a key at the current frame. Returns its number, from 0; -1: failed, -2: replaced a key, -3: the user cancelled
int vn_clusterAddKey(__VN_Model *model);

// Delete the current key, or show the next or previous one. Return the number of the current key, -1: none
int vn_clusterDeleteKey(__VN_Model *model);
int vn_clusterNextKey(__VN_Model *model);
int vn_clusterPreviousKey(__VN_Model *model);

// Adds a key to any cluster at a time in seconds, with the positions of shape 0. Returns its number, from 0; -1:
// failed, -2: there is already a key at this time
int vn_clusterInsertKey(__VN_Model *model, kluster *cluster, float time);
bool vn_clusterRemoveKey(__VN_Model *model, kluster *cluster, int number); // false: no such key
VN_ClusterKey *vn_clusterKey(const kluster *cluster, int number);          // null: no such key

// Copy curves to the active cluster of `to` from that of `from`: the first function the curve that leads from key to
// key, the second those of the weights, which needs the same number of keys. Return `to`; null: refused, with a message
__VN_Model *modelLoadFcurveCluster(__VN_Model *to, __VN_Model *from);
__VN_Model *modelLoadFcurveClusterWeight(__VN_Model *to, __VN_Model *from);

// Moves the points of shape 0 to their positions at a time, for all animated clusters. True: some points moved
bool vn_clustersMovePoints(__VN_Model *model, float time);

int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster); // 0: the cluster has no animation
int vn_modelDeleteAllClusterAnim(__VN_Model *model);                // 1: there was animation

// Records, for code that reads them from files
VN_Cluster *VN_clusterAllocate();              // settings for all of a model's clusters; `active` is 0
void VN_clusterModelUpdate(__VN_Model *model); // creates the model's clusterAnim if it is missing
void VN_clusterDispose(VN_Cluster **cluster);  // sets *cluster to null
VN_ClusterData *VN_clusterDataAllocate();
void VN_clusterDataDispose(VN_ClusterData **data);                     // with its keys; sets *data to null
VN_ClusterKey *VN_clusterKeyAllocate(int nbPoints, VN_ModelType type); // null also if the type has no keys
int vn_clusterKeyFloats(VN_ModelType type); // floats per point in a key: 3, 4 or 9; 0 if the type has no keys
int VN_oclusterAsciiRead(const char *name, __VN_Model *model); // reads keys; `name` without ".cls"
