/*
 * Cuts and joins pairs of meshes and judges the results by their volume, their open edges and,
 * where these can be counted by hand, their polygons and vertices. Operands are primitives, prisms
 * from makePrism or several bodies gathered into one mesh, and place moves or bends them. compute
 * fills in the setup, runs the operation and takes over both result meshes. volumeOf then compares
 * them with the operands or with a number worked out beforehand. BooleanPairs does this for random
 * solids; the tests after it take single cases that are hard to cut, such as touching, bent,
 * damaged or self-crossing bodies.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <map>
#include <random>

#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/primitive.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"
#include "tests/geometry/sample_mesh.h"

// ---- Properties of any result

static double volumeOf(const VN_Mesh *mesh)
{
    // Adds up signed tetrahedra between the origin and the triangles of a fan over each loop. For
    // a unit cube with a corner at the origin, only the three far faces count: six triangles of 1
    // each, divided by 6, give 1. Polygons that face inwards count as negative, and loops around
    // holes run the other way and so subtract. Without a mesh the volume is 0.
    double sum = 0;
    for (int i = 0; mesh && i < mesh->nbPolygons; ++i)
        vn_eachLoop(mesh->polygons[i], [&](int first, int last) {
            const auto corner = [&](int k) {
                return toDouble(mesh->vertices[mesh->polygons[i].nodes[k].vertex].position);
            };
            for (int k = first + 1; k < last; ++k)
                sum += dot(corner(first), cross(corner(k), corner(k + 1)));
            return true;
        });
    return sum / 6;
}

// Owns what an operation gave. The answer is 0 where all went well, 1 where a mesh came out with a
// fault, and -1 where there was no operation to do. Either mesh may be null.
struct Result {
    int answer;
    MeshPtr mesh, second;
};

// The setup is a copy, so a test can use its own for several operations.
static Result compute(int operation, VN_Mesh *first, VN_Mesh *second, VN_BoolSetup setup = {})
{
    setup.operation = operation;
    // A 0 in matrix[3][3] means that the caller gave no matrix, and an identity is filled in. The
    // loop leaves that element at 0, as it is also the loop's condition, and the line below sets
    // it to 1. A test with a matrix of its own must set the element itself.
    for (int i = 0; i < 4 && setup.matrix[3][3] == 0; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = i < 3 ? 1.0f : 0.0f;
    setup.matrix[3][3] = setup.normalMatrix[3][3] = 1;
    // The pointers start unset and go straight into owners, so the operation has to write both,
    // with null where there is no mesh.
    VN_Mesh *results[2];
    const int answer = VN_computeBoolean(&setup, first, second, &results[0], &results[1]);
    return {answer, MeshPtr(results[0]), MeshPtr(results[1])};
}

// ---- Random pairs of solids

static MeshPtr makePrism(const std::vector<VN_Fcoor2D> &outline, const std::vector<VN_Fcoor2D> &hole,
                         float height)
{
    // The outline must run counterclockwise seen from above and the hole clockwise, or the faces
    // point inwards. Polygon 0 is the bottom, polygon 1 the top, and the sides follow.
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> polygons(2);
    for (const std::vector<VN_Fcoor2D> *loop : {&outline, &hole}) {
        if (loop->empty())
            continue;
        // Each point gives a lower and an upper position, so point i of this loop is at first + 2
        // * i and the one above it at the next index.
        const int first = int(positions.size()), count = int(loop->size());
        for (const VN_Fcoor2D &p : *loop) {
            positions.push_back({p.x, p.y, 0});
            positions.push_back({p.x, p.y, height});
        }
        // Only the hole comes after other positions. A -1 parts its loop from that of the outline
        // in both end polygons.
        if (first > 0)
            for (int end : {0, 1})
                polygons[size_t(end)].push_back(-1);
        for (int i = 0; i < count; ++i) {
            const int next = (i + 1) % count;
            // The bottom runs backwards so that it faces down. For a square the bottom is 6 4 2 0,
            // the top 1 3 5 7 and the first side 0 2 3 1.
            polygons[0].push_back(first + 2 * (count - 1 - i));
            polygons[1].push_back(first + 2 * i + 1);
            polygons.push_back({first + 2 * i, first + 2 * next, first + 2 * next + 1, first + 2 * i + 1});
        }
    }
    return makeMesh(positions, polygons);
}

using Random = std::mt19937;

// Kinds 0 to 5 are different solids, and the random pairs draw from just these six. A new kind
// needs a larger divisor there as well.
static MeshPtr makeSolid(int kind)
{
    switch (kind) {
    case 0:
        return makeBox();
    case 1: // a concave prism
        return makePrism({{0, 0}, {3, 0}, {3, 1}, {1, 1}, {1, 2}, {3, 2}, {3, 3}, {0, 3}}, {}, 2);
    case 2: // a frame
        return makePrism({{0, 0}, {3, 0}, {3, 3}, {0, 3}}, {{1, 1}, {1, 2}, {2, 2}, {2, 1}}, 1);
    case 3:
        return MeshPtr(VN_meshSphere(1.5f, 9, 14));
    case 4:
        return MeshPtr(VN_meshTorus(0.5f, 1.5f, 8, 12));
    default:
        return MeshPtr(VN_meshCylinder(2, 1, 12, 1, 1));
    }
}

// The links between polygons are dropped first, so that the update builds them anew for the moved
// vertices. The mapping must not mirror the mesh, or its volume turns negative.
static void place(VN_Mesh *mesh, const std::function<VN_Vector(VN_Vector)> &where)
{
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = where(mesh->vertices[i].position);
    vn_meshFreeLinks(mesh);
    VN_meshUpdate(mesh);
}

// Turns in the xy, yz and zx planes one after the other, by up to 3 radians each. Volumes stay the
// same. The angles are copied into the returned function, so it can outlive this call.
static std::function<VN_Vector(VN_Vector)> randomTurn(Random &random)
{
    std::uniform_real_distribution<float> angle(-3, 3);
    const VN_Vector angles = {angle(random), angle(random), angle(random)};
    return [=](VN_Vector p) {
        const auto turn = [](float &a, float &b, float by) {
            // The old value of a is kept in x, because b is worked out after a has been
            // overwritten.
            const float c = std::cos(by), s = std::sin(by), x = a;
            a = c * x - s * b;
            b = s * x + c * b;
        };
        turn(p.x, p.y, angles.x);
        turn(p.y, p.z, angles.y);
        turn(p.z, p.x, angles.z);
        return p;
    };
}

struct Pairs {
    const char *name;
    bool turned;   // each solid by an angle of its own
    bool together; // both by the same angle, after they were placed on a grid
};

class BooleanPairs : public testing::TestWithParam<Pairs>
{
};

// Whatever the polygons look like, the union and the intersection together have the volume of both
// solids, and the difference and the intersection together that of the first. This needs no stored
// results.
TEST_P(BooleanPairs, ClosedSolidsGiveClosedSolidsWhoseVolumesFit)
{
    const VN_KeepThreads threads;
    Random random(7); // hundreds of other seeds were tried, too
    for (int round = 0; round < 130; ++round) {
        MeshPtr solids[2];
        double volumes[2];
        // This turn and the one for each solid are drawn even where they aren't used. So the three
        // kinds of pairs take the same numbers from the generator and meet the same solids.
        const auto common = randomTurn(random);
        // The rounds take turns at sizes of 0.001, 1 and 1000.
        const float scale = std::pow(1000.0f, float(round % 3 - 1));
        const int kinds[2] = {int(random() % 6), int(random() % 6)};
        for (int i : {0, 1}) {
            solids[i] = makeSolid(kinds[i]);
            const auto own = randomTurn(random);
            const auto step = [&] {
                // Steps run from -2 to 2. On the grid of 0.5, many faces and edges coincide, while
                // 0.37 avoids that. The cast comes before the subtraction because the generator's
                // numbers are unsigned and would wrap below 0.
                return float(int(random() % 5) - 2) * (GetParam().turned ? 0.37f : 0.5f);
            };
            const VN_Vector shift = {step(), step(), step()};
            place(solids[i].get(), [&](VN_Vector p) {
                if (GetParam().turned)
                    p = own(p);
                // The shift comes after the solid's own turn and before the common one. So solids
                // placed on a grid still lie flush when both are turned, apart from rounding.
                p += shift;
                return (GetParam().together ? common(p) : p) * scale;
            });
            volumes[i] = volumeOf(solids[i].get());
        }

        const Result sum = compute(VN_BOOLEAN_UNION, solids[0].get(), solids[1].get());
        const Result overlap = compute(VN_BOOLEAN_INTERSECTION, solids[0].get(), solids[1].get());
        const Result rest = compute(VN_BOOLEAN_DIFFERENCE, solids[0].get(), solids[1].get());
        const double both = volumeOf(overlap.mesh.get());
        // Between the smallest and the largest scale, volumes differ by a factor of 1e18, so the
        // tolerance has to go with them.
        const double tolerance = 1e-5 * (volumes[0] + volumes[1]);
        SCOPED_TRACE(testing::Message()
                     << "round " << round << ", solids " << kinds[0] << " and " << kinds[1]);
        // A null mesh is a proper answer here, for example for the overlap of solids that lie
        // apart.
        for (const Result *result : {&sum, &overlap, &rest})
            if (const VN_Mesh *mesh = result->mesh.get()) {
                EXPECT_EQ(openEdges(mesh), 0);
                EXPECT_TRUE(VN_validMesh(result->mesh.get(), /*verbose=*/1));
            }
        // An overlap that is turned inside out would have a negative volume, which the sums below
        // might not tell from a wrong union.
        EXPECT_GE(both, -tolerance);
        EXPECT_NEAR(volumeOf(sum.mesh.get()) + both, volumes[0] + volumes[1], tolerance);
        EXPECT_NEAR(volumeOf(rest.mesh.get()) + both, volumes[0], tolerance);
    }
}

INSTANTIATE_TEST_SUITE_P(, BooleanPairs,
                         testing::Values(Pairs{"turned", true, false}, Pairs{"on a grid", false, false},
                                         Pairs{"on a turned grid", false, true}),
                         [](const auto &info) {
                             // GoogleTest allows only letters, digits and underscores in these
                             // names, so "on a grid" becomes "onagrid".
                             std::string name = info.param.name;
                             std::erase(name, ' ');
                             return name;
                         });

TEST(Boolean, CubesThatTouchOrLieFlushLeaveNothingBetweenThem)
{
    // The counts follow from the cubes. Face on face, each loses one of its 6 faces and 4 of the
    // 16 vertices are shared, which leaves 10 and 12. A smaller cube on top adds 5 faces, and the
    // face below gets a hole: 11 and 16. Taking out a corner adds 3 faces, and 7 vertices replace
    // one: 9 and 14. Cubes that only touch in an edge keep all their own vertices.
    struct {
        const char *what;
        int operation;
        VN_Vector low, high; // of the second box; the first one is the unit cube
        int polygons, vertices;
    } const cases[] = {
        {"face on face", VN_BOOLEAN_UNION, {0, 0, 1}, {1, 1, 2}, 10, 12},
        {"a smaller one on top", VN_BOOLEAN_UNION, {0.25f, 0.25f, 1}, {0.75f, 0.75f, 2}, 11, 16},
        {"flush inside", VN_BOOLEAN_UNION, {0.25f, 0.25f, 0}, {0.75f, 0.75f, 0.5f}, 6, 8},
        {"flush inside", VN_BOOLEAN_INTERSECTION, {0.25f, 0.25f, 0}, {0.75f, 0.75f, 0.5f}, 6, 8},
        {"flush inside", VN_BOOLEAN_DIFFERENCE, {0.25f, 0.25f, 0}, {0.75f, 0.75f, 0.5f}, 11, 16},
        {"apart", VN_BOOLEAN_UNION, {2, 0, 0}, {3, 1, 1}, 12, 16},
        {"apart", VN_BOOLEAN_INTERSECTION, {2, 0, 0}, {3, 1, 1}, 0, 0},
        {"apart", VN_BOOLEAN_DIFFERENCE, {2, 0, 0}, {3, 1, 1}, 6, 8},
        {"face on face", VN_BOOLEAN_INTERSECTION, {0, 0, 1}, {1, 1, 2}, 0, 0},
        {"face on face", VN_BOOLEAN_DIFFERENCE, {0, 0, 1}, {1, 1, 2}, 6, 8},
        {"the same", VN_BOOLEAN_UNION, {0, 0, 0}, {1, 1, 1}, 6, 8},
        {"the same", VN_BOOLEAN_DIFFERENCE, {0, 0, 0}, {1, 1, 1}, 0, 0},
        {"through and through", VN_BOOLEAN_DIFFERENCE, {0.25f, 0.25f, 0}, {0.75f, 0.75f, 1}, 10, 16},
        {"a corner", VN_BOOLEAN_DIFFERENCE, {0.5f, 0.5f, 0.5f}, {1, 1, 1}, 9, 14},
        {"edge on edge", VN_BOOLEAN_UNION, {1, 1, 0}, {2, 2, 1}, 12, 16},
    };
    Random random(3);
    // One turn serves all cases. In the second pass, faces that lay flush exactly do so only up to
    // rounding.
    const auto turn = randomTurn(random);
    for (const bool turned : {false, true})
        for (const auto &c : cases) {
            MeshPtr first = makeBox({1, 1, 1}), second = makeBox({1, 1, 1});
            const VN_Vector size = c.high - c.low;
            place(first.get(), [&](VN_Vector p) { return turned ? turn(p) : p; });
            place(second.get(), [&](VN_Vector p) {
                // The unit cube is stretched to the box from low to high before the turn, so both
                // cubes turn together and keep their places.
                p = {c.low.x + p.x * size.x, c.low.y + p.y * size.y, c.low.z + p.z * size.z};
                return turned ? turn(p) : p;
            });
            const Result result = compute(c.operation, first.get(), second.get());
            // An empty result may come without a mesh, which counts as no polygons and no
            // vertices.
            EXPECT_EQ(result.mesh ? result.mesh->nbPolygons : 0, c.polygons)
                << c.what << c.operation << turned;
            EXPECT_EQ(result.mesh ? result.mesh->nbVertices : 0, c.vertices)
                << c.what << c.operation << turned;
            EXPECT_TRUE(!result.mesh || VN_validMesh(result.mesh.get(), /*verbose=*/1))
                << c.what << c.operation << turned;
        }
}

// Operands that aren't valid solids
TEST(Boolean, SheetsInvertedAndLooseOperands)
{
    const auto ball = [] { return MeshPtr(VN_meshSphere(1, 16, 24)); };
    const double volume = volumeOf(ball().get());
    // Takes the mesh over and hands it back, so a moved ball can be made in one expression.
    const auto moved = [](MeshPtr mesh, VN_Vector by) {
        place(mesh.get(), [=](VN_Vector p) { return p + by; });
        return mesh;
    };

    // The space behind a sheet counts as inside, so the sheet cuts the ball in two.
    MeshPtr sheet = moved(makeGrid(4, 4), {-2, -2, 0.01f});
    // The sheet lies 0.01 above the middle of the ball. That moves about 0.01 times pi, or 0.03,
    // from one half to the other, which the tolerance of 0.05 allows for.
    EXPECT_NEAR(volumeOf(compute(VN_BOOLEAN_DIFFERENCE, ball().get(), sheet.get()).mesh.get()), volume / 2,
                0.05);
    const Result half = compute(VN_BOOLEAN_INTERSECTION, ball().get(), sheet.get());
    EXPECT_NEAR(volumeOf(half.mesh.get()), volume / 2, 0.05);
    EXPECT_EQ(openEdges(half.mesh.get()), 0);
    // A ball subtracted from a sheet leaves a hole with a bowl below.
    const Result dent = compute(VN_BOOLEAN_DIFFERENCE, sheet.get(), ball().get());
    // The border of a grid of 4 by 4 has 16 edges. A gap between the hole and the bowl would add
    // to them.
    EXPECT_EQ(openEdges(dent.mesh.get()), 16) << "the sheet's own border";

    // For an inverted ball, the space around it is inside.
    MeshPtr inverted = moved(ball(), {0.5f, 0, 0});
    const double rest = volumeOf(compute(VN_BOOLEAN_DIFFERENCE, ball().get(), inverted.get()).mesh.get());
    // What the ball shares with the space around the other one is what is left when that one is
    // subtracted, so both volumes must agree.
    vn_meshInverse(inverted.get());
    EXPECT_NEAR(volumeOf(compute(VN_BOOLEAN_INTERSECTION, ball().get(), inverted.get()).mesh.get()), rest,
                1e-4);

    // Triangles that only touch, without common vertices, count as a solid, too.
    MeshPtr sphere = moved(ball(), {0.5f, 0, 0});
    // The loop below reads just three corners of each polygon, so there must be no larger ones.
    VN_meshTriangulate(sphere.get());
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> triangles;
    for (int i = 0; i < sphere->nbPolygons; ++i) {
        // Each triangle gets three positions of its own. They are also shifted by up to 2e-7, so
        // corners that belong together can't be found by comparing them exactly.
        triangles.push_back({3 * i, 3 * i + 1, 3 * i + 2});
        for (int k = 0; k < 3; ++k)
            positions.push_back(sphere->vertices[sphere->polygons[i].nodes[k].vertex].position +
                                VN_Vector{0, 0, 1e-7f * float(k)});
    }
    MeshPtr loose = makeMesh(positions, triangles);
    VN_meshUpdate(loose.get());
    const Result cut = compute(VN_BOOLEAN_DIFFERENCE, ball().get(), loose.get());
    EXPECT_EQ(openEdges(cut.mesh.get()), 0);
    EXPECT_NEAR(volumeOf(cut.mesh.get()), rest, 1e-4);

    VN_Mesh *results[2];
    // A setup of zeros names no operation, and the answer must say so.
    VN_BoolSetup wrong = {};
    EXPECT_EQ(VN_computeBoolean(&wrong, sphere.get(), sphere.get(), &results[0], &results[1]), -1)
        << "no operation";
}

// Taking a corner off the first box leaves its 6 faces and adds 3 from the second box. The modes
// put these 9 polygons into one mesh, into two, or leave out one of the groups.
TEST(Boolean, OperandsComeBackApart)
{
    VN_BoolSetup setup = {};
    // Polygons that come from the second box are told by their material, which this offset raises
    // to 2.
    setup.materialOffset = 2;
    setup.materialLimit = 2;
    MeshPtr first = makeBox(), second = makeBox();
    place(second.get(), [](VN_Vector p) { return p + VN_Vector{0.5f, 0.5f, 0.5f}; });
    first->creaseAngle = 35;
    // The cosine of 35 degrees. Both fields are set by hand and have to agree.
    first->creaseCos = 0.81915f;
    const struct {
        int mode, polygons, others;
    } cases[] = {{VN_BOOLEAN_ONE_MESH, 9, 0},
                 {VN_BOOLEAN_TWO_MESHES, 6, 3},
                 {VN_BOOLEAN_FIRST_ONLY, 6, 0},
                 {VN_BOOLEAN_SECOND_ONLY, 3, 0}};
    for (const auto &c : cases) {
        setup.resultMode = c.mode;
        const Result result = compute(VN_BOOLEAN_DIFFERENCE, first.get(), second.get(), setup);
        ASSERT_TRUE(result.mesh);
        // Modes that give no second mesh pass this check because a missing one counts as 35.
        for (const VN_Mesh *mesh : {result.mesh.get(), result.second.get()})
            EXPECT_EQ(mesh ? mesh->creaseAngle : 35, 35) << "they are shaded as the first one";
        EXPECT_EQ(result.mesh->nbPolygons, c.polygons) << c.mode;
        EXPECT_EQ(result.second ? result.second->nbPolygons : 0, c.others) << c.mode;
        int ofSecond = 0;
        for (int i = 0; i < result.mesh->nbPolygons; ++i)
            ofSecond += result.mesh->polygons[i].material == 2;
        EXPECT_EQ(ofSecond, c.mode == VN_BOOLEAN_ONE_MESH || c.mode == VN_BOOLEAN_SECOND_ONLY ? 3 : 0)
            << c.mode;
    }
}

// The matrix mirrors the second operand, and the cleanup joins coplanar faces and removes vertices on straight edges
TEST(Boolean, MatricesAndCleanup)
{
    VN_BoolSetup setup = {};
    for (int i = 0; i < 4; ++i)
        setup.matrix[i][i] = setup.normalMatrix[i][i] = i == 0 ? -1.0f : 1.0f;
    // With x mirrored and then moved by 1.5, the second cube reaches from 0.5 to 1.5. Together
    // with the first, from 0 to 1, that makes a volume of 1.5. The translation is in the last row.
    setup.matrix[3][0] = 1.5f;
    MeshPtr cubes[2] = {MeshPtr(VN_meshCube({1, 1, 1}, {0, 0, 0})),
                        MeshPtr(VN_meshCube({1, 1, 1}, {0, 0, 0}))};
    EXPECT_NEAR(volumeOf(compute(VN_BOOLEAN_UNION, cubes[0].get(), cubes[1].get(), setup).mesh.get()), 1.5,
                1e-5);
    // Without cleanup the four long sides stay in two pieces each, which gives 10 polygons and 12
    // vertices. With it a plain box is left, with 6 and 8.
    for (const int clean : {0, 1}) {
        setup.facesCleanup = setup.edgesCleanup = clean;
        const Result sum = compute(VN_BOOLEAN_UNION, cubes[0].get(), cubes[1].get(), setup);
        EXPECT_EQ(sum.mesh->nbPolygons, clean ? 6 : 10);
        EXPECT_EQ(sum.mesh->nbVertices, clean ? 8 : 12);
        EXPECT_EQ(openEdges(sum.mesh.get()), 0);
        // The faces of a box are flat, so the normal at each corner must equal that of its
        // polygon, also where two pieces were joined.
        for (int i = 0; i < sum.mesh->nbPolygons; ++i)
            for (int k = 0; k < 4; ++k)
                EXPECT_LT(length(sum.mesh->polygons[i].nodes[k].normal - sum.mesh->polygons[i].normal),
                          1e-5f);
    }
}

// Some vertices of this ball lie closer together than cuts are exact.
TEST(Boolean, AFlatBallThatLeansALittleIsCut)
{
    VN_BoolSetup setup = {};
    // The rows flatten the ball to a fifth in y, lean it by 3e-5 and raise it by 0.6. It then
    // reaches from 0.4 to 0.8, so only its lowest tenth of a unit dips into the cube that ends at
    // 0.5.
    const VN_Vector rows[] = {{1, 3e-5f, 0}, {-6e-7f, 0.2f, 0}, {0, 0, 1}, {0, 0.6f, 0}};
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 3; ++k)
            setup.matrix[i][k] = (&rows[i].x)[k];
    // This also tells compute to keep the matrix instead of filling in an identity.
    setup.matrix[3][3] = 1;
    const MeshPtr cube(VN_meshCube({0.5f, 0.5f, 0.5f}, {-0.5f, -0.5f, -0.5f})), ball(VN_meshSphere(1, 8, 8));
    const Result common = compute(VN_BOOLEAN_INTERSECTION, cube.get(), ball.get(), setup);
    EXPECT_EQ(common.answer, 0);
    EXPECT_GT(volumeOf(common.mesh.get()), 0.05);
}

// Long triangles of the bent front and back would cross the other sides.
TEST(Boolean, ASlantedStrokeIsEngravedInARing)
{
    std::vector<VN_Fcoor2D> outline;
    // The first side runs from x = -0.4 to 0.4 along the lower edge, the second back along the
    // upper one, which makes the outline counterclockwise. It is 0.8 long and 0.08 high, so its
    // area is 0.064.
    for (const float side : {-1.0f, 1.0f})
        for (int i = -4; i <= 4; ++i)
            outline.push_back({-0.1f * side * float(i), -0.03f * side * float(i) + 0.04f * side});
    const MeshPtr ring(VN_meshCylinder(0.5f, 0.98f, 24, 1, 4));
    // A side of the ring spans about 0.26 radians. Steps of 0.1 therefore start the stroke at
    // different places within a side.
    for (int step = 0; step < 20; ++step) {
        const MeshPtr stroke = makePrism(outline, {}, 0.1f);
        place(stroke.get(), [=](VN_Vector p) {
            // The outline's x becomes an angle and its height a radius from 0.9 to 1. With the
            // ring's surface at 0.98, the stroke goes about 0.08 deep and takes away 0.064 * (0.98
            // * 0.98 - 0.9 * 0.9) / 2, or nearly 0.005.
            const float angle = p.x + 0.1f * float(step), radius = 0.9f + p.z;
            return VN_Vector{radius * std::sin(angle), p.y, radius * std::cos(angle)};
        });
        const Result result = compute(VN_BOOLEAN_DIFFERENCE, ring.get(), stroke.get());
        EXPECT_EQ(result.answer, 0) << step;
        EXPECT_NEAR(volumeOf(result.mesh.get()), volumeOf(ring.get()) - 0.005, 0.001) << step;
    }
}

// The back of the letter nearly coincides with many narrow polygons of the ring.
TEST(Boolean, ALetterStandsOnTheSurfaceOfAFineRing)
{
    const MeshPtr ring(VN_meshCylinder(0.5f, 1, 256, 1, 4));
    std::vector<VN_Fcoor2D> outline, hole;
    for (int i = 0; i < 40; ++i) {
        const float angle = float(i) * float(M_PI) / 20, x = std::cos(angle), y = std::sin(angle);
        outline.push_back({0.15f * x, 0.2f * y});
        // The minus sign makes the hole run the opposite way to the outline, as makePrism needs
        // it.
        hole.push_back({0.08f * x, -0.15f * y});
    }
    for (int step = 0; step < 8; ++step) {
        const MeshPtr letter = makePrism(outline, hole, 0.1f);
        place(letter.get(), [=](VN_Vector p) {
            // The letter starts at the ring's own radius of 1. The two bodies hardly overlap, so
            // the volume of the union is nearly the sum of both.
            const float angle = p.x + 0.2f * float(step), radius = 1 + p.z;
            return VN_Vector{radius * std::sin(angle), p.y, radius * std::cos(angle)};
        });
        const Result result = compute(VN_BOOLEAN_UNION, ring.get(), letter.get());
        EXPECT_EQ(result.answer, 0) << step;
        EXPECT_NEAR(volumeOf(result.mesh.get()), volumeOf(ring.get()) + volumeOf(letter.get()), 1e-3) << step;
    }
}

// The cut has gaps, through which the rest of the ball could be taken for a part of the hole.
TEST(Boolean, ASolidThatCrossesItselfCutsNoMoreThanItsSize)
{
    // The two slanted sides of the wedge cross at a height of about 0.83, and the tip above runs
    // the wrong way round. Both parts together cover about 0.43, so no proper cut can take more
    // than the 0.5 allowed below.
    const MeshPtr ball(VN_meshSphere(1, 24, 48)),
        wedge = makePrism({{0, 0}, {1, 0}, {0.2f, 1}, {0.4f, 1}}, {}, 1);
    for (int step = 0; step < 3; ++step) {
        // The same wedge is moved on in each round, so the shifts add up.
        place(wedge.get(), [](VN_Vector p) { return p + VN_Vector{0, 0.03f, 0.13f}; });
        const Result result = compute(VN_BOOLEAN_DIFFERENCE, ball.get(), wedge.get());
        EXPECT_GT(volumeOf(result.mesh.get()), volumeOf(ball.get()) - 0.5) << step;
    }
}

// Nearly half of the surface lies inside the solid. Where no attempt closes the result, its gaps must stay few.
TEST(Boolean, ARingTooThickForItsHoleIsCut)
{
    // The tube has a radius of 1 and the ring one of only 0.7, so the tube runs through itself
    // around the centre. The box begins at x = 0 and takes one of two equal halves.
    const MeshPtr ring(VN_meshTorus(1, 0.7f, 12, 24)), half(VN_meshCube({3, 3, 3}, {0, -1.5f, -1.5f}));
    for (const int operation : {VN_BOOLEAN_INTERSECTION, VN_BOOLEAN_DIFFERENCE}) {
        const Result result = compute(operation, ring.get(), half.get());
        EXPECT_LT(openEdges(result.mesh.get()), 30) << operation;
        EXPECT_NEAR(volumeOf(result.mesh.get()), volumeOf(ring.get()) / 2, 0.1) << operation;
    }
}

// The curves of the outline were joined a little past their common point, so it has two loops too small to be seen.
TEST(Boolean, AVaultIsHalvedExactlyAtItsRidge)
{
    for (const double past : {1e-5, 5e-5, 1e-4, 5e-4, 1e-3}) {
        std::vector<VN_Fcoor2D> outline;
        for (const double radius : {3.0, -2.7}) // inside, the outline runs back
            for (const double start : {0.0, M_PI / 2 - past})
                for (int i = 0; i <= 12; ++i) {
                    const double angle = start + (M_PI / 2 + past) * i / 12;
                    outline.push_back(
                        {float(radius * std::cos(angle)), float(std::fabs(radius) * std::sin(angle))});
                }
        // The box starts at x = 0, exactly where the vault has its ridge and the tiny loops lie,
        // and reaches beyond the vault on its other sides.
        const MeshPtr half(VN_meshCube({4, 4, 5}, {0, -1, -1}));
        for (const bool isLinked : {false, true}) // if not, its polygons don't share their edges
            for (const int operation : {VN_BOOLEAN_INTERSECTION, VN_BOOLEAN_DIFFERENCE}) {
                // makePrism doesn't link the polygons itself, so without the update below the
                // vault goes in unlinked.
                const MeshPtr vault = makePrism(outline, {}, 4);
                if (isLinked)
                    VN_meshUpdate(vault.get());
                const Result result = compute(operation, vault.get(), half.get());
                const testing::ScopedTrace trace(__FILE__, __LINE__, std::to_string(past));
                EXPECT_EQ(result.answer, 0) << isLinked << operation;
                EXPECT_EQ(openEdges(result.mesh.get()), 0) << isLinked << operation;
                EXPECT_NEAR(volumeOf(result.mesh.get()), volumeOf(vault.get()) / 2, 1e-3) << isLinked;
            }
    }
}

// The bodies of one mesh may overlap, lie inside one another, or be hollows
TEST(Boolean, AnOperandMayConsistOfSeveralBodies)
{
    struct Box {
        float low, high; // on all three axes
        bool hollow;
    };
    // Space that several bodies cover counts once: two cubes of 8 that share a unit cube have 15.
    // A hollow takes its volume away, and a body inside it adds its own again: 27 - 8 + 1. In the
    // last case the hollow lies within three bodies at once and still takes away 0.2 cubed, or
    // 0.008.
    const struct {
        const char *what;
        std::vector<Box> boxes;
        double volume;
    } cases[] = {
        {"overlapping", {{0, 2, false}, {1, 3, false}}, 15},
        {"one in the other", {{0, 2, false}, {0.5f, 1, false}}, 8},
        {"touching in a corner, and apart", {{0, 1, false}, {1, 2, false}, {2.5f, 3, false}}, 2.125},
        {"a body in a hollow", {{0, 3, false}, {0.5f, 2.5f, true}, {1, 2, false}}, 27 - 8 + 1},
        {"all of it", {{0, 2, false}, {1, 3, false}, {0.5f, 1.5f, false}, {1.2f, 1.4f, true}}, 15 - 0.008}};
    for (const auto &c : cases) {
        std::vector<VN_Vector> positions;
        std::vector<std::vector<int>> polygons;
        for (const Box &box : c.boxes) {
            const MeshPtr cube(makeBox({1, 1, 1}));
            const int first = int(positions.size());
            for (int i = 0; i < 8; ++i)
                positions.push_back(cube->vertices[i].position * (box.high - box.low) +
                                    VN_Vector{box.low, box.low, box.low});
            // For a hollow the corners are taken backwards, so its faces point into the empty
            // space.
            for (int i = 0; i < 6; ++i) {
                polygons.emplace_back();
                for (int k = 0; k < 4; ++k)
                    polygons.back().push_back(first + cube->polygons[i].nodes[box.hollow ? 3 - k : k].vertex);
            }
        }
        // The box around them has sides of 5 and thus a volume of 125. The bodies lie between 0
        // and 3 and don't touch it, so the difference shows all of their surface.
        MeshPtr bodies = makeMesh(positions, polygons), around(VN_meshCube({4, 4, 4}, {-1, -1, -1}));
        VN_meshUpdate(bodies.get());
        const Result rest = compute(VN_BOOLEAN_DIFFERENCE, around.get(), bodies.get());
        EXPECT_NEAR(volumeOf(rest.mesh.get()), 125 - c.volume, 1e-3) << c.what;
        EXPECT_EQ(openEdges(rest.mesh.get()), 0) << c.what;
        EXPECT_NEAR(volumeOf(compute(VN_BOOLEAN_INTERSECTION, bodies.get(), around.get()).mesh.get()),
                    c.volume, 1e-3)
            << c.what;
    }
}

// A single vertex far away must not count for the size of the mesh. All other vertices would then seem to coincide.
TEST(Boolean, AVertexThatIsLostInADamagedFileTakesOnlyItsPolygonsAlong)
{
    const MeshPtr cutter(VN_meshCube({2, 2, 2}, {1, 0, 0}));
    const MeshPtr sphere(VN_meshSphere(1, 48, 64));
    // The same cut through the undamaged sphere is the measure for the damaged ones.
    const double half = volumeOf(compute(VN_BOOLEAN_DIFFERENCE, sphere.get(), cutter.get()).mesh.get());
    // The square of 1e30 no longer fits into a float, infinity spoils any extent it enters, and
    // comparisons with NaN are false. A check that catches one of these may miss another.
    for (const float lost : {1e9f, 1e30f, INFINITY, NAN}) {
        const MeshPtr damaged(VN_meshSphere(1, 48, 64));
        damaged->vertices[damaged->nbVertices / 2].position.y = lost;
        const Result result = compute(VN_BOOLEAN_DIFFERENCE, damaged.get(), cutter.get());
        EXPECT_NEAR(volumeOf(result.mesh.get()), half, 0.05) << lost;
    }
}

// Copies of a mesh as one mesh, each moved to another place
static MeshPtr gather(const VN_Mesh &part, const std::vector<VN_Vector> &offsets)
{
    // Each copy gets vertices of its own, even where copies touch. Its polygons refer to them by
    // the old index plus the number of positions before it.
    std::vector<VN_Vector> positions;
    std::vector<std::vector<int>> polygons;
    for (const VN_Vector &offset : offsets) {
        const int first = int(positions.size());
        for (int i = 0; i < part.nbVertices; ++i)
            positions.push_back(part.vertices[i].position + offset);
        for (int i = 0; i < part.nbPolygons; ++i) {
            polygons.emplace_back();
            for (int k = 0; k < part.polygons[i].nbNodes; ++k)
                polygons.back().push_back(first + part.polygons[i].nodes[k].vertex);
        }
    }
    MeshPtr gathered = makeMesh(positions, polygons);
    VN_meshUpdate(gathered.get());
    return gathered;
}

// Eight touching cubes whose polygons share no edges don't become one solid, so several attempts are made.
TEST(Boolean, AFaultOfTheResultIsToldOnce)
{
    const MeshPtr cube(VN_meshCube({1, 1, 1}, {0, 0, 0})),
        cutter(VN_meshCube({0.4f, 0.4f, 0.4f}, {-0.3f, -0.3f, -0.3f})),
        block = gather(
            *cube, {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {1, 1, 0}, {0, 0, 1}, {1, 0, 1}, {0, 1, 1}, {1, 1, 1}});
    // gather has linked the polygons of each cube, so the links have to be removed again for this
    // test.
    vn_meshFreeLinks(block.get());
    testing::internal::CaptureStderr();
    const Result result = compute(VN_BOOLEAN_DIFFERENCE, block.get(), cutter.get());
    const std::string messages = testing::internal::GetCapturedStderr();
    // The fault is told by the answer, but a mesh is still given and has to have the right volume.
    EXPECT_EQ(result.answer, 1);
    // The first and the last mention are the same, so the word occurs no more than once however
    // many attempts were made.
    EXPECT_EQ(messages.find("collision"), messages.rfind("collision")) << messages;
    // The cutter reaches from -0.3 to 0.4 and so takes a cube of 0.4 from the corner of the block,
    // which is 0.064 of its 8.
    EXPECT_NEAR(volumeOf(result.mesh.get()), 8 - 0.064, 1e-4);
}

// A ray that tests whether one part lies in another runs along the ends of all parts.
TEST(Boolean, PartsBetweenTwoTiltedPlanesStayApart)
{
    // The prisms reach from 0 to 0.5 in height and the slab starts at 0.2, so 0.3 of 0.5, or 0.6
    // of the volume, is common to both.
    const MeshPtr corner = makePrism({{0, 0}, {1, 0}, {1, 0.2f}, {0.2f, 0.2f}, {0.2f, 1}, {0, 1}}, {}, 0.5f),
                  slab(VN_meshCube({9, 9, 1}, {-9, -9, 0.2f}));
    const MeshPtr parts = gather(*corner, {{0, 0, 0}, {0.3f, 0.3f, 0}, {0.6f, 0.6f, 0}, {0.9f, 0.9f, 0}});
    for (int step = 0; step < 10; ++step) {
        // Parts and slab turn together by 0.3 radians, a little further in each round. Their
        // places relative to each other stay the same, and so does the expected share.
        for (VN_Mesh *mesh : {parts.get(), slab.get()})
            place(mesh, [](VN_Vector p) {
                const float c = std::cos(0.3f), s = std::sin(0.3f);
                return VN_Vector{p.x, c * p.y - s * p.z, s * p.y + c * p.z};
            });
        const Result common = compute(VN_BOOLEAN_INTERSECTION, parts.get(), slab.get());
        EXPECT_NEAR(volumeOf(common.mesh.get()), 0.6 * volumeOf(parts.get()), 1e-4) << step;
    }
}

// The centre of all faces may lie in a face that a part half covers.
TEST(Boolean, PartsCentredInFlatFacesLoseHalfOfTheirVolume)
{
    const MeshPtr cube(VN_meshCube({0.75f, 0.75f, 0.75f}, {-0.75f, -0.75f, -0.75f})),
        ball(VN_meshSphere(0.13f, 10, 20));
    std::vector<VN_Vector> offsets;
    // Nine balls sit on each of the six faces, with their centres in the face. They are 0.36 apart
    // and 0.26 wide, so none touches another. Half of each lies in the cube, which makes 27 whole
    // balls for the 54.
    for (int axis = 0; axis < 3; ++axis)
        for (const float side : {-0.75f, 0.75f})
            for (int i = 0; i < 9; ++i) {
                const float position[3] = {side, 0.36f * float(i % 3 - 1), 0.36f * float(i / 3 - 1)};
                // The indices turn the coordinates round: for axis 0 the side is x, for axis 1 it
                // is y, and for axis 2 it is z.
                offsets.push_back(
                    {position[(3 - axis) % 3], position[(4 - axis) % 3], position[(5 - axis) % 3]});
            }
    const MeshPtr balls = gather(*ball, offsets);
    const Result die = compute(VN_BOOLEAN_DIFFERENCE, cube.get(), balls.get());
    EXPECT_EQ(die.answer, 0);
    EXPECT_EQ(openEdges(die.mesh.get()), 0);
    EXPECT_NEAR(volumeOf(die.mesh.get()), volumeOf(cube.get()) - 27 * volumeOf(ball.get()), 1e-4);
}

// One body enters the other along edges that both have.
TEST(Boolean, BodiesWithARingOfEdgesInCommon)
{
    const MeshPtr ball(VN_meshSphere(1, 16, 24));
    const double volume = volumeOf(ball.get());
    for (const int axis : {0, 1, 2}) {
        const MeshPtr egg(VN_meshSphere(1, 16, 24));
        place(egg.get(), [=](VN_Vector p) {
            float &height = (&p.x)[axis];
            // One half of the ball is stretched to twice its height and the other pressed to half,
            // while the ring between them stays where it is.
            height *= height > 0 ? 2 : 0.5f;
            return p;
        });
        // In parts of the ball's volume, the egg has 1 above the ring and 0.25 below, the ball 0.5
        // on either side. The union thus has 1 + 0.5, the intersection 0.5 + 0.25, and the ball
        // without the egg 0.25.
        const struct {
            int operation;
            double fraction;
        } cases[] = {{VN_BOOLEAN_UNION, 1.5}, {VN_BOOLEAN_INTERSECTION, 0.75}, {VN_BOOLEAN_DIFFERENCE, 0.25}};
        for (const auto &c : cases) {
            const Result result = compute(c.operation, ball.get(), egg.get());
            EXPECT_EQ(openEdges(result.mesh.get()), 0) << axis << c.operation;
            EXPECT_NEAR(volumeOf(result.mesh.get()), c.fraction * volume, 1e-3 * volume)
                << axis << c.operation;
        }
    }
}

// Which triangles around the edge belong to the same body follows from their normals.
TEST(Boolean, TetrahedraThatTouchInAnEdgeStayApart)
{
    const VN_Vector low = {0, 0, 0}, high = {0, 0, 2};
    for (int turned = 0; turned < 12; ++turned) {
        // The edge from low to high is common to both bodies. The other two corners stand around
        // it, one radian apart.
        const auto tetrahedron = [&](float angle) {
            const auto outer = [&](float by, float height) {
                return VN_Vector{std::cos(angle + by), std::sin(angle + by), height};
            };
            return makeMesh({low, high, outer(0, 0.5f), outer(1, 1.2f)},
                            {{2, 1, 0}, {1, 3, 0}, {3, 2, 0}, {2, 3, 1}});
        };
        const float angle = 0.5f * float(turned);
        // The first body takes up the angles from 0 to 1 and the second those from 2.5 to 3.5, so
        // they meet only in the edge. Each must keep its own 4 vertices and 4 polygons, including
        // both ends of that edge.
        const MeshPtr first = tetrahedron(angle), second = tetrahedron(angle + 2.5f);
        VN_meshUpdate(first.get());
        VN_meshUpdate(second.get());
        const Result both = compute(VN_BOOLEAN_UNION, first.get(), second.get());
        ASSERT_TRUE(both.mesh);
        EXPECT_EQ(both.mesh->nbVertices, 8) << turned;
        EXPECT_EQ(both.mesh->nbPolygons, 8) << turned;
        EXPECT_NEAR(volumeOf(both.mesh.get()), 2 * volumeOf(first.get()), 1e-5) << turned;
    }
}

// Where two parts touch in an edge, a vertex on that edge keeps them apart. The next boolean might clean it up, or
// another body might have a corner there.
TEST(Boolean, PartsThatTouchInAnEdgeStayWholeInTheNextOnes)
{
    struct Step {
        int operation;
        VN_Vector low, high;
    };
    // The first step of a row only gives the box to start from; its operation isn't carried out.
    // All coordinates are multiples of a quarter, which floats hold exactly, so faces and edges
    // really coincide.
    const std::vector<Step> rows[] = {{{VN_BOOLEAN_UNION, {0.25f, 0.75f, 0.25f}, {0.75f, 1.5f, 0.5f}},
                                       {VN_BOOLEAN_UNION, {0.75f, 1, 0.25f}, {1, 1.25f, 0.5f}},
                                       {VN_BOOLEAN_UNION, {0.5f, 1, 0.75f}, {1, 1.5f, 1.25f}},
                                       {VN_BOOLEAN_DIFFERENCE, {0.5f, 1, 0.25f}, {0.75f, 1.25f, 1}},
                                       {VN_BOOLEAN_UNION, {0.5f, 0.75f, 0.5f}, {1, 1.5f, 0.75f}},
                                       {VN_BOOLEAN_UNION, {0.75f, 0.25f, 0}, {1.5f, 1, 0.5f}}},
                                      {{VN_BOOLEAN_UNION, {0.75f, 0.5f, 1}, {1.25f, 1.25f, 1.5f}},
                                       {VN_BOOLEAN_UNION, {0.25f, 0.5f, 0.75f}, {0.75f, 1, 1}},
                                       {VN_BOOLEAN_UNION, {0, 0.75f, 1}, {0.5f, 1.5f, 1.5f}},
                                       {VN_BOOLEAN_UNION, {0.25f, 1, 1}, {1, 1.25f, 1.25f}},
                                       {VN_BOOLEAN_UNION, {0.75f, 0.75f, 0.5f}, {1.5f, 1.5f, 1}}}};
    VN_BoolSetup setup = {};
    // The cleanup removes vertices on straight edges, which are just the ones that can matter
    // here.
    setup.facesCleanup = setup.edgesCleanup = 1;
    for (const std::vector<Step> &steps : rows) {
        MeshPtr solid(VN_meshCube(steps[0].high, steps[0].low));
        for (size_t i = 1; i < steps.size(); ++i) {
            const MeshPtr box(VN_meshCube(steps[i].high, steps[i].low));
            // The old solid is an operand of the call and is freed only when the result replaces
            // it. Each result goes into the next step, so it is checked at once, where the index
            // still tells which step spoiled it.
            solid = std::move(compute(steps[i].operation, solid.get(), box.get(), setup).mesh);
            EXPECT_EQ(openEdges(solid.get()), 0) << i;
            EXPECT_TRUE(VN_validMesh(solid.get(), /*verbose=*/1)) << i;
        }
    }
}
