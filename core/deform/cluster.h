#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct __VN_Model;
struct VN_ClusterData;
struct VN_ClusterKey;
struct VN_Vector;

// Clusters: named sets of a model's points. A cluster can be animated by itself: its keys hold the places of its
// points, and curves of its element say which keys are blended at a time. Constraints can hold a cluster's centre.
//
//     kluster *tip = VN_klusterAddToList(model, vn_klusterNewName(model), 1);
//     vn_klusterSetFromTagged(model, tip);    // it holds the tagged points, and is the active cluster
//     vn_clusterAddKey(model);                // at the current frame, with its points where they are now

enum VN_ClusterState : int32_t {
    VN_CLUSTERSTATE_ACTIVE,
    VN_CLUSTERSTATE_INACTIVE,
    VN_CLUSTERSTATE_DELETE,
    VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM, // its animation is to be deleted
    VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM
};

// User data of points and polygons have one too, in no list: VN_subelUserDataDispose frees it.
struct kluster {
    char *name; // owned; null or empty for user data
    int32_t nbPoints;
    int32_t *indexes; // owned: ascending; a face has pairs (contour, point), the outer spline contour is -1
    int32_t state;    // = VN_CLUSTERSTATE_INACTIVE; in the file
    VN_ClusterData *anim; // owned or null
    kluster *next;
    uint32_t serial; // number of its allocation. One that undo makes anew gets that of the former one
};

// Where a point goes that several clusters move
enum VN_ClusterMode : int32_t {
    VN_CLUSTERS_MEAN,
    VN_CLUSTERS_DISPLACE // the original plus all displacements; needs orgdef
};

// What the animated clusters of a model share
struct VN_Cluster {
    int32_t active; // in the file; 0: none of them moves
    int16_t mode;   // VN_ClusterMode; in the file
};

// The animation of one cluster
struct VN_ClusterData {
    int32_t active;        // = 1; in the file
    VN_ClusterKey *curKey; // link: the one made or shown last
    int16_t kind;          // VN_ShapeInterpolation; in the file
    int32_t nbKeys;
    VN_ClusterKey *keys; // owned list
};

struct VN_ClusterKey {
    // Owned: positions, not offsets. For each point of the cluster 3 floats (mesh), 4 (patch; NURBS as stored, times w)
    // or 9 (spline, face of splines: in-handle, position, out-handle; face of NURBS: the point three times)
    float *entries;
    int32_t nbEntries;
    VN_ClusterKey *next;
};

// How a cluster lies to the model that holds its centre
struct VN_ClusCtrData {
    float matrix[4][4]; // 16 floats and nothing else; the scene reader starts from the identity
};

// ---- Clusters come

kluster *VN_klusterAllocate(); // in no list

// Without points yet. It takes the name over, unless it is null: no memory. enlist: with an element
kluster *VN_klusterAddToList(__VN_Model *model, char *name, int enlist);
char *vn_klusterNewName(const __VN_Model *model); // "cls" and a number; new
int vn_klusterNameIsFree(const __VN_Model *model, const kluster *cluster,
                         const char *name); // but for its own
void vn_klusterRename(const __VN_Model *model, kluster *cluster,
                      const char *name); // with its element's files

// The tagged points become its own, and it becomes the active one. Keys keep the places of points that stay, new ones are
// in all keys where they are now. 0: none is tagged
int vn_klusterSetFromTagged(__VN_Model *model, kluster *cluster);
int vn_klusterTaggedCount(const __VN_Model *model);

// ---- and go

void VN_klusterDisposeAll(__VN_Model *model);             // with animation and elements
void vn_klusterDisposeEmpty(__VN_Model *model, int full); // those without points; full 0: their elements stay
void VN_klusterDisposeFlagged(__VN_Model *model);         // what their states say is to be deleted

// ---- Questions

kluster *VN_klusterGetByName(__VN_Model *model, const char *name);
kluster *VN_findCluster(kluster *cluster, kluster *list, __VN_Model *model); // the first that is the same
int VN_klusterGetTrueIndex(__VN_Model *model, kluster *cluster,
                           int i); // point number; on a face without the contour

VN_Vector vn_klusterCentre(__VN_Model *model,
                           kluster *cluster); // the mean of its points, in the model's space

// The clusters that hold a point; constrainedOnly 1: the constraints by VN_REL_CLUSTER_CENTRE_MATRIX that these have
int VN_klusterCountVertexRef(__VN_Model *model, int point, int constrainedOnly);

// ---- The active one, which commands work on

kluster *VN_klusterGetActive(__VN_Model *model);

// null: none. tag 1: its points become tagged, and only these; without one VN_tagClear (clearArg)
void VN_klusterActivate(__VN_Model *model, kluster *cluster, int tag, int clearArg);

// ---- Lists go from model to model

// Copies, in no model. The keys go through the model's matrix if asked; they are copied only with elements
kluster *VN_modelklusterListDuplicate(__VN_Model *model, int applyMatrix, int enlist, int withAnim);
void VN_klusterListAssignToModel(__VN_Model *model, kluster *list); // takes it over; frees no former list
kluster *VN_klusterListMerge(kluster *a, kluster *b);               // a with b appended, names made unique

// ---- After edits of the geometry. When points get new numbers: point_remap.h

int VN_modelklusterListCvtToFace(__VN_Model *model);   // it has become a face; -1 without memory
void VN_klustersAddVector(kluster *list, VN_Vector v); // keys of splines
void VN_clustersApplyTransformation(__VN_Model *model, const float matrix[4][4]); // all keys
void VN_klusterCnsSetData(__VN_Model *model, __VN_Model *reference, VN_ClusCtrData *data);

// ---- Animation: keys of the active cluster

// Number of the key, from 0; -1 failed, -2 replaced, -3 cancelled
int vn_clusterAddKey(__VN_Model *model);

// The current one goes, or the next or previous one is shown: its number, -1 there is none
int vn_clusterDeleteKey(__VN_Model *model);
int vn_clusterNextKey(__VN_Model *model);
int vn_clusterPreviousKey(__VN_Model *model);

// The same for any cluster, at a time in seconds, with its points where shape 0 has them. Number of the key, from 0; -1
// failed, -2 there is one
int vn_clusterInsertKey(__VN_Model *model, kluster *cluster, float time);
int vn_clusterRemoveKey(__VN_Model *model, kluster *cluster, int number); // 0 there is none
VN_ClusterKey *vn_clusterKey(const kluster *cluster, int number);         // or null

// The active cluster of a model gets the curves of another one's: that from key to key, or the weights, which needs as many
// keys. Answers `to`; null: the user is told why not
__VN_Model *modelLoadFcurveCluster(__VN_Model *to, __VN_Model *from);
__VN_Model *modelLoadFcurveClusterWeight(__VN_Model *to, __VN_Model *from);

// Of the evaluation: brings the points of shape 0 to where all animated clusters have them at the time. 1: some moved
int vn_clustersMovePoints(__VN_Model *model, float time);

int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster); // of one cluster; 0: it has none
int vn_modelDeleteAllClusterAnim(__VN_Model *model);                // 1: there were curves

// Its records, for those who read them from files. The second makes the model's when it is missing
VN_Cluster *VN_clusterAllocate(); // active 0
void VN_clusterModelUpdate(__VN_Model *model);
void VN_clusterDispose(VN_Cluster **cluster); // clears
VN_ClusterData *VN_clusterDataAllocate();
void VN_clusterDataDispose(VN_ClusterData **data);                     // keys too; clears
VN_ClusterKey *VN_clusterKeyAllocate(int nbPoints, VN_ModelType type); // null also for types without keys
int vn_clusterKeyFloats(VN_ModelType type); // of one point in a key: 3, 4 or 9; 0 for types without keys
int VN_oclusterAsciiRead(const char *name, __VN_Model *model); // name without ".cls"
