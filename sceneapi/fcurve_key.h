#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// The keys of a function curve. A handle names a key by its time, so it stays good while other keys come, go and move.
// Each call takes as many handles as it is told, with an array of values for each thing that it reads or writes, and
// does what it can: 78 some handles name no key, and their `status` says so; 113 none does.
//
//     QLN_fcurveKeyCreate(&scene, &fcurve, 2, keys);
//     QLN_fcurveKeySetTime(&scene, &fcurve, 2, keys, times);
//     QLN_fcurveKeySetValue(&scene, &fcurve, 2, keys, values);

// All keys in order of time; fcurve.h tells how many there are. 75: there are more or fewer, and as many as fit are
// filled
int QLN_fcurveGetKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);

// New ones behind the last key, with its value, a little later each
int QLN_fcurveKeyCreate(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);
int QLN_fcurveKeyDestroy(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);

// Seconds. The handles go with their keys; keys that meet at one time both stay
int QLN_fcurveKeyGetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         float *time);
int QLN_fcurveKeySetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         const float *time);
int QLN_fcurveKeyGetValue(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          float *value);
int QLN_fcurveKeySetValue(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          const float *value);

// How the curve arrives at the key and leaves it, in units per second. Slopes that were set stay, others follow the
// neighbours: VN_SlopeFlag is the slope's type
int QLN_fcurveKeyGetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          float *lslope, float *rslope);
int QLN_fcurveKeySetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          const float *lslope, const float *rslope);
int QLN_fcurveKeyGetSlopeType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                              int *fkSlopeType);
int QLN_fcurveKeySetSlopeType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                              const int *fkSlopeType);

// VN_Interpolation of what follows the key, and VN_KeyType
int QLN_fcurveKeyGetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,
                                  QLN_SubElem *keys, int *fkint);
int QLN_fcurveKeySetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,
                                  QLN_SubElem *keys, const int *fkint);
int QLN_fcurveKeyGetType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         int *fkType);
int QLN_fcurveKeySetType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         const int *fkType);
