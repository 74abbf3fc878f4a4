#pragma once

// Inherited materials and textures: for the time of a render, models without any of their own get their father's. Instances look
// as their master, and only where neither has a material as what they hang on: VN_propagate, until VN_renExit (framestate.h).
// Nothing is copied

// A picture that lies by the surface's own coordinates came to a model that has none
void VN_printWarnUV(const char *modelName);
int vn_carriesUv(int modelType);
