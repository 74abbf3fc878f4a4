#pragma once

// Inherited materials and textures. During a render, models without their own get those of their father. Instances look
// like their master, and inherit from their father only if neither has a material. VN_propagate lends them until
// VN_renExit (frame.h); nothing is copied

// Warns that a model inherits a picture which lies by texture coordinates, but has no such coordinates
void VN_printWarnUV(const char *modelName);
bool vn_carriesUv(int modelType);
