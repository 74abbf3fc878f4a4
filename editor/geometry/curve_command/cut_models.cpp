// Cuts curves and surfaces in two, and opens and closes them.

#include <string>

#include "core/construction/closing.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/open_or_close_a_patch.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/ui/dialog.h"
#include "editor/ui/module.h"
#include "editor/view/pick.h"
#include "editor/view/view.h"

// Checks the selection, finds the picked line and hands the model to the cut for its type. Patches
// and splines are cut into two Piece objects, which become new models beside the cut one, with its
// transformation, looks and clusters; NURBS geometry goes to functions of its own. Each piece
// carries a map from old to new point numbers, which the cut fills and the duplicated clusters are
// then renumbered with. Opening and closing changes the selected model itself, within one history
// step, and asks for a direction if it is a patch.
static __VN_GrafNode *lastSelectedModel()
{
    __VN_GrafNode *node = vn_currentGrafList()->lastSelected;
    return vn_modelOf(node) ? node : nullptr;
}

// ---- Cutting

namespace
{
// One half of a cut model, with its transformation and materials, and the clusters of its points
struct Piece {
    // Belongs to the piece until add() gives it to a model. For a half that isn't kept,
    // addPieces() disposes of it.
    void *geometry;
    int keep = 1; // 0: the cut leaves nothing of this half
    int *map;     // the new numbers of the points
    bool cutsV = false;
    float from = 0, to = 1; // part of the whole model's textures, in the direction of the cut

    // The map starts with all points marked as removed, so a point counts as part of this half
    // only if the cut gives it a number.
    Piece(__VN_Model *cutModel, void *geometry)
        : geometry(geometry), map(VN_indexModifAllocate(cutModel, VN_IMODIF_REMOVED))
    {
    }
    void add(__VN_Model *cutModel, const char *name)
    {
        __VN_Model *model = VN_modelAllocate(name);
        VN_modelAddDefinition(model, cutModel->type, geometry);
        VN_modelCopyTransformation(cutModel, model);
        VN_modelTouchGeometry(model);
        vn_addNewModel(model);
        vn_copyLooks(vn_looksOf(cutModel), model, VN_LOOKS_MOVING);
        if (cutModel->type == VN_MODELTYPE_PATCH)
            vn_fitPicturesToPiece(model, cutsV, from, to);
        VN_klusterListAssignToModel(model, VN_modelklusterListDuplicate(cutModel, /*applyMatrix=*/0,
                                                                        /*makesElement=*/1, /*withAnim=*/1));
        // The duplicated clusters still use the point numbers of the whole model, so they are
        // renumbered for this half before they are updated.
        VN_indexModifPropagate(model, &map, /*withClusterElements=*/1);
        VN_clusterModelUpdate(model);
    }
};
} // namespace

// Uses up both pieces: after this call neither geometry nor map may be used through them.
static void addPieces(__VN_Model *cutModel, Piece *first, Piece *second, const std::string &name)
{
    int number = 1;
    for (Piece *piece : {first, second}) {
        if (piece->keep) {
            piece->add(cutModel, (name + std::to_string(number)).c_str());
        } else {
            // No model has taken over this half, so its geometry and its map are released here.
            vn_geometryKind(cutModel->type)->dispose(piece->geometry);
            VN_indexModifFree(&piece->map);
        }
        // Also counts a half that was dropped, so the number tells which side is left: if only the
        // second is kept, it is named "pcut2".
        ++number;
    }
    vn_checkScene();
}

void vn_cutPatch(__VN_Model *model, int pick)
{
    auto *patch = static_cast<VN_Patch *>(model->data[model->curdef]);
    // The samples of the U lines come first, then those of the V lines. With 4 U lines of 21
    // points, picks 0 to 83 lie on U lines and 84 is the first on a V line.
    const bool alongV = pick >= patch->uLinePoints * patch->nbULines;
    // A cut along a V line divides the patch in U, so U is the direction that has to be open, and
    // the other way round.
    if (alongV ? patch->uClosed : patch->vClosed) {
        vn_warnUser("Closed patch are not supported yet.");
        return;
    }
    // Both pieces start as full copies, and the cut gives each its own part.
    Piece first(model, VN_patchCopy(patch)), second(model, VN_patchCopy(patch));
    const int isGuide =
        VN_patchCut(patch, static_cast<VN_Patch *>(first.geometry), static_cast<VN_Patch *>(second.geometry),
                    &first.keep, &second.keep, pick, first.map, second.map);
    const auto *piece = static_cast<const VN_Patch *>(first.geometry);
    // The share of the first piece, counted in intervals between points, hence the - 1. With 6 of
    // 21 line points it is 5 / 20 = 0.25, so the first piece gets the textures from 0.75 to 1 and
    // the second those from 0 to 0.75.
    const float cut = alongV ? float(piece->uLinePoints - 1) / float(patch->uLinePoints - 1)
                             : float(piece->vLinePoints - 1) / float(patch->vLinePoints - 1);
    first.cutsV = second.cutsV = !alongV;
    first.from = second.to = 1 - cut; // textures run against both directions
    addPieces(model, &first, &second, "pcut");
    if (isGuide)
        vn_warnUser("Guidelines can't be cut: the nearest real line was.");
}

static void cutSpline(__VN_Model *model, const VN_Event *event, int key)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    auto *spline = static_cast<VN_Spline *>(model->data[model->curdef]);
    if (spline->closed) {
        vn_warnUser("Closed curves are not supported yet.");
        return;
    }
    // The mouse gives only two coordinates, so the position starts out at the camera's point of
    // interest. If the conversion fails, nothing has been allocated yet.
    VN_Vector position = view->camera->interest;
    if (VN_screenToWorld(view, event->x, event->y, &position) != 0)
        return;
    float toModel[4][4];
    // The keys are in the model's own coordinates, so the world position is brought there before
    // it is compared with them.
    vn_worldToPlacement(model->gmat, toModel);
    VN_vectorMultiplyMatrix(&position, toModel, &position, 1);

    Piece first(model, VN_splineAllocate()), second(model, VN_splineAllocate());
    // VN_splineCut() takes no maps as arguments, so they are passed in these globals. They are
    // reset right after the cut, before addPieces() hands on or frees the maps.
    VN_gblIndex = first.map;
    VN_gblIndex2 = second.map;
    VN_splineCut(spline, static_cast<VN_Spline *>(first.geometry), static_cast<VN_Spline *>(second.geometry),
                 &first.keep, &second.keep, {position.x, position.y, position.z, 1}, key);
    VN_gblIndex = VN_gblIndex2 = nullptr;
    addPieces(model, &first, &second, "scut");
}

void vn_modelCut(VN_Event *event)
{
    if (vn_currentGrafList()->multiSelect) {
        VN_systemNotice("To cut an object,", "you must be in single selection mode.", "");
        return;
    }
    __VN_GrafNode *node = lastSelectedModel();
    // The last selected node may have been deselected since, and then there is nothing to cut.
    if (!node || !VN_grafNodeIsSelected(node))
        return;
    __VN_Model *model = vn_modelOf(node);
    if (vn_modelIsSkin(model)) {
        VN_dialogRequest("You can't change the geometry", "of an envelope.", "", "Ok");
        return;
    }
    // The cut works on the current shape only, so the pieces couldn't carry the other shape keys.
    if (model->nbdef > 1) {
        VN_dialogRequest("You have defined shape keys for this model.", "Because of that, you can't cut it.",
                         "", "Ok");
        return;
    }

    const bool isCuttable = model->type == VN_MODELTYPE_PATCH || model->type == VN_MODELTYPE_SPLINE ||
                            model->type == VN_MODELTYPE_NURBS_SURFACE ||
                            model->type == VN_MODELTYPE_NURBS_CURVE;
    if (!isCuttable) {
        vn_warnUser("Select a curve, a patch or a NURBS surface first.");
        return;
    }
    // For a patch this becomes the sample number that vn_cutPatch() splits into line and
    // direction; for a spline it is passed on as the key. A click that misses the model ends the
    // command.
    int pick = 0;
    if (!VN_graflistHitSelectionOnGrafNode(static_cast<__VN_Grafport *>(event->data), &pick, node))
        return;
    if (model->type == VN_MODELTYPE_PATCH)
        vn_cutPatch(model, pick);
    else if (model->type == VN_MODELTYPE_SPLINE)
        cutSpline(model, event, pick);
    else if (model->type == VN_MODELTYPE_NURBS_SURFACE)
        VN_nurbsSrfExtract(model, VN_SURFACE_CUT, pick);
    else
        VN_nurbsCrvCut(model, pick);
}

// ---- Opening and closing

// Returns 1 for U, 2 for V, or 0 if cancelled.
static int askForDirection(const VN_Patch *patch)
{
    using enum dialogs::open_or_close_a_patch::Item;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return 0;
    // A cap at either end is enough to rule out its direction.
    VN_setStateGhost(dialog, U, patch->capUStart || patch->capUEnd);
    VN_setStateGhost(dialog, V, patch->capVStart || patch->capVEnd);
    VN_dialogDraw(dialog);
    int item = 0;
    // Starting at 0 makes the loop wait for a first event. The items for U and V also serve as the
    // results 1 and 2, and the range test expects them before CANCEL.
    while (item < U || item > CANCEL)
        item = VN_dialogGetEvent(dialog);
    VN_dialogClose(dialog);
    return item == CANCEL ? 0 : item;
}

static void closeNurbs(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_NURBS_CURVE) {
        const VN_NurbsDir &dir = static_cast<const __VN_NurbsCrv *>(model->definition)->dir;
        // A curve of order 4 needs at least 4 points: with 3 it is refused here, before the
        // closing dialog opens.
        if (dir.noPoints < dir.order) {
            vn_printMessage(VN_SEVERITY_WARNING, "To close it you must have at least %d points.", dir.order);
            return;
        }
    }
    model->type == VN_MODELTYPE_NURBS_CURVE ? VN_dialogNurbsCrvClose(model) : VN_dialogNurbsSrfClose(model);
}

void vn_mdlClose()
{
    if (vn_currentGrafList()->multiSelect) {
        VN_systemNotice("To close a curve or a patch,", "you must be in single selection mode", "");
        return;
    }
    __VN_GrafNode *node = lastSelectedModel();
    if (!node)
        return;
    __VN_Model *model = vn_modelOf(node);
    // A lattice is refused before the history step begins, so this case leaves none behind.
    if (VN_modelLattice(model, nullptr)) {
        VN_statusDisplayMessage("Cannot close a lattice.", VN_SEVERITY_WARNING);
        return;
    }

    const vn_HistoryStep step;
    if (model->type == VN_MODELTYPE_SPLINE) {
        vn_changeDefinitions(node, [=](void *geometry) { vn_toggleClosed(model, geometry, /*inV=*/0); });
    } else if (model->type == VN_MODELTYPE_PATCH) {
        // A direction of 0 means that the user cancelled, and the patch stays as it is.
        if (const int direction = askForDirection(static_cast<const VN_Patch *>(model->definition)))
            vn_changeDefinitions(
                node, [=](void *geometry) { vn_toggleClosed(model, geometry, /*inV=*/direction == 2); });
    } else if (model->type == VN_MODELTYPE_NURBS_CURVE || model->type == VN_MODELTYPE_NURBS_SURFACE) {
        closeNurbs(model);
    } else {
        vn_warnUser("Select a curve, a patch or a NURBS surface first.");
    }
    // Reached from every branch above, also after a cancelled dialog or the warning.
    VN_mdlStatusMessages();
}
