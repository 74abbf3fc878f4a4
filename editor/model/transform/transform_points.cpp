// Scales, rotates and translates tagged points and selected polygons of the selected models, and marked keys of
// f-curves. The points of an active lattice replace those of its model.

#include <algorithm>
#include <span>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/construction/model_mesh.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/proportion.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/kinematics/constraint.h"
#include "core/model/control_points.h"
#include "core/model/edited_models.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/history/moved_points.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/model/transform/objects.h"
#include "core/model/view.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/model/transform.h"
#include "editor/model/transform/objects.h"
#include "editor/model/transform/step.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// ---- The change of a point, in the space of its model ----

namespace
{
// Holds how a point changes in one pass. Scaling, rotation and relative moves use matrix. Moves to
// a place set typed instead and go through the axes shown in the panel and back. changeOf fills it
// anew for each pass, and typed points to the pass, so the change must not outlive it.
struct PointChange {
    float matrix[4][4];
    bool moves = false; // handles and the like move by the same distance

    // For typed positions: sets one axis in the space that the user chose.
    const ObjectTransform *typed = nullptr;
    // Set only together with typed: the first leads from the model's space to the shown axes, the
    // second back.
    float toShown[4][4], fromShown[4][4];

    VN_Vector operator()(VN_Vector point) const
    {
        if (!typed) {
            VN_vectorMultiplyMatrix(&point, matrix, &point, /*count=*/1);
            return point;
        }
        // valueFrom keeps the axes that weren't typed: with X typed, a point shown at (1, 2, 3)
        // keeps its 2 and 3. For an absolute move without typed numbers it returns the same value
        // for each point, so the tagged points meet in one place.
        VN_vectorMultiplyMatrix(&point, toShown, &point, /*count=*/1);
        point = typed->valueFrom(point);
        VN_vectorMultiplyMatrix(&point, fromShown, &point, /*count=*/1);
        return point;
    }
};
} // namespace

static void setTranslation(float matrix[4][4], const VN_Vector &to)
{
    // Positions are row vectors, so the translation is in the fourth row.
    matrix[3][0] = to.x;
    matrix[3][1] = to.y;
    matrix[3][2] = to.z;
}

static VN_Vector offsetInModel(const ObjectTransform &pass, const __VN_Model *model)
{
    // Expresses the offset of the pass in the model's own axes. The translation is removed from
    // gmat first, because an offset has only direction and length. The inverse starts as the
    // identity, so that it holds usable numbers if the inversion writes none.
    float directions[4][4], inverse[4][4];
    VN_matrixCopy(model->gmat, directions);
    setTranslation(directions, {});
    VN_matrixCopy(VN_identite, inverse);
    VN_matrixInverse(directions, inverse);
    return VN_matrixTranslationReferTag(model->father, pass.value, inverse, /*keepTranslation=*/0);
}

// Points have no scaling and no angles of their own, so typed values start from 1 and 0.
static VN_Vector factorsOrAngles(const ObjectTransform &pass)
{
    return pass.valueFrom(pass.kind == SCALING ? VN_Vector{1, 1, 1} : VN_Vector{});
}

// For mouse input the change covers only this pass and is applied to the present positions, so
// passes build on each other: two steps with a factor of 1.1 scale by 1.21 in all.
static PointChange changeOf(const ObjectTransform &pass, const __VN_Model *model)
{
    PointChange change;
    VN_matrixCopy(VN_identite, change.matrix);
    if (pass.kind == SCALING) {
        const VN_Vector factors = factorsOrAngles(pass);
        change.matrix[0][0] = factors.x;
        change.matrix[1][1] = factors.y;
        change.matrix[2][2] = factors.z;
    } else if (pass.kind == ROTATION) {
        const VN_Vector angles = factorsOrAngles(pass);
        VN_matrixRotationReferTag(pass.view, &angles, model->gmat, change.matrix);
    } else {
        change.moves = true;
        if (!pass.absolute && !pass.typed) {
            setTranslation(change.matrix, offsetInModel(pass, model));
        } else {
            // Tagged points may need different offsets to reach the wanted place, so one matrix
            // can't describe the move, and the shown axes are handed on instead.
            change.typed = &pass;
            vn_matrixToShownAxes(model, change.toShown);
            VN_matrixCopy(VN_identite, change.fromShown);
            VN_matrixInverse(change.toShown, change.fromShown);
        }
    }
    return change;
}

// ---- Tagged points ----

static void changeTagged(void *geometry, VN_ModelType type, const PointChange &change)
{
    vn_PointRun points;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &points); ++runIndex) {
        VN_Spline *spline = vn_splineOfRun(geometry, type, runIndex);
        for (int i = 0; i < points.count; ++i) {
            if (!vn_isTagged(points, i))
                continue;
            const VN_Vector from = vn_readPosition(points, i), to = change(from);
            vn_writePosition(points, i, to);
            if (!spline)
                continue;
            // In a move, handles shift by the same offset as their key and the curve keeps its
            // shape there; setting the handles to the typed place as well would flatten it.
            // Scaling and rotation act on them as on points.
            for (VN_Vector *handle : {&spline->keys[i].inHandle, &spline->keys[i].outHandle})
                *handle = change.moves ? *handle + (to - from) : change(*handle);
        }
    }
}

// ---- One model ----

namespace
{
// Lives through the whole drag. The around pointer leads into an array that transformParts owns
// and frees after the last pass. The vertex numbers in tagged are kept from the first pass that
// needs them, so the tags aren't searched at each step.
struct EditedModel {
    __VN_GrafNode *node;
    __VN_Model *model;
    VN_ProporTag *around;   // proportional editing of the points around the tagged ones, or null
    vn_Numbers tagged = {}; // vertices of a mesh, gathered when first needed
};
} // namespace

static void changeLattice(const ObjectTransform &pass, __VN_Model *model, VN_Lattice *lattice, bool branch)
{
    const PointChange change = changeOf(pass, model);
    // Tagged points are scaled and turned around the middle of the lattice's box: in a box from 0
    // to 4, a point at 3 scaled by 2 goes to (3 - 2) * 2 + 2 = 4. A move uses no centre, because a
    // typed place refers to the true coordinates.
    const VN_Vector centre =
        pass.kind == TRANSLATION ? VN_Vector{} : 0.5f * (lattice->boxMin + lattice->boxMax);
    const int count = int(lattice->nx) * lattice->ny * lattice->nz;
    for (int i = 0; i < count; ++i)
        if (lattice->flags[i] & VN_POINT_TAGGED) {
            lattice->points[i] = change(lattice->points[i] - centre) + centre;
            lattice->flags[i] |= VN_POINT_SET;
        }
    VN_latticeTouch(model, branch);
}

// Moves the tagged points to their typed places, and those around them by shares of the mean way.
static void changeAroundTyped(const ObjectTransform &pass, const EditedModel &edited, void *geometry)
{
    // Needs the geometry at its saved positions, as changeAround has just left it. The difference
    // between present and saved is then the way of each tagged point.
    const VN_ProporTag &tag = *edited.around;
    const VN_ModelType type = edited.model->type;
    changeTagged(geometry, type, changeOf(pass, edited.model));

    VN_Vector offset = {};
    int count = 0;
    // There is one record for each point over all runs, so the pointer advances without a reset at
    // a new run.
    VN_Proportion *record = tag.proportion;
    vn_PointRun present, saved;
    for (int runIndex = 0; vn_pointRun(geometry, type, runIndex, &present); ++runIndex) {
        vn_pointRun(tag.saved, type, runIndex, &saved);
        for (int i = 0; i < present.count; ++i, ++record) {
            const bool isTagged = vn_isTagged(present, i);
            if (isTagged) {
                offset += vn_readPosition(present, i) - vn_readPosition(saved, i);
                ++count;
            }
            // Records of tagged points are cleared because these points are already in place and
            // must not get a share on top.
            if (isTagged || record->flags != VN_PROPORTION_FOLLOWS) // keys that mirror others stay
                record->flags = 0;
        }
    }
    // If two tagged points moved by 2 and 4 along an axis, the points around them get shares of 3.
    VN_applyProportion(tag.proportion, type, geometry, {}, offset * (1 / float(count)));
}

// Moves the points around the tagged ones from their original positions, each by its share of the total change.
static void changeAround(const ObjectTransform &pass, const EditedModel &edited, void *geometry)
{
    VN_ProporTag &tag = *edited.around;
    __VN_Model *model = edited.model;
    // Each pass restores the saved positions and applies the total again, so rounding doesn't
    // build up during a long drag.
    vn_geometryKind(model->type)->transferPoints(tag.saved, geometry);
    if (pass.kind == SCALING) {
        const VN_Vector change = factorsOrAngles(pass);
        // Factors multiply: after 1.5 and 1.2 the total is 1.8, starting from the 1 set in
        // transformParts.
        tag.total = {tag.total.x * change.x, tag.total.y * change.y, tag.total.z * change.z};
        VN_applyProportionScl(tag.proportion, model->type, geometry, tag.total);
    } else if (pass.kind == ROTATION) {
        tag.total += factorsOrAngles(pass);
        VN_applyProportionRot(pass.view, tag.proportion, model->type, geometry, tag.total, model->gmat);
    } else if (pass.typed) {
        changeAroundTyped(pass, edited, geometry);
    } else {
        tag.total += offsetInModel(pass, model);
        VN_applyProportion(tag.proportion, model->type, geometry, {}, tag.total);
    }
    if (model->type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        vn_meshChanged(mesh);
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
    }
}

static void changeMesh(const ObjectTransform &pass, EditedModel &edited, VN_Mesh *mesh)
{
    if (pass.first)
        // An extrusion leaves its polygons marked until their first move.
        VN_meshUpdateTagged(mesh);
    if (!edited.tagged)
        edited.tagged = vn_meshTaggedVertices(mesh);
    const std::span<const int32_t> tagged(*edited.tagged);
    const PointChange change = changeOf(pass, edited.model);
    std::vector<VN_Vector, VN_LargeAllocator<VN_Vector>> positions(tagged.size());
    // Batches of 16384 vertices may run in parallel: each writes its own positions and only reads
    // the mesh and the change. The mesh is changed afterwards, in one call.
    VN_parallelFor(int64_t(positions.size()), /*batchSize=*/1 << 14, [&](int64_t first, int64_t last) {
        for (auto i = size_t(first); i < size_t(last); ++i)
            positions[i] = change(mesh->vertices[tagged[i]].position);
    });
    vn_meshMoveVertices(mesh, tagged, positions);
    vn_meshPointsMoved(edited.model);
}

// Chooses the way for one model: an active lattice comes first, then a mesh without proportional
// editing, then points that take others along, and last the remaining tagged points. The lattice
// replaces the model's own points, so nothing after it may run.
static void changePoints(const ObjectTransform &pass, EditedModel &edited)
{
    __VN_Model *model = edited.model;
    int branch = 0;
    if (VN_Lattice *lattice = VN_modelLattice(model, &branch))
        return changeLattice(pass, model, lattice, branch);
    void *geometry = vn_editedGeometry(model);
    if (!geometry || VN_isLatticeDeformed(model) || VN_quickStretchActive(model))
        return;

    // Proportional editing covers relative changes and typed places. It leaves out an absolute
    // move without typed numbers, which puts the tagged points in one place and doesn't touch the
    // others.
    const bool toPlace = pass.kind == TRANSLATION && (pass.typed || pass.absolute),
               movesOthers = edited.around && edited.around->active && (!toPlace || pass.typed);
    if (model->type == VN_MODELTYPE_MESH && !movesOthers)
        return changeMesh(pass, edited, static_cast<VN_Mesh *>(geometry));
    if (movesOthers)
        changeAround(pass, edited, geometry);
    else
        changeTagged(geometry, model->type, changeOf(pass, model));
    vn_editedPointsMoved(geometry, model->type);
    // Only a relative move has a single offset to propagate; typed and absolute places give each
    // point its own.
    if (pass.constrains && pass.kind == TRANSLATION && !toPlace && model->type == VN_MODELTYPE_SPLINE) {
        const VN_Vector offset = offsetInModel(pass, model);
        VN_symmetrySplinePropagate(model, &offset);
    }
    VN_modelTouchGeometry(model);
}

// Reads pass.value directly, which works because VN_polyTransform passes no typed numbers.
// hasSelectedPolygons lets only meshes come here, so the cast needs no test.
static void changePolygons(const ObjectTransform &pass, const EditedModel &edited)
{
    __VN_Model *model = edited.model;
    auto *mesh = static_cast<VN_Mesh *>(vn_editedGeometry(model));
    if (VN_isLatticeDeformed(model) || VN_quickStretchActive(model))
        return;
    // VN_PolygonMove counts the kinds in the opposite order.
    VN_meshTransformSelectedPolygons(mesh, model, int(VN_POLYGON_SCALING) - pass.kind, pass.value, pass.view,
                                     VN_identite);
    vn_meshPointsMoved(model);
}

// ---- The commands ----

static void saveVertices(const EditedModel &edited, bool polygons)
{
    // With proportional editing other points move too, so the tagged vertices aren't enough, and
    // an empty list is passed on instead, as for models that aren't meshes.
    auto *mesh = edited.model->type == VN_MODELTYPE_MESH && !edited.around
                     ? static_cast<VN_Mesh *>(vn_editedGeometry(edited.model))
                     : nullptr;
    if (mesh && !polygons)
        return (void)vn_modelSaveHistoryVertices(edited.node, *vn_meshTaggedVertices(mesh));
    std::vector<int32_t> vertices;
    // The number of a vertex is its distance from the start of the array: a pointer to vertices +
    // 7 gives 7.
    for (const __VN_MeshListNode *entry = mesh ? mesh->vertexList : nullptr; entry; entry = entry->next)
        vertices.push_back(int32_t(static_cast<const VN_Vertex *>(entry->data) - mesh->vertices));
    vn_modelSaveHistoryVertices(edited.node, vertices);
}

static void save(const std::vector<EditedModel> &models, bool polygons, bool movesOthers)
{
    const int opened = VN_historyOpenCluster();
    // movesOthers is the constrains flag of the pass: constraints may move more than the tagged
    // vertices, so vn_savePointsForUndo is used then, as for a lattice.
    for (const EditedModel &edited : models)
        if (movesOthers || VN_modelLattice(edited.model, nullptr))
            vn_savePointsForUndo(edited.node);
        else
            saveVertices(edited, polygons);
    if (opened)
        VN_historyCloseCluster();
}

static void tellNothingTagged()
{
    VN_statusDisplayMessage("There are no tagged points...", VN_SEVERITY_WARNING);
}

static bool hasMarkedKey(const fcurve *curve)
{
    return std::any_of(curve->keys, curve->keys + curve->nbKeys,
                       [](const VN_Fcvkey &key) { return key.tag; });
}

static bool hasSelectedPolygons(__VN_Model *model)
{
    auto *mesh =
        model->type == VN_MODELTYPE_MESH ? static_cast<VN_Mesh *>(vn_editedGeometry(model)) : nullptr;
    if (mesh)
        VN_meshUpdatePolygonLists(mesh);
    return mesh && mesh->polygonList;
}

// Collects the models and curves that take part, runs the passes on them and finishes their
// geometry. Tagged points or selected polygons don't suffice: the object itself must be selected
// and visible.
static void transformParts(ObjectTransform pass, bool polygons)
{
    const VN_GrafList *list = pass.view && pass.view->camera ? vn_viewGrafList(pass.view) : nullptr;
    if (!list || vn_transformInSchematic(pass.view, pass.kind == TRANSLATION) || vn_refusesRotation(pass))
        return;

    const vn_MeshMarksStay marksStay;
    std::vector<EditedModel> models;
    std::vector<fcurve *> curves;
    bool stretched = false, otherKind = false;
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (!vn_isChosen(node))
            continue;
        __VN_Model *model = vn_modelOf(node);
        if (model && (polygons ? hasSelectedPolygons(model) : VN_objectIsTagged(model) != 0)) {
            models.push_back({node, model, /*around=*/nullptr});
            stretched |= VN_quickStretchActive(model) != 0;
        } else if (model) {
            otherKind |= model->type != VN_MODELTYPE_MESH;
        } else if (!polygons && node->type == VN_GRAF_FCURVE && hasMarkedKey(vn_curveOf(node))) {
            curves.push_back(vn_curveOf(node));
        }
    }
    if (stretched)
        VN_statusDisplayMessage("Deactivate QStretch in the dope sheet first.", VN_SEVERITY_WARNING);
    if (polygons && models.empty() && otherKind)
        VN_displayStatus("Only meshes have polygons that can be transformed.");
    if (models.empty() && curves.empty())
        return polygons ? void() : tellNothingTagged();

    pass.constrains = VN_getConstraintUpdateList(VN_RELGR_GEOM, /*camera=*/0);
    // One tag for each model, or none if proportional editing is off or polygons are moved.
    // Without the array, around stays null and only the tagged points move.
    const int nbAround = VN_editProp && !polygons ? int(models.size()) : 0;
    VN_ProporTag *around = VN_propTagAllocate(nbAround);
    for (int i = 0; around && i < nbAround; ++i) {
        VN_propTagInit(models[size_t(i)].model, around, i);
        models[size_t(i)].around = &around[i];
        // Totals of factors start at 1; from 0 each product would stay 0.
        if (pass.kind == SCALING)
            around[i].total = {1, 1, 1};
    }
    const int all = vn_isShownElsewhere(list) || pass.constrains ? VN_REFRESH_ALL : 0;

    vn_runPasses(
        pass, [&] { save(models, polygons, pass.constrains); },
        [&] {
            for (EditedModel &edited : models)
                polygons ? changePolygons(pass, edited) : changePoints(pass, edited);
            const VN_Vector value = pass.typed ? *pass.typed : pass.value;
            for (fcurve *curve : curves)
                pass.kind == SCALING ? vn_scaleKeys(curve, value, /*markedOnly=*/true)
                                     : vn_moveKeys(curve, value, /*markedOnly=*/true);
            // Constraints run after all models and curves have changed and before the drawing.
            // Only a move hands its offset on; the other kinds pass the origin.
            if (pass.constrains)
                VN_sceneConstrUpdate(VN_CNSMODE_TAG_SCALING + int(pass.kind),
                                     float(VN_frameCurrent) / VN_frameRate,
                                     pass.kind == TRANSLATION ? &pass.value : &VN_origin);
            vn_refreshForStep(VN_REFRESH_GHOSTED | all);
        });
    // Has to stay above the return below, or a cancelled drag would leak the tags. From here on,
    // the around pointers must not be used.
    vn_propTagsFree(&around, nbAround);
    if (pass.first)
        return;

    for (const EditedModel &edited : models)
        vn_pointsSettled(edited.model, /*ofLattice=*/VN_modelLattice(edited.model, nullptr) != nullptr);
    if (!curves.empty())
        vn_evaluatePresentFrame(); // the objects follow their changed keys
    gl::winset(VN_sysid);
    vn_checkScene();
}

void VN_tagScal(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    transformParts({.view = view, .kind = SCALING, .group = group, .centre = 0, .typed = typed, .op = op},
                   /*polygons=*/false);
}

void VN_tagRot(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    transformParts({.view = view, .kind = ROTATION, .group = group, .centre = 0, .typed = typed, .op = op},
                   /*polygons=*/false);
}

void VN_tagTrans(__VN_Grafport *view, int group, const VN_Vector *typed, char op)
{
    transformParts({.view = view, .kind = TRANSLATION, .group = group, .centre = 0, .typed = typed, .op = op},
                   /*polygons=*/false);
}

void VN_polyTransform(__VN_Grafport *view, int group, int kind)
{
    // Any kind other than translation or rotation is taken as scaling.
    const TransformKind which = kind == VN_POLYGON_TRANSLATION ? TRANSLATION
                                : kind == VN_POLYGON_ROTATION  ? ROTATION
                                                               : SCALING;
    transformParts({.view = view, .kind = which, .group = group, .centre = 0, .typed = nullptr, .op = '\0'},
                   /*polygons=*/true);
}
