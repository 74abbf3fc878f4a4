#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct VN_ARelation;
struct VN_RelList;
struct __VN_Elem;
struct __VN_Model;

// Relations, by which elements act on others: constraints, deformations, paths, materials, textures. Their types are
// VN_RelationType, and relation_dictionary.h tells which elements each type joins. Active elements act on passive ones;
// the functions take arrays of both.

// Most types relate each passive element to every active one. For a type with several parts, such as a constraint to
// three points, the active elements are given part by part. Limits, directions and tangents relate the first passive
// element to the first active one, the second to the second, and so on. Deformations, cluster centres and paths take
// two active elements for each passive one, and relate nothing if there is only one; only cluster centres use the
// second one.
//
// `data` is the record that reldata.h has for the type. If the function returns 0, the relation owns the record, so
// each record serves one relation. VN_ERR_NOT_SUPPORTED: the type ties records together, such as a child to its
// parent, and has functions of its own
int QLN_relationCreate(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                       const QLN_Elem *passive, int relation, void *data);
int QLN_relationDestroy(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                        const QLN_Elem *passive, int relation);

// The elements to which an element is related. QLN_relationGetNbElements comes first: it makes the list that the second
// function gives, and which the element keeps. direction 1: relations that end at the element. repeats 0 leaves out
// repeated elements, and fcurves 0 leaves out curves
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
                                       QLN_Elem *fcurves); // VN_ERR_FCURVE_EXISTS: there is a curve
int QLN_relationFcurveGetActivation(const QLN_Scene *scene, int nbActive, const QLN_Elem *active,
                                    int nbPassive, const QLN_Elem *passive, int relation,
                                    QLN_Elem *fcurves); // `elemid` -1: there is no curve

// --- Inside the scene API

// Whether a relation of that type may join elements of these chapters
int qln_relationVerifyElements(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation);

// The relations of all pairs, in the order of QLN_relationGetActive, null for a pair without one. The caller frees
// the new array
int qln_relationAllocRelations(const QLN_Scene *scene, int nbActive, const QLN_Elem *active, int nbPassive,
                               const QLN_Elem *passive, int relation, VN_ARelation ***table);

// --- Paths: objects that follow a spline or a NURBS curve from the scene's first frame to its last. The scene is
// current. The numbers are those of a row of core/anim/path.h

int qln_relationCreatePath(const QLN_Elem *path, __VN_Model *pathModel, const QLN_Elem *follower,
                           __VN_Elem *elem, __VN_Model **slot, int explicitRel, int constraintRel,
                           int pathRel, int fcurveType);

// The field in a follower's record that names its path
__VN_Model **qln_pathSlot(const __VN_Elem *follower, int pathRel);

int qln_relationDestroyPath(const QLN_Scene *scene, const QLN_Elem *path, const QLN_Elem *item, int pathRel,
                            int fcurveType);

// Removes the relation, its f-curve and the link in the follower's record, without asking
void qln_relationReleasePath(__VN_Elem *follower, int pathRel);

// The times, in seconds, at which the follower is at the start and at the end of its path
int qln_relationGetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float *start, float *end);
int qln_relationSetPathTiming(const QLN_Elem *path, const QLN_Elem *follower, __VN_Elem *elem, int pathRel,
                              float start, float end);
