#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct __VN_Elem;
struct __VN_Model;

// What is being plotted into curves: VN_glbAnim.plotMode
enum VN_PlotMode : int32_t {
    VN_PLOT_NONE,
    VN_PLOT_TRAJECTORY,
    VN_PLOT_TRANSLATION,
    VN_PLOT_ROTATION,
    VN_PLOT_SHAPES,
    VN_PLOT_VELOCITY // and acceleration
};
