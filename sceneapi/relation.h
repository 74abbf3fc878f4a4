#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;
struct VN_ARelation;
struct VN_RelList;
struct __VN_Elem;
struct __VN_Model;

// every relation made gets data, and frees it: give data only where one is made
int QLN_relationCreate(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                       const QLN_Elem *passive, int relation, void *data);
int QLN_relationDestroy(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                        const QLN_Elem *passive, int relation);

// direction 1: those that end at the element
int QLN_relationGetNbElements(const QLN_Scene *scene, const QLN_Elem *element, int direction, int relation,
                              VN_RelList **relations, int *count);

// *relations: the element's own, never free it
int QLN_relationGetNbElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int direction,
                                      int relation, int repeats, int fcurves, VN_RelList **relations,
                                      int *count);

// list and count from the call above
int QLN_relationGetElementsExtended(const QLN_Scene *scene, const QLN_Elem *element, int relation,
                                    int repeats, int fcurves, VN_RelList *relations, int count,
                                    QLN_Elem *elements);

// flags[passive * nbActive + active]
int QLN_relationGetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, int *flags);
int QLN_relationSetActive(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                          const QLN_Elem *passive, int relation, const int *flags);

// 87: exists
int QLN_relationFcurveCreateActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                       int nbPassive, const QLN_Elem *passive, int relation,
                                       QLN_Elem *fcurves);

// -1: none
int QLN_relationFcurveGetActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                    int nbPassive, const QLN_Elem *passive, int relation, QLN_Elem *fcurves);

// chapters against the dictionary's rules
int qln_relationVerifyElements(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation);

// new, `free`; same order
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
