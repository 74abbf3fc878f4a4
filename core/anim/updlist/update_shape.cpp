// Shapes, clusters and the constraint of clusters move the points of a model.

#include <algorithm>

#include "core/anim/element_anim.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/current_scene.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/vector_operators.h"
#include "core/ui/status.h"

// --- shapes

namespace
{
struct ShapeKind {
    VN_ModelType type;
    void (*linear)(void *a, void *b, float t, void *result);
    void (*cardinal)(void *const keys[4], float t, void *result);
    void (*weighted)(__VN_Model *model, VN_UpdNode *node, float time);
};

template <class Record, auto Linear, auto Cardinal, auto Weighted>
constexpr ShapeKind shapeKind(VN_ModelType type)
{
    return {type,
            [](void *a, void *b, float t, void *result) {
                Linear(static_cast<Record *>(a), static_cast<Record *>(b), t, static_cast<Record *>(result));
            },
            [](void *const keys[4], float t, void *result) {
                Cardinal(static_cast<Record *>(keys[0]), static_cast<Record *>(keys[1]),
                         static_cast<Record *>(keys[2]), static_cast<Record *>(keys[3]), t,
                         static_cast<Record *>(result));
            },
            Weighted};
}

constexpr ShapeKind shapeKinds[] = {
    shapeKind<VN_Mesh, vn_meshInterpolate, vn_meshCardinalInterpolate, vn_meshWeightInterpolate>(
        VN_MODELTYPE_MESH),
    shapeKind<VN_Patch, vn_patchInterpolate, vn_patchCardinalInterpolate, vn_patchWeightInterpolate>(
        VN_MODELTYPE_PATCH),
    shapeKind<VN_Face, vn_faceInterpolate, vn_faceCardinalInterpolate, vn_faceWeightInterpolate>(
        VN_MODELTYPE_FACE),
    shapeKind<VN_Spline, vn_splineInterpolate, vn_splineCardinalInterpolate, vn_splineWeightInterpolate>(
        VN_MODELTYPE_SPLINE),
    shapeKind<__VN_NurbsCrv, vn_nurbsCrvInterpolate, vn_nurbsCrvCardinalInterpolate,
              vn_nurbsCrvWeightInterpolate>(VN_MODELTYPE_NURBS_CURVE),
    shapeKind<VN_NurbsSrf, vn_nurbsSrfInterpolate, vn_nurbsSrfCardinalInterpolate,
              vn_nurbsSrfWeightInterpolate>(VN_MODELTYPE_NURBS_SURFACE),
};
} // namespace

// Shape k, from 1, is shown at the value k - 1.
static void interpolate(const ShapeKind &kind, __VN_Model *model, float value)
{
    const int last = model->nbdef - 1, whole = int(std::clamp(value, -1e6f, 1e6f));
    const int from = std::clamp(whole + 1, 1, last), to = std::clamp(whole + 2, 1, last);
    void **shapes = model->data;
    if (model->shapeInterp == VN_SHAPES_LINEAR) {
        kind.linear(shapes[from], shapes[to], value - float(whole), shapes[0]);
        return;
    }

    void *const keys[] = {shapes[std::max(from - 1, 1)], shapes[from], shapes[to],
                          shapes[std::min(to + 1, last)]};
    kind.cardinal(keys, value - float(whole), shapes[0]);
}

static void blend(VN_UpdNode *node, __VN_Model *model, float value, float time)
{
    const bool nurbs = model->type == VN_MODELTYPE_NURBS_CURVE || model->type == VN_MODELTYPE_NURBS_SURFACE;
    const auto *kind = std::find_if(std::begin(shapeKinds), std::end(shapeKinds),
                                    [=](const ShapeKind &k) { return k.type == model->type; });
    if (kind == std::end(shapeKinds))
        VN_statusDisplayMessage("animShapeUpdate: Unknown object type!", VN_SEVERITY_STATUS);
    else if (model->shapeInterp == VN_SHAPES_WEIGHTED)
        kind->weighted(model, node, time);
    else if (model->shapeInterp == VN_SHAPES_LINEAR || model->shapeInterp == VN_SHAPES_CARDINAL)
        interpolate(*kind, model, value);
    else if (nurbs)
        VN_statusDisplayMessage("Unknown shape interpolation type!", VN_SEVERITY_STATUS);
}

static void tellEffects(__VN_Model *model)
{
    if (model->nbCus > 0)
        VN_cusTransferToDefinition(model, 0);
}

void animShapeUpdate(VN_UpdNode *node, float time)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    if (!model || !model->data || model->nbdef < 2)
        return;

    model->curdef = 0;
    if (std::find(model->data, model->data + model->nbdef, model->definition) != model->data + model->nbdef)
        model->definition = model->data[0];

    float value = 0;
    if (model->shapeInterp != VN_SHAPES_WEIGHTED) {
        __VN_Elem *shapes = VN_edGetElemFromShape(model, nullptr);
        fcurve *fcv = shapes ? VN_edFindFcv(shapes, VN_RELGR_PARAM, VN_ATTR_SHAPE_INTERPOLATION) : nullptr;
        if (!fcv)
            return;
        value = vn_drivenValue(fcv, time);
    }
    blend(node, model, value, time);
    VN_modelTouchDefinition(model);
    tellEffects(model);
}

// --- clusters

namespace
{
// What moves the points of one model. `rest`, in the functions below, is the geometry that offsets start from, or
// null
struct ClusterPass {
    VN_UpdNode *node;
    kluster *list;
    int mode;
    float time;
};
} // namespace

static bool moveMesh(const ClusterPass &pass, VN_Mesh *mesh, VN_Mesh *rest)
{
    bool changed = false;
    for (int i = 0; i < mesh->nbVertices; ++i)
        changed |= vn_clusterMeshInterpolate(rest, i, pass.list, pass.mode, pass.time, 1,
                                             &mesh->vertices[i].position, pass.node) != 0;
    if (changed) {
        VN_meshComputesPolygonNormal(mesh, -1);
        VN_meshComputeHardEdge(mesh, -1);
        VN_meshComputesVertexNormal(mesh, -1);
    }
    return changed;
}

static bool movePatch(const ClusterPass &pass, VN_Patch *patch, VN_Patch *rest)
{
    bool changed = false;
    for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i) {
        VN_Vector point;
        if (!vn_clusterPatchInterpolate(rest, i, pass.list, pass.mode, pass.time, 1, &point, pass.node))
            continue;
        patch->points[i] = {point.x, point.y, point.z, patch->points[i].w};
        changed = true;
    }
    if (changed)
        VN_patchComputeSurface(patch, 0);
    return changed;
}

// `moved(key, out)` answers whether a cluster holds the key.
template <class Moved>
static bool moveKeys(VN_Spline *spline, Moved moved)
{
    bool changed = false;
    for (int i = 0; i < spline->nbKey; ++i) {
        VN_Vector key[3];
        if (!moved(i, key))
            continue;
        spline->keys[i].inHandle = key[0];
        spline->keys[i].position = key[1];
        spline->keys[i].outHandle = key[2];
        changed = true;
    }
    return changed;
}

static bool moveSpline(const ClusterPass &pass, VN_Spline *spline, VN_Spline *rest)
{
    const bool changed = moveKeys(spline, [&](int key, VN_Vector out[3]) {
        return vn_clusterSplineInterpolate(rest, key, pass.list, pass.mode, pass.time, 1, out, pass.node);
    });
    if (changed)
        VN_splineTouch(spline);
    return changed;
}

// Knots that follow the lengths between the points are made anew.
static void renewKnots(__VN_NurbsCrv *curve)
{
    if (curve->uniformity >= 3)
        VN_knotsCrvReparametrization(curve);
}

static void renewKnots(VN_NurbsSrf *srf)
{
    if (srf->uniformity >= 3)
        VN_knotsSrfReparametrization(srf);
}

static bool moveNurbsFace(const ClusterPass &pass, VN_Face *face, VN_Face *rest)
{
    bool changed = false;
    for (int c = 0; c < face->nbHoles; ++c) {
        __VN_NurbsCrv *curve = &face->nurbsCurves[c];
        bool moved = false;
        for (int i = 0; i < curve->dir.noPoints; ++i) {
            VN_Vector point[3];
            if (!vn_clusterNurbsFaceInterpolate(rest ? &rest->nurbsCurves[c] : nullptr, c, i, pass.list,
                                                pass.mode, pass.time, 1, point, pass.node))
                continue;
            VN_nurbsCrvMovePoint(curve, i, point[1].x, point[1].y, point[1].z);
            moved = true;
        }
        if (moved)
            renewKnots(curve);
        changed |= moved;
    }
    return changed;
}

static bool moveFace(const ClusterPass &pass, VN_Face *face, VN_Face *rest)
{
    if (!face->isSpline)
        return moveNurbsFace(pass, face, rest);

    // Holes follow the outer contour, which may have moved alone.
    bool changed = false;
    for (int c = -1; c < face->nbHoles; ++c) {
        VN_Spline *contour = vn_faceSpline(face, c);
        changed |= moveKeys(contour, [&](int key, VN_Vector out[3]) {
            return vn_clusterFaceInterpolate(rest ? vn_faceSpline(rest, c) : nullptr, c, key, pass.list,
                                             pass.mode, pass.time, 1, out, pass.node);
        });
        if (changed)
            VN_splineTouch(contour);
    }
    return changed;
}

static bool moveNurbsCurve(const ClusterPass &pass, __VN_NurbsCrv *curve, __VN_NurbsCrv *rest)
{
    bool changed = false;
    for (int i = 0; i < curve->dir.noPoints; ++i) {
        VN_Hvector point;
        if (!vn_clusterNurbsCrvInterpolate(rest, i, pass.list, pass.mode, pass.time, 1, &point, pass.node))
            continue;
        curve->points[i].w = point.w;
        VN_nurbsCrvMovePoint(curve, i, point.x, point.y, point.z);
        changed = true;
    }
    if (changed)
        renewKnots(curve);
    return changed;
}

// Capped ends are drawn together once all points are in their place.
static bool moveNurbsSurface(const ClusterPass &pass, VN_NurbsSrf *srf, VN_NurbsSrf *rest)
{
    bool changed = false;
    for (int i = 0; i < srf->noPoints; ++i) {
        VN_Hvector point;
        if (!vn_clusterNurbsSrfInterpolate(rest, i, pass.list, pass.mode, pass.time, 1, &point, pass.node))
            continue;
        VN_nurbsSrfMovePointNoCap(srf, i, point.x, point.y, point.z, point.w);
        changed = true;
    }
    if (changed) {
        VN_nurbsCapping(srf);
        renewKnots(srf);
    }
    return changed;
}

// Points or holes may have been added since it was kept.
static void *restOf(const __VN_Model *model)
{
    void *rest = model->orgdef, *shape = model->data[0];
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    if (!rest || !kind || kind->nbPoints(rest) != kind->nbPoints(shape))
        return nullptr;
    if (model->type != VN_MODELTYPE_FACE)
        return rest;

    const auto *before = static_cast<const VN_Face *>(rest), *now = static_cast<const VN_Face *>(shape);
    return before->isSpline == now->isSpline && before->nbHoles == now->nbHoles ? rest : nullptr;
}

template <class Record>
static bool moveBy(bool (*move)(const ClusterPass &, Record *, Record *), const ClusterPass &pass,
                   __VN_Model *model)
{
    return move(pass, static_cast<Record *>(model->data[0]), static_cast<Record *>(restOf(model)));
}

static bool movePoints(const ClusterPass &pass, __VN_Model *model)
{
    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return moveBy(moveMesh, pass, model);
    case VN_MODELTYPE_PATCH:
        return moveBy(movePatch, pass, model);
    case VN_MODELTYPE_FACE:
        return moveBy(moveFace, pass, model);
    case VN_MODELTYPE_SPLINE:
        return moveBy(moveSpline, pass, model);
    case VN_MODELTYPE_NURBS_CURVE:
        return moveBy(moveNurbsCurve, pass, model);
    case VN_MODELTYPE_NURBS_SURFACE:
        return moveBy(moveNurbsSurface, pass, model);
    default:
        VN_statusDisplayMessage("Unable to animate that cluster...", VN_SEVERITY_WARNING);
        return false;
    }
}

void vn_animClusterUpdate(VN_UpdNode *node, float time)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    const VN_Cluster *animation = model ? model->clusterAnim : nullptr;
    const bool animated = animation && animation->active && model->klusters && model->nbdef > 0;
    if (!animated || (animation->mode == VN_CLUSTERS_DISPLACE && !restOf(model)))
        return;

    VN_modelKlusterResetCluInd(model);
    if (movePoints({node, model->klusters, animation->mode, time}, model))
        VN_modelTouchDefinition(model);
    tellEffects(model);
}

// --- clusters that follow models

namespace
{
// The points of one cluster, read and written through the element of their model
struct ClusterPoints {
    __VN_Model *model;
    kluster *cluster;
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);

    int vertex(int i) const { return VN_klusterGetTrueIndex(model, cluster, i); }

    bool get(VN_GeomType geometry, int i, VN_Vector *point) const
    {
        int tagged;
        return VN_elemGetVertex(dict, elem, VN_cid.id[VN_CHAP_MODELS], geometry, 0, vertex(i), point,
                                &tagged);
    }

    void set(int i, const VN_Vector &point) const
    {
        VN_elemSetVertex(dict, elem, VN_cid.id[VN_CHAP_MODELS], QLN_GEOM_CURRENT, 0, vertex(i), &point);
    }
};
} // namespace

static void inverseOf(const float matrix[4][4], float inverse[4][4])
{
    VN_matrixCopy(VN_identite, inverse);
    vn_placementInverse(matrix, inverse);
}

static void gatherAt(const ClusterPoints &points, const __VN_Model *reference)
{
    float inverse[4][4];
    inverseOf(points.model->gmat, inverse);
    VN_Vector place;
    VN_vectorMultiplyMatrix(&reference->gtrs, inverse, &place, 1);
    for (int i = 0; i < points.cluster->nbPoints; ++i)
        points.set(i, place);

    void *geometry = points.model->definition;
    if (points.model->type == VN_MODELTYPE_NURBS_CURVE)
        renewKnots(static_cast<__VN_NurbsCrv *>(geometry));
    else if (points.model->type == VN_MODELTYPE_NURBS_SURFACE)
        renewKnots(static_cast<VN_NurbsSrf *>(geometry));
}

// The reference carries the points as if they were its own. What several clusters hold gets its share of each.
static void carry(const ClusterPoints &points, const __VN_Model *reference, const VN_ClusCtrData *data)
{
    using Matrix = const float(*)[4];
    const Matrix toWorld = points.model->latdep->gmat, referenceToWorld = reference->latdep->gmat;
    float toModel[4][4], fromWorld[4][4], toReference[4][4], change[4][4];
    inverseOf(points.model->gmat, toModel);
    inverseOf(toWorld, fromWorld);
    inverseOf(referenceToWorld, toReference);
    VN_matrixMultiply(reference->gmat, toModel, change);
    if (data)
        VN_matrixMultiply(change, data->matrix, change);

    for (int i = 0; i < points.cluster->nbPoints; ++i) {
        VN_Vector rest, current, moved;
        if (!points.get(QLN_GEOM_ORIGINAL, i, &rest) || !points.get(QLN_GEOM_CURRENT, i, &current))
            continue;

        moved = rest;
        for (const Matrix matrix :
             {toWorld, Matrix(toReference), Matrix(change), referenceToWorld, Matrix(fromWorld)})
            VN_vectorMultiplyMatrix(&moved, matrix, &moved, 1);
        VN_Vector offset = moved - rest;
        const int holders = VN_klusterCountVertexRef(points.model, points.vertex(i), 1);
        if (holders > 1)
            offset = offset * (1.0f / holders);
        points.set(i, current + offset);
    }
}

static bool isPlain(const __VN_Model *model)
{
    return !model->nodeLat && !model->branchLat && !model->nodeSplFit && !model->branchSplFit &&
           !model->nodePtchFit && !model->branchPtchFit && model->latdep == model;
}

void VN_animMdlClusterCnsUpdate(VN_UpdNode *node, int onlyPlain, int deform, VN_UpdPostInfo *post, float time)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    if (!model || model->nbdef <= 0 || !model->data)
        return;
    if (deform)
        VN_modelCheckCreateDefinition(model);
    if (onlyPlain && !isPlain(model))
        return;

    // References and clusters come in pairs.
    int cursor = 0;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (input.chapter != VN_cid.id[VN_CHAP_MODELS] || !input.active)
            continue;
        while (cursor < node->nbInputs && node->inputs[cursor].chapter != VN_cid.id[VN_CHAP_CLUSTERS])
            ++cursor;
        if (!vn_inputIsOn(input, time) || cursor == node->nbInputs)
            return;

        const auto *reference = static_cast<const __VN_Model *>(input.object);
        auto *cluster = static_cast<kluster *>(node->inputs[cursor++].object);
        if (!reference || !cluster)
            continue;
        if (deform)
            carry({model, cluster}, reference, static_cast<VN_ClusCtrData *>(node->data));
        else
            gatherAt({model, cluster}, reference);
        if (model->type == VN_MODELTYPE_PATCH)
            VN_patchComputeSurface(static_cast<VN_Patch *>(model->definition), 0);
        if (post)
            *post = deform ? VN_UPDPOST_CLUSTER_CENTRE : VN_UPDPOST_NODE;
    }
}
