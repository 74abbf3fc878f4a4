#pragma once

#include <stdint.h>

struct __VN_EnvSkelJnt;
struct __VN_Model;
struct envlist;
struct envvert;
struct vn_SkinGrips;

// Functions for the records of core/deform/envelope.h that only the envelope code uses.

void vn_envelopVertListDispose(envvert **list);                     // sets *list to null
void vn_envelopListDispose(envlist *list, __VN_EnvSkelJnt *record); // also removes it from the record's lists
void vn_skinGripsDispose(vn_SkinGrips **grips);                     // sets *grips to null
envvert *VN_envelopVertCopy(const envvert *list);                   // a new list, same order; null if empty
// The copied lists have no model yet
__VN_EnvSkelJnt *vn_envelopInfoCopy(const __VN_EnvSkelJnt *record, bool withLists);

// Adds a list for an envelope at the end of the record's lists
envlist *vn_envelopListAppend(__VN_EnvSkelJnt *record, __VN_Model *envelope);
