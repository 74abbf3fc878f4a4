// The state of the running render, and the area of its picture.

#include "core/matter/render/framestate.h"

#include <stdlib.h>

#include <algorithm>

#include "core/matter/render/rencontrol.h"
#include "core/system/chunk.h"

VN_FrameState VN_database;
VN_RenderStats VN_stats;
VN_RenControl VN_ren;
VN_ChunkBuffer *VN_renChunk;
char *VN_picturePath;
int32_t VN_previewSelectionCall;
VN_PreviewStructure VN_prevStruct;
int32_t vn_renNoSpecAlpha;
int32_t vn_previewOptEnabled = getenv("VN_PREVIEW_OPT_DEFEAT") == nullptr;
int32_t VN_inAlloc;
int32_t VN_reportFrequency = 10;

// Large models take several blocks. These are so large that they are allocated outside the heap: any thread may
// allocate the next one, and its own part of the heap would keep the memory from frame to frame.
void vn_makeRenderArena()
{
    constexpr int mostBlocks = 10000;
    constexpr int64_t blockSize = 32 << 20;
    if (!VN_renChunk)
        VN_renChunk = VN_chunkAllocate(mostBlocks, blockSize);
}

void vn_emptyRenderArena()
{
    constexpr int64_t mostKept = 32 << 20; // the rest is freed until the next render
    if (VN_renChunk)
        VN_chunkRewind(VN_renChunk, mostKept);
}

static int nbLines()
{
    return std::max(VN_ren.onfields ? VN_ren.yres / 2 : int{VN_ren.yres}, 1);
}

vn_PictureArea vn_renderedArea()
{
    const int columns = std::max<int>(VN_ren.xres, 1), lines = nbLines();
    if (!VN_ren.prvsbfrm && !VN_ren.rndsbfrm)
        return {0, 0, columns, lines};

    const int left = std::clamp(int(VN_ren.lftsfo), 0, columns - 1),
              low = std::clamp(int(VN_ren.botsfo), 0, lines - 1);
    const int height = VN_ren.onfields ? VN_ren.sfoyres / 2 : int{VN_ren.sfoyres};
    return {left, low, std::clamp<int>(VN_ren.sfoxres, 1, columns - left),
            std::clamp(height, 1, lines - low)};
}

static int floorDivide(int a, int b)
{
    return a >= 0 ? a / b : -((b - 1 - a) / b);
}

vn_PictureArea vn_areaAround(int margin)
{
    const vn_PictureArea area = vn_renderedArea();
    const int left = std::max(area.left - margin, 0), low = std::max(area.low - margin, 0);
    const int right = std::min(area.right() + margin, std::max<int>(VN_ren.xres, 1) - 1),
              high = std::min((VN_ren.resume ? VN_ren.resmline : area.high()) + margin, nbLines() - 1);
    return {left, low, right - left + 1, high - low + 1};
}

vn_PictureArea vn_sampledArea()
{
    const auto [number, count, step, column, row, around, pixelParts] = VN_database.moment;
    const vn_PictureArea area = vn_areaAround(around);
    if (step == 1)
        return area;

    // The samples that the filter of any pixel uses; at least one, which then has no effect
    const int sampling = VN_ren.sampling, reach = 2 * sampling - 2;
    const auto first = [=](int pixel, int start) { return -floorDivide(start - pixel * sampling, step); };
    const auto last = [=](int pixel, int start) {
        return floorDivide(pixel * sampling + reach - start, step);
    };
    const int left = first(area.left, column), low = first(area.low, row);
    return {left, low, std::max(last(area.right(), column) - left + 1, 1),
            std::max(last(area.high(), row) - low + 1, 1)};
}

int vn_samplesAPixel()
{
    return VN_database.moment.step == 1 ? VN_ren.sampling : 1;
}

void vn_initViewport()
{
    VN_FrameState &frame = VN_database;
    frame.xMin = frame.yMin = 0;
    frame.xMax = std::max<int>(VN_ren.xres, 1) - 1;
    frame.yMax = nbLines() - 1;

    // A pixel has `sampling` samples in each direction, and its filter reaches `sampling` - 1 samples into the next
    // pixel.
    const vn_PictureArea area = vn_sampledArea();
    const int sampling = vn_samplesAPixel(), reach = 2 * sampling - 2;
    frame.winXMin = float(area.left * sampling);
    frame.winXMax = float(area.right() * sampling + reach);
    frame.winYMin = float(area.low * sampling);
    frame.winYMax = float(area.high() * sampling + reach);

    frame.nearZ = -frame.camera.nearPlane;
    frame.farZ = -frame.camera.farPlane;
}
