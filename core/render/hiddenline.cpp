/*
 * Turns the current scene into a line drawing in two independent steps. vn_findLinesInSight fills
 * a vn_LineScene with the shown parts of the models, as seen by one camera, and reduces it to
 * visible lines. vn_writeLinesInSight then joins these lines into strokes and writes them to a
 * line file. The two share only a vn_LinesInSight, whose lines keep the camera's coordinates until
 * they are scaled by its half size on writing.
 */
#include "core/render/hiddenline.h"

#include <math.h>

#include <algorithm>
#include <tuple>
#include <vector>

#include "core/kinematics/algo_type.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/render/hiddenline/line_scene.h"
#include "core/render/hiddenline/line_view.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/render/hiddenline/soft_pipeline.h"
#include "core/render/hiddenline/visible_lines.h"
#include "core/render/linefile.h"
#include "core/render/render_scene.h"
#include "core/render/view_sequence.h"
#include "core/system/parallel.h"
#include "core/system/process.h"
#include "core/system/progress.h"
#include "core/system/status.h"

// ---- The view

__VN_Grafport *vn_viewOfLines()
{
    __VN_Grafport *chosen = nullptr;
    VN_windowGetHilite(&chosen);
    if (chosen && !chosen->visible)
        chosen = nullptr;
    for (__VN_Grafport *view = nullptr; !chosen && VN_windowGetNextVisible(&view);)
        if (view->zoomed)
            chosen = view;
    for (__VN_Grafport *view = nullptr; !chosen && VN_windowGetNextVisible(&view);)
        if (view->camera && view->camera->viewType == VN_VIEW_PERSPECTIVE)
            chosen = view;

    // Only the one candidate is tested: if it doesn't show the scene, the search doesn't go on to
    // another view.
    if (chosen && vn_showsScene(chosen))
        return chosen;
    VN_displayStatusError(chosen ? "Pick a Front, Top, Right, Perspective or Ortho view."
                                 : "Please first select a view !");
    return nullptr;
}

// ---- The drawing

static bool isDrawn(const __VN_Model *model)
{
    return !vn_isHiddenIcon(model) && model->role != VN_ALGO_CUS_ICON && model->matteMode != 1;
}

// Returns false if the user has stopped it
static bool addModels(vn_LineScene *scene)
{
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        VN_showActivity();
        // Checked once per node, so a stop takes effect only after all parts of the current model
        // are added.
        if (vn_userStopsSequence())
            return false;
        if (__VN_Model *model = vn_isShown(node) ? vn_modelOf(node) : nullptr)
            vn_eachShownPart(model, [scene](__VN_Model *part) {
                if (isDrawn(part))
                    scene->add(part);
            });
    }
    return true;
}

// Joins lines that meet into continuous strokes. Pictures leave out the last point of each stroke, which would be a gap
// between lines.
static void writeStrokes(const VN_Vector &half, const std::vector<vn_VisibleLine> &lines)
{
    const auto endOf = [&lines](size_t end) { return end % 2 ? lines[end / 2].to : lines[end / 2].from; };
    std::vector<std::tuple<int, int, size_t>> ends; // sorted by position, rounded to a fraction of a pixel
    for (size_t end = 0; end < 2 * lines.size(); ++end) {
        const VN_Fcoor2D position = endOf(end);
        ends.emplace_back(lrintf(position.x * 0x1p14f), lrintf(position.y * 0x1p14f), end);
    }
    std::sort(ends.begin(), ends.end());

    constexpr size_t NONE = SIZE_MAX;
    std::vector<size_t> next(ends.size(), NONE); // the end at which the stroke continues
    for (size_t i = 1; i < ends.size(); ++i) {
        const auto &[x, y, end] = ends[i];
        const auto &[otherX, otherY, other] = ends[i - 1];
        // Each end gets at most one partner. Where three ends meet, the first two are joined and
        // the third starts a stroke of its own; four ends make two pairs.
        if (x == otherX && y == otherY && next[other] == NONE) {
            next[end] = other;
            next[other] = end;
        }
    }

    std::vector<bool> isWritten(lines.size());
    const auto writeFrom = [&](size_t end) {
        if (!isWritten[end / 2])
            vn_linMove(endOf(end).x * half.x, endOf(end).y * half.y);
        for (; end != NONE && !isWritten[end / 2]; end = next[end ^ 1]) {
            vn_linDraw(endOf(end ^ 1).x * half.x, endOf(end ^ 1).y * half.y);
            isWritten[end / 2] = true;
        }
    };
    // Open strokes must come first, from a free end: begun in the middle, they would be split in
    // two. Their other free end finds its line written and adds nothing.
    for (size_t end = 0; end < next.size(); ++end)
        if (next[end] == NONE)
            writeFrom(end);
    for (size_t end = 0; end < next.size(); ++end) // closed strokes
        writeFrom(end);
}

bool vn_writeLinesInSight(const char *file, const vn_LinesInSight &linesInSight)
{
    if (!vn_linInit(file, &linesInSight.half))
        return false;
    writeStrokes(linesInSight.half, linesInSight.lines);
    return vn_linClose();
}

// The display type of the view must not matter, so the projection leaves out the picture behind it.
static vn_LineScene makeScene(VN_Camera *camera, bool allEdges)
{
    float matrix[4][4];
    vn_softginit();
    vn_softsetcam(/*view=*/nullptr, camera);
    vn_softgetmatrix(matrix);
    // Without backface culling, surfaces seen from behind hide lines too.
    return {matrix, !VN_defaultControl.dobkcull, allEdges};
}

bool vn_findLinesInSight(__VN_Grafport *view, bool allEdges, vn_LinesInSight *linesInSight)
{
    const VN_Camera *camera = view ? view->camera : VN_getRenderCamera(/*verbose=*/0);
    if (!camera)
        return false;

    const VN_KeepThreads threads;
    vn_LineView lineView(view, *camera);
    vn_LineScene scene = makeScene(&lineView.camera, allEdges);
    const bool isWhole = addModels(&scene);
    // After a stop, the caller's result stays as it was.
    if (isWhole)
        *linesInSight = {lineView.half, vn_findVisibleLines(&scene), !scene.edges.empty()};
    return isWhole;
}
