#pragma once

#include <stdint.h>

enum VN_PlotMode : int32_t;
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

// All but shapes, from one frame to another, both included. Keys in between give way to the plotted ones; a curve's
// former keys become its snapshot. 0 no model is selected, and the user is told
int vn_plotFrames(VN_PlotMode mode, int from, int to);

// Frames, which need not be whole. step 0: as many times as given by copies
int vn_plotShapes(float start, float end, float step, int copies);

// The same after a question for the range. 1 plotted
int VN_scenePlotExplicitFcvsFromAnim(int mode); // VN_PLOT_TRAJECTORY, TRANSLATION or ROTATION
int VN_scenePlotKinStateFromAnim();
int VN_scenePlotShapeFromAnim();

// One point more on the model's explicit path, which is made when missing. index: of the model's element
void VN_modelAnimPlotTrajectory(__VN_Elem *elem, __VN_Model *model, int index, float time);
