#pragma once

#include <stdint.h>

enum VN_PlotMode : int32_t;

// Plotting: what the animation makes of the selected models becomes keys, shapes or copies of them.

// Commands, which ask for the range. 1 plotted
int VN_scenePlotExplicitFcvsFromAnim(int mode); // VN_PLOT_TRAJECTORY, TRANSLATION or ROTATION
int VN_scenePlotKinStateFromAnim();
int VN_scenePlotShapeFromAnim();

// All but shapes, from one frame to another, both included. Keys in between give way to the plotted ones; a curve's
// former keys become its snapshot. 0 no model is selected, and the user is told
int vn_plotFrames(VN_PlotMode mode, int from, int to);

// Frames, which need not be whole. step 0: as many times as given by copies
int vn_plotShapes(float start, float end, float step, int copies);

// Range and count from VN_glbDuplic
void VN_duplicateFromAnim(float step, int instance);
