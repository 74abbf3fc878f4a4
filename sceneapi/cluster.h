#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Clusters: sets of points of a model that are animated by themselves. Each key holds where the points of a cluster are
// at a time. All calls take the model, then the cluster. Points have the numbers of vertices.h, in ascending order.
//
//     const int tip[] = {4, 5, 6};
//     QLN_Elem cluster;
//     QLN_modelAddCluster(&scene, &model, 3, tip, &cluster);
//     QLN_modelAddClusterKey(&scene, &model, &cluster, 0.0f, 3, straight, &key);
//     QLN_modelAddClusterKey(&scene, &model, &cluster, 1.0f, 3, bent, &key);
//
// QLN_ERR_COUNT: the cluster has more or fewer points than the caller gives or has room for, and as many as fit are
// handled.

// The new cluster becomes the current one, on which the editor's commands work; `elemid` is -1 if there is no current
// cluster. QLN_ERR_POINT_ORDER: the points aren't in ascending order
int QLN_modelAddCluster(const QLN_Scene *scene, const QLN_Elem *element, int count, const int *points,
                        QLN_Elem *cluster);
int QLN_modelRemoveCluster(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *cluster);
int QLN_modelGetCurrentCluster(const QLN_Scene *scene, const QLN_Elem *element, QLN_Elem *cluster);
int QLN_modelSetCurrentCluster(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster);

int QLN_modelGetNbClusterVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                  int *count);
int QLN_modelGetClusterVertexIndices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, int *points);
int QLN_modelSetClusterVertexIndices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, const int *points); // VN_ERR_ERROR: the cluster has keys

// ---- Keys are numbered from 0 in the order of their times, so a new key raises the numbers of later ones

int QLN_modelGetNbClusterKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int *count);

// Points that aren't given stay where the model has them. `time` is in seconds; VN_ERR_ERROR: there is a key at that
// time
int QLN_modelAddClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                           float time, int count, const QLN_DVector *vertices, int *key);
int QLN_modelRemoveClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int key);
int QLN_modelGetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, QLN_DVector *vertices);
int QLN_modelSetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, const QLN_DVector *vertices);

// ---- How keys are blended. QLN_ERR_NO_CLUSTER_KEYS: the cluster has no keys

// VN_ShapeInterpolation
int QLN_modelGetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int *interpolation);
int QLN_modelSetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int interpolation);

// VN_ClusterMode, which all clusters of the model share
int QLN_modelGetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int *mode);
int QLN_modelSetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int mode);

// The curve that leads from key to key by their numbers, and the curves of the keys' weights
int QLN_modelFcurveGetCluster(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              QLN_Elem *fcurve);
int QLN_modelFcurveGetClusterWeights(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, QLN_Elem *fcurves);
