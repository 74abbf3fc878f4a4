/*
 * Checks the line drawing pipeline by turning its pen movements into text and comparing that with
 * expected strings. The helper draw starts the pipeline with callbacks that append to one shared
 * string, runs the given work and returns what was written. The first tests send points directly,
 * to check clipping, the matrix stack and the cameras. The later ones draw models, metaballs,
 * instances and bent hierarchies, where the same text before and after a change shows that nothing
 * has moved.
 */
#include "core/render/hiddenline/soft_pipeline.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/model/graflist.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/vector_operators.h"
#include "tests/database/current_scene.h"
#include "tests/render/rendered_scene.h"

// The rounded output of the pipeline, such as "M5,5 D10,5"
static std::string written;

// Coordinates are rounded to the nearest integer and halves go away from zero, so 87.5 is written
// as 88 and 62.5 as 63. A blank comes before each entry except the first.
static void write(char what, float x, float y)
{
    std::ostringstream out;
    out << (written.empty() ? "" : " ") << what << std::lround(x) << "," << std::lround(y);
    written += out.str();
}

// Runs the work between the start and the end of the pipeline. With this viewport and no camera,
// coordinates from -1 to 1 become 0 to 100, so 0.5 is written as 75. The string is shared by all
// calls, so it is cleared first and the result is returned as a copy.
static std::string draw(const std::function<void()> &work)
{
    written.clear();
    vn_softginit(
        nullptr, nullptr, [](float x, float y) { write('M', x, y); },
        [](float x, float y) { write('D', x, y); }, [] { written += " end"; });
    vn_softfviewport(0, 100, 0, 100);
    work();
    vn_softgexit();
    // The callback for the end has just added " end" as the last four characters. They are cut
    // off, so the expected strings contain only moves and draws.
    return written.substr(0, written.size() - 4);
}

// A line that leaves the view is cut at its face, and one that comes back begins with a new move.
// On the way from (3, 9) to (0, 0) the line meets y = 1 at x = 1/3, hence "M67,100". The line from
// z = 2 to z = 0 passes z = 1 halfway, at y = 0.5, hence "M50,75". The line that misses a corner
// has its ends outside different faces, so no single face rules it out.
TEST(SoftPipeline, ClipsLinesAndKeepsThePen)
{
    const struct {
        const char *what;
        std::vector<VN_Vector> line;
        std::string output;
    } cases[] = {
        {"inside", {{0, 0, 0}, {0.5f, 0, 0}, {0.5f, 0.5f, 0}}, "M50,50 D75,50 D75,75"},
        {"a point on a face is inside", {{1, 1, 1}, {-1, -1, -1}}, "M100,100 D0,0"},
        {"enters", {{-3, 0, 0}, {0, 0, 0}}, "M0,50 D50,50"},
        {"leaves, goes on outside and comes back",
         {{0, 0, 0}, {3, 0, 0}, {3, 9, 0}, {0, 0, 0}},
         "M50,50 D100,50 M67,100 D50,50"},
        {"crosses", {{-3, -3, 0}, {3, 3, 0}}, "M0,0 D100,100"},
        {"misses a corner", {{-3, 0, 0}, {0, 3, 0}}, ""},
        {"behind", {{0, 0, 3}, {0.5f, 0, 3}}, ""},
        {"comes from behind", {{0, 0, 2}, {0, 1, 0}}, "M50,75 D50,100"},
        {"numbers that are none", {{0, 0, 0}, {NAN, 0, 0}}, ""},
    };
    for (const auto &test : cases) {
        const std::string output = draw([&test] {
            // The first point only moves the pen, and each later one draws from where the pen was,
            // even if that was outside.
            for (size_t i = 0; i < test.line.size(); i++)
                (i ? VN_softdraw : VN_softmove)(test.line[i].x, test.line[i].y, test.line[i].z);
        });
        if (test.output.empty() && std::isnan(test.line[1].x))
            continue; // only checks that the call returns
        EXPECT_EQ(test.output, output) << test.what;
    }
}

// The second start must discard the translation and the pushed matrix. If either survived, the
// point (1, 2, 3) would come out as (6, 7, 8). The pop without a matching push, the rotation about
// an axis that doesn't exist and the draw without callbacks must all leave the matrix as it is.
TEST(SoftPipeline, StartsOverAndAnswersForTheStart)
{
    vn_softtranslate(5, 5, 5);
    VN_softpushmatrix();
    // The result of the start callback is passed on, so 0 reports a failed start. Without a
    // callback the start counts as successful.
    EXPECT_EQ(0, vn_softginit([] { return 0; }, nullptr, nullptr, nullptr, nullptr));
    EXPECT_EQ(1, vn_softginit(nullptr, nullptr, nullptr, nullptr, nullptr));
    VN_softpopmatrix();
    vn_softrotate(1, 'w');
    VN_softdraw(1, 2, 3);
    vn_softgexit();
    float p[] = {1, 2, 3, 1};
    vn_softxfpt(p);
    EXPECT_EQ((std::vector<float>{1, 2, 3, 1}), std::vector<float>(p, p + 4));
}

// The numbers make results easy to work out. The perspective view has an angle of 90 degrees, so
// at a distance of 10 it reaches 10 units to each side. In the other views fov is a width: 20
// units, again 10 to each side. The interest stays at the origin.
static VN_Camera camera(int viewType, VN_Vector position)
{
    VN_Camera c = {};
    c.viewType = static_cast<int16_t>(viewType);
    c.position = position;
    c.nearPlane = 1;
    c.farPlane = 101;
    c.fov = viewType == VN_VIEW_PERSPECTIVE ? 1.5707963f : 20;
    c.aspect = c.zoom = 1;
    return c;
}

// A point 5 units to the side at a distance of 10 lies at 0.5, which is 75 in the viewport. With
// zoom 2, an offset of 2.5 gives the same 0.5. The frustum of its own is 4 wide and 2 high at
// distance 1, so at distance 10 it reaches 20 to the side and 10 up, and (10, 5) lies at half of
// both.
TEST(SoftPipeline, CamerasLookAtTheirInterest)
{
    const struct {
        const char *what;
        VN_Camera camera;
        VN_Vector point;
        std::string expected;
    } cases[] = {
        {"along z", camera(VN_VIEW_PERSPECTIVE, {0, 0, 10}), {5, 0, 0}, "M75,50"},
        {"straight down: far away is up", camera(VN_VIEW_PERSPECTIVE, {0, 10, 0}), {0, 0, -5}, "M50,75"},
        {"straight up", camera(VN_VIEW_PERSPECTIVE, {0, -10, 0}), {0, 0, -5}, "M50,25"},
        {"from the side", camera(VN_VIEW_PERSPECTIVE, {10, 0, 0}), {0, 0, -5}, "M75,50"},
        {"a view without perspective", camera(VN_VIEW_FRONT, {0, 0, 50}), {5, -10, 20}, "M75,0"},
        {"by angles",
         [] {
             VN_Camera c = camera(VN_VIEW_PERSPECTIVE, {0, 0, 10});
             c.orientMode = 1;
             // The camera now looks along -x, so +z is on its left. The point is 10 in front of it
             // and 5 to the left, which gives 25.
             c.rotation = {1.5707963f, 0, 0}; // turned to the left
             return c;
         }(),
         {-10, 0, 15},
         "M25,50"},
        {"zoomed and moved",
         [] {
             VN_Camera c = camera(VN_VIEW_PERSPECTIVE, {0, 0, 10});
             c.zoom = 2;
             c.pan[1] = 0.1f;
             return c;
         }(),
         {2.5f, 0, 0},
         "M75,60"},
        {"a frustum of its own",
         [] {
             VN_Camera c = camera(VN_VIEW_PERSPECTIVE, {0, 0, 10});
             c.projPlaneActive = 1;
             c.projPlaneDistance = 1;
             c.projPlaneWidth = 4;
             c.projPlaneHeight = 2;
             return c;
         }(),
         {10, 5, 0},
         "M75,75"},
    };
    for (const auto &test : cases) {
        const std::string output = draw([&test] {
            // The table is constant, but vn_softsetcam takes a pointer to a camera it may change.
            VN_Camera copy = test.camera;
            vn_softsetcam(nullptr, &copy);
            VN_softmove(test.point.x, test.point.y, test.point.z);
        });
        EXPECT_EQ(test.expected, output) << test.what;
    }
}

// If the background picture fills half the width of the view, the scene must be drawn at half its size, too.
TEST(SoftPipeline, TheSceneFitsThePictureBehindIt)
{
    __VN_Grafport view = {};
    view.displayType = VN_DISPLAY_ROTO_W;
    view.viewport = {0, 200, 0, 100};
    view.viewportCopy = {0, 100, 0, 100};
    view.rotoSettings.dovScale = 2; // counts for cameras that fit the picture
    VN_Camera c = camera(VN_VIEW_PERSPECTIVE, {0, 0, 10});
    // The copy of the viewport is 100 wide instead of 200, so x shrinks from 0.5 to 0.25, which is
    // 62.5 and rounds to 63. Both are 100 high, so y stays at 75.
    EXPECT_EQ("M63,75", draw([&] {
                  vn_softsetcam(&view, &c);
                  VN_softmove(5, 5, 0);
              }));
    // An empty picture area must not scale the scene to nothing, so the full size applies again.
    view.viewportCopy = {}; // no picture yet
    EXPECT_EQ("M75,75", draw([&] {
                  vn_softsetcam(&view, &c);
                  VN_softmove(5, 5, 0);
              }));
}

// ---- Models ----

// A mesh with one valid edge, an unused entry and a damaged one
struct EdgeModel {
    VN_Vertex vertices[2] = {};
    // Edges count from 1: entry 0 is no edge, and nbEdges = 3 covers the entries 1 to 3.
    VN_Edge edges[4] = {};
    VN_Edge *pages[1] = {edges};
    VN_Mesh mesh = {};
    __VN_Model *model = VN_modelAllocate("edge");

    EdgeModel()
    {
        vertices[1].position = {0.25f, 0, 0};
        // Entry 1 is the unused one, with -1 at both ends. Entry 2 leads from vertex 0 to vertex
        // 1. Entry 3 names vertex 77 of a mesh that has two.
        edges[1].vertex1 = edges[1].vertex2 = -1;
        edges[2].vertex2 = 1;
        edges[3].vertex2 = 77;
        mesh.vertices = vertices;
        mesh.nbVertices = 2;
        mesh.edges = pages;
        mesh.nbEdges = 3;
        model->type = VN_MODELTYPE_MESH;
        model->definition = &mesh;
    }
    ~EdgeModel()
    {
        // The mesh and its arrays are members of this struct. They are detached before the model
        // is disposed, so that it has no definition left to free.
        model->type = VN_MODELTYPE_NULL;
        model->definition = nullptr;
        VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
};

// Sets the whole state, not only the translation: scaling goes to 1 and rotation to 0.
static void place(__VN_Model *model, float x)
{
    const VN_Vector scaling = {1, 1, 1}, rotation = {0, 0, 0}, translation = {x, 0, 0};
    VN_modelSetState(model, &scaling, &rotation, &translation);
}

// The edge is in the list twice, hidden and visible, and must appear once: from 0.5 to 0.75, which
// is 75 to 88. The null is drawn as three axes from -1 to 1, scaled by 0.1, hence 45 to 55. Its
// third axis points at the viewer and shrinks to a single point.
TEST(SoftPipeline, ShownModelsAreDrawnInTheirPlace)
{
    const EdgeModel made;
    __VN_Model *edge = made.model, *null = VN_modelAllocate("null");
    place(edge, 0.5f);
    const VN_Vector small = {0.1f, 0.1f, 0.1f}, none = {0, 0, 0};
    VN_modelSetState(null, &small, &none, &none);
    __VN_GrafNode nodes[3] = {};
    for (int i = 0; i < 3; i++) {
        nodes[i].type = VN_GRAF_MODEL;
        nodes[i].display = i ? VN_SHOW_VISIBLE : VN_SHOW_HIDDEN;
        nodes[i].data = i < 2 ? edge : null;
        nodes[i].next = i < 2 ? &nodes[i + 1] : nullptr;
    }
    VN_GrafList list;
    list.first = nodes;
    EXPECT_EQ("M75,50 D88,50 M45,50 D55,50 M50,45 D50,55 M50,50 D50,50",
              draw([&] { vn_softrefresh(&list); }));

    edge->bboxDisp = 1;
    edge->bmin = {0, 0, 0};
    edge->bmax = {0.25f, 0.25f, 0};
    // Only the beginning of the output is compared, as find must return 0. The box has no depth,
    // so its front and back corners coincide and points appear twice in a row.
    EXPECT_EQ(0, draw([&] { vn_softdrawmodel(edge); }).find("M75,50 D88,50 D88,50 D75,50 D75,50 D75,63"));
    VN_modelDispose(&null, VN_WITHOUT_BROTHERS);
}

// The test makes no call of its own to compute the surface before drawing. It only asks for at
// least one line, since the exact lines depend on how the surface is divided.
TEST_F(CurrentScene, TheSurfaceOfMetaballsIsDrawnAsItIsNow)
{
    __VN_Model *system = addModel("drops"), *ball = addModel("ball", system);
    VN_MetaSystem *surface = VN_metaSystemAllocate();
    surface->owner = system;
    surface->step = 0.1f;
    surface->shown = 1;
    VN_modelAddDefinition(system, VN_MODELTYPE_META_SYSTEM, surface);
    VN_modelAddDefinition(ball, VN_MODELTYPE_METABALL, VN_metaballAllocate(ball));
    const std::string drawn = draw([&] { vn_softdrawmodel(system); });
    EXPECT_NE(drawn.npos, drawn.find(" D")) << drawn;
}

// An instance shows its master at its own place. The master must be unchanged afterwards, even if the instance is below
// it in the hierarchy.
TEST_F(CurrentScene, InstancesShowTheirMaster)
{
    const EdgeModel made;
    __VN_Model *master = made.model, *instance = addModel("instance"), *lost = addModel("lost");
    place(master, -0.5f);
    place(instance, 0.5f);
    instance->role = lost->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, master, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);
    EXPECT_EQ("M75,50 D88,50", draw([&] { vn_softdrawmodel(instance); }));
    EXPECT_EQ("M25,50 D38,50", draw([&] { vn_softdrawmodel(master); }));
    // Drawing an instance must not leave a role behind on its master.
    EXPECT_EQ(VN_ALGO_NONE, master->role);

    __VN_GrafNode *node = VN_findGlData(list, master, VN_GRAF_MODEL);
    __VN_GrafNode below = {};
    below.type = VN_GRAF_SUBMODEL;
    below.data = instance;
    // Hangs the instance below its master by hand: the node that follows, counted by nbSub,
    // belongs to the branch of the master.
    node->next = &below;
    node->nbSub = 1;
    EXPECT_EQ("M75,50 D88,50", draw([&] { vn_softdrawmodel(instance); }));
    // The node is a local variable, so it is unhooked before the list is cleared.
    node->next = nullptr;
    node->nbSub = 0;

    // This instance never got a master. Drawing it must return, and it loses its role.
    draw([&] { vn_softdrawmodel(lost); });
    EXPECT_EQ(VN_ALGO_NONE, lost->role);
    // The master is disposed together with the local EdgeModel, so the list must let go of it
    // first.
    VN_graflistClear(list);
}

// The lattice has bent nothing yet, so the instance must be drawn as without it.
TEST_F(RenderedScene, LinesOfInstancesOfBentModelsStayInPlace)
{
    modelsStandAlone = true;
    __VN_Model *father = newModel("father"),
               *son =
                   addSurface("son", nullptr, {{0, 0, 0}, {0.25f, 0, 0}, {0, 0.2f, 0}}, {{0, 1, 2}}, father),
               *instance = newModel("instance");
    VN_modelAddDefinition(father, VN_MODELTYPE_MESH, VN_meshCube({0.1f, 0.1f, 0.1f}, {}));
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector left = {-0.5f, 0.1f, 0}, above = {0.1f, 0.3f, 0};
    VN_modelSetTranslation(father, &left, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetTranslation(son, &above, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, son);
    place(instance, 0.5f);

    const auto drawn = [](__VN_Model *model) { return draw([=] { vn_softdrawmodel(model); }); };
    // The lines are recorded before there is a lattice. Below, the instance is drawn before its
    // master again, so that the second comparison shows whether the master was put back after
    // standing in for the instance.
    const std::string ofInstance = drawn(instance), ofSon = drawn(son);
    EXPECT_NE(ofInstance.npos, ofInstance.find("M75,50")) << ofInstance;
    vn_modelPutIntoLattice(father, /*branch=*/true,
                           VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1}));
    EXPECT_EQ(ofInstance, drawn(instance));
    EXPECT_EQ(ofSon, drawn(son)) << "it is back in its place";
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/0);

    // In the place of a bent master, the instance covers it.
    VN_Lattice *lattice = VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                               VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1});
    // A lattice of 2 * 2 * 2 points has the indices 0 to 7. Moving two of its corners bends the
    // whole space between them.
    lattice->points[7].x += 0.8f;
    lattice->points[6].y += 0.6f;
    vn_modelPutIntoLattice(father, /*branch=*/true, lattice);
    // The place of the son in the scene is the sum of both translations: (-0.5 + 0.1, 0.1 + 0.3) =
    // (-0.4, 0.4). The instance stands at the top level, so it gets this sum as its own
    // translation.
    const VN_Vector scaling = {1, 1, 1}, rotation = {}, same = left + above;
    VN_modelSetState(instance, &scaling, &rotation, &same);
    EXPECT_EQ(drawn(son), drawn(instance));
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/0);
}

// The group contains an instance of a part that is outside it, and one of its own part.
TEST_F(RenderedScene, LinesOfInstancesInsideInstancesOfBentModelsStayInPlace)
{
    modelsStandAlone = true;
    const std::vector<VN_Vector> corners = {{0, 0, 0}, {0.25f, 0, 0}, {0, 0.2f, 0}};
    __VN_Model *father = newModel("father"), *group = newModel("group", father),
               *outside = addSurface("outside", nullptr, corners, {{0, 1, 2}}, father),
               *inside = addSurface("inside", nullptr, corners, {{0, 1, 2}}, group);
    __VN_Model *first = newModel("first", group), *second = newModel("second", group),
               *instance = newModel("instance");
    for (__VN_Model *model : {father, instance})
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const VN_Vector up = {0, 0.3f, 0}, down = {0, -0.3f, 0};
    VN_modelSetTranslation(outside, &up, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    VN_modelSetTranslation(inside, &down, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    place(group, -0.1f);
    place(first, 0.2f);
    place(second, -0.4f);
    place(instance, 0.5f);
    // Drawing the last instance shows the group, and with it the other two instances. So a master
    // is borrowed while another one is still borrowed, and each must return to its own place.
    for (const auto &[copy, master] : {std::pair(first, outside), {second, inside}, {instance, group}}) {
        copy->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(copy, master);
    }

    const auto drawn = [](__VN_Model *model) { return draw([=] { vn_softdrawmodel(model); }); };
    const std::string ofInstance = drawn(instance), ofOutside = drawn(outside), ofInside = drawn(inside);
    vn_modelPutIntoLattice(father, /*branch=*/true,
                           VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1}));
    // The outermost instance comes first, as it uses both parts. The two lines after it then show
    // whether these parts are back where they were.
    EXPECT_EQ(ofInstance, drawn(instance));
    EXPECT_EQ(ofOutside, drawn(outside)) << "it is back in its place";
    EXPECT_EQ(ofInside, drawn(inside)) << "it is back in its place";
    VN_modelRemoveLattice(father, /*branch=*/1, /*updateDependents=*/0);
}
