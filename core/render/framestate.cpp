// The state of the render in progress, and where its picture lies.

#include "core/render/framestate.h"

#include <stdlib.h>

#include <algorithm>

#include "core/render/rencontrol.h"

VN_FrameState VN_database;
VN_RenderStats VN_stats;
VN_RenControl VN_ren;
VN_ChunkBuffer *VN_renChunk;
char *VN_picturePath;
int32_t VN_previewSelectionCall;
int32_t vn_renNoSpecAlpha;
// Read once during static initialization: the variable's mere presence gives 0, whatever its
// value.
int32_t vn_previewOptEnabled = getenv("VN_PREVIEW_OPT_DEFEAT") == nullptr;
int32_t VN_inAlloc;
int32_t VN_reportFrequency = 10;

// Each pixel takes `sampling` samples, and the filter reaches as many less one into the next pixel.
static float lastSampleOf(float pixel)
{
    const auto sampling = float(VN_ren.sampling);
    // With sampling 4, pixel 9 owns samples 36 to 39; the filter needs 3 more, so the result is
    // 42.
    return pixel * sampling + 2 * sampling - 2;
}

void vn_initViewport()
{
    VN_FrameState &frame = VN_database;
    const int lines = VN_ren.onfields ? VN_ren.yres / 2 : VN_ren.yres;
    frame.xMin = frame.yMin = 0;
    // A size of 0 still counts as one pixel, so the maximum never falls below the minimum.
    frame.xMax = std::max<int>(VN_ren.xres, 1) - 1;
    frame.yMax = std::max(lines, 1) - 1;
    frame.yOffset = VN_ren.onfields ? 0.5f : 0;
    frame.top = float(frame.yMax);
    frame.bottom = float(frame.yMin);

    // Without a partial render the four margins count as 0, whatever they hold.
    const bool isPart = VN_ren.prvsbfrm || VN_ren.rndsbfrm;
    const float left = isPart ? VN_ren.lftsfo : 0, right = isPart ? VN_ren.rgtsfo : 0;
    const float low = isPart ? VN_ren.botsfo : 0, high = isPart ? VN_ren.topsfo : 0;
    const auto sampling = float(VN_ren.sampling);
    frame.winXMin = left * sampling;
    frame.winXMax = lastSampleOf(float(frame.xMax) - right);
    frame.winYMin = low * sampling;
    // When resuming, resmline alone sets the top line, and the upper margin isn't subtracted.
    frame.winYMax = lastSampleOf(VN_ren.resume ? float(VN_ren.resmline) : float(frame.yMax) - high);

    // The planes are distances, but visible points have negative z; frame.camera must be filled
    // before this call.
    frame.nearZ = -frame.camera.nearPlane;
    frame.farZ = -frame.camera.farPlane;
}
