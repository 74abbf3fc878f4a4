/*
 * Draws nodes of the scene into a small view and checks single pixels, then checks the points that
 * views are framed on. The fixture opens a window of 400 x 400 pixels at 40 pixels per unit, and
 * add() puts models into the list that draw() walks through. Selected nodes are drawn into planes
 * of their own, so selectionAt() can tell them from the rest by a mask, while isDrawnAt() only
 * asks whether a pixel differs from the background. What is shown depends on global flags, which
 * tests switch on for a case. Lists are cleared before the lights, cameras and chains that their
 * nodes refer to are freed.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/event.h"
#include "draw/graphic_start.h"
#include "draw/icons.h"
#include "draw/node_points.h"
#include "draw/planes.h"
#include "draw/view_projection.h"
#include "editor/ui/canvas.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "platform/gl/point_arrays.h"
#include "samples/write_picture.h"
#include "tests/built.h"
#include "tests/database/current_scene.h"
#include "tests/gl/screen.h"
#include "tests/kinematics/chain_fixture.h"
#include "tests/near.h"

namespace
{
// A wire view of 400 x 400 pixels, from the front and 10 units wide, drawn in colour planes
struct NodeDraw : CurrentScene {
    // The order matters: the position and the missing border apply to the next window that is
    // opened, and the graphics and colours are set up for an open window.
    void SetUp() override
    {
        CurrentScene::SetUp();
        unsetenv("DISPLAY");
        gl::resetAll();
        gl::prefposition(0, 399, 0, 399);
        gl::noborder();
        VN_sysid = gl::winopen("views");
        VN_graphicInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/0);
        camera.viewType = VN_VIEW_FRONT;
        camera.position = {0, 0, 100};
        camera.nearPlane = 1;
        camera.farPlane = 1000;
        // With 400 pixels for 10 units, one unit is 40 pixels and the origin is at pixel (200,
        // 200). The probes below rely on this.
        camera.fov = 10;
        camera.aspectScale = 1;
        view.camera = &camera;
        view.viewport = {0, 399, 0, 399};
        view.glWindow = -1;
        view.grafList = VN_procData->grafIndex;
        // The flags are global and would otherwise leak into other tests. They are saved in the
        // order of the list, by which TearDown puts them back.
        for (int32_t *flag : shown)
            before.push_back(*flag);
    }
    void TearDown() override
    {
        for (size_t i = 0; i < before.size(); ++i)
            *shown[i] = before[i];
        VN_sysid = 0;
        gl::resetAll();
        CurrentScene::TearDown();
    }

    __VN_GrafNode *add(VN_ModelType type, void *shape, const VN_Vector &position = {0, 0, 0},
                       VN_SelectState selected = VN_SELECTED_NOT)
    {
        __VN_Model *model = newModel("shape");
        // Without a shape, the model stays a null, which is drawn as a sign only.
        if (shape)
            VN_modelAddDefinition(model, type, shape);
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0};
        VN_modelSetState(model, &one, &none, &position);
        __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // Set directly on the node, as the tests need the state but not what selecting does
        // besides.
        node->selected = selected;
        return node;
    }

    // Draws into an empty view. Selected nodes go into the selection planes.
    void draw(const char *picture = nullptr)
    {
        VN_setGrafport(&view);
        // Cleared to the colour that isDrawnAt() takes for the background, so whatever differs
        // from it was drawn.
        gl::color(VN_windowViewport);
        gl::clear();
        vn_drawingcam = &camera;
        for (__VN_GrafNode *node = VN_grafLists[size_t(view.grafList)].first; node; node = node->next) {
            if (node->display == VN_SHOW_HIDDEN)
                continue;
            // Lives for one node, so that the planes chosen for a selected node don't remain for
            // the next one.
            const vn_KeepPlanes kept;
            vn_drawIntoPlanes(node->selected ? VN_select7WM : VN_unselectWM);
            vn_drawGrafnode(&view, node, /*stateNode=*/node, /*withOverlay=*/1);
        }
        pixels.assign(400 * 400, 0);
        // Read while the view is still set. Tests look at this copy, not at the window.
        gl::lrectread(0, 0, 399, 399, pixels.data());
        VN_unsetGrafport();
        // Pictures for looking at are only written if the environment names a folder and the
        // caller gives a name.
        if (const char *folder = getenv("LUMACAST_PICTURES"); folder && picture)
            writePicture(VN_sysid, (std::string(folder) + "/" + picture + ".png").c_str());
    }

    // Returns the colour of the selection planes at a place in units of the scene, 0 if there is none.
    int selectionAt(float x, float y) const { return int(pixelAt(x, y)) & VN_select7WM; }
    int selectionNear(const VN_Vector &position) const
    {
        // 0.025 units are one pixel. A line may be rounded to the neighbouring pixel, so all nine
        // around the place are tried, and the first colour found counts.
        for (const float x : {-0.025f, 0.0f, 0.025f})
            for (const float y : {-0.025f, 0.0f, 0.025f})
                if (const int result = selectionAt(position.x + x, position.y + y))
                    return result;
        return 0;
    }
    bool isDrawnAt(float x, float y) const
    {
        // Looks one pixel to each side as well as above and below, but not at the diagonal
        // neighbours.
        for (const float aside : {-0.025f, 0.0f, 0.025f})
            if (int(pixelAt(x + aside, y)) != VN_windowViewport ||
                int(pixelAt(x, y + aside)) != VN_windowViewport)
                return true;
        return false;
    }
    uint32_t pixelAt(float x, float y) const
    {
        // Rows come first, from the bottom: (1, 2.5) is column 240 in row 300, index 120240. Both
        // coordinates must be at least -5 and below 5, otherwise the index lies in another row or
        // outside the picture.
        return pixels[size_t(int(200 + 40 * y)) * 400 + size_t(int(200 + 40 * x))];
    }
    static inline int32_t *const shown[] = {&VN_shwPnt, &VN_shwTag, &VN_shwLin, &VN_shwCnt,    &VN_shwNrm,
                                            &VN_shwPol, &VN_shwEdg, &VN_shwAer, &VN_shwPntUns, &VN_shwLinUns,
                                            &VN_shwLnk, &VN_shwCon, &VN_shwLat, &VN_shwConUns, &VN_shwTagUns};
    std::vector<int32_t> before;
    std::vector<uint32_t> pixels;
    VN_Camera camera = {};
    __VN_Grafport view = {};
};

VN_Mesh *square()
{
    VN_Mesh *mesh = VN_meshAllocate();
    mesh->vertices = VN_vertexAllocate(4);
    mesh->nbVertices = 4;
    const VN_Vector corners[] = {{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}};
    for (int i = 0; i < 4; ++i)
        mesh->vertices[i].position = corners[i];
    mesh->polygons = VN_polygonAllocate(1);
    mesh->nbPolygons = 1;
    VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
    // Needs the complete mesh, so it comes after the vertices and the polygon.
    VN_meshUpdate(mesh);
    return mesh;
}
} // namespace

static VN_Spline *spline(VN_SplineType type, std::initializer_list<VN_Vector> positions)
{
    VN_Spline *spline = VN_splineAllocate();
    spline->type = type;
    // Adding at nbKey appends, which keeps the order of the list. The matrix is computed once all
    // points are there.
    for (const VN_Vector &position : positions)
        VN_splineAddPoint(spline, spline->nbKey, &position);
    VN_splineUpdateMatrix(spline);
    return spline;
}

static VN_Patch *patch()
{
    VN_Patch *patch = VN_patchAllocate();
    patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
    patch->uNbPoints = patch->vNbPoints = 5;
    patch->points = static_cast<VN_Hvector *>(VN_calloc(25, sizeof(VN_Hvector)));
    patch->pointFlags = static_cast<uint16_t *>(VN_calloc(25, sizeof(uint16_t)));
    // The integer division gives five columns and the remainder five rows, from -1 to 1 in steps
    // of 0.5. Point 12 is the one in the middle, at (0, 0), and gets tagged.
    for (int i = 0; i < 25; ++i)
        patch->points[i] = {float(i / 5) / 2 - 1, float(i % 5) / 2 - 1, 0, 1};
    patch->pointFlags[12] = 1;
    VN_patchUpdateMatrix(patch);
    VN_patchUpdateSurface(patch);
    return patch;
}

TEST_F(NodeDraw, MarksPointsInTheColoursOfTheSelection)
{
    VN_Mesh *mesh = square();
    mesh->vertices[1].flags = VN_VERTEX_TAGGED;
    __VN_GrafNode *node = add(VN_MODELTYPE_MESH, mesh, {0, 1, 0});
    // Vertex 0 is plain and vertex 1 tagged. Each flag works for its own selection state only: the
    // one for points of others does nothing for a selected node, and the one for points of the
    // selection nothing for an unselected node.
    const struct {
        const char *what;
        VN_SelectState selected;
        int32_t *flag;
        int plain, tagged;
    } cases[] = {{"points", VN_SELECTED_NODE, &VN_shwPnt, VN_select1WM, VN_select1WM},
                 {"tags", VN_SELECTED_HEAD, &VN_shwTag, 0, VN_select2WM},
                 {"points of others", VN_SELECTED_NODE, &VN_shwPntUns, 0, 0},
                 {"points, unselected", VN_SELECTED_NOT, &VN_shwPnt, 0, 0}};
    for (const auto &c : cases) {
        node->selected = c.selected;
        *c.flag = 1;
        draw();
        *c.flag = 0;
        // The corner is at pixel (120, 160) and the probe at (118, 158), so only the mark of the
        // point, which is larger than a line, reaches it.
        EXPECT_EQ(selectionAt(-2.04f, -1.04f), c.plain) << c.what; // beside the edges
        EXPECT_EQ(selectionAt(2.04f, -1.04f), c.tagged) << c.what;
    }

    // Points of unselected nodes go into the ordinary planes, so the test asks for any colour here
    // instead of the selection.
    node->selected = VN_SELECTED_NOT;
    VN_shwPntUns = 1;
    draw();
    EXPECT_TRUE(isDrawnAt(-2.04f, -1.04f));

    // A model that is shown as its bounding box has no points to edit.
    node->selected = VN_SELECTED_NODE;
    VN_shwPnt = 1;
    // The box must be computed before it is shown in place of the mesh.
    VN_modelComputeBounding(vn_modelOf(node));
    vn_modelOf(node)->bboxDisp = 1;
    draw();
    EXPECT_EQ(selectionAt(-2.04f, -1.04f), 0);
}

TEST_F(NodeDraw, ShowsEachKindWithItsOverlay)
{
    VN_Spline *handles = spline(VN_SPLINETYPE_BEZIER, {{-1, -1, 0}, {1, -1, 0}});
    handles->keys[0].inHandle = {-2, -1, 0};
    // The key is at (-1, -1), so the line to this handle runs up along x = -1 and passes the probe
    // at (-1, 0.5).
    handles->keys[0].outHandle = {-1, 1, 0};
    handles->keys[0].constraint = VN_HANDLES_FREE;
    VN_Patch *source = patch();
    // The surface stays valid after the patch is disposed of, so only the surface goes into the
    // scene.
    VN_NurbsSrf *surface = VN_patchConvertToNurbsSrf(source);
    VN_patchDispose(&source);
    const VN_Vector corner = {float(surface->points[0].x), float(surface->points[0].y), 0};
    VN_Mesh *border = square();
    VN_Spline *phantom =
        spline(VN_SPLINETYPE_BSPLINE, {{-2, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {1, 0, 0}, {2, 0, 0}});
    phantom->phantom = 1;
    // The outermost key of a phantom curve. It must not be marked, hence the 0 in the table.
    const VN_Vector outer = phantom->keys[0].position;

    // Probes lie beside other marks: the hull of the patch has points at y = 0 and 0.5 on its left
    // side, so 0.2 hits just the line between them.
    const struct {
        const char *what;
        VN_ModelType type;
        void *shape;
        int32_t *flag;
        VN_Vector position;
        int colour;
    } cases[] = {
        {"free handle", VN_MODELTYPE_SPLINE, handles, &VN_shwLin, {-1, 0.5f, 0}, VN_select4WM},
        {"phantom key", VN_MODELTYPE_SPLINE, phantom, &VN_shwPnt, outer, 0},
        {"hull of a patch", VN_MODELTYPE_PATCH, patch(), &VN_shwLin, {-1, 0.2f, 0}, VN_select1WM},
        {"point of a surface", VN_MODELTYPE_NURBS_SURFACE, surface, &VN_shwPnt, corner, VN_select1WM},
        {"border of a mesh", VN_MODELTYPE_MESH, border, &VN_shwEdg, {-2, 0.5f, 0}, VN_select3WM},
    };
    for (const auto &c : cases) {
        __VN_GrafNode *node = add(c.type, c.shape, {0, 0, 0}, VN_SELECTED_NODE);
        *c.flag = 1;
        draw(c.what);
        *c.flag = 0;
        EXPECT_EQ(selectionNear(c.position), c.colour) << c.what;
        // Nodes stay in the list, but draw() skips hidden ones, so the next case sees only its own
        // node.
        node->display = VN_SHOW_HIDDEN;
    }
}

// Concave polygons must be covered, too, without triangles outside their outline.
TEST_F(NodeDraw, CoversSelectedPolygonsAndNothingElse)
{
    VN_Mesh *mesh = VN_meshAllocate();
    const VN_Vector positions[] = {{-4, 0, 0}, {-2, 0, 0}, {-2, 2, 0}, {-4, 2, 0}, // a square
                                   {0, 1, 0},  {-1, 3, 0}, {0, -2, 0}, {1, 3, 0},  // a dart, open to the top
                                   {2, 0, 0},  {4, 0, 0},  {3, 2, 0},              // triangles
                                   {2, -3, 0}, {4, -3, 0}, {3, -1, 0}};
    mesh->nbVertices = int(std::size(positions));
    mesh->vertices = VN_vertexAllocate(mesh->nbVertices);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = positions[i];
    mesh->polygons = VN_polygonAllocate(4);
    mesh->nbPolygons = 4;
    VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
    // Starts at a tip instead of the notch. A plain fan from there would begin with the triangle
    // (-1, 3), (0, -2), (1, 3), which covers the notch at (0, 2).
    VN_polygonInitialize(&mesh->polygons[1], 4, 5, 6, 7, 4);
    VN_polygonInitialize(&mesh->polygons[2], 3, 8, 9, 10);
    VN_polygonInitialize(&mesh->polygons[3], 3, 11, 12, 13);
    VN_meshUpdate(mesh);
    // The square and the dart are selected and the first triangle is highlighted. The last
    // triangle has neither flag and must stay empty.
    for (int i = 0; i < 3; ++i)
        mesh->polygons[i].flags |= i == 2 ? VN_POLYGON_HIGHLIGHTED : VN_POLYGON_SELECTED;
    add(VN_MODELTYPE_MESH, mesh, {0, 0, 0}, VN_SELECTED_NODE);
    VN_shwPol = 1;
    draw("selected polygons");

    const struct {
        const char *what;
        VN_Vector position;
        bool covered;
    } cases[] = {{"square", {-3, 1, 0}, true},
                 {"dart", {0, 0, 0}, true},
                 {"notch of the dart", {0, 2, 0}, false},
                 {"highlighted", {3, 0.7f, 0}, true},
                 {"neither", {3, -2.3f, 0}, false}};
    for (const auto &c : cases) {
        int colour = 0; // the pattern has gaps
        // Collects the colours along a diagonal of 4 pixels to each side. A place that should be
        // empty has to be empty at all of these samples.
        for (float x = -0.1f; x <= 0.1f; x += 0.05f)
            colour |= selectionNear({c.position.x + x, c.position.y + x, 0});
        EXPECT_EQ(colour, c.covered ? VN_select6WM : 0) << c.what;
    }
}

TEST_F(NodeDraw, AnInstanceShowsItsMastersBranchInItsPlace)
{
    __VN_Model *master = newModel("master"), *part = newModel("part", master),
               *instance = newModel("instance");
    VN_modelAddDefinition(part, VN_MODELTYPE_MESH, square());
    instance->role = VN_ALGO_INSTANCE;
    // The instance shows the square of 4 units at half size around (2, 2), so its edges are at 1
    // and 3. With the master's scale on top they would be at 1.5 and 2.5, and without any scale
    // the left one would be at 0.
    const VN_Vector half = {0.5f, 0.5f, 0.5f}, none = {0, 0, 0}, far = {100, 0, 0}, position = {2, 2, 0};
    VN_modelSetState(master, &half, &none, &far);
    VN_modelSetState(instance, &half, &none, &position);
    VN_graflistAddData(list, master, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);
    draw("instance");
    EXPECT_TRUE(isDrawnAt(1, 2.5f));
    EXPECT_TRUE(isDrawnAt(2.5f, 3));
    EXPECT_FALSE(isDrawnAt(0, 2.5f));
    // Drawing the branch elsewhere must not move the master itself.
    EXPECT_EQ(master->gtrs.x, 100);
}

TEST_F(NodeDraw, ConesShowForLightsAndCamerasThatAreSelected)
{
    light *spot = VN_lightAllocate(VN_LIGHT_SPOT);
    spot->position = {0, 3, 0};
    spot->interest = {0, 0, 0};
    spot->end = 4;
    // The light looks down from y = 3 and ends after 4 units, at y = -1. Half of the angle has the
    // tangent 0.5, so the circle there has a radius of 2 and passes x = 1.5.
    spot->cone = 2 * std::atan(0.5f);
    spot->spread = 0;
    // A spot light gets more than one node: the first is its interest, and the next one its body.
    // Selecting either must show the cone.
    __VN_GrafNode *interest = VN_graflistAddData(list, spot, VN_GRAF_SPOT, VN_ADD_UNSELECTED),
                  *body = interest->next;
    const auto hasCone = [&] {
        draw();
        return isDrawnAt(1.5f, -1); // the circle, seen from its side
    };
    EXPECT_FALSE(hasCone());
    VN_shwCon = 1;
    EXPECT_FALSE(hasCone());
    interest->selected = VN_SELECTED_NODE;
    EXPECT_TRUE(hasCone());
    interest->selected = VN_SELECTED_NOT;
    body->selected = VN_SELECTED_NODE;
    EXPECT_TRUE(hasCone());
    body->selected = VN_SELECTED_NOT;
    // This flag shows the cones of lights that are not selected, the one above only those of
    // selected ones.
    VN_shwConUns = 1;
    EXPECT_TRUE(hasCone());
    // Without a distance between the two there is no direction, and so no cone to draw.
    spot->interest = spot->position;
    EXPECT_FALSE(hasCone());
    VN_graflistClear(list);

    // A camera shows its whole field of view, but isn't drawn in the view that looks through it.
    VN_Camera *seen = VN_newCamera("seen", VN_CAMERA_ORTHOGRAPHIC);
    seen->position = {0, 0, 10};
    // Without perspective, the fov is a height in units, so the field reaches 2 units from the
    // axis, where the first probe is.
    seen->fov = 4;
    seen->nearPlane = 1;
    seen->farPlane = 20;
    VN_graflistAddData(list, seen, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    draw("camera");
    EXPECT_TRUE(isDrawnAt(2, 1.5f));
    // The view now has another scale, but the probe still counts 40 pixels per unit: (4.5, 4.5)
    // just means pixel (380, 380).
    view.camera = seen;
    draw();
    EXPECT_FALSE(isDrawnAt(4.5f, 4.5f));
    view.camera = &camera;
    // The nodes still refer to the camera, so the list is cleared before it is freed. The view no
    // longer looks through it by then, either.
    VN_graflistClear(list);
    cameraFree(seen);
    disposeCamera(&seen);
    free(spot);
}

// Highlights are drawn directly into the selection planes, which can be cleared without the rest.
TEST_F(NodeDraw, HighlightsComeAndGoWithoutARefresh)
{
    const VN_Canvas former = VN_template;
    // Highlighting finds the views through this global canvas, so the test's view stands in it
    // until the former content is put back at the end.
    VN_template.views = &view;
    VN_template.nbViews = 1;
    view.active = view.visible = 1;
    __VN_GrafNode *node = add(VN_MODELTYPE_MESH, square());
    // Reads the window again without drawing, as the highlight has to be there without a refresh.
    const auto look = [&] {
        gl::winset(VN_sysid);
        gl::lrectread(0, 0, 399, 399, pixels.data());
        return selectionNear({-2, 0, 0});
    };
    draw();
    // The edge at x = -2 may fall on either of two pixels. Their combined colour is compared again
    // after the highlight is cleared, which must leave the ordinary planes as they were.
    const int colour = int(pixelAt(-2, 0)) | int(pixelAt(-2.025f, 0));
    EXPECT_EQ(look(), 0);

    // A hidden node must not be highlighted.
    node->display = VN_SHOW_HIDDEN;
    VN_graflistHiliteData(list, node->data);
    EXPECT_EQ(look(), 0);
    node->display = VN_SHOW_VISIBLE;
    VN_graflistHiliteData(list, node->data);
    EXPECT_EQ(look(), VN_select7WM);
    VN_myclearSelect();
    EXPECT_EQ(look(), 0);
    EXPECT_EQ(int(pixelAt(-2, 0)) | int(pixelAt(-2.025f, 0)), colour);
    VN_template = former;
}

TEST_F(NodeDraw, ADirectionConstraintIsALineToWhatTheModelLooksAt)
{
    __VN_GrafNode *from = add(VN_MODELTYPE_NULL, nullptr, {-4, 0, 0}),
                  *to = add(VN_MODELTYPE_NULL, nullptr, {4, 3, 0});
    const auto dashes = [&] {
        draw("direction");
        int count = 0;
        // Follows the line from (-4, 0) to (4, 3). The signs of both nulls reach one unit, to x =
        // -3 and x = 3, and are left out. Of about 56 samples, only the dashes count.
        for (float x = -2.8f; x < 2.8f; x += 0.1f)
            count += isDrawnAt(x, (x + 4) * 3 / 8);
        return count;
    };
    EXPECT_EQ(dashes(), 0);
    VN_itemSetConstraint(from->data, VN_GRAF_MODEL, to->data, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
    EXPECT_GT(dashes(), 20);
}

// The line of a constraint has a colour of its own. It must not be used for the centre of mass, which is drawn next.
TEST_F(NodeDraw, WhatFollowsAConstraintIsInTheColourOfItsModel)
{
    __VN_GrafNode *from = add(VN_MODELTYPE_NULL, nullptr, {-3, 0, 0}, VN_SELECTED_NODE),
                  *to = add(VN_MODELTYPE_NULL, nullptr, {4, 3, 0});
    __VN_Model *model = vn_modelOf(from);
    model->phyProps = VN_dynamatterAllocate();
    // Relative to the model, so the sign is drawn around (-3, -2). The line of the constraint runs
    // upwards from (-3, 0) and can't touch the probe.
    model->phyProps->cdm = {0, -2, 0};
    const auto colour = [&] {
        draw("centre of mass");
        return selectionNear({-2.7f, -2, 0});
    };
    const int selected = colour();
    // Makes sure that the probe hits the sign at all, otherwise two empty results would be equal,
    // too.
    EXPECT_NE(selected, 0);
    VN_itemSetConstraint(model, VN_GRAF_MODEL, to->data, VN_GRAF_MODEL, VN_REL_DIRECTION_CONSTRAINT);
    EXPECT_EQ(colour(), selected);
}

// The first joint shows a crossed cylinder, and a dashed line leads from there to the target of the up vector.
TEST_F(NodeDraw, AChainShowsWhatTurnsIt)
{
    // Two bones of length 1 along the x axis, so the chain ends at (2, 0).
    Chain chain({1, 1}, /*spatial=*/true);
    chain.standAtOrigin();
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_GrafNode *up = add(VN_MODELTYPE_NULL, nullptr, {0, 4, 0});
    // Views are framed on the bones that they show, and only on these.
    const auto isFramed = [&] {
        void *unused = nullptr;
        // Only the returned value counts, which says whether the joint gave any points. The
        // function for the points does nothing, and its data is never used.
        return vn_grafnodeTraversePnts(
            VN_findGlData(list, chain.joint(0), VN_GRAF_SUBMODEL), [](VN_Vector *, int, void **) {}, &unused, 0);
    };
    VN_shwSke = 0;
    draw();
    EXPECT_FALSE(isDrawnAt(0.5f, 0));
    EXPECT_EQ(0, isFramed());
    VN_shwSke = 1;
    EXPECT_EQ(1, isFramed());
    draw("chain");
    EXPECT_TRUE(isDrawnAt(0.5f, 0));
    // Nothing is here without a constraint, so the dashes counted below belong to the up vector.
    EXPECT_FALSE(isDrawnAt(0, 2));

    VN_itemSetConstraint(chain.joint(0), VN_GRAF_SUBMODEL, up->data, VN_GRAF_MODEL,
                         VN_REL_UP_VECTOR_CONSTRAINT);
    draw("up vector");
    int dashes = 0, toTheEnd = 0;
    // One line leads from the first joint to the target at (0, 4), another from the end of the
    // chain at (2, 0), where x = 2 - y / 2. The range leaves out the signs of the bones below and
    // that of the target, which starts at y = 3.
    for (float y = 1.1f; y < 2.9f; y += 0.05f) {
        dashes += isDrawnAt(0, y);
        toTheEnd += isDrawnAt(2 - y / 2, y);
    }
    EXPECT_GT(dashes, 10);
    EXPECT_GT(toTheEnd, 10);
    VN_graflistClear(list);
}

// Crosses, crossed cylinders and rings would otherwise hide a figure in metres.
TEST_F(NodeDraw, SignsOfBonesAreNoLongerThanTheBones)
{
    // A long bone has signs of the usual height 1. For a short one they shrink with it, here to
    // half its length.
    const struct {
        float bone, highest;
    } cases[] = {{3, 1}, {0.3f, 0.15f}};
    for (const auto &[bone, highest] : cases) {
        Chain chain({bone, bone}, /*spatial=*/true);
        chain.standAtOrigin();
        // Gives each joint an envelope, so that its sign is part of the measured height, too.
        for (size_t i = 0; i < chain.count(); ++i)
            chain.joint(i)->envInfo = VN_envelopInfoAllocate();
        VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        draw();
        // Rows are stored from the bottom, so the last pixel that isn't background lies in the
        // highest row drawn. Row 240 gives 240 / 40 - 5 = 1 unit. In an empty picture the result
        // would be -5, which fails.
        size_t end = pixels.size();
        while (end > 0 && int(pixels[end - 1]) == VN_windowViewport)
            --end;
        EXPECT_NEAR(highest, float(end / 400) / 40 - 5, 0.05f) << bone;
        // Each round has its own chain, so its nodes have to go before the chain does.
        VN_graflistClear(list);
    }
}

// Views draw lines together, after all nodes.
TEST_F(NodeDraw, BoundsOfABoneAreDrawnWithEverythingElse)
{
    Chain chain({4, 4}, /*spatial=*/true);
    chain.standAtOrigin();
    __VN_Model *bone = chain.joint(0);
    bone->envInfo = VN_envelopInfoAllocate();
    bone->envRole = VN_ENV_SKEL;
    VN_graflistAddData(list, chain.root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    draw();
    // The bone without bounds. If it didn't differ from the next picture, the comparison of the
    // two ways of drawing would prove nothing.
    const std::vector<uint32_t> bare = pixels;
    for (const VN_AlgoType shape : {VN_ALGO_ELLIPSOID_FORCING, VN_ALGO_CYLINDER_FORCING})
        VN_envJntAssBoundCreate(bone, shape, /*recursive=*/0);
    draw();
    const std::vector<uint32_t> single = pixels;
    EXPECT_NE(bare, single);
    {
        // The batch lasts for this one drawing. Its picture must equal the one drawn without a
        // batch in every pixel.
        const gl::PointBatch together;
        draw();
    }
    EXPECT_TRUE(single == pixels);
    VN_graflistClear(list);
}

// ---- The points that a view is framed on

namespace
{
// Starts with low above high, so that the first point sets both. This works for coordinates
// between -1000 and 1000.
struct Range {
    VN_Vector low = {1000, 1000, 1000}, high = {-1000, -1000, -1000};
    int count = 0;
};
} // namespace

// The traversals differ in their last argument, so its type is left open. They must report with 1
// that they found points.
template <class Traverse, class Last>
static Range rangeOf(Traverse traverse, __VN_GrafNode *node, Last last)
{
    Range range;
    void *result = &range;
    // Captures nothing, as the traversal takes a plain function. The range comes back through the
    // data pointer, which is the address of a pointer to it.
    const auto include = [](VN_Vector *point, int, void **data) {
        auto &[low, high, count] = *static_cast<Range *>(*data);
        low = {std::min(low.x, point->x), std::min(low.y, point->y), std::min(low.z, point->z)};
        high = {std::max(high.x, point->x), std::max(high.y, point->y), std::max(high.z, point->z)};
        ++count;
    };
    EXPECT_EQ(traverse(node, include, &result, last), 1);
    return range;
}

TEST_F(NodeDraw, FramesWhatIsDrawn)
{
    // The expected range follows from the B-spline: it starts at (0 + 4 * 0 + 4) / 6 = 0.667 and
    // (0 + 4 * 4 + 4) / 6 = 3.333, and its middle is at y = 23 * 8 / 48 = 3.833. The hull reaches
    // the keys themselves.
    VN_Spline *curve = spline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {0, 4, 0}, {4, 4, 0}, {4, 0, 0}});
    std::vector<light *> lamps;
    const auto lamp = [&](VN_AreaType area, const std::vector<float> &shape) {
        // Every lamp is at (1, 0, -7). The outline of a ball or disk is drawn one unit beyond its
        // radius: 2 gives 3 to each side, 3 gives 4. A disk that faces z has no depth. The corners
        // of a rectangle count as they are, without the position.
        lamps.push_back(VN_lightAllocate(VN_LIGHT_POINT));
        lamps.back()->position = {1, 0, -7};
        lamps.back()->area = area != VN_AREA_NOT_CHOSEN;
        lamps.back()->areaType = area;
        std::ranges::copy(shape, lamps.back()->areaShape);
        return VN_graflistAddData(list, lamps.back(), VN_GRAF_POINT, VN_ADD_UNSELECTED);
    };
    const struct {
        const char *what;
        __VN_GrafNode *node;
        int32_t *flag;
        VN_Vector low, high;
    } cases[] = {
        {"null", add(VN_MODELTYPE_NULL, nullptr, {0, 5, 0}), &VN_shwPnt, {-1, 4, -1}, {1, 6, 1}},
        {"mesh", add(VN_MODELTYPE_MESH, square()), &VN_shwPnt, {-2, -2, 0}, {2, 2, 0}},
        {"mesh below its centre",
         add(VN_MODELTYPE_MESH, VN_meshCube({1, -3, 1}, {0, -4, 0}), {0, 5, 0}, VN_SELECTED_NODE),
         &VN_shwPnt,
         {0, 1, 0},
         {1, 2, 1}},
        {"curve", add(VN_MODELTYPE_SPLINE, curve), &VN_shwPnt, {0.667f, 3.333f, 0}, {3.333f, 3.833f, 0}},
        {"curve with its hull",
         add(VN_MODELTYPE_SPLINE, VN_splineCopy(curve)),
         &VN_shwLinUns,
         {0, 0, 0},
         {4, 4, 0}},
        {"light", lamp(VN_AREA_NOT_CHOSEN, {}), &VN_shwPnt, {0, -1, -8}, {2, 1, -6}},
        {"ball that shines", lamp(VN_AREA_SPHERE, {2}), &VN_shwPnt, {-2, -3, -10}, {4, 3, -4}},
        {"disk that shines", lamp(VN_AREA_DISK, {0, 0, 1, 3}), &VN_shwPnt, {-3, -4, -7}, {5, 4, -7}},
        {"rectangle that shines",
         lamp(VN_AREA_RECTANGLE, {0, 3, 1, 5, 3, 1, 5, 9, 2, 0, 9, 2}),
         &VN_shwPnt,
         {0, 3, 1},
         {5, 9, 2}},
    };
    // The flag is on only for its own case, since hidden parts must not count. The mesh below its
    // centre is selected, yet its centre at y = 5 isn't included.
    for (const auto &[what, node, flag, low, high] : cases) {
        *flag = 1;
        const Range range = rangeOf(vn_grafnodeTraversePnts, node, /*ownMatrix=*/0);
        *flag = 0;
        EXPECT_TRUE(near(range.low, low, 0.01f)) << what;
        EXPECT_TRUE(near(range.high, high, 0.01f)) << what;
    }
    VN_graflistClear(list);
    // The lamps are freed here by hand, once no node refers to them.
    for (light *each : lamps)
        free(each);
}

// Shaded views without perspective place their planes by these few points. If some were missing, models would be cut.
TEST_F(NodeDraw, BoundsEncloseAllPoints)
{
    __VN_GrafNode *master = add(VN_MODELTYPE_MESH, VN_meshSphere(1, 16, 16), {1, 2, 3}),
                  *instance = add(VN_MODELTYPE_NULL, nullptr);
    __VN_Model *copy = vn_modelOf(instance);
    copy->role = VN_ALGO_INSTANCE;
    // Uneven scale and rotation, so that a box that was only moved, or scaled in the wrong order,
    // would miss some points.
    const VN_Vector size = {2, 3, 1}, angles = {0.5f, 0.25f, 0}, position = {-3, 1, 20};
    VN_modelSetState(copy, &size, &angles, &position);
    VN_instSetRelation(copy, vn_modelOf(master));
    // The keys differ in depth, as it is the depth by which the planes are placed. The conversion
    // keeps this curve, so it is disposed of at the end.
    VN_Spline *source = spline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {0, 4, 1}, {4, 4, 2}, {4, 0, 9}});
    const struct {
        const char *what;
        __VN_GrafNode *node;
        int mostPoints;
    } cases[] = {
        {"mesh", master, 8},
        {"instance", instance, 8},
        {"curve", add(VN_MODELTYPE_NURBS_CURVE, VN_spline2NurbsCrvKeepCurve(source), {0, 0, 5}), 20}};
    for (const auto &[what, node, mostPoints] : cases) {
        // Both traversals get the same node and the same reach for signs, so that the ranges can
        // be compared directly.
        const Range points = rangeOf(vn_traversePntsWithin, node, /*symbolReach=*/1),
                    box = rangeOf(vn_traverseBoundsWithin, node, /*symbolReach=*/1);
        constexpr float rounding = 1e-4f;
        // The box may be larger than the range of the points but not smaller on any axis, apart
        // from rounding.
        for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z}) {
            EXPECT_LE(box.low.*axis, points.low.*axis + rounding) << what;
            EXPECT_GE(box.high.*axis, points.high.*axis - rounding) << what;
        }
        // Without these two limits, passing all points or a huge box would do. A mesh may give
        // only the 8 corners of its box.
        EXPECT_LE(box.count, mostPoints) << what;
        EXPECT_LT(box.high.z - box.low.z, 20) << what;
    }
    VN_splineDispose(&source);
    VN_graflistClear(list);
}
