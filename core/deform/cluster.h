#pragma once

#include <stdint.h>

enum VN_ModelType : int32_t;
struct VN_ClusCtrData;
struct VN_Cluster;
struct VN_ClusterData;
struct VN_ClusterKey;
struct VN_Vector;
struct __VN_GrafNode;
struct __VN_Model;
struct kluster;

// Clusters: named sets of a model's points. A cluster can be animated by itself: its keys hold the places of its
// points, and a curve says which keys are blended at a time. Constraints can hold a cluster's centre.

enum VN_ClusterState : int32_t {
    VN_CLUSTERSTATE_ACTIVE,
    VN_CLUSTERSTATE_INACTIVE,
    VN_CLUSTERSTATE_DELETE,
    VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM, // its animation is to be deleted
    VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM
};

// a named set of a model's points. VN_klusterAllocate, VN_klusterAddToList; freed by
// VN_klusterDisposeAll and VN_klusterDisposeFlagged, those of user data by VN_subelUserDataDispose
struct kluster {
    char *name; // owned; null or empty for user data
    int32_t nbPoints;
    int32_t *indexes; // owned: ascending; a face has pairs (contour, point), the outer spline contour is -1
    int32_t state;    // = VN_CLUSTERSTATE_INACTIVE; in the file
    VN_ClusterData *anim; // owned or null
    kluster *next;
};

// Where a point goes that several clusters move
enum VN_ClusterMode : int32_t {
    VN_CLUSTERS_MEAN,
    VN_CLUSTERS_DISPLACE // the original plus all displacements; needs orgdef
};

// cluster animation of a model. VN_clusterAllocate, VN_clusterModelUpdate; VN_clusterDispose
struct VN_Cluster {
    int32_t active; // whoever makes the first key sets it to 1; in the file
    int16_t mode;   // VN_ClusterMode; in the file
};

// animation of one cluster. VN_clusterDataAllocate; VN_clusterDataDispose
struct VN_ClusterData {
    int32_t active;        // = 1; in the file
    VN_ClusterKey *curKey; // not owned
    int16_t kind;          // VN_ShapeInterpolation; in the file
    int32_t nbKeys;
    VN_ClusterKey *keys; // owned list
};

// VN_clusterKeyAllocate (count, model type))
struct VN_ClusterKey {
    // owned: positions, not offsets; for each cluster point 3 floats (mesh), 4 (patch; NURBS as
    // stored, times w), 9 (spline, spline face: in-handle, position, out-handle; NURBS face: the
    // point three times)
    float *entries;
    int32_t nbEntries; // mends the shifts made after nbPoints has changed
    VN_ClusterKey *next;
};

struct VN_ClusCtrData {
    float matrix[4][4]; // 16 floats and nothing else; the scene reader starts from the identity
};

kluster *VN_klusterAllocate(); // new

// the model's; takes the name over when it succeeds; enlist: with an element
kluster *VN_klusterAddToList(__VN_Model *model, char *name, int enlist);
kluster *VN_klusterGetByName(__VN_Model *model, const char *name);
int vn_klusterNameIsFree(const __VN_Model *model, const kluster *cluster,
                         const char *name);       // but for its own
char *vn_klusterNewName(const __VN_Model *model); // "cls" and a number; new: free it

// The tagged points of the model become those of a cluster, which becomes the active one; its keys follow. 0: none is tagged
int vn_klusterSetFromTagged(__VN_Model *model, kluster *cluster);
int vn_klusterTaggedCount(const __VN_Model *model);
kluster *VN_klusterGetActive(__VN_Model *model);

// null: none active; clearArg goes to VN_tagClear then
void VN_klusterActivate(__VN_Model *model, kluster *cluster, int tag, int clearArg);
kluster *VN_findCluster(kluster *cluster, kluster *list, __VN_Model *model); // first equal one of the list

// point number; on a face without the contour
int VN_klusterGetTrueIndex(__VN_Model *model, kluster *cluster, int i);

// with 1 it counts VN_REL_CLUSTER_CENTRE_MATRIX
int VN_klusterCountVertexRef(__VN_Model *model, int point, int constrainedOnly);

// from both global matrices; no cluster takes part
void VN_klusterCnsSetData(__VN_Model *model, __VN_Model *reference, VN_ClusCtrData *data);
void VN_klusterDisposeAll(__VN_Model *model);             // with animation and elements
void vn_klusterDisposeEmpty(__VN_Model *model, int full); // those without points; full 0: their elements stay
void VN_klusterDisposeFlagged(__VN_Model *model);         // acts on states 2, 3, 4

// new list, in no model
kluster *VN_modelklusterListDuplicate(__VN_Model *model, int applyMatrix, int enlist, int withAnim);
void VN_klusterListAssignToModel(__VN_Model *model, kluster *list); // takes it over; frees no former list
kluster *VN_klusterListMerge(kluster *a, kluster *b);               // a with b appended, names made unique
int VN_modelklusterListCvtToFace(__VN_Model *model);                // -1 without memory
void VN_klustersAddVector(kluster *list, VN_Vector v);              // keys of splines
void VN_clustersApplyTransformation(__VN_Model *model, const float matrix[4][4]); // keys
VN_Cluster *VN_clusterAllocate();                                                 // new, active 0
void VN_clusterDispose(VN_Cluster **cluster);                                     // clears
void VN_clusterModelUpdate(__VN_Model *model);     // makes the model's VN_Cluster when missing, else nothing
VN_ClusterData *VN_clusterDataAllocate();          // new
void VN_clusterDataDispose(VN_ClusterData **data); // keys too; clears
VN_ClusterKey *VN_clusterKeyAllocate(int nbPoints, VN_ModelType type); // new; null also for other types
int vn_clusterKeyFloats(VN_ModelType type); // of one point in a key: 3, 4 or 9; 0 for other types
int VN_modelDeleteClusterAnim(__VN_Model *model, kluster *cluster); // one cluster
int vn_modelDeleteAllClusterAnim(__VN_Model *model);                // 1: there were curves

// number of the key from 0; -1 failed, -2 replaced, -3 cancelled; no 0 for a failure
int vn_clusterAddKey(__VN_Model *model);

// number of the key, or -1
int vn_clusterDeleteKey(__VN_Model *model);
int vn_clusterNextKey(__VN_Model *model);
int vn_clusterPreviousKey(__VN_Model *model);
void VN_dialogClusterInfo(__VN_GrafNode *node);
void VN_dialogModelSetCluster();

// Of the evaluation: brings the points of shape 0 to where the animated clusters have them at the time. 1: some moved
int vn_clustersMovePoints(__VN_Model *model, float time);
int VN_oclusterAsciiRead(const char *name, __VN_Model *model); // name without ".cls"
