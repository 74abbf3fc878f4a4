// Bounding boxes of models, and their numbers of triangles.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/placement.h"
#include "core/model/scaling.h"
#include "core/system/matrix.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

namespace
{

// Computes the bounding box of points, which are first transformed. It computes in single precision and in this order,
// since files and dialogs show the results.
struct BoundsBuilder {
    const float (*first)[4] = nullptr, (*then)[4] = nullptr; // transform the points in turn; null: identity
    // The box of geometry without points. The values are finite, since callers compute with them.
    VN_Vector min = {1e10f, 1e10f, 1e10f}, max = {-1e10f, -1e10f, -1e10f};
    // Kept squared so that adding a point needs no square root; storeRadii takes the roots once at
    // the end.
    float aboutY = 0.0f, aboutOrigin = 0.0f; // squared radii
    // Cleared by the first point. clearIfEmpty relies on it to recognize a box that still has its
    // start values.
    bool isEmpty = true;

    void add(VN_Vector point)
    {
        if (first)
            VN_vectorMultiplyMatrix(&point, first, &point, 1);
        if (then)
            VN_vectorMultiplyMatrix(&point, then, &point, 1);

        isEmpty = false;
        min = {std::min(min.x, point.x), std::min(min.y, point.y), std::min(min.z, point.z)};
        max = {std::max(max.x, point.x), std::max(max.y, point.y), std::max(max.z, point.z)};

        // Distances are taken from the origin after both transforms, not from the middle of the
        // box. The point (3, 12, 4) gives 25 and 169, hence radii of 5 about the y axis and 13
        // about the origin.
        const float horizontal = point.x * point.x + point.z * point.z;
        aboutY = std::max(aboutY, horizontal);
        aboutOrigin = std::max(aboutOrigin, horizontal + point.y * point.y);
    }

    // The same result as adding the points of `next`
    void join(const BoundsBuilder &next)
    {
        // Joining an empty box changes nothing, since all boxes start from the same extremes.
        isEmpty &= next.isEmpty;
        min = {std::min(min.x, next.min.x), std::min(min.y, next.min.y), std::min(min.z, next.min.z)};
        max = {std::max(max.x, next.max.x), std::max(max.y, next.max.y), std::max(max.z, next.max.z)};
        aboutY = std::max(aboutY, next.aboutY);
        aboutOrigin = std::max(aboutOrigin, next.aboutOrigin);
    }

    void storeRadii(__VN_Model *model) const
    {
        model->hradius = float(std::sqrt(double(aboutY)));
        model->radius = float(std::sqrt(double(aboutOrigin)));
    }
};

} // namespace

// The points of a geometry

static void addMesh(BoundsBuilder &box, const VN_Mesh &mesh)
{
    constexpr int64_t PIECE = 1 << 14;
    // Rounds up so that a partial last piece has a box too: 20000 vertices need (20000 + 16383) /
    // 16384 = 2. The pieces take over the transforms of `box`, because join applies none.
    std::vector<BoundsBuilder> pieces(size_t((mesh.nbVertices + PIECE - 1) / PIECE),
                                      BoundsBuilder{box.first, box.then});
    VN_parallelFor(mesh.nbVertices, PIECE, [&](int64_t first, int64_t last) {
        // Threads share no box, provided that different ranges start in different pieces. Working
        // on a local copy also avoids writing to neighbouring entries of `pieces` for every
        // vertex.
        BoundsBuilder piece = pieces[size_t(first / PIECE)];
        for (int64_t i = first; i < last; ++i)
            piece.add(mesh.vertices[i].position);
        pieces[size_t(first / PIECE)] = piece;
    });
    for (const BoundsBuilder &piece : pieces)
        box.join(piece);
}

// Takes the control net, whereas addSamples takes the computed lines. VN_modelComputeBounding uses
// the lines for patches; the other boxes use the net.
static void addControlPoints(BoundsBuilder &box, const VN_Patch &patch)
{
    const size_t count = patch.points ? size_t(patch.uNbPoints) * patch.vNbPoints : 0;
    for (size_t i = 0; i < count; ++i)
        box.add({patch.points[i].x, patch.points[i].y, patch.points[i].z});
}

static void addSamples(BoundsBuilder &box, const VN_Patch &patch)
{
    // Lines that don't exist count as zero points, so a patch without lines leaves the box empty.
    const size_t alongU = patch.uLines ? size_t(patch.nbULines) * patch.uLinePoints : 0;
    const size_t alongV = patch.vLines ? size_t(patch.nbVLines) * patch.vLinePoints : 0;
    for (size_t i = 0; i < alongU; ++i)
        box.add(patch.uLines[i]);
    for (size_t i = 0; i < alongV; ++i)
        box.add(patch.vLines[i]);
}

static void addKeys(BoundsBuilder &box, const VN_Spline &spline)
{
    for (int i = 0; i < spline.nbKey; ++i) {
        const VN_SplineKey &key = spline.keys[i];
        box.add(key.position);
        // A bezier curve stays within the hull of its keys and handles, so the box encloses the
        // curve only if the handles are added.
        if (spline.type == VN_SPLINETYPE_BEZIER) {
            box.add(key.inHandle);
            box.add(key.outHandle);
        }
    }
}

static void addNurbs(BoundsBuilder &box, const VN_NurbsPoint *points, int count)
{
    for (int i = 0; i < count; ++i) {
        const VN_NurbsPoint &point = points[i];
        // The coordinates are stored multiplied by the weight: (4, 2, 0) with weight 2 lies at (2,
        // 1, 0). A weight of zero would have no finite position.
        box.add({float(point.x / point.w), float(point.y / point.w), float(point.z / point.w)});
    }
}

static void addFace(BoundsBuilder &box, const VN_Face &face)
{
    if (face.isSpline)
        addKeys(box, face.contour);
    // In a face of NURBS curves, nbHoles is the count of all entries in nurbsCurves, and there is
    // no separate contour to add.
    for (int i = 0; i < face.nbHoles; ++i) {
        if (face.isSpline)
            addKeys(box, face.holes[i]);
        else
            addNurbs(box, face.nurbsCurves[i].points, face.nurbsCurves[i].dir.noPoints);
    }
}

// Returns false for types without points
static bool addGeometry(BoundsBuilder &box, VN_ModelType type, const void *geometry)
{
    // Null geometry of a known type still returns true, so that callers turn the empty box into
    // zeros. False is kept for types that have no case here.
    switch (type) {
    case VN_MODELTYPE_PATCH:
        if (geometry)
            addControlPoints(box, *static_cast<const VN_Patch *>(geometry));
        return true;
    case VN_MODELTYPE_FACE:
        if (geometry)
            addFace(box, *static_cast<const VN_Face *>(geometry));
        return true;
    case VN_MODELTYPE_MESH:
        if (geometry)
            addMesh(box, *static_cast<const VN_Mesh *>(geometry));
        return true;
    case VN_MODELTYPE_SPLINE:
        if (geometry)
            addKeys(box, *static_cast<const VN_Spline *>(geometry));
        return true;
    case VN_MODELTYPE_NURBS_CURVE:
        if (const auto *curve = static_cast<const __VN_NurbsCrv *>(geometry))
            addNurbs(box, curve->points, curve->dir.noPoints);
        return true;
    case VN_MODELTYPE_NURBS_SURFACE:
        if (const auto *surface = static_cast<const VN_NurbsSrf *>(geometry))
            addNurbs(box, surface->points, surface->noPoints);
        return true;
    default:
        return false;
    }
}

static void clearIfEmpty(BoundsBuilder &box)
{
    // Without this, max - min of an empty box would be about -2e10 on each axis.
    if (box.isEmpty)
        box.min = box.max = {0.0f, 0.0f, 0.0f};
}

static void *currentShape(const __VN_Model *model)
{
    // This is the stored shape, not `definition`, so results based on it don't show what deformers
    // did to a separate working copy.
    return model->nbdef > 0 ? model->data[model->curdef] : nullptr;
}

// The boxes

void VN_modelComputeBounding(__VN_Model *model)
{
    // The box of a joint is set by the chain tools, since a joint has no geometry.
    if (!model || model->type == VN_MODELTYPE_JOINT)
        return;

    BoundsBuilder box;
    if (model->type == VN_MODELTYPE_METABALL) {
        // The ratio is half the side of a cube around the origin and also both radii. A ratio of 2
        // gives a box from -2 to 2 and a radius of 2, which doesn't reach the corners.
        const auto *ball = static_cast<const VN_Metaball *>(model->definition);
        const float radius = ball ? float(ball->ratio) : 0.0f;
        box.min = {-radius, -radius, -radius};
        box.max = {radius, radius, radius};
        model->hradius = model->radius = radius;
    } else {
        bool handled = model->type == VN_MODELTYPE_NULL;
        if (model->type == VN_MODELTYPE_PATCH && model->definition) {
            addSamples(box, *static_cast<const VN_Patch *>(model->definition));
            handled = true;
        } else if (!handled) {
            handled = addGeometry(box, model->type, model->definition);
        }
        // Types that addGeometry refuses, such as a meta system, keep the inverted start box.
        // vn_sizeUnscaled recognizes it by a maximum below the minimum.
        if (handled)
            clearIfEmpty(box);
        box.storeRadii(model);
    }

    model->bmin = box.min;
    model->bmax = box.max;
    model->flags |= VN_MARK_BOUNDED;
}

// The size is in the model's own space, before its matrix. For anything but a mesh with geometry,
// the stored box of the model is refreshed as a side effect.
VN_Vector vn_sizeUnscaled(__VN_Model *model)
{
    if (model->type == VN_MODELTYPE_MESH && model->definition) {
        const VN_Bound box = vn_meshBound(static_cast<VN_Mesh *>(model->definition));
        return vn_isEmpty(box) ? VN_origin : vn_highOf(box) - vn_lowOf(box);
    }
    VN_modelComputeBounding(model);
    // Testing x is enough, since a point changes all three axes together.
    return model->bmax.x < model->bmin.x ? VN_origin : model->bmax - model->bmin;
}

// Hands back the box of the current shape without storing it, though radii and flag of the model
// do change. For a null model or a joint, `min` and `max` stay unwritten.
void VN_modelComputeBoundingCP(__VN_Model *model, VN_Vector *min, VN_Vector *max)
{
    if (!model || model->type == VN_MODELTYPE_JOINT)
        return;

    BoundsBuilder box;
    if (model->type == VN_MODELTYPE_NULL || addGeometry(box, model->type, currentShape(model)))
        clearIfEmpty(box);

    *min = box.min;
    *max = box.max;
    box.storeRadii(model);
    model->flags |= VN_MARK_BOUNDED;
}

void VN_modelHierarchyBounding(__VN_Model *root, VN_Vector *min, VN_Vector *max)
{
    float inverse[4][4], space[4][4];
    // The box is measured in the space of `root`, so everything below goes through this matrix
    // last.
    vn_worldToPlacement(root->gmat, inverse);

    // Models without points add nothing. If the whole branch has no points, its box is at the origin of `root`.
    BoundsBuilder box;
    for (__VN_Model *node = root; node; node = VN_modelNextSon(root, node)) {
        if (node->type == VN_MODELTYPE_NULL || node->type == VN_MODELTYPE_JOINT) {
            box.first = inverse;
            box.add(node->gtrs);
        } else {
            // Geometry first goes through the matrix of its model, or of `latdep` if that is set,
            // and then into the space of `root`. The builder only keeps a pointer to `space`, so
            // it must be filled before points are added.
            VN_matrixMultiply((node->latdep ? node->latdep : node)->gmat, inverse, space);
            box.first = space;
            addGeometry(box, node->type, node->definition);
        }
    }
    clearIfEmpty(box);

    *min = box.min;
    *max = box.max;
}

int VN_modelComputeBoundingEL(__VN_Model *model, VN_Vector *min, VN_Vector *max, const float matrix[4][4])
{
    BoundsBuilder box;
    const bool isJoint = model->type == VN_MODELTYPE_JOINT;
    int status = 0;

    if (isJoint || model->type == VN_MODELTYPE_NULL) {
        // The box of what is drawn: the bone up to the next joint, or a symbol with a size of one unit.
        const VN_Vector &position = model->gtrs;
        box.first = matrix;
        // A null at (5, 0, 0) gives the corners (4, -1, -1) and (6, 1, 1), before `matrix` is
        // applied. A joint with a son uses the two joint positions instead.
        box.add(isJoint ? position : VN_Vector{position.x - 1.0f, position.y - 1.0f, position.z - 1.0f});
        box.add(isJoint && model->son ? model->son->gtrs
                                      : VN_Vector{position.x + 1.0f, position.y + 1.0f, position.z + 1.0f});

        // The symbol or bone counts only in the returned box; the model itself is stored without
        // extent.
        model->bmin = model->bmax = {0.0f, 0.0f, 0.0f};
        model->hradius = model->radius = 0.0f;
    } else {
        box.first = model->gmat;
        box.then = matrix;
        if (addGeometry(box, model->type, currentShape(model))) {
            clearIfEmpty(box);
            // These radii are measured after both matrices, so they depend on the caller's
            // `matrix`, unlike those from VN_modelComputeBounding.
            box.storeRadii(model);
        } else {
            // The box is returned even so, but with its inverted start values, so the caller must
            // look at the status first.
            status = -1;
        }
    }

    *min = box.min;
    *max = box.max;
    return status;
}

// Triangles

int VN_modelNbTriangles(__VN_Model *model)
{
    void *geometry = model ? currentShape(model) : nullptr;
    if (!geometry)
        return 0;

    switch (model->type) {
    case VN_MODELTYPE_MESH:
        return VN_meshNbTriangles(static_cast<VN_Mesh *>(geometry));
    case VN_MODELTYPE_PATCH:
        return VN_patchNbTriangles(static_cast<VN_Patch *>(geometry));
    case VN_MODELTYPE_FACE:
        return VN_faceNbTriangles(static_cast<VN_Face *>(geometry));
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbsSrfNoTriangles(static_cast<VN_NurbsSrf *>(geometry));
    case VN_MODELTYPE_META_SYSTEM: {
        auto *system = static_cast<VN_MetaSystem *>(model->definition);
        // The surface must be computed before its polygons are counted, and counting needs no
        // normals.
        VN_metaSysGetSurface(system, VN_META_WITHOUT_NORMALS, VN_META_FINE_STEP);
        return system->nbPolygons;
    }
    default:
        return 0;
    }
}

int VN_modelNbTrianglesBranch(__VN_Model *model)
{
    int count = VN_modelNbTriangles(model);
    // Passing null starts the walk below `model`; handing back the last result continues it.
    // Models without triangles add 0.
    for (__VN_Model *son = VN_modelNextSon(model, nullptr); son; son = VN_modelNextSon(model, son))
        count += VN_modelNbTriangles(son);

    return count;
}
