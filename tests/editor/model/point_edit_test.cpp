/*
 * Plays pointer gestures and scripted dialogs against small models in a front view, then checks
 * where points end up and how many are left. A test typically builds a shape, hands it to the
 * fixture, and lets press() run a tool from a start position over an offset, so that the expected
 * result is simply start plus offset. Results are read from the model's definition, often looked
 * up again through the node after an edit or an undo. The proportional settings are globals that
 * outlive a test, so tests that change them save them first and put them back.
 */
#include <gtest/gtest.h>

#include "core/deform/proportion.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/model/history.h"
#include "core/model/transform.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "dialogs/delete_row_or_column.h"
#include "dialogs/point_coordinates.h"
#include "dialogs/proportional_modelling.h"
#include "draw/overlay.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/proportion_dialog.h"
#include "editor/model/commands.h"
#include "editor/model/point_edit.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/model/front_view.h"
#include "tests/heard.h"

using PointEdit = FrontView;

TEST_F(PointEdit, AVertexFollowsThePointerAndComesBack)
{
    // The grid is built lying on the ground, where the front view would see it edge-on. Exchanging
    // y and z stands it up, and the normals have to be computed again because they belong to the
    // old positions.
    VN_Mesh *made = VN_meshGrid(2, 2, 20.5f, 20.5f);
    for (int i = 0; i < made->nbVertices; ++i)
        std::swap(made->vertices[i].position.y, made->vertices[i].position.z);
    VN_meshComputesPolygonNormal(made, VN_MESH_ALL);
    auto *mesh = static_cast<VN_Mesh *>(add(VN_MODELTYPE_MESH, made)->definition);
    int corner = 0;
    // The assertion both advances the index and guards it: if no vertex lies at the corner, the
    // test ends here instead of reading past the last vertex.
    while (!isAt(mesh->vertices[corner].position, 20.5f, 20.5f))
        ASSERT_LT(++corner, mesh->nbVertices);
    press(drag, {20.5f, 20.5f, 0}, {3, 1, 0});
    // The definition is fetched anew after the drag and again after the undo, so the checks don't
    // depend on the edit keeping the same mesh object. The corner's index has to stay valid
    // throughout.
    mesh = static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
    EXPECT_TRUE(isAt(mesh->vertices[corner].position, 23.5f, 21.5f));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    mesh = static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
    EXPECT_TRUE(isAt(mesh->vertices[corner].position, 20.5f, 20.5f));
}

TEST_F(PointEdit, NeighboursFollowInProportion)
{
    const VN_ProportionSettings former = vn_proportion;
    VN_editProp = 1;
    // Measured from the dragged key at x = 0.5, the key at 2.5 is 2 away and inside the limit,
    // while the one at 8.5 is 8 away and outside it.
    vn_proportion.limit = 4;
    const VN_Spline *spline =
        addSpline(VN_SPLINETYPE_LINEAR, {{-3.5f, .5f, 0}, {.5f, .5f, 0}, {2.5f, .5f, 0}, {8.5f, .5f, 0}});
    press(drag, {.5f, .5f, 0}, {0, 6, 0});
    // The settings go back before the checks, so a failed expectation can't leave proportional
    // editing switched on for later tests.
    VN_editProp = 0;
    vn_proportion = former;
    EXPECT_TRUE(isAt(spline->keys[1].position, .5f, 6.5f));
    // This key starts at 0.5 and the drag is 6 high. Ending between 1 and 5 means that it
    // followed, but by clearly less than the 6.5 of the dragged key. The exact height depends on
    // the falloff curve, so only a range is checked.
    EXPECT_GT(spline->keys[2].position.y, 1);
    EXPECT_LT(spline->keys[2].position.y, 5);
    EXPECT_TRUE(isAt(spline->keys[3].position, 8.5f, .5f));
}

// While the button is held, too: otherwise shaded views would light the pulled sides as they lay before.
TEST_F(PointEdit, NormalsFollowInProportion)
{
    const VN_ProportionSettings former = vn_proportion;
    VN_editProp = 1;
    // Corners joined by an edge of this cube are 41 apart and those across a side about 58. A
    // limit of 50 therefore lets some corners follow and leaves others behind, which tilts the
    // sides and changes their normals.
    vn_proportion.limit = 50;
    const __VN_Model *box =
        add(VN_MODELTYPE_MESH, VN_meshCube({20.5f, 20.5f, 20.5f}, {-20.5f, -20.5f, -20.5f}));
    int places = 0;
    {
        // The block limits the life of the flag and the listener to the drag itself, so that
        // nothing is compared once the gesture is over.
        const TemporaryValue isHeard(VN_standaloneRenderer, 1);
        const Heard eachPlace([&](const vn_Message &) {
            auto *mesh = static_cast<VN_Mesh *>(box->definition);
            // The reference normals are computed on a copy. Computing them on the mesh itself
            // would repair stale normals and hide the very error this test looks for.
            const vn_MeshPtr lit(VN_meshCopy(mesh));
            VN_meshComputesPolygonNormal(lit.get(), VN_MESH_ALL);
            VN_meshComputesVertexNormal(lit.get(), VN_MESH_ALL);
            for (int i = 0; i < mesh->nbPolygons; ++i) {
                const VN_Polygon &side = mesh->polygons[i], &expected = lit->polygons[i];
                // The length of the difference catches a wrong direction as well as a wrong
                // length. On failure the indices of the side and of its node are printed.
                EXPECT_LT(length(side.normal - expected.normal), 1e-5f) << i;
                for (int k = 0; k < side.nbNodes; ++k)
                    EXPECT_LT(length(side.nodes[k].normal - expected.nodes[k].normal), 1e-5f)
                        << i << " " << k;
            }
            ++places;
        });
        press(drag, {20.5f, 20.5f, 0}, {9, 4, 0});
    }
    // All comparisons sit in the listener. Without this check the test would pass even if no
    // message had arrived during the drag.
    EXPECT_GT(places, 0);
    VN_editProp = 0;
    vn_proportion = former;
}

// Moving a long handle moves its key, too, even if the key is beyond the limit.
TEST_F(PointEdit, AKeyFollowsItsHandleInProportion)
{
    const VN_ProportionSettings former = vn_proportion;
    VN_editProp = 1;
    vn_proportion.limit = 4;
    VN_Spline *spline = addSpline(VN_SPLINETYPE_BEZIER, {{-40.5f, .5f, 0}, {40.5f, .5f, 0}});
    // The handle is 20 to the right of its key and 20 above it, so about 28 away, far more than
    // the limit of 4.
    spline->keys[0].outHandle = {-20.5f, 20.5f, 0};
    press(drag, {-20.5f, 20.5f, 0}, {5, 0, 0});
    VN_editProp = 0;
    vn_proportion = former;
    EXPECT_TRUE(isAt(spline->keys[0].outHandle, -15.5f, 20.5f));
    // The key moves by the full 5, from -40.5 to -35.5, not by a share that shrinks with distance.
    // The handle thus keeps its offset from the key, and the curve its shape there.
    EXPECT_TRUE(isAt(spline->keys[0].position, -35.5f, .5f));
    EXPECT_TRUE(isAt(spline->keys[1].position, 40.5f, .5f));
}

// Only while the button is held
TEST_F(PointEdit, WhatFollowsIsHighlighted)
{
    const VN_ProportionSettings former = vn_proportion;
    vn_proportion.limit = 4;
    VN_Spline *spline =
        addSpline(VN_SPLINETYPE_BSPLINE,
                  {{0, 0, 0}, {10, 0, 0}, {12, 0, 0}, {30, 0, 0}, {40, 0, 0}, {50, 0, 0}, {60, 0, 0}});
    // With a limit of 4 around the key at x = 10, only the key at 12 follows; the next ones, at 0
    // and 30, are too far away. The caller owns the returned records and frees them below.
    VN_Proportion *records = vn_proportionOfPoint(vn_modelOf(node), /*point=*/1, spline->keys[1].position);
    // Writes one digit per key, 1 where the key carries the flag, so that a failure shows the
    // whole pattern at once.
    const auto marks = [=] {
        std::string text;
        for (int i = 0; i < spline->nbKey; ++i)
            text += spline->keys[i].flags & VN_POINT_MODIFIED ? '1' : '0';
        return text;
    };
    vn_highlightFollowing(records, VN_MODELTYPE_SPLINE, spline);
    EXPECT_EQ(marks(), "0111110") << "two keys bend five segments";
    free(records);
    vn_proportion = former;
    // The direct call above has left its marks on the curve. A complete drag, including the
    // release, has to end with none of them set.
    press(drag, {30.5f, .5f, 0}, {3, 3, 0});
    EXPECT_EQ(marks(), "0000000");
}

TEST_F(PointEdit, ProportionsAreSetInTheirDialog)
{
    using enum dialogs::proportional_modelling::Item;
    using User = DialogUser;
    const VN_ProportionSettings former = vn_proportion;
    DialogUser user;
    user.begin();
    // One inner list per opening of the dialog. The first changes two settings and then cancels,
    // so neither may take effect; the second makes its changes and confirms them.
    user.dialogs = {{{CONNECTED}, {PEAK}, {CANCEL}},
                    {{PEAK}, User::typed(LIMIT, "2"), {CONNECTED}, {GRID}, User::typed(HALF_U, "0"), {OK}}};
    vn_dialogProportional();
    EXPECT_EQ(VN_editProp, 0);
    EXPECT_EQ(vn_proportion.connected, 0);
    vn_dialogProportional();
    EXPECT_EQ(VN_editProp, 1);
    EXPECT_EQ(vn_proportion.connected, 1);
    // The typed 0 is raised to 1, the smallest value accepted here.
    EXPECT_EQ(vn_proportion.nbU, 1);
    EXPECT_FLOAT_EQ(vn_proportion.limit, 2);
    EXPECT_FLOAT_EQ(vn_proportion.profile[0], 0.26f) << "the curve keeps its shape";
    // The profile holds pairs of distance and height. Its last distance follows the new limit of
    // 2, and the distances before it are scaled along.
    EXPECT_FLOAT_EQ(vn_proportion.profile[4], 2);

    // Of two handles under the pointer, the user drags the nearer one.
    const float close[] = {1, 0.5f, 1.02f, 0.5f, 2, 0};
    // The first two handles are only 0.02 apart at the same height of 0.5, so both lie within
    // reach of the pointer. After the upward drag only the first may have risen, and the second
    // has to keep exactly 0.5.
    std::ranges::copy(close, vn_proportion.profile);
    user.dialogs = {{User::dragged(GRAPH, 0, 20), {OK}}};
    vn_dialogProportional();
    EXPECT_GT(vn_proportion.profile[1], 0.5f);
    EXPECT_EQ(vn_proportion.profile[3], 0.5f);
    user.end();
    // The dialog left proportional editing on. The toggle is tested by switching it off, which
    // also restores the state that the test began with.
    vn_proportionalToggle();
    EXPECT_EQ(VN_editProp, 0);
    vn_proportion = former;
}

TEST_F(PointEdit, NewKeysGoToThePointOfTheMagnet)
{
    addSpline(VN_SPLINETYPE_LINEAR, {{-30.5f, .5f, 2}, {30.5f, .5f, 2}});
    // The grid is a local variable and the view keeps only its address, so it must not be used
    // after this test.
    VN_GridDef grid = {};
    grid.magnet = 1;
    view.grid = &grid;
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_BEZIER}) {
        const VN_Spline *spline = addSpline(type, {{.5f, 50.5f, 0}});
        // The pointer ends at (26.5, 5.5), about 6 from the existing key at (30.5, 0.5). The new
        // key must take over that key's position completely, including its depth of 2, although
        // its own curve lies at depth 0. The handle lands there too, so the short drag doesn't
        // pull it out.
        press(vn_insertPoint, {25.5f, 5.5f, 0}, {1, 0, 0});
        ASSERT_EQ(spline->nbKey, 2);
        EXPECT_TRUE(isAt(spline->keys[1].position, 30.5f, .5f, 2)) << type;
        EXPECT_TRUE(isAt(spline->keys[1].outHandle, 30.5f, .5f, 2)) << type;
    }
}

TEST_F(PointEdit, KeysAreAddedBeforeBetweenAndBehind)
{
    const VN_Spline *spline = addSpline(VN_SPLINETYPE_LINEAR, {{-40.5f, .5f, 3}, {40.5f, .5f, 3}});
    // The button decides where the key goes: the default one appends behind the last key, the
    // right one puts it before the first, and the middle one inserts it between the neighbours of
    // the clicked place.
    press(vn_insertPoint, {60.5f, 20.5f, 0}, {0, 1, 0});
    ASSERT_EQ(spline->nbKey, 3);
    EXPECT_TRUE(isAt(spline->keys[2].position, 60.5f, 21.5f, 3)) << "as deep as the one before";
    press(vn_insertPoint, {-60.5f, 20.5f, 0}, {}, gl::RIGHTMOUSE);
    ASSERT_EQ(spline->nbKey, 4);
    EXPECT_TRUE(isAt(spline->keys[0].position, -60.5f, 20.5f, 3));
    // The keys now lie at x = -60.5, -40.5, 40.5 and 60.5. A click at 0.5 falls between the second
    // and the third, so the new key gets index 2 and pushes the others back.
    press(vn_insertPoint, {.5f, .5f, 0}, {0, -20, 0}, gl::MIDDLEMOUSE);
    ASSERT_EQ(spline->nbKey, 5);
    EXPECT_TRUE(isAt(spline->keys[2].position, .5f, -19.5f, 3));
    // One undo takes back the whole gesture, the insertion together with the drag that followed
    // it. Five keys become four.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(static_cast<VN_Spline *>(vn_modelOf(node)->definition)->nbKey, 4);

    press(vn_mdlDeletePoint, {-60.5f, 20.5f, 0}, {});
    EXPECT_EQ(static_cast<VN_Spline *>(vn_modelOf(node)->definition)->nbKey, 3);
}

// The front view can't show how deep a point lies, whichever way the curve is turned.
TEST_F(PointEdit, NewKeysAreAsDeepAsTheirNeighbours)
{
    const VN_Spline *spline = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {0, 0, 30}});
    __VN_Model *model = vn_modelOf(node);
    // The curve runs along its own z axis. A quarter turn about y lays it across the screen, and
    // the shift puts it at depth 7. Copying the neighbour's local z would now move the key
    // sideways instead of setting its depth, so the tool has to work in world space.
    const VN_Vector one = {1, 1, 1}, quarter = {0, 1.57079633f, 0}, position = {0, 0, 7};
    VN_modelSetState(model, &one, &quarter, &position);
    const auto inWorld = [&](int key) {
        VN_Vector at = spline->keys[key].position;
        VN_vectorMultiplyMatrix(&at, model->gmat, &at, 1);
        return at;
    };
    // The empty offset is a plain click and the other a drag, because the depth must be right both
    // on the press and after moving.
    for (const VN_Vector &offset : {VN_Vector{}, VN_Vector{0, 1, 0}}) {
        press(vn_insertPoint, {60.5f, 20.5f, 0}, offset);
        EXPECT_TRUE(isAt(inWorld(spline->nbKey - 1), 60.5f, 20.5f + offset.y, 7));
    }
}

TEST_F(PointEdit, ANewCornerLiesInThePlaneOfItsPolygon)
{
    VN_Mesh *slope = VN_meshGrid(1, 1, 40, 40);
    // Setting y to z tilts the grid by 45 degrees. In its plane the depth of a point equals its
    // height, so a click at height 30.5 has to give z = 30.5, and a drag up by 2 gives 32.5 for
    // both.
    for (int i = 0; i < slope->nbVertices; ++i)
        slope->vertices[i].position.y = slope->vertices[i].position.z;
    VN_meshComputesPolygonNormal(slope, VN_MESH_ALL);
    const auto *mesh = static_cast<const VN_Mesh *>(add(VN_MODELTYPE_MESH, slope)->definition);
    for (const VN_Vector &offset : {VN_Vector{}, VN_Vector{4, 2, 0}}) {
        press(vn_insertPoint, {50.5f, 30.5f, 0}, offset);
        const VN_Vector &corner = mesh->vertices[mesh->nbVertices - 1].position;
        EXPECT_TRUE(isAt(corner, 50.5f + offset.x, 30.5f + offset.y, 30.5f + offset.y))
            << "where the user clicked";
    }
    // Four corners of the single polygon, and one more for each of the two gestures.
    EXPECT_EQ(6, mesh->nbVertices);
}

// Above the horizon the ground isn't seen. Its plane meets the line of sight behind the eye there.
TEST_F(PointEdit, ACornerOfTheGroundStaysBeforeTheEye)
{
    camera.mode = VN_CAMERA_PERSPECTIVE;
    camera.viewType = VN_VIEW_PERSPECTIVE;
    // The eye is 20 above the ground at z = 100 and looks level towards smaller z, so the horizon
    // runs through the middle of the view. The first click below falls under it, the second above
    // it.
    camera.position = {0, 20, 100};
    camera.interest = {0, 20, 0};
    camera.fov = 1;
    VN_Mesh *ground = VN_meshGrid(1, 1, 40, 40);
    const auto *mesh = static_cast<const VN_Mesh *>(add(VN_MODELTYPE_MESH, ground)->definition);
    for (const float y : {-40.5f, 20.5f}) {
        press(vn_insertPoint, {50.5f, y, 0}, {});
        const VN_Vector &corner = mesh->vertices[mesh->nbVertices - 1].position;
        EXPECT_GT(corner.x, 20) << "on the side of the click";
        EXPECT_NEAR(corner.y, 0, 1e-3f);
        // Whatever lies in front of the eye has a z below 100. The plain intersection for the
        // click above the horizon would give a larger one.
        EXPECT_LT(corner.z, 100);
    }
}

// With small models below small ones, numbers soon get extremely small.
TEST_F(PointEdit, PointsOfTheSmallestModelsGoWhereTheUserPutsThem)
{
    const float size = 1e-7f;
    __VN_Model *father = newModel("father"), *model = newModel("shape", father);
    models.clear();
    VN_Spline *spline = VN_splineAllocate();
    for (const float x : {-40.5f, 40.5f}) {
        // Dividing by the overall scale gives huge local coordinates, such as 4.05e8 for 40.5,
        // which the two scales bring back to ordinary places on the screen.
        const VN_Vector position = {x / size, 0.5f / size, 0};
        VN_splineAddPoint(spline, spline->nbKey, &position);
    }
    VN_modelAddDefinition(model, VN_MODELTYPE_SPLINE, spline);
    VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    node = VN_findGlData(list, model, VN_GRAF_MODEL);
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    // The scales multiply along the branch: 1e-2 times 1e-5 is 1e-7. They are written directly
    // into the models, so the matrices have to be updated before any tool uses them; the assertion
    // below confirms this.
    father->scal = {1e-2f, 1e-2f, 1e-2f};
    model->scal = {1e-5f, 1e-5f, 1e-5f};
    vn_modelUpdateBranch(nullptr, father);
    ASSERT_NEAR(size, model->gmat[0][0], 1e-3f * size);
    press(vn_insertPoint, {60.5f, 20.5f, 0}, {});
    ASSERT_EQ(3, spline->nbKey);
    EXPECT_TRUE(isAt(spline->keys[2].position * size, 60.5f, 20.5f));
    press(drag, {60.5f, 20.5f, 0}, {3, 1, 0});
    EXPECT_TRUE(isAt(spline->keys[2].position * size, 63.5f, 21.5f));
}

TEST_F(PointEdit, AMeshIsDrawnClickByClick)
{
    vn_addMesh();
    // The tool has created its own model, so the fixture's node must be pointed at it before the
    // clicks can reach it.
    node = list->lastSelected;
    for (const VN_Vector &position :
         {VN_Vector{-40, 0, 0}, VN_Vector{40, 0, 0}, VN_Vector{0, 40, 0}, VN_Vector{50, 50, 0}})
        press(vn_insertPoint, position, {});
    const auto *mesh = static_cast<const VN_Mesh *>(vn_modelOf(node)->definition);
    EXPECT_EQ(mesh->nbVertices, 4);
    // The fourth click adds a corner to the existing polygon instead of beginning a second one.
    EXPECT_EQ(mesh->nbPolygons, 1);
    EXPECT_EQ(mesh->polygons[0].nbNodes, 4);
}

// A mesh without a border grows at its edges.
TEST_F(PointEdit, AClosedMeshGrowsOnItsEdges)
{
    add(VN_MODELTYPE_MESH, VN_meshCube({20.5f, 20.5f, 20}, {-20.5f, -20.5f, -20}));
    Pointer::under = node;
    // The click lies halfway up the right edge, away from the corners at 20.5 and -20.5, so an
    // edge is hit and not a vertex. The new vertex is appended to the eight of the cube and gets
    // index 8.
    press(vn_insertPoint, {20.5f, .5f, 0}, {5, 0, 0});
    const auto *mesh = static_cast<const VN_Mesh *>(vn_modelOf(node)->definition);
    ASSERT_EQ(mesh->nbVertices, 9);
    EXPECT_NEAR(mesh->vertices[8].position.x, 25.5f, 0.2f);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(static_cast<const VN_Mesh *>(vn_modelOf(node)->definition)->nbVertices, 8);
}

TEST_F(PointEdit, RowsOfASurfaceGoWhole)
{
    using enum dialogs::delete_row_or_column::Item;
    VN_NurbsSrf *made = VN_nurbsGrid(4, 4, 20, 20, /*uOrder=*/4, /*vOrder=*/4);
    for (int i = 0; i < made->noPoints; ++i)
        std::swap(made->points[i].y, made->points[i].z);
    __VN_Model *model = add(VN_MODELTYPE_NURBS_SURFACE, made);
    DialogUser user;
    user.begin();
    user.dialogs = {{{COLUMNS}, {OK}}};
    const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
    const int before = surface->noPoints, u = surface->uDir.noPoints;
    // The point is copied, since the deletion below may replace the array it comes from.
    const VN_NurbsPoint corner = surface->points[0];
    VN_Event event = eventAt({float(corner.x), float(corner.y), 0});
    VN_mdltag(&event, VN_TAGTYPE_ALONG_U);
    for (int i = 0; i < before; ++i) {
        int16_t isTagged = 0;
        VN_ctrlVertexGetSetTagged(model, i, /*get=*/1, &isTagged);
        // Points along u are stored next to each other, so the row through point 0 is made up of
        // the first u points.
        EXPECT_EQ(i < u, isTagged) << i;
    }
    vn_mdlDeletePoint(&event);
    surface = static_cast<const VN_NurbsSrf *>(model->definition);
    EXPECT_EQ(surface->uDir.noPoints, u - 1);
    // before / u is the number of rows, and each of them loses one point. For instance, 25 points
    // in rows of 5 would leave 25 / 5 * 4 = 20.
    EXPECT_EQ(surface->noPoints, before / u * (u - 1));
    EXPECT_EQ(user.seen.size(), 2u);
    user.end();
}

// The views mark the row while the dialog is open.
TEST_F(PointEdit, RowsOfAPatchAreTaggedAndDeleted)
{
    using enum dialogs::delete_row_or_column::Item;
    VN_Patch *patch = VN_patchGrid(4, 2, 20, 20, VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_LINEAR);
    for (int i = 0; i < patch->uNbPoints * patch->vNbPoints; ++i)
        patch->points[i] = {patch->points[i].x, patch->points[i].z, 0, 1};
    VN_patchUpdateSurface(patch);
    __VN_Model *model = add(VN_MODELTYPE_PATCH, patch);
    ASSERT_EQ(patch->uNbPoints * patch->vNbPoints, 5 * 3);
    VN_Event event = eventAt({patch->points[4].x, patch->points[4].y, 0});
    // Tags by the given type, lists the tagged points, then undoes until nothing is left to undo.
    // Without that, the tags of one call would show up in the next.
    const auto tagged = [&](VN_TagType type) {
        VN_mdltag(&event, type);
        std::string points;
        for (int i = 0; i < 15; ++i) {
            int16_t isTagged = 0;
            VN_ctrlVertexGetSetTagged(model, i, /*get=*/1, &isTagged);
            points += isTagged ? std::to_string(i) + " " : "";
        }
        while (VN_historyUndoRedo(VN_UNDO)) {
        }
        return points;
    };
    EXPECT_EQ(tagged(VN_TAGTYPE_POINT), "4 ");
    // Here v runs fastest, with 3 points per column, so point 4 is the middle of column 1. Along u
    // its neighbours are 3 apart; along v they are points 3 to 5.
    EXPECT_EQ(tagged(VN_TAGTYPE_ALONG_U), "1 4 7 10 13 ");
    EXPECT_EQ(tagged(VN_TAGTYPE_ALONG_V), "3 4 5 ");

    PresentUser user;
    // Describes the row that the views have to mark, read from the globals that the dialog sets
    // while it is open.
    user.inViews = [] {
        return VN_patchDelPoint ? "row " + std::to_string(VN_patchRow) + " of direction " +
                                      std::to_string(VN_patchDirection)
                                : "no row";
    };
    user.dialogs = {{{COLUMNS}, {OK}}};
    vn_mdlDeletePoint(&event);
    EXPECT_EQ(static_cast<const VN_Patch *>(model->definition)->uNbPoints, 4);
    EXPECT_EQ(static_cast<const VN_Patch *>(model->definition)->vNbPoints, 3);
}

// Two rows of handles lie between two rows of keys, so that three rows go together.
TEST_F(PointEdit, ThreeRowsOfABezierPatchAreDeleted)
{
    using enum dialogs::delete_row_or_column::Item;
    VN_Patch *patch = VN_patchGrid(3, 1, 90, 60, VN_SPLINETYPE_BEZIER, VN_SPLINETYPE_LINEAR);
    // Three Bezier segments need 3 * 3 + 1 = 10 columns: keys at 0, 3, 6 and 9 with two columns of
    // handles between each pair.
    const int across = patch->uNbPoints, points = across * patch->vNbPoints;
    for (int i = 0; i < points; ++i)
        patch->points[i] = {patch->points[i].x, patch->points[i].z, 0, 1};
    VN_patchUpdateSurface(patch);
    const __VN_Model *model = add(VN_MODELTYPE_PATCH, patch);
    const auto pointOf = [](const VN_Patch *shown, int column) {
        return shown->points[column * shown->vNbPoints];
    };
    const auto clickOn = [&](int column) {
        const VN_Hvector point = pointOf(patch, column);
        return eventAt({point.x, point.y, 0});
    };
    VN_Event event = clickOn(2);
    std::vector<float> left;
    // The columns expected to stay, noted before the deletion changes the patch. Missing are 2, 3
    // and 4, a key with the handles on both sides of it.
    for (const int i : {0, 1, 5, 6, 7, 8, 9})
        left.push_back(pointOf(patch, i).x);

    PresentUser user;
    view.viewport = {0, SIZE - 1, 0, SIZE - 1};
    user.dialogs = {{{COLUMNS}, {OK}}};
    // The clicks are queued beforehand because vn_mdlDeletePoint returns only when its dialog is
    // closed. The one on column 5 must not change the outcome: columns 2 to 4 go and 5 stays.
    for (const int i : {5, 4, 3, 2}) { // the last comes first; column 2 is chosen already
        const VN_Event pick = clickOn(i);
        vn_pushQE(VN_EVENT_VIEW, 0, gl::LEFTMOUSE, pick.x, pick.y, &view);
    }
    vn_mdlDeletePoint(&event);
    const auto *shown = static_cast<const VN_Patch *>(model->definition);
    // Seven columns remain, as many as there are noted values, so the loop below stays within
    // them.
    ASSERT_EQ(shown->uNbPoints, across - 3);
    for (int i = 0; i < shown->uNbPoints; ++i)
        EXPECT_FLOAT_EQ(pointOf(shown, i).x, left[size_t(i)]) << i;
}

TEST_F(PointEdit, AFaceLosesTheKeyThatIsClicked)
{
    VN_Spline *contour =
        addSpline(VN_SPLINETYPE_LINEAR, {{-30, -30, 0}, {30, -30, 0}, {40, 20, 0}, {-30, 30, 0}});
    contour->closed = 1;
    // The contour is closed and marked as changed before the face is made from it.
    VN_splineTouch(contour);
    vn_createFace();
    VN_Event event = eventAt({40.5f, 20.5f, 0});
    vn_mdlDeletePoint(&event);
    const VN_Spline &left = static_cast<const VN_Face *>(vn_modelOf(node)->definition)->contour;
    // The click is next to the third key, at (40, 20). The two keys before it stay in place, and
    // the fourth moves up to index 2.
    ASSERT_EQ(left.nbKey, 3);
    EXPECT_TRUE(isAt(left.keys[1].position, 30, -30));
    EXPECT_TRUE(isAt(left.keys[2].position, -30, 30));
}

TEST_F(PointEdit, CoordinatesAreTypedInTheModelOrInTheWorld)
{
    using enum dialogs::point_coordinates::Item;
    __VN_Model *model = nullptr;
    constexpr float depth = 1.23e-5f; // has more digits than the dialog shows
    {
        const VN_Spline *spline = addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, depth}, {40, 0, 0}, {80, 0, 0}});
        model = vn_modelOf(node);
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0}, position = {-30, 10, 0};
        VN_modelSetState(model, &one, &none, &position);
        EXPECT_EQ(spline->nbKey, 3);
    }
    DialogUser user;
    user.begin();
    // Edits the second key in world space, then the one after it, and the first, which follows the last.
    using User = DialogUser;
    user.dialogs = {
        {{IN_WORLD}, User::typed(Y, "15"), {APPLY}, {NEXT}, {IN_MODEL}, {NEXT}, User::typed(X, "5"), {OK}}};
    // The model is shifted by (-30, 10), so its second key, locally at (40, 0), appears at (10,
    // 10), next to the click.
    VN_Event event = eventAt({10.5f, 10.5f, 0});
    vn_editPointCoordinates(&event);
    user.end();
    const auto *spline = static_cast<const VN_Spline *>(model->definition);
    // The 15 was typed in world space. Less the model's shift of 10, it is stored as 5.
    EXPECT_TRUE(isAt(spline->keys[1].position, 40, 5));
    EXPECT_TRUE(isAt(spline->keys[2].position, 80, 0));
    EXPECT_TRUE(isAt(spline->keys[0].position, 5, 0));
    // Compared exactly: only X was typed for this key, so its z must not be replaced by the
    // rounded number that the dialog displays.
    EXPECT_EQ(spline->keys[0].position.z, depth);
}

// The position stays, and a weight must never reach 0.
TEST_F(PointEdit, WeightsFollowThePointer)
{
    VN_NurbsSrf *made = VN_nurbsGrid(4, 4, 20, 20, /*uOrder=*/4, /*vOrder=*/4);
    for (int i = 0; i < made->noPoints; ++i)
        std::swap(made->points[i].y, made->points[i].z);
    __VN_Model *model = add(VN_MODELTYPE_NURBS_SURFACE, made);
    const VN_NurbsPoint corner = made->points[0];
    const VN_Vector at = {float(corner.x), float(corner.y), 0};
    const auto point = [=] { return static_cast<const VN_NurbsSrf *>(model->definition)->points[0]; };
    press([](VN_Event *event) { vn_nurbsEditWeight(event, /*tagged=*/0); }, at, {10, 10, 0}, gl::MIDDLEMOUSE);
    EXPECT_NEAR(point().w, 2, 1e-6);
    // Coordinates are stored multiplied by the weight, so the place of the point is x / w. When
    // the weight doubles, x has to double with it.
    EXPECT_NEAR(point().x / point().w, corner.x, 1e-6);
    press([](VN_Event *event) { vn_nurbsEditWeight(event, /*tagged=*/0); }, at, {-9, 0, 0}, gl::RIGHTMOUSE);
    // The drag to the left would take the weight below zero, so it is held at 0.001. At 0 the
    // division by w would have no result.
    EXPECT_NEAR(point().w, 0.001, 1e-9);
    EXPECT_NEAR(point().x / point().w, corner.x, 1e-6);
}

TEST_F(PointEdit, TaggedPointsGoInOneStep)
{
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {40, 0, 0}, {80, 0, 0}})->keys[1].flags |= VN_POINT_TAGGED;
    // Adding the mesh makes node point to it, so the curve's node is kept here and selected again
    // below; both models then take part in the deletion.
    __VN_GrafNode *curve = node;
    VN_Mesh *mesh = VN_meshGrid(2, 1, 10, 10);
    mesh->polygons[0].flags |= VN_POLYGON_SELECTED;
    add(VN_MODELTYPE_MESH, mesh);
    curve->selected = VN_SELECTED_NODE;

    // Keeps messages of the deletions out of the test's output. The text is fetched only to end
    // the capture and isn't checked.
    testing::internal::CaptureStderr();
    VN_mdlDeleteSelection(VN_MANIP_TAG, VN_MANIP_TAG);
    EXPECT_EQ(static_cast<VN_Spline *>(vn_modelOf(curve)->definition)->nbKey, 2);
    EXPECT_EQ(static_cast<VN_Mesh *>(vn_modelOf(node)->definition)->nbPolygons, 2) << "no vertex is tagged";
    // The same selection is now deleted by polygon instead of by tag, so the selected polygon
    // goes, which the first call had to leave alone.
    VN_mdlDeleteSelection(VN_MANIP_POL, VN_MANIP_POL);
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(static_cast<VN_Mesh *>(vn_modelOf(node)->definition)->nbPolygons, 1);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(static_cast<VN_Mesh *>(vn_modelOf(node)->definition)->nbPolygons, 2);
}
