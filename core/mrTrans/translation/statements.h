#pragma once

#include "core/system/vector.h"

struct VN_Camera;
struct VN_ElemDict;
struct VN_RenControl;
class vn_Motion;
class vn_TracedScene;
struct vn_TracedMaterial;

// Functions that write the statements of a frame, in the order of the text.

// withShaders false: writes lights with the tracer's own shaders
void vn_writeLights(const vn_TracedScene &scene, const float toCamera[4][4], bool withShaders);
void vn_writeTextures(const vn_TracedScene &scene); // the pictures must be defined before

// The matrix from the world to the space of the camera, which looks along its negative z axis
void vn_tracedCameraMatrix(const VN_Camera *camera, float toCamera[4][4]);

// Writes the camera, the output pictures and the settings for tracing rays. field counts from 1
void vn_writeView(VN_ElemDict *dict, const VN_RenControl &control, const VN_Camera *camera, int frame,
                  int field);

// Writes all materials in the order of their elements
void vn_writeMaterials(const vn_TracedScene &scene);

// Writes one material. lights: a text that replaces its list of lights, or null
void vn_writeMaterial(const vn_TracedScene &scene, const vn_TracedMaterial &material, const char *lights);

void vn_writeObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion);

// Writes nothing, but stores the places of all models, for the motion blur of the next frame
void vn_rememberObjects(const vn_TracedScene &scene, const float toCamera[4][4], vn_Motion *motion);
