#pragma once

#include <stdint.h>

struct __VN_LclMap;
struct __VN_Material;
struct __VN_Model;

// Materials, 2D textures and lights of a scene as the drawing layer knows them. It keeps definitions of its own, a set
// for each window, under numbers that drawing binds: the default material is 1, the material and the texture of
// element i are i + 2. Up to eight lights that are on are bound to slots 0 to 7, in the order of their elements.
//
// Who changes an object marks it, and the next definition takes it over: `dirty` of materials and lights, `glUpdate`
// of textures. A reset marks all of them, as a new window needs it. Everything works on the current window.

enum VN_DrawAnswer : int32_t { VN_DRAW_DONE = 0, VN_DRAW_STOPPED = 97, VN_DRAW_NO_PICTURE = 98 };

// What the model shows, inherited ones and those of an instance's master too; count at least 1, texture may be null;
// all borrowed
void VN_findMatInfo(__VN_Model *model, __VN_Material ***materials, int *count, __VN_LclMap **texture);
