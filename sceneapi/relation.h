#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct VN_ARelation;
struct VN_RelList;
struct __VN_Elem;
struct __VN_Model;

// Relations by which elements act on others: constraints, deformations, paths, materials, textures. Their types are
// VN_RelationType; relation_dictionary.h tells what each joins. Active elements act on passive ones; the calls take arrays
// of both.

// Most types relate each passive element to every active one. A type with several parts, such as a constraint to three
// points, takes the active elements part by part. Limits, directions and tangents relate the first passive element to the
// first active one, the second to the second; deformations, cluster centres and paths do so with two active elements for
// each passive one, of which only cluster centres read the second.
//
// `data` is the record that reldata.h has for the type. The relation owns it once this gives 0, so it goes with one
// relation at a time. 8: the type ties records together, such as a child to its parent, and has functions of its own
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
int QLN_relationGetElements(const QLN_Scene *scene, const QLN_Elem *element, int relation,
                            VN_RelList *relations, int count, QLN_Elem *elements);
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

// where the record of a follower keeps its curve
__VN_Model **qln_pathSlot(void *record, int pathRel);

int qln_relationDestroyPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *item, int pathRel,
                            int fcurveType);

// Asks nothing: takes the relation, its curve and the link in the follower's record away
void qln_relationReleasePath(__VN_Elem *follower, int pathRel);

// When the follower is at the start and at the end, in seconds
int qln_relationGetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float *start, float *end);
int qln_relationSetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float start, float end);
