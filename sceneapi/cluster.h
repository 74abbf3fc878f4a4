#pragma once

struct QLN_DVector;
struct QLN_Elem;
struct QLN_Scene;

// Clusters: sets of points of a model that are animated by themselves. Each key says where the points of a cluster are at a
// time. All calls take the model, then the cluster. Points are those of vertices.h, and come in ascending order.
//
//     const int tip[] = {4, 5, 6};
//     QLN_Elem cluster;
//     QLN_modelAddCluster(&scene, &model, 3, tip, &cluster);
//     QLN_modelAddClusterKey(&scene, &model, &cluster, 0.0f, 3, straight, &key);
//     QLN_modelAddClusterKey(&scene, &model, &cluster, 1.0f, 3, bent, &key);
//
// 75: the cluster has more or fewer points than the caller, and what fits is done.

// The new one is the current one, on which the commands of the user work; none has `elemid` -1. 92 the points aren't in
// order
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
                                     int count, const int *points); // 4 it has keys

// --- Keys count from 0, in the order of their times; those behind a new one move up

int QLN_modelGetNbClusterKeys(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int *count);

// Points that the caller doesn't give stay where the model has them. 4 there is one at that time, in seconds
int QLN_modelAddClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                           float time, int count, const QLN_DVector *vertices, int *key);
int QLN_modelRemoveClusterKey(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              int key);
int QLN_modelGetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, QLN_DVector *vertices);
int QLN_modelSetClusterKeyVertices(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                   int key, int count, const QLN_DVector *vertices);

// --- How keys are blended. 123: the cluster has none

// VN_ShapeInterpolation
int QLN_modelGetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int *interpolation);
int QLN_modelSetClusterInterpolation(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int interpolation);

// VN_ClusterMode, of all clusters of the model
int QLN_modelGetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int *mode);
int QLN_modelSetClusterAnimMode(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                int mode);

// The curve that leads from key to key by their numbers, and those of the weights of the keys
int QLN_modelFcurveGetCluster(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                              QLN_Elem *fcurve);
int QLN_modelFcurveGetClusterWeights(const QLN_Scene *scene, const QLN_Elem *element, const QLN_Elem *cluster,
                                     int count, QLN_Elem *fcurves);
