#pragma once

#include "core/database/elemdict.h"
#include "core/graphic/graflist.h"
#include "core/system/thread.h"

// The scene that the calling thread works on. Null before the scene API or the application has set one
// up: models live without a scene too.

inline VN_GrafList *vn_currentGrafList()
{
    if (!VN_procData || VN_procData->grafIndex < 0 || VN_procData->grafIndex >= VN_nbGrafLists)
        return nullptr;

    return &VN_grafLists[VN_procData->grafIndex];
}
