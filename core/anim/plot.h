#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_Model;

// Plotting turns all that moves the selected models, like constraints, kinematics, expressions or deformations, into
// plain animation. It evaluates the scene at one frame after another. Escape stops it, and keys that were plotted so
// far stay. The current frame is restored.

// Value of VN_glbAnim.plotMode during plotting
enum VN_PlotMode : int32_t {
    VN_PLOT_NONE,
    VN_PLOT_TRAJECTORY,  // makes a new explicit path for each model, with the frames of its former one
    VN_PLOT_TRANSLATION, // curves of the position; for effectors in the world
    VN_PLOT_ROTATION,
    VN_PLOT_SHAPES,  // a shape key for each step
    VN_PLOT_VELOCITY // velocity and acceleration, linear and angular
};

// Adds a point to the model's explicit path, which has one for each frame and is made if it is missing. index: that of
// the model's element
void VN_modelAnimPlotTrajectory(__VN_Elem *elem, __VN_Model *model, int index, float time);
