#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct VN_ARelation;
struct VN_RelList;
struct __VN_Elem;
struct __VN_Model;

// Relations by which elements act on others: constraints, deformations, paths, materials, textures. The numbers of
// their types are those of rsrc/Relations.rsrc. Active elements act on passive ones; the calls take arrays of both, and
// each passive element is related to the active ones.

// Types that need more than a relation (paths, deformations, some constraints) have creators of their own, which this
// one calls. `data` goes to every relation that is made, and each frees it: only where one is made
int QLN_relationCreate(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                       const QLN_Elem *passive, int relation, void *data);
int QLN_relationDestroy(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                        const QLN_Elem *passive, int relation);

// What an element is related to. First the count, and with it the list that was counted, which is the element's own;
// then the handles. direction 1: relations that end at the element; repeats, fcurves 0: leaves second ones, and curves,
// out
int QLN_relationGetNbElements(const QLN_Scene *scene, const QLN_Elem *element, int direction, int relation,
                              VN_RelList **relations, int *count);
int QLN_relationGetNbElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int direction,
                                      int relation, int repeats, int fcurves, VN_RelList **relations,
                                      int *count);
int QLN_relationGetElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int relation,
                                    int repeats, int fcurves, VN_RelList *relations, int count,
                                    QLN_Elem *elements);

// --- On and off, and the curves that switch them over time. The arrays have an entry for each pair:
// [passive * nbActive + active]

int QLN_relationGetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, int *flags);
int QLN_relationSetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, const int *flags);
int QLN_relationFcurveCreateActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                       int nbPassive, const QLN_Elem *passive, int relation,
                                       QLN_Elem *fcurves); // 87: there is one
int QLN_relationFcurveGetActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                    int nbPassive, const QLN_Elem *passive, int relation,
                                    QLN_Elem *fcurves); // `elemid` -1: there is none

// --- Inside the scene API

// Whether a relation of that type may join elements of their chapters
int qln_relationVerifyElements(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation);

// The relations of all pairs, in that order, null where there is none. A new array, for `free`
int qln_relationAllocRelations(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation, VN_ARelation ***table);

// --- Objects follow a curve, a spline or a NURBS curve, from the scene's first frame to its last. The scene is current.
// The numbers are those of a row of core/anim/path.h

int qln_relationCreatePath(const QLN_Elem *path, __VN_Model *pathModel, const QLN_Elem *follower,
                           __VN_Elem *elem, __VN_Model **slot, int explicitRel, int constraintRel,
                           int pathRel, int fcurveType);

int qln_relationDestroyPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *item, int pathRel,
                            int fcurveType);

// the same without questions: takes the relation, its curve and the link in the follower's record away
void qln_relationReleasePath(__VN_Elem *follower, int pathRel);

// When the follower is at the start and at the end, in seconds
int qln_relationGetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float *start, float *end);
int qln_relationSetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float start, float end);
