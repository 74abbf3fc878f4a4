/*
 * Runs the editor's commands for cutting, closing, merging, skinning and drafting curves and
 * surfaces, and checks the models they leave in the scene. A test adds its shapes first; the
 * newest one is then reached through node, while the result of a command is mostly read from
 * list->lastSelected. Clicks and dialog answers are scripted before the command is called, because
 * the command uses them up while it runs. Pointer, view, camera and several globals are shared
 * with the commands, so some tests put a changed value back by hand.
 */
#include <gtest/gtest.h>

#include "core/anim/updlist.h"
#include "core/construction/model_mesh.h"
#include "core/deform/cluster.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/primitive.h"
#include "core/model/graflist.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/system/manipulation.h"
#include "dialogs/curve_controls.h"
#include "dialogs/drafting.h"
#include "dialogs/four_sided_surface.h"
#include "dialogs/merge_nurbs.h"
#include "dialogs/merge_patches.h"
#include "dialogs/merge_splines.h"
#include "dialogs/open_close_curve.h"
#include "dialogs/open_or_close_a_patch.h"
#include "dialogs/skinning.h"
#include "editor/geometry/curve_command.h"
#include "editor/geometry/model_command.h"
#include "editor/ui/module/client.h"
#include "tests/editor/dialog_user.h"
#include "tests/editor/model/front_view.h"
#include "tests/geometry/sample_nurbs.h"
#include "tests/geometry/sample_patch.h"

class CurveCommand : public FrontView
{
  protected:
    // The cast is unchecked, so T must fit the type of the node's model. The node must have a
    // model, as the result of vn_modelOf is dereferenced straight away; loops over the list test
    // for that first.
    template <class T = VN_Spline>
    static T *shapeOf(const __VN_GrafNode *each)
    {
        return static_cast<T *>(vn_modelOf(each)->definition);
    }
    // Makes a square whose corners run counterclockwise from the lower left. With a radius of 10
    // the keys are (-10, -10), (10, -10), (10, 10) and (-10, 10), and later checks of single keys
    // depend on this order.
    VN_Spline *addRing(float radius)
    {
        VN_Spline *ring = addSpline(
            VN_SPLINETYPE_LINEAR,
            {{-radius, -radius, 0}, {radius, -radius, 0}, {radius, radius, 0}, {-radius, radius, 0}});
        // The spline is already built when the flag changes, so it has to be touched afterwards.
        ring->closed = 1;
        VN_splineTouch(ring);
        return ring;
    }
    // Nodes without a model can be in the list and are not counted, so the expected numbers below
    // are the shapes a test added plus those a command made.
    int nbModels() const
    {
        int count = 0;
        for (const __VN_GrafNode *each = list->first; each; each = each->next)
            count += vn_modelOf(each) != nullptr;
        return count;
    }
    // Clicks on each of these nodes, one after the other.
    void clickOn(const std::vector<__VN_GrafNode *> &nodes, int lastButton = gl::LEFTMOUSE)
    {
        Pointer::sequence = nodes;
        // The events are pushed from the last click back to the first. For three nodes they carry
        // 2, 1 and 0, and the one pushed first, for the last node, has lastButton. An empty vector
        // pushes nothing.
        for (int i = int(nodes.size()); i-- > 0;)
            vn_pushQE(VN_EVENT_VIEW, i, i + 1 == int(nodes.size()) ? lastButton : gl::LEFTMOUSE, SIZE / 2,
                      SIZE / 2, &view);
    }
};

// The curve is cut at the nearer of the two adjacent keys.
TEST_F(CurveCommand, ACurveIsCutWhereItIsClicked)
{
    addSpline(VN_SPLINETYPE_LINEAR, {{-60.5f, .5f, 0}, {-20.5f, .5f, 0}, {40.5f, .5f, 0}, {60.5f, .5f, 0}});
    const __VN_GrafNode *original = node;
    VN_mdlAddDefaultMaterial(vn_modelOf(node));
    // The click at -10.5 falls between the keys at -20.5 and 40.5. The first is 10 away and the
    // second 51, so the cut is at -20.5.
    press(vn_modelCut, {-10.5f, .5f, 0}, {});
    // The original stays beside its two pieces.
    ASSERT_EQ(nbModels(), 3);
    std::map<std::string, const VN_Spline *> shapes;
    for (const __VN_GrafNode *each = list->first; each; each = each->next)
        if (const __VN_Model *model = vn_modelOf(each)) {
            // Looking up a missing name in this map adds a null pointer, so the assertion on both
            // names below has to come before either shape is read.
            shapes[model->name] = shapeOf(each);
            EXPECT_EQ(1, model->nbMtrl) << model->name;
        }
    ASSERT_TRUE(shapes["scut1"] && shapes["scut2"]);
    // Both pieces own the key at the cut, so four keys become 2 + 3: -60.5 and -20.5 in one,
    // -20.5, 40.5 and 60.5 in the other.
    ASSERT_EQ(shapes["scut1"]->nbKey, 2);
    ASSERT_EQ(shapes["scut2"]->nbKey, 3);
    EXPECT_TRUE(isAt(shapes["scut2"]->keys[0].position, -20.5f, .5f));
    EXPECT_EQ(shapeOf(original)->nbKey, 4);
}

TEST_F(CurveCommand, CurvesAndPatchesAreClosedAndOpened)
{
    VN_Spline *spline =
        addSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {10, 0, 0}, {20, 10, 0}, {30, 0, 0}, {40, 0, 0}});
    spline->phantom = 1; // the ends lie beyond the curve
    VN_splineTouch(spline);
    // The same command toggles the state, so the second pass starts from what the first one left.
    // Closing drops the two end keys and leaves those at 10, 20 and 30; opening puts an end on
    // each side again, which moves the key at 10 from index 0 to 1.
    for (const bool closed : {true, false}) {
        vn_mdlClose();
        EXPECT_EQ(shapeOf(node)->closed, closed);
        EXPECT_EQ(shapeOf(node)->nbKey, closed ? 3 : 5);
        EXPECT_TRUE(isAt(shapeOf(node)->keys[closed ? 0 : 1].position, 10, 0));
        EXPECT_TRUE(isAt(shapeOf(node)->keys[closed ? 2 : 3].position, 30, 0));
    }
    // Only the opening is undone here, so the curve must be closed again.
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_TRUE(shapeOf(node)->closed);

    PresentUser user;
    const PatchKind &kind = patchKinds[0];
    add(VN_MODELTYPE_PATCH, makePatch(kind).release());
    // Just the V direction is chosen in the dialog, so U must keep the value it had in the patch
    // kind while V changes to its opposite.
    user.dialogs = {{{dialogs::open_or_close_a_patch::V}}};
    vn_mdlClose();
    EXPECT_EQ(shapeOf<VN_Patch>(node)->uClosed, kind.uClosed);
    EXPECT_EQ(shapeOf<VN_Patch>(node)->vClosed, !kind.vClosed);

    // With 3 points the curve must stay open although the dialog is accepted; with 5 it closes.
    for (const int points : {3, 5}) { // too few are refused
        add(VN_MODELTYPE_NURBS_CURVE, makeCurve({4, points, 0, {}}).release());
        user.dialogs = {{{dialogs::open_close_curve::OK}}};
        vn_mdlClose();
        EXPECT_EQ(shapeOf<__VN_NurbsCrv>(node)->dir.closed, points == 5);
    }
}

TEST_F(CurveCommand, ClosedCurvesBecomeFaces)
{
    addRing(30);
    __VN_GrafNode *ring = node;
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {40, 0, 0}});
    // Both curves have to be selected for the command, so that the open one is really offered and
    // passed over. The ring is changed in place: its node stays the same and only the type and
    // shape of its model differ, which is why ring can still be used after the undo.
    ring->selected = VN_SELECTED_NODE;
    vn_createFace();
    EXPECT_EQ(vn_modelOf(node)->type, VN_MODELTYPE_SPLINE);
    ASSERT_EQ(vn_modelOf(ring)->type, VN_MODELTYPE_FACE);
    EXPECT_EQ(shapeOf<VN_Face>(ring)->contour.nbKey, 4);
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    ASSERT_EQ(vn_modelOf(ring)->type, VN_MODELTYPE_SPLINE);
    EXPECT_EQ(shapeOf(ring)->nbKey, 4);
}

// Finds the mode by its text, so the test goes through the same click handler as the module. The
// handler takes the address of an event pointer, while press wants a function with a plain event
// pointer. If no mode has this text nothing is clicked, and the caller notices by the missing
// hole.
static void clickToAttachHole(VN_Event *event)
{
    for (const VN_ModuleMode &mode : vn_modelModule.modes)
        if (mode.text == std::string("Attach Hole"))
            mode.click(&event);
}

// A hole must be where its curve was, wherever the face is.
TEST_F(CurveCommand, HolesComeAndGo)
{
    addRing(10);
    __VN_GrafNode *ring = node;
    addRing(60);
    const VN_Vector one = {1, 1, 1}, none = {0, 0, 0}, position = {20, 0, 0};
    // The face is moved 20 to the right, which makes its own coordinates differ from those of the
    // scene. Without this, a hole that was copied without conversion would pass unnoticed.
    VN_modelSetState(vn_modelOf(node), &one, &none, &position);
    vn_createFace();
    ring->selected = VN_SELECTED_NOT;

    Pointer::under = ring;
    const int front = std::exchange(camera.viewType, VN_VIEW_SCHEMATIC); // for models that overlap
    press(clickToAttachHole, {}, {});
    vn_schematicHold(/*view=*/nullptr, nullptr); // the view ends with the test
    camera.viewType = front;
    const auto *face = shapeOf<VN_Face>(node);
    ASSERT_EQ(face->nbHoles, 1);
    // The first corner of the small ring is at (-10, -10) in the scene. The face is at x = 20, so
    // within the face the corner is at -10 - 20 = -30.
    EXPECT_TRUE(isAt(face->holes[0].keys[0].position, -30, -10));

    Pointer::under = node;
    // The outer contour reaches to 60 + 20 = 80 in the scene, so this click is beside it and must
    // leave the hole alone. The next one, at 10.5, is beside the hole's right side at 10.
    press(vn_detachDeleteHole, {80.5f, 0, 0}, {}); // the outer contour
    EXPECT_EQ(face->nbHoles, 1);
    press(vn_detachDeleteHole, {10.5f, 0, 0}, {});
    EXPECT_EQ(shapeOf<VN_Face>(node)->nbHoles, 0);
    ASSERT_EQ(nbModels(), 3);
    // The detached curve keeps the numbers it had as a hole and takes over the face's position:
    // -30 + 20 puts it back at -10, where the ring was drawn.
    EXPECT_TRUE(isAt(shapeOf(list->lastSelected)->keys[0].position, -30, -10));
    EXPECT_FLOAT_EQ(vn_modelOf(list->lastSelected)->gmat[3][0], 20);
}

TEST_F(CurveCommand, ACurveFollowsTheHandAtAnySize)
{
    int made = 0;
    for (const float pixel : {1.0f, 0.0001f}) {
        // The width of the view is chosen so that one pixel covers the given length in the scene.
        // The hand makes the same movement both times, and only the size of the result may differ.
        view.camera->fov = pixel * (SIZE - 1);
        VN_Event event = eventAt({-50, 0, 0});
        gl::setvaluator(gl::MOUSEX, short(event.x), 0, SIZE - 1);
        gl::setvaluator(gl::MOUSEY, short(event.y), 0, SIZE - 1);
        std::vector<gl::Step> steps = {gl::polls(1), gl::press(gl::LEFTMOUSE)};
        // The pointer goes through 20 places on an arch: 50 pixels high in the middle, at x = 50,
        // and back at the starting height at x = 100.
        for (int x = 5; x <= 100; x += 5)
            steps.push_back(gl::pointer(event.x + x, event.y + x * (100 - x) / 50));
        gl::play(steps);
        gl::getbutton(gl::LEFTMOUSE);
        vn_freeFormDraw(&event);
        ASSERT_EQ(nbModels(), ++made);
        const VN_Spline *curve = shapeOf(list->lastSelected);
        EXPECT_EQ(curve->type, VN_SPLINETYPE_BEZIER);
        EXPECT_LT(curve->nbKey, 15) << "fewer keys than places";
        // The stroke begins 50 pixels left of the centre and ends 50 pixels right of it. Each end
        // may be off by one pixel, so the tolerance shrinks with the scale.
        EXPECT_NEAR(curve->keys[0].position.x, -50 * pixel, pixel);
        EXPECT_NEAR(curve->keys[curve->nbKey - 1].position.x, 50 * pixel, pixel);
    }
}

TEST_F(CurveCommand, TwoCurvesBecomeOne)
{
    using enum dialogs::merge_splines::Item;
    addSpline(VN_SPLINETYPE_LINEAR, {{40, 0, 0}, {60, 10, 0}});
    __VN_GrafNode *other = node;
    // The one index is zero from calloc and so names the first point. In the joined curve that
    // point comes third, at index 2, so a merge that renumbered the source instead of a copy would
    // be caught by the last check.
    __VN_Model *marked = vn_modelOf(other); // has user data on its first point
    marked->vrtUserKl = VN_klusterAllocate();
    marked->vrtUserKl->nbPoints = 1;
    marked->vrtUserKl->indexes = static_cast<int32_t *>(calloc(1, sizeof(int32_t)));
    marked->vrtUserData = static_cast<__VN_UserNode **>(calloc(1, sizeof(__VN_UserNode *)));
    // This curve is added last and is the selected one; the other is picked by the click. The
    // joined keys therefore run from x = 0 and 20 to 40 and 60.
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {20, 0, 0}});
    DialogUser user;
    user.begin();
    user.dialogs = {{{BY_SEGMENT}, {OK}}};
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)}; // the dialog moves the pointer away
    clickOn({other});
    VN_Event *event = nullptr;
    vn_dialogSplineMerge(&event);
    ASSERT_EQ(nbModels(), 3);
    const VN_Spline *joined = shapeOf(list->lastSelected);
    ASSERT_EQ(joined->nbKey, 4);
    EXPECT_TRUE(isAt(joined->keys[0].position, 0, 0)) << "begins with the selected curve";
    EXPECT_TRUE(isAt(joined->keys[3].position, 60, 10));
    EXPECT_FALSE(joined->closed);
    ASSERT_TRUE(marked->vrtUserKl) << "the curves stay as they were";
    EXPECT_EQ(marked->vrtUserKl->indexes[0], 0);
    user.end();
}

// The accepted text lists the points in the clusters of each joined curve, and where their animation puts the first.
TEST_F(CurveCommand, JoinedCurvesKeepTheirClusters)
{
    using enum dialogs::merge_splines::Item;
    DialogUser user;
    user.begin();
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)}; // the dialog moves the pointer away
    for (const VN_SplineType type : {VN_SPLINETYPE_LINEAR, VN_SPLINETYPE_CARDINAL})
        for (const int method : {BY_SEGMENT, BY_APPENDING, BY_MOVING, BY_BLENDING}) {
            __VN_GrafNode *curves[2];
            for (int i = 0; i < 2; ++i) {
                const float x = i ? 50 : 0;
                VN_Spline *spline =
                    addSpline(type, {{x, 0, 0}, {x + 10, 5, 0}, {x + 20, 0, 0}, {x + 30, 5, 0}});
                // The tagged key is the second one in the first curve and the third one in the
                // second, so the two clusters can be told apart in the text. If all four keys of
                // the first curve stay in front, index 2 of the second becomes 4 + 2 = 6.
                spline->keys[1 + i].flags |= VN_POINT_TAGGED;
                curves[i] = node;
                kluster *cluster = VN_klusterAddToList(vn_modelOf(node), vn_klusterNewName(vn_modelOf(node)),
                                                       /*makesElement=*/1);
                ASSERT_EQ(1, vn_klusterSetFromTagged(vn_modelOf(node), cluster));
                cluster->anim = VN_clusterDataAllocate();
                cluster->anim->keys = VN_clusterKeyAllocate(1, VN_MODELTYPE_SPLINE);
                cluster->anim->nbKeys = 1;
                // The key holds the x of the curve's first point, 0 or 50, so the text shows
                // whether the animation was adjusted along with the points.
                cluster->anim->keys->entries[0] = x;
            }
            // Just the first curve may be selected when the command starts, as the second one
            // comes from the click.
            VN_clearSelection();
            VN_selectGrafnode(list, curves[0], VN_ONLY_NODE);
            user.dialogs = {{{method}, {OK}}};
            clickOn({curves[1]});
            VN_Event *event = nullptr;
            vn_dialogSplineMerge(&event);
            const __VN_Model *joined = vn_modelOf(list->lastSelected);
            std::string text = std::to_string(shapeOf(list->lastSelected)->nbKey) + " keys";
            for (const kluster *each = joined->klusters; each; each = each->next) {
                text += ", cluster";
                for (int i = 0; i < each->nbPoints; ++i)
                    text += " " + std::to_string(each->indexes[i]);
                if (const VN_ClusterKey *key = vn_firstClusterKey(each))
                    text += " with a key at " + std::to_string(int(key->entries[0]));
            }
            addToAccepted(text + "\n");
        }
    user.end();
}

// The skin uses the curves in the order of the clicks. A middle click removes the last ones, beginning with that curve.
TEST_F(CurveCommand, ASkinIsLaidOverPickedCurves)
{
    using enum dialogs::skinning::Item;
    std::vector<__VN_GrafNode *> sections;
    for (const float height : {0.f, 20.f, 40.f}) {
        addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, height}, {20, 10, height}, {40, 0, height}});
        sections.push_back(node);
    }
    // Has two keys where the sections have three, so it can't be part of their skin.
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {20, 10, 0}});
    VN_Event event = eventAt({});
    // A menu event starts the picking and each later call handles one more event, so vn_doSkin
    // keeps the picked curves between calls. The selection shows which curves it holds.
    event.type = VN_EVENT_MENU;
    VN_clearSelection();
    vn_doSkin(&event);
    // The event is shared with the code around it. Each click replaces it as a whole, so its type
    // has to be set again before a menu or key event is sent.
    const auto click = [&](__VN_GrafNode *on, int button) {
        Pointer::under = on;
        event = eventAt({}, button);
        return vn_doSkin(&event);
    };
    for (__VN_GrafNode *section : sections)
        click(section, gl::LEFTMOUSE);
    EXPECT_EQ(VN_graflistCountSelected(list, nullptr), 3);
    click(node, gl::LEFTMOUSE); // another number of keys
    EXPECT_EQ(VN_graflistCountSelected(list, nullptr), 3);
    // The second of three picked curves is clicked, so it and the third one go and only the first
    // remains. The click after this picks the third again, and the skin is made of the first and
    // third.
    click(sections[1], gl::MIDDLEMOUSE);
    EXPECT_EQ(VN_graflistCountSelected(list, nullptr), 1);
    click(sections[2], gl::LEFTMOUSE);

    DialogUser user;
    user.begin();
    user.dialogs = {{{OK}}};
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    EXPECT_EQ(click(sections[0], gl::RIGHTMOUSE), 0);
    // Three sections, the curve that was refused and one skin.
    ASSERT_EQ(nbModels(), 5);
    EXPECT_EQ(vn_modelOf(list->lastSelected)->type, VN_MODELTYPE_PATCH);

    // A curve that is selected before is the first one.
    VN_selectGrafnode(list, sections[1], VN_ONLY_NODE);
    event.type = VN_EVENT_MENU;
    vn_doSkin(&event);
    click(sections[2], gl::LEFTMOUSE);
    EXPECT_TRUE(sections[1]->selected && sections[2]->selected);
    // This is the first picked curve, so both go. The key event then finds nothing to make a skin
    // from, and no dialog answer is prepared for it.
    click(sections[1], gl::MIDDLEMOUSE);
    event.type = VN_EVENT_FASTKEY;
    EXPECT_EQ(vn_doSkin(&event), 0);

    // Escape makes the skin, too, unless there are too few curves.
    for (const size_t picked : {1, 2}) {
        VN_clearSelection();
        event.type = VN_EVENT_MENU;
        vn_doSkin(&event);
        for (size_t i = 0; i < picked; ++i)
            click(sections[i], gl::LEFTMOUSE);
        event.type = VN_EVENT_FASTKEY;
        if (picked > 1)
            user.dialogs = {{{OK}}};
        EXPECT_EQ(vn_doSkin(&event), 0);
        // One picked curve leaves the five models as they were; two add the sixth.
        EXPECT_EQ(nbModels(), picked > 1 ? 6 : 5);
    }
    user.end();
}

// A tube shows its outside whatever the order of the clicks, which chooses the side of a flat ring.
TEST_F(CurveCommand, ASkinOverClosedCurvesFacesOutwards)
{
    DialogUser user;
    user.begin();
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    const auto click = [&](__VN_GrafNode *on, int button) {
        Pointer::under = on;
        VN_Event event = eventAt({}, button);
        vn_doSkin(&event);
    };
    const VN_Vector centre = {103.3f, 57, 31.7f};
    const struct {
        bool nurbs;
        float distance;
    } cases[] = {{false, 20}, {true, 20}, {false, 0}, {true, 0}};
    for (const auto &[nurbs, distance] : cases) {
        SCOPED_TRACE(testing::Message() << (nurbs ? "NURBS" : "splines") << ", distance " << distance);
        std::vector<__VN_GrafNode *> rings;
        for (const float radius : {30.f, 22.7f, 15.4f}) {
            VN_Spline *ring = addRing(radius);
            // The rings shrink from 30 to 15.4. At distance 20 their heights are 0, 20 and 40
            // above the centre and they form a tapering tube; at distance 0 they lie within each
            // other in one plane.
            for (int i = 0; i < ring->nbKey; ++i)
                ring->keys[i].position += centre + VN_Vector{0, 0, distance * float(rings.size())};
            // The NURBS copy becomes a node of its own, and it is this one that is picked, not the
            // spline it was made from.
            if (nurbs)
                add(VN_MODELTYPE_NURBS_CURVE, VN_spline2NurbsCrvKeepCP(ring));
            rings.push_back(node);
        }
        VN_Vector normals[2];
        for (VN_Vector &normal : normals) {
            VN_clearSelection();
            VN_Event event = eventAt({});
            event.type = VN_EVENT_MENU;
            vn_doSkin(&event);
            for (__VN_GrafNode *ring : rings)
                click(ring, gl::LEFTMOUSE);
            user.dialogs = {{{dialogs::skinning::OK}}};
            click(rings[0], gl::RIGHTMOUSE);
            // The second pass picks the same rings in the opposite order, which is the only
            // difference between the two normals.
            std::reverse(rings.begin(), rings.end());

            __VN_Model *skin = vn_modelOf(list->lastSelected);
            ASSERT_EQ(skin->type, nurbs ? VN_MODELTYPE_NURBS_SURFACE : VN_MODELTYPE_PATCH);
            const vn_MeshPtr shown(vn_modelShownMesh(skin));
            ASSERT_GT(shown->nbPolygons, 0);
            const VN_Polygon &side = shown->polygons[0];
            normal = side.normal;
            // A normal that points away from the centre gives a positive product with the
            // direction from the centre to a corner of the same polygon. Since the tube gets
            // narrower upwards, an outward normal also leans up, so the height of the corner adds
            // to the product.
            if (distance > 0) {
                EXPECT_GT(dot(normal, shown->vertices[side.nodes[0].vertex].position - centre), 0);
            }
        }
        // A flat ring has no outside. Its normals must point to opposite sides for the two orders,
        // so their z values differ in sign and the product is negative.
        if (distance == 0) {
            EXPECT_LT(normals[0].z * normals[1].z, 0);
        }
    }
    user.end();
}

// The relation between curves and surface is a global setting. It has to be on before the surface
// is made and is put back at the end for the tests that follow.
TEST_F(CurveCommand, ASurfaceBetweenFourCurvesFollowsThem)
{
    const int former = std::exchange(VN_glbManip.modellingRelation, 1);
    const VN_Vector corners[] = {{0, 0, 0}, {40, 0, 0}, {40, 40, 0}, {0, 40, 0}};
    DialogUser user;
    user.begin();
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    for (const bool nurbs : {false, true}) {
        std::vector<__VN_GrafNode *> curves;
        for (int side = 0; side < 4; ++side) {
            // Each side ends where the next begins, and the remainder brings the fourth back to
            // the first corner. The key halfway gives each curve three keys; the first has them at
            // x = 0, 20 and 40.
            const VN_Vector from = corners[side], to = corners[(side + 1) % 4];
            addSpline(VN_SPLINETYPE_LINEAR, {from, (from + to) * 0.5f, to});
            if (nurbs)
                add(VN_MODELTYPE_NURBS_CURVE, VN_spline2NurbsCrvKeepCP(shapeOf(node)));
            curves.push_back(node);
        }
        clickOn(curves);
        // The bool serves as a count: no dialog is answered for splines and one for NURBS curves.
        user.dialogs.assign(nurbs, {{dialogs::four_sided_surface::OK}});
        EXPECT_EQ(vn_fourSided(nullptr), 1);
        __VN_Model *surface = vn_modelOf(list->lastSelected);
        ASSERT_EQ(surface->type, nurbs ? VN_MODELTYPE_NURBS_SURFACE : VN_MODELTYPE_PATCH);

        const VN_Vector one = {1, 1, 1}, none = {}, up = {0, 0, 5};
        // All four curves are raised by 5 through their models, not their keys, so the surface can
        // only follow if the update takes their positions into account. The shape is read from the
        // model again after the update.
        for (__VN_GrafNode *curve : curves)
            VN_modelSetState(vn_modelOf(curve), &one, &none, &up);
        VN_sceneUpdate(0);
        EXPECT_FLOAT_EQ(nurbs ? float(static_cast<VN_NurbsSrf *>(surface->definition)->points[0].z)
                              : static_cast<VN_Patch *>(surface->definition)->points[0].z,
                        5);
    }
    user.end();
    VN_glbManip.modellingRelation = former;
}

TEST_F(CurveCommand, ACurveIsDraftedOn)
{
    using enum dialogs::drafting::Item;
    using User = DialogUser;
    addSpline(VN_SPLINETYPE_LINEAR, {{0, 0, 0}, {1, 0, 0}});
    DialogUser user;
    user.begin();
    // Reads the shape from the node at each call, so it also holds after a command or an undo has
    // replaced it.
    const auto end = [&] { return shapeOf(node)->keys[shapeOf(node)->nbKey - 1].position; };
    const int steps = vn_historySteps();
    // Trying to redo also shows that no cancelled step is left waiting, which the number of steps
    // alone would not tell.
    const auto expectNoSteps = [&](int before) {
        EXPECT_EQ(vn_historySteps(), before);
        EXPECT_EQ(VN_historyUndoRedo(VN_REDO), 0) << "what was cancelled stays away";
    };
    user.dialogs = {{{APPLY}, {APPLY}, {UNDO}, {CANCEL}}};
    vn_drafting();
    EXPECT_EQ(shapeOf(node)->nbKey, 2);
    expectNoSteps(steps);
    // Two points are drawn, both are undone and one is redone, which leaves three keys. Typing the
    // angle then moves the point that is already there: from (1, 0) it now lies one unit up, at
    // (1, 1).
    user.dialogs = {{{APPLY}, {APPLY}, {UNDO}, {UNDO}, {REDO}, User::typed(TURN, "90"), {OK}}};
    vn_drafting();
    EXPECT_EQ(shapeOf(node)->nbKey, 3);
    EXPECT_TRUE(isAt(end(), 1, 1)) << "the point follows the angle";
    // The arc goes on upwards from (1, 1) and turns left around (0, 1), so a quarter of a circle
    // ends at (0, 2). It adds four keys to the three.
    user.dialogs = {{{ARC}, {APPLY}, {OK}}};
    vn_drafting();
    EXPECT_EQ(shapeOf(node)->nbKey, 7);
    EXPECT_TRUE(isAt(end(), 0, 2)) << "on upwards and to the left";
    // No new arc is applied: the angle changes the one from the previous session. Turning right
    // instead, around (2, 1), it ends at (2, 2).
    user.dialogs = {{User::typed(SWEEP, "-90"), {OK}}};
    vn_drafting();
    EXPECT_TRUE(isAt(end(), 2, 2)) << "the arc follows, too";
    // 0 takes the step back and 1 makes it again, so the end goes to (0, 2) and returns to (2, 2).
    for (const int redo : {0, 1}) {
        EXPECT_EQ(VN_historyUndoRedo(redo), 1);
        EXPECT_TRUE(isAt(end(), redo ? 2 : 0, 2)) << "which is a step of its own";
    }

    // Between the keys of a bezier curve, its handles must keep the arc round.
    addSpline(VN_SPLINETYPE_BEZIER, {{0, 0, 0}, {1, 0, 0}});
    const VN_Vector one = {1, 1, 1}, none = {}, aside = {7, 3, 0};
    // The model is moved, but the points must still be computed in the curve's own coordinates.
    // From (1, 0) a left turn with radius 5 goes around (1, 5) and ends at (6, 5).
    VN_modelSetState(vn_modelOf(node), &one, &none, &aside);
    user.dialogs = {{{ARC}, User::typed(RADIUS, "5"), User::typed(SWEEP, "90"), {APPLY}, {OK}}};
    vn_drafting();
    EXPECT_TRUE(isAt(end(), 6, 5));
    // The arc begins at the second key, parameter 1. Quarter steps also test places between keys,
    // where the handles alone decide how round it is.
    for (float parameter = 1; parameter < float(shapeOf(node)->nbKey - 1); parameter += 0.25f) {
        VN_Vector point;
        VN_splineValue(shapeOf(node), parameter, &point);
        EXPECT_NEAR(length(point - VN_Vector{1, 5, 0}), 5, 0.01f) << parameter;
    }

    // A b-spline is continued by a copy whose keys lie on the curve.
    addSpline(VN_SPLINETYPE_BSPLINE, {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}});
    VN_selectGrafnode(list, node, VN_ONLY_NODE);
    const int before = nbModels(), stepsBefore = vn_historySteps();
    // Cancelling must remove the copy whether or not something was applied to it, and the original
    // must be selected again.
    for (const bool applies : {true, false}) {
        user.dialogs = {{{CANCEL}}};
        if (applies)
            user.dialogs[0].push_front({APPLY});
        vn_drafting();
        EXPECT_EQ(nbModels(), before);
        expectNoSteps(stepsBefore);
        EXPECT_EQ(list->lastSelected, node);
        EXPECT_NE(node->selected, VN_SELECTED_NOT);
    }
    user.end();
}

// Values are typed before there is an arc, the sweep angle passes 0, where there is no arc, and steps are typed before
// the next arc is drawn.
TEST_F(CurveCommand, AnArcThatIsDrawnAnewTakesNoPointsOfTheCurve)
{
    using enum dialogs::drafting::Item;
    using User = DialogUser;
    std::vector<VN_Vector> line;
    for (int i = 0; i < 10; ++i)
        line.push_back({float(i), 0, 0});
    addSpline(VN_SPLINETYPE_LINEAR, line);
    DialogUser user;
    user.begin();
    // Three arc points are drawn on the ten keys, taken away at angle 0 and replaced by five,
    // which makes 15. If the three were taken away twice, the second time would cost the line its
    // keys from 7 to 9.
    user.dialogs = {{{ARC},
                     User::typed(STEPS, "3"),
                     User::typed(SWEEP, "30"),
                     {APPLY},
                     User::typed(SWEEP, "0"),
                     {APPLY},
                     User::typed(STEPS, "5"),
                     User::typed(SWEEP, "-30"),
                     {OK}}};
    vn_drafting();
    ASSERT_EQ(shapeOf(node)->nbKey, 15);
    for (int i = 0; i < 10; ++i)
        EXPECT_TRUE(isAt(shapeOf(node)->keys[i].position, float(i), 0)) << i;
    const VN_SplineKey *keys = shapeOf(node)->keys;
    // The line runs to the right and the arc was last drawn with a negative angle, so it must bend
    // clockwise, which makes z negative.
    EXPECT_LT(cross(keys[9].position - keys[8].position, keys[14].position - keys[13].position).z, 0);
    user.end();
}

TEST_F(CurveCommand, ACurveIsTurnedAndOpenedOnTrial)
{
    using enum dialogs::curve_controls::Item;
    using User = DialogUser;
    const VN_Spline *ring = addRing(10);
    DialogUser user;
    user.begin();
    user.dialogs = {{{REVERSE_U}, {CLOSED_U}, {CANCEL}}};
    vn_dialogCurveControls();
    EXPECT_TRUE(isAt(ring->keys[0].position, -10, -10));
    EXPECT_TRUE(ring->closed);
    // Reversed, and beginning at the second key: the third one becomes the first.
    user.dialogs = {{{REVERSE_U}, User::typed(SHIFT_U, "1"), {CLOSED_U}, {OK}}};
    // Reversing gives (-10, 10), (10, 10), (10, -10), (-10, -10). Beginning one key later puts
    // (10, 10) first and (10, -10) second.
    vn_dialogCurveControls();
    ring = shapeOf(node);
    EXPECT_FALSE(ring->closed);
    EXPECT_TRUE(isAt(ring->keys[0].position, 10, 10));
    EXPECT_TRUE(isAt(ring->keys[1].position, 10, -10));
    EXPECT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_TRUE(isAt(shapeOf(node)->keys[0].position, -10, -10));

    // A cap keeps its direction open.
    VN_NurbsSrf *surface = VN_nurbsGrid(4, 4, 10, 10, 2, 2);
    surface->vStartCap = 1;
    add(VN_MODELTYPE_NURBS_SURFACE, surface);
    user.dialogs = {{{CLOSED_U}, {CANCEL}}};
    vn_dialogCurveControls();
    user.end();
}

TEST_F(CurveCommand, NurbsCurvesAreMergedAsTheUserChooses)
{
    using enum dialogs::merge_nurbs::Item;
    const auto addCurve = [&](float x) {
        __VN_NurbsCrv *curve = VN_nurbsCrvAllocate();
        curve->dir.order = 4;
        for (int i = 0; i < 5; ++i)
            VN_nurbsCrvAddPoint(curve, i, 0, x + float(10 * i), float(i % 2), 0, 1);
        add(VN_MODELTYPE_NURBS_CURVE, curve);
        return node;
    };
    __VN_GrafNode *other = addCurve(60);
    addCurve(0);
    DialogUser user;
    user.begin();
    view.viewport = {0, short(VN_xmaxscreen), 0, short(VN_ymaxscreen)};
    // The cancelled round comes first, so both rounds start with two curves and only the accepted
    // one adds a third.
    for (const bool accepts : {false, true}) {
        clickOn({other});
        user.dialogs = {{{BLEND}, {accepts ? OK : CANCEL}}};
        VN_Event *event = nullptr;
        vn_dialogSplineMerge(&event);
        EXPECT_EQ(nbModels(), accepts ? 3 : 2);
    }
    const VN_NurbsDir &dir = shapeOf<__VN_NurbsCrv>(list->lastSelected)->dir;
    // Five and five points are joined, so nine allows the curves to share at most one.
    EXPECT_GE(dir.noPoints, 9);
    EXPECT_EQ(dir.order, 4);
    user.end();
}

TEST_F(CurveCommand, SurfacesAreMergedWhereTheirBordersWerePicked)
{
    const auto addSheet = [&](float x, VN_SplineType type = VN_SPLINETYPE_LINEAR) {
        VN_Patch *sheet = VN_patchGrid(2, 2, 20, 20, type, type);
        for (int i = 0; i < sheet->uNbPoints * sheet->vNbPoints; ++i) {
            VN_Hvector &point = sheet->points[i];
            // The grid's z becomes y, which stands the sheet up in the plane of the front view.
            // The surface has to be updated after its points were changed.
            point = {point.x + x, point.z, 0, 1};
        }
        VN_patchUpdateSurface(sheet);
        add(VN_MODELTYPE_PATCH, sheet);
        return node;
    };
    __VN_GrafNode *left = addSheet(-19.5f), *right = addSheet(20.5f); // both borders are under the pointer
    __VN_GrafNode *round = addSheet(20.5f, VN_SPLINETYPE_CARDINAL);
    // The second click repeats the first sheet, and the third is on one of another spline type.
    clickOn({left, left, round, right}); // the second and third ones are refused
    vn_patchMerge(nullptr);
    ASSERT_EQ(nbModels(), 4);
    const auto *merged = shapeOf<VN_Patch>(list->lastSelected);
    EXPECT_EQ(merged->uNbPoints * merged->vNbPoints, 3 * 6);

    // A click on a patch is refused, as the first surface isn't one.
    const auto addNurbs = [&](float x) {
        VN_NurbsSrf *sheet = VN_nurbsGrid(2, 2, 20, 20, 2, 2);
        for (int i = 0; i < sheet->noPoints; ++i)
            sheet->points[i] = {sheet->points[i].x + double(x), sheet->points[i].z, 0, 1, 0};
        add(VN_MODELTYPE_NURBS_SURFACE, sheet);
        return node;
    };
    __VN_GrafNode *first = addNurbs(-19.5f), *second = addNurbs(20.5f);
    clickOn({first, left, second});
    // The pause is switched off just for the refused click and put back to 1 after the command.
    VN_pauseFactor = 0;
    vn_patchMerge(nullptr);
    VN_pauseFactor = 1;
    const auto &marked = *shapeOf<VN_NurbsSrf>(first);
    EXPECT_EQ(marked.pickDirection, 0) << "its border on the right was highlighted";
    EXPECT_EQ(marked.pickU, marked.uDir.end);

    // Round surfaces can also overlap.
    PresentUser user;
    __VN_GrafNode *other = addSheet(-19.5f, VN_SPLINETYPE_CARDINAL);
    user.dialogs = {{{dialogs::merge_patches::OVERLAP},
                     DialogUser::typed(dialogs::merge_patches::ROWS, "1"),
                     {dialogs::merge_patches::OK}}};
    gl::setvaluator(gl::MOUSEX, SIZE / 2, 0, VN_xmaxscreen);
    gl::setvaluator(gl::MOUSEY, SIZE / 2, 0, VN_ymaxscreen);
    clickOn({other, round});
    vn_patchMerge(nullptr);
    // An answer that is left over would mean that the dialog never asked for it.
    EXPECT_TRUE(user.dialogs.empty());
    // Four models from the first merge, two NURBS sheets, the second round sheet and the new
    // surface make eight. The NURBS picks above therefore left no surface behind.
    ASSERT_EQ(nbModels(), 8);
    addToAccepted(std::to_string(shapeOf<VN_Patch>(list->lastSelected)->uNbPoints) + " by " +
                  std::to_string(shapeOf<VN_Patch>(list->lastSelected)->vNbPoints) + " points\n");
}
