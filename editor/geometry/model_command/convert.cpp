// Converts the selected models: patches and NURBS surfaces to meshes, meshes to triangles, and curves to other kinds.

#include <stdio.h>

#include <algorithm>
#include <memory>
#include <string>
#include <vector>

#include "core/anim/path.h"
#include "core/construction/model_mesh.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball/metaball_triangles.h"
#include "core/deform/point_remap.h"
#include "core/deform/shape.h"
#include "core/dialog/dialog.h"
#include "core/geometry/fitting.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/patch.h"
#include "core/matter/own_looks.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/errors.h"
#include "core/system/long_work.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "dialogs/convert_curve.h"
#include "dialogs/convert_patch.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/model_command/convert_face.h"
#include "editor/model/commands.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/run_dialog.h"

// ---- Surfaces

// Relations of a surface to its extracted curves, zipped surfaces and trimmed copies
static constexpr VN_RelationType madeOfSurfaces[] = {VN_REL_EXTRACTED_CURVE, VN_REL_SURFACE_ZIP,
                                                     VN_REL_TRIM_OR_PROJECTION};

// Returns the models that are made from the surface or lie on it.
static std::vector<__VN_Model *> followersOf(__VN_Model *surface)
{
    // Models lying on the surface come first, then those tied to it by one of the relations above.
    // A model may be found in more than one way, so it is added only if it isn't in the list yet.
    std::vector<__VN_Model *> models = vn_modelsOnSurface(surface);
    for (const int relation : madeOfSurfaces)
        for (const __VN_Elem *elem : vn_relationSources(vn_currentDict(), vn_elementOf(surface),
                                                        VN_RELGR_GEOM, relation, chapters::models))
            if (__VN_Model *model = vn_modelOf(elem); !std::ranges::count(models, model))
                models.push_back(model);
    return models;
}

// Asks the user, since models that follow the surface will stop doing so. Returns false if the user keeps the surface.
static bool mayDetachFollowers(__VN_Model *surface)
{
    const std::vector<__VN_Model *> models = followersOf(surface);
    if (models.empty())
        return true;
    // Keeps the question short: five followers are shown as three names and "and 2 more".
    constexpr size_t most = 3;
    std::string names;
    for (size_t i = 0; i < std::min(models.size(), most); ++i)
        names += (i > 0 ? ", " : "") + std::string(models[i]->name);
    if (models.size() > most)
        names += " and " + std::to_string(models.size() - most) + " more";
    // The answer 0 is the first button, "Convert".
    return vn_dialogAskLoss(("These follow the form of " + std::string(surface->name) + ":").c_str(),
                            names.c_str(), "They won't any more.", "Convert", "Cancel") == 0;
}

// Converts all definitions of a model, or none. Clusters are deleted, as the points get new numbers. The joints of a
// skin keep the points that are at the places of their former ones.
template <class Make>
static bool changeKind(__VN_GrafNode *node, VN_ModelType type, Make make)
{
    __VN_Model *model = vn_modelOf(node);
    // The new geometry is collected in a separate model. As long as something can fail, the
    // original isn't touched, so returning early leaves it whole.
    const vn_ModelPtr converted(VN_modelAllocate(model->name));
    if (!converted)
        return false;
    const vn_LongWork work("Converting");
    for (int i = 0; i < model->nbdef; ++i) {
        void *made = make(vn_wholeShape(model, i));
        if (!made || !VN_modelAddDefinition(converted.get(), type, made))
            return false;
    }
    // The undeformed copy has to change its kind along with the shapes, or the model would hold
    // geometry of two kinds.
    if (model->orgdef && !(converted->orgdef = make(model->orgdef)))
        return false;
    // The old and the new points are compared by position, so this must happen while the model
    // still has its old geometry.
    std::vector<int32_t> numbers;
    if (vn_modelIsSkin(model))
        numbers = vn_numbersByPosition({nullptr, 0}, model->data[0], model->type, converted->data[0], type);

    // Saved once all conversions have succeeded and before the first change to the model.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    if (model->klusters)
        vn_warnUser("The clusters are being deleted.");
    vn_renumberClusters(model, {nullptr, 0}, /*withClusterElements=*/true);
    VN_patchRemoveFitting(model);
    for (const int relation : madeOfSurfaces) // their lines are elsewhere on another kind of surface
        vn_surfaceForgetCurve(model, relation);
    // The model gets the new geometry, and the temporary model the old one.
    VN_modelSwapGeometry(model, &converted->type, &converted->nbdef, &converted->data, &converted->orgdef);
    // The temporary model now holds the old geometry, so its definition must point there and not
    // into what the model has taken over.
    converted->definition = converted->data[0];
    // Has to wait for the swap, since the new numbers refer to the points that the model has only
    // now.
    if (vn_modelIsSkin(model))
        vn_skinRenumber(model, {numbers.data(), int32_t(numbers.size())});
    VN_updateGnFunc(node);
    vn_finishModelEdit(model);
    return true;
}

// Returns the number of points that a spline of this type needs for one segment.
static int leastPoints(VN_SplineType type)
{
    // A segment of a B-spline or cardinal spline is shaped by four neighbouring points, one of the
    // other types lies between two.
    return type == VN_SPLINETYPE_BSPLINE || type == VN_SPLINETYPE_CARDINAL ? 4 : 2;
}

// Returns false if the polygon limit is exceeded or no mesh could be made, which leads to the
// limit warning in vn_convert. A cancelled dialog, a kept surface and the way to NURBS all return
// true.
static bool convertPatch(__VN_GrafNode *node)
{
    using enum dialogs::convert_patch::Item;
    // Clicks change it directly, so the next dialog starts from the last click, even after a
    // cancel.
    static vn_Choice target = {TARGETS, 2};
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (!dialog)
        return true;
    target.show(dialog);
    const auto choose = [](__VN_Dialog *shown, int item, void *) { target.handleClick(shown, item); };
    __VN_Model *model = vn_modelOf(node);
    if (!vn_askDialog(dialog, OK, CANCEL, choose) || !mayDetachFollowers(model))
        return true;

    // Target 0 is a mesh. The limit is tested before any geometry is made.
    if (target.chosen == 0)
        return !vn_exceedsPolygonLimit(model) && changeKind(node, VN_MODELTYPE_MESH, [=](void *patch) {
            return VN_patchConvertToMesh(model, static_cast<VN_Patch *>(patch));
        });

    const auto *shown = static_cast<VN_Patch *>(model->definition);
    // Both directions must have enough points: a B-spline patch of 3 by 6 points is refused, as 3
    // is less than 4.
    if (shown->uNbPoints < leastPoints(shown->uType) || shown->vNbPoints < leastPoints(shown->vType))
        displayStatusWarning("You don't have enough points to convert.");
    else
        changeKind(node, VN_MODELTYPE_NURBS_SURFACE,
                   [](void *patch) { return VN_patchConvertToNurbsSrf(static_cast<VN_Patch *>(patch)); });
    return true;
}

// Returns false under the same conditions as convertPatch, but has no dialog, as a mesh is the
// only target.
static bool convertNurbsSurface(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!mayDetachFollowers(model))
        return true;

    // Stays valid during the whole conversion, because changeKind exchanges the geometry only
    // after the last call of the lambda.
    const auto *first = static_cast<VN_NurbsSrf *>(model->data[0]);
    return !vn_exceedsPolygonLimit(model) &&
           changeKind(node, VN_MODELTYPE_MESH, [=](void *geometry) -> VN_Mesh * {
               // A copy, since the knots may be replaced below and the model's own surface must
               // stay as it is until the swap.
               const vn_NurbsSrfPtr srf(VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(geometry)));
               if (!srf)
                   return nullptr;
               // All shapes use the knots of the first one. Knots computed from their own points would divide each
               // shape differently.
               if (first->uniformity >= VN_KNOTS_CHORD_LENGTH && srf->noPoints == first->noPoints) {
                   VN_nurbsTransferDirKnots(&first->uDir, &srf->uDir);
                   VN_nurbsTransferDirKnots(&first->vDir, &srf->vDir);
               }
               return VN_nurbsConvertToMesh(model, srf.get());
           });
}

// Copies by index, so like needs at least as many vertices as mesh, in the same order. The polygon
// normals depend on the positions and are computed anew.
static void copyPositions(VN_Mesh *mesh, const VN_Mesh *like)
{
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = like->vertices[i].position;
    VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
}

// How a polygon is divided depends on its form. All shapes of a model need the same triangles, so the first shape
// decides.
static vn_MeshPtr trianglesOf(VN_Mesh *mesh, const VN_Mesh *first)
{
    vn_MeshPtr triangles(VN_meshCopy(mesh));
    // Only a later shape with the same number of vertices can borrow the form of the first one.
    // Others are divided by their own form.
    const bool isLater = mesh != first && mesh->nbVertices == first->nbVertices;
    // The copy takes the form of the first shape, is divided in that form and then gets its own
    // positions back. A quadrilateral cut from corner 0 to 2 in the first shape is so cut there in
    // all of them.
    if (triangles && isLater)
        copyPositions(triangles.get(), first);
    if (triangles)
        VN_meshTriangulate(triangles.get());
    if (triangles && isLater)
        copyPositions(triangles.get(), mesh);
    return triangles;
}

// Returns false only if the first shape would give more than VN_nbPolMax triangles. Nothing has
// been changed then.
static bool triangulate(__VN_GrafNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (VN_meshNbTriangles(static_cast<VN_Mesh *>(model->data[0])) > VN_nbPolMax)
        return false;

    // One entry for each definition, in the order of VN_modelNextDefGet. Failed ones stay in as
    // null, or the second walk would pair the rest with the wrong meshes.
    std::vector<vn_MeshPtr> made;
    int next = 0;
    while (void *mesh = VN_modelNextDefGet(model, &next))
        made.push_back(trianglesOf(static_cast<VN_Mesh *>(mesh), static_cast<VN_Mesh *>(model->data[0])));

    // Exchange only the contents, as other records keep the addresses of the meshes.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    // Starts the walk again from the first definition.
    next = 0;
    for (const vn_MeshPtr &triangles : made) {
        auto *mesh = static_cast<VN_Mesh *>(VN_modelNextDefGet(model, &next));
        // A mesh whose copy failed keeps its polygons. For the others, the old contents move into
        // made and are freed with it.
        if (triangles)
            std::swap(*mesh, *triangles);
        vn_meshChanged(mesh);
    }
    vn_renumberPolygons(model, {nullptr, 0}); // the triangles of a polygon aren't known
    VN_modelTouchGeometry(model);
    VN_modelChangeName(model, model->name);
    return true;
}

// ---- Curves

namespace
{
// Choices for curves, which keep either their control points or their shape
struct CurveChoices {
    // These values are positions in the dialog's groups, so they must follow the order of the
    // items there. Kept points go with a basis, a kept shape with a target.
    enum { KEEP_POINTS, KEEP_SHAPE };
    enum Target { TO_LINEAR, TO_BEZIER, TO_NURBS };
    // The last of the five bases. The positions 0 to 3 before it are used directly as
    // VN_SplineType.
    enum { NURBS_BASIS = 4 };
    vn_Choice kept = {dialogs::convert_curve::WAYS, 2}, basis = {dialogs::convert_curve::BASES, 5},
              target = {dialogs::convert_curve::TARGETS, 3};

    void show(__VN_Dialog *dialog) const
    {
        kept.show(dialog);
        // The group that doesn't apply is shown without a chosen item. This is done on a copy, so
        // its real choice returns when the user switches back.
        vn_Choice none = kept.chosen == KEEP_POINTS ? target : basis;
        (kept.chosen == KEEP_POINTS ? basis : target).show(dialog);
        none.chosen = -1;
        none.show(dialog);
    }
    static void click(__VN_Dialog *dialog, int item, void *data)
    {
        auto *choices = static_cast<CurveChoices *>(data);
        // Handled first, because it decides which of the two other groups gets the click.
        choices->kept.handleClick(dialog, item);
        (choices->kept.chosen == KEEP_POINTS ? choices->basis : choices->target).handleClick(dialog, item);
        choices->show(dialog);
    }
};

// The result of a conversion: the geometry of a new model, or nothing
struct NewCurve {
    // The type must match the geometry, as convertCurve hands both to the new model.
    VN_ModelType type = VN_MODELTYPE_SPLINE;
    void *geometry = nullptr;

    NewCurve() = default;
    // The constructors convert implicitly, so a conversion can return its curve directly and the
    // pointer's type sets the model type. A null pointer means that there is no result.
    NewCurve(VN_Spline *spline) : geometry(spline) {}
    NewCurve(__VN_NurbsCrv *curve) : type(VN_MODELTYPE_NURBS_CURVE), geometry(curve) {}
};
} // namespace

static NewCurve refuseSameType()
{
    displayStatusWarning("The type is already the same");
    return {};
}

static bool hasEnough(const VN_Spline *spline, int least)
{
    // The message names one less than the minimum: for least = 4 it asks for more than 3 points.
    if (spline->nbKey < least)
        vn_printMessage(VN_SEVERITY_WARNING, "You need more than %d point(s).", least - 1);
    return spline->nbKey >= least;
}

// Changes the basis of one spline in place and adds or removes the extra end keys, so that an open
// curve still reaches its outer points.
static void setBasis(VN_Spline *spline, VN_SplineType basis)
{
    const auto skipsEndKeys = [](VN_SplineType type) { return leastPoints(type) == 4; };
    // Only keys marked by phantom may be removed later, as the others belong to the user.
    const bool hadEnds = skipsEndKeys(spline->type) && spline->phantom && !spline->closed;
    // Between B-spline and cardinal nothing is added, since both types need the extra keys.
    const bool getsEnds = skipsEndKeys(basis) && !skipsEndKeys(spline->type) && !spline->closed;

    // Models on the path ignore the keys beyond its ends, so they aren't notified when these keys are added or removed.
    const int32_t path = spline->path;
    // Zero during the edits, and restored once the keys are final.
    spline->path = 0;
    spline->type = basis; // set before the edits, which move the end keys of the other types
    if (hadEnds && !skipsEndKeys(basis)) {
        spline->phantom = 0;
        // Removes both extra keys: 7 keys become 5.
        VN_splineDeletePoint(spline, spline->nbKey - 1);
        VN_splineDeletePoint(spline, /*index=*/0);
    }
    if (getsEnds) {
        // One key before the first and one after the last: 5 keys become 7. The flag set below
        // lets a later change remove them again.
        VN_splineAddPoint(spline, /*index=*/0, &VN_origin);
        VN_splineAddPoint(spline, spline->nbKey, &VN_origin);
        spline->phantom = 1;
    }
    if (basis == VN_SPLINETYPE_CARDINAL)
        spline->tension = 0.5f;
    // Straight segments need no points in between, curved ones are drawn in ten steps.
    spline->step = basis == VN_SPLINETYPE_LINEAR ? 1 : 10;
    spline->path = path;
    VN_splineUpdateMatrix(spline);
    VN_splineTouch(spline);
    // The path is looked up only now, with its number restored and the new curve in place, so that
    // its keys are matched to the final form.
    if (fcurve *rider = path ? VN_findPathFcurveOwner(spline) : nullptr)
        VN_updateFcurvePathKeys(rider, spline);
}

static void changeBasis(__VN_GrafNode *node, VN_SplineType basis)
{
    __VN_Model *model = vn_modelOf(node);
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    // Starts with each key mapped to itself. The table then follows the keys that setBasis adds or
    // removes, and is applied to the model's records below.
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
    int next = 0;
    // The first definition is changed on its own, with the table active. All shapes get the same
    // edits, so recording the later ones too would shift the numbers several times.
    setBasis(static_cast<VN_Spline *>(VN_modelNextDefGet(model, &next)), basis);
    {
        const vn_IgnoreIndexTables ignored;
        while (void *spline = VN_modelNextDefGet(model, &next))
            setBasis(static_cast<VN_Spline *>(spline), basis);
    }
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    vn_finishModelEdit(model);
}

// Works on a copy of the displayed curve and returns new geometry. Keeping the points with a
// spline basis is the exception: it changes the model itself and returns nothing.
static NewCurve convertSpline(__VN_GrafNode *node, VN_Spline *spline, const CurveChoices &choices, int steps,
                              float tolerance)
{
    const bool isLinear = spline->type == VN_SPLINETYPE_LINEAR;
    if (choices.kept.chosen == CurveChoices::KEEP_POINTS) {
        if (choices.basis.chosen == CurveChoices::NURBS_BASIS) {
            // A Bezier spline needs four keys here, although two are enough for a segment in
            // leastPoints.
            const int least = spline->type == VN_SPLINETYPE_BEZIER ? 4 : leastPoints(spline->type);
            return hasEnough(spline, least) ? VN_spline2NurbsCrvKeepCP(spline) : NewCurve();
        }
        changeBasis(node, VN_SplineType(choices.basis.chosen));
        return {};
    }

    switch (choices.target.chosen) {
    case CurveChoices::TO_LINEAR:
        if (isLinear)
            return refuseSameType();
        // Without a positive number of steps there is no result, and no message either.
        return steps > 0 ? VN_splineConvertToLinear(spline, VN_LINEAR_BY_STEPS, steps) : NewCurve();
    case CurveChoices::TO_BEZIER:
        if (spline->type == VN_SPLINETYPE_BEZIER)
            return refuseSameType();
        // A linear spline has only corners, so a curve is fitted to them within the tolerance. The
        // other types are converted directly.
        return isLinear ? VN_fitCurve(spline, /*angle=*/1.007, double(tolerance))
                        : VN_splineConvertToBezier(spline);
    default:
        return hasEnough(spline, leastPoints(spline->type)) ? VN_spline2NurbsCrvKeepCurve(spline)
                                                            : NewCurve();
    }
}

static NewCurve convertNurbsCurve(const __VN_NurbsCrv *curve, const CurveChoices &choices, int steps)
{
    if (choices.kept.chosen == CurveChoices::KEEP_POINTS)
        return choices.basis.chosen == CurveChoices::NURBS_BASIS
                   ? refuseSameType()
                   : VN_nurbsCrv2SplineKeepCP(curve, VN_SplineType(choices.basis.chosen));

    if (choices.target.chosen == CurveChoices::TO_NURBS)
        return refuseSameType();
    if (choices.target.chosen == CurveChoices::TO_BEZIER)
        return VN_nurbsCrvConvertToBezier(curve);
    // Order 2 means degree 1, so the curve already consists of straight lines.
    if (curve->dir.order == 2) {
        displayStatusWarning("Already a LINEAR curve.");
        return {};
    }
    // The number of steps is a field of the curve, so it is set on a copy. Without positive steps
    // no copy is made, and the function ends without a result.
    const vn_NurbsCrvPtr sampled(steps > 0 ? VN_nurbsCrvCopy(curve) : nullptr);
    if (!sampled)
        return {};
    sampled->noStep = steps;
    return VN_nurbsCrvConvertToLinear(sampled.get());
}

// Returns the new model beside the curve; null: there is none.
static __VN_GrafNode *convertCurve(__VN_GrafNode *node)
{
    using enum dialogs::convert_curve::Item;
    // Kept for the next time. The clicks work on it directly, so changes made before a cancel
    // remain as well.
    static CurveChoices choices;
    __VN_Dialog *dialog = VN_dialogOpen(DIALOG);
    if (dialog)
        choices.show(dialog);
    if (!vn_askDialog(dialog, OK, CANCEL, CurveChoices::click, &choices))
        return nullptr;

    __VN_Model *model = vn_modelOf(node);
    // The copy is freed by the dispose function of its own kind, whichever way the function ends.
    const std::unique_ptr<void, void (*)(void *)> shown(vn_modelShownCopy(model),
                                                        vn_geometryKind(model->type)->dispose);
    if (!shown)
        return nullptr;
    const int steps = std::min(VN_getTexedLong(dialog, STEPS), int(INT16_MAX));
    const NewCurve made = model->type == VN_MODELTYPE_SPLINE
                              ? convertSpline(node, static_cast<VN_Spline *>(shown.get()), choices, steps,
                                              VN_getTexedFloat(dialog, TOLERANCE))
                              : convertNurbsCurve(static_cast<__VN_NurbsCrv *>(shown.get()), choices, steps);
    __VN_Model *converted =
        made.geometry
            ? VN_modelGetNode(made.geometry, made.type, made.type == VN_MODELTYPE_SPLINE ? "spline" : "nurbs")
            : nullptr;
    if (!converted)
        return nullptr;
    VN_modelCopyTransformation(model, converted);
    // Added unselected, since vn_convert is still going through the selected models. It selects
    // the new ones at its end.
    __VN_GrafNode *freshNode =
        VN_graflistAddData(vn_currentGrafList(), converted, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    vn_copyLooks(vn_looksOf(model), converted, VN_LOOKS_MOVING);
    return freshNode;
}

// ---- The command

static void checkShapes(__VN_Model *model)
{
    // A single shape has nothing to disagree with. Shape animation needs the same number of points
    // in all shapes, so a mismatch is reported, but the conversion stays.
    if (model->nbdef < 2 || VN_shapeanimCheckTopoValidity(model))
        return;
    const std::string line = "Conversion of model " + std::string(model->name) + " lead to invalid";
    VN_systemNotice(line.c_str(), "shapes (variable no. of vertices). Shape",
                    "animation will not update as expected.");
}

void vn_convert()
{
    bool isTooMuch = false;
    std::vector<__VN_GrafNode *> added;
    {
        // Spans the whole loop, and ends before the limit warning and the change of selection.
        const vn_HistoryStep step;
        for (__VN_GrafNode *node : vn_selectedModels(VN_WALK_ALL)) {
            __VN_Model *model = vn_modelOf(node);
            if (VN_modelHasModellingRel(model)) {
                VN_systemNotice("This model is a result of a modelling",
                                "relation, thus it cannot be converted.", "");
                continue;
            }
            // The conversions read data[0] without a test, so models without a definition must not
            // reach them.
            if (!model->nbdef)
                continue;
            if (model->type == VN_MODELTYPE_SPLINE || model->type == VN_MODELTYPE_NURBS_CURVE) {
                if (__VN_GrafNode *curve = convertCurve(node))
                    added.push_back(curve);
            } else if (model->type == VN_MODELTYPE_FACE) {
                if (model->nbdef > 1) {
                    VN_systemNotice("You have defined shape keys for this face.",
                                    "Because of that, you can't convert it.", "");
                    continue;
                }
                if (__VN_GrafNode *face = vn_convertFace(model))
                    added.push_back(face);
            } else if (model->type == VN_MODELTYPE_MESH) {
                const vn_LongWork work("Triangulating");
                // The call is made even if isTooMuch is already true, so one model over the limit
                // doesn't keep later ones from being converted.
                isTooMuch |= !triangulate(node);
            } else if (model->type == VN_MODELTYPE_PATCH) {
                isTooMuch |= !convertPatch(node);
            } else if (model->type == VN_MODELTYPE_NURBS_SURFACE) {
                isTooMuch |= !convertNurbsSurface(node);
            }
            checkShapes(model);
        }
    }
    // Shown once after the loop, however many models were refused.
    if (isTooMuch)
        VN_maxNbPolWarning();
    // Only curves and faces can add models here. Meshes, patches and NURBS surfaces are changed in
    // place.
    vn_selectOnlyMade(added);
    vn_checkScene();
}

// ---- Metaballs

void vn_convertMeta2Mesh()
{
    const vn_LongWork work("Converting");
    // With create = 0, no system is made just to be converted, and the function ends without a
    // model.
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/0);
    VN_Mesh *mesh = system ? VN_meta2Mesh(system) : nullptr;
    if (!mesh)
        return;
    __VN_Model *model = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "fromMeta");
    // Gives the mesh the placement of the system's owner, whose looks it also gets below.
    VN_modelCopyTransformation(system->owner, model);
    vn_addNewModel(model);
    vn_copyLooks(vn_looksOf(system->owner), model, VN_LOOKS_MOVING);
    vn_checkScene();
}
