/*
 * Evaluates the scene at a series of frames and works out which frames are worth evaluating. For
 * the first task a VN_PlotRun is made, evaluate() is called for one frame after another until it
 * returns false, and the destructor ends the plot mode. For the second, a TimeRange collects times
 * in seconds from keys, extrapolations and relations, and frames() turns them into whole frames.
 * An empty range means that nothing changes, which gives a single frame.
 */
#include "core/anim/plot_run.h"

#include <math.h>

#include <algorithm>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/key_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/anim/updlist/update_node.h"
#include "core/anim/updlist/updlist_index.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/user.h"

// The update list is sorted here once, and evaluate() relies on that order. Both members are
// constructed before this body runs, so the present frame is noted before anything is evaluated.
VN_PlotRun::VN_PlotRun(VN_PlotMode mode, const char *title)
{
    VN_glbAnim.plotMode = mode;
    VN_sceneUpdateTopolist();
    VN_dialogInProgressOpen(title);
    if (!VN_standaloneRenderer)
        vn_statusWork(mode == VN_PLOT_NONE ? "Escape gives it up, and nothing changes."
                                           : "Escape ends it, and keeps what there is until then.");
    if (VN_ElemDict *dict = vn_currentDict())
        VN_sceneConstraintInit(&dict->updList);
}

// The members are destroyed after this body, so the present frame is restored when the plot mode
// is already NONE again.
VN_PlotRun::~VN_PlotRun()
{
    VN_dialogInProgressClose();
    VN_glbAnim.plotMode = VN_PLOT_NONE;
}

bool VN_PlotRun::evaluate(float frame, float first, float last)
{
    VN_ElemDict *dict = vn_currentDict();
    // Without a dictionary, or once the user stops, nothing is evaluated, and the caller has to
    // end its loop.
    if (!dict || vn_user().wantsToStop())
        return false;

    // The fraction is cut off, not rounded: 12.7 becomes 12.
    if (VN_glbAnim.wholeFramesOnly)
        frame = truncf(frame);
    // The current frame is a whole number, but the update list gets the exact time. At 25 frames
    // per second, frame 12.5 sets the current frame to 12 and evaluates at 0.5 s.
    VN_frameCurrent = int(frame);
    VN_updListUpdate(&dict->updList, frame / VN_frameRate);
    // Frame 15 of 10 to 30 shows 25 percent. If both ends are equal, 100 is shown, which avoids a
    // division by zero.
    VN_dialogInProgressSet("", last > first ? 100.0f * (frame - first) / (last - first) : 100.0f);
    return true;
}

// ---- Frames

namespace
{
// The range in which something changes, in seconds
struct TimeRange {
    // The range starts inside out, so the first time added sets both ends, and first > last still
    // means that nothing was added.
    float first = HUGE_VALF, last = -HUGE_VALF;

    void add(float time)
    {
        first = std::min(first, time);
        last = std::max(last, time);
    }
    void addPlayed() // changes without an end count for the range of playing
    {
        add(VN_frameToSec(VN_frameStart));
        add(VN_frameToSec(VN_frameEnd));
    }
    void addKeys(const fcurve *curve)
    {
        // The first key of an activation curve is long before the scene's first frame.
        const int first = curve && curve->type == VN_FCV_ACTIVATION_CURVE ? 1 : 0;
        // A null curve is ignored, and so is an activation curve with only its early key, since it
        // doesn't switch anything.
        if (!curve || curve->nbKeys <= first)
            return;
        add(curve->keys[first].time);
        add(curve->keys[curve->nbKeys - 1].time);
    }
    void add(const fcurve *curve)
    {
        if (!curve || curve->nbKeys == 0)
            return;
        if (curve->nbKeys > 1) // a single key gives the same value at all times
            addKeys(curve);
        // An extrapolation that isn't constant goes on changing beyond the outer keys, without an
        // end of its own.
        if (curve->preExtrap != VN_EXTRAP_CONSTANT || curve->postExtrap != VN_EXTRAP_CONSTANT)
            addPlayed();
    }
    void add(const VN_UpdNode &node);

    vn_FilmFrames frames() const
    {
        if (first > last) // all frames are equal
            return {VN_frameStart, VN_frameStart};
        // Keeps float errors from adding a frame: a last key computed as frame 12.0001 still gives
        // 12, not 13. Real fractions widen the range, so 12.4 gives 12 as first frame or 13 as
        // last.
        constexpr float rounding = 0.001f;
        return {int(floorf(first * VN_frameRate + rounding)), int(ceilf(last * VN_frameRate - rounding))};
    }
};
} // namespace

void TimeRange::add(const VN_UpdNode &node)
{
    vn_eachCurve(&node, [this](const fcurve *curve) { add(curve); });
    // Activation curves go straight to addKeys(), which leaves out their early first key.
    for (int i = 0; i < node.nbInputs; ++i)
        addKeys(node.inputs[i].activation);

    switch (node.relation) {
    case VN_REL_EXPLICIT_PATH:
        if (node.nbInputs > 0) {
            // Without data the path starts at the first played frame. A path of 20 points that
            // starts at frame 5 ends at frame 24, one frame for each point.
            const int start = node.data ? *static_cast<const int32_t *>(node.data) : VN_frameStart,
                      count = vn_pathPoints(vn_modelOf(node.inputs[0]));
            add(VN_frameToSec(start));
            add(VN_frameToSec(start + count - 1));
        }
        break;
    case VN_REL_EXPRESSION_LINK:
        if (vn_exprReadsTime(static_cast<const VN_ExprRelData *>(node.data)))
            addPlayed();
        break;
    case VN_REL_NODE_WAVE:
    case VN_REL_BRANCH_WAVE:
    case VN_REL_MODEL_DYNAMICS:
        addPlayed();
        break;
    default:
        break;
    }
}

vn_FilmFrames vn_filmFrames()
{
    TimeRange range;
    // The played range is always part of the result, and keys can only widen it: playing 0 to 100
    // with a key at frame 120 gives 0 to 120.
    range.addPlayed();
    const VN_ElemList &curves = vn_currentDict()->chapters[chapters::animation];
    for (const __VN_Elem *elem : vn_liveElements(curves))
        if (elem->hierLevel > 0) // elements of level 0 are animation files
            range.addKeys(vn_curveOf(elem));
    return range.frames();
}

vn_FilmFrames vn_framesOf(const std::vector<const fcurve *> &curves)
{
    TimeRange range;
    for (const fcurve *curve : curves)
        range.add(curve);
    return range.frames();
}

vn_FilmFrames vn_framesOf(const std::vector<const __VN_Elem *> &elems)
{
    VN_sceneUpdateTopolist();
    VN_ElemDict *dict = vn_currentDict();
    std::vector<int32_t> nodes;
    // If the needed nodes can't be told, or there are custom instances, the whole film is
    // returned, which is the wider answer.
    if (vn_cusHasInstances() || !vn_updlistFindNeeded(&dict->updList, elems, &nodes))
        return vn_filmFrames();

    TimeRange range;
    for (const int32_t node : nodes)
        range.add(dict->updList.nodes[node]);
    return range.frames();
}
