/*
 * Keeps VN_sceneFile, a malloc-style string; repeated resets are harmless.
 */
#include <stdlib.h>

#include "core/editors/motion.h"

char *VN_sceneFile = nullptr;

void VN_sceneFileReset()
{
    free(VN_sceneFile);
    VN_sceneFile = nullptr;
}
