#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;
struct fcurve;

int qln_fcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve);

// 87 no such attribute, 4 exists already
int QLN_fcurveCreate(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// 0 with `elemid` -1 when not animated
int QLN_fcurveGet(const QLN_Scene *scene, const QLN_Elem *element, int attribute, QLN_Elem *fcurve);

// resets the handle to -1; 86 for types 7 and 8
int QLN_fcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve);
