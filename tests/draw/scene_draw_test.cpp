#include <cmath>
#include <set>
#include <tuple>

#include "core/anim/attribute_value/parameter.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/picture/picture.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl_test.h"
#include "samples/shapes.h"
#include "tests/database/current_scene.h"

namespace
{

constexpr uint32_t RED = 0xff0000ff, GREEN = 0xff00ff00, BLUE = 0xffff0000, NOTHING = 0;

// A view along Z, at ten pixels a unit, with the origin in the middle
struct SceneDraw : CurrentScene {
    void SetUp() override
    {
        CurrentScene::SetUp();
        openCanvas(40);
        VN_resetCamera(&camera, VN_CAMERA_ORTHOGRAPHIC);
        camera.fov = 4;
        props.glbVar = &shared;
        props.material.shade = 1;
        for (__VN_Material *material : {&red, &green}) {
            material->shadingModel = VN_SHADING_CONSTANT;
            material->alpha = 1;
        }
        red.diffuse = {1, 0, 0, 0};
        green.diffuse = {0, 1, 0, 0};
    }
    void TearDown() override
    {
        for (__VN_Model *model : models) {
            model->mtrl = nullptr;
            model->nbMtrl = 0;
            model->txt = nullptr;
        }
        gl::resetAll();
        CurrentScene::TearDown();
    }

    static void openCanvas(int size)
    {
        gl::resetAll();
        gl::canvas(size, size);
        gl::RGBmode();
        gl::gconfig();
        VN_glMmodeMviewing();
    }

    // A square from -1 to 1 in X and Y
    __VN_Model *square(const char *name, __VN_Material **material, float x = 0, float z = 0)
    {
        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(4);
        mesh->nbVertices = 4;
        const VN_Vector corners[] = {{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}};
        for (int i = 0; i < 4; ++i)
            mesh->vertices[i].position = corners[i];
        mesh->polygons = VN_polygonAllocate(1);
        mesh->nbPolygons = 1;
        VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
        VN_meshUpdate(mesh);
        return place(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name), material, x, z);
    }

    __VN_Model *place(__VN_Model *model, __VN_Material **material, float x, float z = 0)
    {
        models.push_back(model);
        model->mtrl = material;
        model->nbMtrl = material ? 1 : 0;
        model->trans = {x, 0, z};
        VN_modelUpdateSonState(nullptr, model, VN_WITH_SUBTREE);
        nodeOf(model);
        return model;
    }

    __VN_GrafNode *nodeOf(__VN_Model *model)
    {
        __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);
        return node ? node : VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }

    int draw()
    {
        VN_glClear(&props);
        return VN_sceneDrawAntialias(dict, &camera, &props);
    }

    static uint32_t at(float x, float y)
    {
        uint32_t pixel = 1;
        const int column = int(20 + 10 * x), row = int(20 + 10 * y);
        gl::lrectread(column, row, column, row, &pixel);
        return pixel;
    }

    VN_GpropsGbl shared = VN_gpropsGblDef;
    VN_GraphicProps props = {};
    VN_Camera camera = {};
    __VN_Material red = VN_defaultMaterial, green = VN_defaultMaterial, *reds[1] = {&red},
                  *greens[1] = {&green};
};

} // namespace

TEST_F(SceneDraw, ShowsWhatIsInFrontAndNotHidden)
{
    __VN_Model *front = square("front", reds, 0, 1);
    square("back", greens, 1, 0);
    EXPECT_EQ(0, draw());
    EXPECT_EQ(RED, at(0.5f, 0));
    EXPECT_EQ(GREEN, at(1.5f, 0));
    EXPECT_EQ(NOTHING, at(-1.5f, 0));

    nodeOf(front)->display = VN_SHOW_GHOSTED; // only dotted lines of it are drawn
    draw();
    EXPECT_EQ(GREEN, at(0.5f, 0));
    EXPECT_EQ(NOTHING, at(-0.5f, 0));
    int dots = 0;
    for (float y = -0.9f; y < 0.9f; y += 0.1f)
        dots += at(-1, y) != NOTHING;
    EXPECT_GT(dots, 3);
    EXPECT_LT(dots, 15);

    nodeOf(front)->display = VN_SHOW_HIDDEN;
    draw();
    EXPECT_EQ(NOTHING, at(-1, 0));
}

// A smaller surface that coincides with a larger one is drawn over it, as in renders of labels and road markings. This
// also holds in instances and for selected models. The models are turned, so that their depths are rounded
TEST_F(SceneDraw, OfSurfacesInOnePlaceTheSmallerIsSeen)
{
    __VN_Model *label = square("label", reds), *wall = square("wall", greens, -1),
               *instance = place(VN_modelAllocate("instance"), nullptr, 1);
    VN_modelCreateParent(nodeOf(wall), nodeOf(label), VN_KEEP_SELECTION);
    std::erase(models, label);
    instance->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(instance, wall);
    props.icons = 1;

    const auto expectEverywhere = [&](uint32_t colour, float distance) {
        draw();
        for (const float middle : {-1.0f, 1.0f})
            for (float x = -0.1f; x < 0.15f; x += 0.1f)
                for (float y = -0.1f; y < 0.15f; y += 0.1f)
                    ASSERT_EQ(colour, at(middle + x, y)) << distance << " " << middle;
    };
    for (const float distance : {0.0f, 5.0f, 500.0f}) { // 0: a parallel projection
        if (distance > 0) {
            camera.mode = VN_CAMERA_PERSPECTIVE;
            camera.position = {0, 0, distance};
            camera.fov = 2 * std::atan(2 / distance);
        }
        for (const VN_Vector turn : {VN_Vector{0.3f, 0.5f, 0.2f}, {1, -0.4f, 0}, {-0.7f, 0.9f, 1}}) {
            wall->vrot = instance->vrot = turn;
            for (const auto &[size, behind, colour] :
                 {std::tuple(0.8f, 0.0f, RED), {0.97f, 0.0f, RED}, {0.8f, 0.1f, GREEN}}) {
                label->scal = {size, size, 1};
                label->trans = {0, 0, -behind};
                for (__VN_Model *root : {wall, instance})
                    VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
                for (const auto selected : {VN_SELECTED_NOT, VN_SELECTED_NODE}) {
                    nodeOf(label)->selected = selected;
                    expectEverywhere(colour, distance);
                }
            }
        }
    }
    label->mtrl = nullptr;
    label->nbMtrl = 0;
}

// Of two equal surfaces in the same plane, such as two crossing roads, the later one is seen from everywhere.
TEST_F(SceneDraw, OfSurfacesThatAreAlikeTheLaterIsSeen)
{
    __VN_Model *first = square("first", reds), *later = square("later", greens);
    for (const VN_Vector turn : {VN_Vector{0.3f, 0.5f, 0.2f}, {1, -0.4f, 0}, {-0.7f, 0.9f, 1}}) {
        first->vrot = later->vrot = turn;
        VN_modelUpdateSonState(nullptr, first, VN_WITH_SUBTREE);
        const auto &along = first->gmat[0];
        later->trans = {0.3f * along[0], 0.3f * along[1], 0.3f * along[2]};
        VN_modelUpdateSonState(nullptr, later, VN_WITH_SUBTREE);
        draw();
        for (float x = -0.2f; x < 0.25f; x += 0.1f)
            for (float y = -0.2f; y < 0.25f; y += 0.1f)
                ASSERT_EQ(GREEN, at(x, y)) << turn.x;
    }
}

// If two surfaces in the same plane are equally large in extent, the one with less area is seen, such as the windows on
// all sides of a house in front of its walls.
TEST_F(SceneDraw, WhatHasLessSurfaceInTheSamePlaceIsSeen)
{
    __VN_Model *half = square("half", reds), *whole = square("whole", greens);
    auto *mesh = static_cast<VN_Mesh *>(half->definition);
    mesh->vertices[3].position = {-0.1f, 0.1f, 0};
    VN_meshUpdate(mesh);
    half->vrot = whole->vrot = {0.3f, 0.5f, 0.2f};
    camera.nearPlane = -32768;
    for (const float size : {1.0f, 10000.0f}) { // a house, and one in millimetres
        for (__VN_Model *model : {half, whole}) {
            model->scal = {size, size, size};
            VN_modelUpdateSonState(nullptr, model, VN_WITH_SUBTREE);
        }
        camera.fov = 4 * size;
        draw();
        for (float along = -0.3f; along < 0.6f; along += 0.1f)
            EXPECT_EQ(RED, at(along + 0.1f, along - 0.2f)) << size << " " << along;
        EXPECT_EQ(GREEN, at(-0.5f, 0.4f)) << size;
    }
}

// The planes of views from the top, the front and the right are far apart, so that depths are coarse.
TEST_F(SceneDraw, WhatIsCloselyBehindALargerSurfaceIsHidden)
{
    camera.nearPlane = -32768;
    square("wall", greens);
    __VN_Model *behind = square("behind", reds, 0, -0.05f);
    behind->scal = {0.1f, 0.1f, 1};
    VN_modelUpdateSonState(nullptr, behind, VN_WITH_SUBTREE);
    draw();
    EXPECT_EQ(GREEN, at(0, 0));
    behind->trans.z = 0;
    VN_modelUpdateSonState(nullptr, behind, VN_WITH_SUBTREE);
    draw();
    EXPECT_EQ(RED, at(0, 0)) << "in the same plane";
}

TEST_F(SceneDraw, WindowsInWallsFarFromTheOriginAreWhole)
{
    __VN_Model *wall = square("wall", greens), *window = square("window", reds);
    wall->scal = {5, 4, 1};
    window->scal = {0.5f, 0.5f, 1};
    camera.mode = VN_CAMERA_PERSPECTIVE;
    camera.fov = 2 * std::atan(2 / 20.0f);
    for (int i = 0; i < 100; ++i) {
        const float angle = float(i);
        wall->vrot = window->vrot = {sinf(5 * angle), sinf(6 * angle), angle};
        wall->trans = VN_Vector{sinf(angle), sinf(2 * angle), sinf(3 * angle)} * 5000;
        VN_modelUpdateSonState(nullptr, wall, VN_WITH_SUBTREE);
        const VN_Vector inWall = {0.5f, 0.4f, 0}, before = {0.5f, -2, 16};
        VN_vectorMultiplyMatrix(&inWall, wall->gmat, &window->trans, 1);
        VN_vectorMultiplyMatrix(&before, wall->gmat, &camera.position, 1);
        VN_modelUpdateSonState(nullptr, window, VN_WITH_SUBTREE);
        camera.interest = window->trans;
        draw();
        for (const float x : {-0.1f, 0.0f, 0.1f})
            ASSERT_EQ(RED, at(x, 0)) << i;
    }
}

// The order follows a model's size at once, even if only the width of a long strip changes
TEST_F(SceneDraw, AStripIsSeenUntilItGetsWiderThanTheRoad)
{
    __VN_Model *strip = square("strip", reds), *road = square("road", greens);
    road->scal = {1000, 1, 1};
    VN_modelUpdateSonState(nullptr, road, VN_WITH_SUBTREE);
    for (const auto &[width, colour] : {std::pair(0.5f, RED), {2.0f, GREEN}, {0.5f, RED}}) {
        strip->scal = {1000, width, 1};
        VN_modelUpdateSonState(nullptr, strip, VN_WITH_SUBTREE);
        draw();
        EXPECT_EQ(colour, at(0.3f, 0.2f)) << width;
    }
}

// A steep wall covers the wall behind it up to its edge, even where a pixel's centre lies just inside the edge
TEST_F(SceneDraw, SteepWallsHideWhatIsBehindThemUpToTheirEdge)
{
    __VN_Model *back = square("back", greens), *side = square("side", reds);
    const float angle = 1.4f;
    side->vrot = {0, angle, 0};
    for (const float distance : {0.0f, 500.0f}) { // 0: a parallel projection
        if (distance > 0) {
            camera.mode = VN_CAMERA_PERSPECTIVE;
            camera.position = {0, 0, distance};
            camera.fov = 2 * std::atan(2 / distance);
        }
        for (const float edge : {0.555f, 0.56f, 0.565f}) { // just beyond the pixel's centre at 0.55
            back->trans = {edge - 1, 0, 0};
            side->trans = {edge - std::cos(angle), 0, std::sin(angle)};
            for (__VN_Model *wall : {back, side})
                VN_modelUpdateSonState(nullptr, wall, VN_WITH_SUBTREE);
            draw();
            EXPECT_EQ(RED, at(0.55f, 0)) << distance << " " << edge;
        }
    }
}

// The depths of a surface that is seen edge-on differ widely within a pixel.
TEST_F(SceneDraw, WallsHideWhatIsSeenEdgeOnBehindThem)
{
    square("wall", greens, 0, 1);
    __VN_Model *behind = square("behind", reds);
    behind->scal = {0.5f, 0.5f, 1};
    for (int i = 0; i < 200; ++i) {
        behind->vrot = {0, 1.5707963f - 0.0002f * float(i), 0};
        behind->trans = {0.05f, 0, 0}; // a pixel's centre
        VN_modelUpdateSonState(nullptr, behind, VN_WITH_SUBTREE);
        draw();
        ASSERT_EQ(GREEN, at(0.05f, 0)) << i;
    }
}

// Just below the ridge of a roof, its far side is hardly behind the near one.
TEST_F(SceneDraw, RoofsHideTheirFarSideUpToTheRidge)
{
    __VN_Material *both[] = {&green, &red};
    for (int i = 0; i < 20; ++i) {
        const float ridge = 0.0504f + 0.0001f * float(i); // the pixel's centre is at 0.05
        VN_Mesh *mesh = meshOfFaces({{{-1, -1, 1}, {1, -1, 1}, {1, ridge, 0}, {-1, ridge, 0}},
                                     {{1, -1, -1}, {-1, -1, -1}, {-1, ridge, 0}, {1, ridge, 0}}});
        mesh->polygons[1].material = 1;
        __VN_Model *roof = place(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "roof"), both, 0);
        roof->nbMtrl = 2;
        draw();
        EXPECT_EQ(GREEN, at(0.05f, 0.05f)) << ridge;
        nodeOf(roof)->display = VN_SHOW_HIDDEN;
    }
}

TEST_F(SceneDraw, MarksAtCentresOfMassAreNoLargerThanTheBody)
{
    __VN_DynaMatterInfo matter = {};
    __VN_Model *body = square("body", reds);
    body->phyProps = &matter;
    body->scal = {0.05f, 0.05f, 0.05f};
    VN_modelUpdateSonState(nullptr, body, VN_WITH_SUBTREE);
    camera.fov = 0.4f; // a hundred pixels a unit
    props.icons = 1;
    draw();
    body->phyProps = nullptr;
    EXPECT_NE(RED, at(0.3f, 0));
    for (float y = -0.2f; y < 0.25f; y += 0.1f)
        EXPECT_EQ(NOTHING, at(0.8f, y));
}

// The master contains an instance of itself. This instance isn't drawn, since it would never end.
TEST_F(SceneDraw, InstancesShowTheirMasterWhereTheyStand)
{
    __VN_Model *master = square("master", reds, -1);
    __VN_Model *inside = newModel("inside", master),
               *instance = place(VN_modelAllocate("instance"), nullptr, 1);
    VN_graflistAddData(list, inside, VN_GRAF_SUBMODEL, VN_ADD_UNSELECTED);
    for (__VN_Model *model : {inside, instance}) {
        model->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(model, master);
    }

    EXPECT_EQ(0, draw());
    EXPECT_EQ(RED, at(-1, 0));
    EXPECT_EQ(RED, at(1, 0));
    EXPECT_EQ(RED, at(1.8f, 0.8f));

    // With a material of its own, the instance is drawn in it, as in a render
    instance->mtrl = greens;
    instance->nbMtrl = 1;
    draw();
    EXPECT_EQ(RED, at(-1, 0));
    EXPECT_EQ(GREEN, at(1, 0));

    // An instance takes the materials of its father, but only if neither it nor its master has any.
    instance->mtrl = nullptr;
    instance->nbMtrl = 0;
    instance->father = square("father", greens, 5);
    draw();
    EXPECT_EQ(RED, at(1, 0));
    master->mtrl = nullptr;
    master->nbMtrl = 0;
    draw();
    EXPECT_EQ(GREEN, at(1, 0));
    EXPECT_EQ(0, master->nbMtrl) << "only while the instance is drawn";
    instance->father = nullptr;
}

// This includes turned parts in stretched or mirrored instances, and parts that an ancestor deforms
TEST_F(SceneDraw, InstancesHaveLinesOfTheirOwnColour)
{
    __VN_Model *master = square("master", reds, -1), *instance = place(VN_modelAllocate("instance"), nullptr, 1);
    instance->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(instance, master);
    VN_setWirePass(1);
    draw();
    VN_setWirePass(0);
    const uint32_t plain = at(-1, 1), violet = at(1, 1);
    EXPECT_NE(NOTHING, plain);
    EXPECT_EQ(plain & 0xff, plain >> 16 & 0xff) << "grey";
    EXPECT_GT(violet >> 16 & 0xff, 2 * (violet & 0xff));
}

// Pictures of views are laid over others by this.
TEST_F(SceneDraw, MatteValuesAreTheOpacityOfAllKindsOfMaterials)
{
    VN_glDefineLighting();
    for (__VN_Material **material : {static_cast<__VN_Material **>(nullptr), reds}) {
        __VN_Model *glass = square("glass", material, -1), *wall = square("wall", material, 1);
        for (const float matte : {0.3f, 0.6f}) {
            glass->matte = matte;
            wall->matte = 1;
            draw();
            EXPECT_NEAR(at(-1, 0) >> 24, matte * 255, 1);
            EXPECT_EQ(at(1, 0) >> 24, 255) << "though it has the same material";
        }
        for (__VN_Model *model : {glass, wall})
            nodeOf(model)->display = VN_SHOW_HIDDEN;
    }
}

TEST_F(SceneDraw, PartsOfInstancesStandWhereTheyRender)
{
    __VN_Model *master = place(VN_modelAllocate("master"), nullptr, 3), *arm = newModel("arm", master),
               *hand = newModel("hand", arm), *instance = place(VN_modelAllocate("instance"), nullptr, 1);
    instance->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(instance, master);
    arm->vrot = hand->vrot = {0.3f, 0, 0.5f};
    arm->trans = hand->trans = {1, 0.5f, 0};
    hand->type = VN_MODELTYPE_MESH;

    for (const bool isDeformed : {false, true})
        for (const VN_Vector &scaling : {VN_Vector{2, 1, 1}, VN_Vector{-1, 1, 0.5f}}) {
            hand->latdep = isDeformed ? arm : hand;
            instance->scal = scaling;
            for (__VN_Model *root : {master, instance})
                VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
            __VN_Model *rendered =
                           VN_modelExpandAllWithoutGeometry(instance, nullptr, /*show=*/1, /*expand=*/1),
                       *part = rendered;
            vn_drawInPlace(instance, [&](const __VN_Model *) {
                float matrix[4][4];
                gl::getmatrix(matrix);
                EXPECT_TRUE(VN_matrixEqual(part->latdep->gmat, matrix)) << part->name;
                part = VN_modelNextSon(rendered, part);
            });
            EXPECT_EQ(nullptr, part);
            VN_instanceDispose(&rendered, /*siblings=*/0);
        }
    hand->type = VN_MODELTYPE_NULL;
}

// An instance of a hidden master is drawn completely, as in renders
TEST_F(SceneDraw, InstancesOfWhatWasPutAwayStayWhole)
{
    __VN_Model *master = square("master", reds, -1), *cover = square("cover", greens, -1, 1);
    VN_modelCreateParent(nodeOf(master), nodeOf(cover), VN_KEEP_SELECTION);
    std::erase(models, cover);
    __VN_Model *instance = place(VN_modelAllocate("instance"), nullptr, 1);
    instance->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(instance, master);

    const struct {
        int32_t master, cover;
        uint32_t ofMaster, ofInstance;
    } cases[] = {{VN_SHOW_VISIBLE, VN_SHOW_VISIBLE, GREEN, GREEN},
                 {VN_SHOW_VISIBLE, VN_SHOW_HIDDEN, RED, RED},
                 {VN_SHOW_HIDDEN, VN_SHOW_HIDDEN, NOTHING, GREEN}};
    for (const auto &c : cases) {
        nodeOf(master)->display = c.master;
        nodeOf(cover)->display = c.cover;
        draw();
        EXPECT_EQ(c.ofMaster, at(-1, 0));
        EXPECT_EQ(c.ofInstance, at(1, 0));
    }
    cover->mtrl = nullptr;
    cover->nbMtrl = 0;
}

TEST_F(SceneDraw, TheSceneStaysWhereMatteObjectsAre)
{
    square("held out", reds, -1)->matteMode = 1;
    square("scene", greens, 0, -1);
    props.showGmatte = 1; // tints the parts covered by matte objects
    draw();
    EXPECT_EQ(GREEN & 0xffffff, at(-0.5f, 0) & 0xffffff);
    EXPECT_NE(GREEN & 0xffffff, at(0.5f, 0) & 0xffffff);
}

TEST_F(SceneDraw, VisibilityCanTellHowTheMatteHasAModel)
{
    __VN_Model *model = square("half", reds);
    model->matte = 0.5f;
    props.material.matte = 1;
    props.useHiddenForMatte = 1;
    const std::pair<float, int> cases[] = {{1, 127}, {2, 0}, {3, 255}}; // each a visibility and the expected grey
    for (const auto &[visibility, grey] : cases) {
        SCOPED_TRACE(visibility);
        vn_elemSetMatte(vn_elementOf(model), visibility);
        draw();
        EXPECT_NEAR(grey, int(at(0, 0) & 0xff), 1);
    }
    props.useHiddenForMatte = 0;
    draw();
    EXPECT_NEAR(127, int(at(0, 0) & 0xff), 1);

    const auto edge = [&] {
        draw();
        return std::vector<uint32_t>{at(-1, 0), at(-1, 0.5f), at(1, 0), at(0, 1), at(0, -1)};
    };
    const std::vector<uint32_t> plain = edge();
    props.icons = 1; // as in a view, where selected surfaces usually have highlighted edges
    props.highlightWidth = 2;
    nodeOf(model)->selected = VN_SELECTED_NODE;
    EXPECT_EQ(plain, edge());
}

TEST_F(SceneDraw, EdgesAreSmoothInSeveralPasses)
{
    square("tilted", reds)->vrot = {0, 0, 0.3f};
    VN_modelUpdateSonState(nullptr, models[0], VN_WITH_SUBTREE);

    const auto halfTones = [&] {
        draw();
        int result = 0;
        for (float x = -1.9f; x < 1.9f; x += 0.1f) {
            const uint32_t level = at(x, 0.9f) & 0xff;
            result += level > 20 && level < 235;
        }
        return result;
    };
    camera.mode = VN_CAMERA_PERSPECTIVE;
    camera.fov = 0.04f;
    props.anti_lev = 5;
    EXPECT_EQ(0, halfTones());
    props.antialias = 1;
    EXPECT_GT(halfTones(), 0);
}

TEST_F(SceneDraw, EndsWhenItIsStoppedAndWithoutCamera)
{
    square("square", reds);
    props.stopFct = [] { return 1; };
    VN_glClear(&props);
    EXPECT_EQ(VN_DRAW_STOPPED, draw());
    EXPECT_EQ(NOTHING, at(0, 0));

    props.stopFct = nullptr;
    EXPECT_EQ(VN_DRAW_NO_CAMERA, VN_sceneDrawAntialias(dict, nullptr, &props));
}

// The grid has a line at each whole step, and is covered by models in front of it. Drawing the axes must not change the
// view of the scene.
TEST_F(SceneDraw, GridAndAxesAreThereForWhoWorksOnIt)
{
    square("square", reds, 1, 1);
    camera.viewType = VN_VIEW_FRONT;
    props.icons = props.showGrid = props.showAxis = 1;
    props.gridStepU = props.gridStepV = 1;
    props.clearColor = {0, 0, 1, 0};
    VN_glClear(&props);
    EXPECT_EQ(0, VN_sceneDrawAntialias(dict, &camera, &props));
    EXPECT_EQ(0xff000000, at(-1.5f, 0));
    EXPECT_EQ(RED, at(1.5f, 0.1f));
    EXPECT_EQ(BLUE & 0xffffff, at(-1.5f, 0.5f) & 0xffffff);

    props.gridStepU = -1; // as from a damaged file
    props.showAxis = 0;
    VN_glClear(&props);
    EXPECT_EQ(0, VN_sceneDraw(dict, 0, &props));
    EXPECT_EQ(BLUE & 0xffffff, at(-1.5f, 0) & 0xffffff);
    EXPECT_EQ(RED, at(1.5f, 0.1f));
}

// The camera control turns a front view by moving its camera aside. The grid must stay in its plane.
TEST_F(SceneDraw, GridStaysInAViewThatIsTurned)
{
    camera.viewType = VN_VIEW_FRONT;
    props.icons = props.showGrid = 1;
    props.gridStepU = props.gridStepV = 1;
    props.clearColor = {0, 0, 1, 0};
    for (const double degrees : {0, 3, 30}) {
        const double angle = degrees * M_PI / 180;
        camera.position = {float(100 * sin(angle)), 0, float(100 * cos(angle))};
        VN_glClear(&props);
        EXPECT_EQ(0, VN_sceneDrawAntialias(dict, &camera, &props));
        int across = 0; // pixels of the axis
        for (float x = -1.9f; x < 1.9f; x += 0.1f)
            across += at(x, 0) == 0xff000000;
        EXPECT_GT(across, 35) << degrees;
    }
}

// A picture stands upright, and is repeated as often as it is set.
TEST_F(SceneDraw, TexturesLieAsTheyAreSet)
{
    std::vector<uint32_t> pixels(64, BLUE);
    std::fill_n(pixels.begin(), 32, RED); // the lower half
    VN_PictureRGBA picture = {
        .width = 8, .height = 8, .ratio = 1, .fields = 3, .alpha = 1, .pixels = pixels.data()};
    std::string file = testing::TempDir() + "halves";
    ASSERT_EQ(1, VN_pictureRGBAWrite(file.c_str(), &picture, nullptr));

    __VN_LclMap texture = VN_defaultMap;
    texture.picName = file.data();
    texture.method = VN_T2D_XY;
    texture.uRepeat = texture.vRepeat = 1;
    texture.glTexId = add(VN_CHAP_TEXTURES2D, "cloth", &texture);
    red.diffuse = {1, 1, 1, 0};
    square("square", reds)->txt = &texture;
    props.texture.active = 1;
    VN_txtReset(dict, &props);

    draw();
    EXPECT_EQ(RED, at(0, -0.8f));
    EXPECT_EQ(BLUE, at(0, 0.8f));

    texture.vRepeat = 2;
    VN_txtReset(dict, &props);
    draw();
    EXPECT_EQ(RED, at(0, -0.8f));
    EXPECT_EQ(BLUE, at(0, -0.2f));
    EXPECT_EQ(RED, at(0, 0.2f));

    shared.blending = 1;
    VN_txtReset(dict, &props);
    draw();
    EXPECT_EQ(0u, at(0, -0.05f) & 0xff00) << "the white material shows between them";

    // A picture that goes all round the model has no end, wherever it begins.
    shared.blending = 0;
    texture.vRepeat = 1;
    texture.method = VN_T2D_CYLINDRICAL;
    for (const float offset : {0.0f, 0.3f, 0.8f}) {
        texture.uOffset = offset;
        VN_txtReset(dict, &props);
        draw();
        for (const float x : {-0.9f, 0.0f, 0.9f})
            EXPECT_EQ(RED, at(x, -0.8f)) << offset;
    }

    // If every other repeat is mirrored, equal ends of the picture meet.
    for (int i = 0; i < 64; ++i)
        pixels[i] = i % 8 < 4 ? RED : BLUE;
    ASSERT_EQ(1, VN_pictureRGBAWrite(file.c_str(), &picture, nullptr));
    texture.uOffset = 0;
    texture.uRepeat = 4;
    texture.uAlternate = 1;
    VN_txtReset(dict, &props);
    draw();
    for (const auto &[x, colour] : {std::pair(-0.75f, RED), {-0.25f, BLUE}, {0.25f, BLUE}, {0.75f, RED}})
        EXPECT_EQ(colour, at(x, 0)) << x;

    // A label begins before the seam and ends after it, with or without mirrored repeats.
    texture.uScale = 0.5f;
    for (const auto &[offset, repeats, right] : {std::tuple(-0.25f, 1, RED), {0.75f, 2, BLUE}}) {
        texture.uOffset = offset;
        texture.uRepeat = int16_t(repeats);
        VN_txtReset(dict, &props);
        draw();
        EXPECT_EQ(0xffffffff, at(-0.5f, 0)) << offset;
        EXPECT_EQ(RED, at(0.2f, 0)) << offset;
        EXPECT_EQ(right, at(0.8f, 0)) << offset;
    }
}

TEST_F(SceneDraw, ALivePictureTakesTheTexturesPlace)
{
    __VN_LclMap texture = VN_defaultMap;
    texture.glTexId = add(VN_CHAP_TEXTURES2D, "screen", &texture);
    red.diffuse = {1, 1, 1, 0};
    square("square", reds)->txt = &texture;
    const uint32_t live[] = {GREEN};
    const float end = 0;
    gl::texdef2d(1, 4, 1, 1, live, 0, &end);
    props.texture.active = props.texture.video = 1;

    draw();
    EXPECT_NE(GREEN, at(0, 0.8f));
    texture.glFlagB = 1;
    draw();
    EXPECT_EQ(GREEN, at(0, 0.8f));
}

TEST_F(SceneDraw, MarksWhatIsBeingEdited)
{
    __VN_Model *model = square("edited", reds);
    static int16_t palette[501][3] = {};
    palette[VN_select1WM][1] = 255;
    shared.palette = palette;
    props.icons = 1;
    VN_shwPnt = VN_shwCnt = 1;
    draw();
    EXPECT_NE(GREEN, at(-1.15f, -1.15f));
    nodeOf(model)->selected = VN_SELECTED_NODE;
    draw();
    EXPECT_EQ(GREEN, at(-1.15f, -1.15f)); // since the mark reaches beyond the corner
    for (float x = 0.2f; x < 0.9f; x += 0.1f)
        EXPECT_NE(RED, at(x, 0)) << "an axis of its centre";
    VN_shwPnt = VN_shwCnt = 0;
    EXPECT_EQ(VN_currentDisplayType, VN_DISPLAY_WIRE);

    EXPECT_GT(model->nbRenTri, 0);
    VN_cleanUpTriangle(/*onlySelected=*/1);
    EXPECT_EQ(model->nbRenTri, 0);
}

// Selected models have wider lines than others. Marked edges must still be visible on them.
TEST_F(SceneDraw, MarkedEdgesCoverTheLinesOfTheSelection)
{
    constexpr uint32_t WHITE = 0xffffffff;
    __VN_Model *model = square("edited", reds);
    auto *mesh = static_cast<VN_Mesh *>(model->definition);
    static int16_t palette[501][3] = {};
    palette[VN_select6WM][1] = 255;
    shared.palette = palette;
    props.icons = 1;
    props.highlightWidth = 3;
    nodeOf(model)->selected = VN_SELECTED_NODE;
    const auto coloursAcrossTheEdge = [&] {
        draw();
        std::set<uint32_t> colours;
        for (float x = -1.4f; x < -0.6f; x += 0.1f)
            colours.insert(at(x, 0));
        return colours;
    };
    EXPECT_EQ((std::set{NOTHING, RED, WHITE}), coloursAcrossTheEdge());
    VN_shwEdg = 1;
    for (int e = 1; e <= mesh->nbEdges; ++e)
        vn_meshEdge(mesh, e).flags |= VN_EDGE_SELECTED;
    EXPECT_EQ((std::set{NOTHING, RED, GREEN}), coloursAcrossTheEdge());
    VN_shwEdg = 0;
}

// The triangles of a surface are kept between pictures, and are made anew when the surface has changed, whichever code
// changed it.
TEST_F(SceneDraw, SurfacesStayBetweenPicturesAndFollowTheirShape)
{
    VN_NurbsSrf *nurbs = VN_nurbsSphere(1, 8, 12, 4, 4);
    VN_Patch *patch = VN_patchSphere(1, 8, 12, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL);
    __VN_Model *models[] = {place(VN_modelGetNode(nurbs, VN_MODELTYPE_NURBS_SURFACE, "nurbs"), reds, -1),
                            place(VN_modelGetNode(patch, VN_MODELTYPE_PATCH, "patch"), greens, 1)};
    const auto shown = [&](int i) { return models[i]->tmesh->looks[0].parts[0].arrays; };
    draw();
    const auto first = {shown(0), shown(1)};
    EXPECT_EQ(RED, at(-0.7f, 0));
    EXPECT_EQ(GREEN, at(0.7f, 0));
    draw();
    EXPECT_TRUE(std::ranges::equal(first, std::array{shown(0), shown(1)}));

    for (int i = 0; i < nurbs->noPoints; ++i)
        nurbs->points[i].x += 2 * nurbs->points[i].w;
    for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
        patch->points[i].x -= 2;
    patch->subdivDone = 0; // as all code does that changes a patch
    draw();
    EXPECT_EQ(GREEN, at(-0.7f, 0));
    EXPECT_EQ(RED, at(0.7f, 0));

    // The display may use fewer subdivisions than a render
    const size_t fine = shown(0)->corners.size();
    shared.patch_lod = 1;
    draw();
    EXPECT_LT(shown(0)->corners.size(), fine);
}

// Before a picture, the triangles of all models are made on all cores. The result must be the same as for single
// models.
TEST_F(SceneDraw, ManySurfacesAreMadeAsOneByOne)
{
    __VN_Material *both[] = {&red, &green};
    green.shadingModel = VN_SHADING_FACE_DIFFUSE;
    VN_Mesh *striped = VN_meshSphere(1, 12, 16);
    for (int i = 0; i < striped->nbPolygons; ++i)
        striped->polygons[i].material = int16_t(i / 3 % 2);
    for (const auto &[mesh, nbMaterials] :
         {std::pair{striped, 2}, {VN_meshSphere(1, 5, 6), 1}, {VN_meshSphere(1, 9, 7), 1}}) {
        place(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "mesh"), both, 0);
        models.back()->nbMtrl = nbMaterials;
    }
    place(VN_modelGetNode(VN_nurbsSphere(1, 8, 12, 4, 4), VN_MODELTYPE_NURBS_SURFACE, "nurbs"), greens, 0);
    place(VN_modelGetNode(VN_patchSphere(1, 8, 12, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR),
                          VN_MODELTYPE_PATCH, "patch"),
          reds, 0);

    void *const own = std::exchange(models[1]->definition, striped); // two models share a mesh

    const auto shown = [this] {
        std::vector<std::string> rows;
        for (const __VN_Model *model : models)
            for (const VN_Tmesh::Part &part : model->tmesh->looks.at(0).parts) {
                const auto vertices = std::as_bytes(part.arrays->vertices),
                           corners = std::as_bytes(part.arrays->corners);
                for (const auto &bytes : {vertices, corners})
                    rows.emplace_back(reinterpret_cast<const char *>(bytes.data()), bytes.size());
            }
        return rows;
    };
    ASSERT_EQ(VN_DRAW_DONE, vn_makeGlistsAhead(models, &props));
    const std::vector<std::string> together = shown();
    for (__VN_Model *model : models) {
        VN_removeTriangle(model, /*recurse=*/0);
        VN_modelGlist(model, &props);
    }
    EXPECT_EQ(2u * 6, together.size());
    EXPECT_TRUE(together == shown());
    models[1]->definition = own;
}

// The triangles of each material have a bounding box of their own, by which parts outside the view are left out.
TEST_F(SceneDraw, EachMaterialHasItsOwnTriangles)
{
    __VN_Material *both[] = {&red, &green};
    VN_Mesh *mesh = VN_meshGrid(2, 1, 1, 1);
    mesh->polygons[1].material = 1;
    const __VN_Model *model = place(VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "floor"), both, 0);
    models.back()->nbMtrl = 2;
    draw();
    const std::vector<VN_Tmesh::Part> &parts = model->tmesh->looks[0].parts;
    ASSERT_EQ(2u, parts.size());
    for (const VN_Tmesh::Part &part : parts) {
        EXPECT_EQ(4u, part.arrays->vertices.size());
        EXPECT_FLOAT_EQ(1, part.arrays->max[0] - part.arrays->min[0]);
    }
    EXPECT_EQ(&red, parts[0].material);
}

// Otherwise they would hide small models. But they keep their size at a distance, wherever the camera's interest is.
TEST_F(SceneDraw, SymbolsOfLightsDontFillTheView)
{
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    spot->position = {0, 500, 0};
    spot->interest = {};
    VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    props.material.shade = 0;
    for (const float size : {0.04f, 4.0f, 0.0f}) { // 0: in perspective
        SCOPED_TRACE(size);
        camera.fov = size;
        if (size == 0) {
            camera.mode = VN_CAMERA_PERSPECTIVE;
            camera.position = {0, 0, 20};
            camera.interest = {0, 0, 19.9f};
            camera.fov = 2 * std::atan(0.1f);
        }
        draw();
        EXPECT_NE(NOTHING, at(0, 0.6f));
        EXPECT_EQ(NOTHING, at(0, 1.2f));
    }
    VN_graflistClear(list);
    free(spot);
}

TEST_F(SceneDraw, CrossesOfNullsDontFillTheView)
{
    place(VN_modelAllocate("null"), nullptr, 0);
    props.material.shade = 0;
    camera.fov = 0.04f;
    draw();
    EXPECT_NE(NOTHING, at(0, 0.6f));
    EXPECT_EQ(NOTHING, at(0, 1.2f));
}

// A lamp of a unit would be a dot in the view of a whole site. The ray of an infinite light ends at its coordinates.
TEST_F(SceneDraw, SymbolsOfLightsAreSeenInLargeScenes)
{
    openCanvas(400);
    camera.fov = 20000; // 50 units are a pixel
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT), *infinite = VN_lightAllocate(VN_LIGHT_INFINITE);
    spot->position = {5000, 0, 0};
    infinite->position = {0, 5000, 0};
    VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, infinite, VN_GRAF_INFINITE, VN_ADD_UNSELECTED);
    props.material.shade = 0;
    draw();
    const auto isDrawn = [](int column, int row) {
        uint32_t pixel = NOTHING;
        gl::lrectread(column, row, column, row, &pixel);
        return pixel != NOTHING;
    };
    EXPECT_TRUE(isDrawn(303, 200));
    EXPECT_FALSE(isDrawn(320, 200));
    EXPECT_TRUE(isDrawn(200, 290));
    EXPECT_FALSE(isDrawn(200, 310));
    VN_graflistClear(list);
    free(spot);
    free(infinite);
}

TEST_F(SceneDraw, MetaballsAreSeenWhereTheyMove)
{
    __VN_Model *system = VN_modelAllocate("system"), *ball = VN_modelAllocate("ball");
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    VN_modelAddDefinition(ball, VN_MODELTYPE_METABALL, VN_metaballAllocate(ball));
    VN_modelCreateParentship(system, ball);
    place(system, reds, 0);
    for (const float x : {-1.0f, 1.0f}) {
        ball->trans = {x, 0, 0};
        VN_modelUpdateSonState(system, ball, VN_MODEL_ALONE);
        draw();
        EXPECT_EQ(RED, at(x, 0));
        EXPECT_EQ(NOTHING, at(-x, 0));
    }
}

TEST_F(SceneDraw, ShowsOnlyLinesDuringAWirePass)
{
    square("square", reds);
    VN_setWirePass(1);
    draw();
    EXPECT_EQ(NOTHING, at(0, 0));
    EXPECT_NE(NOTHING, at(-1, 0));
    VN_setWirePass(0);
    draw();
    EXPECT_EQ(RED, at(0, 0));
}

// The interest is an element of its own: selecting or hiding it doesn't affect the light.
TEST_F(SceneDraw, ASpotLightAndItsInterestAreApart)
{
    constexpr uint32_t WHITE = 0xffffffff;
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    spot->position = {0.5f, 1, 5};
    spot->interest = {-1, -0.5f, 0};
    __VN_GrafNode *interest = VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED);
    props.material.shade = 0;
    interest->next->selected = VN_SELECTED_NODE;
    draw();
    const uint32_t unselected = at(-1, 0);
    EXPECT_NE(NOTHING, unselected);
    EXPECT_NE(WHITE, unselected);
    EXPECT_EQ(WHITE, at(0.5f, 0.5f));

    interest->selected = VN_SELECTED_NODE;
    interest->next->display = VN_SHOW_HIDDEN;
    draw();
    EXPECT_EQ(WHITE, at(-1, 0));
    EXPECT_EQ(NOTHING, at(0.5f, 0.5f));
    VN_graflistClear(list);
    free(spot);
}

TEST_F(SceneDraw, ALatticeIsDrawnWhereItsModelStands)
{
    constexpr uint32_t YELLOW = 0xff00ffff;
    __VN_Model *model = square("bent", reds, 0.5f);
    const auto straight = VN_LATINTERP_LINEAR;
    VN_modelAddILattice(
        model, /*branch=*/0, /*index=*/0,
        VN_latticeInitialize(2, 2, 2, straight, straight, straight, {-1.2f, -1.2f, -1}, {1.2f, 1.2f, 1}));
    model->latdep = model;
    VN_edAddLattice(model, /*branch=*/0);
    const int lattices = chapter(VN_CHAP_LATTICES);
    ASSERT_EQ(1, dict->chapters[lattices].nbElems);
    props.material.shade = 0;
    draw(); // sets up the view's camera
    for (const int shown : {1, 0}) {
        VN_shwLat = shown;
        VN_glClear(&props);
        EXPECT_EQ(0, VN_elemDraw(dict, elem(VN_CHAP_LATTICES, 0), lattices, 0, 0, &props));
        EXPECT_EQ(shown ? YELLOW : NOTHING, at(1.7f, 0));
        EXPECT_EQ(NOTHING, at(0.5f, 0));
    }

    // The lattice is drawn together with its model, while the model is edited
    static int16_t palette[501][3] = {};
    palette[VN_select5WM][1] = 255;
    shared.palette = palette;
    props.icons = VN_shwLat = 1;
    nodeOf(model)->selected = VN_SELECTED_NODE;
    draw();
    EXPECT_EQ(GREEN, at(1.7f, 0));
    VN_shwLat = 0;
}

// The speed is an average over seven pictures. Before that, no speed is shown.
TEST_F(SceneDraw, TellsItsSpeed)
{
    const auto text = [] {
        std::string all;
        for (const std::string &call : gl::record([] { VN_performanceDraw("Shaded"); }))
            if (call.starts_with("charstr"))
                all += call;
        return all;
    };
    EXPECT_EQ("", text());
    for (int i = 1; i < 7; ++i)
        EXPECT_EQ(std::string::npos, text().find("second")) << i;
    const std::string measured = text();
    EXPECT_NE(std::string::npos, measured.find("Shaded")) << measured;
    EXPECT_NE(std::string::npos, measured.find("frames/second")) << measured;
    EXPECT_EQ(measured, text()) << "it stays until the next is known";
}

TEST_F(SceneDraw, PicksWhatIsSeenInARectangle)
{
    __VN_Model *front = square("front", reds, 0, 1);
    const __VN_Model *back = square("back", greens, 1);
    __VN_Elem eye = {};
    eye.data = &camera;
    const auto pick = [&](float x) {
        const int column = int(20 + 10 * x);
        const __VN_Elem *element =
            VN_elemPick(dict, &eye, chapters::models, &props, column, column + 1, 20, 20);
        return vn_modelOf(element);
    };
    draw();
    EXPECT_EQ(front, pick(0.5f));
    EXPECT_EQ(back, pick(1.5f));
    EXPECT_EQ(nullptr, pick(-1.5f));
    EXPECT_EQ(RED, at(0.5f, 0)) << "the window keeps its picture";
    nodeOf(front)->display = VN_SHOW_HIDDEN;
    EXPECT_EQ(back, pick(0.5f));
}
