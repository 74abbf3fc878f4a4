#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;

int qln_materialVerify(const QLN_Scene *scene, const QLN_Elem *element);

// its 2D textures; 75 when the count differs
int QLN_materialRelationGetT2DLocElements(const QLN_Scene *scene, const QLN_Elem *element, int count,
                                          QLN_Elem *textures);
