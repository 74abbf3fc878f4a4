#pragma once

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"

struct __VN_UDF;
struct VN_CustomDialog;

// The shader ball: a small scene that the external ray tracer's library renders again and again while the parameters of
// a shader are changed in its dialog. There is one at a time, driven by the thread of the dialog.

// What the ball wears, beside the shader. The texture editor puts its texture here before the dialog of a shader of pictures
// or surroundings opens
struct VN_CustomShaderPreviewArgs {
    __VN_Material material;
    __VN_LclMap texture2D;
    __VN_Texture3D texture3D;
};
extern VN_CustomShaderPreviewArgs VN_customPreviewArgs;

// When the dialog opens. A shader that no ball can show, or a missing library (VN_MI_PREVIEW), is told, and there will be
// no preview. Nothing is rendered yet
void VN_shdbInitialize(VN_CustomDialog *dialog, __VN_UDF *instance);

void VN_shdbCtrlParmsChanged(__VN_UDF *instance); // starts it, or renders anew
int VN_shdbUIActive();                            // 1 while it runs
int VN_shdbUINeedRefresh();                       // draws new pixels; 1 when there were any
void VN_shdbUIDoPopup();                          // raises its window
void VN_shdbTerminate();                          // ends it; harmless when off
