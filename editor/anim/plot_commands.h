#pragma once

#include <stdint.h>

enum VN_PlotMode : int32_t;

// Plotting turns the animation of the selected models into keys, shapes or copies.

// Commands that ask for the range of frames. Return 1 if plotted
int VN_scenePlotExplicitFcvsFromAnim(int mode); // VN_PLOT_TRAJECTORY, TRANSLATION or ROTATION
int VN_scenePlotKinStateFromAnim();
int VN_scenePlotShapeFromAnim();

// Plots anything but shapes, from one frame to another, both included. Replaces the keys in between; the former keys of
// a curve become its snapshot. Returns false if no model is selected, which the user is told
bool vn_plotFrames(VN_PlotMode mode, int from, int to);

// Frames can be fractions. step 0: the number of shapes is `copies`
bool vn_plotShapes(float start, float end, float step, int copies);

// The range of frames and the number of copies are in VN_glbDuplic. instance 1: makes instances, not copies
void VN_duplicateFromAnim(float step, int instance);
