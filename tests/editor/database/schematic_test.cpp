// Where the schematic shows the elements of a scene

#include "core/model/schematic.h"
#include "dialogs/schematic_layout.h"
#include "editor/schematic.h"

#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/savekey.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/material.h"
#include "core/matter/texture2d_types.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/instance.h"
#include "core/model/parenting.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "draw/interface_colours.h"
#include "draw/view_projection.h"
#include "editor/model/instance_edit.h"
#include "editor/motion/commands.h"
#include "editor/schematic/draw.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"
#include "platform/gl/gl_test.h"
#include "tests/database/current_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/formula.h"
#include "tests/one_command.h"

namespace
{
// Works on bare elements whose relations and coordinates are set by hand, without a view or real
// nodes. The layout settings are global, so they are copied before a test can change them and put
// back afterwards.
struct Schematic : CurrentScene {
    VN_SchemSettings former = VN_glbSchem;
    void TearDown() override
    {
        VN_glbSchem = former;
        CurrentScene::TearDown();
    }

    // Adds an element as a load does, before it gets its place.
    __VN_Elem *add(const char *name, __VN_Elem *father, __VN_Elem *instanceOf = nullptr)
    {
        __VN_Elem *elem = vn_elementOf(addModel(name));
        // VN_schemProcessAllNewElems gives places to elements in this state; one that is settled
        // stays where it is.
        elem->isNew = VN_ELEM_LOADING;
        elem->grafNode = &node;
        if (father)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, father->index, VN_REL_PARENT_LINK);
        if (instanceOf)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, instanceOf->index, VN_REL_INSTANCE_MASTER);
        // The layout follows the hierarchy, which must be brought up to date after the relations
        // were added.
        VN_elemdictUpdateModelHierarchy(dict);
        return elem;
    }
    static std::vector<float> at(const __VN_Elem *elem) { return {elem->schemX, elem->schemY}; }

    // Shared by all elements of "add", which only need some node to point to.
    __VN_GrafNode node = {};
};
} // namespace

TEST_F(Schematic, ChildrenHangSideBySideUnderTheirParent)
{
    __VN_Elem *car = add("car", nullptr), *left = add("left", car), *right = add("right", car);
    // An instance without a father hangs under its master as a child would.
    __VN_Elem *copy = add("copy", nullptr, left);
    VN_schemProcessAllNewElems(dict, /*relayout=*/1);
    EXPECT_EQ(at(left), (std::vector{car->schemX - 1.25f, car->schemY - 2}));
    EXPECT_EQ(at(right), (std::vector{car->schemX + 1.25f, car->schemY - 2}));
    EXPECT_EQ(at(copy), (std::vector{left->schemX, left->schemY - 2}));

    // Now a child stands 3.5 to the right of its parent, and siblings are stacked 2 apart, the
    // later one higher.
    VN_glbSchem.growsRight = 1;
    VN_schemProcessAllNewElems(dict, /*relayout=*/1);
    EXPECT_EQ(at(left)[0], car->schemX + 3.5f);
    EXPECT_EQ(right->schemY - left->schemY, 2);
}

// A change can still be pending when the scene is deleted.
TEST_F(Schematic, AnEmptiedSceneHasNothingToSettle)
{
    __VN_Elem *car = add("car", nullptr);
    // Leaves a change pending, which the update below then meets without any chapters.
    EXPECT_EQ(1, VN_schematicHierOperation(nullptr, dict, car, chapters::models, VN_SCHEMATIC_LINKED));
    VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
    vn_schematicUpdate();
    EXPECT_EQ(nullptr, dict->chapters);
    // The dispose left no chapters, so they are loaded again for the fixture's own clean-up.
    VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
}

// Elements placed by the user keep their distances. Files don't say which parent is collapsed, only how many are.
TEST_F(Schematic, ALoadedSceneStandsToTheRightOfWhatIsThere)
{
    __VN_Elem *old = add("old", nullptr);
    old->isNew = VN_ELEM_SETTLED;
    old->schemX = 8;
    // The new elements are put beside this bounding box, so it must be known before they are
    // processed.
    VN_schemComputeHierarchiesBBox(dict);

    __VN_Elem *root = add("root", nullptr), *child = add("child", root);
    root->schemX = -4;
    child->schemX = -1;
    child->schemY = -3;
    // The count includes the node's own fold and those above it. The root has 1 with nothing above
    // it, so it is folded itself; the child also has 1, all of it from the root. That is why only
    // the root gets the flag 2 below.
    root->schemHidden = child->schemHidden = 1;
    child->schemFlags = 1;
    VN_schemProcessAllNewElems(dict, /*relayout=*/0);
    EXPECT_EQ(at(old), (std::vector{8.0f, 0.0f}));
    // The whole tree is shifted by 14: the root from -4 to 10, the child from -1 to 13. Heights
    // don't change.
    EXPECT_EQ(at(root), (std::vector{10.0f, 0.0f}));
    EXPECT_EQ(at(child), (std::vector{13.0f, -3.0f}));
    EXPECT_EQ(root->schemFlags, 2);
    EXPECT_EQ(child->schemFlags, 1);
    EXPECT_EQ(root->schemBox[2], 12); // the hidden child takes no room

    VN_schemProcessAllNewElems(dict, /*relayout=*/1);
    // The child's flag 1 keeps its distance even in a new layout; without it, an only child would
    // hang straight below, at 0 and -2.
    EXPECT_EQ(child->schemX - root->schemX, 3);
    EXPECT_EQ(child->schemY - root->schemY, -3);
}

TEST_F(Schematic, AllIsLaidOutInRowsAsWideAsTheView)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SCHEMATIC;
    // The view is 10 wide around the centre, from -5 to 5, so the first box starts half a unit
    // inside it, at -4.5.
    camera.fov = 10;
    camera.aspect = 1;
    __VN_Grafport view = {};
    view.camera = &camera;

    __VN_Elem *right = add("right", nullptr), *left = add("left", nullptr), *child = add("child", left);
    // Although it was added first, the larger x puts it behind "left".
    right->schemX = 3;
    VN_schematicSort(&view, dict, /*selectedOnly=*/0);
    EXPECT_EQ(at(left), (std::vector{-4.5f, 4.0f}));
    EXPECT_EQ(at(child), (std::vector{-4.5f, 2.0f}));
    EXPECT_EQ(at(right), (std::vector{-2.0f, 4.0f}));

    // The tree of "left" is higher, as it has a child.
    VN_glbSchem.sortType = 1; // the highest first
    VN_glbSchem.wrapsRows = 1;
    // The view now reaches from -2 to 2. Beside "left" at -1.5 the next box would start at 1 and
    // not fit, so it wraps to a new row. The child stands at 1 - 2 = -1, and the row begins 1.5
    // below that.
    camera.fov = 4;
    VN_schematicSort(&view, dict, /*selectedOnly=*/0);
    EXPECT_EQ(at(left), (std::vector{-1.5f, 1.0f}));
    EXPECT_EQ(at(right), (std::vector{-1.5f, -2.5f})); // below the child
}

namespace
{
// Models as users make them. One unit of the view is 40 pixels; its lower left corner is the origin.
struct SchematicOfScene : Schematic {
    void SetUp() override
    {
        Schematic::SetUp();
        VN_uniqueNameFlag = 0;
        VN_historySetActive(1);
        camera.viewType = VN_VIEW_SCHEMATIC;
        camera.position = {10, 10, 100};
        camera.interest = {10, 10, 0};
        camera.nearPlane = 1;
        camera.farPlane = 1000;
        // 20 units on 800 pixels make 40 pixels a unit, and with the centre at 10 the left edge is
        // 10 - 20 / 2 = 0.
        camera.fov = 20;
        camera.aspect = camera.aspectScale = 1;
        view.camera = &camera;
        view.viewport = {0, 799, 0, 799};
        view.glWindow = -1;
        view.grafList = VN_procData->grafIndex;
    }
    void TearDown() override
    {
        vn_schematicHold(nullptr, nullptr); // the view is deleted
        VN_historyDispose();
        Schematic::TearDown();
        VN_uniqueNameFlag = 1;
    }

    // Only roots are entered in "models". A test that later gives a root a father, or deletes it,
    // must take it out of "models" itself, and one that cuts a child off must enter it.
    __VN_GrafNode *make(const char *name, __VN_GrafNode *father = nullptr)
    {
        __VN_Model *model = VN_modelAllocate(name);
        __VN_GrafNode *made = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        father ? void(VN_modelCreateParent(father, made, VN_KEEP_SELECTION)) : models.push_back(model);
        return made;
    }
    static __VN_Elem *elementOfNode(const __VN_GrafNode *made) { return vn_elementOf(vn_modelOf(made)); }
    bool operate(const __VN_GrafNode *made, VN_SchematicOperation operation)
    {
        return VN_schematicHierOperation(&view, dict, elementOfNode(made), chapter(VN_CHAP_MODELS),
                                         operation);
    }
    // Settles pending changes before it reads. That can move other boxes and also the camera, so
    // some tests call it just for this effect.
    static float x(const __VN_GrafNode *made)
    {
        vn_schematicUpdate();
        return elementOfNode(made)->schemX;
    }

    // Returns the first two boxes that overlap, or "".
    std::string overlapping() const
    {
        vn_schematicUpdate();
        std::vector<vn_DrawnNode> drawn;
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (const vn_DrawnNode shown = vn_drawnNodeOf(node, VN_glbSchem.dispFlags); shown.elem)
                drawn.push_back(shown);
        for (size_t i = 0; i < drawn.size(); ++i)
            for (size_t j = 0; j < i; ++j) {
                const __VN_Elem &a = *drawn[i].elem, &b = *drawn[j].elem;
                // Places are compared by their distance, which must be below the box size in both
                // directions. The 0.01 lets boxes touch: with a width of 2, a distance of 1.995 is
                // no overlap, but 1.98 is one.
                if (std::fabs(a.schemX - b.schemX) < drawn[i].size.width - 0.01f &&
                    std::fabs(a.schemY - b.schemY) < drawn[i].size.height - 0.01f)
                    return std::string(b.listNode->name) + " and " + a.listNode->name;
            }
        return "";
    }

    VN_Camera camera = {};
    __VN_Grafport view = {};
};
} // namespace

TEST_F(SchematicOfScene, TreesMakeRoomForThoseBesideThem)
{
    __VN_GrafNode *first = make("first"), *car = make("car"), *last = make("last");
    // The roots stand 2.5 apart, so "first" is at start - 5 and "car" at start - 2.5.
    const float start = x(last);
    EXPECT_EQ(start - x(car), 2.5f);
    make("left", car);
    __VN_GrafNode *right = make("right", car);
    EXPECT_EQ(x(last) - x(right), 2.5f);
    // The children stand 2.5 and 5 to the right of "first", and their middle is 3.75. The tree is
    // one place wider than the car alone, which pushes "last" by 2.5.
    EXPECT_EQ(x(car) - x(first), 3.75f); // in the middle above its children
    EXPECT_EQ(x(last), start + 2.5f);

    // The area is made large enough for the link to lie inside it.
    VN_glbSchem.area[0] = VN_glbSchem.area[2] = -100;
    VN_glbSchem.area[1] = VN_glbSchem.area[3] = 100;
    const int kinds = VN_glbSchem.dispFlags;
    const auto calls = gl::record([&] { vn_schematicDrawLinks(vn_drawnNodeOf(right, kinds), kinds); });
    // Two vertices make one line; a second line would mean that a link is drawn twice.
    EXPECT_EQ(2, std::ranges::count_if(calls, [](auto &call) { return call.starts_with("v2f("); }))
        << "a line leads to its father";

    // Folding moves the car back by 1.25, as it no longer needs the middle of two children. The
    // camera must move by as much.
    const float onScreen = x(car) - camera.position.x;
    EXPECT_TRUE(operate(car, VN_SCHEMATIC_COLLAPSE));
    EXPECT_EQ(x(last), start);
    EXPECT_EQ(x(car) - camera.position.x, onScreen); // stays under the pointer
    EXPECT_TRUE(operate(car, VN_SCHEMATIC_EXPAND));
    EXPECT_EQ(x(last), start + 2.5f);

    VN_graflistDeleteNode(list, car, /*deleteBranch=*/1);
    // Both places of the tree are gone, so "last" moves 5 to the left of where it was.
    EXPECT_EQ(x(last), start - 2.5f);
    ASSERT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
    EXPECT_EQ(x(last), start + 2.5f);
    models.erase(models.begin() + 1); // it was freed by the history
    // Undo made a new model, which has to be found by its name.
    models.push_back(vn_modelOf(VN_grafnodeGetByName(list, "car", VN_GRAF_MODEL)));
}

// Also while the scene is shown in a view
TEST_F(SchematicOfScene, UndoPutsAllBackToTheLastPlace)
{
    // Flattens the state of each box into plain numbers, so that a comparison covers the place,
    // the size, the bounds and the flags at once.
    const auto positions = [] {
        std::vector<std::vector<float>> boxes;
        for (const vn_SchematicBoxState &place : vn_schematicLayout().boxes)
            boxes.push_back({float(place.chapter), float(place.elem), place.x, place.y, place.width,
                             place.box[0], place.box[1], place.box[2], place.box[3], float(place.flags)});
        return boxes;
    };
    // An active, visible view is entered in the global template for this test. It belongs to the
    // fixture, so the former views must be put back before the end.
    view.active = view.visible = 1;
    const int views = std::exchange(VN_template.nbViews, 1);
    __VN_Grafport *former = std::exchange(VN_template.views, &view);

    __VN_GrafNode *car = make("car"), *ball = make("ball");
    make("wheel", car);
    // An offset of 0.3 is no place that the layout would choose. Undo can only bring it back if
    // the place was stored, not computed again.
    elementOfNode(ball)->schemX += 0.3f; // as placed by the user
    elementOfNode(ball)->schemFlags |= VN_SCHEM_USER_PLACED;
    // The ball was moved outside of any command; this empty one stands between that move and the
    // command that is undone.
    vn_historyBeginCommand("");
    vn_historyEndCommand();
    const auto before = positions();

    vn_historyBeginCommand("more");
    // Gives three new roots and two new children of the car, so both kinds of place change in one
    // command.
    for (int i = 0; i < 5; ++i)
        make("new", i % 2 ? car : nullptr);
    vn_historyEndCommand();
    const auto after = positions();
    // The second round shows that a redo leaves a state from which undo works again.
    for (int round = 0; round < 2; ++round) {
        vn_historyUndoCommand();
        EXPECT_EQ(before, positions()) << round;
        vn_historyRedoCommand();
        EXPECT_EQ(after.size(), positions().size()) << round;
    }
    VN_template.views = former;
    VN_template.nbViews = views;
}

// The box that was clicked must stay under the pointer when others make room. If the box itself moves to another
// parent, the view must stay where it is.
TEST_F(SchematicOfScene, WhatWasClickedStaysUnderThePointer)
{
    __VN_GrafNode *first = make("first"), *ball = make("ball"), *last = make("last");
    make("part", first);
    // From here on the view follows the ball: when "first" gets a second child, the ball is pushed
    // to the right and the camera goes with it.
    vn_schematicHold(&view, elementOfNode(ball));
    const float before = x(ball), onScreen = before - camera.position.x;
    make("another part", first);
    // Without this move the next check would pass even if the camera never followed.
    EXPECT_NE(before, x(ball));
    EXPECT_NEAR(onScreen, x(ball) - camera.position.x, 1e-4f);

    // Here the change concerns the clicked box itself: "first" gets another child, and "last" goes
    // below "first". The camera must keep its position both times.
    for (__VN_GrafNode *clicked : {first, last}) {
        vn_schematicHold(&view, elementOfNode(clicked));
        const VN_Vector position = camera.position;
        clicked == first ? void(make("a third part", first))
                         : VN_modelCreateParent(first, last, VN_KEEP_SELECTION);
        x(clicked);
        EXPECT_EQ(position.x, camera.position.x);
        EXPECT_EQ(position.y, camera.position.y);
    }
    // It has a father now, so it is no longer one of the roots in "models".
    std::erase(models, vn_modelOf(last));
}

// The next click must hit the box that the user sees.
TEST_F(SchematicOfScene, NothingMovesUnderThePointerForWhatIsDoneElsewhere)
{
    __VN_GrafNode *house = make("house"), *first = make("door", house), *second = make("window", house),
                  *tree = make("tree"), *fence = make("fence");
    const std::vector nodes = {house, first, second, tree, fence};
    // Takes places relative to the camera, as only these tell what the user sees. A box and the
    // camera may move together without a difference.
    const auto seen = [&] {
        std::vector<float> positions;
        for (const __VN_GrafNode *node : nodes)
            positions.push_back(x(node) - camera.position.x);
        return positions;
    };
    const std::vector<float> before = seen();
    vn_schematicHold(&view, elementOfNode(house));
    // The first material and the first key add elements to other chapters, which aren't shown yet
    // and so must not push any model aside.
    __VN_Material *material = VN_materialAllocate();
    VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
    VN_materialAssociate(vn_modelOf(house), material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    EXPECT_EQ(before, seen()) << "the first material";
    VN_savekeyModel(vn_modelOf(house), VN_FCV_MODEL_TRANSLATION_X, /*value=*/3, /*link=*/0);
    EXPECT_EQ(before, seen()) << "the first key";

    vn_schematicHold(&view, elementOfNode(fence));
    // 899 lies outside the viewport, which ends at 799, so the fence is no longer held. Otherwise
    // the camera would follow it into the gap that the tree leaves, and the house would move on
    // the screen.
    vn_schematicReleaseOutside(view.viewport.xmax + 100, 10); // at the panel's "Delete"
    VN_graflistDeleteNode(list, tree, /*deleteBranch=*/1);
    EXPECT_EQ(before[0], seen()[0]) << "a deletion";
    // Forgets the deleted tree: whatever isn't found in the list any more must not be disposed of
    // again.
    std::erase_if(models,
                  [&](const __VN_Model *model) { return !VN_findGlData(list, (void *)model, VN_GRAF_ANY); });

    // When materials are shown, they get places of their own.
    vn_schematicShowKinds(dict, VN_SCHEM_SHOW_MATTER);
    EXPECT_EQ("", overlapping());
    disposeMaterials();
    // Elements below the top level hold curves, those at the top a VN_HierAnim. The pointer is
    // taken out of the element first, so that nothing can reach the data after it is freed.
    for (__VN_Elem *elem : vn_liveElements(dict->chapters[chapter(VN_CHAP_ANIMATION)])) {
        void *const data = std::exchange(elem->data, nullptr);
        if (auto *curve = static_cast<fcurve *>(data); elem->hierLevel > 0) {
            VN_fcurveDispose(&curve);
        } else {
            VN_hieranimDispose(static_cast<VN_HierAnim *>(data));
            // VN_hieranimDispose clears only the contents; the structure itself is freed here.
            free(data);
        }
    }
}

TEST_F(SchematicOfScene, NoTwoBoxesLieOnEachOther)
{
    __VN_GrafNode *wheel = make("wheel"), *car = make("car");
    make("rim", wheel);
    make("tyre", wheel);
    // Makes a model an instance of the wheel, whose two children it must take over when it is
    // expanded.
    const auto instance = [&](const char *name, __VN_GrafNode *father) {
        __VN_GrafNode *made = make(name, father);
        vn_modelOf(made)->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(vn_modelOf(made), vn_modelOf(wheel));
        return made;
    };
    // Two instances share a father and one is a root, so expansion must find room both within a
    // tree and between trees.
    std::vector<__VN_GrafNode *> copies = {instance("front", car), instance("rear", car),
                                           instance("spare", nullptr)};
    make("last");
    VN_graflistUnselectAll(list);
    for (__VN_GrafNode *node : copies)
        node->selected = VN_SELECTED_NODE;
    // The nodes were selected directly, without the selection functions, so the list has to be
    // told that there are several.
    list->multiSelect = 1;
    VN_expandInstance(/*all=*/0);
    EXPECT_EQ("", overlapping()) << "of expanded instances";
    // Expansion changes which models there are, so the collection is made anew from the list.
    models.clear();
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        if (node->type == VN_GRAF_MODEL)
            models.push_back(vn_modelOf(node));

    // A sorted scene lies on both sides of the centre.
    for (const float position : {-6.0f, -3.5f, 0.0f, 3.0f}) {
        __VN_Elem *elem = add("loaded", nullptr);
        elem->schemX = position;
    }
    VN_schemProcessAllNewElems(dict, /*relayout=*/0);
    EXPECT_EQ("", overlapping()) << "of a scene that joins another";
}

TEST_F(SchematicOfScene, IsSeenFromAnyDistance)
{
    gl::resetAll();
    gl::prefposition(0, 799, 0, 799);
    const int window = gl::winopen("schematic");
    gl::RGBmode();
    gl::gconfig();
    // In a row at 2.5 units each, 2000 boxes span about 5000 units. On 800 pixels that is more
    // than 6 units a pixel.
    for (int i = 0; i < 2000; ++i)
        make("part");
    VN_Vector low, high;
    ASSERT_TRUE(vn_schematicComputeBounding(list, &camera, /*allNodes=*/1, &low, &high));
    const float width = high.x - low.x, pixel = width / 800;
    VN_glbSchem.boxWidth = VN_glbSchem.boxHeight = 1;
    // A flat box can fall between two rows of pixels. Four offsets make sure that it isn't just
    // one lucky position in which the boxes show up.
    for (const float up : {0.0f, 0.25f, 0.5f, 0.75f}) { // of a pixel: boxes are lower than that
        // A square as wide as the row, with the row near its middle. The same rectangle goes to
        // the schematic's settings and to the projection, which have to agree.
        const float bottom = low.y - width / 2 + up * pixel, area[] = {low.x, high.x, bottom, bottom + width};
        std::copy(area, area + 4, VN_glbSchem.area);
        gl::ortho2(area[0], area[1], area[2], area[3]);
        gl::cpack(0);
        gl::clear();
        gl::cpack(0xffffff);
        VN_pickingMode = 1; // only boxes
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            vn_schematicDraw(node, &camera);
        VN_pickingMode = 0;
        const std::vector<uint32_t> pixels = gl::image(window).pixels;
        // Boxes are drawn on black, so any pixel with a colour belongs to one. The mask leaves out
        // the top byte, which holds no colour.
        EXPECT_GT(std::ranges::count_if(pixels, [](uint32_t seen) { return seen & 0xffffff; }), 100) << up;
    }
    gl::resetAll();
}

// The view must move back together with the boxes, so that the next click hits what the user sees.
TEST_F(SchematicOfScene, UndoLeavesAllBoxesWhereTheyWereSeen)
{
    const char *const names[] = {"a", "b", "c", "d"};
    for (const char *name : names)
        make(name);
    // Nodes are looked up by name each time, because undo can replace them and a kept pointer
    // would then be stale.
    const auto node = [this](const char *name) { return VN_grafnodeGetByName(list, name, VN_GRAF_ANY); };
    const auto seen = [&] {
        std::vector<float> positions;
        for (const char *name : names)
            positions.push_back(x(node(name)) - camera.position.x);
        return positions;
    };
    const std::vector<float> before = seen();
    for (const char *clicked : names) {
        SCOPED_TRACE(clicked);
        vn_schematicHold(&view, elementOfNode(node(clicked)));
        // Both moves belong to one command, so that a single undo takes them back together.
        inOneCommand([&] {
            for (const char *child : {"c", "d"}) {
                // The former parent must be recorded before the change, or undo would have nothing
                // to return to.
                VN_modelSaveHistoryParenting(node(child), node("b"), /*cut=*/0);
                VN_modelCreateParent(node("b"), node(child), VN_KEEP_SELECTION);
            }
        });
        // Makes sure that something moved, as otherwise the check after the undo would prove
        // nothing.
        EXPECT_NE(seen(), before);
        ASSERT_EQ(VN_historyUndoRedo(VN_UNDO), 1);
        EXPECT_EQ(seen(), before);
        VN_schemComputeHierarchiesBBox(dict); // as at the next selection
        // The recomputed bounds must not set off another layout or shift the camera a second time.
        EXPECT_EQ(seen(), before);
    }
    models.clear();
    for (const char *name : names)
        models.push_back(vn_modelOf(node(name)));
}

// A model that was cut off must move away, as later children of its former parent would be placed there.
TEST_F(SchematicOfScene, WhatIsCutOffGetsAPlaceOfItsOwn)
{
    // Counts the different places; a result as large as the number of nodes means that no two
    // share one. The call of "x" comes first in the braces, so the layout is settled before the
    // height is read.
    const auto boxes = [&](const std::vector<__VN_GrafNode *> &nodes) {
        std::set<std::pair<float, float>> positions;
        for (const __VN_GrafNode *node : nodes)
            positions.insert({x(node), elementOfNode(node)->schemY});
        return positions.size();
    };
    __VN_GrafNode *father = make("father"), *first = make("first"), *second = make("second");
    VN_modelCreateParent(father, first, VN_KEEP_SELECTION);
    const float still = x(father);
    vn_modelCutFromFather(first);
    EXPECT_EQ(x(father), still);
    EXPECT_EQ(boxes({father, first, second}), 3u);
    // The second model becomes the only child and gets the place straight below the father, where
    // the first one was. Had the first stayed there, only two places would be counted.
    VN_modelCreateParent(father, second, VN_KEEP_SELECTION);
    EXPECT_EQ(boxes({father, first, second}), 3u);
    // "first" stays in "models", as the cut made it a root again.
    std::erase(models, vn_modelOf(second));
}

// Shapes and clusters have no boxes. A skin has many of them.
TEST_F(SchematicOfScene, WhatHasNoBoxTakesNoRoom)
{
    __VN_GrafNode *nodes[4];
    for (auto &node : nodes)
        node = make("part");
    // Distances from the first node are enough, since the whole row may shift.
    const auto positions = [&] {
        std::vector<float> result;
        for (const __VN_GrafNode *node : nodes)
            result.push_back(x(node) - x(nodes[0]));
        return result;
    };
    EXPECT_EQ((std::vector{0.0f, 2.5f, 5.0f, 7.5f}), positions());
    // If shapes counted as children, this node would become three places wide and push the last
    // one away.
    for (int i = 0; i < 3; ++i)
        VN_edAddShape(vn_modelOf(nodes[2]));
    VN_modelCreateParent(nodes[1], nodes[3], VN_KEEP_SELECTION);
    // The fourth node now hangs straight below the second, and its place at 7.5 is free.
    EXPECT_EQ((std::vector{0.0f, 2.5f, 5.0f, 2.5f}), positions());
    make("child", nodes[2]);
    make("child", nodes[1]);
    // The second node has two children, at 2.5 and 5, and stands above their middle at 3.75, which
    // pushes the third to 7.5. The third has one real child and needs no more room than before.
    EXPECT_EQ((std::vector{0.0f, 3.75f, 7.5f, 2.5f}), positions());
    std::erase(models, vn_modelOf(nodes[3]));
}

TEST_F(SchematicOfScene, WhatHangsBelowAFoldedNodeIsHiddenAndNothingElse)
{
    __VN_GrafNode *car = make("car"), *axle = make("axle", car), *wheel = make("wheel", axle);
    // Reads how many folds apply to each node, counting its own. A folded node with 1 is still
    // seen; what hangs below it is not.
    const auto hidden = [&] {
        vn_schematicUpdate();
        return std::vector{elementOfNode(car)->schemHidden, elementOfNode(axle)->schemHidden,
                           elementOfNode(wheel)->schemHidden};
    };
    EXPECT_FALSE(operate(wheel, VN_SCHEMATIC_COLLAPSE)) << "there is nothing below it";
    EXPECT_FALSE(operate(wheel, VN_SCHEMATIC_EXPAND));
    EXPECT_TRUE(operate(axle, VN_SCHEMATIC_COLLAPSE));
    // Folding twice must change nothing, or the counts would grow and a single expansion couldn't
    // bring the nodes back.
    EXPECT_FALSE(operate(axle, VN_SCHEMATIC_COLLAPSE));
    EXPECT_TRUE(operate(car, VN_SCHEMATIC_COLLAPSE));
    // The car counts its own fold, the axle its own and the car's, and the wheel both of those
    // above it.
    EXPECT_EQ(hidden(), (std::vector{1, 2, 2}));

    __VN_GrafNode *seat = make("seat", car);
    vn_schematicUpdate();
    // A child that is added below a folded node is hidden from the start.
    EXPECT_EQ(elementOfNode(seat)->schemHidden, 1);
    char reason[256] = "";
    // The axle loses the car's fold and keeps its own: 2 - 1 = 1, and the same for the wheel below
    // it.
    EXPECT_EQ(VN_modelCut(axle, reason), 1) << reason;
    models.push_back(vn_modelOf(axle));
    EXPECT_EQ(hidden(), (std::vector{1, 1, 1})); // the folded model itself is visible again

    EXPECT_TRUE(operate(axle, VN_SCHEMATIC_EXPAND));
    EXPECT_EQ(hidden(), (std::vector{1, 0, 0}));
}

TEST_F(SchematicOfScene, ABoxIsPickedWhereItStandsAndLinksAreNot)
{
    const PresentUser user;
    VN_coordx = gl::MOUSEX;
    VN_coordy = gl::MOUSEY;
    __VN_GrafNode *car = make("car"), *wheel = make("wheel", car), *hidden = make("hidden");
    const auto place = [](const __VN_GrafNode *made, float atX, float atY) {
        elementOfNode(made)->schemX = atX;
        elementOfNode(made)->schemY = atY;
    };
    // Settles the layout before the places are set by hand; a change still pending would overwrite
    // them.
    vn_schematicUpdate();
    place(car, 1, 10);
    place(wheel, 1, 2);
    place(hidden, 10, 10);
    hidden->display = VN_SHOW_HIDDEN;
    // Turns units of the view into pixels: a height of 10.2 becomes 408.
    const auto pickedAt = [&](float atX, float atY) {
        gl::setvaluator(gl::MOUSEX, int(atX * 40), 0, 1279);
        gl::setvaluator(gl::MOUSEY, int(atY * 40), 0, 1023);
        return VN_gLSelect(&view);
    };
    EXPECT_EQ(pickedAt(2, 10.2f), car);
    EXPECT_EQ(pickedAt(2, 2.2f), wheel);
    // The height 6 is halfway between the car at 10 and the wheel at 2, right on the link.
    EXPECT_EQ(pickedAt(2, 6), nullptr) << "only a line is there";
    EXPECT_EQ(pickedAt(11, 10.2f), hidden) << "in the scene alone it is hidden";

    const auto draw = [&] {
        gl::winset(VN_sysid);
        VN_setGrafport(&view);
        gl::color(VN_windowViewport);
        gl::clear();
        gl::color(VN_controlTextHilite);
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            vn_schematicDraw(node, &camera);
        VN_unsetGrafport();
        transcriptScreen();
    };
    draw();
    hidden->display = VN_SHOW_VISIBLE;
    VN_itemSetConstraint(vn_modelOf(hidden), VN_GRAF_MODEL, vn_modelOf(car), VN_GRAF_MODEL,
                         VN_REL_POSITION_CONSTRAINT);
    // The kind is switched on both in the layout and in the camera's own flags before the second
    // drawing.
    vn_schematicShowKinds(dict, VN_SCHEM_SHOW_MODEL_LINKS);
    camera.schematicFlags = VN_SCHEM_SHOW_MODEL_LINKS;
    draw(); // the constraint is another line

    operate(car, VN_SCHEMATIC_COLLAPSE);
    // Puts the wheel back where it was picked before, so that the miss below comes from its being
    // hidden and not from a move.
    place(wheel, 1, 2);
    EXPECT_EQ(pickedAt(2, 2.2f), nullptr);
    draw();
}

// Formulas that are copied by a click keep reading the model for which they were written.
TEST_F(SchematicOfScene, CopiedFormulasTellWhichModelTheyRead)
{
    const PresentUser user;
    VN_coordx = gl::MOUSEX;
    VN_coordy = gl::MOUSEY;
    __VN_GrafNode *car = make("car"), *bus = make("bus");
    vn_schematicUpdate();
    elementOfNode(car)->schemX = 1;
    elementOfNode(car)->schemY = 10;
    // Points at 2 and 10.2 in units, inside the car's box, which stands at 1 and 10.
    gl::setvaluator(gl::MOUSEX, 2 * 40, 0, 1279);
    gl::setvaluator(gl::MOUSEY, 10 * 40 + 8, 0, 1023);
    VN_Event event = {};
    event.data = &view;
    // The first formula reads nothing from the car, so the plain message is enough. The second
    // reads "car.etrnx", and its copy would still do so, which the user has to be told.
    for (const auto &[formula, said] :
         {std::pair{"car.etrnx = 2 * Fc", "Expressions copied from car to bus"},
          {"car.etrny = car.etrnx", "Expressions copied from car to bus. They still read values of car."}}) {
        addFormula(formula);
        VN_graflistUnselectAll(list);
        // The selected bus receives the copies; the model under the pointer gives them.
        VN_selectGrafnode(list, bus, VN_ONLY_NODE);
        vn_copyExpressions(&event);
        EXPECT_STREQ(said, VN_currentMsg);
    }
    // The copies belong to the bus, so both models have expressions to remove.
    for (const __VN_GrafNode *node : {car, bus})
        VN_edRemoveElemExpressions(dict, elementOfNode(node), chapter(VN_CHAP_MODELS),
                                   elementOfNode(node)->index);
}

TEST_F(SchematicOfScene, TheDialogLaysOutAnewOnlyWhenItMust)
{
    using enum dialogs::schematic_layout::Item;
    PresentUser user;
    __VN_GrafNode *car = make("car"), *wheel = make("wheel", car);
    const VN_Vector aside = {5, 0, 0};
    // Moves the wheel away from the place straight below the car, so that a new layout can be told
    // from none.
    vn_schemGrafNodeAddDelta(wheel, &aside);

    user.dialogs = {{{TO_THE_RIGHT}, {CANCEL}}};
    VN_dialogSchematicLayout(&view, dict);
    // The choice was made in the dialog but must not reach the settings when it is cancelled.
    EXPECT_EQ(VN_glbSchem.growsRight, 0);
    user.dialogs = {{{OF_SELECTED}, {OK}}};
    VN_dialogSchematicLayout(&view, dict);
    EXPECT_EQ(VN_glbSchem.relDisplay, 1);
    // This option changes only what is displayed, so the distance set by hand survives.
    EXPECT_EQ(x(wheel) - x(car), 5);

    user.dialogs = {{{TO_THE_RIGHT}, {OK}}};
    VN_dialogSchematicLayout(&view, dict);
    // Another direction needs a new layout, which replaces even the distance of 5 set by hand. An
    // only child then stands level with its parent.
    EXPECT_EQ(x(wheel) - x(car), 3.5f);
    EXPECT_EQ(elementOfNode(wheel)->schemY, elementOfNode(car)->schemY);
}
