/*
 * Owns the scene's file name, a heap string released with free().
 */
#include <stdlib.h>

#include "core/database/scene_file_name.h"

char *VN_sceneFile = nullptr;

void VN_sceneFileReset()
{
    free(VN_sceneFile);
    VN_sceneFile = nullptr;
}
