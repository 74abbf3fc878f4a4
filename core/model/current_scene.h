#pragma once

#include "core/model/graflist.h"
#include "core/system/thread.h"

// The scene that the calling thread works on. Null before the scene API or the application has set one up: models can
// exist without a scene.

inline VN_GrafList *vn_currentGrafList()
{
    const int index = VN_procData->grafIndex;
    return index >= 0 && index < VN_nbGrafLists ? &VN_grafLists[index] : nullptr;
}
