#pragma once

#include <stdint.h>

enum VN_GrafType : int32_t;
struct QLN_Elem;
struct QLN_Scene;

// Enters a new record into the scene, which is current and owns it from now on. Its element is called `base` and a number
// that is free, such as "mat1". Of a record that two elements stand for, the handle is the interest's, "spot1_int1"
int qln_enterScene(const QLN_Scene *scene, void *record, VN_GrafType type, const char *base,
                   QLN_Elem *element);
