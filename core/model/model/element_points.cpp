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

// Counts, reads and writes the points of an element by one running number, whether it is a
// lattice, a cluster or the geometry of a model. The getters and setters go through findLocation,
// which checks the number, finds the model behind a cluster and turns the number into a run of
// control points and an index in it. Reading then takes the value from there, while setPoint and
// movePoint choose the way of writing that the geometry needs. The caller's chapter decides how
// the element is interpreted, so it must match the element.
static bool isChapter(int chapter, VN_ChapKind kind)
{
    return chapter == VN_cid.id[kind];
}

// Returns -1 once an unknown type has been reported, so that findLocation can tell this error from
// a model without points.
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
        // An index out of range falls back to shape 0 instead of failing: with three shapes, -1
        // and 3 both give the count of shape 0.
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
        // A lattice with sizes 3, 4 and 5 has 60 points, with valid numbers 0 to 59.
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
    // Null unless the element is a lattice. If it is set, the other fields keep their initial
    // values and mean nothing.
    VN_Vector *latticePoint;
    void *geometry;
    VN_ModelType type;
    int contour;
    // Counted from the start of `run`, not from the start of the geometry.
    int index;
    vn_PointRun run;
};

} // namespace

// The number of a cluster's point in its model. In a face, clusters store pairs of curve and point; the outer spline is
// curve -1.
static int clusterPoint(const kluster *cluster, void *geometry, VN_ModelType type, int entry)
{
    if (type != VN_MODELTYPE_FACE)
        return cluster->indexes[entry];

    const int32_t *pair = cluster->indexes + 2 * size_t(entry);
    // A spline face has its outer contour as run 0, so curve -1 becomes run 0 and curve 0 becomes
    // run 1. Other faces need no shift.
    const int runIndex = pair[0] + (static_cast<VN_Face *>(geometry)->isSpline ? 1 : 0);
    int index = pair[1];
    vn_PointRun before;
    // Adds the sizes of the earlier runs. With runs of 4 and 6 points in front, the pair (1, 2) of
    // a spline face becomes run 2 and number 4 + 6 + 2 = 12.
    for (int i = 0; i < runIndex; ++i) {
        if (!vn_pointRun(geometry, type, i, &before))
            return -1;
        index += before.count;
    }
    return runIndex < 0 || pair[1] < 0 ? -1 : index;
}

// shape: from 1, only for QLN_GEOM_SHAPE. Returns 0, or the error that was reported under `label`, or under `typeLabel`
// for models whose type has no points.
static int findLocation(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                        int vertex, const char *label, const char *typeLabel, PointLocation *location)
{
    const int count = VN_elemGetNbVertices(elem, chapter, /*shape=*/0);
    // The type was already reported while counting, so no second error is raised.
    if (count < 0)
        return VN_ERR_MODEL_TYPE;
    // Must come before the number is used to index the lattice or the entries of the cluster.
    if (vertex < 0 || vertex >= count)
        return VN_error(VN_ERR_VERTEX_INDEX, label);

    *location = {};
    if (isChapter(chapter, VN_CHAP_LATTICES)) {
        location->latticePoint = vn_latticeOf(elem)->points + vertex;
        return 0;
    }

    const bool inCluster = isChapter(chapter, VN_CHAP_CLUSTERS);
    __VN_Model *model =
        inCluster ? vn_elemdictOwnerModel(dict, elem, VN_REL_MODEL_CLUSTER) : vn_modelOf(elem);
    if (!model)
        return VN_error(VN_ERR_NO_CLUSTER_MODEL, label);

    location->type = model->type;
    location->geometry = VN_modelGetData(model, geom, shape);
    if (!location->geometry)
        return VN_error(VN_ERR_SHAPE_ID, label);
    // From here on `vertex` is a number in the model, no longer an entry of the cluster.
    if (inCluster)
        vertex = clusterPoint(vn_clusterOf(elem), location->geometry, model->type, vertex);
    // Run 0 is only a probe for types without runs; the search below replaces it by the run that
    // holds the point.
    if (!vn_pointRun(location->geometry, model->type, /*runIndex=*/0, &location->run))
        return VN_error(VN_ERR_MODEL_TYPE, typeLabel, model->type);

    // The geometry may have fewer points than the one that was counted, and the cluster may be out of date.
    location->index = vertex;
    location->contour = vn_findPointRun(location->geometry, model->type, &location->index, &location->run);
    return location->contour < 0 ? VN_error(VN_ERR_VERTEX_INDEX, label) : 0;
}

// Returns null if the point isn't found or memory runs out. With `out` null, the result is a new
// record that the caller must free.
VN_Vector *VN_elemGetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                            int vertex, VN_Vector *out, int *tagged)
{
    PointLocation location;
    const char *label = "VN_elemGetVertex():";
    if (findLocation(dict, elem, chapter, geom, shape, vertex, label, label, &location))
        return nullptr;

    VN_Vector point;
    if (location.latticePoint) {
        point = *location.latticePoint;
    } else {
        point = vn_readPosition(location.run, location.index);
        // Written only for control points. For a lattice the caller's value stays, so it should be
        // set beforehand.
        if (tagged)
            *tagged = vn_isTagged(location.run, location.index);
    }

    if (!out)
        out = static_cast<VN_Vector *>(VN_calloc(1, sizeof(VN_Vector)));
    if (out)
        *out = point;
    return out;
}

// Unlike VN_elemGetVertex, gives the weight as well and returns the error itself. On failure `out`
// stays unwritten.
int VN_edGetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, VN_CtrlVertex *out)
{
    PointLocation location;
    const char *label = "VN_elemGetVertex():";
    if (const int error = findLocation(dict, elem, chapter, geom, shape, vertex, label, label, &location))
        return error;

    if (const VN_Vector *point = location.latticePoint)
        *out = {point->x, point->y, point->z, 1.0, 0};
    else
        *out = vn_readPoint(location.run, location.index);
    return 0;
}

// weight null: the weight stays
static void movePoint(const PointLocation &location, const VN_Vector &position, const double *weight)
{
    // Points without weights are written straight into memory. This bypasses the mesh, which
    // therefore has to be told.
    if (!location.run.rational) {
        *reinterpret_cast<VN_Vector *>(vn_pointAt(location.run, location.index)) = position;
        if (location.type == VN_MODELTYPE_MESH)
            vn_meshChanged(static_cast<VN_Mesh *>(location.geometry));
        return;
    }

    const double w = weight ? *weight : vn_readPoint(location.run, location.index).w;
    if (location.type == VN_MODELTYPE_NURBS_SURFACE) {
        VN_nurbsSrfMovePoint(static_cast<VN_NurbsSrf *>(location.geometry), location.index, position.x,
                             position.y, position.z, w);
        return;
    }

    __VN_NurbsCrv *curve = location.type == VN_MODELTYPE_FACE
                               ? &static_cast<VN_Face *>(location.geometry)->nurbsCurves[location.contour]
                               : static_cast<__VN_NurbsCrv *>(location.geometry);
    // The weight has to be stored before the move, since VN_nurbsCrvMovePoint isn't given one.
    curve->points[location.index].w = w;
    VN_nurbsCrvMovePoint(curve, location.index, position.x, position.y, position.z);
}

static int setPoint(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                    const VN_Vector &position, const double *weight, const char *typeLabel)
{
    PointLocation location;
    if (const int error = findLocation(dict, elem, chapter, geom, shape, vertex,
                                       "VN_elemSetVertex():", typeLabel, &location))
        return error;
    if (!location.latticePoint) {
        movePoint(location, position, weight);
        return 0;
    }

    *location.latticePoint = position;
    // The point has already moved when the owner is looked up, so this error doesn't mean that the
    // lattice is unchanged.
    if (!vn_elemdictOwnerModel(dict, elem, VN_REL_BRANCH_LATTICE) &&
        !vn_elemdictOwnerModel(dict, elem, VN_REL_NODE_LATTICE))
        return VN_error(VN_ERR_NO_LATTICE_MODEL, "VN_elemSetVertices():");
    return 0;
}

int VN_elemSetVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape, int vertex,
                     const VN_Vector *point)
{
    return setPoint(dict, elem, chapter, geom, shape, vertex, *point, /*weight=*/nullptr,
                    "VN_elemSetVertex():");
}

int VN_edSetCtrlVertex(VN_ElemDict *dict, __VN_Elem *elem, int chapter, VN_GeomType geom, int shape,
                       int vertex, const VN_CtrlVertex *point)
{
    // Only the position is narrowed to float; the weight is passed on as a double.
    const VN_Vector position = {float(point->x), float(point->y), float(point->z)};
    return setPoint(dict, elem, chapter, geom, shape, vertex, position, &point->w, "VN_elemGetVertex():");
}
