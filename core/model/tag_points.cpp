// The commands that tag points: of the selected models all at once, in a rectangle, or one that is picked. Tags mark the
// points that other commands work on. Every shape of a model has the same ones; a model that an active lattice bends has
// its tags on the points of the lattice.

#include <algorithm>
#include <stdio.h>
#include <vector>

#include "core/deform/lattice.h"
#include "core/geometry/model_command/frame.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/graphic/pick.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/module.h"
#include "core/system/errors.h"
#include "core/ui/event.h"
#include "core/ui/status.h"
#include "core/view/view.h"
#include "platform/gl/gl.h"

enum class Oper { NONE, TAG, CLEAR, TOGGLE };

static Oper operOf(const VN_Event *event)
{
    return event->code == gl::LEFTMOUSE     ? Oper::TAG
           : event->code == gl::MIDDLEMOUSE ? Oper::CLEAR
           : event->code == gl::RIGHTMOUSE  ? Oper::TOGGLE
                                            : Oper::NONE;
}

static bool changed(bool tagged, Oper oper)
{
    return oper == Oper::TAG || (oper == Oper::TOGGLE && !tagged);
}

// ---- The points of one model, numbered over all contours

static int nbPoints(const VN_Lattice *lattice)
{
    return int(lattice->nx) * lattice->ny * lattice->nz;
}

static int nbPoints(__VN_Model *model)
{
    const VN_Lattice *lattice = VN_modelLattice(model, nullptr);
    return lattice ? nbPoints(lattice) : vn_nbControlPoints(model->definition, model->type);
}

static void tagGeometry(void *geometry, VN_ModelType type, const std::vector<bool> &chosen, Oper oper)
{
    vn_PointRun run;
    size_t number = 0;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int place = 0; place < run.count; ++place, ++number)
            if (number < chosen.size() && chosen[number])
                vn_setTagged(run, place, changed(vn_isTagged(run, place), oper));
}

static void tag(__VN_GrafNode *node, const std::vector<bool> &chosen, Oper oper)
{
    __VN_Model *model = vn_grafnodeModel(node);
    if (VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < nbPoints(lattice); ++i)
            if (chosen[i])
                lattice->flags[i] =
                    uint16_t((lattice->flags[i] & ~1) | int(changed(lattice->flags[i] & 1, oper)));
    } else {
        int next = 0;
        while (void *geometry = VN_modelNextDefGet(model, &next))
            tagGeometry(geometry, model->type, chosen, oper);
        if (model->type == VN_MODELTYPE_SPLINE)
            VN_symmetryCheckTagPropagation(model);
    }
    vn_modelMarkChanged(model, VN_CHANGED_TAGS);
}

// ---- Of the selected models

// Those that the lattice of an ancestor bends have no points that could be seen apart from it.
static std::vector<__VN_GrafNode *> selectedModels()
{
    std::vector<__VN_GrafNode *> models;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next) {
        __VN_Model *model = vn_grafnodeModel(node);
        if (model && node->selected && node->display != VN_SHOW_HIDDEN && nbPoints(model) > 0 &&
            (VN_modelLattice(model, nullptr) || !VN_isLatticeDeformed(model)))
            models.push_back(node);
    }
    return models;
}

static void tagSelected(Oper oper, bool saveHistory)
{
    const std::vector<__VN_GrafNode *> models = selectedModels();
    const int opened = saveHistory ? VN_historyOpenCluster() : 0;
    for (__VN_GrafNode *node : models) {
        if (saveHistory)
            vn_savePoints(node);
        tag(node, std::vector<bool>(nbPoints(vn_grafnodeModel(node)), true), oper);
    }
    if (opened)
        VN_historyCloseCluster();
    if (!models.empty())
        VN_refreshSelected(1);
}

void VN_tagAll()
{
    tagSelected(Oper::TAG, true);
}

void VN_tagClear(int saveHistory)
{
    tagSelected(Oper::CLEAR, saveHistory != 0);
}

void VN_tagInverse()
{
    tagSelected(Oper::TOGGLE, true);
}

// ---- In a rectangle

namespace
{

struct Rectangle {
    int left, right, bottom, top;

    bool holds(const VN_Vector &point, const float toScreen[4][4]) const
    {
        int x, y;
        return VN_pointProjection(&point, toScreen, &x, &y) && x >= left && x <= right && y >= bottom &&
               y <= top;
    }
};

} // namespace

static std::vector<bool> pointsInside(__VN_Model *model, const Rectangle &rectangle,
                                      const float toScreen[4][4])
{
    std::vector<bool> inside;
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < nbPoints(lattice); ++i)
            inside.push_back(rectangle.holds(lattice->points[i], toScreen));
        return inside;
    }
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int place = 0; place < run.count; ++place)
            inside.push_back(rectangle.holds(vn_readPosition(run, place), toScreen));
    return inside;
}

void VN_tagRect(VN_Event *event)
{
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view || !view->camera)
        return;
    const Oper oper = operOf(event);
    Rectangle rectangle;
    VN_screenRectangleGet(view, &rectangle.left, &rectangle.right, &rectangle.bottom, &rectangle.top);
    if (oper == Oper::NONE)
        return;

    const int opened = VN_historyOpenCluster();
    for (__VN_GrafNode *node : selectedModels()) {
        __VN_Model *model = vn_grafnodeModel(node);
        float toScreen[4][4];
        VN_matrixMultiply((model->latdep ? model->latdep : model)->gmat, view->camera->screenMatrix,
                          toScreen);
        const std::vector<bool> inside = pointsInside(model, rectangle, toScreen);
        if (std::find(inside.begin(), inside.end(), true) == inside.end())
            continue;
        vn_savePoints(node);
        tag(node, inside, oper);
    }
    if (opened)
        VN_historyCloseCluster();
    VN_refreshSelectedBothBuffers(1);
}

// ---- One that is picked, or its line on a surface

// Picks count three places for each key of a spline.
static int numberOfPicked(__VN_Model *model, int picked)
{
    return !VN_modelLattice(model, nullptr) && vn_splineOfRun(model->definition, model->type, 0) ? picked / 3
                                                                                                 : picked;
}

// How far it is from one point to the next one with the same place across, and how many points lie in a row
static int rowLength(__VN_Model *model)
{
    if (VN_modelLattice(model, nullptr))
        return 0;
    if (model->type == VN_MODELTYPE_PATCH)
        return static_cast<const VN_Patch *>(model->definition)->vNbPoints;
    if (model->type == VN_MODELTYPE_NURBS_SURFACE)
        return static_cast<const VN_NurbsSrf *>(model->definition)->uDir.noPoints;
    return 0;
}

static std::vector<bool> line(__VN_Model *model, int number, VN_TagType type)
{
    std::vector<bool> chosen(nbPoints(model));
    const int row = rowLength(model), count = int(chosen.size());
    // Rows of a patch run along V, those of a NURBS surface along U.
    const bool alongRow = (type == VN_TAGTYPE_V) == (model->type == VN_MODELTYPE_PATCH);
    if (type == VN_TAGTYPE_POINT || row < 1) {
        chosen[number] = true;
    } else if (alongRow) {
        const int first = number / row * row;
        std::fill(chosen.begin() + first, chosen.begin() + std::min(first + row, count), true);
    } else {
        for (int i = number % row; i < count; i += row)
            chosen[i] = true;
    }
    return chosen;
}

void VN_mdltag(VN_Event *event, VN_TagType type)
{
    constexpr int all = 3;
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    if (!view || !view->camera || operOf(event) == Oper::NONE)
        return;

    __VN_GrafNode *node = nullptr;
    float matrix[4][4];
    const int picked = VN_getNearestPointProjection(view, &node, all, 0, 0, matrix, event->x, event->y);
    __VN_Model *model = picked >= 0 && node ? vn_grafnodeModel(node) : nullptr;
    const int number = model ? numberOfPicked(model, picked) : -1;
    if (number < 0 || number >= nbPoints(model))
        return;

    vn_savePoints(node);
    tag(node, line(model, number, type), operOf(event));
    char text[64];
    snprintf(text, sizeof text, "Tagging point # %d", number);
    VN_statusDisplayMessage(text, VN_SEVERITY_STATUS);
    VN_refreshSelectedBothBuffers(1);
}
