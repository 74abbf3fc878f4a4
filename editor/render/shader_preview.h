#pragma once

#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"

struct __VN_UDF;
struct VN_CustomDialog;

// The shader ball: a small scene that the library of the external ray tracer renders again whenever the parameters of a
// shader are changed in its dialog. There is only one preview at a time, which the dialog's thread controls.

// The material and textures of the ball. The texture editor sets the texture before it opens the dialog of a texture or
// environment shader.
struct VN_CustomShaderPreviewArgs {
    __VN_Material material;
    __VN_LclMap texture2D;
    __VN_Texture3D texture3D;
};
extern VN_CustomShaderPreviewArgs VN_customPreviewArgs;

// Call it when the dialog opens; it doesn't render yet. If the shader can't be previewed or the library (VN_MI_PREVIEW)
// is missing, tells the user; there will be no preview then.
void VN_shdbInitialize(VN_CustomDialog *dialog, __VN_UDF *instance);

void VN_shdbCtrlParmsChanged(__VN_UDF *instance); // starts the preview or renders it again
int VN_shdbUIActive();                            // 1 if the preview is running
int VN_shdbUINeedRefresh();                       // draws new pixels; 1 if there were any
void VN_shdbUIDoPopup();                          // raises its window
void VN_shdbTerminate();                          // ends the preview, if there is one
