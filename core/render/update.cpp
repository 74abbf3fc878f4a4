// Prepares a frame for sampling.

#include <string.h>

#include <algorithm>

#include "core/anim/updlist.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/sceneelem.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/render/frame.h"
#include "core/render/geometry.h"
#include "core/render/ray/scanlines.h"
#include "core/render/ray/space_tree.h"
#include "core/render/shading/texture_maps.h"
#include "core/render/statistics.h"
#include "core/render/still_picture.h"
#include "core/system/temporary_value.h"

// ---- The part of the picture that differs from the background

void vn_setBounds()
{
    VN_FrameState &frame = VN_database;
    const vn_PictureArea area = vn_sampledArea();
    const auto sampling = float(vn_samplesAPixel());

    // With depth of field the picture has a margin, and the blur spreads visible parts by the same distance again.
    const auto blur = float(frame.margin());
    const float *seen = frame.screenBound;
    // A position includes the margin, so subtracting one blur gives the place in the picture and
    // the second one covers the spread to the left: sample 40 with a blur of 4 and a sampling of 4
    // gives 32 / 4 - 1 = 7. The 1 is spare room for rounding, and the clamp keeps the conversion
    // to int in range.
    const auto first = [=](float sample) {
        return int(std::clamp((sample - 2 * blur) / sampling - 1, 0.0f, 1e6f));
    };
    // To the right the margin and the spread cancel out, so no blur appears here. If nothing was
    // seen, the bounds are still 100000 and -100000: this gives -1, below any first column, and
    // the range is empty.
    const auto last = [=](float sample) { return int(std::clamp(sample / sampling + 1, -1.0f, 1e6f)); };
    frame.colMin = std::max(first(seen[0]), area.left);
    frame.colMax = std::min(last(seen[1]), area.right());
    frame.lineMin = std::max(first(seen[2]), area.low);
    frame.lineMax = std::min(last(seen[3]), area.high());
    // Only the lines are widened to the full height; the columns stay narrowed.
    if (VN_ren.prvsbfrm || VN_ren.rndsbfrm) {
        frame.lineMin = area.low;
        frame.lineMax = area.high();
    }
    if (VN_ren.resume)
        frame.lineMax = area.high();
}

// Unlike vn_setBounds, this doesn't depend on screenBound, so it needs no geometry to have been
// added.
void vn_setWholeBounds()
{
    VN_FrameState &frame = VN_database;
    const vn_PictureArea area = vn_sampledArea();
    frame.colMin = area.left;
    frame.colMax = area.right();
    frame.lineMin = area.low;
    frame.lineMax = area.high();
}

// ---- The steps

void vn_evaluateScene(float time)
{
    // The local object keeps the frame number in place while the scene is updated below.
    const TemporaryValue now(VN_frameCurrent, VN_ren.rcurfrm);
    VN_sceneUpdateItems(time, /*unused=*/1, &VN_database.camera, /*copyBack=*/1);
}

static void clearFrame()
{
    VN_FrameState &frame = VN_database;
    VN_stats.visible = VN_stats.links = 0;
    // Each minimum starts above its maximum, so the first point that widens such a bound sets
    // both.
    frame.emptyBound = {100000, -100000, 100000, -100000, 100000, -100000};
    frame.tracedBound = frame.emptyBound;
    const float nothing[4] = {100000, -100000, 100000, -100000};
    memcpy(frame.screenBound, nothing, sizeof nothing);
    // The pointers are only reset; nothing is freed here.
    frame.traced = nullptr;
    frame.boxes = nullptr;
    frame.bspRoot = nullptr;
    // vn_prepareFrame tests this bit after adding the geometry, so a frame that needs rays must
    // set it again in between.
    VN_ren.rtflags &= ~VN_TRACES_RAYS;
}

static void addGeometry()
{
    VN_FrameState &frame = VN_database;
    frame.spans = vn_newBinnedSpans();
    // winYMax is the last line, not a count: 479 gives 480 bins.
    VN_stats.bins = int(frame.winYMax) + 1; // including the margin for depth of field

    vn_traverseExpandedInstance(frame.root);
    const std::vector<__VN_Model *> models = vn_gatherModels(frame.root);
    if (!vn_isAsInLastFrame(models))
        vn_binModels(models);
}

void VN_update(float time)
{
    // In the other modes `time` is ignored, and the scene is taken as it stands.
    if (VN_ren.renmode == VN_RENDERS_SEQUENCE)
        vn_evaluateScene(time);
    vn_prepareFrame();
}

void vn_prepareFrame()
{
    // This must come first, because the steps below fill the bounds and counters anew, and
    // vn_setBounds reads the result.
    clearFrame();
    if (VN_ElemDict *dict = vn_currentDict())
        VN_edGetElementsGrafNodeInfo(dict);

    vn_initViewport();
    vn_initFade();
    vn_initDof();
    VN_camera();
    VN_materials();
    VN_database.maps = VN_getMapsList();
    if (VN_ren.do2dtxt)
        VN_textures(/*load=*/1);

    // Lives until the end of the function, so it spans the lights, the geometry and the binning
    // for rays.
    const vn_CollectOnce once;
    vn_lights();
    addGeometry();
    vn_setBounds();

    const vn_Moment &moment = VN_database.moment;
    // True for the last moment of the first frame, such as number 3 of 4, so the reports below
    // appear once in a sequence and not for each moment.
    const bool isFirst = VN_ren.rcurfrm == VN_ren.rstrtfrm && moment.number + 1 == moment.count;
    if ((VN_ren.rtflags & VN_TRACES_RAYS) && VN_stats.visible > 0) {
        vn_binTracedTriangles();
        if (VN_ren.treestat && isFirst)
            vn_treestatus();
    }
    if (VN_ren.memstat && isFirst)
        vn_reportMemory();
}
