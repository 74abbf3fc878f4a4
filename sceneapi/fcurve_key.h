#pragma once

struct QLN_Elem;
struct QLN_Scene;
struct QLN_SubElem;

// The keys of a function curve. A handle names a key by its time, so it stays valid while other keys come, go and
// move. Each function takes `nbKeys` handles, and an array of values for each thing that it reads or writes. A bad
// handle doesn't stop the others: QLN_ERR_SUBELEMENT if some name no key, and their `status` tells which;
// VN_ERR_SUBELEMENTS if none does.
//
//     QLN_fcurveKeyCreate(&scene, &fcurve, 2, keys);
//     QLN_fcurveKeySetTime(&scene, &fcurve, 2, keys, times);
//     QLN_fcurveKeySetValue(&scene, &fcurve, 2, keys, values);

// All keys in the order of their times; fcurve.h gives their number. QLN_ERR_COUNT: there are more or fewer than
// `nbKeys`, and as many as fit are filled in
int QLN_fcurveGetKeys(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);

// Adds keys behind the last one, each a little later than the one before, with the value of the last key
int QLN_fcurveKeyCreate(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);
int QLN_fcurveKeyDestroy(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys);

// Seconds. The handles are updated with their keys. Keys that get the same time both stay
int QLN_fcurveKeyGetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         float *time);
int QLN_fcurveKeySetTime(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         const float *time);
int QLN_fcurveKeyGetValue(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          float *value);
int QLN_fcurveKeySetValue(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          const float *value);

// The slopes before and behind the key, in units per second. A slope that is set stays; others follow the neighbouring
// keys. The type of a slope is a VN_SlopeFlag
int QLN_fcurveKeyGetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          float *lslope, float *rslope);
int QLN_fcurveKeySetSlope(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                          const float *lslope, const float *rslope);
int QLN_fcurveKeyGetSlopeType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                              int *fkSlopeType);
int QLN_fcurveKeySetSlopeType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                              const int *fkSlopeType);

// VN_Interpolation between this key and the next one, and VN_KeyType
int QLN_fcurveKeyGetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,
                                  QLN_SubElem *keys, int *fkint);
int QLN_fcurveKeySetInterpolation(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys,
                                  QLN_SubElem *keys, const int *fkint);
int QLN_fcurveKeyGetType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         int *fkType);
int QLN_fcurveKeySetType(const QLN_Scene *scene, const QLN_Elem *fcurve, int nbKeys, QLN_SubElem *keys,
                         const int *fkType);
