#pragma once

struct VN_Camera;
struct __VN_Model;
struct light;

// Renders the frames of VN_ren, which its caller has filled. Pictures go to files and, when the render window is open,
// to the screen; what went wrong stands in VN_renMessage, or without a screen on standard output. The models are a chain
// of wrappers (render_scene.h), the lights one by `next`
void VN_image(const VN_Camera *camera, light *lights, __VN_Model *models);
