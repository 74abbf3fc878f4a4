// Tags points in a rectangle, or where the user clicks.

#include <algorithm>
#include <stdio.h>
#include <vector>

#include "core/deform/lattice.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/matter/camera.h"
#include "core/model/control_points.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/tag_points.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "draw/view_projection.h"
#include "editor/model/commands.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"
#include "platform/gl/devices.h"

// The button decides what happens to the tags. Any other event gives NONE, on which both commands
// return without changing a tag.
static vn_TagOper operOf(const VN_Event *event)
{
    return event->code == gl::LEFTMOUSE     ? vn_TagOper::TAG
           : event->code == gl::MIDDLEMOUSE ? vn_TagOper::CLEAR
           : event->code == gl::RIGHTMOUSE  ? vn_TagOper::TOGGLE
                                            : vn_TagOper::NONE;
}

// ---- In a rectangle

namespace
{

// In pixels of the view, edges included. Nothing is inside unless left <= right and bottom <= top.
struct Rectangle {
    int left, right, bottom, top;

    bool holds(const VN_Vector &point, const float toScreen[4][4]) const
    {
        int x, y;
        // The projection comes first in the chain: `x` and `y` are compared only if it has
        // succeeded.
        return VN_pointProjection(&point, toScreen, &x, &y) && x >= left && x <= right && y >= bottom &&
               y <= top;
    }
};

} // namespace

// Returns one entry for each point that can be tagged, in the order that vn_tagPoints gets them:
// the lattice's points if there is a lattice, otherwise those of all runs one after another. A
// spline key has a single entry here, not three as in picking.
static std::vector<bool> pointsInside(__VN_Model *model, const Rectangle &rectangle,
                                      const float toScreen[4][4])
{
    std::vector<bool> inside;
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < vn_nbLatticePoints(lattice); ++i)
            inside.push_back(rectangle.holds(lattice->points[i], toScreen));
        return inside;
    }
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            inside.push_back(rectangle.holds(vn_readPosition(run, index), toScreen));
    return inside;
}

void VN_tagRect(VN_Event *event)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view || !view->camera)
        return;
    const vn_TagOper oper = operOf(event);
    Rectangle rectangle;
    VN_screenRectangleGet(view, &rectangle.left, &rectangle.right, &rectangle.bottom, &rectangle.top);
    if (oper == vn_TagOper::NONE)
        return;

    // Puts the tags saved for several models into one cluster. It is closed below only if this
    // call has opened it, so a cluster that was open before stays open.
    const int opened = VN_historyOpenCluster();
    for (__VN_GrafNode *node : vn_selectedTaggable()) {
        __VN_Model *model = vn_modelOf(node);
        float toScreen[4][4];
        // Combines both matrices once for each model, so that every point needs a single
        // projection. If `latdep` is set, its matrix takes the place of the model's own.
        VN_matrixMultiply((model->latdep ? model->latdep : model)->gmat, view->camera->screenMatrix,
                          toScreen);
        const std::vector<bool> inside = pointsInside(model, rectangle, toScreen);
        // A model with no point in the rectangle keeps its tags, whatever the button, and gets no
        // history entry.
        if (std::find(inside.begin(), inside.end(), true) == inside.end())
            continue;
        // Saves the old tags, so it has to precede vn_tagPoints.
        vn_modelSaveHistoryTags(node);
        vn_tagPoints(node, inside, oper);
    }
    if (opened)
        VN_historyCloseCluster();
}

// ---- A picked point, or its row on a surface

// Picking counts three numbers for each key of a spline.
static int indexOfPicked(__VN_Model *model, int picked)
{
    // Numbers 6, 7 and 8 all give key 2, so clicking a handle tags its key. Lattice points aren't
    // counted in threes and keep their number. The first run decides for the whole model.
    return !VN_modelLattice(model, nullptr) && vn_splineOfRun(model->definition, model->type, /*runIndex=*/0)
               ? picked / 3
               : picked;
}

// Returns how many points one row of a surface has. 0: the model has no rows.
static int rowLength(__VN_Model *model)
{
    // Tested first, since the lattice's points are then tagged in place of the model's, and the
    // model's rows don't apply to them.
    if (VN_modelLattice(model, nullptr))
        return 0;
    if (model->type == VN_MODELTYPE_PATCH)
        return static_cast<const VN_Patch *>(model->definition)->vNbPoints;
    if (model->type == VN_MODELTYPE_NURBS_SURFACE)
        return static_cast<const VN_NurbsSrf *>(model->definition)->uDir.noPoints;
    return 0;
}

// Expects 0 <= number < vn_nbTaggable(model), which VN_mdltag checks before the call.
static std::vector<bool> pointsToTag(__VN_Model *model, int number, VN_TagType type)
{
    std::vector<bool> chosen(vn_nbTaggable(model));
    const int row = rowLength(model), count = int(chosen.size());
    // Rows of a patch run along V, those of a NURBS surface along U.
    const bool alongRow = (type == VN_TAGTYPE_ALONG_V) == (model->type == VN_MODELTYPE_PATCH);
    // A model without rows gets just the picked point, whatever the type. This also keeps a row
    // length of 0 out of the divisions below.
    if (type == VN_TAGTYPE_POINT || row < 1) {
        chosen[number] = true;
    } else if (alongRow) {
        // With rows of 4, number 6 gives first = 4 and marks points 4 to 7. The upper limit keeps
        // the range inside the vector.
        const int first = number / row * row;
        std::fill(chosen.begin() + first, chosen.begin() + std::min(first + row, count), true);
    } else {
        // Across the rows: with rows of 4, number 6 starts at 6 % 4 = 2 and marks 2, 6, 10 and so
        // on.
        for (int i = number % row; i < count; i += row)
            chosen[i] = true;
    }
    return chosen;
}

// Tags what was clicked, in any model and not just in the selected ones. A click that hits nothing
// returns before the history is touched.
void VN_mdltag(VN_Event *event, VN_TagType type)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view || !view->camera || operOf(event) == vn_TagOper::NONE)
        return;

    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    const int picked = VN_getNearestPointProjection(view, &node, VN_POINTS_OF_ALL, /*selectedOnly=*/0,
                                                    /*checkFitting=*/0, matrix, event->x, event->y);
    __VN_Model *model = picked >= 0 ? vn_modelOf(node) : nullptr;
    // Becomes -1 without a model. The test below checks for that first, so vn_nbTaggable isn't
    // called with null.
    const int number = model ? indexOfPicked(model, picked) : -1;
    if (number < 0 || number >= vn_nbTaggable(model))
        return;

    vn_modelSaveHistoryTags(node);
    vn_tagPoints(node, pointsToTag(model, number, type), operOf(event));
    char text[64];
    // Shows the converted number, counted from 0: number 7 picked on a spline reads as 2.
    snprintf(text, sizeof text, "Tagging point # %d", number);
    VN_statusDisplayMessage(text, VN_SEVERITY_STATUS);
}
