#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;

int qln_cameraCreate(const QLN_Scene *scene); // the scene's own camera, hidden, for a new scene

// into VN_procData and the last view, if there are views
void qln_cameraSetCurrent(const QLN_Scene *scene);
int QLN_cameraGetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float *aspect);

// also changes the custom format for all cameras
int QLN_cameraSetAspectRatio(const QLN_Scene *scene, const QLN_Elem *element, float aspect);
