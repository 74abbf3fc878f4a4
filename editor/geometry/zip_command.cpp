// The user picks a point on each of two surfaces, chooses in which direction its row runs, and sets how far the band
// reaches. The views show the result at once.

#include <algorithm>
#include <stdio.h>
#include <utility>

#include "core/construction/surface_of_curves.h"
#include "core/construction/surface_zip.h"
#include "core/database/reldata.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "dialogs/zip_direction.h"
#include "dialogs/zip_extents.h"
#include "draw/overlay.h"
#include "editor/geometry/zip_command.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"

using enum dialogs::zip_extents::Item;

// ---- The direction of a row

static void showRow(__VN_GrafNode *node, int point, int across)
{
    const __VN_Model *model = vn_modelOf(node);
    if (model->type == VN_MODELTYPE_PATCH) {
        const int count = static_cast<VN_Patch *>(model->definition)->vNbPoints;
        VN_patchDelPoint = 1;
        VN_patchDirection = across;
        VN_patchRow = across ? point / count : point % count;
        VN_mdlGrafnode = node;
    } else {
        auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
        srf->showPickedRow = 1;
        srf->pickDirection = across;
        srf->pickedRow = across ? point % srf->uDir.noPoints : point / srf->uDir.noPoints;
    }
}

static void hideRow(const __VN_GrafNode *node)
{
    const __VN_Model *model = vn_modelOf(node);
    if (model->type == VN_MODELTYPE_PATCH)
        VN_patchDelPoint = 0;
    else
        static_cast<VN_NurbsSrf *>(model->definition)->showPickedRow = 0;
}

// Returns false if cancelled.
static bool askDirection(__VN_GrafNode *node, int point, int32_t *flag)
{
    using enum dialogs::zip_direction::Item;
    static int across = 0; // the last choice
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return false;

    // Points are only drawn on selected models.
    const TemporaryValue selected(node->selected);
    if (node->selected == VN_SELECTED_NOT)
        node->selected = VN_SELECTED_NODE;
    const auto choose = [&](int choice) {
        across = choice;
        VN_setStateItem(dialog, ROWS, !across);
        VN_setStateItem(dialog, ROWS + 1, across);
        showRow(node, point, across);
    };
    choose(across);
    VN_dialogDraw(dialog);
    int item;
    while ((item = VN_dialogGetEvent(dialog)) != OK && item != CANCEL)
        if (item == ROWS || item == ROWS + 1)
            choose(item - ROWS);
    VN_dialogClose(dialog);
    hideRow(node);
    *flag = !across;
    return item == OK;
}

// ---- How far the band reaches

static constexpr bool MUST_FIT = true; // refuses extents that the surfaces can't take

namespace
{
// A copy of the zipped surface, which is restored before each new try
class FormerSurface
{
  public:
    explicit FormerSurface(__VN_Model *model) : model(model), geometry(copyOf(model->data[model->curdef])) {}
    FormerSurface(const FormerSurface &) = delete;
    ~FormerSurface() { dispose(geometry); }

    void restore() const
    {
        void *current = model->data[model->curdef];
        if (model->type == VN_MODELTYPE_PATCH) {
            VN_patchTransferPoints(static_cast<VN_Patch *>(geometry), static_cast<VN_Patch *>(current));
        } else if (void *copy = copyOf(geometry)) { // with the curves that are drawn on it
            std::swap(*static_cast<VN_NurbsSrf *>(current), *static_cast<VN_NurbsSrf *>(copy));
            dispose(copy);
        }
        vn_surfaceChanged(model);
    }

  private:
    void *copyOf(void *surface) const
    {
        if (model->type == VN_MODELTYPE_PATCH)
            return VN_patchCopy(static_cast<VN_Patch *>(surface));
        return VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(surface));
    }
    void dispose(void *surface) const
    {
        auto *patch = static_cast<VN_Patch *>(surface);
        auto *srf = static_cast<VN_NurbsSrf *>(surface);
        if (model->type == VN_MODELTYPE_PATCH)
            VN_patchDispose(&patch);
        else
            VN_nurbsSrfDispose(&srf);
    }

    __VN_Model *model;
    void *geometry;
};

// A field for the extent on one side. On closed surfaces, it must not meet the opposite extent. The first field is item
// 3, and each is followed by its arrows and its slider.
struct ExtentField {
    int item;
    int32_t VN_RelZipData::*value, VN_RelZipData::*opposite;
};
constexpr ExtentField extents[] = {{ROWS_BEFORE, &VN_RelZipData::rwDown, &VN_RelZipData::rwUp},
                                   {ROWS_AFTER, &VN_RelZipData::rwUp, &VN_RelZipData::rwDown},
                                   {POINTS_BEFORE, &VN_RelZipData::ptDown, &VN_RelZipData::ptUp},
                                   {POINTS_AFTER, &VN_RelZipData::ptUp, &VN_RelZipData::ptDown}};
} // namespace

static void showExtents(__VN_Dialog *dialog, const VN_RelZipData &band)
{
    for (const ExtentField &extent : extents) {
        char text[16];
        snprintf(text, sizeof text, "%d", band.*extent.value);
        VN_setTexed(dialog, extent.item, text);
    }
}

// Returns the number of control points of the zipped surface along a direction, if it is closed there, else 0.
static int nbPointsIfClosed(const __VN_Model *model, const VN_RelZipData &band, bool alongRows)
{
    const bool alongU = (band.zipFlag == 0) == alongRows;
    if (model->type == VN_MODELTYPE_PATCH) {
        const auto *patch = static_cast<VN_Patch *>(model->definition);
        return alongU ? (patch->uClosed ? patch->uNbPoints : 0) : patch->vClosed ? patch->vNbPoints : 0;
    }
    const auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
    const VN_NurbsDir &dir = alongU ? srf->uDir : srf->vDir;
    return dir.closed ? dir.noPoints : 0;
}

// Reads a field and keeps it within the limits. In a closed direction, the opposite extent is reduced if necessary.
static VN_RelZipData readExtent(__VN_Dialog *dialog, const ExtentField &extent, VN_RelZipData band,
                                const VN_RelZipData &limits, const __VN_Model *zipped)
{
    band.*extent.value = std::clamp(VN_getTexedLong(dialog, extent.item), 0, int(limits.*extent.value));
    if (const int count = nbPointsIfClosed(zipped, band, extent.item < POINTS_BEFORE))
        band.*extent.opposite = std::min(band.*extent.opposite, count - 1 - band.*extent.value);
    return band;
}

// Returns false if cancelled or not possible.
static bool askExtents(__VN_Model *support, __VN_Model *zipped, VN_RelZipData *band)
{
    VN_RelZipData limits;
    __VN_Dialog *dialog = vn_zipLimits(support, zipped, *band, &limits) ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog)
        return false;

    const FormerSurface former(zipped);
    for (const ExtentField &extent : extents)
        VN_setSliderMinMaxi(dialog, extent.item, 0, limits.*extent.value);
    showExtents(dialog, *band);
    VN_dialogDraw(dialog);
    bool isPlaced = vn_zipMove(support, zipped, *band, MUST_FIT);

    int item;
    while ((item = vn_dialogGetItem(dialog)) != OK && item != CANCEL) {
        if (item < extents[0].item || item > extents[3].item + 2)
            continue;
        const VN_RelZipData wanted = readExtent(dialog, extents[item / 3 - 1], *band, limits, zipped);
        former.restore();
        if (vn_zipMove(support, zipped, wanted, MUST_FIT)) {
            *band = wanted;
            isPlaced = true;
        } else {
            displayStatusWarning("Computed limits have been reached.");
            isPlaced = vn_zipMove(support, zipped, *band, MUST_FIT);
        }
        showExtents(dialog, *band);
    }
    VN_dialogClose(dialog);
    former.restore();
    return item == OK && isPlaced;
}

// ---- The command

namespace
{
struct PickedPoint {
    __VN_GrafNode *node = nullptr; // null: the command ends
    int index = -1;
    int32_t flag = 0; // VN_ZipFlag

    __VN_Model *model() const { return vn_modelOf(node); }
};
} // namespace

// other: the point on the first surface; null for the first point
static PickedPoint pickPoint(const char *prompt, const PickedPoint *other)
{
    VN_displayMouse(prompt, prompt, "Cancel");
    while (const VN_Event *event = vn_nextPick()) {
        PickedPoint picked;
        float matrix[4][4];
        picked.index = VN_getNearestPointProjection(static_cast<__VN_Grafport *>(event->data), &picked.node,
                                                    VN_POINTS_OF_SHOWN, /*selectedOnly=*/0,
                                                    /*checkFitting=*/0, matrix, event->x, event->y);
        const __VN_Model *model = picked.index >= 0 && picked.node ? vn_modelOf(picked.node) : nullptr;
        if (!model || (model->type != VN_MODELTYPE_PATCH && model->type != VN_MODELTYPE_NURBS_SURFACE))
            displayStatusWarning("Pick a control point of a patch or NURBS surface.");
        else if (other && other->node == picked.node)
            VN_displayStatusError("You can't zip the same surface");
        else if (other && other->model()->type != model->type)
            VN_displayStatusError("You can't zip two surfaces of different type");
        else if (askDirection(picked.node, picked.index, &picked.flag)) {
            VN_graflistHiliteData(vn_currentGrafList(), picked.node->data);
            return picked;
        }
    }
    if (!VN_gotcha)
        vn_refreshSelected();
    return {};
}

void vn_patchZip(VN_Event *)
{
    const PickedPoint support = pickPoint("Pick support surface", /*other=*/nullptr);
    const PickedPoint zipped = support.node ? pickPoint("Pick surface to zip", &support) : PickedPoint();
    if (!zipped.node)
        return;

    // At first only the picked points
    VN_RelZipData band = {support.index, zipped.index, support.flag, zipped.flag, 0, 0, 0, 0};
    if (askExtents(support.model(), zipped.model(), &band)) {
        const int opened = VN_historyOpenCluster();
        VN_modelSaveHistoryGeometry(zipped.node, VN_GEOTARGET_GEOMETRY);
        vn_zipSurfaces(support.model(), zipped.model(), band);
        if (opened)
            VN_historyCloseCluster();
    }
    vn_refreshSelected();
}
