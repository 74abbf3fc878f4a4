#pragma once

#include <stdint.h>

// A reference to an element of a scene, for clients: its indices in the scene's dictionary. The client owns the record.
// It stays valid when elements are added, and refers to nothing once its element is deleted.
struct QLN_Elem {
    int32_t ed; // index of the scene's dictionary in VN_elemDicts
    // Chapters 200 to 209 aren't in the dictionary: they are the curves of effects and shaders (fcurve.h).
    int32_t chapid;
    int32_t elemid;  // -1: none
    int32_t groupid; // = -1; a VN_RelGroup; for curves of effects and shaders their attribute or slot (fcurve.h)
    int32_t user_data; // free for the client
};

using VN_CustomElem = QLN_Elem;
