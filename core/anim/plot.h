#pragma once

#include <stdint.h>

struct __VN_Elem;
struct __VN_Model;

// Plotting writes what the scene does to its selected models into plain animation, whatever moves them: constraints,
// kinematics, expressions, deformations. It runs through the frames and evaluates the scene at each. Escape ends it
// where it is, and what was plotted stays. The current frame comes back.

// VN_glbAnim.plotMode while it runs
enum VN_PlotMode : int32_t {
    VN_PLOT_NONE,
    VN_PLOT_TRAJECTORY,  // a new explicit path for each model, with the frames of its former one
    VN_PLOT_TRANSLATION, // curves of the position, that of effectors in the world
    VN_PLOT_ROTATION,
    VN_PLOT_SHAPES,  // a shape key each time
    VN_PLOT_VELOCITY // and acceleration, linear and angular
};

// One point more on the model's explicit path, which is made when missing. index: of the model's element
void VN_modelAnimPlotTrajectory(__VN_Elem *elem, __VN_Model *model, int index, float time);
