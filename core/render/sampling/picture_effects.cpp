/*
 * Holds back the lines of a frame while custom effects need the whole picture, and sends them to
 * the file and the screen once the effects have run. vn_beginPicture() sizes the planes in
 * `gathered`, vn_gatherLine() fills one row per call, and vn_finishPicture() passes the rows on
 * and empties the planes. Pictures in files take another path: each is read, worked on at its own
 * scene time and written back to the same path.
 */
#include "core/render/sampling/picture_effects.h"

#include <algorithm>
#include <array>
#include <vector>

#include "core/anim/always_evaluated.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/shown_moment.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/opensyst/scene_hooks.h"
#include "core/picture/picture.h"
#include "core/render/sampling/frame_buffer.h"
#include "core/render/sampling/picture_writer.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"

static struct {
    std::vector<uint8_t> channels[4]; // empty: no effect needs them
    // Also serves as the switch: while it is empty, no lines are gathered.
    std::vector<float> depths;
} gathered;

// Lines that never arrive keep 0 in the channels and vn_noDistance as depth. Size 0 empties the
// planes, which turns gathering off.
void vn_beginPicture()
{
    const vn_PictureArea area = vn_renderedArea();
    const size_t size = vn_cusWorksOnPictures() ? size_t(area.width) * size_t(area.height) : 0;
    for (std::vector<uint8_t> &channel : gathered.channels)
        channel.assign(size, 0);
    gathered.depths.assign(size, vn_noDistance);
}

bool vn_gathersPicture()
{
    return !gathered.depths.empty();
}

static std::array<uint8_t *, 4> outputRow()
{
    const VN_FrameState &frame = VN_database;
    return {frame.outR, frame.outG, frame.outB, frame.outA};
}

// Call it only while vn_gathersPicture() is true: the planes have no elements otherwise.
void vn_gatherLine(int count)
{
    const vn_PictureArea area = vn_renderedArea();
    const int row = area.high() - VN_database.line;
    if (row < 0 || row >= area.height)
        return;
    const size_t start = size_t(row) * size_t(area.width);
    count = std::min(count, area.width);
    for (size_t k = 0; k < 4; ++k)
        std::copy_n(outputRow()[k], count, &gathered.channels[k][start]);
    std::copy_n(VN_database.depthRow, count, &gathered.depths[start]);
}

void vn_finishPicture(float time)
{
    if (!vn_gathersPicture())
        return;
    const vn_PictureArea area = vn_renderedArea();
    std::vector<uint8_t>(&planes)[4] = gathered.channels;
    vn_cusWorkOnPicture({area.width, area.height, planes[0].data(), planes[1].data(), planes[2].data(),
                         planes[3].data(), gathered.depths.data()},
                        time);

    // VN_fbWrite() is passed a line number but no colours, so the rows go back into the output row
    // of VN_database.
    const std::array<uint8_t *, 4> row = outputRow();
    for (int y = 0; y < area.height; ++y) {
        for (size_t k = 0; k < 4; ++k)
            std::copy_n(&planes[k][size_t(y) * size_t(area.width)], area.width, row[k]);
        const int line = area.high() - y;
        if (VN_ren.outtofil)
            VN_rleWrite(line, area.width, row[0], row[1], row[2], row[3]);
        if (VN_ren.dispfb)
            VN_fbWrite(line - area.low);
    }
    gathered = {};
}

// ---- Pictures in files

static void workOnFile(const vn_FinishedPicture &finished)
{
    VN_Picture picture = {};
    if (!VN_pictureRead(finished.path.c_str(), &picture))
        return; // the user has been told, or the picture was never made
    const TemporaryValue now(VN_frameCurrent, VN_secToFrame(finished.time - VN_framePart / VN_frameRate));
    VN_sceneUpdate(finished.time);
    vn_cusWorkOnPicture(
        {picture.width, picture.height, picture.red, picture.green, picture.blue, picture.alpha, nullptr},
        finished.time);
    // A failure is only reported, and the remaining files still get their effects.
    if (!VN_pictureWrite(finished.path.c_str(), &picture, ""))
        vn_printMessage(VN_SEVERITY_ERROR, "The effects are missing in %s: it can't be written",
                        finished.path.c_str());
    VN_pictureDispose(&picture);
}

void vn_applyEffectsToFiles(const std::vector<vn_FinishedPicture> &pictures)
{
    if (pictures.empty() || !vn_cusWorksOnPictures())
        return;
    const vn_AlwaysEvaluated evaluated;
    for (const vn_FinishedPicture &finished : pictures)
        workOnFile(finished);
    // Each file moved the scene to its own time, so it is brought back to the current frame.
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
}

void vn_applyEffectsToFile(const char *path, int frame)
{
    vn_applyEffectsToFiles({{path, vn_shownTime(frame)}});
}
