#pragma once

#include "core/system/vector.h"

struct VN_Camera;
struct VN_ElemDict;
struct VN_RenControl;
class vn_Motion;
class vn_TracedScene;
struct vn_TracedMaterial;

// The statements of a frame, in the order in which it has them.

void vn_writeLights(const vn_TracedScene &scene, const float toCamera[4][4],
                    bool withShaders);              // without: as the tracer's own
void vn_writeTextures(const vn_TracedScene &scene); // its pictures are defined

// From the world into the space of the camera, which looks down its negative z axis
void vn_tracedCameraMatrix(const VN_Camera *camera, float toCamera[4][4]);

// The camera, the pictures to be made and how rays are traced. field from 1
void vn_writeView(VN_ElemDict *dict, const VN_RenControl &control, const VN_Camera *camera, int frame,
                  int field);

// In the order of their elements
void vn_writeMaterials(const vn_TracedScene &scene);

// One of them. lights: a text in place of its list of lights, or null
void vn_writeMaterial(const vn_TracedScene &scene, const vn_TracedMaterial &material, const char *lights);

void vn_writeObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion);

// Writes nothing: only notes where the models are, for the blur of the next frame
void vn_rememberObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion);
