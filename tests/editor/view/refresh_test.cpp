/*
 * Draws small scenes in four simulated views and reads the pixels back to check what is drawn,
 * when, and where. Requests such as vn_refreshContents mark views for drawing, vn_refreshChanged
 * marks them if the scene differs from what was last compared, and vn_refreshNow does the drawing
 * and tells whether there was any. Tests of partial drawing compare its picture with that of a
 * full refresh. Later tests cover framing, the scene viewer, textures and the replay of recorded
 * frames. Views, render settings and the range of frames are global, so tests put back what they
 * change.
 */
#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

#include "core/anim/edited_curves.h"
#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/construction/model_mesh.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/deform/wave.h"
#include "core/dialog/dialog.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/model/active_module.h"
#include "core/model/graflist.h"
#include "core/model/graflist/colour.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "core/model/transform/edited_points.h"
#include "core/picture/picture.h"
#include "core/render/hiddenline.h"
#include "core/system/hardware.h"
#include "core/system/manipulation.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/vector_operators.h"
#include "draw/interface_colours.h"
#include "draw/view_projection.h"
#include "editor/anim/playback.h"
#include "editor/info_dialog.h"
#include "editor/kinematics/joint_commands.h"
#include "editor/model/point_edit.h"
#include "editor/model/transform.h"
#include "editor/render/hidden_lines.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/fastplay.h"
#include "editor/view/framing.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/refresh.h"
#include "editor/view/refresh/shown_state.h"
#include "editor/view/scene_viewer.h"
#include "editor/view/view.h"
#include "platform/gl/gl_test.h"
#include "platform/irix/clock.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/screen_layout.h"

// A square around the origin, and the four views
struct Refresh : CurrentScene {
    // The views are created first, since each of them must then be given the list of the current
    // scene. The square is 10 units wide and lies in the plane z = 0, so the front view sees it in
    // full. The model goes to `models`, which the scene's fixture disposes.
    void SetUp() override
    {
        CurrentScene::SetUp();
        views.emplace();
        for (int i = 0; i < 4; ++i)
            VN_template.views[i].grafList = VN_procData->grafIndex;

        VN_Mesh *mesh = VN_meshAllocate();
        mesh->vertices = VN_vertexAllocate(4);
        mesh->nbVertices = 4;
        const VN_Vector corners[] = {{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}};
        for (int i = 0; i < 4; ++i)
            mesh->vertices[i].position = corners[i];
        mesh->polygons = VN_polygonAllocate(1);
        mesh->nbPolygons = 1;
        VN_polygonInitialize(&mesh->polygons[0], 4, 0, 1, 2, 3);
        VN_meshUpdate(mesh);
        __VN_Model *model = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "square");
        models.push_back(model);
        VN_modelUpdateSonState(/*father=*/nullptr, model, VN_WITH_SUBTREE);
        node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    // The views show the scene, so they are closed before it is taken down.
    void TearDown() override
    {
        views.reset();
        CurrentScene::TearDown();
    }

    // Returns the planes in which the square's upper edge is drawn in the front view, -1 if it is out of sight.
    static int edge(int buffer)
    {
        // Carries out what was requested, but requests nothing itself. A test that changes the
        // scene has to call one of the refresh functions first, or the old picture is read.
        vn_refreshNow();
        const __VN_Grafport &front = VN_template.views[0];
        const VN_Vector top = {1.5f, 5, 0};
        int x, y, planes = 0;
        if (!VN_pointProjection(&top, front.camera->screenMatrix, &x, &y))
            return -1;
        gl::winset(VN_sysid);
        gl::readsource(buffer);
        // Nine pixels around the point are combined, so a line that is rounded to a neighbouring
        // pixel is still found. XOR with the background leaves the bits in which a pixel differs
        // from it, and the mask keeps those planes that objects are drawn in.
        uint32_t pixels[9] = {};
        gl::lrectread(x - 1, y - 1, x + 1, y + 1, pixels);
        // The source is a state of the library, so it is put back for whatever reads next.
        gl::readsource(gl::READ_DRAWN);
        for (const uint32_t pixel : pixels)
            planes |= int(pixel ^ uint32_t(VN_windowViewport)) & VN_objectWM;
        return planes;
    }

    // Returns the pixels of an area when the program waits for the user.
    static std::vector<uint32_t> shownIn(const VN_Irect &area)
    {
        // These two calls are what happens before the program waits: changes are looked for, then
        // drawn. Reading the front buffer afterwards gives what the user sees, not what is being
        // prepared.
        vn_refreshChanged();
        vn_refreshNow();
        // The limits of an area belong to it, hence the + 1 in both directions.
        std::vector<uint32_t> pixels(size_t(area.xmax - area.xmin + 1) * size_t(area.ymax - area.ymin + 1));
        gl::winset(VN_sysid);
        gl::readsource(gl::READ_FRONT);
        gl::lrectread(area.xmin, area.ymin, area.xmax, area.ymax, pixels.data());
        gl::readsource(gl::READ_DRAWN);
        return pixels;
    }
    static bool hasGrid(const std::vector<uint32_t> &pixels)
    {
        return std::ranges::any_of(pixels, [](uint32_t pixel) { return pixel & uint32_t(VN_gridWM); });
    }

    // Returns the shaded view, with its camera near enough to show the surfaces well.
    static __VN_Grafport &shadedView()
    {
        // The display stays shaded when the function returns. Callers that go on with other views
        // switch it back to lines themselves.
        __VN_Grafport &view = VN_template.views[3];
        EXPECT_EQ(1, VN_dispModeToggle(&view, VN_DISPLAY_SHADE));
        view.camera->position = {0, 0, 14};
        return view;
    }

    std::optional<FourViews> views;
    __VN_GrafNode *node = nullptr;
};

// Partial drawing builds on what a buffer already has, so a refresh must leave the same in the
// hidden buffer as in the shown one. The first call of edge draws, and the later ones find nothing
// left to do.
TEST_F(Refresh, DrawsBothBuffersAlike)
{
    vn_refreshContents();
    EXPECT_NE(0, edge(gl::READ_DRAWN)) << "hidden";
    EXPECT_EQ(edge(gl::READ_DRAWN), edge(gl::READ_FRONT)) << "shown";
}

// The frames of all views are drawn anew when a view of curves opens. Their backgrounds also cover the other views, which
// show the same scene as before.
TEST_F(Refresh, DrawsTheGridAgainWhenCurvesOpen)
{
    // A copy, because opening the curves may change the layout. The pixels are compared in the
    // same place before and after.
    const VN_Irect area = VN_template.views[1].viewport;
    vn_refreshViews();
    const std::vector<uint32_t> before = shownIn(area);
    ASSERT_TRUE(hasGrid(before));
    VN_windowSetFcurveActive();
    // The request for all frames must be followed by one for the grid of this view, although its
    // scene hasn't changed.
    EXPECT_EQ(before, shownIn(area));
}

// Changes of the scene must be noticed without a request to refresh the views.
TEST_F(Refresh, ShowsChangesWithoutARequest)
{
    // A wave is shown by an icon with a model of its own. Moving that one is among the changes
    // below.
    wave_list_struct *wave = vn_waveAllocate();
    wave->type = VN_WAVE_PLANAR;
    vn_waveCreateIconMdl(wave);
    VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    vn_refreshContents();
    ASSERT_NE(0, edge(gl::READ_FRONT));
    vn_refreshChanged();
    __VN_DynaMatterInfo matter = {};
    models[0]->phyProps = &matter;
    // What the schematic and the curves show counts only if a view displays them, so two views are
    // switched over for the time of the test.
    __VN_Grafport &schematic = VN_template.views[2], &curves = VN_template.views[1];
    schematic.camera->viewType = VN_VIEW_SCHEMATIC;
    curves.camera->viewType = VN_VIEW_FCURVES;
    __VN_NurbsCrv *outline = VN_nurbsCrvAllocate();
    models.push_back(VN_modelGetNode(outline, VN_MODELTYPE_NURBS_CURVE, "outline"));
    VN_graflistAddData(list, models.back(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_DblPnt start = {}, end = {1, 0, 0};
    VN_NurbsSegments segments = {1, &start, &end};
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_Z, nullptr),
           *other = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr); // not in the curve editor
    __VN_LclMap texture = VN_defaultMap;
    models[0]->gTxt = &texture;
    VN_shwTxt = 1;
    // The curve editor gets a list that lives on the stack. VN_scngl must be null again before the
    // function ends.
    VN_GrafList edited = {};
    VN_scngl = &edited;
    VN_fcvScnglAdd(curve, "square", /*select=*/1);
    // The order matters. The node is hidden before it is shown, and the line of a projection is
    // set, altered and removed in turn. Altering it changes only the value of `end`, to which the
    // curve points through the segments, so comparing the pointer wouldn't be enough.
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"hidden", [&] { node->display = VN_SHOW_HIDDEN; }},
        {"shown", [&] { node->display = VN_SHOW_VISIBLE; }},
        {"selected", [&] { node->selected = VN_SELECTED_NODE; }},
        {"painted", [&] { node->colour ^= 1; }},
        {"moved",
         [&] {
             models[0]->trans.x = 1;
             VN_modelUpdateSonState(/*father=*/nullptr, models[0], VN_WITH_SUBTREE);
         }},
        {"edited",
         [&] {
             static_cast<VN_Mesh *>(models[0]->definition)->vertices[0].position.z = 1;
             VN_modelTouchGeometry(models[0]);
         }},
        {"a wave",
         [&] {
             wave->icon->trans.x += 1;
             VN_modelUpdateSonState(/*father=*/nullptr, wave->icon, VN_MODEL_ALONE);
         }},
        {"camera", [&] { VN_template.views[0].camera->position.x += 1; }},
        {"given another centre of mass", [&] { matter.cdm.x = 1; }},
        {"folded in the schematic", [&] { vn_elementOf(models[0])->schemHidden++; }},
        {"given a key at another frame",
         [&] { VN_fcurveAddKey(other, vn_newFrameKey(7, 0, VN_INTERP_LINEAR)); }},
        {"given a curve with another name", [&] { curve->name[0] = 'x'; }},
        {"given a texture at another place", [&] { texture.trans.x += 0.25f; }},
        {"given the line of a projection", [&] { outline->auxRef = &segments; }},
        {"projected another way", [&] { end.y = 1; }},
        {"projected", [&] { outline->auxRef = nullptr; }},
    };
    for (const auto &[what, change] : changes) {
        // Brings the views up to date, then compares once more without a change. If that led to
        // drawing, the check after the change would prove nothing.
        vn_refreshChanged();
        vn_refreshNow();
        vn_refreshChanged();
        EXPECT_FALSE(vn_refreshNow()) << "before it was " << what;
        change();
        vn_refreshChanged();
        EXPECT_TRUE(vn_refreshNow()) << what;
    }
    // Undoes what would outlast the test or point to its local variables, such as the matter, the
    // texture and the list of curves.
    VN_template.views[0].camera->position.x -= 1;
    schematic.camera->viewType = VN_VIEW_RIGHT;
    curves.camera->viewType = VN_VIEW_TOP;
    VN_fcurveRemove(&curve);
    VN_fcurveDispose(&other);
    VN_graflistClear(&edited);
    VN_scngl = nullptr;
    models[0]->phyProps = nullptr;
    models[0]->gTxt = nullptr;
    VN_shwTxt = 0;

    // Ambient light and fog only affect shaded views, and all others take the background from the colour map.
    ASSERT_EQ(1, VN_dispModeToggle(&VN_template.views[3], VN_DISPLAY_SHADE));
    // These values belong to no node of the list. Each is raised and put back, and the calls at
    // the start of the next round take in the restored value before another one changes.
    for (float *const value :
         {&VN_defaultControl.ambiencg, &VN_defaultControl.fog.fostop, &VN_GPROPS.wireBg.green}) {
        vn_refreshChanged();
        vn_refreshNow();
        *value += 0.25f;
        vn_refreshChanged();
        EXPECT_TRUE(vn_refreshNow());
        *value -= 0.25f;
    }
    VN_dispModeToggle(&VN_template.views[3], VN_DISPLAY_WIRE);
    // The node goes first, since it refers to the wave.
    vn_graflistDropGrafnode(list, VN_findGlData(list, wave, VN_GRAF_WAVE));
    VN_waveDispose(&wave);
}

TEST_F(Refresh, FogLiesOnWhatIsFarInPerspectiveAlone)
{
    // Restores the fog when the test ends. The reference with the same name in the loop is the
    // global setting itself.
    const TemporaryValue fog(VN_defaultControl.fog);
    for (__VN_Grafport *view : {&VN_template.views[0], &shadedView()}) {
        VN_dispModeToggle(view, VN_DISPLAY_SHADE);
        view->gprops->icons = 0;
        const auto picture = [view] {
            vn_refreshContents();
            vn_refreshNow();
            return gl::image(view->glWindow).pixels;
        };
        VN_defaultControl.fog.fogactiv = 0;
        const std::vector<uint32_t> clear = picture();
        VN_Fog &fog = VN_defaultControl.fog;
        // The camera of the shaded view is 14 away from the square, which is between the 2 where
        // the fog starts and the 30 where it ends. So the red must be visible on the square.
        fog.fogactiv = 1;
        fog.fostrt = 2;
        fog.fostop = 30;
        fog.fored = 1;
        // Both pictures are equal exactly if the view has no perspective. One check thus covers
        // both views: the front view has to ignore the fog, the other one has to show it.
        EXPECT_EQ(view->camera->viewType != VN_VIEW_PERSPECTIVE, clear == picture());
    }
}

// Views that draw only what has changed must notice that the cross has moved at which a camera or a spot looks.
TEST_F(Refresh, MovedInterestsLookDifferent)
{
    // Only the camera is added here, but a node for its interest comes with it. The camera is a
    // local copy, so both nodes are dropped before the function ends.
    VN_Camera camera = *VN_template.views[0].camera;
    VN_graflistAddData(list, &camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
    light *spot = VN_newLight(VN_LIGHT_SPOT);
    const auto looksOf = [&](VN_GrafType type) {
        for (const vn_ShownNode &shown : vn_shownState().nodes)
            if (shown.node->type == type)
                return shown.looks;
        // Stands for a node that isn't there. The test makes sure that it gets something else
        // before it compares.
        return uint64_t(0);
    };
    for (const auto &[type, interest] : {std::pair(VN_GRAF_CAMERA_INTEREST, &camera.interest),
                                         std::pair(VN_GRAF_SPOT_INTEREST, &spot->interest)}) {
        const uint64_t before = looksOf(type);
        EXPECT_NE(0u, before);
        // The camera or spot stays where it is. Only the point that it looks at moves, and this
        // must change the looks of the interest's own node.
        interest->x += 1;
        EXPECT_NE(before, looksOf(type)) << type;
    }
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        vn_graflistDropGrafnode(list, VN_findGlData(list, &camera, type));
    for (const VN_GrafType type : {VN_GRAF_SPOT, VN_GRAF_SPOT_INTEREST})
        vn_graflistDropGrafnode(list, VN_findGlData(list, spot, type));
    VN_lightDispose(spot);
}

// A command can draw while it runs, and end with the state that was there at the last comparison.
TEST_F(Refresh, ShowsAgainWhatACommandHasHidden)
{
    vn_refreshContents();
    ASSERT_NE(0, edge(gl::READ_FRONT));
    node->selected = VN_SELECTED_NODE;
    // The comparison remembers the square as selected and visible, but nothing is drawn yet.
    vn_refreshChanged(); // with an event in the queue, the program doesn't wait
    node->display = VN_SHOW_HIDDEN;
    // Reading the edge draws what was requested, now with the square hidden. The picture has thus
    // gone beyond the state that was compared.
    EXPECT_EQ(0, edge(gl::READ_FRONT));
    node->display = VN_SHOW_VISIBLE;
    // The scene is the same as at the last comparison, while the picture is not. Comparing with
    // the remembered state alone would leave the square invisible.
    vn_refreshChanged();
    EXPECT_NE(0, edge(gl::READ_FRONT));
}

TEST_F(Refresh, ShowsTheGridAgainAfterARenderOfLines)
{
    // The settings are copied as a whole and put back at the end. The render covers the single
    // frame 1, goes to the screen and writes no file.
    const VN_RenControl former = VN_defaultControl;
    VN_defaultControl.outtofil = 0;
    VN_defaultControl.dispfb = 1;
    VN_defaultControl.rstrtfrm = VN_defaultControl.rendfrm = 1;
    const __VN_Grafport *lines = vn_viewOfLines();
    ASSERT_TRUE(lines);
    vn_refreshViews();
    const std::vector<uint32_t> before = shownIn(lines->viewport);
    ASSERT_TRUE(hasGrid(before));
    vn_drawHiddenLineSequence(/*allEdges=*/false);
    // The render draws over the view, so the grid has to come back without any change of the
    // scene.
    EXPECT_EQ(before, shownIn(lines->viewport));
    VN_defaultControl = former;
}

TEST_F(Refresh, LeavesTheMeasuredLineWhileTheUserLooksAtIt)
{
    __VN_Grafport &front = VN_template.views[0];
    const int x = front.viewport.xmin + 50, y = front.viewport.ymin + 50;
    VN_Event press = {VN_EVENT_VIEW, 0, gl::MIDDLEMOUSE, x, y, &front, 0, 0}, *event = &press;
    // The second click is queued beforehand, so the command finds it when it asks for the other
    // end of the line.
    vn_pushQE(VN_EVENT_VIEW, 0, gl::MIDDLEMOUSE, x + 80, y + 40, &front);
    VN_distanceInfo(&event);
    vn_refreshChanged();
    // The command has drawn the line over the view and changed nothing in the scene. Any drawing
    // now would wipe it out.
    EXPECT_FALSE(vn_refreshNow());
}

// A click on a menu can end what a command shows for a moment. The menu opens over the views.
TEST_F(Refresh, ComesBeforeAClickThatEndsWhatWasShown)
{
    gl::play({});
    // The clock stands still, so the second never passes. The first time the program sleeps, a
    // click arrives instead, and this is what ends the wait.
    const irix::Clock former =
        irix::setClock({[] { return 0.0; }, [](double) { gl::qenter(gl::LEFTMOUSE, 1); }});
    vn_letUserLook(/*seconds=*/1);
    irix::setClock(former);
    // The request is made while the click is in the queue. When the click is handed out, the views
    // must already be drawn, which is why nothing is left to do afterwards.
    vn_refreshViews();
    const VN_Event *event = VN_getEvent();
    EXPECT_TRUE(event && event->device == gl::LEFTMOUSE);
    EXPECT_FALSE(vn_refreshNow());
}

// A perspective view gets the shape of its camera's new picture format.
TEST_F(Refresh, FitsToANewPictureFormat)
{
    __VN_Grafport &view = VN_template.views[3];
    const auto shown = [] {
        vn_refreshChanged();
        vn_refreshNow();
        return gl::displayed().pixels;
    };
    for (const VN_DisplayType display : {VN_DISPLAY_WIRE, VN_DISPLAY_SHADE}) {
        SCOPED_TRACE(display);
        VN_dispModeToggle(&view, display);
        const auto before = shown();
        // The assignment sets the camera's format and passes the same number on. The two display
        // types get different numbers, so the format changes in both rounds.
        VN_camAspSet(view.camera, view.camera->pictureFormat = display ? 3 : 8);
        const auto drawn = shown();
        EXPECT_TRUE(before != drawn);
        vn_refreshViews();
        // Noticing the new format must give the same picture as drawing all views from scratch.
        EXPECT_TRUE(drawn == shown());
    }
}

// A changed selection must be drawn without changing the rest of the picture.
TEST_F(Refresh, ShowsTheSelectionInPlanesOfItsOwn)
{
    // The unselected square has no bits in the planes of the selection. This is what the later
    // checks rely on.
    vn_refreshContents();
    const int before = edge(gl::READ_FRONT);
    EXPECT_EQ(0, before & VN_select7WM);
    node->selected = VN_SELECTED_NODE;
    // Asks for the selection alone. Both buffers must get it, or the square would look unselected
    // again after the next swap.
    vn_refreshSelected();
    EXPECT_NE(0, edge(gl::READ_FRONT) & VN_select7WM);
    EXPECT_EQ(edge(gl::READ_DRAWN), edge(gl::READ_FRONT));

    vn_unselectAll();
    // Here the change has to be found by comparison. The planes of the selection are emptied, and
    // the square must appear in those for unselected objects again.
    vn_refreshChanged();
    EXPECT_EQ(0, node->selected);
    EXPECT_EQ(0, edge(gl::READ_FRONT) & VN_select7WM);
    EXPECT_NE(0, edge(gl::READ_FRONT) & VN_unselectWM);
}

// A curve that the user begins to draw takes the place of the selection, and is dragged at once.
TEST_F(Refresh, ShowsTheFormerSelectionDuringADrag)
{
    node->selected = VN_SELECTED_NODE;
    vn_refreshChanged();
    ASSERT_NE(0, edge(gl::READ_FRONT) & VN_select7WM);
    node->selected = VN_SELECTED_NOT;
    // The first step must already show the square as unselected, although a drag leaves out much
    // of the drawing. The second must not bring the old look back.
    for (int step = 0; step < 2; ++step) {
        vn_refreshForStep(VN_REFRESH_GHOSTED);
        EXPECT_NE(0, edge(gl::READ_FRONT) & VN_unselectWM) << step;
        EXPECT_EQ(0, edge(gl::READ_FRONT) & VN_select7WM) << step;
    }
}

// While a button is held, the views are drawn only if the command asks for it.
TEST_F(Refresh, FollowsEachDrag)
{
    __VN_Grafport &view = VN_template.views[0];
    VN_glbManip.translateMode = VN_MANIP_DRG;
    VN_glbManip.inputKind = VN_INPUT_DRAG;
    node->selected = VN_SELECTED_NODE;
    auto *mesh = static_cast<VN_Mesh *>(models[0]->definition);
    // One scene serves all the commands: the node is selected for moving the model, a vertex is
    // tagged for moving points, and the polygon is selected for moving polygons.
    mesh->vertices[0].flags |= VN_VERTEX_TAGGED;
    mesh->polygons[0].flags |= VN_POLYGON_SELECTED;
    const int x = (view.viewport.xmin + view.viewport.xmax) / 2,
              y = (view.viewport.ymin + view.viewport.ymax) / 2;
    VN_Event press = {VN_EVENT_VIEW, 0, gl::LEFTMOUSE, x, y, &view, 0, 0};
    // Each entry runs a command that follows the mouse until its drag is over. The last two create
    // something new instead of moving the square.
    const std::pair<const char *, std::function<void()>> drags[] = {
        {"a model", [&] { VN_doTrans(&view, VN_ALL_AXES, /*centre=*/0, /*typed=*/nullptr, /*op=*/'\0'); }},
        {"tagged points", [&] { VN_tagTrans(&view, VN_ALL_AXES, /*typed=*/nullptr, /*op=*/'\0'); }},
        {"polygons", [&] { VN_polyTransform(&view, VN_ALL_AXES, VN_POLYGON_TRANSLATION); }},
        {"a point", [&] { VN_dragPoint(&press, node, /*point=*/1); }},
        {"a new chain", [&] { vn_jointInsertNull(&press, /*is3D=*/0); }},
        {"its first bone", [&] { vn_jointInsert(&press, /*mode=*/16, /*is3D=*/0); }},
    };
    const auto seen = [] { return gl::image(VN_sysid).pixels; };
    for (const auto &[what, drag] : drags) {
        // Every command starts from a complete picture, so a difference afterwards comes from the
        // drag.
        vn_refreshContents();
        vn_refreshNow();
        const auto before = seen();
        gl::setvaluator(gl::MOUSEX, x, 0, 1279);
        gl::setvaluator(gl::MOUSEY, y, 0, 1023);
        // The pointer starts in the middle of the view and goes 30 to the right and 20 up while
        // the button is down.
        gl::play({gl::polls(1), gl::press(gl::LEFTMOUSE), gl::pointer(x + 30, y + 20)});
        gl::getbutton(gl::LEFTMOUSE);
        drag();
        vn_refreshNow(); // draws only what was asked for
        EXPECT_TRUE(before != seen()) << what;
    }
    // The bones were made by the commands, and the last selected node belongs to them. The root of
    // the chain is handed over for disposal.
    models.push_back(VN_skeChainRoot(vn_modelOf(list->lastSelected)));
}

TEST_F(Refresh, LeavesViewsOfOtherScenesAlone)
{
    node->display = VN_SHOW_HIDDEN;
    // Puts a picture without the square on the screen. As long as the view isn't drawn again, the
    // edge stays absent.
    vn_refreshContents();
    node->display = VN_SHOW_VISIBLE;
    // The view no longer belongs to the list for which the refresh is requested, so it must keep
    // its picture. With the list's index back, the same request must draw the square.
    VN_template.views[0].grafList = -1;
    VN_refreshSystem(/*view=*/nullptr, list, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_BOTH);
    EXPECT_EQ(0, edge(gl::READ_FRONT));
    VN_template.views[0].grafList = VN_procData->grafIndex;
    VN_refreshSystem(/*view=*/nullptr, list, VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_BOTH);
    // Greater than 0 also rules out the -1 for an edge that is out of sight.
    EXPECT_GT(edge(gl::READ_FRONT), 0);
}

// Shading that is left out to speed up a drag must be switched on again afterwards.
TEST_F(Refresh, ShadesLessWhileSomethingIsDragged)
{
    // A plain function pointer can't carry captured variables, so the function that looks at the
    // settings during the drawing reaches them through static ones.
    static VN_GraphicProps *props;
    static int shade, passes;
    __VN_Grafport &view = VN_template.views[3];
    props = view.gprops;
    // Called while the view is being drawn. It notes the settings that are in force at that
    // moment, and its 0 lets the drawing go on.
    props->stopFct = [] {
        shade = props->material.shade;
        passes = props->anti_lev;
        return 0;
    };
    props->anti_lev = 3;
    props->optimize = 2;
    ASSERT_EQ(1, VN_dispModeToggle(&view, VN_DISPLAY_SHADE));

    // As during a drag. While the view is drawn, shading and passes are 0, but afterwards the
    // settings must have the user's values 1 and 3 again.
    props->glbVar->do_optimize = 1;
    VN_refreshSystem(&view, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL);
    vn_refreshNow();
    EXPECT_EQ(0, shade);
    EXPECT_EQ(0, passes);
    EXPECT_EQ(1, props->material.shade);
    EXPECT_EQ(3, props->anti_lev);

    // Without a drag the same view has to be shaded again. This would fail if the reduced settings
    // had been kept.
    props->glbVar->do_optimize = 0;
    VN_refreshSystem(&view, /*list=*/nullptr, VN_REFRESH_CLEAR | VN_REFRESH_ALL);
    vn_refreshNow();
    EXPECT_EQ(1, shade);
    props->anti_lev = 1;
    props->stopFct = VN_stopFunction;
}

// Whatever a view has displayed before, it shows a moved model as if its display had just been chosen.
TEST_F(Refresh, ShowsTheSameAfterEachOtherDisplay)
{
    __VN_Grafport &view = VN_template.views[0];
    // A grey picture for the displays that show one behind the scene. The same plane serves as
    // red, green and blue.
    std::vector<uint8_t> plane(290 * 170, 40);
    VN_Picture picture = {290, 170, 1, VN_FIELD_BOTH, 0, plane.data(), plane.data(), plane.data(), nullptr};
    const std::string name = testing::TempDir() + "behind.pic";
    ASSERT_EQ(1, VN_pictureWrite(name.c_str(), &picture, nullptr));
    // The view gets a copy of its own, which is freed at the end. Initializing the settings after
    // that removes the stale pointer.
    view.rotoSettings.dovName = strdup(name.c_str());
    models[0]->vrot.y = 0.5f;
    node->selected = VN_SELECTED_NODE;

    const auto shownAt = [&](float x) {
        models[0]->trans.x = x;
        VN_modelUpdateSonState(/*father=*/nullptr, models[0], VN_WITH_SUBTREE);
        // The drawing happens in this call, so it is needed for every display. Lines are then read
        // from the main window, and the other displays from the view's own one.
        const std::vector<uint32_t> inMainWindow = shownIn(view.viewport);
        return view.displayType == VN_DISPLAY_WIRE ? inMainWindow : gl::image(view.glWindow).pixels;
    };
    constexpr VN_DisplayType displays[] = {VN_DISPLAY_WIRE,    VN_DISPLAY_SHADE, VN_DISPLAY_ROTO_W,
                                           VN_DISPLAY_ROTO_SH, VN_DISPLAY_GHOST, VN_DISPLAY_MATTE};
    for (const VN_DisplayType display : displays) {
        // Enters each display from the lines, so the reference pictures don't depend on the
        // display that the loop had before.
        VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
        VN_dispModeToggle(&view, display);
        ASSERT_EQ(display, view.displayType);
        const std::vector<uint32_t> before = shownAt(0), moved = shownAt(2);
        EXPECT_TRUE(before != moved) << display;
        // The model is drawn at 0 in the other display and then in the tested one. Only then does
        // it move to 2, so the last picture is made from what the switch has left behind. The
        // tested display is also among the others, which covers choosing it again.
        for (const VN_DisplayType other : displays) {
            VN_dispModeToggle(&view, other);
            shownAt(0);
            VN_dispModeToggle(&view, display);
            shownAt(0);
            EXPECT_TRUE(moved == shownAt(2)) << display << " after " << other;
        }
    }
    VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
    vn_dropDrawOverSlots(&view);
    free(view.rotoSettings.dovName);
    VN_initRotoscopy(&view);
}

// Without perspective, the depths of the whole scene share the range between the planes of the camera.
TEST_F(Refresh, HidesWhatLiesBehindInSmallScenesToo)
{
    __VN_Grafport &front = VN_template.views[0];
    const VN_Camera before = *front.camera;
    ASSERT_EQ(1, VN_dispModeToggle(&front, VN_DISPLAY_SHADE));
    // The ball's centre is 2.5 times the size behind the square, that is 2.5 units in the first
    // round and 0.0025 in the second. So little depth must be enough to hide it.
    __VN_Model *ball = VN_modelGetNode(VN_meshSphere(2, 8, 12), VN_MODELTYPE_MESH, "ball");
    models.push_back(ball);
    __VN_GrafNode *behind = VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    const auto look = [&](int display) {
        behind->display = display;
        vn_refreshContents();
        vn_refreshNow();
        return gl::image(front.glWindow).pixels;
    };
    for (const float size : {1.0f, 0.001f}) {
        const VN_Vector scaling = {size, size, size}, none = {}, position = {0, 0, -2.5f * size};
        VN_modelSetState(models[0], &scaling, &none, &none);
        VN_modelSetState(ball, &scaling, &none, &position);
        // The visible width shrinks with the scene, so the square fills the same part of the view
        // in both rounds.
        front.camera->fov = 20 * size;
        // The ball lies behind the square, so showing it must not change a single pixel.
        EXPECT_EQ(look(VN_SHOW_HIDDEN), look(VN_SHOW_VISIBLE)) << size;
        // The range of depths may be fitted to the scene for drawing, but the planes that the user
        // sees in the camera's settings must stay.
        EXPECT_EQ(before.nearPlane, front.camera->nearPlane);
        EXPECT_EQ(before.farPlane, front.camera->farPlane);
    }
    VN_cameraTransfer(const_cast<VN_Camera *>(&before), front.camera);
}

// Only the area of a changed selection is drawn again. The result must be the same as after a full refresh.
TEST_F(Refresh, DrawsPartsAsTheWhole)
{
    __VN_Grafport &shaded = shadedView();
    std::vector<__VN_GrafNode *> nodes = {node};
    // Nine balls in three rows of three, 3 units apart and alternately at the depths 0 and 1. They
    // overlap one another and the square, so redrawing the area of one has to bring back parts of
    // its neighbours. The square has the number 0 in `nodes`, and the balls have 1 to 9.
    for (int i = 0; i < 9; ++i) {
        __VN_Model *ball = VN_modelGetNode(VN_meshSphere(2, 8, 12), VN_MODELTYPE_MESH, "ball");
        models.push_back(ball);
        const VN_Vector one = {1, 1, 1}, turn = {0.3f, 0, 0.2f},
                        position = {float(3 * (i % 3)) - 5, float(3 * (i / 3)) - 4, float(i % 2)};
        VN_modelSetState(ball, &one, &turn, &position);
        nodes.push_back(VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED));
        // A colour for each ball, so that a wrong one on top shows in the pixels.
        nodes.back()->colour = VN_color1 + i + VN_select7WM;
    }
    nodes[2]->display = VN_SHOW_GHOSTED;
    // Ball 3 becomes the father of ball 7. What happens to the father can then also change how the
    // son looks.
    VN_modelCreateParent(nodes[3], nodes[7], VN_KEEP_SELECTION);
    const auto newMaterial = [&](const VN_RGBA &colour) {
        __VN_Material *material = VN_materialAllocate();
        material->diffuse = colour;
        VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        return material;
    };
    __VN_Material *const red = newMaterial({1, 0, 0, 0}), *const green = newMaterial({0, 1, 0, 0});
    const auto seen = [&] {
        return std::pair(gl::image(VN_sysid).pixels, gl::image(shaded.glWindow).pixels);
    };
    const auto look = [] {
        vn_refreshChanged();
        vn_refreshNow();
    };
    // The second call settles what the first has left to compare, so the steps start from a
    // picture that is up to date.
    look();
    look();

    // Returns a function for the table of steps. It refers to the vector and looks the node up
    // when it runs, because a later step adds a node and can move the vector's contents.
    const auto toggle = [&](int number) {
        return [&nodes, number] {
            VN_SelectState &state = reinterpret_cast<VN_SelectState &>(nodes[size_t(number)]->selected);
            state = state ? VN_SELECTED_NOT : VN_SELECTED_NODE;
        };
    };
    // The offsets add up over the steps. Ball 1 goes away by 12 and by 100, and -112 brings it
    // back to where it was before both.
    const auto move = [&](int number, float offset) {
        return [&nodes, number, offset] {
            __VN_Model *ball = vn_modelOf(nodes[size_t(number)]);
            ball->trans.x += offset;
            VN_modelUpdateSonState(/*father=*/nullptr, ball, VN_WITH_SUBTREE);
        };
    };
    const auto display = [&](int number, VN_ShowState state) {
        return [&nodes, number, state] { nodes[size_t(number)]->display = state; };
    };
    const auto modelOf = [&](size_t number) { return vn_modelOf(nodes[number]); };
    light *lamp = nullptr;
    __VN_Model *instance = nullptr;
    const struct {
        const char *what;
        std::function<void()> change;
        bool inParts = false; // also checks that only a part is drawn
    } steps[] = {
        {"select 4", toggle(4), true},
        {"select 5", toggle(5)},
        {"select a ghost", toggle(2)},
        {"select the square", toggle(0)},
        {"select 9", toggle(9)},
        {"unselect it", toggle(9)},
        {"select 1", toggle(1)},
        {"unselect the ghost", toggle(2)},
        {"move a selected one", move(5, 1.5f), true},
        {"move two", [&] { move(5, -2)(), move(1, 0.4f)(); }},
        {"move and unselect", [&] { move(5, 3)(), toggle(5)(); }},
        {"move an unselected one", move(7, 1)},
        {"edit",
         [&] {
             __VN_Model *ball = vn_modelOf(nodes[4]);
             static_cast<VN_Mesh *>(ball->definition)->vertices[9].position.z += 2;
             VN_modelTouchGeometry(ball);
         }},
        {"hide", display(4, VN_SHOW_HIDDEN), true},
        {"show as a ghost", display(4, VN_SHOW_GHOSTED)},
        {"move half out of the views", move(1, 12)},
        {"move out of the views", move(1, 100)},
        {"move back", move(1, -112)},
        {"make another",
         [&] {
             __VN_Model *ball = VN_modelGetNode(VN_meshSphere(1, 8, 12), VN_MODELTYPE_MESH, "new");
             models.push_back(ball);
             VN_modelUpdateSonState(/*father=*/nullptr, ball, VN_WITH_SUBTREE);
             nodes.push_back(VN_graflistAddData(list, ball, VN_GRAF_MODEL, VN_ADD_UNSELECTED));
             nodes.back()->selected = VN_SELECTED_NODE;
         },
         true},
        {"paint the father",
         [&] { VN_materialAssociate(modelOf(3), red, /*force=*/1, /*askProjection=*/0, /*projection=*/0); }},
        {"paint it otherwise", [&] { modelOf(3)->mtrl[0] = green; }},
        {"show a ball once more",
         [&] {
             // The instance shows ball 8 a second time at 3, 3, 3. When the master is painted
             // afterwards, the area to draw must include the instance as well.
             instance = VN_modelAllocate("instance");
             instance->role = VN_ALGO_INSTANCE;
             instance->trans = {3, 3, 3};
             VN_modelUpdateSonState(/*father=*/nullptr, instance, VN_WITH_SUBTREE);
             VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
             models.push_back(instance);
             VN_instSetRelation(instance, modelOf(8));
         }},
        {"paint its master",
         [&] { VN_materialAssociate(modelOf(8), red, /*force=*/1, /*askProjection=*/0, /*projection=*/0); }},
        {"make a light for nobody",
         [&] {
             // The light is selective and has no models listed yet, so it must not change the
             // picture. The next step lists ball 8, and then that ball looks different without
             // having changed itself.
             lamp = VN_newLight(VN_LIGHT_POINT);
             lamp->position = {0, 8, 9};
             lamp->selective = 1;
         }},
        {"let it shine on one", [&] { vn_lightSetListed(lamp, modelOf(8), true); }},
        {"look at materials", [] { VN_active = VN_MODULE_MATTER; }}, // boxes mark what is selected
        {"select 6 by its box", toggle(6), true},
        {"unselect it", toggle(6), true}};
    // Kept because one of the steps changes the active module.
    const auto module = VN_active;
    for (const auto &[what, change, inParts] : steps) {
        SCOPED_TRACE(what);
        change();
        // Drawing a part limits it with a call of scrmask, so counting these calls in the record
        // shows that the step didn't fall back to full views. Without the flag the minimum is 0,
        // which holds in any case.
        int parts = 0;
        if (inParts)
            for (const std::string &call : gl::record(look))
                parts += call.starts_with("scrmask");
        else
            look();
        EXPECT_GE(parts, inParts ? 4 : 0) << "one in each view";
        // The picture made in parts is kept first, then everything is drawn again without a change
        // of the scene. Lines come from the main window and surfaces from the shaded one.
        const auto drawn = seen();
        vn_refreshContents();
        look();
        const auto redrawn = seen();
        EXPECT_TRUE(drawn.first == redrawn.first) << "lines";
        EXPECT_TRUE(drawn.second == redrawn.second) << "surfaces";
        vn_refreshContents();
        look();
    }
    VN_active = module;

    // The same must hold during a drag, with any part of the shading left out. Only selected ghosts look otherwise
    // then.
    display(4, VN_SHOW_VISIBLE)();
    shaded.gprops->glbVar->do_optimize = 1;
    // With 0 nothing is left out, with 2 some of the shading is. In both cases three small moves
    // are drawn as the steps of a drag, and their result is compared with a full refresh under the
    // same settings.
    for (const int withoutShading : {0, 2}) {
        shaded.gprops->optimize = withoutShading;
        for (const float offset : {0.5f, 0.7f, -0.4f}) {
            move(1, offset)();
            vn_refreshForStep(VN_REFRESH_GHOSTED);
            vn_refreshNow();
        }
        const auto drawn = seen();
        vn_refreshContents();
        vn_refreshNow();
        EXPECT_TRUE(drawn == seen()) << withoutShading;
        // Finishes the drag as if the program waited for the user, before the next round begins.
        look();
    }
    shaded.gprops->glbVar->do_optimize = shaded.gprops->optimize = 0;
    VN_dispModeToggle(&shaded, VN_DISPLAY_WIRE);
    takeMaterials();
    disposeMaterials({red, green});
    // The node is dropped before the light it refers to is disposed.
    vn_graflistDropGrafnode(list, VN_findGlData(list, lamp, VN_GRAF_POINT));
    VN_lightDispose(lamp);
    std::erase(models, modelOf(7)); // was disposed together with its father
}

// When points of a large mesh move, only their area is drawn again, from partly updated arrays. The result must be the
// same as after a full refresh.
TEST_F(Refresh, DrawsMovedPointsAsTheWhole)
{
    // Gives 161 * 161 = 25921 vertices, enough that drawing a single moved point differs much from
    // drawing the mesh.
    constexpr int SIDE = 160;
    __VN_Grafport &shaded = shadedView();
    const std::pair tags(VN_shwTag, VN_shwPol);
    VN_shwTag = VN_shwPol = 1;
    VN_Mesh *mesh = VN_meshGrid(SIDE, SIDE, 10.0f / SIDE, 10.0f / SIDE);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position.y =
            std::sin(0.1f * float(i % (SIDE + 1))) * std::cos(0.09f * float(i / SIDE));
    // The positions were written directly into the mesh. It must be reported as changed, and its
    // normals must be computed from the new heights.
    vn_meshChanged(mesh);
    vn_meshUpdateNormals(mesh);
    __VN_Model *sheet = VN_modelGetNode(mesh, VN_MODELTYPE_MESH, "sheet");
    models.push_back(sheet);
    const VN_Vector one = {1, 1, 1}, turn = {0.9f, 0.2f, 0}, position = {0, 0, 1};
    VN_modelSetState(sheet, &one, &turn, &position);
    __VN_GrafNode *sheetNode = VN_graflistAddData(list, sheet, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    const auto look = [] {
        vn_refreshChanged();
        vn_refreshNow();
    };
    const auto seen = [&] {
        return std::pair(gl::image(VN_sysid).pixels, gl::image(shaded.glWindow).pixels);
    };
    const auto dragged = [] {
        vn_refreshForStep(VN_REFRESH_GHOSTED);
        vn_refreshNow();
    };
    // Moves a square block of count * count vertices whose corner is `first`. A row has SIDE + 1 =
    // 161 vertices, so for 20 and a count of 10 the numbers are 20 to 29, then 181 to 190 and so
    // on. The new positions are relative to the present ones, which makes moves add up.
    const auto move = [&](int first, int count, float up) {
        std::vector<int32_t> numbers;
        std::vector<VN_Vector> positions;
        for (int i = 0; i < count * count; ++i) {
            numbers.push_back(first + i / count * (SIDE + 1) + i % count);
            positions.push_back(mesh->vertices[numbers.back()].position + VN_Vector{0.02f, up, 0});
        }
        vn_meshMoveVertices(mesh, numbers, positions);
        // The mesh knows by now which vertices have moved. This tells the model that uses it.
        vn_meshPointsMoved(sheet);
    };
    // 80 * 162 is 80 * 161 + 80, the vertex in row 80 and column 80, which is the centre of the
    // grid.
    const int middle = SIDE / 2 * (SIDE + 2);
    // The factor applies to all four views, but moving nearer only to the shaded one. The steps
    // cancel each other: 0.2 is followed by 5, and 12 by -12.
    const auto zoom = [&](float by, float nearer) {
        for (int i = 0; i < 4; ++i)
            VN_template.views[i].camera->fov *= by;
        shaded.camera->position.z -= nearer;
    };
    // The steps run in this order on the same mesh, twice in all. The first three lift the centre
    // by 0.05 and 0.6 and lower it by 0.65, so it is back at its height.
    const struct {
        const char *what;
        std::function<void()> change;
    } steps[] = {{"a point", [&] { move(middle, 1, 0.05f); }},
                 {"further, so that edges turn hard", [&] { move(middle, 1, 0.6f); }},
                 {"back", [&] { move(middle, 1, -0.65f); }},
                 {"what lies behind points that were drawn out",
                  [&] {
                      // A block of 20 * 20 vertices around the centre is pulled out by 5, so it
                      // covers other parts of the sheet. Then 25 single points are moved, in the
                      // rows and columns 20, 50, 80, 110 and 140. Some lie behind the raised block
                      // and must not show through.
                      move(middle, 1, 0.01f);
                      dragged();
                      move(middle - 10 * (SIDE + 2), 20, 5);
                      for (int i = 0; i < 25; ++i) {
                          dragged();
                          move(20 + i / 5 * 30 + (20 + i % 5 * 30) * (SIDE + 1), 1, 0.01f);
                      }
                  }},
                 {"they go back", [&] { move(middle - 10 * (SIDE + 2), 20, -5); }},
                 {"a hundred", [&] { move(middle + 30, 10, 0.3f); }},
                 {"at the border", [&] { move(0, 2, 0.5f); }},
                 {"points across the diagonals of polygons, which are cut otherwise then",
                  [&] {
                      // Two rows of 20 vertices, three apart in both directions. They move by 0.04
                      // in x and against it in z, to one side and the other in turn. A polygon is
                      // 10 / 160 = 0.0625 wide, so this is enough to change which diagonal is the
                      // better cut.
                      for (int32_t i = 0; i < 40; ++i) {
                          const int32_t number = middle + 10 + 3 * i % 60 + i / 20 * 3 * (SIDE + 1);
                          const float offset = i % 2 ? 0.04f : -0.04f;
                          const VN_Vector to =
                              mesh->vertices[number].position + VN_Vector{offset, 0, -offset};
                          vn_meshMoveVertices(mesh, {&number, 1}, {&to, 1});
                      }
                      // Reported once after all the single moves, so the areas of 40 separate
                      // changes have to be combined.
                      vn_meshPointsMoved(sheet);
                  }},
                 {"a tag", [&] { mesh->vertices[middle + 9].flags |= VN_VERTEX_TAGGED; }},
                 {"a tagged point", [&] { move(middle + 9, 1, 0.3f); }},
                 {"no tag", [&] { mesh->vertices[middle + 9].flags &= uint16_t(~VN_VERTEX_TAGGED); }},
                 {"a zoomed view", [&] { zoom(0.2f, 0); }},
                 {"a point in it", [&] { move(middle, 1, 0.1f); }},
                 {"a hundred beside it", [&] { move(20, 10, 0.1f); }},
                 {"a mesh that reaches behind the eye", [&] { zoom(5, 12); }},
                 {"a point of it", [&] { move(middle, 1, 0.1f); }},
                 {"as before", [&] { zoom(1, -12); }},
                 {"its mirror image",
                  [&] {
                      // A negative scale reverses the order in which the corners of polygons
                      // appear. The mesh stays mirrored for the rest of the steps, and the second
                      // round mirrors it back.
                      sheet->scal.x = -sheet->scal.x;
                      VN_modelUpdateSonState(/*father=*/nullptr, sheet, VN_WITH_SUBTREE);
                  }},
                 {"a point of that", [&] { move(middle, 1, 0.6f); }},
                 {"most of it", [&] { move(0, SIDE - 10, 0.2f); }},
                 {"a point after that", [&] { move(middle, 1, 0.2f); }}};
    // A texture for the last material
    std::vector<uint32_t> pixels;
    // Adds up column and row by XOR, so the lowest bit alternates in both directions and gives a
    // chequered picture of 8 * 8 pixels.
    for (uint32_t i = 0; i < 64; ++i)
        pixels.push_back((i ^ i / 8) & 1 ? 0xffffffff : 0xff3030c0);
    VN_PictureRGBA picture = {8, 8, 1, VN_FIELD_BOTH, 1, pixels.data()};
    const std::string chequers = testing::TempDir() + "chequers";
    ASSERT_EQ(1, VN_pictureRGBAWrite(chequers.c_str(), &picture, /*comment=*/nullptr));
    __VN_LclMap *texture = VN_textureAllocate();
    VN_strSet(&texture->picName, chequers.c_str());
    texture->method = VN_T2D_UV;
    texture->glUpdate = VN_UPDATE_ALL;
    VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    // The former settings are kept for the end of the test, and textures are switched on for the
    // shaded view.
    const auto textures = std::exchange(shaded.gprops->texture, {.active = 1, .selected = 0, .video = 0});
    for (int i = 0; i < mesh->nbPolygons; ++i)
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k) {
            // Neighbouring columns get 0, 0.37, 0.74 and then 0.11, since only the fraction of
            // 1.11 is kept. A corner that is updated wrongly thus shows a clearly different place
            // of the texture.
            VN_Node &corner = mesh->polygons[i].nodes[k];
            // Each polygon shows much of it
            corner.u = std::fmod(0.37f * float(corner.vertex % (SIDE + 1)), 1.0f);
            corner.v = std::fmod(0.37f * float(corner.vertex / (SIDE + 1)), 1.0f);
        }

    // The first round draws the mesh without materials, the second with three of them: a plain
    // one, one that is shaded by faces, and one with the texture.
    for (const int nbMaterials : {0, 3}) {
        // Lines hide much of a surface
        sheetNode->selected = nbMaterials ? VN_SELECTED_NOT : VN_SELECTED_NODE;
        for (int i = 0; i < nbMaterials; ++i) {
            __VN_Material *material = VN_materialAllocate();
            VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
            material->diffuse.green = 0.3f * float(i);
            if (i == 1)
                material->shadingModel = VN_SHADING_FACE_DIFFUSE;
            VN_materialAssociate(sheet, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
            if (i == 2) {
                material->texture2D = texture;
                material->nbTexture2D = 1;
            }
        }
        // Seven polygons in a row share a material: 0 to 6 have the first, 7 to 13 the second, 14
        // to 20 the third, then it starts over. Small areas thus hold several materials. The
        // condition keeps the round without materials from dividing by zero.
        for (int i = 0; nbMaterials && i < mesh->nbPolygons; ++i)
            mesh->polygons[i].material = int16_t(i / 7 % nbMaterials);
        vn_meshChanged(mesh);
        vn_refreshContents();
        look();
        for (const auto &[what, change] : steps) {
            SCOPED_TRACE(what);
            move(middle, 1, 0.01f); // the second small part is drawn using finer cells of the mesh
            dragged();
            change();
            dragged();
            look();
            const auto drawn = seen();
            // The reference must not come from the arrays that were updated in parts. Dropping the
            // triangles and reporting the mesh as changed makes the drawing start from the mesh
            // itself.
            VN_cleanUpTriangle(/*onlySelected=*/0);
            vn_meshChanged(mesh);
            vn_refreshContents();
            look();
            const auto redrawn = seen();
            EXPECT_TRUE(drawn.first == redrawn.first) << "lines";
            EXPECT_TRUE(drawn.second == redrawn.second) << "surfaces";
        }
        sheetNode->selected = VN_SELECTED_NODE;
        look();
        // Equal pictures would also result if everything were drawn every time. The record of one
        // more drag shows that parts were drawn.
        move(middle, 1, 0.1f);
        int parts = 0;
        for (const std::string &call : gl::record(dragged))
            parts += call.starts_with("scrmask");
        EXPECT_GE(parts, 4) << "one in each view";
    }
    std::tie(VN_shwTag, VN_shwPol) = tags;
    shaded.gprops->texture = textures;
    VN_dispModeToggle(&shaded, VN_DISPLAY_WIRE);
    disposeMaterials();
}

// Returns where the square is in a view, as fractions of the view's width and height.
static VN_Frect shownAt(__VN_Grafport &view)
{
    // Setting the view up computes the camera's screen matrix, which is still the old one after a
    // change of the camera.
    VN_setGrafport(&view);
    VN_unsetGrafport();
    const VN_Irect &area = view.viewport;
    // The limits start reversed and far apart, so the first corner replaces all four. Values below
    // 0 or above 1 mean that a corner is outside of the view.
    VN_Frect shown = {1e9f, -1e9f, 1e9f, -1e9f};
    for (const VN_Vector corner : {VN_Vector{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}}) {
        int x, y;
        EXPECT_EQ(1, VN_pointProjection(&corner, view.camera->screenMatrix, &x, &y));
        const float across = float(x - area.xmin) / float(area.xmax - area.xmin),
                    up = float(y - area.ymin) / float(area.ymax - area.ymin);
        shown = {std::min(shown.left, across), std::max(shown.right, across), std::min(shown.bottom, up),
                 std::max(shown.top, up)};
    }
    return shown;
}

// The call names no view, so the one below the pointer is framed. That is why the pointer is first
// put 50 pixels into its frame.
static void frameSelection(const __VN_Grafport &view)
{
    gl::setvaluator(gl::MOUSEX, view.frame.xmin + 50, 0, 1279);
    gl::setvaluator(gl::MOUSEY, view.frame.ymin + 50, 0, 1023);
    VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/0, /*allViews=*/0);
}

TEST_F(Refresh, FramesWhatIsSelected)
{
    node->selected = VN_SELECTED_NODE;
    // View 0 has no perspective and is framed by its width, view 3 has perspective and must move
    // its camera. Both start by looking at a place 300 units away from the square.
    for (const int i : {0, 3}) {
        SCOPED_TRACE(i);
        __VN_Grafport &view = VN_template.views[i];
        const VN_Camera before = *view.camera;
        view.camera->interest = {300, -20, 5};
        view.camera->position = i == 3 ? VN_Vector{320, 10, 45} : VN_Vector{300, -20, 100};
        if (i == 3)
            view.camera->nearPlane = 1000; // as after framing something small
        frameSelection(view);
        const VN_Frect shown = shownAt(view);
        EXPECT_GE(std::min(shown.left, shown.bottom), 0);
        EXPECT_LE(std::max(shown.right, shown.top), 1);
        // The larger side must fill more than 0.6 of the view. Being visible alone would also be
        // true of a tiny square.
        EXPECT_GT(std::max(shown.right - shown.left, shown.top - shown.bottom), 0.6f);
        // The difference from the interest to the eye gives the viewing direction. The distance of
        // a corner along it, not the straight one, decides whether the near plane cuts it off.
        const VN_Vector toEye = view.camera->position - view.camera->interest;
        for (const VN_Vector corner : {VN_Vector{-5, -5, 0}, {5, -5, 0}, {5, 5, 0}, {-5, 5, 0}})
            EXPECT_GT(dot(view.camera->position - corner, toEye) / std::sqrt(dot(toEye, toEye)),
                      view.camera->nearPlane);
        VN_cameraTransfer(const_cast<VN_Camera *>(&before), view.camera);
    }
}

TEST_F(Refresh, ZoomsToTheRectangleThatIsDragged)
{
    __VN_Grafport &view = VN_template.views[0];
    const VN_Camera before = *view.camera;
    const VN_Frect formerPlace = shownAt(view);
    const VN_Irect &area = view.viewport;
    const int width = area.xmax - area.xmin, height = area.ymax - area.ymin;
    VN_Event event = {};
    event.data = &view;
    // The left button enlarges the rectangle to the whole view. Its sides are half of the view's,
    // so the square becomes twice as large. The right button does the reverse with the same
    // rectangle, which leads back to 1.
    for (const int button : {gl::LEFTMOUSE, gl::RIGHTMOUSE}) {
        gl::qdevice(button);
        gl::qreset();
        gl::play({gl::pointer(area.xmin + width / 4, area.ymin + height / 4), gl::press(button),
                  gl::pointer(area.xmin + width / 4 + width / 2, area.ymin + height / 4 + height / 2),
                  gl::release(button)});
        // Takes the press out of the queue, as the program would before it calls the command. The
        // rest of the script is the drag itself.
        short value;
        gl::qread(&value);
        event.code = button;
        VN_mdlrectzoom(&event);
        const VN_Frect place = shownAt(view);
        const float larger = (place.right - place.left) / (formerPlace.right - formerPlace.left);
        EXPECT_NEAR(button == gl::LEFTMOUSE ? 2 : 1, larger, 0.1) << "in, and out again";
    }
    VN_cameraTransfer(const_cast<VN_Camera *>(&before), view.camera);
}

// The user sets them to look into a model.
TEST_F(Refresh, FramingKeepsTheClipPlanesOfTheUser)
{
    for (const int i : {0, 3}) {
        VN_Camera &camera = *VN_template.views[i].camera;
        const VN_Camera before = camera;
        gl::setvaluator(gl::MOUSEX, VN_template.views[i].frame.xmin + 50, 0, 1279);
        gl::setvaluator(gl::MOUSEY, VN_template.views[i].frame.ymin + 50, 0, 1023);
        // The planes are a single unit apart, so a framing that adapted them to the scene would be
        // noticed at once.
        camera.nearPlane = 2;
        camera.farPlane = 3;
        VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/1, /*allViews=*/0);
        EXPECT_EQ(camera.nearPlane, 2);
        EXPECT_EQ(camera.farPlane, 3);
        VN_cameraTransfer(const_cast<VN_Camera *>(&before), &camera);
    }
}

// The planes of the camera must not cut off a whole site, or models that are far away. An infinite light doesn't count,
// since it is drawn near the origin. In a small scene, lamps and nulls don't need room for symbols of their usual size.
TEST_F(Refresh, FramesModelsOfAnySizeAnywhere)
{
    light *sun = VN_lightAllocate(VN_LIGHT_INFINITE), *lamp = VN_lightAllocate(VN_LIGHT_POINT),
          *ball = VN_lightAllocate(VN_LIGHT_POINT);
    // This lamp has a shape, a sphere with a radius of only 0.001, so it has a real size besides
    // its symbol.
    ball->area = 1;
    ball->areaType = VN_AREA_SPHERE;
    ball->areaShape[0] = 0.001f;
    __VN_GrafNode *sunNode = VN_graflistAddData(list, sun, VN_GRAF_INFINITE, VN_ADD_UNSELECTED),
                  *lampNode = VN_graflistAddData(list, lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED),
                  *ballNode = VN_graflistAddData(list, ball, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    __VN_Model *null = VN_modelAllocate("null");
    models.push_back(null);
    VN_graflistAddData(list, null, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *square = vn_modelOf(node);
    // The sizes run from 0.02 to 50000, and the last scene is far from the origin in two
    // directions.
    const struct {
        float size;
        VN_Vector position;
    } cases[] = {{0.02f, {0, 0, 0}}, {50000, {0, 0, 0}}, {1000, {500000, 0, 500000}}};
    node->selected = VN_SELECTED_NODE;
    for (const auto &[size, position] : cases)
        for (const auto &[i, allNodes] : {std::pair{0, 1}, {3, 1}, {0, 0}, {3, 0}}) {
            SCOPED_TRACE(testing::Message() << size << ", view " << i << ", all " << allNodes);
            // The square is 10 wide, so size / 10 gives it the wanted width. When only the
            // selection is framed it is turned by a quarter about x, and the front view sees it
            // from the edge.
            const VN_Vector scaling = {size / 10, size / 10, 1}, one = {1, 1, 1}, none = {},
                            lying = {allNodes ? 0 : float(M_PI / 2), 0, 0};
            VN_modelSetState(square, &scaling, &lying, &position);
            VN_modelSetState(null, &one, &none, &position);
            // Both lamps are at the square's upper border. They are part of what is framed with
            // all nodes, but there they don't make it larger.
            lamp->position = ball->position = position + VN_Vector{0, size / 2, 0};
            __VN_Grafport &view = VN_template.views[i];
            const VN_Camera before = *view.camera;
            gl::setvaluator(gl::MOUSEX, view.frame.xmin + 50, 0, 1279);
            gl::setvaluator(gl::MOUSEY, view.frame.ymin + 50, 0, 1023);
            VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, allNodes, /*allViews=*/0);
            const VN_Camera &camera = *view.camera;
            const VN_Vector sight = camera.interest - camera.position;
            // With perspective the visible height grows with the depth: 2 * depth * tan(fov / 2).
            // In the front view fov is the height itself.
            const float depth = dot(position - camera.position, sight) / length(sight),
                        height = i == 3 ? 2 * depth * std::tan(camera.fov / 2) : camera.fov;
            EXPECT_GT(depth, camera.nearPlane);
            EXPECT_LT(depth, camera.farPlane);
            // For the size 0.02 this allows 0.06, which leaves no room for a null or lamp with a
            // symbol of the usual size.
            EXPECT_LT(height, 3 * size);
            VN_cameraTransfer(const_cast<VN_Camera *>(&before), view.camera);
        }

    // A lamp alone takes as much room as among the models.
    const VN_Vector small = {0.002f, 0.002f, 1}, none = {};
    VN_modelSetState(square, &small, &none, &none);
    VN_modelSetState(null, &small, &none, &none);
    lamp->position = ball->position = {0, 0.01f, 0};
    node->selected = VN_SELECTED_NOT;
    lampNode->selected = VN_SELECTED_NODE;
    const VN_Camera before = *VN_template.views[0].camera;
    frameSelection(VN_template.views[0]);
    EXPECT_LT(VN_template.views[0].camera->fov, 0.1f);

    lampNode->selected = VN_SELECTED_NOT;
    sunNode->selected = VN_SELECTED_NODE;
    // The camera looks far to the side, so an interest near 0 can only come from framing the sun's
    // symbol.
    VN_template.views[0].camera->interest.x = 300;
    frameSelection(VN_template.views[0]);
    EXPECT_NEAR(0, VN_template.views[0].camera->interest.x, 1) << "the symbol of the sun";
    VN_cameraTransfer(const_cast<VN_Camera *>(&before), VN_template.views[0].camera);
    // The nodes are removed from the list before the lights that they refer to are disposed.
    VN_graflistDeleteGrafnode(list, sunNode);
    VN_graflistDeleteGrafnode(list, lampNode);
    VN_graflistDeleteGrafnode(list, ballNode);
    VN_lightDispose(sun);
    VN_lightDispose(lamp);
    VN_lightDispose(ball);
}

// Defines a dialog with buttons, the picture, and a switch for each setting.
static __VN_Dialog *defineViewer()
{
    std::string text =
        "6000,\"Viewer\",19,1,0,0,0,600,400\n1,2,\"Ok\",500,10,590,36,0\n2,2,\"Exit\",400,10,490,36,0\n"
        "3,6,\"\",10,60,409,359,0\n";
    for (int item = 4; item <= 19; ++item)
        text += std::to_string(item) + ",3,\"Setting\",420," + std::to_string(18 * item) + ",500," +
                std::to_string(18 * item + 16) + ",0\n";
    FILE *file = fmemopen(text.data(), text.size(), "r");
    __VN_Dialog *dialog = &VN_systemDialog.emplace_front();
    vn_dialogRead(file, dialog);
    fclose(file);
    return dialog;
}

TEST_F(Refresh, LooksAroundInTheSceneViewer)
{
    // The viewer takes a plain function for drawing, which can't capture anything, so its results
    // are kept in static variables.
    static int seen;
    static VN_Vector last;
    VN_Camera camera = {};
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    VN_procData->camera = &camera;
    __VN_Dialog *dialog = defineViewer();
    VN_initEvent();
    // The dialog is 600 * 400 and centred on the screen. The script adds positions within the
    // dialog to this corner: 200, 200 is in the picture, and 450, 23 is on the button "Exit".
    const int left = (VN_xmaxscreen - 600) / 2, bottom = (VN_ymaxscreen - 400) / 2;
    gl::play({gl::pointer(left + 200, bottom + 200), gl::press(gl::LEFTMOUSE),
              gl::pointer(left + 250, bottom + 200), gl::pointer(left + 300, bottom + 200),
              gl::release(gl::LEFTMOUSE), gl::pointer(left + 450, bottom + 23), gl::press(gl::LEFTMOUSE),
              gl::release(gl::LEFTMOUSE)});
    static int moves;
    moves = 0;
    const int answer = VN_viewer(dict, [](VN_ElemDict *, VN_Camera *shown, int) {
        // Counts the drawings for which the camera has another x than before. The drag has two
        // positions of the pointer, so two such drawings are expected.
        moves += last.x != shown->position.x;
        last = shown->position;
        gl::Image picture = gl::image(gl::winget());
        // Pixels that differ from the first one prove that the picture isn't empty.
        for (const uint32_t pixel : picture.pixels)
            seen += pixel != picture.pixels[0];
    });
    EXPECT_EQ(1, answer);
    EXPECT_NEAR(100, std::hypot(last.x, last.z), 0.1) << "around the scene";
    EXPECT_GT(std::fabs(last.x), 50) << "by a quarter of a turn";
    EXPECT_EQ(2, moves) << "the picture follows the mouse";
    EXPECT_GT(seen, 0);
    // The viewer turns a camera of its own. The one of the scene must not follow.
    EXPECT_EQ(0, camera.position.x) << "the scene's camera stays";
    EXPECT_EQ(nullptr, VN_viewerGetScene());

    // The camera is a local variable, so the scene must not keep its address.
    VN_procData->camera = nullptr;
    VN_dialogDispose(dialog);
    VN_systemDialog.pop_front();
}

// The views show another scene at the same time. In the viewer's scene, a constraint ties the square to a model.
TEST_F(Refresh, ViewsASceneThatIsNotTheCurrentOne)
{
    static std::vector<VN_Vector> eyes;
    static VN_Vector interest;
    static int scene;
    __VN_Model *square = vn_modelOf(node);
    __VN_Model *leader = newModel("leader");
    VN_graflistAddData(list, leader, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_itemSetConstraint(square, VN_GRAF_MODEL, leader, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    const VN_Vector unit = {1, 1, 1}, none = {0, 0, 0}, position = {40, 0, 0};
    // The constraint is not evaluated by this, so the square is still at 0. Its later arrival at
    // 40 shows that the viewer has evaluated the scene.
    VN_modelSetState(leader, &unit, &none, &position);
    ASSERT_EQ(0, square->gtrs.x);
    __VN_Elem *elem = vn_elementOf(leader);
    fcurve *height = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_Z, nullptr);
    // Frame 7 holds the only key of the viewer's scene that this test creates, so jumping to the
    // next key has to end there.
    VN_edFcvInsert(height, elem, chapter(VN_CHAP_MODELS), elem->index, /*position=*/0);
    VN_fcurveAddKey(height, vn_newFrameKey(7, 0, VN_INTERP_LINEAR));
    static int jumpedTo;
    jumpedTo = 0;

    // A second, empty scene becomes the current one, while the viewer gets the first one as an
    // argument.
    const int own = VN_procData->dictIndex, other = VN_elemdictAdd();
    VN_elemdictLoadChapters(VN_elemDicts[other], &VN_cid, /*isScene=*/1);
    VN_procData->dictIndex = other;
    VN_Camera camera = {};
    VN_procData->camera = &camera;
    __VN_Dialog *dialog = defineViewer();
    VN_initEvent();
    VN_defaultSupraKeys();
    const int left = (VN_xmaxscreen - 600) / 2, bottom = (VN_ymaxscreen - 400) / 2;
    // The script frames the scene with one key, then drags with another key and the middle button
    // held, 100 to the right and 50 down. At the end it clicks on the button that closes the
    // dialog.
    gl::play({gl::press(gl::AKEY), gl::release(gl::AKEY), // frames everything
              gl::press(gl::OKEY), gl::pointer(left + 200, bottom + 200), gl::press(gl::MIDDLEMOUSE),
              gl::pointer(left + 300, bottom + 150), gl::release(gl::MIDDLEMOUSE), gl::release(gl::OKEY),
              gl::pointer(left + 450, bottom + 23), gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)});
    const int answer = VN_viewer(dict, [](VN_ElemDict *, VN_Camera *shown, int) {
        eyes.push_back(shown->position);
        interest = shown->interest;
        scene = VN_procData->dictIndex;
        // Jumps at the first drawing only, while the viewer is open. This tests that commands
        // which use the current scene find the viewer's.
        if (!jumpedTo) {
            VN_nextKeyDisplay(/*next=*/1, /*wrap=*/0, /*refresh=*/1);
            jumpedTo = VN_frameCurrent;
        }
    });
    EXPECT_EQ(7, jumpedTo) << "the next key of that scene";
    EXPECT_EQ(1, answer);
    EXPECT_EQ(own, scene);
    // Within the viewer its own scene was the current one. Afterwards the other scene must be
    // current again.
    EXPECT_EQ(other, VN_procData->dictIndex);
    EXPECT_NEAR(40, square->gtrs.x, 1e-3) << "evaluated";
    EXPECT_NEAR(40, interest.x, 1e-3) << "framed";
    // The pointer has moved sideways too. If the middle button also turned the view that way, the
    // eye would leave the x of 40.
    EXPECT_NEAR(40, eyes.back().x, 1e-3) << "the middle button turns it up and down alone";
    EXPECT_GT(std::fabs(eyes.back().y), 1);

    VN_procData->camera = nullptr;
    // The first scene becomes current before the second one is removed, so the current index never
    // refers to a scene that is gone.
    VN_procData->dictIndex = own;
    VN_elemdictRemove(other);
    vn_edFcvRemoveCurve(leader, chapter(VN_CHAP_MODELS), height);
    VN_dialogDispose(dialog);
    VN_systemDialog.pop_front();
}

TEST_F(Refresh, EnlargesSurfacesWhereItIsZoomed)
{
    __VN_Grafport &view = VN_template.views[3];
    ASSERT_EQ(1, VN_dispModeToggle(&view, VN_DISPLAY_SHADE));
    // Symbols and grid would be counted as covered too, and they don't grow with the area of the
    // square.
    view.gprops->icons = view.gprops->showGrid = 0;
    const VN_Vector from = std::exchange(view.camera->position, {0, 0, 50}),
                    to = std::exchange(view.camera->interest, {});
    const auto covered = [&] {
        vn_refreshContents();
        vn_refreshNow();
        const std::vector<uint32_t> pixels = gl::image(view.glWindow).pixels;
        // The first pixel is in a corner and shows the background. What has another colour belongs
        // to the square.
        return pixels.size() - size_t(std::ranges::count(pixels, pixels[0]));
    };
    const size_t before = covered();
    view.camera->pictureFit = 1;
    view.camera->zoom = 2;
    // The ratio below would mean little if the square covered just a few pixels.
    EXPECT_GT(before, 500u);
    // A zoom of 2 doubles width and height, so four times as many pixels are covered.
    EXPECT_NEAR(4, double(covered()) / double(before), 0.2);
    view.camera->pictureFit = 0;
    view.camera->zoom = 1;
    view.camera->position = from;
    view.camera->interest = to;
    VN_dispModeToggle(&view, VN_DISPLAY_WIRE);
}

// Each shaded window has its own texture definitions, so all of them must be updated for a new or changed texture.
TEST_F(Refresh, DefinesTexturesInEachShadedWindow)
{
    std::vector<uint32_t> pixels(16, 0xff0000ff);
    VN_PictureRGBA picture = {4, 4, 1, VN_FIELD_BOTH, 1, pixels.data()};
    std::string red = testing::TempDir() + "red";
    ASSERT_EQ(1, VN_pictureRGBAWrite(red.c_str(), &picture, /*comment=*/nullptr));
    for (const int i : {0, 3}) {
        VN_template.views[i].gprops->texture.active = 1;
        ASSERT_EQ(1, VN_dispModeToggle(&VN_template.views[i], VN_DISPLAY_SHADE));
    }
    vn_refreshContents();
    // Asks for a refresh and counts the definitions of textures that it makes. One for each of the
    // two shaded windows is expected, whatever the reason for the update.
    const auto defined = [] {
        int count = 0;
        for (const std::string &call : gl::record([] { vn_refreshContents(); }))
            count += call.starts_with("texdef2d");
        return count;
    };

    static __VN_LclMap texture; // the views write into it when they are closed
    texture = VN_defaultMap;
    texture.picName = red.data();
    texture.glTexId = add(VN_CHAP_TEXTURES2D, "cloth", &texture);
    EXPECT_EQ(2, defined()) << "new";
    // An unchanged texture must not be defined again. It also shows that the first update has
    // cleared the mark in both windows.
    EXPECT_EQ(0, defined());
    texture.glUpdate = VN_UPDATE_ALL;
    EXPECT_EQ(2, defined()) << "edited";
    // Sets only some of the marks, as for a picture that changes with the frame. If the first
    // window cleared them for both, the count would be 1.
    texture.glUpdate |= VN_UPDATE_PICTURE | VN_UPDATE_DEFINITION;
    EXPECT_EQ(2, defined()) << "the next picture of a sequence";
    for (const int i : {0, 3})
        VN_template.views[i].gprops->texture.active = 0;
}

TEST_F(Refresh, DrawsPartsOfTheOnlyView)
{
    __VN_Grafport &view = shadedView();
    // Makes the view the only one, with a window of another size. The parts to draw must fit to
    // it.
    vn_windowZoomToggle(&view);
    const auto seen = [&] {
        vn_refreshChanged();
        vn_refreshNow();
        return gl::image(view.glWindow).pixels;
    };
    seen();
    const std::vector<uint32_t> unselected = seen();
    // Selects and unselects the square nine times. Each time the former picture must come back
    // exactly, so nothing of the selection may stay behind or add up.
    for (int i = 0; i < 9; ++i) {
        node->selected = VN_SELECTED_NODE;
        EXPECT_TRUE(seen() != unselected) << i;
        node->selected = VN_SELECTED_NOT;
        EXPECT_TRUE(seen() == unselected) << i;
    }
    VN_unZoomWindow(&view);
}

TEST_F(Refresh, ReplaysLinesInShadedViews)
{
    __VN_Grafport &view = shadedView();
    VN_frameStart = VN_frameCurrent = 1;
    VN_frameEnd = 3;
    view.fastPlay.on = 1;
    VN_fastPlaySet(/*on=*/1);
    // Frames are recorded while this is set, so the first call of seen records frame 1 with the
    // square at its first place.
    VN_playBackRun = 1;
    const auto seen = [&] {
        vn_refreshContents();
        vn_refreshNow();
        return gl::image(view.glWindow).pixels;
    };
    const std::vector<uint32_t> first = seen();
    EXPECT_GT(std::set(first.begin(), first.end()).size(), 1u);
    EXPECT_TRUE(vn_fastPlayHas(&view, 1));
    // The model is moved without a key, so it would now be drawn at 2 in every frame. When frame 1
    // shows the first picture again, it must come from the recording.
    models[0]->trans.x = 2;
    VN_modelUpdateSonState(/*father=*/nullptr, models[0], VN_WITH_SUBTREE);
    VN_frameCurrent = 2;
    EXPECT_TRUE(seen() != first);
    VN_frameCurrent = 1;
    EXPECT_TRUE(seen() == first);
    VN_playBackRun = 0;
    view.fastPlay.on = 0;
    VN_fastPlaySet(/*on=*/0);
    VN_fastPlayDeleteAll(/*view=*/nullptr);
}

// Frames that are replayed must show the same as when they were drawn.
TEST_F(Refresh, ReplaysWhatItHasRecorded)
{
    __VN_Grafport &view = VN_template.views[0];
    VN_frameStart = VN_frameCurrent = 1;
    VN_frameEnd = 5;
    view.fastPlay.on = 1;
    VN_fastPlaySet(/*on=*/1);
    vn_refreshContents();
    ASSERT_NE(0, edge(gl::READ_FRONT));

    // Plays from frame 1 to 5. Frame 3 is checked because it is recorded only if the frames in
    // between are.
    gl::play({gl::pointer(1, 1)}); // as if a user were there
    VN_playbackRun(VN_PLAY_FORWARD, 0, 0);
    EXPECT_TRUE(vn_fastPlayHas(&view, 3));
    VN_fastPlayDeleteAll(nullptr);
    VN_frameCurrent = 1;

    // Recording by hand takes in the present frame alone, so frame 2 must be missing.
    VN_playBackRun = 1;
    vn_refreshContents();
    vn_refreshNow();
    EXPECT_TRUE(vn_fastPlayHas(&view, 1));
    EXPECT_FALSE(vn_fastPlayHas(&view, 2));
    EXPECT_NE(0, edge(gl::READ_FRONT)) << "in the same place";

    // Changes of the scene's look or of the view, which make recorded frames invalid
    __VN_Model *model = models[0];
    VN_Memocam memo = {};
    // The middle button stores the camera. It is then moved, so recalling it with the left button
    // is a real change of the view.
    vn_memoCamSet(&memo, &view, gl::MIDDLEMOUSE);
    view.camera->position.x += 1;
    const std::pair<const char *, std::function<void()>> changes[] = {
        {"hidden", [&] { VN_hideGlUnselected(list); }},
        {"shown", [&] { VN_unhideGlAll(list); }},
        {"boxes", [&] { VN_boundGlAll(list); }},
        {"no boxes", [&] { VN_unboundGlAll(list); }},
        {"edited",
         [&] {
             static_cast<VN_Mesh *>(model->definition)->vertices[0].position.z = 1;
             VN_modelTouchGeometry(model);
         }},
        {"recalled camera", [&] { vn_memoCamSet(&memo, &view, gl::LEFTMOUSE); }},
    };
    // Frame 1 is recorded anew before each change, then the change alone must make the recording
    // invalid, without any drawing.
    for (const auto &[what, change] : changes) {
        vn_refreshContents();
        vn_refreshNow();
        EXPECT_TRUE(vn_fastPlayHas(&view, 1)) << what;
        change();
        EXPECT_FALSE(vn_fastPlayHas(&view, 1)) << what;
    }
    vn_refreshContents();
    vn_refreshNow();

    // Written directly into the node, so the recording stays valid and the square is still shown
    // from it. After VN_fastSetDirty the frame is drawn from the scene, and the square is gone.
    node->display = VN_SHOW_HIDDEN; // a change that isn't reported
    vn_refreshContents();
    EXPECT_NE(0, edge(gl::READ_FRONT));
    VN_fastSetDirty();
    vn_refreshContents();
    EXPECT_EQ(0, edge(gl::READ_FRONT));

    VN_playBackRun = 0;
    view.fastPlay.on = 0;
    VN_fastPlaySet(/*on=*/0);
    VN_fastPlayDeleteAll(/*view=*/nullptr);
}

// What is small has to lie behind the near plane. Afterwards the plane must go back, or depths would be too coarse, and
// the camera must look at the middle of what is framed next.
TEST_F(Refresh, FramingSomethingSmallLeavesNoTrace)
{
    __VN_Grafport &view = VN_template.views[3];
    VN_Camera *camera = view.camera;
    const VN_Camera before = *camera;
    // Scales the model, frames it and returns how far the camera is from it. The model is 10 *
    // size wide.
    const auto frameAt = [&](float size) {
        models[0]->scal = {size, size, size};
        VN_modelUpdateSonState(/*father=*/nullptr, models[0], VN_WITH_SUBTREE);
        frameSelection(view);
        return length(camera->position - models[0]->gtrs);
    };
    node->selected = VN_SELECTED_NODE;
    models[0]->trans = {12, 30, 4};
    camera->position = camera->interest + VN_Vector{20, 10, 40};
    // The near plane of the view, a very small one and a large one. Each counts as the user's
    // choice and must be the same after framing the small and then the large model.
    for (const float own : {before.nearPlane, 0.002f, 3.0f}) {
        camera->nearPlane = own;
        for (const float small : {0.0f, 1e-4f}) { // the first one makes it a single point
            const float distance = frameAt(small); // the user may want to go nearer
            // Leaves room between the camera and the near plane, so the user can go on towards the
            // model before it is cut off.
            EXPECT_GT(distance, 5 * camera->nearPlane) << small;
            // The model is 1000 wide now, so a camera that had kept the former distance would be
            // inside of it.
            EXPECT_GT(frameAt(100), 1000);
            EXPECT_LT(length(camera->interest - models[0]->gtrs), 10) << small;
            EXPECT_EQ(own, camera->nearPlane) << small;
        }
    }
    // So small a value isn't taken for the user's choice. Framing replaces it by the usual one.
    camera->nearPlane = 4e-6f; // from a scene that was saved after framing something small
    frameAt(1);
    EXPECT_EQ(before.nearPlane, camera->nearPlane);
    VN_cameraTransfer(const_cast<VN_Camera *>(&before), camera);
}

// A rounding error would turn the view from the top, and leave a perspective camera inside of something small.
TEST_F(Refresh, FramingKeepsTheDirectionOfViews)
{
    const struct {
        float size;
        VN_Vector position;
    } steps[] = {
        {10, {5000.123f, 0, 7000.37f}}, {1, {0.3f, 0, -0.7f}}, {1e5f, {}}, {0.002f, {}}, {100, {5e5f, 0, 0}}};
    node->selected = VN_SELECTED_NODE;
    for (const int i : {1, 3}) {
        VN_Camera &camera = *VN_template.views[i].camera;
        const VN_Camera before = camera;
        camera.interest = {};
        camera.position = i == 1 ? VN_Vector{0, 100, 0} : VN_Vector{30, 40, 50};
        // The direction from the interest to the eye, with the length 1. The interest is at the
        // origin here, so the position itself gives it.
        const VN_Vector direction = camera.position * (1 / length(camera.position));
        for (const auto &[size, position] : steps) {
            SCOPED_TRACE(testing::Message() << size << ", view " << i);
            const VN_Vector scaling = {size / 10, size / 10, size / 10}, turn = {1, 0, 0};
            VN_modelSetState(models[0], &scaling, &turn, &position);
            frameSelection(VN_template.views[i]);
            float axes[4][4];
            // The third row of the matrix is the axis that points back to the eye. In the view
            // from the top it must be nearly exact, since a slight tilt would turn the picture
            // about this axis.
            VN_camMat(&camera, axes);
            const VN_Vector back = {axes[2][0], axes[2][1], axes[2][2]};
            EXPECT_LT(length(back - direction), i == 1 ? 1e-9f : 0.001f);
            EXPECT_LT(length(camera.interest - position), std::max(size, 0.02f));
        }
        VN_cameraTransfer(const_cast<VN_Camera *>(&before), &camera);
    }
}

// The vertices share x = 1 and y = 2 and differ only in z, along which the front view looks. Width
// and height are 0 there, and a fov computed from them alone would be 0 as well.
TEST_F(Refresh, FramesALineThatIsSeenFromItsEnd)
{
    auto *mesh = static_cast<VN_Mesh *>(models[0]->definition);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].position = {1, 2, float(i)};
    // The positions were written directly, so what was derived from the square has to be discarded
    // before the framing reads it.
    vn_meshChanged(mesh);
    __VN_Grafport &view = VN_template.views[0];
    const VN_Camera before = *view.camera;
    gl::setvaluator(gl::MOUSEX, view.frame.xmin + 50, 0, 1279);
    gl::setvaluator(gl::MOUSEY, view.frame.ymin + 50, 0, 1023);
    VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/1, /*allViews=*/0);
    EXPECT_GT(view.camera->fov, 0.1f);
    VN_cameraTransfer(const_cast<VN_Camera *>(&before), view.camera);
}
