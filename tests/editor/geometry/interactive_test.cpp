/*
 * Runs geometry commands of the editor as a person would, with clicks and dialog answers that are
 * scripted beforehand, then checks the models, the undo history and what the dialogs displayed. A
 * test queues clicks in one script and dialog actions in another before it calls a command, which
 * takes them while it runs. The first fixture prepares view, buttons and pointer and adopts the
 * models that commands make; the second adds a surface ready to be trimmed. Accepted dialog values
 * and global settings outlast a command, so later steps of a test often build on earlier ones.
 */
#include <gtest/gtest.h>
#include <span>

#include "core/anim/fcurve_types.h"
#include "core/construction/boolean_relation.h"
#include "core/construction/extrusion.h"
#include "core/construction/live_trim.h"
#include "core/construction/model_mesh.h"
#include "core/construction/solid_parts.h"
#include "core/database/reldata.h"
#include "core/deform/lattice.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/mesh/mesh_topology.h"
#include "core/geometry/primitive.h"
#include "core/geometry/trim/composite.h"
#include "core/geometry/trim/trim.h"
#include "core/kinematics/algo_type.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/model_types.h"
#include "core/system/genlist.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "core/system/status_log.h"
#include "core/system/vector_operators.h"
#include "dialogs/alignment.h"
#include "dialogs/animated_boolean_settings.h"
#include "dialogs/boolean.h"
#include "dialogs/cleanup.h"
#include "dialogs/cut_nurbs_curve.h"
#include "dialogs/delete_trim_curves.h"
#include "dialogs/extract_curve.h"
#include "dialogs/extrusion.h"
#include "dialogs/nurbs_curve_information.h"
#include "dialogs/open_close_surface.h"
#include "dialogs/revolution.h"
#include "dialogs/skinning.h"
#include "dialogs/subdivide_nurbs_curve.h"
#include "dialogs/subdivide_surface.h"
#include "dialogs/trim_nurbs_surface.h"
#include "dialogs/zip_direction.h"
#include "dialogs/zip_extents.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/extrude_command.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/geometry/nurbs_command.h"
#include "editor/geometry/nurbs_command/parameter_slider.h"
#include "editor/geometry/revolve_command.h"
#include "editor/geometry/skinning_dialog.h"
#include "editor/geometry/trim/trim_command.h"
#include "editor/geometry/zip_command.h"
#include "editor/ui/status.h"
#include "tests/construction/curve_scene.h"
#include "tests/draw/view_of_curves.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/geometry/scripted_user.h"
#include "tests/editor/view/pointer.h"
#include "tests/editor/view/screen_layout.h"
#include "tests/geometry/sample_mesh.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"
#include "tests/one_command.h"

using namespace dialogs;

// Commands that are used with clicks in views and in dialogs
class Interactive : public CurveScene
{
  protected:
    // Short names for the mouse buttons; SetUp() assigns the same ones to the program, so that
    // scripted clicks are understood.
    enum { LEFT = gl::LEFTMOUSE, MIDDLE = gl::MIDDLEMOUSE, RIGHT = gl::RIGHTMOUSE };

    void SetUp() override
    {
        CurveScene::SetUp();
        user = {};
        user.view = &view;
        VN_buttonLeft = LEFT;
        VN_buttonMiddle = MIDDLE;
        VN_buttonRight = RIGHT;
        person.begin();
        // Puts the pointer at (10, 10), in the middle of the view of 20 by 20 pixels that is set
        // below.
        gl::setvaluator(gl::MOUSEX, 10, 0, VN_xmaxscreen);
        gl::setvaluator(gl::MOUSEY, 10, 0, VN_ymaxscreen);
        view.camera = &camera;
        view.viewport = {0, 19, 0, 19};
        view.grafList = VN_procData->grafIndex;
    }
    void TearDown() override
    {
        // Pointer::under outlives the test and would keep pointing to a node of the scene that is
        // torn down below.
        Pointer::under = nullptr;
        person.end();
        user = {};
        CurveScene::TearDown();
    }

    DialogUser person;
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    // Counts the nodes that hold a model and passes over nodes of other data. Tests compare the
    // count before and after a command to see what it has added.
    size_t nbModels() const
    {
        size_t count = 0;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            count += vn_modelOf(node) != nullptr;
        return count;
    }
    // Takes ownership of the models that a command has added to the scene.
    void ownNew()
    {
        // Sons are passed over, since their root stands for them, and so are models already owned,
        // which would otherwise be entered twice. Models are appended in list order, so
        // models.back() is the new one furthest down the list, or simply the new one if there is
        // just one.
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (__VN_Model *model = vn_modelOf(node);
                model && !model->father && std::find(models.begin(), models.end(), model) == models.end())
                models.push_back(model);
    }

    // Shows the model in the whole view, as dialogs move the pointer anywhere on the screen.
    void showUnderPointer(__VN_Model *model)
    {
        Pointer::under = nodeOf(model);
        view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    }

    VN_Camera camera = vn_pointerCamera();
    __VN_Grafport view = {};
};

TEST_F(Interactive, EdgesAreChainedByMiddleClicks)
{
    // Nine vertices, numbered row by row, and four polygons. An edge between two corners of a
    // polygon splits it, so the count rises by one for each edge: 4 + 2 = 6 after the middle
    // clicks.
    MeshPtr grid = makeGrid(2, 2);
    VN_meshUpdate(grid.get());
    // The pointer is taken before release() hands the mesh to the model, because the checks below
    // still need it.
    auto *mesh = grid.get();
    __VN_Model *model = add("grid", VN_MODELTYPE_MESH, grid.release());
    Pointer::under = nodeOf(model);

    // Connects 0 with 4 and 4 with 8. The last click opens a menu, which another handler must get.
    user.click({{MIDDLE, nullptr, 0}, {MIDDLE, nullptr, 4}, {MIDDLE, nullptr, 4}, {MIDDLE, nullptr, 8}});
    // Cleared first, so that the 1 below shows that the handler left an event for others.
    VN_gotcha = 0;
    VN_Event *event = VN_getEvent();
    VN_doAddEdgToMesh(&event);
    EXPECT_EQ(VN_gotcha, 1);
    EXPECT_EQ(event->type, VN_EVENT_MENU);
    EXPECT_EQ(mesh->nbPolygons, 6);
    EXPECT_TRUE(vn_meshFindEdge(mesh, 4, 8));

    // The left button adds a single edge.
    user.click({{LEFT, nullptr, 1}, {LEFT, nullptr, 5}, {LEFT, nullptr, 7}});
    event = VN_getEvent();
    VN_doAddEdgToMesh(&event);
    EXPECT_EQ(mesh->nbPolygons, 7);
    EXPECT_EQ(VN_getEvent()->type, VN_EVENT_VIEW); // the third click isn't used

    // The edge from 0 to 4 exists already, 2 and 6 are opposite corners of the whole grid, and 1
    // and 3 were parted by the edge from 0 to 4. So the count has to stay at 7.
    for (const auto &[from, to] : {std::pair(0, 4), {2, 6}, {1, 3}}) { // refused, with a word on the reason
        user.click({{LEFT, nullptr, from}, {LEFT, nullptr, to}});
        event = VN_getEvent();
        VN_doAddEdgToMesh(&event);
    }
    EXPECT_EQ(mesh->nbPolygons, 7);
}

TEST_F(Interactive, APolygonIsBuiltVertexByVertex)
{
    MeshPtr grid = makeGrid(1, 1);
    VN_meshUpdate(grid.get());
    auto *mesh = grid.get();
    __VN_Model *model = add("grid", VN_MODELTYPE_MESH, grid.release());
    Pointer::under = nodeOf(model);
    // The grid has the vertices 0 to 3, so this loose one becomes number 4, which the clicks below
    // use.
    VN_addVertexToMesh(mesh, {2, 0, 0}, /*edge=*/-1);

    // First the wrong direction, a repeated vertex and too few vertices, then a valid polygon
    user.click({{LEFT, nullptr, 1},
                {LEFT, nullptr, 3},
                {LEFT, nullptr, 1},
                {MIDDLE},
                {LEFT, nullptr, 4},
                {LEFT, nullptr, 3},
                {MIDDLE}});
    EXPECT_EQ(VN_insertMeshPolygon(VN_getEvent()), 0);
    ASSERT_EQ(mesh->nbPolygons, 2);
    EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);

    // A click beside all vertices closes the polygon with a new one.
    user.click({{LEFT, nullptr, 4}, {LEFT, nullptr, 1}, {LEFT, nullptr, -1}});
    EXPECT_EQ(VN_insertMeshPolygon(VN_getEvent()), 1);
    EXPECT_EQ(mesh->nbPolygons, 3);
    // Four vertices of the grid, the loose one and the one made by the last click. The function
    // returns 1 here, whereas it returned 0 for the polygon that the middle button had closed.
    EXPECT_EQ(mesh->nbVertices, 6);
    EXPECT_EQ(VN_validMesh(mesh, /*verbose=*/1), 1);
}

TEST_F(Interactive, TheCleanupRemembersWhatWasAccepted)
{
    using enum dialogs::cleanup::Item;
    // Two triangles with two pairs of close vertices: 1 and 3 as well as 2 and 5 lie 0.1 apart. A
    // distance of 0.2 merges both pairs, which turns 6 vertices into 4.
    MeshPtr mesh = makeMesh({{0, 0, 0}, {5, 0, 0}, {0, 5, 0}, {5, 0.1f, 0}, {5, 5, 0}, {0, 5.1f, 0}},
                            {{0, 1, 2}, {3, 4, 5}});
    VN_meshUpdate(mesh.get());
    person.dialogs = {{DialogUser::typed(DISTANCE, "0.2"), {COMPARE_ALL}, {CANCEL}},
                      {DialogUser::typed(DISTANCE, "0.2"), {COMPARE_ALL}, {OK}},
                      {{OK}}};
    // The input is the same as in the second dialog, but it is cancelled, so the mesh must keep
    // all its vertices.
    EXPECT_EQ(VN_dialogMeshCleanup(mesh.get()), 0);
    EXPECT_EQ(mesh->nbVertices, 6);
    EXPECT_EQ(VN_dialogMeshCleanup(mesh.get()), 1);
    EXPECT_EQ(mesh->nbVertices, 4);
    // Without a mesh the dialog still opens with its settings, which must be those accepted
    // before.
    EXPECT_EQ(VN_dialogMeshCleanup(nullptr), 1);
    EXPECT_EQ(person.seen.back()[MERGE_VERTICES], "1");
    EXPECT_EQ(person.seen.back()[DISTANCE].substr(0, 4), "0.20");
}

TEST_F(Interactive, SurfacesAreZippedAsFarAsTheyGo)
{
    using enum dialogs::zip_extents::Item;
    // Six by five points, of which the second index runs fastest: number 10 is (2, 0), since 10 =
    // 2 * 5 + 0.
    const PatchKind sheet = {VN_SPLINETYPE_BSPLINE, VN_SPLINETYPE_BSPLINE, 6, 5, false, false};
    __VN_Model *support = add("a", VN_MODELTYPE_PATCH, makePatch(sheet).release());
    __VN_Model *zipped = add("b", VN_MODELTYPE_PATCH, makePatch(sheet).release());
    lift(support, 4);
    const Points before = pointsOf(zipped);
    // Points with second index 0 and a first index in the given range have to lie on the support,
    // the others where they were. pointsOf() leaves out the placement of a model, so the 4 by
    // which the support was lifted is added here.
    const auto expectRows = [&](int first, int last) {
        const Points now = pointsOf(zipped), below = pointsOf(support);
        for (int i = 0; i < 30; ++i) {
            const bool moved = i % 5 == 0 && i / 5 >= first && i / 5 <= last;
            EXPECT_NEAR(now[size_t(i)].z, moved ? below[size_t(i)].z + 4 : before[size_t(i)].z, 1e-5f) << i;
        }
    };

    // Point (2, 0) is joined with (2, 0). The second direction chosen makes rows of constant u. The zip goes 2 rows
    // back and 3 forwards, though a larger number is typed.
    const std::vector<UserScript::Click> clicks = {
        {LEFT, nodeOf(support), 10}, {LEFT, nodeOf(support), 3}, {LEFT, nodeOf(zipped), 10}};
    // The direction is asked for once for each surface, so this answer is queued twice, in front
    // of the dialog for the extents. The second click hits the first surface again, yet the points
    // 10 of both surfaces are joined.
    const std::deque<DialogUser::Action> direction = {{zip_direction::COLUMNS}, {zip_direction::OK}};
    user.click(clicks);
    person.dialogs = {direction,
                      direction,
                      {DialogUser::typed(ROWS_BEFORE, "2"), DialogUser::typed(ROWS_AFTER, "77"), {CANCEL}}};
    vn_patchZip(nullptr);
    // The rows end at 5, so the range from 9 to 9 stands for no moved point at all.
    expectRows(9, 9); // cancelled
    user.click(clicks);
    person.dialogs = {direction,
                      direction,
                      {DialogUser::typed(ROWS_BEFORE, "1"), DialogUser::typed(ROWS_AFTER, "77"), {OK}}};
    vn_patchZip(nullptr);
    // One row back from row 2 is row 1. Of the 77 rows typed, 3 are left, because 2 + 3 = 5 is the
    // last row.
    expectRows(1, 5);
    EXPECT_EQ(person.seen.back()[ROWS_AFTER], "3");
}

TEST_F(Interactive, DialogsOfNurbsLetTheViewsFollow)
{
    const FourViews views;
    for (__VN_Grafport &each : std::span(VN_template.views, 4))
        each.grafList = VN_procData->grafIndex;
    // Draws everything that is due, so that the recorded calls contain nothing but what
    // vn_refreshUnderDialog() has asked for.
    vn_refreshContents();
    vn_refreshNow();
    const std::vector<std::string> calls = gl::record([] {
        vn_refreshUnderDialog();
        vn_refreshNow(); // draws only what was asked for
    });
    EXPECT_EQ(std::ranges::count(calls, "clear()"), 4) << "one for each view";
}

// The row through the clicked point is marked while the dialog asks for its direction.
TEST_F(Interactive, NurbsSurfacesAreZippedAlongTheMarkedRows)
{
    __VN_Model *surfaces[2];
    for (__VN_Model *&each : surfaces)
        each = add("sheet", VN_MODELTYPE_NURBS_SURFACE, makeSurface({4, 6, 0, {}}, {3, 5, 0, {}}).release());
    lift(surfaces[0], 4);
    // Puts the marks of both surfaces into words, such as "row 1 column 3 ", with "none " for a
    // surface without a mark.
    const auto marked = [&] {
        std::string rows;
        for (const __VN_Model *each : surfaces) {
            const auto *srf = static_cast<VN_NurbsSrf *>(each->definition);
            rows += !srf->showPickedRow  ? "none "
                    : srf->pickDirection ? "column " + std::to_string(srf->pickedRow) + " "
                                         : "row " + std::to_string(srf->pickedRow) + " ";
        }
        return rows;
    };
    const Points before = pointsOf(surfaces[1]);
    // With 5 points in the second direction, point 8 is (1, 3) on both surfaces.
    user.click({{LEFT, nodeOf(surfaces[0]), 8}, {LEFT, nodeOf(surfaces[1]), 8}});
    person.inViews = marked;
    person.dialogs = {{{zip_direction::COLUMNS}, {zip_direction::OK}},
                      {{zip_direction::ROWS}, {zip_direction::COLUMNS}, {zip_direction::OK}},
                      {DialogUser::typed(zip_extents::ROWS_AFTER, "1"), {zip_extents::OK}}};
    vn_patchZip(nullptr);
    // The marks belong to the dialogs and must be gone with them.
    EXPECT_EQ(marked(), "none none ");
    const Points now = pointsOf(surfaces[1]), above = pointsOf(surfaces[0]);
    std::string moved;
    for (size_t i = 0; i < now.size(); ++i)
        if (length(now[i] - before[i]) > 1e-4f) {
            moved += std::to_string(i) + " ";
            EXPECT_NEAR(now[i].z, above[i].z + 4, 1e-4f) << i;
        }
    // The second dialog chose rows first and columns last, and the last choice counts. From (1, 3)
    // it leads on to (1, 4), so one row after the clicked point adds number 9.
    EXPECT_EQ(moved, "8 9 ");
}

TEST_F(Interactive, ACurveIsRefinedOnTrial)
{
    using enum dialogs::subdivide_nurbs_curve::Item;
    __VN_Model *model = addNurbs({{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {6, 1, 0}});
    const auto count = [&] { return static_cast<__VN_NurbsCrv *>(model->definition)->dir.noPoints; };
    // The first dialog inserts twice and is cancelled, which has to bring back the 5 points. The
    // second one inserts once with continuity 1, which takes two points and makes 7.
    person.dialogs = {
        {DialogUser::typed(PARAMETER, "0.5"), {APPLY}, DialogUser::typed(CONTINUITY, "0"), {APPLY}, {CANCEL}},
        {DialogUser::typed(PARAMETER, "0.5"), DialogUser::typed(CONTINUITY, "1"), {APPLY}, {OK}}};
    VN_nurbsSubdivision(model);
    EXPECT_EQ(count(), 5);
    VN_nurbsSubdivision(model);
    EXPECT_EQ(count(), 7);
    EXPECT_EQ(person.seen.back()[LABEL], "C1");
    EXPECT_EQ(static_cast<__VN_NurbsCrv *>(model->definition)->highlighted, 0);
}

// In each direction and mode offered, and back again
TEST_F(Interactive, NurbsAreClosedAsTheUserChooses)
{
    using enum dialogs::open_close_surface::Item;
    __VN_Model *model = addNurbs({{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {6, 1, 0}, {7, 0, 0}});
    const auto curve = [&] { return static_cast<__VN_NurbsCrv *>(model->definition); };
    // Kept to show that CANCEL undoes the trial: choosing a mode closes the curve while the dialog
    // is open and may move its points.
    const Points before = pointsOf(model);
    person.dialogs = {{{MODES + 1}, {MODES + 2}, {CANCEL}}};
    EXPECT_EQ(VN_dialogNurbsCrvClose(model), 0);
    EXPECT_FALSE(curve()->dir.closed);
    EXPECT_EQ(length(pointsOf(model)[3] - before[3]), 0);
    for (int mode = 0; mode < 3; ++mode) {
        // The same answer closes an open curve and opens a closed one, so each mode leaves the
        // curve open for the next.
        for (const int closed : {1, 0}) {
            person.dialogs = {{{MODES + mode}, {OK}}};
            EXPECT_EQ(VN_dialogNurbsCrvClose(model), 1);
            EXPECT_EQ(curve()->dir.closed, closed) << mode;
            EXPECT_EQ(curve()->curveDraw, 1 << mode);
        }
    }

    __VN_Model *surface =
        add("surface", VN_MODELTYPE_NURBS_SURFACE, makeSurface({4, 7, 0, {}}, {3, 6, 0, {}}).release());
    // Accepts the dialog once and returns whether the surface is then closed in U and in V.
    // Closing may change the number of points in a direction, and the total has to remain the
    // product of both.
    const auto closed = [&](int mode, int direction) {
        person.dialogs = {{{DIRECTIONS + direction}, {MODES + mode}, {OK}}};
        EXPECT_EQ(VN_dialogNurbsSrfClose(surface), 1);
        const auto *srf = static_cast<VN_NurbsSrf *>(surface->definition);
        EXPECT_EQ(srf->noPoints, srf->uDir.noPoints * srf->vDir.noPoints);
        return std::make_pair(srf->uDir.closed != 0, srf->vDir.closed != 0);
    };
    // Direction 0 switches U, 1 switches V and 2 switches both. From an open surface this leads to
    // closed in U, closed in both and open again, so each mode starts in the same state.
    for (int mode = 0; mode < 3; ++mode) {
        EXPECT_EQ(closed(mode, 0), std::make_pair(true, false)) << mode;
        EXPECT_EQ(closed(mode, 1), std::make_pair(true, true)) << mode;
        EXPECT_EQ(closed(mode, 2), std::make_pair(false, false)) << mode;
    }

    // The program says in which direction there are too few points.
    for (const auto &[u, v] : {std::pair(5, 6), std::pair(6, 5)}) {
        surface =
            add("small", VN_MODELTYPE_NURBS_SURFACE, makeSurface({4, u, 1, {}}, {4, v, 1, {}}).release());
        person.dialogs = {{{CANCEL}}};
        EXPECT_EQ(VN_dialogNurbsSrfClose(surface), 0);
    }
}

TEST_F(Interactive, RowsAreAddedOnTrial)
{
    using enum dialogs::subdivide_surface::Item;
    __VN_Model *model =
        add("surface", VN_MODELTYPE_NURBS_SURFACE, makeSurface({4, 6, 0, {}}, {3, 5, 0, {}}).release());
    const auto size = [&] {
        const auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
        return std::make_pair(srf->uDir.noPoints, srf->vDir.noPoints);
    };
    using User = DialogUser;
    person.inViews = [&] {
        const auto *srf = static_cast<VN_NurbsSrf *>(model->definition);
        return "line " + std::to_string(srf->pickDirection) + " at U " + std::to_string(srf->pickU) + ", V " +
               std::to_string(srf->pickV);
    };
    // Rows that were inserted on trial must vanish with CANCEL, which leaves 6 by 5 points.
    person.dialogs = {{{ACROSS_BOTH}, {INSERT}, {CANCEL}}};
    VN_nurbsSrfAddRowCol(model, /*hit=*/0, /*atPick=*/0);
    EXPECT_EQ(size(), std::make_pair(6, 5));
    EXPECT_EQ(person.seen.back()[CONTINUITY], "2");
    person.dialogs = {{User::typed(CONTINUITY, "1"),
                       {ACROSS_BOTH},
                       User::typed(U, "0.7"),
                       User::typed(V, "0.7"),
                       {INSERT},
                       {DONE}}};
    VN_nurbsSrfAddRowCol(model, /*hit=*/0, /*atPick=*/0);
    // A line of continuity c takes order - 1 - c rows. With c = 1 this is 4 - 1 - 1 = 2 in U and 3
    // - 1 - 1 = 1 in V.
    EXPECT_EQ(size(), std::make_pair(6 + 2, 5 + 1));
    person.dialogs = {{{ACROSS_V}, User::typed(V, "0.3"), {INSERT}, {DONE}}};
    VN_nurbsSrfAddRowCol(model, /*hit=*/0, /*atPick=*/1);
    // ACROSS_V adds to V alone, from 6 to 7, and U keeps its 8.
    EXPECT_EQ(size(), std::make_pair(8, 7));
    EXPECT_EQ(static_cast<VN_NurbsSrf *>(model->definition)->highlighted, 0);
}

// Along an axis and along a path, live and not
TEST_F(Interactive, SelectedContoursAreExtruded)
{
    using enum dialogs::extrusion::Item;
    using User = DialogUser;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}, /*closed=*/true);
    __VN_Model *path = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 0, 5}, {0, 0, 10}});
    __VN_GrafNode *node = nodeOf(curve);
    // Extrudes whatever node points to at the time of the call, as it is captured by reference.
    // The new model is adopted at once, which makes it models.back(); null means that the command
    // wasn't carried out.
    const auto run = [&](std::deque<User::Action> actions) {
        VN_graflistUnselectAll(list);
        node->selected = VN_SELECTED_NODE;
        person.dialogs = {std::move(actions)};
        const int done = vn_extrusion();
        ownNew();
        return done ? models.back() : nullptr;
    };
    EXPECT_EQ(run({{PATCH}, {CANCEL}}), nullptr);
    VN_glbManip.modellingRelation = 1;
    __VN_Model *solid = run({User::typed(STEPS, "-2"), User::typed(DEPTH, "3"), {OK}});
    ASSERT_EQ(solid->type, VN_MODELTYPE_MESH);
    // The -2 steps count as 2. Each of the 3 sides of the contour gives 2 polygons, and the first
    // 2 are the caps at both ends.
    EXPECT_EQ(static_cast<VN_Mesh *>(solid->definition)->nbPolygons, 2 + 2 * 3);
    // The extrusion is live, so evaluating the scene must make it anew from the moved contour. The
    // contour is 7 higher and the depth of 3 comes on top, which gives 10.
    lift(curve, 7);
    at(1);
    float top = 0;
    for (const VN_Vector &point : pointsOf(solid))
        top = std::max(top, std::fabs(point.z));
    EXPECT_FLOAT_EQ(top, 10) << "it follows its contour";
    // The extrusions from here on are plain models that don't depend on their contours.
    VN_glbManip.modellingRelation = 0;

    // The click for the path is queued before the command, which asks for a curve once PATH is
    // chosen. The path fills the whole view, so the click hits it wherever the dialog has left the
    // pointer.
    showUnderPointer(path);
    user.click({{LEFT}});
    solid = run({{PATCH}, {PATH}, {OK}});
    EXPECT_EQ(person.seen.back()[DEPTH].substr(0, 3), "3.0");
    EXPECT_STRNE(VN_currentLeftmouse, "Pick curve") << "no click is awaited any more";
    ASSERT_TRUE(solid);
    EXPECT_NE(solid->type, VN_MODELTYPE_MESH);

    node = nodeOf(addNurbs({{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}}));
    solid = run({{Z}, {DEGREES + 1}, {OK}});
    ASSERT_EQ(solid->type, VN_MODELTYPE_NURBS_SURFACE);
    const auto *surface = static_cast<const VN_NurbsSrf *>(solid->definition);
    EXPECT_EQ(std::pair(surface->uDir.order, surface->vDir.order), std::pair(4, 3));

    // What is disabled for polygons must be enabled again for a contour.
    node = nodeOf(add("cube", VN_MODELTYPE_MESH, makeBox().release()));
    VN_glbManip.target = VN_MANIP_POL;
    EXPECT_EQ(run({{CANCEL}}), nullptr);
    VN_glbManip.target = VN_MANIP_OBJ;
    node = nodeOf(curve);
    solid = run({{MESH}, {AXES}, User::typed(DEPTH, "3"), {OK}});
    ASSERT_EQ(solid->type, VN_MODELTYPE_MESH);
    for (const VN_Vector &point : pointsOf(solid))
        EXPECT_GE(point.x, -3.001f);
    EXPECT_EQ(person.seen.back()[AXES], "1");

    // A b-spline with three keys shows nothing.
    node = nodeOf(addSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {1, 2, 0}, {3, 2, 0}}));
    // run() returns the last owned model whenever the command reports success, even if nothing was
    // added, so the models are counted here instead.
    const size_t before = nbModels();
    run({{PATCH}, {OK}});
    EXPECT_EQ(nbModels(), before);
}

TEST_F(Interactive, SelectedContoursAreRevolved)
{
    using enum dialogs::revolution::Item;
    using User = DialogUser;
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, {{1, 0, 0}, {2, 1, 0}, {1, 2, 0}});
    // Returns how many models the command has added. The count is taken before anything is run,
    // and new models are adopted so that models.back() is one of them.
    const auto run = [&](std::deque<User::Action> actions) {
        const size_t before = nbModels();
        VN_graflistUnselectAll(list);
        nodeOf(curve)->selected = VN_SELECTED_NODE;
        person.dialogs = {std::move(actions)};
        vn_revolution();
        ownNew();
        return nbModels() - before;
    };
    EXPECT_EQ(run({User::typed(STEPS, "5"), {CAPS}, {AXES}, {CANCEL}}), 0u);
    EXPECT_EQ(run({{OK}}), 1u);
    EXPECT_EQ(person.seen.back()[ANGLE].substr(0, 5), "360.0");
    // The cancelled 5 steps and caps must be forgotten. The contour has two sides, which are
    // turned in 8 steps, so there are 16 polygons and no caps.
    EXPECT_EQ(static_cast<VN_Mesh *>(models.back()->definition)->nbPolygons, 8 * 2);
    EXPECT_EQ(run({User::typed(STEPS, "2"), {OK}}), 0u) << "no full turn in two steps";
    VN_graflistSetMultiSelection(list, /*on=*/1);
    // The new axis is a model of its own, so a patch and an axis are added. With multiple
    // selection switched on, the contour could otherwise stay selected beside the result.
    EXPECT_EQ(run({User::typed(ANGLE, "90"), {PATCH}, {NEW_AXIS}, {OK}}), 2u);
    EXPECT_EQ(VN_graflistCountSelected(list, nullptr), 1) << "without its contour and axis";
    EXPECT_EQ(run({{MESH}, User::typed(STEPS, "3"), {Y}, {OK}}), 1u);
    // Two sides of the contour in three steps.
    EXPECT_EQ(static_cast<VN_Mesh *>(models.back()->definition)->nbPolygons, 3 * 2);
}

// For each contour, a command must either make something visible or say why it can't.
TEST_F(Interactive, NoContourIsTurnedDownInSilence)
{
    using enum dialogs::revolution::Item;
    const struct {
        const char *name;
        void (*command)();
        std::deque<DialogUser::Action> dialog;
    } commands[] = {
        {"extruded mesh", [] { vn_extrusion(); }, {{extrusion::MESH}, {extrusion::Z}, {extrusion::OK}}},
        {"extruded patch", [] { vn_extrusion(); }, {{extrusion::PATCH}, {extrusion::Z}, {extrusion::OK}}},
        {"revolved mesh", vn_revolution, {{MESH}, {OK}}},
        {"revolved patch", vn_revolution, {{PATCH}, {OK}}},
    };
    // Messages go into a file, whose write position tells later on whether a command has said
    // something.
    VN_statusInitPath();
    VN_statusOpenFile();
    FILE *log = VN_getStatusFile();
    ASSERT_TRUE(log);
    // The first one to four of these keys make the contours, so that some have too few points to
    // be shown at all.
    const Points keys = {{1, 0, 0}, {3, 1, 0}, {3, 2, 0}, {1, 2, 0}};
    for (const VN_SplineType type :
         {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_BSPLINE})
        for (const bool closed : {false, true})
            for (int count = 1; count <= 4; ++count)
                for (const auto &[name, command, dialog] : commands) {
                    SCOPED_TRACE(std::string(name) + " of " + VN_splName[type] + ", closed " +
                                 std::to_string(closed) + ", keys " + std::to_string(count));
                    __VN_Model *curve = addSpline(type, Points(keys.begin(), keys.begin() + count), closed);
                    VN_graflistUnselectAll(list);
                    nodeOf(curve)->selected = VN_SELECTED_NODE;
                    // Counted after the contour was added, so that a difference can come from the
                    // command alone.
                    const size_t before = nbModels();
                    person.dialogs = {dialog};
                    const long told = ftell(log);
                    command();
                    // A command that turns down the contour may not have opened its dialog. An
                    // answer left over would then be given to the next one.
                    person.dialogs.clear();
                    ownNew();
                    // Without a new model the log must have grown. With one, the geometry is
                    // examined below, as a model that shows nothing would be a silent refusal too.
                    if (nbModels() == before) {
                        EXPECT_GT(ftell(log), told);
                        continue;
                    }
                    bool isSeen = false;
                    // The result may be a group whose geometry belongs to its sons, so the whole
                    // branch is searched. One part with a polygon is enough.
                    for (__VN_Model *part = models.back(); part; part = VN_modelNextSon(models.back(), part))
                        if (part->definition) {
                            const vn_MeshPtr shown(VN_modelConvertToMesh(part));
                            isSeen |= shown && shown->nbPolygons > 0;
                        }
                    EXPECT_TRUE(isSeen);
                }
    VN_statusDeleteFile();
    vn_statusCloseFile();
}

TEST_F(Interactive, EachCutGoesThroughTheFirstPieceOfTheLastOne)
{
    using enum dialogs::extract_curve::Item;
    __VN_Model *curve = addNurbs({{0, 0, 0}, {1, 2, 0}, {3, 2, 0}, {4, 0, 0}, {6, 1, 0}});
    const size_t before = nbModels();
    // Three cuts: where sample 3 lies, at parameter 0, which is an end, and at 0.25. Two of them
    // take effect and add two pieces each, which makes the 4 below.
    person.dialogs = {{{cut_nurbs_curve::CUT},
                       DialogUser::typed(cut_nurbs_curve::PARAMETER, "0"),
                       {cut_nurbs_curve::CUT},
                       DialogUser::typed(cut_nurbs_curve::PARAMETER, "0.25"),
                       {cut_nurbs_curve::CUT},
                       {cut_nurbs_curve::EXIT}}};
    VN_nurbsCrvCut(curve, /*sample=*/3);
    EXPECT_EQ(nbModels(), before + 4); // the cut at the end has no effect
    ownNew();

    __VN_Model *surface =
        add("surface", VN_MODELTYPE_NURBS_SURFACE, makeSurface({4, 6, 0, {}}, {3, 5, 0, {}}).release());
    person.dialogs = {{{IN_V}, {APPLY}, {IN_U}, {APPLY}, {EXIT}},
                      {{IN_V}, {APPLY}, {DRAWN_CURVE}, {APPLY}, {EXIT}}};
    VN_nurbsSrfExtract(surface, VN_SURFACE_CUT, /*sample=*/0);
    // The 5 are the four pieces of the curve and the surface itself. The cut along V and the one
    // along U then add two pieces each.
    EXPECT_EQ(nbModels(), before + 5 + 4);
    ownNew();
    VN_nurbsSrfExtract(surface, VN_SURFACE_EXTRACT,
                       /*sample=*/0); // no curve is drawn on it: lines of constant v, twice
    EXPECT_EQ(nbModels(), before + 5 + 4 + 2);
    ownNew();
}

// The model is 8 above its father, whose lattice deforms the whole branch. It is either selected or clicked.
TEST_F(Interactive, ABooleanBelowALatticeCutsWhereTheModelIsSeen)
{
    using enum dialogs::boolean::Item;
    const VN_Vector one = {1, 1, 1}, none = {}, up = {0, 8, 0}, down = {0, -8, 0};
    for (const bool isClicked : {false, true}) {
        SCOPED_TRACE(isClicked ? "clicked" : "selected");
        // The beam spans 4 to 6 in X and -1 to 1 across, the block -5 to 5 in all directions. They
        // share a box from 4 to 5 in X, which has 8 corners.
        VN_Mesh *beam = VN_meshCube({6, 1, 1}, {4, -1, -1});
        VN_Mesh *block = VN_meshCube({5, 5, 5}, {-5, -5, -5}); // lies under the pointer
        __VN_Model *father = newModel("father"), *son = newModel("son", father);
        VN_modelAddDefinition(son, VN_MODELTYPE_MESH, isClicked ? block : beam);
        VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The heights -8 and 8 cancel out, so the son is seen at height 0. If one of them were
        // ignored, the models would be 8 apart and have nothing in common: the block would begin
        // at 8 - 5 = 3, above the beam's 1.
        VN_modelSetState(father, &one, &none, &down);
        VN_modelSetState(son, &one, &none, &up);
        const int cells[] = {1, 1, 1};
        const VN_LatInterp linear[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
        vn_modelPutIntoLattice(father, /*branch=*/true,
                               vn_latticeAround(father, /*branch=*/true, cells, linear));
        VN_modelUpdateDependency(father, nullptr);
        // The son must hang on the lattice of its father by now, or the test would try an ordinary
        // boolean.
        ASSERT_EQ(son->latdep, father);

        __VN_Model *other = add("other", VN_MODELTYPE_MESH, isClicked ? beam : block);
        VN_clearSelection(nullptr);
        VN_selectGrafnode(list, nodeOf(isClicked ? other : son), VN_ONLY_NODE);
        showUnderPointer(isClicked ? son : other);
        user.click({{LEFT}});
        person.dialogs = {{{INTERSECTION}, {OK}}}; // what both have in common
        VN_Event *event = nullptr;
        ASSERT_EQ(VN_booleanPerform(&event), 1);
        ownNew();
        const __VN_Model *made = models.back();
        ASSERT_EQ(pointsOf(made).size(), 8u);
        for (VN_Vector point : pointsOf(made)) {
            VN_vectorMultiplyMatrix(&point, made->gmat, &point, /*count=*/1);
            // The corners have X at 4 or 5, which is 4.5 with a deviation of 0.5, and a height of
            // 1 or -1. They are compared in the scene, after the matrix of the new model was
            // applied.
            EXPECT_NEAR(point.x, 4.5f, 0.501f);
            EXPECT_NEAR(std::abs(point.y), 1, 1e-3f);
        }
    }
}

TEST_F(Interactive, ABooleanIsMadeWithTheModelThatIsShown)
{
    using enum dialogs::boolean::Item;
    __VN_Model *first = add("first", VN_MODELTYPE_MESH, VN_meshCube({6, 1, 1}, {4, -1, -1}));
    __VN_Model *second = add("second", VN_MODELTYPE_MESH, VN_meshCube({5, 5, 5}, {-5, -5, -5}));
    static_cast<VN_Mesh *>(first->definition)->creaseAngle = 30; // the other one has 60
    VN_selectGrafnode(list, nodeOf(first), VN_ONLY_NODE);
    showUnderPointer(second);
    user.click({{LEFT}});
    person.dialogs = {{{INTERSECTION}, {OK}}}; // what both have in common
    VN_Event *event = nullptr;
    EXPECT_EQ(VN_booleanPerform(&event), 1);
    // Both operands stay in the scene beside the result.
    EXPECT_EQ(nbModels(), 3u);
    ownNew();
    float volume = 0, surface;
    VN_meshComputesVolumeSurface(static_cast<VN_Mesh *>(models.back()->definition), &volume, &surface);
    // The common box measures 1 * 2 * 2.
    EXPECT_NEAR(volume, 4, 1e-4f);
    // The mean of 30 and 60.
    EXPECT_EQ(static_cast<VN_Mesh *>(models.back()->definition)->creaseAngle, 45);

    // Another kind of event ends the command and is left for the module.
    user.click({});
    person.dialogs = {{{OK}}};
    // No click is queued, so the next event is of another kind. VN_gotcha is cleared to make it
    // visible that the command hands this event on, returns 0 and makes no model.
    VN_gotcha = 0;
    EXPECT_EQ(VN_booleanPerform(&event), 0);
    EXPECT_EQ(VN_gotcha, 1);
    EXPECT_EQ(nbModels(), 3u);
}

// Polygons away from the cut must stay whole, because the shading of round bodies depends on them. Here, the tip of a
// large octahedron cuts a pit into one of the 64 triangles of a drum's lid. A raised vertex makes two sides of the drum
// uneven.
TEST_F(Interactive, ABooleanLeavesPolygonsAwayFromTheCut)
{
    using enum dialogs::boolean::Item;
    VN_Mesh *mesh = VN_meshCylinder(1, 10, 64, 1, 1);
    // Taken from the whole drum, for the comparison at the end: a polygon split anywhere else
    // would raise the count beyond the 4 that the pit adds.
    const int before = mesh->nbPolygons;
    mesh->vertices[43].position.y += 0.2f;
    for (VN_Vertex &vertex : std::span(mesh->vertices, size_t(mesh->nbVertices)))
        vertex.position += VN_Vector{-8, -5.3f, -0.39f};
    vn_meshFreeLinks(mesh);
    VN_meshUpdate(mesh);
    __VN_Model *drum = add("drum", VN_MODELTYPE_MESH, mesh);
    __VN_Model *tip = add("tip", VN_MODELTYPE_MESH, VN_meshOctahedron(5));
    VN_selectGrafnode(list, nodeOf(drum), VN_ONLY_NODE);
    showUnderPointer(tip);
    user.click({{LEFT}});
    // OPERATIONS + 2 is the difference, which the live boolean below names as
    // VN_BOOLEAN_DIFFERENCE. Both ways have to give the same number of polygons.
    person.dialogs = {{{OPERATIONS + 2}, {OK}}};
    VN_Event *event = nullptr;
    ASSERT_EQ(VN_booleanPerform(&event), 1);
    ownNew();
    const __VN_Model *made = models.back();

    VN_RelAnimBoolData *data = VN_animBoolAllocate();
    data->operation = VN_BOOLEAN_DIFFERENCE;
    const __VN_Model *live = vn_modelMakeBoolean(drum, tip, data);
    ownNew();
    at(1);
    for (const __VN_Model *each : {made, live})
        EXPECT_EQ(static_cast<const VN_Mesh *>(each->definition)->nbPolygons, before + 4) << each->name;
}

TEST_F(Interactive, AMaterialCoversAllOfABooleanOfPlainModels)
{
    using enum dialogs::boolean::Item;
    __VN_Model *beam = add("beam", VN_MODELTYPE_MESH, VN_meshCube({6, 1, 1}, {4, -1, -1}));
    __VN_Model *block = add("block", VN_MODELTYPE_MESH, VN_meshCube({5, 5, 5}, {-5, -5, -5}));
    VN_selectGrafnode(list, nodeOf(beam), VN_ONLY_NODE);
    showUnderPointer(block);
    user.click({{LEFT}});
    person.dialogs = {{{OPERATIONS + 2}, {MATERIALS + int(VN_BOOLEAN_MATERIAL_RESPECTIVE)}, {OK}}};
    VN_Event *event = nullptr;
    ASSERT_EQ(VN_booleanPerform(&event), 1);
    ownNew();
    __VN_Model *made = models.back();
    // The operands have no materials, so the result has none either. Its polygons must still carry
    // number 0 throughout, so that a material assigned later covers all of them and not just those
    // from one operand.
    EXPECT_EQ(made->nbMtrl, 0);
    const auto *mesh = static_cast<const VN_Mesh *>(made->definition);
    for (const VN_Polygon &polygon : std::span(mesh->polygons, size_t(mesh->nbPolygons)))
        EXPECT_EQ(polygon.material, 0) << "the first material covers it";
}

// A live boolean is made of the selected model and a visible one. Then its settings are changed, and those of booleans
// based on it.
TEST_F(Interactive, ABooleanFollowsItsSettings)
{
    using enum dialogs::animated_boolean_settings::Item;
    __VN_Model *first = add("first", VN_MODELTYPE_MESH, VN_meshCube({6, 1, 1}, {4, -1, -1}));
    __VN_Model *second = add("second", VN_MODELTYPE_MESH, VN_meshCube({5, 5, 5}, {-5, -5, -5}));
    VN_selectGrafnode(list, nodeOf(first), VN_ONLY_NODE);
    // The dialog is gone through and left with CANCEL, so 0 is returned and no boolean is made.
    person.dialogs = {DialogUser::eachControl(DIALOG, CANCEL)};
    EXPECT_EQ(VN_dialogAnimBoolean(), 0);
    showUnderPointer(second);
    user.click({{LEFT}});
    person.dialogs = {{{INTERSECTION}, {OK}}};
    // Several nodes may be selected from now on, so the command itself has to deselect the
    // operands to leave the result alone selected.
    VN_graflistSetMultiSelection(list, /*on=*/1);
    EXPECT_EQ(VN_dialogAnimBoolean(), 1);
    EXPECT_EQ(VN_graflistCountSelected(list, nullptr), 1) << "without what it is made of";
    ownNew();
    // Evaluates the scene before it measures, because the mesh of a live boolean is derived from
    // its operands and settings.
    const auto volume = [&] {
        at(1);
        float size = 0, surface;
        VN_meshComputesVolumeSurface(static_cast<VN_Mesh *>(models.back()->definition), &size, &surface);
        return size;
    };
    EXPECT_NEAR(volume(), 4, 1e-4f);

    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, nodeOf(models.back()), VN_ONLY_NODE);
    // The same change is cancelled first, which must leave the volume at 4, and then accepted. It
    // gives the union: 1000 for the block, 8 for the beam, less the 4 they share.
    person.dialogs = {{{OPERATIONS}, {CANCEL}}, {{OPERATIONS}, {OK}}};
    EXPECT_EQ(VN_dialogInfoAnimBoolean(), 0);
    EXPECT_NEAR(volume(), 4, 1e-4f);
    EXPECT_EQ(VN_dialogInfoAnimBoolean(), 1);
    EXPECT_EQ(person.seen.back()[FIRST], first->name);
    EXPECT_EQ(person.seen.back()[SECOND], second->name);
    EXPECT_NEAR(volume(), 1004, 1e-2f);
}

TEST_F(Interactive, SidesMeetOnTheAxesThatAreOn)
{
    using enum dialogs::alignment::Item;
    __VN_Model *moved = add("moved", VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    __VN_Model *reference = add("reference", VN_MODELTYPE_MESH, VN_meshCube({7, 7, 7}, {-5, -5, -5}));
    __VN_Model *curve = addSpline(VN_SPLINETYPE_LINEAR, {{1, 0, 0}, {3, 0, 0}, {3, 2, 0}}, /*closed=*/true);
    __VN_ExtrusionData *data = VN_extrusionDataAllocate();
    __VN_Model *solid = nullptr;
    std::string why;
    ASSERT_TRUE(vn_extrudeModel(curve, nullptr, &solid, *data, &why));
    VN_edModelSetExtrusion(addMade(solid), curve, nullptr, data);
    at(0);
    // Lets the three models be selected together.
    list->multiSelect = 1;
    for (__VN_Model *model : {moved, curve, solid})
        VN_selectGrafnode(list, nodeOf(model), VN_ONLY_NODE);
    showUnderPointer(reference);
    user.click({{LEFT}});
    person.dialogs = {{{X},
                       {X_MAXIMUM},
                       {Z},
                       {Z_REFERENCE_CENTRE},
                       {OK}}}; // the largest X at the smallest, the smallest Z at the centre
    EXPECT_EQ(vn_dialogAlignment(), 1);
    // The reference spans -5 to 7. The cube reaches 1 beyond its origin, so its largest X comes to
    // -5 with the origin at -5 - 1 = -6. Y isn't switched on and stays. The smallest Z meets the
    // centre at 1, which puts the origin at 1 + 1 = 2.
    EXPECT_NEAR(moved->gmat[3][0], -6, 1e-4f);
    EXPECT_NEAR(moved->gmat[3][1], 0, 1e-4f);
    EXPECT_NEAR(moved->gmat[3][2], 2, 1e-4f);

    at(1); // makes the solid anew from its curve
    // The curve reaches to X = 3 and is thus moved by -8. The solid is selected too but made from
    // the curve; if it were shifted once more on its own, it would miss the -5.
    for (const __VN_Model *model : {curve, solid}) {
        float most = -99;
        for (const VN_Vector &point : pointsOf(model))
            most = std::max(most, point.x + model->gmat[3][0]);
        EXPECT_NEAR(most, -5, 1e-4f) << model->name;
    }
}

// A tree whose crown reaches from 1 to 3. Its instance is upside down and half as large.
TEST_F(Interactive, ATreeAndItsInstanceStandOnWhatIsSeen)
{
    using enum dialogs::alignment::Item;
    __VN_Model *tree = newModel("tree");
    add("crown", VN_MODELTYPE_MESH, VN_meshCube({1, 3, 1}, {-1, 1, -1}), tree);
    VN_graflistAddData(list, tree, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *instance = newModel("instance"),
               *ground = add("ground", VN_MODELTYPE_MESH, VN_meshCube({9, 0, 9}, {-9, -1, -9}));
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, tree);
    // At half size and turned by 180 degrees about X, a crown from 1 to 3 reaches from 7 - 1.5 =
    // 5.5 to 7 - 0.5 = 6.5.
    const VN_Vector half = {0.5f, 0.5f, 0.5f}, over = {float(M_PI), 0, 0}, position = {2, 7, 0};
    VN_modelSetState(instance, &half, &over, &position);
    VN_selectGrafnode(list, nodeOf(instance), VN_ONLY_NODE);
    showUnderPointer(ground);
    user.click({{LEFT}});
    person.dialogs = {{{Y}, {Y_REFERENCE + 2}, {OK}}};
    EXPECT_EQ(vn_dialogAlignment(), 1);
    // The top of the ground lies at 0 and the lowest point of the instance 1.5 below its origin,
    // so the origin has to come to 1.5.
    EXPECT_NEAR(instance->gmat[3][1], 1.5f, 1e-4f);

    // Then the tree itself with the same settings: its crown must stand on the ground, wherever its empty father is.
    VN_graflistUnselectAll(list);
    VN_selectGrafnode(list, nodeOf(tree), VN_WHOLE_BRANCH);
    user.click({{LEFT}});
    person.dialogs = {{{OK}}};
    EXPECT_EQ(vn_dialogAlignment(), 1);
    // The crown begins 1 above the origin of the tree, so the origin ends 1 below the ground's
    // top.
    EXPECT_NEAR(tree->gmat[3][1], -1, 1e-4f);
}

TEST_F(Interactive, EachControlOfTheirDialogsCounts)
{
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {4, 0, 0}});
    VN_selectGrafnode(list, nodeOf(models.back()), VN_ONLY_NODE);
    person.dialogs = {DialogUser::eachControl(alignment::DIALOG, alignment::CANCEL)};
    vn_dialogAlignment();
    for (const int nurbs : {0, 1}) {
        __VN_SkinningData *data = nullptr;
        // Two dialogs are queued for two calls. The first one is accepted and gives 1, the second
        // is cancelled and gives 0, for both values of nurbs.
        person.dialogs = {DialogUser::eachControl(skinning::DIALOG, skinning::OK), {{skinning::CANCEL}}};
        EXPECT_EQ(vn_dialogSkinning(&data, nurbs), 1);
        free(data);
        EXPECT_EQ(vn_dialogSkinning(&data, nurbs), 0);
    }
}

// A sheet of 10 x 10 in the xz plane, and curves above it that cut windows into it
class TrimCommands : public Interactive
{
  protected:
    void SetUp() override
    {
        Interactive::SetUp();
        sheet = add("sheet", VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(4, 4, 10, 10, 2, 2));
        // The history starts empty, so that tests can tell by undoing how many steps their
        // commands have recorded.
        VN_historyDispose();
        VN_selectGrafnode(list, nodeOf(sheet), VN_ONLY_NODE);
    }
    void TearDown() override
    {
        // This setting is global and would otherwise make the results of the next test live.
        VN_glbManip.modellingRelation = 0;
        VN_historyDispose();
        Interactive::TearDown();
    }

    // A square with sides of 2 around (x, z), 2 above the sheet. Projected along Y, it cuts a hole
    // of its own size: addWindow(2, 2) covers 1 to 3 in X and Z.
    __VN_Model *addWindow(float x, float z)
    {
        return addNurbs({{x - 1, 2, z - 1}, {x + 1, 2, z - 1}, {x + 1, 2, z + 1}, {x - 1, 2, z + 1}}, 2,
                        /*closed=*/true);
    }
    // Applies the given curve to the selected surface, so the selection has to be right
    // beforehand. The settings that the dialog leaves alone are those accepted last, which is why
    // later calls often pass just OK.
    void trimBy(__VN_Model *curve, const std::deque<DialogUser::Action> &dialog,
                surfaceOpType operation = surfaceOpTrim)
    {
        showUnderPointer(curve);
        user.click({{LEFT}});
        person.dialogs = {dialog};
        VN_nurbsTrimOrProj(operation);
    }
    // Runs the command with a click on the middle of the sheet.
    void takeOff(surfaceOpType kind, const std::deque<DialogUser::Action> &dialog)
    {
        VN_Event event = {};
        event.type = VN_EVENT_VIEW;
        event.code = LEFT;
        event.data = &view;
        // trimBy() has stretched the view over the whole screen and dialogs move the pointer, so
        // both are set back. At (10, 10) the click falls on the middle of the view again.
        view.viewport = {0, 19, 0, 19};
        gl::setvaluator(gl::MOUSEX, 10, 0, VN_xmaxscreen);
        gl::setvaluator(gl::MOUSEY, 10, 0, VN_ymaxscreen);
        person.dialogs = {dialog};
        VN_nurbsDelTrimOrProj(&event, kind);
        EXPECT_TRUE(person.dialogs.empty()) << "no dialog";
    }
    // The cast isn't checked, so the model must hold a NURBS surface.
    static const VN_NurbsSrf &surfaceOf(const __VN_Model *model)
    {
        return *static_cast<const VN_NurbsSrf *>(model->definition);
    }
    // The first trim is the outer border, so the holes begin at trims[1]. An untrimmed surface has
    // no trims at all, and the maximum turns its -1 into 0.
    static int holes(const __VN_Model *model) { return std::max(surfaceOf(model).noTrims - 1, 0); }

    __VN_Model *sheet;
};

TEST_F(TrimCommands, TheShownCurveTrimsTheSelectedSurface)
{
    using enum dialogs::trim_nurbs_surface::Item;
    __VN_Model *window = addWindow(2, 2);
    trimBy(window, {{ALONG_Y}, {PREVIEW}, {CANCEL}});
    EXPECT_EQ(person.seen.back()[LIST], "[TRIM # 1]");
    EXPECT_EQ(holes(sheet), 0);
    EXPECT_EQ(surfaceOf(sheet).curveList1, nullptr) << "the preview is gone";
    // The curve must not keep a reference to the preview either.
    EXPECT_EQ(static_cast<__VN_NurbsCrv *>(window->definition)->auxRef, nullptr);

    // The click on the row of the only image takes it out of the choice, so OK finds nothing to
    // cut.
    trimBy(window, {{ALONG_Y}, {PREVIEW}, {LIST, 0}, {OK}});
    EXPECT_EQ(holes(sheet), 0) << "its only image was left out";

    trimBy(window, {{OK}}); // with the settings of the last time
    EXPECT_EQ(holes(sheet), 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(holes(sheet), 0);
    // The cancelled run and the one without an image must not have recorded a step.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 0) << "nothing was done but that";

    // Two commands offer the curve in their lists, or refuse such surfaces.
    trimBy(window, {{OK}});
    // The dialog is left without APPLY, so no curve is extracted and the single undo below takes
    // back the trim.
    person.dialogs = {{{extract_curve::DRAWN_CURVE}, {extract_curve::EXIT}}};
    VN_nurbsSrfExtract(sheet, VN_SURFACE_EXTRACT, /*sample=*/0);
    vn_nurbsParametrization();
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);

    trimBy(window, {{REGION + 1}, {OK}});
    // REGION + 1 keeps the inside, so the curve itself becomes the border: one trim and no hole.
    EXPECT_EQ(surfaceOf(sheet).noTrims, 1) << "only what lies inside of the curve is left";
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);

    // A direction of length 0 is refused. In the curve's own dialog, a negative step count becomes positive.
    trimBy(window, {{TYPED_DIRECTION},
                    DialogUser::typed(DIRECTION_Z, "0"),
                    {CURVE},
                    DialogUser::typed(nurbs_curve_information::STEPS, "-7"),
                    {nurbs_curve_information::OK},
                    {CANCEL}});
    EXPECT_EQ(person.seen.back()[DIRECTION_Z], "1.000000");
    // The dialog of the curve was accepted on its own, so its step count stays although the trim
    // dialog around it is cancelled.
    EXPECT_EQ(static_cast<__VN_NurbsCrv *>(window->definition)->noStep, 7);
}

// The window lies halfway between the centre, 4 above the sheet, and the sheet, which has moved with it.
TEST_F(TrimCommands, ACentreIsGivenFromTheSurface)
{
    using enum dialogs::trim_nurbs_surface::Item;
    const VN_Vector one = {1, 1, 1}, none = {}, position = {5, 0, 0};
    VN_modelSetState(sheet, &one, &none, &position);
    // Seen from the sheet, the centre lies at (0, 4, 0) and the window 2 above the origin. Rays
    // from the centre are halfway down at the window, so its half width of 1 becomes 2 on the
    // sheet.
    trimBy(addWindow(5, 0), {{TYPED_CENTRE}, DialogUser::typed(CENTRE_Y, "4"), {OK}});
    ASSERT_EQ(holes(sheet), 1);
    const __VN_NurbsCrv &hole = *surfaceOf(sheet).trims[1]->curves[0];
    for (int i = 0; i < hole.dir.noPoints; ++i) {
        // The points of a hole are parameters of the surface. Their values on it are in its own
        // space, without the shift by 5, and so lie evenly about 0.
        const VN_DblPnt corner = VN_nurbsSrfValue(&surfaceOf(sheet), hole.points[i].x, hole.points[i].y);
        EXPECT_NEAR(2, std::fabs(corner.x), 1e-3);
        EXPECT_NEAR(2, std::fabs(corner.z), 1e-3);
    }
}

TEST_F(TrimCommands, LiveTrimsGatherOnASecondSurface)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    __VN_Model *first = addWindow(2, 2);
    trimBy(first, {{ALONG_Y}, {OK}});
    ownNew();
    __VN_Model *follower = models.back();
    ASSERT_NE(follower, first);
    __VN_Model *second = addWindow(-2, -2);
    // The settings of the first run apply again. As one command, the second trim can be taken back
    // in a single step.
    inOneCommand([&] { trimBy(second, {{OK}}); });
    const size_t count = nbModels();
    // The argument 0 undoes and 1 redoes. The holes are counted before the step, so 2 are expected
    // ahead of the undo and 1 ahead of the redo.
    for (const int redo : {0, 1}) {
        EXPECT_EQ(holes(follower), redo ? 1 : 2);
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        at(0);
    }
    EXPECT_EQ(holes(follower), 2);
    EXPECT_EQ(holes(sheet), 0);
    // The sheet, the live surface and two windows. The second trim has joined the first live
    // surface instead of making another one.
    EXPECT_EQ(count, 4u);

    // Both windows merge into one.
    const VN_Vector one = {1, 1, 1}, none = {}, position = {-4, 0, -3};
    // The first window goes from (2, 2) to (-2, -1). There it overlaps the one at (-2, -2) in Z
    // from -2 to -1, so a single hole is left.
    VN_modelSetState(first, &one, &none, &position);
    at(1);
    EXPECT_EQ(holes(follower), 1);
}

// The live surface must lie in the place of the hidden source. The next cut must be added to it, whatever the setting
// is then.
TEST_F(TrimCommands, ALiveTrimTakesThePlaceOfItsSource)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    inOneCommand([&] { trimBy(addWindow(2, 2), {{ALONG_Y}, {OK}}); });
    ownNew();
    __VN_Model *follower = models.back();
    // Undo must bring back the visibility and selection of the source as well, and redo must turn
    // both round again.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(nodeOf(sheet)->display, VN_SHOW_VISIBLE);
    EXPECT_TRUE(nodeOf(sheet)->selected);
    EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
    EXPECT_EQ(nodeOf(sheet)->display, VN_SHOW_HIDDEN);
    EXPECT_TRUE(nodeOf(follower)->selected);

    // The setting now asks for a plain trim, yet the selected surface is live, so the cut has to
    // join its relation to survive the next evaluation.
    VN_glbManip.modellingRelation = 0;
    float time = 0;
    at(++time);
    trimBy(addWindow(-2, -2), {{PREVIEW}, {OK}});
    EXPECT_EQ(person.seen.back()[LIST], "[TRIM # 1]");
    // Moves the source and evaluates a time not used before, so that the live surface is made
    // anew. Both holes must come back on it while the source stays whole.
    const auto expectBoth = [&](float height) {
        lift(sheet, height);
        at(++time);
        EXPECT_EQ(holes(follower), 2);
        EXPECT_EQ(holes(sheet), 0);
    };
    expectBoth(0);
    expectBoth(0.5f);

    // After the surface was moved, the curve would cut it in another place. So the relation ends and the cuts stay.
    trimBy(addWindow(2, -2), {{OK}});
    // The relation may end with the command or at the next evaluation. If it is still live, the
    // comma expression evaluates the scene once more and then asks again.
    EXPECT_FALSE(vn_trimIsLive(follower) && (at(++time), vn_trimIsLive(follower)));
    EXPECT_EQ(holes(follower), 3);
}

TEST_F(TrimCommands, ALiveTrimIsShownWhateverWasHiddenAndTellsWhenTheCurveMisses)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    trimBy(addWindow(2, 2), {{ALONG_Y}, {OK}});
    ownNew();
    __VN_Model *follower = models.back();
    VN_statusInitPath();
    VN_statusOpenFile();
    // The window at -2 hits the sheet. The one at 50 lies far beyond its width of 10.
    for (const float x : {-2, 50}) {
        // The live surface is hidden and its source is shown and selected, as a user might do.
        // Trimming the source must reverse this, even if the curve misses.
        nodeOf(follower)->display = VN_SHOW_HIDDEN;
        nodeOf(sheet)->display = VN_SHOW_VISIBLE;
        VN_selectGrafnode(list, nodeOf(sheet), VN_ONLY_NODE);
        // What is appended to the messages after this position belongs to the run that follows.
        const size_t logged = vn_messagesOfRun().size();
        trimBy(addWindow(x, -2), {{OK}});
        const std::string told = vn_messagesOfRun().substr(logged);
        EXPECT_EQ(x < 0, told.find("shows it trimmed") != told.npos) << told;
        EXPECT_EQ(nodeOf(sheet)->display, VN_SHOW_HIDDEN);
        EXPECT_EQ(nodeOf(follower)->display, VN_SHOW_VISIBLE);
        EXPECT_TRUE(nodeOf(follower)->selected);
        // The first turn adds the second hole and the second turn adds none, so 2 is right for
        // both.
        EXPECT_EQ(holes(follower), 2);
    }
    VN_statusDeleteFile();
    vn_statusCloseFile();
}

TEST_F(TrimCommands, ALiveTrimLiesWhereItsSourceIsSeenInABentGroup)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    __VN_Model *group = newModel("group"), *part = newModel("part", group);
    VN_modelAddDefinition(part, VN_MODELTYPE_NURBS_SURFACE, VN_nurbsGrid(4, 4, 10, 10, 2, 2));
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // The uneven scale and two different shifts make a wrong choice of matrix visible in the
    // positions.
    const VN_Vector one = {1, 1, 1}, flat = {2, 1, 1}, none = {}, aside = {1, 0, 0}, up = {0, 0.5f, 0};
    VN_modelSetState(group, &one, &none, &aside);
    VN_modelSetState(part, &flat, &none, &up);
    const int cells[] = {1, 1, 1};
    const VN_LatInterp linear[] = {VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR};
    vn_modelPutIntoLattice(group, /*branch=*/1, vn_latticeAround(group, /*branch=*/1, cells, linear));
    VN_modelUpdateDependency(group, nullptr);
    ASSERT_EQ(part->latdep, group);

    VN_clearSelection(nullptr);
    VN_selectGrafnode(list, nodeOf(part), VN_ONLY_NODE);
    trimBy(addWindow(2, 2), {{ALONG_Y}, {OK}});
    ownNew();
    const __VN_Model *follower = models.back();
    ASSERT_EQ(holes(follower), 1);
    for (const float time : {0.f, 1.f}) {
        at(time);
        std::vector<VN_Vector> seen = pointsOf(part), made = pointsOf(follower);
        ASSERT_EQ(made.size(), seen.size());
        // The lattice belongs to the group, so the bent points of the part are already in the
        // space of the group and take its matrix. The live surface has a matrix of its own. In the
        // scene both must meet, point by point.
        VN_vectorMultiplyMatrix(seen.data(), group->gmat, seen.data(), int(seen.size()));
        VN_vectorMultiplyMatrix(made.data(), follower->gmat, made.data(), int(made.size()));
        for (size_t i = 0; i < made.size(); ++i)
            EXPECT_NEAR(VN_vectorDistance(&made[i], &seen[i]), 0, 1e-4f);
    }
}

TEST_F(TrimCommands, ACurveThatCutsAndBecomesAFaceComesBackWithItsCut)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    __VN_Model *window = addWindow(2, 2);
    trimBy(window, {{ALONG_Y}, {OK}});
    ownNew();
    __VN_Model *follower = models.back();
    float time = 0;
    at(++time);
    const size_t count = nbModels();

    VN_selectGrafnode(list, nodeOf(window), VN_ONLY_NODE);
    // The evaluation is part of the command, so that the end of the relation is recorded and
    // undone together with the face.
    inOneCommand([&] {
        vn_createFace();
        at(++time);
    });
    // Undo, redo and undo again. The surface is live as long as the window is a curve. The window
    // changes its kind in place, so no model comes or goes, and the hole stays in both states.
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        at(++time);
        EXPECT_EQ(vn_trimIsLive(follower), !redo);
        EXPECT_EQ(window->type, redo ? VN_MODELTYPE_FACE : VN_MODELTYPE_NURBS_CURVE);
        EXPECT_EQ(holes(follower), 1);
        EXPECT_EQ(nbModels(), count);
    }
}

TEST_F(TrimCommands, CutsAreDeletedOneByOne)
{
    using enum dialogs::delete_trim_curves::Item;
    auto *srf = static_cast<VN_NurbsSrf *>(sheet->definition);
    const double u = srf->uDir.end, v = srf->vDir.end;
    // Two triangles, from 0.1 to 0.3 and from 0.6 to 0.8 of the range in both directions. They lie
    // apart and can't merge into one hole.
    for (const double low : {.1, .6})
        ASSERT_TRUE(vn_nurbsTrimByLines(
            srf, {{{low * u, low * v}, {(low + .2) * u, low * v}, {(low + .2) * u, (low + .2) * v}}},
            trimOpHole));
    ASSERT_EQ(holes(sheet), 2);

    const struct {
        const char *what;
        std::deque<DialogUser::Action> actions;
        int left;
    } cases[] = {
        {"nothing chosen", {{DELETE}, {OK}}, 2},
        {"taken back at the end", {{LIST, 0}, {DELETE}, {LIST, 0}, {DELETE}, {CANCEL}}, 2},
        {"undone", {{LIST, 0}, {DELETE}, {LIST, 0}, {DELETE}, {UNDO}, {UNDO}, {UNDO}, {REDO}, {OK}}, 1},
        {"the last one", {{LIST, 0}, {DELETE}, {OK}}, 0},
    };
    // Each case starts with the holes that the one before has left, so their order matters. In
    // "undone", two holes are deleted, the undos bring both back with one undo to spare, and the
    // redo deletes one again.
    for (const auto &row : cases) {
        takeOff(surfaceOpTrim, row.actions);
        EXPECT_EQ(holes(sheet), row.left) << row.what;
        // The list that the dialog has used must not stay at the surface.
        EXPECT_EQ(surfaceOf(sheet).curveList2, nullptr);
    }
}

// A curve that cuts twice, and two curves whose cuts have merged
TEST_F(TrimCommands, ACutThatIsDeletedDoesntComeBackWithItsCurve)
{
    using enum dialogs::delete_trim_curves::Item;
    VN_glbManip.modellingRelation = 1;
    // The squares around (-2, -2) and (-1, -3) overlap and therefore share one hole.
    const std::vector<__VN_Model *> windows = {addWindow(2.5f, 2.5f), addWindow(-2, -2), addWindow(-1, -3)};
    for (__VN_Model *window : windows)
        trimBy(window, {{trim_nurbs_surface::ALONG_Y}, {trim_nurbs_surface::OK}});
    // Along (2, 1, 0), the way down by 2 leads back by 4 in X, so the window at 2.5 cuts a second
    // time at 2.5 - 4 = -1.5. With its first hole and the merged one, this makes 3.
    trimBy(windows[0], {{trim_nurbs_surface::TYPED_DIRECTION},
                        DialogUser::typed(trim_nurbs_surface::DIRECTION_X, "2"),
                        DialogUser::typed(trim_nurbs_surface::DIRECTION_Y, "1"),
                        DialogUser::typed(trim_nurbs_surface::DIRECTION_Z, "0"),
                        {trim_nurbs_surface::OK}}); // from the side: at -1.5
    ownNew();
    __VN_Model *follower = models.back();
    at(0);
    ASSERT_EQ(holes(follower), 3);

    float time = 1;
    // Takes a point of the last hole as a sign of movement. Without a hole it returns time, which
    // rises between two calls, so the check for a change also passes when nothing is left.
    const auto positionNow = [&] {
        const auto *srf = static_cast<VN_NurbsSrf *>(follower->definition);
        return srf->noTrims > 1 ? srf->trims[srf->noTrims - 1]->curves[0]->points[0].x : time;
    };
    // Shifts all windows together to 0.1 * time and evaluates the scene, so that the relation cuts
    // anew from the curves. A deleted cut that came back would show in the count. With holes, time
    // goes up to 12, which puts the outermost edge at 3.5 + 1.2 = 4.7, still on the sheet.
    const auto holesOnceMoved = [&] {
        const double before = positionNow();
        for (__VN_Model *window : windows) {
            const VN_Vector one = {1, 1, 1}, none = {}, position = {0.1f * time, 0, 0};
            VN_modelSetState(window, &one, &none, &position);
        }
        at(time++);
        EXPECT_NE(before, positionNow()) << "the holes follow their curves";
        return holes(follower);
    };
    // Each of the three holes takes its turn. The undo at the end restores the state for the next
    // one.
    for (int cut = 0; cut < 3; ++cut) {
        inOneCommand([&] { takeOff(surfaceOpTrim, {{LIST, cut}, {DELETE}, {CANCEL}}); });
        EXPECT_EQ(holesOnceMoved(), 3) << "cancelled";

        inOneCommand([&] { takeOff(surfaceOpTrim, {{LIST, cut}, {DELETE}, {OK}}); });
        EXPECT_EQ(holes(follower), 2);
        EXPECT_EQ(holesOnceMoved(), 2) << cut;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(holesOnceMoved(), 3) << cut;
        EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 1);
        EXPECT_EQ(holesOnceMoved(), 2) << cut;
        EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    }

    // The list closes up after a deletion, so the first row is the next hole each time.
    takeOff(surfaceOpTrim, {{LIST, 0}, {DELETE}, {LIST, 0}, {DELETE}, {LIST, 0}, {DELETE}, {OK}});
    EXPECT_EQ(holesOnceMoved(), 0);
    // Without cuts there is nothing left to follow, so the relation has ended.
    EXPECT_FALSE(vn_trimIsLive(follower));
}

TEST_F(TrimCommands, CurvesAreProjectedAndTakenOffAgain)
{
    using enum dialogs::trim_nurbs_surface::Item;
    for (const float x : {-2.f, 2.f})
        trimBy(addWindow(x, 0), {{ALONG_Y}, {PREVIEW}, {OK}}, surfaceOpProject);
    EXPECT_EQ(person.seen.back()[LIST], "[PROJ # 1]");
    EXPECT_EQ(surfaceOf(sheet).noProjs, 2);
    // Projected curves are kept apart from the trims and cut nothing.
    EXPECT_EQ(surfaceOf(sheet).noTrims, 0);

    // A copy of each is made where its row says.
    person.inViews = [this] {
        // Tells which of the two projected curves is highlighted: its row number if it is, a dash
        // if it is drawn plainly. While the list is missing, nothing is added.
        std::string text = "highlighted";
        for (int i = 0; i < 2; ++i)
            if (const auto *curve = static_cast<__VN_NurbsCrv *>(
                    VN_genListElemGetData(VN_genListFindNth(surfaceOf(sheet).curveList2, i))))
                text += curve->flags & VN_NURBS_PLAIN ? " -" : " " + std::to_string(i);
        return text;
    };
    person.dialogs = {{{extract_curve::DRAWN_CURVE},
                       {extract_curve::LIST, 1},
                       {extract_curve::APPLY},
                       {extract_curve::LIST, 0},
                       {extract_curve::APPLY},
                       {extract_curve::EXIT}}};
    // New nodes are put in front, so those made by the command are the ones before this node.
    const __VN_GrafNode *former = list->first;
    VN_nurbsSrfExtract(sheet, VN_SURFACE_EXTRACT, /*sample=*/0);
    // Row 1 was applied first and row 0 last. Reading from the front, the copy of row 0 comes
    // first, from the window at -2, and then that of row 1, from the window at 2.
    std::string places;
    for (const __VN_GrafNode *made = list->first; made != former; made = made->next)
        places += atFactor(vn_modelOf(made), 0).x < 0 ? "left " : "right ";
    EXPECT_EQ(places, "left right ") << "the latest one stands first";
    ownNew();
    person.inViews = nullptr;
    // Row 1 belongs to the window at X = 2, so the curve left over must lie at a negative X.
    takeOff(surfaceOpProject,
            {{delete_trim_curves::LIST, 1}, {delete_trim_curves::DELETE}, {delete_trim_curves::OK}});
    ASSERT_EQ(surfaceOf(sheet).noProjs, 1);
    const VN_NurbsPoint &left = surfaceOf(sheet).projs[0]->curves[0]->points[0];
    EXPECT_LT(VN_nurbsSrfValue(&surfaceOf(sheet), left.x, left.y).x, 0) << "the second one is gone";
}

TEST_F(TrimCommands, ALiveTrimFollowsTheCurvesOfItsSourceAtOnce)
{
    using enum dialogs::trim_nurbs_surface::Item;
    VN_glbManip.modellingRelation = 1;
    trimBy(addWindow(2, 2), {{ALONG_Y}, {OK}});
    ownNew();
    const __VN_Model *follower = models.back();
    VN_glbManip.modellingRelation = 0; // so that the source itself is changed
    // The source is hidden and deselected by the live trim, so it is shown and selected again
    // before it is changed.
    VN_graflistUnselectAll(list);
    nodeOf(sheet)->display = VN_SHOW_VISIBLE;
    VN_selectGrafnode(list, nodeOf(sheet), VN_ONLY_NODE);

    // This curve has nothing to do with the surfaces. Its key says 5 while its pose is 3, so it
    // would jump to 5 if updating the live surface evaluated the whole scene.
    __VN_Model *posed = addWindow(8, 8);
    fcurve *keys = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, nullptr);
    VN_fcurveAddKey(keys, VN_fkeyCreate(0, 5, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(keys, vn_elementOf(posed), chapters::models, vn_elementOf(posed)->index);
    posed->trans.x = 3;

    trimBy(addWindow(-2, 0), {{ALONG_Y}, {OK}}, surfaceOpProject);
    EXPECT_EQ(surfaceOf(sheet).noProjs, 1);
    // The scene isn't evaluated in between: the command itself must carry the change over to the
    // live surface.
    EXPECT_EQ(surfaceOf(follower).noProjs, 1);
    takeOff(surfaceOpProject,
            {{delete_trim_curves::LIST, 0}, {delete_trim_curves::DELETE}, {delete_trim_curves::OK}});
    EXPECT_EQ(surfaceOf(sheet).noProjs, 0);
    EXPECT_EQ(surfaceOf(follower).noProjs, 0);
    EXPECT_EQ(posed->trans.x, 3) << "a pose without a key stays";
}
