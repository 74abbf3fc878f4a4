// Shapes, clusters and constraints of clusters, which move the points of a model.

#include <algorithm>

#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/cluster.h"
#include "core/deform/key_blend.h"
#include "core/deform/key_series.h"
#include "core/deform/move_points.h"
#include "core/deform/shape.h"
#include "core/deform/unkeyed_points.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

// --- shapes

static void copyShapeForEffects(__VN_Model *model)
{
    // Both update functions call this last, once the new points are in place, and skip it when
    // they leave early.
    if (model->nbCus > 0)
        VN_cusTransferToDefinition(model, /*hierarchy=*/0);
}

// Returns whether the points were blended; on false, animShapeUpdate returns before it touches the
// definition. Weighted models go straight to vn_shapesBlendByWeights, while linear and cardinal
// ones need the curve of the shape series.
static bool blendShapes(__VN_Model *model, float time)
{
    if (!vn_geometryKind(model->type)) {
        VN_statusDisplayMessage("animShapeUpdate: Unknown object type!", VN_SEVERITY_STATUS);
        return false;
    }
    if (model->shapeInterp == VN_SHAPES_WEIGHTED)
        return vn_shapesBlendByWeights(model, time);
    if (model->shapeInterp != VN_SHAPES_LINEAR && model->shapeInterp != VN_SHAPES_CARDINAL) {
        VN_statusDisplayMessage("Unknown shape interpolation type!", VN_SEVERITY_STATUS);
        return false;
    }

    fcurve *fcv = vn_seriesCurve(vn_shapeSeries(model));
    // A model without a series curve counts as not blended. A held curve gives its last value here
    // instead of the one at `time`.
    return fcv && vn_shapesBlendAt(model, vn_drivenValue(fcv, time));
}

// Needs at least two shapes, since there is nothing to blend between with one.
void animShapeUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || !model->data || model->nbdef < 2 || vn_hasUnkeyedPoints(model, time))
        return;

    model->curdef = 0;
    // A definition that is one of the listed shapes is replaced by the first, to agree with
    // curdef: with three shapes and definition == data[2], it becomes data[0]. A definition
    // outside the list is kept.
    if (std::find(model->data, model->data + model->nbdef, model->definition) != model->data + model->nbdef)
        model->definition = model->data[0];

    {
        // The inner block ends the life of `points` before copyShapeForEffects runs. The early
        // return ends it as well.
        const vn_PointsMove points(model, model->data[0]);
        if (!blendShapes(model, time))
            return;
        VN_modelTouchDefinition(model);
    }
    copyShapeForEffects(model);
}

// --- clusters

void vn_animClusterUpdate(VN_UpdNode *node, float time)
{
    __VN_Model *model = vn_modelOf(node);
    // One shape is enough here, because clusters move points instead of blending between shapes.
    if (!model || model->nbdef < 1 || vn_hasUnkeyedPoints(model, time))
        return;

    {
        const vn_PointsMove points(model, model->data[0]);
        if (!vn_clustersMovePoints(model, time))
            return;
        VN_modelTouchDefinition(model);
    }
    copyShapeForEffects(model);
}

// --- clusters that follow models

namespace
{
// The points of a cluster, which are read and written through the element of its model
struct ClusterPoints {
    // Callers fill in only the model and the cluster. The model must stay declared before `elem`,
    // whose initializer reads it.
    __VN_Model *model;
    kluster *cluster;
    VN_ElemDict *dict = vn_currentDict();
    __VN_Elem *elem = vn_elementOf(model);

    // Turns a place in the cluster, from 0 to nbPoints - 1, into the vertex number that the
    // element calls take.
    int vertex(int i) const { return VN_klusterGetTrueIndex(model, cluster, i); }

    bool get(VN_GeomType geometry, int i, VN_Vector *point) const
    {
        int tagged;
        return VN_elemGetVertex(dict, elem, chapters::models, geometry, /*shape=*/0, vertex(i), point,
                                &tagged);
    }

    // Writes only the current geometry, so the original stays available as the rest position.
    void set(int i, const VN_Vector &point) const
    {
        VN_elemSetVertex(dict, elem, chapters::models, QLN_GEOM_CURRENT, /*shape=*/0, vertex(i), &point);
    }
};
} // namespace

static void inverseOf(const float matrix[4][4], float inverse[4][4])
{
    vn_worldToPlacement(matrix, inverse);
}

// Moves all points of the cluster to the position of the reference.
static void gatherAt(const ClusterPoints &points, const __VN_Model *reference)
{
    float inverse[4][4];
    inverseOf(points.model->gmat, inverse);
    VN_Vector position;
    // All points get the same position, so it is brought into the model's space once, before the
    // loop.
    VN_vectorMultiplyMatrix(&reference->gtrs, inverse, &position, 1);
    for (int i = 0; i < points.cluster->nbPoints; ++i)
        points.set(i, position);
    vn_pointsMoved(points.model->type, points.model->definition, VN_UPDATE_KNOTS);
}

// Moves the cluster's points as if they belonged to the reference. A point in several clusters gets a share from each.
static void moveWithReference(const ClusterPoints &points, const __VN_Model *reference,
                              const VN_ClusCtrData *data)
{
    using Matrix = const float(*)[4];
    const Matrix toWorld = points.model->latdep->gmat, referenceToWorld = reference->latdep->gmat;
    float toModel[4][4], fromWorld[4][4], toReference[4][4], change[4][4];
    inverseOf(points.model->gmat, toModel);
    inverseOf(toWorld, fromWorld);
    inverseOf(referenceToWorld, toReference);
    VN_matrixMultiply(reference->gmat, toModel, change);
    // If data->matrix is the inverse of `change`, the product is the identity: the chain below
    // then undoes itself and the offset is zero.
    if (data)
        VN_matrixMultiply(change, data->matrix, change);

    for (int i = 0; i < points.cluster->nbPoints; ++i) {
        VN_Vector rest, current, moved;
        if (!points.get(QLN_GEOM_ORIGINAL, i, &rest) || !points.get(QLN_GEOM_CURRENT, i, &current))
            continue;

        // Starts from the rest position, not the current one, so the offset doesn't include what
        // other clusters have already added.
        moved = rest;
        for (const Matrix matrix :
             {toWorld, Matrix(toReference), Matrix(change), referenceToWorld, Matrix(fromWorld)})
            VN_vectorMultiplyMatrix(&moved, matrix, &moved, 1);
        VN_Vector offset = moved - rest;
        const int holders = VN_klusterCountVertexRef(points.model, points.vertex(i), /*constrainedOnly=*/1);
        // With two constrained clusters holding a point, an offset of 4 adds 2 from each. A count
        // of 0 or 1 keeps the full offset, which also avoids a division by zero.
        if (holders > 1)
            offset = offset * (1.0f / holders);
        // Adds to the current position, so that the shares of several clusters accumulate.
        points.set(i, current + offset);
    }
}

void VN_animMdlClusterCnsUpdate(VN_UpdNode *node, int withMatrix, float time)
{
    __VN_Model *model = vn_modelOf(node);
    if (!model || model->nbdef <= 0 || !model->data)
        return;

    // Each reference belongs to a cluster, in the same order.
    int cursor = 0;
    for (int i = 0; i < node->nbInputs; ++i) {
        const VN_UpdElem &input = node->inputs[i];
        if (input.chapter != chapters::models || !input.active)
            continue;
        // The cursor moves independently of `i`. For inputs model A, model B, cluster C, cluster
        // D, it stops at 2 for A, then at 3 for B.
        while (cursor < node->nbInputs && node->inputs[cursor].chapter != chapters::clusters)
            ++cursor;
        if (!vn_inputIsOn(input, time) || cursor == node->nbInputs)
            return;

        const __VN_Model *reference = vn_modelOf(input);
        // The cluster is used up even if the reference turns out to be null, so later pairs stay
        // aligned.
        kluster *cluster = vn_clusterOf(node->inputs[cursor++]);
        if (!reference || !cluster)
            continue;
        if (withMatrix)
            moveWithReference({model, cluster}, reference, static_cast<VN_ClusCtrData *>(node->data));
        else
            gatherAt({model, cluster}, reference);
        // Surfaces and normals depend on the points, so they are computed again after each cluster
        // has moved.
        if (model->type == VN_MODELTYPE_PATCH)
            VN_patchComputeSurface(static_cast<VN_Patch *>(model->definition));
        if (model->type == VN_MODELTYPE_MESH) {
            auto *mesh = static_cast<VN_Mesh *>(model->definition);
            VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
            VN_meshComputesVertexNormal(mesh, VN_MESH_ALL);
        }
    }
}
