#pragma once

#include <stdint.h>

struct __VN_EnvSkelJnt;
struct __VN_Model;
struct envlist;
struct envvert;
struct vn_SkinGrips;

// What only the envelope code does with the records of core/deform/envelope.h.

void vn_envelopVertListDispose(envvert **list);                     // clears
void vn_envelopListDispose(envlist *list, __VN_EnvSkelJnt *record); // takes it out of the record's lists
void vn_skinGripsDispose(vn_SkinGrips **grips);                     // clears
envvert *VN_envelopVertCopy(const envvert *list);                   // new, in the same order; null for none
__VN_EnvSkelJnt *vn_envelopInfoCopy(const __VN_EnvSkelJnt *record,
                                    bool withLists); // its lists name no model yet

// At the end of the record's lists
envlist *vn_envelopListAppend(__VN_EnvSkelJnt *record, __VN_Model *envelope);
