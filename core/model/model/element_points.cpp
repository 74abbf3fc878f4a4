// Points by element: of models and their shapes, of lattices, and of clusters, which refer to points of a model.

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/model/control_points.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

static bool isChapter(int chapter, VN_ChapKind kind)
{
    return chapter == VN_cid.id[kind];
}

static int nbPointsOf(const __VN_Model *model, int shape)
{
    const auto *system = static_cast<const VN_MetaSystem *>(model->definition);
    switch (model->type) {
    case VN_MODELTYPE_WRAPPER:
    case VN_MODELTYPE_NULL:
    case VN_MODELTYPE_JOINT:
    case VN_MODELTYPE_METABALL:
        return 0;

    case VN_MODELTYPE_META_SYSTEM:
        return system ? system->nbVertices : 0;

    case VN_MODELTYPE_PATCH:
    case VN_MODELTYPE_FACE:
    case VN_MODELTYPE_MESH:
    case VN_MODELTYPE_SPLINE:
    case VN_MODELTYPE_NURBS_CURVE:
    case VN_MODELTYPE_NURBS_SURFACE:
        if (shape < 0 || shape >= model->nbdef)
            shape = 0;
        return model->data ? vn_nbControlPoints(model->data[shape], model->type) : 0;

    default:
        VN_error(VN_ERR_MODEL_TYPE, "VN_elemGetNbVertices():", model->type);
        return -1;
    }
}

int VN_elemGetNbVertices(__VN_Elem *elem, int chapter, int shape)
{
    if (!elem || !elem->data)
        return 0;

    if (isChapter(chapter, VN_CHAP_CLUSTERS))
        return vn_clusterOf(elem)->nbPoints;
    if (isChapter(chapter, VN_CHAP_LATTICES)) {
        const VN_Lattice *lattice = vn_latticeOf(elem);
        return int(lattice->nx) * lattice->ny * lattice->nz;
    }
    if (isChapter(chapter, VN_CHAP_MODELS) || isChapter(chapter, VN_CHAP_SHAPES))
        return nbPointsOf(vn_modelOf(elem), shape);
    return 0;
}

namespace
{

// Where a point of an element lies: on a lattice, or in a run of a geometry's control points.
struct PointLocation {
    VN_Vector *latticePoint;
    void *geometry;
    VN_ModelType type;
    int contour;
    int index;
    vn_PointRun run;
};

} // namespace

// The number of a cluster's point in its model. In a face, clusters store pairs of curve and point; the outer spline is
// curve -1.
static int clusterPoint(const kluster *cluster, void *geometry, VN_ModelType type, int place)
{
    if (type != VN_MODELTYPE_FACE)
        return cluster->indexes[place];

    const int32_t *pair = cluster->indexes + 2 * size_t(place);
    const int run = pair[0] + (static_cast<VN_Face *>(geometry)->isSpline ? 1 : 0);
    int index = pair[1];
    vn_PointRun before;
    for (int i = 0; i < run; ++i) {
        if (!vn_pointRun(geometry, type, i, &before))
            return -1;
        index += before.count;
    }
    return run < 0 || pair[1] < 0 ? -1 : index;
}

// Returns 0, or the error that was reported under `label`, or under `typeLabel` for models whose type has no points.
static int findPlace(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                     const char *label, const char *typeLabel, PointLocation *place)
{
    const int count = VN_elemGetNbVertices(elem, chapter, 0);
    if (count < 0)
        return VN_ERR_MODEL_TYPE;
    if (vertex < 0 || vertex >= count)
        return VN_error(VN_ERR_VERTEX_INDEX, label);

    *place = {};
    if (isChapter(chapter, VN_CHAP_LATTICES)) {
        place->latticePoint = vn_latticeOf(elem)->points + vertex;
        return 0;
    }

    const bool inCluster = isChapter(chapter, VN_CHAP_CLUSTERS);
    __VN_Model *model =
        inCluster ? vn_elemdictOwnerModel(dict, elem, VN_REL_MODEL_CLUSTER) : vn_modelOf(elem);
    if (!model)
        return VN_error(VN_ERR_NO_CLUSTER_MODEL, label);

    place->type = model->type;
    place->geometry = VN_modelGetData(model, geom, shape);
    if (!place->geometry)
        return VN_error(VN_ERR_SHAPE_ID, label);
    if (inCluster)
        vertex = clusterPoint(vn_clusterOf(elem), place->geometry, model->type, vertex);
    if (!vn_pointRun(place->geometry, model->type, 0, &place->run))
        return VN_error(VN_ERR_MODEL_TYPE, typeLabel, model->type);

    // The geometry may have fewer points than the one that was counted, and the cluster may be out of date.
    place->index = vertex;
    place->contour = vn_findPointRun(place->geometry, model->type, &place->index, &place->run);
    return place->contour < 0 ? VN_error(VN_ERR_VERTEX_INDEX, label) : 0;
}

VN_Vector *VN_elemGetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                            int vertex, VN_Vector *out, int *tagged)
{
    PointLocation place;
    const char *label = "VN_elemGetVertex():";
    if (findPlace(dict, elem, chapter, geom, shape, vertex, label, label, &place))
        return nullptr;

    VN_Vector point;
    if (place.latticePoint) {
        point = *place.latticePoint;
    } else {
        point = vn_readPosition(place.run, place.index);
        if (tagged)
            *tagged = vn_isTagged(place.run, place.index);
    }

    if (!out)
        out = static_cast<VN_Vector *>(VN_calloc(1, sizeof(VN_Vector)));
    if (out)
        *out = point;
    return out;
}

int VN_edGetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, VN_CtrlVertex *out)
{
    PointLocation place;
    const char *label = "VN_elemGetVertex():";
    if (const int error = findPlace(dict, elem, chapter, geom, shape, vertex, label, label, &place))
        return error;

    if (const VN_Vector *point = place.latticePoint)
        *out = {point->x, point->y, point->z, 1.0, 0};
    else
        *out = vn_readPoint(place.run, place.index);
    return 0;
}

// weight null: the weight stays
static void movePoint(const PointLocation &place, const VN_Vector &position, const double *weight)
{
    if (!place.run.rational) {
        *reinterpret_cast<VN_Vector *>(vn_pointAt(place.run, place.index)) = position;
        if (place.type == VN_MODELTYPE_MESH)
            vn_meshChanged(static_cast<VN_Mesh *>(place.geometry));
        return;
    }

    const double w = weight ? *weight : vn_readPoint(place.run, place.index).w;
    if (place.type == VN_MODELTYPE_NURBS_SURFACE) {
        VN_nurbsSrfMovePoint(static_cast<VN_NurbsSrf *>(place.geometry), place.index, position.x, position.y,
                             position.z, w);
        return;
    }

    __VN_NurbsCrv *curve = place.type == VN_MODELTYPE_FACE
                               ? &static_cast<VN_Face *>(place.geometry)->nurbsCurves[place.contour]
                               : static_cast<__VN_NurbsCrv *>(place.geometry);
    curve->points[place.index].w = w;
    VN_nurbsCrvMovePoint(curve, place.index, position.x, position.y, position.z);
}

static int setPoint(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                    const VN_Vector &position, const double *weight, const char *typeLabel)
{
    PointLocation place;
    if (const int error =
            findPlace(dict, elem, chapter, geom, shape, vertex, "VN_elemSetVertex():", typeLabel, &place))
        return error;
    if (!place.latticePoint) {
        movePoint(place, position, weight);
        return 0;
    }

    *place.latticePoint = position;
    if (!vn_elemdictOwnerModel(dict, elem, VN_REL_BRANCH_LATTICE) &&
        !vn_elemdictOwnerModel(dict, elem, VN_REL_NODE_LATTICE))
        return VN_error(VN_ERR_NO_LATTICE_MODEL, "VN_elemSetVertices():");
    return 0;
}

int VN_elemSetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                     const VN_Vector *point)
{
    return setPoint(dict, elem, chapter, geom, shape, vertex, *point, nullptr, "VN_elemSetVertex():");
}

int VN_edSetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, const VN_CtrlVertex *point)
{
    const VN_Vector position = {float(point->x), float(point->y), float(point->z)};
    return setPoint(dict, elem, chapter, geom, shape, vertex, position, &point->w, "VN_elemGetVertex():");
}
