#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct QLN_Elem;
struct QLN_Scene;

// Enters a new record into the current scene, which owns it from then on. The element gets the name `base` with a free
// number, such as "mat1". If the record has two elements, the handle is that of the interest, "spot1_int1"
int qln_addToScene(const QLN_Scene *scene, void *record, VN_GrafType type, const char *base,
                   QLN_Elem *element);
