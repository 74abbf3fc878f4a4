/*
 * Checks how the points of models are counted, visited, read and written, for splines, NURBS
 * curves, faces, meshes, clusters and lattices. The traversals hand world positions to keep, which
 * stores them in the shared list visited; the tests then compare that list with known numbers or
 * with points read one at a time. Other tests reach single points through scene elements, convert
 * between the spaces of models and look for tagged points. walk clears the list first, so a test
 * must look at visited before it walks again.
 */
#include <cstdlib>

#include "core/database/relation_types.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "tests/database/current_scene.h"
#include "tests/near.h"

namespace
{

// Keys zigzag between y = 0 and y = 1 at x = 0, 1, 2 and so on, with level handles 0.3 to either
// side. A step of 10 divides each curved segment into ten parts, which the expected counts below
// rely on.
VN_Spline *curve(VN_SplineType type, int keys)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = type;
    spline->step = 10;
    for (int i = 0; i < keys; ++i) {
        const VN_Vector point = {float(i), float(i % 2), 0};
        VN_splineAddPoint(spline, i, &point);
        spline->keys[i].inHandle = {i - 0.3f, point.y, 0};
        spline->keys[i].outHandle = {i + 0.3f, point.y, 0};
    }
    VN_splineUpdateMatrix(spline);
    return spline;
}

// Stores the position multiplied by its weight: weighted(2, 1, 2) holds x = 4, y = 2 and w = 2, so
// a reader has to divide by w.
VN_NurbsPoint weighted(double x, double y, double w)
{
    return {x * w, y * w, 0, w, 0};
}

__VN_NurbsCrv *nurbsCurve()
{
    __VN_NurbsCrv *line = VN_nurbsCrvAllocate();
    line->dir.order = 2;
    line->dir.noPoints = 3;
    line->dir.noKnots = 3;
    line->dir.knots = static_cast<double *>(VN_calloc(3, sizeof(double)));
    for (int i = 0; i < 3; ++i)
        line->dir.knots[i] = i;
    line->points = static_cast<VN_NurbsPoint *>(VN_calloc(3, sizeof(VN_NurbsPoint)));
    for (int i = 0; i < 3; ++i)
        line->points[i] = weighted(i, 1, 2);
    return line;
}

std::vector<VN_Vector> visited;
// The indices have to run from 0 without gaps or repeats, since each is compared with the number
// of points kept so far.
void keep(VN_Vector *world, int index, void **)
{
    EXPECT_EQ(index, int(visited.size()));
    visited.push_back(*world);
}

struct Points : CurrentScene {
    __VN_Model *shaped(const char *name, VN_ModelType type, void *geometry, __VN_Model *father = nullptr)
    {
        __VN_Model *model = addModel(name, father);
        VN_modelAddDefinition(model, type, geometry);
        return model;
    }
    __VN_Model *meshModel(const char *name, __VN_Model *father = nullptr)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(3);
        mesh->nbVertices = 3;
        for (int i = 0; i < 3; ++i)
            mesh->vertices[i].position = {float(i), 0, 0};
        return shaped(name, VN_MODELTYPE_MESH, mesh, father);
    }
    static void put(__VN_Model *model, VN_Vector translation)
    {
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0};
        VN_modelSetState(model, &one, &none, &translation);
    }
    // With own set, the traversal places the points by the model's own matrix even if latdep names
    // another model.
    static int walk(int (*traverse)(__VN_Model *, VN_PointFunc, void **, int), __VN_Model *model,
                    bool own = false)
    {
        visited.clear();
        return traverse(model, keep, nullptr, own);
    }
};

} // namespace

TEST_F(Points, OfSampledCurvesAreCountedAsDrawn)
{
    VN_Spline *bent = curve(VN_SPLINETYPE_BEZIER, 3);
    bent->keys[1].segment = VN_SEGMENT_STRAIGHT; // the first segment is straight
    VN_Spline *closed = curve(VN_SPLINETYPE_BSPLINE, 5);
    closed->closed = 1;
    // A curve of n curved segments gives 10 * n + 1 points. Three Bezier keys make two segments,
    // and a straight one adds only one point: 1 + 10 + 1 = 12. Five b-spline keys make 5 - 3 = 2
    // segments when open, hence 21, and 5 when closed, hence 51. A cardinal curve needs four keys
    // for its first segment, so three give nothing.
    const struct {
        VN_Spline *spline;
        int result, count;
        const char *name;
    } cases[] = {{curve(VN_SPLINETYPE_LINEAR, 4), 1, 4, "linear"},
                 {bent, 1, 12, "bezier with a straight segment"},
                 {curve(VN_SPLINETYPE_BEZIER, /*keys=*/1), 0, 1, "one key"},
                 {curve(VN_SPLINETYPE_BSPLINE, 5), 1, 21, "b-spline"},
                 {closed, 1, 51, "closed b-spline"},
                 {curve(VN_SPLINETYPE_CARDINAL, 3), 0, 0, "no segment"}};
    for (const auto &entry : cases) {
        __VN_Model *model = shaped(entry.name, VN_MODELTYPE_SPLINE, entry.spline);
        // The shift along Z would show if only one of the two ways of reading applied the model's
        // placement.
        put(model, {0, 0, 5});
        EXPECT_EQ(walk(VN_modelTraversePnts, model), entry.result) << entry.name;
        ASSERT_EQ(int(visited.size()), entry.count) << entry.name;

        // Points read by number must equal the visited ones bit by bit.
        for (int i = 0; i < entry.count && entry.result; ++i) {
            VN_Vector point = {0, 0, 0};
            VN_modelGetPnt(model, i, &point);
            EXPECT_EQ(memcmp(&point, &visited[i], sizeof point), 0) << entry.name << " " << i;
        }
        VN_Vector untouched = {7, 7, 7};
        // The first number past the end leaves the output as it was.
        VN_modelGetPnt(model, entry.count, &untouched);
        EXPECT_EQ(untouched.x, 7) << entry.name;
    }

    // The last point of a segment is where the next one starts; on a Bezier curve that is a key.
    __VN_Model *model = shaped("ends", VN_MODELTYPE_SPLINE, curve(VN_SPLINETYPE_BEZIER, 3));
    walk(VN_modelTraversePnts, model);
    EXPECT_NEAR(visited.back().x, 2, 1e-5f);
    // Ten points of the first segment come before it, so number 10 is the middle key at (1, 1).
    EXPECT_NEAR(visited[10].y, 1, 1e-5f);
}

TEST_F(Points, AreDividedByTheirWeights)
{
    __VN_Model *model = shaped("curve", VN_MODELTYPE_NURBS_CURVE, nurbsCurve());
    EXPECT_EQ(walk(VN_modelTraverseCVs, model), 1);
    ASSERT_EQ(visited.size(), 3u);
    EXPECT_FLOAT_EQ(visited[2].x, 2);

    VN_CtrlVertex vertex = {};
    EXPECT_EQ(VN_edGetCtrlVertex(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), QLN_GEOM_ORIGINAL,
                                 /*shape=*/0, 1, &vertex),
              0);
    EXPECT_EQ(vertex.w, 2);
    EXPECT_EQ(vertex.x, 1);

    const VN_Vector there = {5, 0, 0};
    // Points into the curve itself, so the writes made through the elements below show here.
    const auto *points = static_cast<__VN_NurbsCrv *>(model->data[0])->points;
    VN_elemSetVertex(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), QLN_GEOM_ORIGINAL, /*shape=*/0,
                     /*vertex=*/1, &there);
    EXPECT_EQ(points[1].x, 10); // the weight is kept
    vn_editedPointsMoved(model->data[0], VN_MODELTYPE_NURBS_CURVE);
    EXPECT_EQ(points[0].x, 0) << "the others stay";
    vertex = {5, 0, 0, 3, 0};
    VN_edSetCtrlVertex(dict, vn_elementOf(model), chapter(VN_CHAP_MODELS), QLN_GEOM_ORIGINAL, /*shape=*/0,
                       /*vertex=*/1, &vertex);
    EXPECT_EQ(points[1].w, 3);
    // A control vertex brings its own weight, and 5 * 3 = 15 is stored.
    EXPECT_EQ(points[1].x, 15);
}

TEST_F(Points, OfAFaceRunOnOverItsContours)
{
    VN_Face *face = VN_faceAllocate();
    VN_Spline *outer = curve(VN_SPLINETYPE_LINEAR, 3), *inner = curve(VN_SPLINETYPE_LINEAR, 4);
    // The transfer moves the keys into the face, so the two splines can be disposed of while the
    // face goes on using the keys.
    VN_splineTransfer(outer, &face->contour);
    face->holes = static_cast<VN_Spline *>(VN_calloc(1, sizeof(VN_Spline)));
    VN_splineInit(face->holes);
    VN_splineTransfer(inner, face->holes);
    face->nbHoles = 1;
    face->holes[0].keys[1].flags |= VN_POINT_TAGGED;
    VN_splineDispose(&outer);
    VN_splineDispose(&inner);

    int tagged = 0;
    // Numbers run on from the contour into the holes: 0 to 2 are the contour's three keys and 3 to
    // 6 the hole's four, so 4 is the hole's key 1. Both 7 and -1 lie outside and give null.
    const float *point = VN_modelGetVertexPtr(face, VN_MODELTYPE_FACE, 4, &tagged);
    EXPECT_EQ(point, &face->holes[0].keys[1].position.x);
    EXPECT_EQ(tagged, 1);
    EXPECT_EQ(VN_modelGetVertexPtr(face, VN_MODELTYPE_FACE, 7, &tagged), nullptr);
    EXPECT_EQ(VN_modelGetVertexPtr(face, VN_MODELTYPE_FACE, -1, &tagged), nullptr);

    // In clusters of faces, each point is named by its contour and its number.
    __VN_Model *model = shaped("face", VN_MODELTYPE_FACE, face);
    kluster cluster = {};
    // Each point takes two numbers, with -1 for the outer contour: (-1, 2) is its key 2 with x =
    // 2, and (0, 3) is key 3 of the first hole with x = 3.
    int32_t pairs[] = {-1, 2, 0, 3};
    cluster.nbPoints = 2;
    cluster.indexes = pairs;
    const int index = add(VN_CHAP_CLUSTERS, "cluster", &cluster);
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(model)->index, index, VN_REL_MODEL_CLUSTER);
    VN_Vector out;
    for (int i = 0; i < 2; ++i) {
        ASSERT_NE(VN_elemGetVertex(dict, elem(VN_CHAP_CLUSTERS, index), chapter(VN_CHAP_CLUSTERS),
                                   QLN_GEOM_ORIGINAL, /*shape=*/0, i, &out, &tagged),
                  nullptr);
        EXPECT_EQ(out.x, 2 + i);
    }
}

TEST_F(Points, AreReachedThroughElements)
{
    __VN_Model *model = meshModel("mesh");
    kluster cluster = {}, orphan = {};
    // The mesh has three vertices, so the second index names none: the cluster still counts two
    // points, but reading or writing that one fails.
    int32_t indexes[] = {2, 99};
    cluster.nbPoints = orphan.nbPoints = 2;
    cluster.indexes = orphan.indexes = indexes;
    const int clusterIndex = add(VN_CHAP_CLUSTERS, "cluster", &cluster);
    const int orphanIndex = add(VN_CHAP_CLUSTERS, "orphan", &orphan);
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(model)->index, clusterIndex, VN_REL_MODEL_CLUSTER);
    VN_Vector grid[8] = {};
    VN_Lattice lattice = {};
    lattice.nx = lattice.ny = lattice.nz = 2;
    lattice.points = grid;
    const int latticeIndex = add(VN_CHAP_LATTICES, "lattice", &lattice);

    const int models = chapter(VN_CHAP_MODELS), clusters = chapter(VN_CHAP_CLUSTERS);
    const int lattices = chapter(VN_CHAP_LATTICES);
    __VN_Elem *ofModel = vn_elementOf(model), *ofCluster = elem(VN_CHAP_CLUSTERS, clusterIndex);
    __VN_Elem *ofOrphan = elem(VN_CHAP_CLUSTERS, orphanIndex),
              *ofLattice = elem(VN_CHAP_LATTICES, latticeIndex);
    EXPECT_EQ(VN_elemGetNbVertices(ofModel, models, /*shape=*/-1), 3);
    EXPECT_EQ(VN_elemGetNbVertices(ofCluster, clusters, /*shape=*/0), 2);
    EXPECT_EQ(VN_elemGetNbVertices(ofLattice, lattices, /*shape=*/0), 8);
    EXPECT_EQ(VN_elemGetNbVertices(vn_elementOf(addModel("null")), models, /*shape=*/0), 0);

    VN_errorSetFilter(5);
    const VN_Vector point = {9, 8, 7};
    const struct {
        __VN_Elem *elem;
        int chapter;
        VN_GeomType geom;
        int shape, vertex, error;
        const char *name;
    } cases[] = {{ofModel, models, QLN_GEOM_CURRENT, 0, 1, 0, "vertex"},
                 {ofModel, models, QLN_GEOM_CURRENT, 0, 3, VN_ERR_VERTEX_INDEX, "beyond the last"},
                 {ofModel, models, QLN_GEOM_CURRENT, 0, -1, VN_ERR_VERTEX_INDEX, "before the first"},
                 {ofModel, models, QLN_GEOM_SHAPE, 0, 1, VN_ERR_SHAPE_ID, "shapes count from 1"},
                 {ofCluster, clusters, QLN_GEOM_ORIGINAL, 0, 0, 0, "of a cluster"},
                 {ofCluster, clusters, QLN_GEOM_ORIGINAL, 0, 1, VN_ERR_VERTEX_INDEX, "the model has lost it"},
                 {ofOrphan, clusters, QLN_GEOM_ORIGINAL, 0, 0, VN_ERR_NO_CLUSTER_MODEL, "without a model"}};
    // Each case is written and then read with the same arguments, and both have to agree on
    // whether the point exists.
    for (const auto &entry : cases) {
        EXPECT_EQ(
            VN_elemSetVertex(dict, entry.elem, entry.chapter, entry.geom, entry.shape, entry.vertex, &point),
            entry.error)
            << entry.name;
        // Without an output the result is newly allocated and belongs to the caller, hence the
        // free below; it is null on failure.
        VN_Vector *read = VN_elemGetVertex(dict, entry.elem, entry.chapter, entry.geom, entry.shape,
                                           entry.vertex, /*out=*/nullptr, /*tagged=*/nullptr);
        EXPECT_EQ(read != nullptr, entry.error == 0) << entry.name;
        EXPECT_EQ(read ? read->y : 8, 8) << entry.name;
        free(read);
    }
    // Point 0 of the cluster stands for vertex 2, so the write has gone through to the mesh.
    EXPECT_EQ(static_cast<VN_Mesh *>(model->data[0])->vertices[2].position.y, 8);

    // The call fails as no model owns the lattice, but the point is moved.
    EXPECT_EQ(VN_elemSetVertex(dict, ofLattice, lattices, QLN_GEOM_CURRENT, /*shape=*/0, 5, &point),
              VN_ERR_NO_LATTICE_MODEL);
    EXPECT_EQ(grid[5].z, 7);
    VN_errorSetFilter(0);
}

TEST_F(Points, StandWhereTheDeformedGeometryDoes)
{
    __VN_Model *father = newModel("father"), *model = meshModel("mesh", father);
    put(father, {10, 0, 0});
    put(model, {0, 5, 0});
    model->latdep = father; // the points are stored in the space of the father's deformer

    EXPECT_EQ(walk(VN_modelTraverseCVs, model), 1);
    // Vertex 1 at (1, 0, 0) is moved only by the father's 10; the model's own 5 along Y shows up
    // once own is set.
    EXPECT_EQ(visited[1].x, 11);
    EXPECT_EQ(visited[1].y, 0);
    walk(VN_modelTraverseCVs, model, /*own=*/true);
    EXPECT_EQ(visited[1].y, 5);

    model->latdep = model;
    EXPECT_EQ(walk(VN_modelTraversePnts, father), 1); // a null has one point, its origin
    ASSERT_EQ(visited.size(), 1u);
    EXPECT_EQ(visited[0].x, 10);
}

TEST_F(Points, GoFromOneSpaceToAnother)
{
    __VN_Model *a = newModel("a"), *b = newModel("b", a), *c = newModel("c");
    const VN_Vector scaling = {2, 2, 2}, turn = {0, 0, 1.5707963f}, there = {1, 0, 0};
    VN_modelSetState(a, &scaling, &turn, &there);
    const VN_Vector slant = {0.3f, 0.5f, 0.7f}, apart = {1, -2, 3};
    for (__VN_Model *model : {b, c})
        VN_modelSetState(model, &scaling, &slant, &apart);

    const VN_Vector point = {3, 4, 5};
    VN_Vector out, back;
    // A null model stands for world space. The round trips include b below a, where two placements
    // are combined, and a model to itself.
    for (__VN_Model *from : {a, b, c, static_cast<__VN_Model *>(nullptr)})
        for (__VN_Model *to : {a, b, c}) {
            EXPECT_EQ(VN_elemConvertPos(from, to, &point, &out), &out);
            VN_elemConvertPos(to, from, &out, &back);
            EXPECT_TRUE(near(back, point));
            VN_elemConvertOri(from, to, &point, &out);
            VN_elemConvertOri(to, from, &out, &back);
            EXPECT_TRUE(near(back, point));
        }

    VN_elemConvertPos(a, nullptr, &point, &out);
    // From a to the world, (3, 4, 5) is scaled to (6, 8, 10), turned to (-8, 6, 10) and moved to
    // (-7, 6, 10). An orientation is only turned, which gives (-4, 3, 5). A round trip alone would
    // not notice both directions being wrong in the same way.
    EXPECT_NEAR(out.x, 1 - 8, 1e-4f);
    EXPECT_NEAR(out.y, 6, 1e-4f);
    VN_elemConvertOri(a, nullptr, &point, &out);
    EXPECT_NEAR(out.x, -4, 1e-4f);
}

TEST(Tags, AreLookedForWhereTheModelIsEdited)
{
    __VN_Model *model = VN_modelAllocate("tagged");
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(3);
    mesh->nbVertices = 3;
    VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
    EXPECT_EQ(VN_objectIsTagged(model), 0);
    mesh->vertices[2].flags = VN_VERTEX_TAGGED;
    EXPECT_EQ(VN_objectIsTagged(model), 1);

    VN_Lattice *lattice = VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                               VN_LATINTERP_LINEAR, {0, 0, 0}, {1, 1, 1});
    VN_modelAddILattice(model, /*branch=*/0, 0, lattice);
    EXPECT_EQ(VN_objectIsTagged(model), 0); // now only the tags of the lattice count
    // The last of the 2 * 2 * 2 = 8 points, so the search has to cover the whole lattice.
    lattice->flags[7] = 0x1;
    EXPECT_EQ(VN_objectIsTagged(model), 1);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}
