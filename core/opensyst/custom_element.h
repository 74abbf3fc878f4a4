#pragma once

#include <stdint.h>

// An element of a scene, as clients know it: its place in the scene's dictionary. The record is the client's, and holds
// nothing of the scene; it stays good while elements come, and names nothing once its own is deleted.
struct QLN_Elem {
    int32_t ed; // the scene's dictionary, index in VN_elemDicts
    // Beyond the dictionary's chapters, from 200 to 209, lie the curves that effects and shaders hold (fcurve.h)
    int32_t chapid;
    int32_t elemid; // -1 none
    int32_t groupid; // = -1; of a curve the relation group by which it was found, or what an effect or shader counts
    int32_t user_data; // the client's
};

using VN_CustomElem = QLN_Elem;
