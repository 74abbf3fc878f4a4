/*
 * Checks the bounding boxes and radii computed for models. The tests build small geometry on the
 * stack and let models refer to it, then compare the box of a single model, of a whole branch and
 * of a model in world space. The first model shown becomes the parent of all later ones, and the
 * fixture detaches the geometry from the models before it disposes of them.
 */
#include <gtest/gtest.h>

#include <vector>

#include "core/deform/metaball.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"

namespace
{

// Models that show geometry made by the test
struct Bounds : testing::Test {
    std::vector<__VN_Model *> models;

    // The geometry belongs to the test body and is gone by now. Each model is turned into a null
    // without definitions first, so that disposing doesn't reach for it. Only the root is disposed
    // of, as the others hang below it. At least one model must have been shown.
    ~Bounds() override
    {
        for (__VN_Model *model : models) {
            model->type = VN_MODELTYPE_NULL;
            model->nbdef = 0;
            model->data = nullptr;
            model->definition = nullptr;
        }
        VN_modelDispose(&models[0], VN_WITHOUT_BROTHERS);
    }

    __VN_Model *show(VN_ModelType type, void *geometry)
    {
        __VN_Model *model = VN_modelAllocate("shown");
        model->type = type;
        model->definition = geometry;
        // The list of definitions is the model's own definition field, a list of one entry to
        // match nbdef.
        model->data = &model->definition;
        model->nbdef = 1;
        if (!models.empty())
            VN_modelCreateParentship(models[0], model);
        models.push_back(model);
        return model;
    }
};

void expectBox(const VN_Vector &min, const VN_Vector &max, const VN_Vector &wantedMin,
               const VN_Vector &wantedMax)
{
    EXPECT_FLOAT_EQ(min.x, wantedMin.x);
    EXPECT_FLOAT_EQ(min.y, wantedMin.y);
    EXPECT_FLOAT_EQ(min.z, wantedMin.z);
    EXPECT_FLOAT_EQ(max.x, wantedMax.x);
    EXPECT_FLOAT_EQ(max.y, wantedMax.y);
    EXPECT_FLOAT_EQ(max.z, wantedMax.z);
}

} // namespace

TEST_F(Bounds, TakeThePointsThatEachKindHas)
{
    VN_Vertex vertex = {};
    vertex.position = {3, 4, 0};
    VN_Mesh mesh = {}, empty = {};
    mesh.vertices = &vertex;
    mesh.nbVertices = 1;

    VN_SplineKey keys[2] = {};
    // Handles are absolute positions, not offsets. They count only for the Bezier spline, whose
    // box therefore reaches from x = -5 to y = 7, while the linear one keeps to its two key
    // positions.
    keys[0].inHandle = {-5, 0, 0};
    keys[1].position = {1, 1, 1};
    keys[1].outHandle = {0, 7, 0};
    VN_Spline linear = {}, bezier = {};
    linear.keys = bezier.keys = keys;
    linear.nbKey = bezier.nbKey = 2;
    bezier.type = VN_SPLINETYPE_BEZIER;

    // The coordinates are stored multiplied by the weight: 2 / 2 puts the point at (1, 1, 1).
    VN_NurbsPoint weighted = {2, 2, 2, 2, 0};
    __VN_NurbsCrv curve = {};
    curve.points = &weighted;
    curve.dir.noPoints = 1;
    VN_Face spline = {}, nurbs = {};
    spline.isSpline = 1;
    spline.contour = linear;
    spline.holes = &bezier;
    spline.nbHoles = 1;
    nurbs.nurbsCurves = &curve;
    // For a face made of NURBS curves this is the number of curves, here just the one.
    nurbs.nbHoles = 1;

    VN_Hvector control[1] = {{9, 9, 9, 1}};
    VN_Vector samples[2] = {{1, 2, 3}, {4, 5, 6}};
    VN_Patch patch = {};
    patch.points = control;
    patch.uNbPoints = patch.vNbPoints = 1;
    patch.uLines = samples;
    patch.nbULines = 1;
    patch.uLinePoints = 2;
    VN_Metaball ball = {};
    ball.ratio = 0.5;

    // aboutY is the largest distance of a point from the Y axis, and aboutOrigin the largest from
    // the origin: (3, 4, 0) gives 3 and 5. They are taken from the points, not from the corners of
    // the box. The Bezier spline has 7 from its handle (0, 7, 0), though its box has a corner
    // about 8.7 away. The meta system keeps an inverted box, with the minimum above the maximum,
    // which any point added later would replace.
    const struct {
        VN_ModelType type;
        void *geometry;
        VN_Vector min, max;
        float aboutY, aboutOrigin;
    } cases[] = {
        {VN_MODELTYPE_MESH, &mesh, {3, 4, 0}, {3, 4, 0}, 3, 5},
        {VN_MODELTYPE_MESH, &empty, {0, 0, 0}, {0, 0, 0}, 0, 0},
        {VN_MODELTYPE_SPLINE, &linear, {0, 0, 0}, {1, 1, 1}, 1.4142135f, 1.7320508f},
        {VN_MODELTYPE_SPLINE, &bezier, {-5, 0, 0}, {1, 7, 1}, 5, 7},
        {VN_MODELTYPE_FACE, &spline, {-5, 0, 0}, {1, 7, 1}, 5, 7},
        {VN_MODELTYPE_FACE, &nurbs, {1, 1, 1}, {1, 1, 1}, 1.4142135f, 1.7320508f},
        {VN_MODELTYPE_NURBS_CURVE, &curve, {1, 1, 1}, {1, 1, 1}, 1.4142135f, 1.7320508f},
        {VN_MODELTYPE_PATCH, &patch, {1, 2, 3}, {4, 5, 6}, 7.2111025f, 8.7749643f},
        {VN_MODELTYPE_METABALL, &ball, {-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}, 0.5f, 0.5f},
        {VN_MODELTYPE_META_SYSTEM, nullptr, {1e10f, 1e10f, 1e10f}, {-1e10f, -1e10f, -1e10f}, 0, 0},
    };
    for (const auto &given : cases) {
        // Several kinds occur twice and the comparisons sit in a helper, so the trace names the
        // type for a failure reported there.
        SCOPED_TRACE(given.type);
        __VN_Model *model = show(given.type, given.geometry);
        VN_modelComputeBounding(model);
        expectBox(model->bmin, model->bmax, given.min, given.max);
        EXPECT_FLOAT_EQ(model->hradius, given.aboutY);
        EXPECT_FLOAT_EQ(model->radius, given.aboutOrigin);
        EXPECT_TRUE(model->flags & VN_MARK_BOUNDED);
    }

    // Lattices are sized by the control points of a patch, not by its surface.
    VN_Vector min, max;
    VN_modelComputeBoundingCP(show(VN_MODELTYPE_PATCH, &patch), &min, &max);
    expectBox(min, max, {9, 9, 9}, {9, 9, 9});
}

TEST_F(Bounds, OfABranchLieInTheSpaceOfItsRoot)
{
    VN_Vertex vertex = {};
    vertex.position = {1, 1, 1};
    VN_Mesh mesh = {}, empty = {};
    mesh.vertices = &vertex;
    mesh.nbVertices = 1;

    __VN_Model *root = show(VN_MODELTYPE_MESH, &mesh);
    __VN_Model *son = show(VN_MODELTYPE_MESH, &mesh);
    // The box of an empty mesh alone is all zeros. Merged into the branch, it would pull the
    // minimum from 1 down to 0.
    show(VN_MODELTYPE_MESH, &empty); // has no points: the box stays as it is
    son->trans = {10, 0, 0};
    root->trans = {100, 100, 100};
    // The translations above are local, so the matrices of the branch have to be brought up to
    // date before any box is taken.
    VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);

    VN_Vector min, max;
    VN_modelHierarchyBounding(root, &min, &max);
    // The root's own offset of 100 doesn't count in its own space. Its vertex stays at (1, 1, 1),
    // and the son's lies 10 further along x.
    expectBox(min, max, {1, 1, 1}, {11, 1, 1});

    // In world space a null counts as one unit to each side.
    EXPECT_EQ(VN_modelComputeBoundingEL(son, &min, &max, VN_identite), 0);
    // In world space both offsets add up: 1 + 10 + 100 = 111 in x and 1 + 100 = 101 in y and z. As
    // a null, the son spans one unit around its origin (110, 100, 100) instead.
    expectBox(min, max, {111, 101, 101}, {111, 101, 101});
    son->type = VN_MODELTYPE_NULL;
    EXPECT_EQ(VN_modelComputeBoundingEL(son, &min, &max, VN_identite), 0);
    expectBox(min, max, {109, 99, 99}, {111, 101, 101});
    son->type = VN_MODELTYPE_METABALL;
    // A metaball gets no box from this function, which reports -1 instead of 0.
    EXPECT_EQ(VN_modelComputeBoundingEL(son, &min, &max, VN_identite), -1);
}
