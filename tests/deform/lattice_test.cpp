/*
 * Tests lattice deformation, where moving a grid of control points carries geometry along. The
 * earlier tests build a grid, displace its points, call VN_latticeTransform with the same geometry
 * as source and destination, and compare points or normals with values worked out independently.
 * The later ones attach lattices to models, for the model itself (branch 0) or its whole branch
 * (branch 1), and go through keys, copying, undo, freezing and mirrored children. Expected points
 * have to be read before a transform, because it overwrites its input. Model tests must refresh,
 * by a time change or a dependency update, before they read the deformed points.
 */
#include "core/deform/lattice.h"

#include <cmath>
#include <string>
#include <utility>

#include "core/construction/model_mesh.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/geometry_kind.h"
#include "core/system/matrix.h"
#include "tests/deform/deformed_scene.h"

namespace
{

struct Lattices : DeformedScene {
    // Gives every axis a different number of points, so mixed-up axes or strides would show. Side
    // 3 makes 3 * 4 * 5 = 60 points, the product that the loops in the tests spell out. The middle
    // axis stays linear whatever interpolation is asked for. Tests that use the grid directly
    // dispose of it themselves, while those that hand it to a model do not.
    static VN_Lattice *cage(int side, VN_LatInterp interpolation, float half = 1)
    {
        return VN_latticeInitialize(side, side + 1, side + 2, interpolation, VN_LATINTERP_LINEAR,
                                    interpolation, {-half, -half, -half}, {half, half, half});
    }
};

VN_Vector through(const float matrix[4][4], const VN_Vector &point)
{
    VN_Vector out;
    VN_vectorMultiplyMatrix(&point, matrix, &out, /*count=*/1);
    return out;
}

VN_Vector wave(double round, double up)
{
    return vector(3 * round - 1.5, 2 * up - 1, sin(5 * round + 3 * up));
}

VN_Spline *bezier()
{
    // The keys do not lie in one plane, and the handles set below stick out by one unit along x on
    // either side, so handles have to be deformed along with the keys.
    VN_Spline *spline = splineThrough({{0, 0, 0}, {2, 1, 0}, {1, 3, 1}, {0, 2, 0}});
    spline->type = VN_SPLINETYPE_BEZIER;
    for (int i = 0; i < spline->nbKey; ++i) {
        spline->keys[i].inHandle = spline->keys[i].position - VN_xAxis;
        spline->keys[i].outHandle = spline->keys[i].position + VN_xAxis;
    }
    return spline;
}

VN_Face *face()
{
    VN_Face *face = VN_faceAllocate();
    VN_Spline *contour = bezier();
    VN_splineTransfer(contour, &face->contour);
    VN_splineDispose(&contour);
    return face;
}

__VN_NurbsCrv *nurbsCurve()
{
    __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
    curve->dir.noPoints = 5;
    curve->points = VN_nurbsPointsAllocate(5);
    for (int i = 0; i < 5; ++i) {
        const double w = 1 + 0.5 * i;
        // Points are stored already multiplied by their weight w. For i = 2, w is 2 and (4, 0, -2,
        // 2) stands for the place (2, 0, -1). The weights grow from 1 to 3, so a deformation that
        // ignored them would miss the expected points.
        curve->points[i] = {w * i, w * (i % 2), -w, w, 0};
    }
    curve->uniformity = VN_KNOTS_OPEN_UNIFORM;
    VN_knotsCrvReparametrization(curve);
    return curve;
}

} // namespace

// Both interpolations keep straight lines, also outside the grid: a matrix applied to all control points moves all
// points of the model by the same matrix.
TEST_F(Lattices, CarryEveryKindOfGeometryAlong)
{
    const VN_Vector scaling = {2, 0.5f, 1.5f}, angles = {0.3f, -0.5f, 1}, offset = {1, 2, -3};
    float matrix[4][4];
    VN_matrixScalRotTrans(&scaling, &angles, &offset, matrix);
    matrix[0][1] += 0.4f; // sheared, too

    const std::pair<VN_ModelType, void *> geometries[] = {
        {VN_MODELTYPE_MESH, octahedron(2, 3)},
        {VN_MODELTYPE_PATCH, patchRound(5, 6, wave)},
        {VN_MODELTYPE_NURBS_SURFACE, nurbsRound(5, 6, wave)},
        {VN_MODELTYPE_SPLINE, bezier()},
        {VN_MODELTYPE_FACE, face()},
        {VN_MODELTYPE_NURBS_CURVE, nurbsCurve()},
    };
    for (const auto &[type, geometry] : geometries) {
        __VN_Model *model = add("model", type, geometry);
        for (const VN_LatInterp interpolation : {VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE}) {
            SCOPED_TRACE("type " + std::to_string(type) + ", interpolation " + std::to_string(interpolation));
            // A half size of 0.7 leaves part of the geometry outside the grid, such as the spline
            // key at y = 3, so extrapolation is tested as well.
            VN_Lattice *lattice = cage(3, interpolation, 0.7f);
            for (int i = 0; i < 3 * 4 * 5; ++i)
                lattice->points[i] = through(matrix, lattice->points[i]);

            // Read anew for each interpolation, because the geometry keeps the deformation of the
            // previous pass.
            std::vector<VN_Vector> expected = pointsOf(model);
            for (VN_Vector &point : expected)
                point = through(matrix, point);
            VN_latticeTransform(lattice, type, geometry, geometry);
            expectNear(pointsOf(model), expected, 1e-3f);
            VN_latticeDispose(&lattice);
        }
    }
    // By now the mesh has gone through the sheared matrix twice. Under shear or uneven scaling,
    // normals that were merely moved like points would no longer be perpendicular.
    expectNormalsPerpendicular(static_cast<VN_Mesh *>(geometries[0].second));
}

// A layer of the grid is moved. Where an axis is smooth, the points in the layer follow by two thirds.
TEST_F(Lattices, EachAxisIsLinearOrSmoothByItself)
{
    for (int smooth = 0; smooth < 3; ++smooth)
        for (int across = 0; across < 3; ++across) {
            VN_LatInterp kinds[3] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
            kinds[smooth] = VN_LATINTERP_BSPLINE;
            // Four points from -3 to 3 put the layers at -3, -1, 1 and 3, so the layer at 1 is an
            // inner one with a neighbor on both sides.
            VN_Lattice *lattice =
                VN_latticeInitialize(4, 4, 4, kinds[0], kinds[1], kinds[2], {-3, -3, -3}, {3, 3, 3});
            // Reads x, y or z by index, relying on the three floats lying one after another in the
            // vector.
            const auto along = [=](const VN_Vector &v) { return (&v.x)[across]; };
            for (int i = 0; i < 64; ++i)
                if (std::fabs(along(lattice->points[i]) - 1) < 0.1f)
                    lattice->points[i] += VN_Vector{0.3f, 0.3f, 0.3f};
            // The point lies exactly in the moved layer, and off the grid points along the other
            // two axes.
            VN_Vector inLayer = {0.2f, 0.2f, 0.2f};
            (&inLayer.x)[across] = 1;
            VN_Mesh *mesh = octahedron(1, 1);
            mesh->vertices[0].position = inLayer;
            VN_latticeTransform(lattice, VN_MODELTYPE_MESH, mesh, mesh);
            // At a grid point a uniform cubic B-spline weighs the neighbors 1/6, 4/6 and 1/6. Only
            // the middle layer moved, which gives 2/3. If the smooth axis is another one, all
            // points it blends have moved alike, their weights add up to 1 and the point follows
            // fully.
            EXPECT_NEAR(length(mesh->vertices[0].position - inLayer) / length(VN_Vector{0.3f, 0.3f, 0.3f}),
                        smooth == across ? 2 / 3.0f : 1, 1e-3f)
                << smooth << across;
            VN_meshDispose(&mesh);
            VN_latticeDispose(&lattice);
        }
}

// A polygon of two triangles passes their common corner twice. The normal at that corner must be turned only once.
TEST_F(Lattices, TurnEachNormalOnce)
{
    const VN_Vector positions[] = {{0, 0, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}};
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->nbVertices = 5;
    mesh->vertices = VN_vertexAllocate(5);
    for (int i = 0; i < 5; ++i)
        mesh->vertices[i].position = positions[i];
    mesh->nbPolygons = 1;
    mesh->polygons = VN_polygonAllocate(1);
    VN_polygonInitialize(&mesh->polygons[0], 6, 0, 1, 2, 0, 3, 4);
    VN_meshUpdate(mesh);
    // Confirms that the shared corner really is one vertex, joined to the four others, before the
    // test relies on it.
    ASSERT_EQ(4, mesh->vertices[0].nbNeighbors);
    for (int i = 0; i < 6; ++i)
        mesh->polygons[0].nodes[i].normal = VN_zAxis;

    // Turning twice would tilt the normal by 1.6 instead of 0.8 radians, clearly off the
    // perpendicular of the turned plane.
    float turn[4][4];
    VN_matrixXRotation(0.8f, turn);
    VN_Lattice *lattice = cage(2, VN_LATINTERP_LINEAR);
    for (int i = 0; i < 2 * 3 * 4; ++i)
        lattice->points[i] = through(turn, lattice->points[i]);
    VN_latticeTransform(lattice, VN_MODELTYPE_MESH, mesh, mesh);
    expectNormalsPerpendicular(mesh);
    VN_latticeDispose(&lattice);
    VN_meshDispose(&mesh);
}

TEST_F(Lattices, NeitherTearNorLoseAPoint)
{
    constexpr int COUNT = 4001;
    for (const VN_LatInterp interpolation : {VN_LATINTERP_LINEAR, VN_LATINTERP_BSPLINE}) {
        VN_Lattice *lattice = cage(3, interpolation);
        for (int i = 0; i < 3 * 4 * 5; ++i)
            lattice->points[i] += vector(sin(2 * i), sin(5 * i), cos(3 * i));

        // A straight line of points, diagonally through the box and far beyond it
        VN_Mesh *line = meshOver(COUNT - 1, 1, /*round=*/false, [](double x, double) {
            return vector(12 * x - 6, 11 * x - 5, 10 * x - 5.5);
        });
        // One unusable point replaces the start of the line. Its NaN must survive and its huge y
        // must come back exactly.
        line->vertices[0].position = {NAN, 1e30f, -1e30f};
        VN_latticeTransform(lattice, VN_MODELTYPE_MESH, line, line);
        EXPECT_TRUE(std::isnan(line->vertices[0].position.x));
        EXPECT_EQ(1e30f, line->vertices[0].position.y);
        // Starts at 2 because point 1 would be compared with the NaN point. Neighbors are about
        // 0.005 apart before the deformation (a length of 19.1 over 4000 steps), so 0.1 allows for
        // strong stretching but not for a jump at a cell border or at the edge of the box.
        for (int i = 2; i < COUNT; ++i)
            ASSERT_LT(length(line->vertices[i].position - line->vertices[i - 1].position), 0.1f)
                << "interpolation " << interpolation << ", point " << i;
        VN_meshDispose(&line);
        VN_latticeDispose(&lattice);
    }
}

// Keys are made at three frames, the middle one last. Each frame must show their blend.
TEST_F(Lattices, KeysBlendFrameByFrame)
{
    __VN_Model *model = add("model", VN_MODELTYPE_MESH, octahedron(1, 1));
    VN_modelAddILattice(model, /*branch=*/0, /*index=*/0, cage(2, VN_LATINTERP_LINEAR));
    VN_edAddLattice(model, /*branch=*/0);
    const VN_Vector corner = pointsOf(model)[0];

    const int formerFrame = VN_frameCurrent;
    // Sets the current frame, since vn_latticeAddKey is given none. The reset makes each height
    // count from the rest shape; without it the heights would add up to 10, 50 and 70.
    const auto addKey = [&](int frame, float height) {
        VN_frameCurrent = frame;
        VN_latticeReset(model->nodeLat[0]);
        for (int i = 0; i < 2 * 3 * 4; ++i)
            model->nodeLat[0]->points[i].y += height;
        vn_latticeAddKey(model, /*branch=*/0);
    };
    addKey(1, 10);
    addKey(21, 40);
    addKey(11, 20);
    // Entry 0 is the lattice being shown and edited, and the three keys follow it.
    ASSERT_EQ(4, model->nbNodeLat);
    fcurve *fcv = VN_edFindFcv(VN_edGetElemFromLattice(model, /*branch=*/0, nullptr), VN_RELGR_GEOM,
                               VN_ATTR_NODE_LATTICE_KEYS);
    ASSERT_TRUE(fcv);
    // Linear blending makes the values below easy to foresee: frame 16 is halfway between 20 and
    // 40, which gives 30, and frame 99 holds the last key's 40.
    VN_fcurveSetInterp(fcv, VN_INTERP_LINEAR);

    const auto heightAt = [&](int frame) {
        at(VN_frameToSec(frame));
        return pointsOf(model)[0].y - corner.y;
    };
    for (const auto &[frame, height] :
         {std::pair{16, 30.0f}, {1, 10.0f}, {6, 15.0f}, {21, 40.0f}, {99, 40.0f}})
        EXPECT_NEAR(height, heightAt(frame), 1e-3f) << frame;

    // Another frame rate leaves keys between the frames. A new key at the frame of such a key replaces it.
    fcv->keys[1].time = 10.6f / VN_frameRate;
    addKey(11, 20);
    EXPECT_EQ(3, fcv->nbKeys);
    EXPECT_NEAR(20, heightAt(11), 1e-3f);

    // A copy has the keys, too. Undo exchanges the whole list of lattices.
    __VN_Model *copy = add("copy", VN_MODELTYPE_MESH, octahedron(1, 1));
    // The copy takes the animation along under this global setting, which is put back right
    // afterwards.
    const int32_t formerSetting = std::exchange(VN_glbDuplic.latticeAnim, 1);
    VN_latticeCopyFromSetup(model, copy);
    VN_glbDuplic.latticeAnim = formerSetting;
    at(VN_frameToSec(16));
    EXPECT_NEAR(30, pointsOf(copy)[0].y - corner.y, 1e-3f);

    void *held[4]; // the same lattices, with the keys in reverse order
    // Entry 0 keeps its place, while entries 1, 2 and 3 are taken from 3, 2 and 1. The curve is
    // untouched and picks lattices by their place in the list, so frame 1 then shows the height 40
    // instead of 10.
    for (int i = 0; i < 4; ++i)
        held[i] = VN_latticeCopy(copy->nodeLat[i > 0 ? 4 - i : 0]);
    // A list of another length than the model's own is refused with 0.
    EXPECT_EQ(0, VN_modelSwapLattice(copy, /*branch=*/0, /*count=*/3, held));
    EXPECT_EQ(1, VN_modelSwapLattice(copy, /*branch=*/0, /*count=*/4, held));
    at(VN_frameToSec(1));
    EXPECT_NEAR(40, pointsOf(copy)[0].y - corner.y, 1e-3f);
    // After the exchange the array holds the lattices that the copy had before, and these are
    // disposed of here.
    for (void *each : held) {
        auto *lattice = static_cast<VN_Lattice *>(each);
        VN_latticeDispose(&lattice);
    }

    // Stepping shows the lattice of a key. When a key is removed, the others keep their frames.
    EXPECT_EQ(0, vn_modelSetLattice(model, /*next=*/1, /*branch=*/0));
    EXPECT_EQ(2, vn_modelSetLattice(model, /*next=*/0, /*branch=*/0));
    EXPECT_NEAR(40, pointsOf(model)[0].y - corner.y, 1e-3f);
    EXPECT_EQ(1, vn_modelSetLattice(model, /*next=*/0, /*branch=*/0));
    EXPECT_EQ(1, vn_latticeRemoveKey(model, /*branch=*/0));
    // With the middle key gone, frame 11 is halfway between 10 at frame 1 and 40 at frame 21,
    // hence 25.
    EXPECT_NEAR(25, heightAt(11), 1e-3f);

    EXPECT_EQ(1, VN_modelRemoveLattice(model, /*branch=*/0, /*updateDependents=*/1));
    EXPECT_EQ(nullptr, model->nodeLat);
    expectNear({pointsOf(model)[0]}, {corner});
    VN_frameCurrent = formerFrame;
}

// A model can have one for itself and one for its branch.
TEST_F(Lattices, AreBothCopied)
{
    __VN_Model *model = add("model", VN_MODELTYPE_MESH, octahedron(1, 1)),
               *copy = add("copy", VN_MODELTYPE_MESH, octahedron(1, 1));
    const int cells[3] = {1, 1, 1};
    const VN_LatInterp kinds[3] = {};
    for (const int branch : {0, 1}) {
        VN_Lattice *lattice = vn_latticeAround(model, branch, cells, kinds);
        // Each lattice gets a different point pulled down, so swapping the two or copying just one
        // of them would show.
        lattice->points[branch].y -= 5;
        vn_modelPutIntoLattice(model, branch, lattice);
    }
    VN_latticeCopyFromSetup(model, copy);
    at(0);
    expectNear(pointsOf(copy), pointsOf(model));
}

// Freezing a lattice into a branch changes the stored geometry, but not its place in the world.
TEST_F(Lattices, FreezeIntoABranchThatStaysWhereItIs)
{
    __VN_Model *root = add("root", VN_MODELTYPE_MESH, octahedron(1, 1)),
               *son = add("son", VN_MODELTYPE_PATCH, patchRound(5, 6, wave), root),
               *grandson = add("grandson", VN_MODELTYPE_MESH, octahedron(1, 2), son);
    const VN_Vector turn = {0.5f, 1, 2}, offset = {1, 2, 0}, size = {1, 2, 3};
    for (__VN_Model *model : {root, son, grandson})
        VN_modelSetState(model, &size, &turn, &offset);

    VN_Lattice *lattice = cage(4, VN_LATINTERP_BSPLINE, 5);
    for (int i = 0; i < 4 * 5 * 6; ++i)
        lattice->points[i] += vector(sin(2 * i), sin(5 * i), cos(3 * i));
    VN_modelAddILattice(root, /*branch=*/1, /*index=*/0, lattice);
    VN_modelUpdateDependency(root, nullptr);
    // The lattice sits on the root, yet it must reach two levels down.
    EXPECT_TRUE(VN_isLatticeDeformed(grandson));

    // Deformed points are stored in the space of the model that latdep names, so that model's
    // matrix leads to the world. Before freezing this is the root; afterwards the grandson names
    // itself, and the same function still fits.
    const auto worldPoints = [&] {
        std::vector<VN_Vector> points;
        for (const __VN_Model *model : {root, son, grandson})
            for (const VN_Vector &point : pointsOf(model))
                points.push_back(through(model->latdep->gmat, point));
        return points;
    };
    const std::vector<VN_Vector> before = worldPoints();
    // vn_freezeLattice receives no model and works on the selection, so the root is made the
    // single selected one.
    list->multiSelect = 0;
    list->lastSelected = VN_findGlData(list, root, VN_GRAF_MODEL);
    vn_freezeLattice(/*branch=*/1);
    EXPECT_EQ(nullptr, root->branchLat);
    EXPECT_EQ(grandson, grandson->latdep);
    expectNear(worldPoints(), before, 1e-2f);
}

// Takes the average of the vertices as the middle and expects normals to point away from it, which
// suits only shapes that bulge around their middle, like the balls and octahedra here. The limit
// of 0.1 also rejects zero normals. A mesh without polygons passes unchecked.
static void expectOutside(const VN_Mesh *mesh)
{
    VN_Vector middle = {0, 0, 0};
    for (int i = 0; i < mesh->nbVertices; ++i)
        middle += mesh->vertices[i].position * (1.0f / float(mesh->nbVertices));
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const VN_Vector out = mesh->vertices[polygon.nodes[0].vertex].position - middle;
        EXPECT_GT(dot(polygon.normal, out), 0.1f);
        EXPECT_GT(dot(polygon.nodes[0].normal, out), 0.1f);
    }
}

// The normals of mirrored parts must still point outwards when their father gets a lattice.
TEST_F(Lattices, LeaveTheNormalsOfMirroredPartsOutside)
{
    __VN_Model *root = add("root", VN_MODELTYPE_MESH, octahedron(1, 1)),
               *part = add("part", VN_MODELTYPE_MESH, octahedron(1, 1), root),
               *tip = add("tip", VN_MODELTYPE_MESH, octahedron(1, 1), part);
    const VN_Vector turn = {0.5f, 1, 2}, offset = {1, 2, 0}, mirrored = {-1, 1, 1};
    // Both are mirrored along x, so the part is mirrored once relative to the root and the tip
    // twice. That covers an odd and an even number of mirrorings.
    for (__VN_Model *model : {part, tip})
        VN_modelSetState(model, &mirrored, &turn, &offset);
    VN_Lattice *lattice = cage(4, VN_LATINTERP_BSPLINE, 5);
    lattice->points[0] -= {1, 1, 1};
    VN_modelAddILattice(root, /*branch=*/1, /*index=*/0, lattice);
    VN_modelUpdateDependency(root, nullptr);

    for (__VN_Model *model : {root, part, tip})
        for (const char *pass : {"first pass", "second pass"}) {
            SCOPED_TRACE(model->name + std::string(", ") + pass);
            ASSERT_EQ(root, model->latdep);
            expectOutside(static_cast<VN_Mesh *>(model->definition));
            auto *home = static_cast<VN_Mesh *>(vn_modelShownCopy(model)); // in the model's own space
            // Computes the normals again from the polygons, so the order of the corners has to
            // agree with the outside, not just the stored normals.
            VN_meshComputesPolygonNormal(home, VN_MESH_ALL);
            expectOutside(home);
            VN_meshDispose(&home);
            VN_modelReadjustDefinition(model);
        }
}

TEST_F(Lattices, LeaveMeshesOfMirroredSurfacesOutside)
{
    __VN_Model *root = add("root", VN_MODELTYPE_MESH, octahedron(1, 1));
    // The grid stays at rest, so the balls keep their shape and only the mirroring can turn
    // normals inwards.
    VN_modelAddILattice(root, /*branch=*/1, /*index=*/0, cage(4, VN_LATINTERP_BSPLINE, 5));
    const VN_Vector none = {0, 0, 0};
    const std::pair<VN_ModelType, void *> balls[] = {
        {VN_MODELTYPE_MESH, VN_meshSphere(1, 8, 12)},
        {VN_MODELTYPE_PATCH, VN_patchSphere(1, 8, 8, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL)},
        {VN_MODELTYPE_NURBS_SURFACE, VN_nurbsSphere(1, 8, 8, 4, 4)}};
    for (const auto &[type, ball] : balls) {
        __VN_Model *part = add("part", type, ball, root);
        // The unmirrored side comes first as a reference, then the same part is mirrored along x.
        for (const float side : {1.0f, -1.0f}) {
            SCOPED_TRACE("type " + std::to_string(type) + ", side " + std::to_string(side));
            const VN_Vector size = {side, 1, 1};
            VN_modelSetState(part, &size, &none, &none);
            VN_modelUpdateDependency(root, nullptr);
            ASSERT_EQ(root, part->latdep);
            VN_Mesh *mesh = VN_modelConvertToMesh(part);
            expectOutside(mesh);
            // The first check covers the normals delivered by the conversion, the second those
            // that follow from the order of the corners.
            VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
            expectOutside(mesh);
            VN_meshDispose(&mesh);
        }
    }
}
