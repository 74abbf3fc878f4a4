/*
 * Moves a perspective camera with the VN_cam functions and checks where its position and interest
 * end up. The fixture registers its own camera in the scene, so the calls can pass a null camera
 * and still move this one. GoogleTest makes a new fixture per test, so a test starts at (0, 0, 10)
 * looking at the origin, while steps within a test build on one another. The fit tests also add a
 * model to the scene and check the resulting view.
 */
#include <cmath>

#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/camera.h"
#include "core/system/vector_operators.h"
#include "tests/database/current_scene.h"

namespace
{

struct CameraMoves : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
        camera.position = {0, 0, 10};
        camera.interest = {0, 0, 0};
        add(VN_CHAP_CAMERAS, "camera", &camera);
    }

    void expectAt(float x, float y, float z) const
    {
        EXPECT_NEAR(x, camera.position.x, 1e-4f);
        EXPECT_NEAR(y, camera.position.y, 1e-4f);
        EXPECT_NEAR(z, camera.position.z, 1e-4f);
    }

    VN_Camera camera = {};
};

} // namespace

TEST_F(CameraMoves, OrbitsUpToThePoles)
{
    VN_camOrbit(dict, /*camera=*/nullptr, float(-M_PI / 2), 0);
    expectAt(10, 0, 0);
    // An elevation of 100 is cut off 0.01 radian short of the pole, which leaves x = 10 *
    // sin(0.01), about 0.1. At the pole itself the direction sideways would be lost.
    VN_camOrbit(dict, /*camera=*/nullptr, 0, 100);
    expectAt(10 * std::sin(0.01f), -10 * std::cos(0.01f), 0);

    camera.mode = VN_CAMERA_ORTHOGRAPHIC;
    camera.position = {0, 0, 10};
    VN_camOrbit(dict, /*camera=*/nullptr, 1, 1);
    expectAt(0, 0, 10);
}

// Each move starts 10 units in front of the interest and 10 units above it
TEST_F(CameraMoves, VisitsASceneOnFoot)
{
    // The distance to the interest is about 14.14. Moves that only turn the view keep it, so a
    // level view from z = 10 ends at z = -4.14.
    const float far = std::hypot(10.0f, 10.0f);
    const struct {
        const char *what;
        std::function<void()> move;
        VN_Vector position, interest;
    } cases[] = {
        {"on level ground", [&] { VN_camWalk(dict, /*camera=*/nullptr, 3); }, {0, 10, 7}, {0, 0, -3}},
        {"up", [&] { VN_camElevator(dict, /*camera=*/nullptr, 2); }, {0, 12, 10}, {0, 2, 0}},
        {"to the horizon",
         [&] { VN_camResetTilt(dict, /*camera=*/nullptr); },
         {0, 10, 10},
         {0, 10, 10 - far}},
        {"to the side",
         [&] { VN_camIntOrbit(dict, /*camera=*/nullptr, float(M_PI / 2), 0); },
         {0, 10, 10},
         {10, 0, 10}},
        {"upwards",
         [&] { VN_camIntOrbit(dict, /*camera=*/nullptr, 0, float(M_PI / 4)); },
         {0, 10, 10},
         {0, 10, 10 - far}},
    };
    for (const auto &[what, move, position, interest] : cases) {
        camera.position = {0, 10, 10};
        camera.interest = {0, 0, 0};
        move();
        EXPECT_NEAR(0, VN_vectorDistance(&position, &camera.position), 1e-4f) << what;
        EXPECT_NEAR(0, VN_vectorDistance(&interest, &camera.interest), 1e-4f) << what;
    }

    // The position is still (0, 10, 10), because the last case turned only the interest.
    camera.interest = {0, 0, 10}; // when the camera looks straight down, there is no direction ahead
    VN_camWalk(dict, /*camera=*/nullptr, 3);
    VN_camResetTilt(dict, /*camera=*/nullptr);
    expectAt(0, 10, 10);
}

TEST_F(CameraMoves, PansWithTheSceneUnderTheMouse)
{
    camera.fov = float(M_PI / 2);
    camera.aspect = 2;
    // At distance 10 a right angle shows a height of 2 * 10 * tan(45 degrees) = 20 and, with
    // aspect 2, a width of 40. Half the width and a quarter of the height give 20 and 5, and the
    // camera goes the opposite way.
    VN_camPan(dict, /*camera=*/nullptr, 0.5f, 0.25f);
    expectAt(-20, -5, 10);
    EXPECT_NEAR(-20, camera.interest.x, 1e-4f);
}

TEST_F(CameraMoves, NeverGoesThroughItsInterest)
{
    VN_camDolly(dict, /*camera=*/nullptr, -4);
    expectAt(0, 0, 6);
    // From 6 a step of -6 would end exactly on the interest, so it is refused as a whole rather
    // than shortened.
    VN_camDolly(dict, /*camera=*/nullptr, -6);
    expectAt(0, 0, 6);
    VN_camDolly(dict, /*camera=*/nullptr, 14);
    expectAt(0, 0, 20);

    // Zooming in stops at an angle of 0.05.
    camera.fov = 0.051f;
    VN_camZoom(dict, /*camera=*/nullptr, /*in=*/1);
    EXPECT_EQ(0.05f, camera.fov);
}

// All corners must be visible, and one of them nearly at the edge of the picture.
TEST_F(CameraMoves, FitsTheSceneFromWhereItLooks)
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(3);
    mesh->nbVertices = 3;
    mesh->vertices[0].position = {100, 0, 0};
    mesh->vertices[1].position = {102, 0, 0};
    mesh->vertices[2].position = {100, 4, 0};
    mesh->polygons = VN_polygonAllocate(1);
    mesh->nbPolygons = 1;
    VN_polygonInitialize(&mesh->polygons[0], 3, 0, 1, 2);
    VN_meshUpdate(mesh);
    models.push_back(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "far away"));
    VN_graflistAddData(list, models[0], VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    camera.fov = float(M_PI / 2);
    VN_camFit(dict, /*camera=*/nullptr, /*elem=*/nullptr, chapter(VN_CHAP_MODELS), /*selectedOnly=*/1);
    expectAt(0, 0, 10); // nothing changes, since no model is selected
    // The bounds centre on (101, 2, 0). Their half height of 2 fills a right angle at distance 2,
    // and a margin of a tenth makes that 2.2.
    VN_camFit(dict, /*camera=*/nullptr, /*elem=*/nullptr, chapter(VN_CHAP_MODELS), /*selectedOnly=*/0);
    expectAt(101, 2, 2.2f);
}

// Seen at an angle, a long box fills wide pictures in one direction, and high ones in the other.
TEST_F(CameraMoves, FitsWhateverTheShapeOfThePicture)
{
    const VN_Vector low = {3, -2, 5}, high = {12, 0, 9};
    models.push_back(VN_modelGetNode(VN_meshCube(high, low), VN_MODELTYPE_MESH, "box"));
    VN_graflistAddData(list, models[0], VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    camera.fov = 0.7f;
    for (const float aspect : {0.4f, 1.0f, 3.0f})
        for (const VN_Vector &from : {VN_Vector{4, 3, 1}, {-1, 5, 2}, {-2, -1, -6}}) {
            SCOPED_TRACE(testing::Message() << aspect << " from " << from.x);
            camera.aspect = aspect;
            camera.interest = {0, 0, 0};
            camera.position = from;
            VN_camFit(dict, /*camera=*/nullptr, /*elem=*/nullptr, chapter(VN_CHAP_MODELS),
                      /*selectedOnly=*/0);
            const auto unit = [](const VN_Vector &v) { return v * (1 / length(v)); };
            const VN_Vector ahead = unit(camera.interest - camera.position);
            // The start looks at the origin along -from, so the sum is zero if fitting kept the
            // direction.
            EXPECT_NEAR(0, length(ahead + unit(from)), 1e-5f) << "it looks from the same side";

            const VN_Vector right = unit(cross(ahead, VN_yAxis)), up = cross(right, ahead);
            float farthest = 0; // 1: at the edge of the picture
            for (int i = 0; i < 8; ++i) {
                // The three bits of i choose low or high for x, y and z: i = 5 gives (12, -2, 9).
                const VN_Vector corner = {(i & 1 ? high : low).x, (i & 2 ? high : low).y,
                                          (i & 4 ? high : low).z},
                                sight = corner - camera.position;
                // Half the height of the picture at the depth of this corner; half the width is
                // aspect times that.
                const float half = dot(sight, ahead) * std::tan(camera.fov / 2);
                farthest = std::max(
                    {farthest, std::abs(dot(sight, up)) / half, std::abs(dot(sight, right)) / half / aspect});
            }
            EXPECT_LT(farthest, 1);
            // The lower bound is needed too, or a camera much too far away would pass.
            EXPECT_GT(farthest, 0.8f);
        }
}
