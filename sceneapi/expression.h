#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;
struct __VN_Elem;

// mode 0 drive it, 1 read it
int qln_expressionGet(const QLN_Scene *scene, const QLN_Elem *element, __VN_Elem *coreElem,
                      const char *trackName, int mode, int *count, QLN_Elem *expressions);
int qln_expressionDestroy(const QLN_Scene *scene, QLN_Elem *expression); // resets the handle to -1
