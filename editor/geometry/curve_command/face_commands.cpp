// Makes faces of closed curves, and holes in faces.

#include <stdlib.h>

#include <algorithm>
#include <utility>

#include "core/construction/curve_users.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/point_remap.h"
#include "core/geometry/face.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/spline.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scene_valid.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/geometry/curve_command.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// The definition may be cast only to the type that the model states. Models that are neither
// splines nor NURBS curves count as not closed, which makes vn_createFace pass over them.
static bool isClosedCurve(const __VN_Model *model)
{
    return model->type == VN_MODELTYPE_SPLINE ? static_cast<const VN_Spline *>(model->definition)->closed
           : model->type == VN_MODELTYPE_NURBS_CURVE
               ? static_cast<const __VN_NurbsCrv *>(model->definition)->dir.closed
               : 0;
}

// ---- New faces

static VN_Face *faceOf(void *curve, VN_ModelType type)
{
    // The curve object stays with the caller: convertToFace disposes of it afterwards, while
    // addFaceBeside keeps it in its model.
    VN_Face *face = VN_faceAllocate();
    if (type == VN_MODELTYPE_SPLINE)
        VN_splineTransfer(static_cast<VN_Spline *>(curve), &face->contour);
    else
        VN_nurbsConvertToFace(static_cast<__VN_NurbsCrv *>(curve), face);
    return face;
}

// Turns a curve into a face. The model keeps its place, materials and clusters.
static void convertToFace(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    const VN_ModelType type = model->type;
    const vn_GeometryKind *former = vn_geometryKind(type);
    // Has to come before the first change, because the old curves are disposed of below. The
    // clusters are saved too, as their point numbers change with the geometry.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);

    // The definition is either one of the entries in data or a separate object. std::find returns
    // the end of the range only in the second case.
    const bool isCopy =
        std::find(model->data, model->data + model->nbdef, model->definition) == model->data + model->nbdef;
    // The separate object is not converted but dropped, and made again from the first new face
    // below. Until then model->definition must not be used.
    if (isCopy)
        former->dispose(model->definition);
    // The conversion in faceOf records the new point numbers in this global map, which starts with
    // each point keeping its number. The map is applied to the model right after the first
    // definition and not again, or the clusters would be renumbered once for each definition.
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
    for (int i = 0; i < model->nbdef; ++i) {
        VN_Face *face = faceOf(model->data[i], type);
        if (i == 0)
            VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
        // Compared while data[i] still holds the old curve, so that the definition moves to the
        // new face before the old curve is gone.
        if (!isCopy && model->definition == model->data[i])
            model->definition = face;
        former->dispose(model->data[i]);
        model->data[i] = face;
    }
    // The original definition must have the same type as the others, since the model has one type
    // for all of them.
    if (model->orgdef) {
        VN_Face *face = faceOf(model->orgdef, type);
        former->dispose(model->orgdef);
        model->orgdef = face;
    }
    // Changed only after the old curves are converted and disposed of, and before the calls below,
    // which work on a face.
    model->type = VN_MODELTYPE_FACE;
    if (isCopy) {
        // Restores the arrangement found at the start, with a definition apart from data.
        model->definition = VN_faceCopy(static_cast<VN_Face *>(model->data[0]));
        VN_modelReadjustDefinition(model);
    }
    VN_edModelChangeName(model, VN_elemdictGetNewName(vn_currentDict(), chapters::models, "face"));
    VN_updateGnFunc(node);
    VN_modelklusterListCvtToFace(model);
    VN_modelTouchGeometry(model);
}

// Adds a face beside a curve that other models move along, since it must stay a curve.
static void addFaceBeside(__VN_Model *curve)
{
    __VN_Model *model = VN_modelAllocate("face");
    // Must be set before faceOf, which fills it with the point numbers of the face.
    VN_gblIndex = VN_indexModifAllocate(curve, VN_IMODIF_IDENTITY);
    VN_Face *face = faceOf(curve->definition, curve->type);
    // Takes the map out of the global, so that later calls cannot alter it and this function is
    // the one to free it.
    int32_t *numbers = std::exchange(VN_gblIndex, nullptr);
    // The geometry is adapted to the space of the curve before the new model gets the same
    // transformation, so that the face lies where the curve does.
    vn_modelToOwnSpace(curve, VN_MODELTYPE_FACE, face);
    VN_modelAddDefinition(model, VN_MODELTYPE_FACE, face);
    VN_modelCopyTransformation(curve, model);
    vn_addNewModel(model);
    vn_copyLooks(vn_looksOf(curve), model, VN_LOOKS_MOVING);
    VN_klusterListAssignToModel(
        model, VN_modelklusterListDuplicate(curve, /*applyMatrix=*/0, /*makesElement=*/1, /*withAnim=*/1));
    VN_clusterModelUpdate(model);
    VN_modelklusterListCvtToFace(model);
    // The copied clusters still use the point numbers of the curve, so they are renumbered after
    // being assigned to the model. The map has one entry for each point of the curve, hence the
    // count comes from the curve and not from the face.
    if (numbers)
        vn_renumberPoints(model,
                          {numbers, vn_geometryKind(curve->type)->nbPoints(curve->data[0]), face, face},
                          /*withClusterElements=*/true);
    VN_indexModifFree(&numbers);
}

// Goes through the selected models and makes a face of each closed curve. A curve that serves as a
// path or in an extrusion relation is kept and gets a face beside it; others are converted in
// place. A model with a modelling relation ends the command.
void vn_createFace()
{
    // Lives until the function returns, so that the faces made from several curves belong to one
    // step of the history.
    const vn_HistoryStep step;
    int count = 0;
    for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
        __VN_Model *model = vn_modelOf(node);
        if (VN_modelHasModellingRel(model)) {
            VN_dialogRequest("This model is a result of a modelling",
                             "relation, thus it cannot be converted.", "", "Ok");
            return;
        }
        if (!isClosedCurve(model))
            continue;
        ++count;
        if (VN_splineIsPath(model) || VN_splineIsInExtRel(model))
            addFaceBeside(model);
        else
            convertToFace(node);
    }
    if (!count)
        VN_statusDisplayMessage("There is no closed curve selected", VN_SEVERITY_WARNING);
    vn_checkScene();
}

// ---- Holes

static void addHole(VN_Face *face, const __VN_Model *curve, const float toFace[4][4])
{
    // A spline face keeps its outer contour apart, so nbHoles counts just the holes. A NURBS face
    // keeps all curves in one array with the outer one at 0, and nbHoles counts that too. With two
    // holes, nbHoles is 2 for splines and 3 for NURBS.
    if (face->isSpline) {
        face->holes = static_cast<VN_Spline *>(
            VN_realloc(face->holes, unsigned(face->nbHoles + 1) * sizeof(VN_Spline)));
        // Taken after the reallocation, which may move the array. The new slot holds undefined
        // memory, so it is initialised before use.
        VN_Spline *hole = &face->holes[face->nbHoles];
        VN_splineInit(hole);
        VN_splineTransfer(static_cast<VN_Spline *>(curve->definition), hole);
        VN_splineMultiplyDefinition(hole, toFace);
    } else {
        face->nurbsCurves = static_cast<__VN_NurbsCrv *>(
            VN_realloc(face->nurbsCurves, unsigned(face->nbHoles + 1) * sizeof(__VN_NurbsCrv)));
        __VN_NurbsCrv *hole = &face->nurbsCurves[face->nbHoles];
        VN_nurbsCrvInit(hole, static_cast<__VN_NurbsCrv *>(curve->definition));
        VN_nurbsCrvApplyMatrix(hole, toFace);
    }
    // Raised last, as the old count is the index of the new slot in either array.
    ++face->nbHoles;
}

void vn_attachHole(VN_Event *event)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (list->multiSelect) {
        VN_systemNotice("To attach a hole,", "you must be in single selection mode.", "");
        return;
    }
    __VN_GrafNode *node = list->lastSelected;
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;
    if (model->type != VN_MODELTYPE_FACE)
        return vn_warnUser("A face must be selected to attach hole to it.");
    const __VN_GrafNode *picked = vn_pickCurve(static_cast<__VN_Grafport *>(event->data));
    const __VN_Model *curve = vn_modelOf(picked);
    if (!curve)
        return;
    // addHole casts the curve to the kind of the face without a test, so the types have to match
    // here.
    const bool takesSplines = static_cast<const VN_Face *>(model->definition)->isSpline;
    if (curve->type != (takesSplines ? VN_MODELTYPE_SPLINE : VN_MODELTYPE_NURBS_CURVE))
        return vn_warnUser("You MUST choose a proper type of curve.");
    if (!isClosedCurve(curve))
        return vn_warnUser("A closed curve must be selected.");

    // Leads from the space of the curve to the world and from there into the space of the face, so
    // that the hole appears where the curve is seen.
    float inverse[4][4], toFace[4][4];
    vn_worldToPlacement(model->gmat, inverse);
    VN_matrixMultiply(curve->latdep->gmat, inverse, toFace);
    vn_changeDefinitions(node,
                         [&](void *geometry) { addHole(static_cast<VN_Face *>(geometry), curve, toFace); });
    // Checked once the hole is in place. The user is warned, but the hole stays.
    if (!vn_faceCanBeFilled(static_cast<VN_Face *>(model->definition)))
        vn_warnUser("This hole creates an invalid face.");
}

// Returns a curve at the place of the hole.
static __VN_Model *curveOf(__VN_Model *model, int hole)
{
    // Hole numbers start at 1, as 0 is the outer contour. Hole 1 is therefore holes[0] in a spline
    // face, but nurbsCurves[1] in a NURBS face. The new model gets a copy, so the face can delete
    // its own curve afterwards.
    auto *face = static_cast<VN_Face *>(model->definition);
    __VN_Model *curve =
        face->isSpline
            ? VN_modelGetNode(VN_splineCopy(&face->holes[hole - 1]), VN_MODELTYPE_SPLINE, "spline")
            : VN_modelGetNode(VN_nurbsCrvCopy(&face->nurbsCurves[hole]), VN_MODELTYPE_NURBS_CURVE, "nurbs");
    vn_modelToOwnSpace(model, curve->type, curve->definition);
    VN_modelCopyTransformation(model, curve);
    return curve;
}

// The left button detaches the picked hole as a curve of its own, the middle one deletes it, and
// the right one does nothing.
void vn_detachDeleteHole(VN_Event *event)
{
    if (vn_currentGrafList()->multiSelect) {
        VN_systemNotice("To detach/delete a hole,", "you must be in single selection mode.", "");
        return;
    }
    if (event->type != VN_EVENT_VIEW || event->code == gl::RIGHTMOUSE)
        return;
    __VN_GrafNode *node = vn_pickSelectedFirst(static_cast<__VN_Grafport *>(event->data));
    __VN_Model *model = vn_modelOf(node);
    if (!model)
        return;
    // Only the contours of the selected face can be picked.
    const bool isSelected = node == vn_currentGrafList()->lastSelected;
    const int hole = isSelected && model->type == VN_MODELTYPE_FACE
                         ? VN_splineHitSub(static_cast<__VN_Grafport *>(event->data))
                         : -1;
    // Number 0 is the outer contour, which cannot be removed, and -1 means that nothing suitable
    // was hit. Both lead to the warning.
    const VN_Face *face = hole > 0 ? static_cast<const VN_Face *>(model->definition) : nullptr;
    // The highest valid number is nbHoles for splines and nbHoles - 1 for NURBS, where the outer
    // contour is included in the count.
    if (!face || hole > face->nbHoles - (face->isSpline ? 0 : 1))
        return vn_warnUser("You have to pick a hole.");

    const bool detaches = event->code == gl::LEFTMOUSE;
    VN_statusDisplayMessage(detaches ? "Hole detached" : "Hole deleted", VN_SEVERITY_MODE);
    // The curve has to be copied before the hole is deleted from the face.
    __VN_Model *curve = detaches ? curveOf(model, hole) : nullptr;
    vn_changeDefinitions(node,
                         [=](void *geometry) { VN_faceDeleteHole(static_cast<VN_Face *>(geometry), hole); });
    if (curve) {
        vn_addNewModel(curve);
        VN_flashSelected(/*highlight=*/2);
    }
}
