/*
 * Tests instances, models that show the hierarchy of another model, their master, in a place and
 * colours of their own. The first half works on the model functions: finding the master, refusing
 * cycles, and expanding, which builds a temporary hierarchy with the master's parts where an
 * instance stands and must be disposed of by the caller. The second half gives each model a node
 * in the list and runs the editor's commands on it, comparing places, colours, materials and
 * visibility before and after, partly through undo and redo. Modes and settings are global, so
 * whoever changes one puts it back.
 */
#include "core/model/instance.h"
#include "editor/model/commands.h"
#include "editor/model/instance_edit.h"

#include <algorithm>
#include <utility>

#include "core/construction/live_trim.h"
#include "core/database/reldata.h"
#include "core/database/settings.h"
#include "core/deform/lattice.h"
#include "core/geometry/boolean.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/appearance_copy.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/model/duplicate.h"
#include "core/model/graflist/colour.h"
#include "core/model/history.h"
#include "core/model/parenting.h"
#include "core/model/schematic.h"
#include "core/model/transform.h"
#include "core/model/view/pick.h"
#include "core/render/hiddenline/shown_parts.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/scaling_method.h"
#include "draw/scene_parts.h"
#include "editor/deform/wave_pick.h"
#include "editor/kinematics/particle.h"
#include "editor/matter/copy_picked.h"
#include "editor/model/duplicate.h"
#include "editor/ui/keymode.h"
#include "samples/scene_maker.h"
#include "tests/database/current_scene.h"
#include "tests/editor/view/pointer.h"
#include "tests/near.h"
#include "tests/one_command.h"

// Clicks on these nodes, one after the other.
static void click(Pointer &pointer, const std::vector<__VN_GrafNode *> &nodes)
{
    // An event pushed later is read earlier, so the loop runs backwards. With two nodes, event 1
    // is pushed first and event 0 last, and the click on the first node is read first. Each event
    // carries the index of its node in the sequence.
    pointer.sequence = nodes;
    for (int i = int(nodes.size()); i-- > 0;)
        vn_pushQE(VN_EVENT_VIEW, i, gl::LEFTMOUSE, 0, 0, &pointer.view);
}

namespace
{

struct Instances : CurrentScene {
    // An instance needs both the role and the relation to its master. The relation is directed,
    // and the master itself gets no mark here.
    __VN_Model *instance(const char *name, __VN_Model *master, __VN_Model *father = nullptr)
    {
        __VN_Model *model = addModel(name, father);
        model->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(model, master);
        return model;
    }

    static void put(__VN_Model *model, VN_Vector scaling, VN_Vector rotation, VN_Vector translation)
    {
        VN_modelSetState(model, &scaling, &rotation, &translation);
    }
};

// Lists the root, too, and then its descendants, with each branch finished before the next brother
// starts. A space follows every name, also the last one, and expected strings must contain it.
std::string namesBelow(__VN_Model *root)
{
    std::string all;
    for (__VN_Model *model = root; model; model = VN_modelNextSon(root, model))
        all += model->name + std::string(" ");
    return all;
}

// Returns the place of a point of the model in world space.
VN_Vector inWorld(const __VN_Model *model)
{
    // The three coordinates differ and none is zero, so that a wrong scaling, rotation or
    // translation on any axis moves the point.
    VN_Vector point = {1, 2, 3};
    VN_vectorMultiplyMatrix(&point, model->gmat, &point, 1);
    return point;
}

// A macro keeps the line of the caller in the message of a failure. The locals evaluate each
// argument once, but they also hide names: an argument must not use a variable called first or
// second.
#define EXPECT_SAME_PLACE(a, b)                                                                              \
    do {                                                                                                     \
        const VN_Vector first = a, second = b;                                                               \
        EXPECT_NEAR(first.x, second.x, 1e-4f);                                                               \
        EXPECT_NEAR(first.y, second.y, 1e-4f);                                                               \
        EXPECT_NEAR(first.z, second.z, 1e-4f);                                                               \
    } while (0)

} // namespace

TEST_F(Instances, KnowTheirMasterAndItKnowsThatItIsOne)
{
    __VN_Model *first = addModel("first"), *second = addModel("second");
    __VN_Model *a = instance("a", first), *b = instance("b", first), *orphan = newModel("orphan");

    EXPECT_EQ(VN_modelMasterFromInstance(a), first);
    EXPECT_EQ(VN_elemdictModelMasterFromInstance(dict, b), first);
    EXPECT_EQ(VN_modelMasterFromInstance(orphan), nullptr);
    EXPECT_EQ(VN_modelMasterFromInstance(nullptr), nullptr);
    // Being a master follows from the relations alone: first has two instances, whereas second has
    // none and a is only an instance itself.
    EXPECT_TRUE(VN_modelIsMaster(first));
    EXPECT_FALSE(VN_modelIsMaster(second));
    EXPECT_FALSE(VN_modelIsMaster(a));
}

TEST_F(Instances, KeepTheirMasterWhenTheirHierarchyIsCopied)
{
    __VN_Model *master = addModel("master"), *root = addModel("root"), *group = addModel("group", root);
    instance("deep", master, group);
    addModel("plain", root);
    instance("last", master, root);

    __VN_Model *copy = VN_modelCopy(root, nullptr);
    models.push_back(copy);
    // Copying the models does not give them their masters. All copies are added under new names
    // first, and then the relations are transferred from one hierarchy to the other in a step of
    // its own.
    for (__VN_Model *model = copy; model; model = VN_modelNextSon(copy, model))
        VN_edAddModel(model, /*node=*/nullptr, /*rename=*/1);
    VN_copyInstanceRelation(root, copy, /*siblings=*/0);

    // The copy has the sons group, plain and last in this order, so son->son is the copy of deep.
    // The master lies outside the copied hierarchy and is therefore shared, not copied.
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->son), master);
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->brother), nullptr);
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->brother->brother), master);
}

TEST_F(Instances, AreFoundOneAfterTheOther)
{
    __VN_Model *master = addModel("master"), *root = addModel("root"), *group = addModel("group", root);
    __VN_Model *deep = instance("deep", master, group), *last = instance("last", master, root);
    instance("behind", master); // a root of its own
    // Makes an instance the brother of the root, to prove that the search stays below the root.
    // The link is cut again at the end, because both models are roots of their own when the scene
    // is taken down.
    root->brother = models.back();
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    for (int round = 0; round < 2; ++round) {
        std::vector<__VN_Model *> instances;
        // With all = 0, the search skips instances that bear the mark, so the loop ends only
        // because each find is marked. With all = 1 the marks are ignored. Clearing them lets the
        // second round find the same two again: last, a son of the root, and then deep, which
        // stands one level lower.
        while (__VN_Model *next = VN_findInstanceInHierarchy(root, /*context=*/nullptr, /*all=*/0)) {
            instances.push_back(next);
            next->flags |= VN_MARK_INSTANCE_VISITED;
        }
        EXPECT_EQ(instances, (std::vector<__VN_Model *>{last, deep}));
        EXPECT_NE(VN_findInstanceInHierarchy(root, nullptr, /*all=*/1), nullptr);
        VN_instanceInitializeVisit();
    }
    root->brother = nullptr;
}

TEST_F(Instances, MustNotComeToStandInsideThemselves)
{
    // outer contains an instance of inner, which contains one of core.
    __VN_Model *core = addModel("core"), *inner = addModel("inner"), *outer = addModel("outer");
    instance("i", core, inner);
    instance("o", inner, outer);
    __VN_Model *target = addModel("target", core), *other = addModel("other");

    // The target lies in core. If outer came there, outer would show inner, inner would show core,
    // and core would hold outer again. The second case is shorter, as outer shows inner directly.
    // The last one is harmless, because nothing below inner leads back to outer.
    EXPECT_TRUE(vn_instanceCheckCycle(target, outer, nullptr));
    EXPECT_TRUE(vn_instanceCheckCycle(inner, outer, nullptr));
    EXPECT_FALSE(vn_instanceCheckCycle(other, outer, nullptr));
    EXPECT_FALSE(vn_instanceCheckCycle(outer, inner, nullptr));
    EXPECT_FALSE(vn_modelMayJoin(target, outer)); // tells why not

    // A damaged scene can contain a loop.
    instance("loop", outer, core);
    // Now outer leads to inner, core and back to outer. The check must come to an end although it
    // never meets the model it looks for.
    EXPECT_FALSE(vn_instanceCheckCycle(other, outer, nullptr));
}

TEST_F(Instances, BecomeWhatTheyShowForARender)
{
    // A wheel far from the origin is shown by two instances in an axle. The axle is shown by an instance in a car,
    // below which there is a driver.
    __VN_Model *wheel = addModel("wheel"), *rim = addModel("rim", wheel);
    // The master's own place must not count, as an instance replaces it by its own. With a
    // distance of 100, any remainder of it would show up clearly in the comparison below.
    put(wheel, {1, 1, 1}, {0, 0, 0}, {100, 0, 0});
    put(rim, {1, 1, 1}, {0, 0, 0}, {0, 1, 0});
    rim->renderFlags = VN_SEEN_BY_EYE | VN_SEEN_BY_RAYS; // casts no shadows
    __VN_Model *axle = addModel("axle");
    __VN_Model *left = instance("left", wheel, axle);
    put(left, {2, 2, 2}, {0, 0.5f, 0}, {-1, 0, 0});
    instance("right", wheel, axle);
    __VN_Model *car = addModel("car"), *front = instance("front", axle, car);
    addModel("driver", front);
    addModel("door", car);
    put(axle, {1, 1, 1}, {0, 0, 1}, {0, 50, 0});
    put(front, {1, 3, 1}, {0.5f, 0, 0}, {0, 0, 7});

    __VN_Model *expansion =
        VN_modelExpandAllWithoutGeometry(car, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    ASSERT_NE(expansion, nullptr);
    // The names are those of the masters: front appears as axle, left and right as wheel with a
    // rim each. The driver hangs on the instance itself and follows after the parts of the master.
    EXPECT_EQ(namesBelow(expansion), "car axle wheel rim wheel rim driver door ");
    EXPECT_EQ(VN_modelHierarchyFault(expansion), nullptr);
    const __VN_Model *shownAxle = expansion->son, *shownWheel = shownAxle->son;
    // The top of an expanded instance takes the element of the instance, while the models below it
    // keep the elements of the master's parts.
    EXPECT_EQ(shownAxle->elem, front->elem);
    EXPECT_EQ(shownWheel->elem, left->elem);
    EXPECT_EQ(shownWheel->son->elem, rim->elem);
    EXPECT_EQ(shownWheel->son->renderFlags, rim->renderFlags);
    EXPECT_TRUE(shownWheel->son->shown);

    // The same scene with real models instead of the instances
    __VN_Model *realFront = newModel("front"), *realLeft = newModel("left", realFront);
    put(realFront, {1, 3, 1}, {0.5f, 0, 0}, {0, 0, 7});
    put(realLeft, {2, 2, 2}, {0, 0.5f, 0}, {-1, 0, 0});
    EXPECT_SAME_PLACE(inWorld(shownWheel), inWorld(realLeft));
    VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
    EXPECT_EQ(expansion, nullptr);

    // Without expansion, instances must stay instances.
    expansion = VN_modelExpandAllWithoutGeometryAbsolute(car, nullptr, VN_COPY_INSTANCES);
    EXPECT_EQ(namesBelow(expansion), "car front driver door ");
    VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
}

TEST_F(Instances, ShowTheirMasterInTheirOwnPlaceAndColours)
{
    __VN_Material red = {}, blue = {};
    auto paint = [](__VN_Model *model, __VN_Material *material) {
        model->mtrl = static_cast<__VN_Material **>(VN_malloc(sizeof material));
        model->mtrl[0] = material;
        model->nbMtrl = 1;
    };
    // The materials are local variables of this test. They must be taken off the models before
    // these are disposed of, so only the array is freed.
    auto strip = [](__VN_Model *model) { model->nbMtrl = 0, free(model->mtrl), model->mtrl = nullptr; };
    __VN_Model *master = addModel("master"), *part = addModel("part", master);
    __VN_Model *father = addModel("father"), *model = instance("instance", master, father);
    put(father, {2, 2, 2}, {0, 0, 1}, {10, 0, 0});
    put(master, {1, 1, 1}, {1, 1, 0}, {0, 0, 30});
    put(model, {1, 1, 1}, {0.3f, 0, 0}, {0, 5, 0});
    paint(master, &red);
    paint(part, &red);
    paint(model, &blue);
    part->bmin = {-1, -2, -3};
    part->bmax = {4, 5, 6};

    // With keep = 1, arrays of materials are registered and outlive the expansion until
    // VN_deleteMemReferences is called. Both ways must give the same appearance.
    for (int keep : {0, 1}) {
        VN_setRegisterInstMatArraysBool(keep);
        // The master is expanded by itself, and only the next call gives the top of the result the
        // place, the element and the material of the instance. The part below stays red, since an
        // instance replaces just the look of the top.
        __VN_Model *expansion =
            VN_modelExpandAllWithoutGeometry(master, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
        VN_expandCopyInfoFromInstance(model, expansion);
        EXPECT_SAME_PLACE(inWorld(expansion), inWorld(model));
        EXPECT_EQ(expansion->elem, model->elem);
        EXPECT_EQ(expansion->mtrl[0], &blue);
        EXPECT_EQ(expansion->son->mtrl[0], &red);
        EXPECT_TRUE(near(expansion->son->bmin, part->bmin));
        EXPECT_TRUE(near(expansion->son->bmax, part->bmax));

        __VN_Model *other = addModel("other");
        put(other, {1, 2, 1}, {0, 0, 0}, {0, 0, 3});
        // Below another father, the local transformation has to change for the world place to stay
        // the same. The link goes one way only: other does not list the expansion among its sons.
        expansion->father = other;
        VN_instanceCopyTransformation(model, expansion);
        EXPECT_SAME_PLACE(inWorld(expansion), inWorld(model));

        // The pointer must be taken now, because disposing sets expansion to null. Afterwards the
        // array is read only if it was registered.
        __VN_Material **array = expansion->mtrl;
        VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
        if (keep) {
            EXPECT_EQ(array[0], &blue); // the renderer's copies use it until the end
        }
        VN_deleteMemReferences();
    }

    __VN_Model *group = VN_modelExpandAllWithoutGeometry(father, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    ASSERT_TRUE(group && group->son && group->son->son);
    EXPECT_EQ(group->son->mtrl[0], &blue) << "inside a group, too";
    EXPECT_EQ(group->son->son->mtrl[0], &red);
    VN_instanceDispose(&group, VN_WITHOUT_BROTHERS);
    for (__VN_Model *painted : {master, part, model})
        strip(painted);
}

TEST_F(Instances, ShowNothingWhereTheyAreHidden)
{
    __VN_Model *master = newModel("master"), *hidden = newModel("hidden", master);
    __VN_Model *root = newModel("root");
    VN_graflistAddData(list, master, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    __VN_Model *seen = instance("seen", master, root), *unseen = instance("unseen", master, root);
    // Hidden models are not left out of an expansion. They remain in it with shown unset, which is
    // why the tests below can still walk to them.
    VN_findGlData(list, hidden, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;
    VN_graflistAddData(list, unseen, VN_GRAF_MODEL, VN_ADD_UNSELECTED)->display = VN_SHOW_HIDDEN;

    __VN_Model *expansion =
        VN_modelExpandAllWithoutGeometry(root, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    EXPECT_TRUE(expansion->son->shown) << seen->name;
    EXPECT_FALSE(expansion->son->son->shown);
    EXPECT_FALSE(expansion->son->brother->shown);
    VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
}

// The master is hidden with its branch, for instance a figure of which only instances are visible. Models from which a
// live boolean or a trimmed surface is made were hidden before.
TEST_F(Instances, StayWholeWhenTheirMasterIsPutAway)
{
    __VN_Model *master = newModel("master"), *limb = newModel("limb", master), *hand = newModel("hand", limb),
               *held = newModel("held", hand), *cutter = newModel("cutter", limb),
               *sheet = newModel("sheet", limb);
    __VN_Model *tool = newModel("tool"), *blade = newModel("blade", tool), *result = newModel("result"),
               *line = newModel("line");
    for (__VN_Model *root : {master, tool, result, line})
        VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    held->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(held, tool);
    __VN_Model *seen = instance("seen", master);
    // The cutter and the sheet are replaced by what is made from them. They are hidden below once
    // and for all, and no case touches them, so neither c nor s may turn up in any result.
    VN_edModelSetBoolean(result, master, cutter, VN_animBoolAllocate());
    sheet->type = VN_MODELTYPE_NURBS_SURFACE;
    vn_trimAddRelation(result, sheet, line, VN_trimmingDataAllocate());
    for (__VN_Model *replaced : {cutter, sheet})
        VN_findGlData(list, replaced, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;

    // Hiding a part of a visible master hides it in the instance, too: without limb, l is missing,
    // but not what hangs on it. If the master is hidden with all its parts, it only counts as put
    // away, and the instance shows everything. The same holds for the inner master: hiding tool
    // and blade changes nothing, whereas hiding the blade alone takes away b. A hidden held
    // removes both, t and b, as these letters come from its master.
    const struct {
        std::vector<__VN_Model *> hidden;
        std::string shown; // first letters
    } cases[] = {{{}, "mlhtb"},
                 {{limb}, "mhtb"},
                 {{master, limb, hand, held}, "mlhtb"},
                 {{held}, "mlh"},
                 {{limb, tool, blade}, "mhtb"},
                 {{limb, blade}, "mht"}};
    for (const auto &c : cases) {
        SCOPED_TRACE(c.shown);
        // Sets all six nodes anew, so that no case depends on the one before.
        for (__VN_Model *model : {master, limb, hand, held, tool, blade})
            VN_findGlData(list, model, VN_GRAF_MODEL)->display =
                std::ranges::count(c.hidden, model) ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE;

        __VN_Model *expansion =
            VN_modelExpandAllWithoutGeometry(master, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
        std::string rendered, drawn, inViews;
        for (__VN_Model *part = expansion; part; part = VN_modelNextSon(expansion, part))
            rendered += part->shown ? std::string(1, part->name[0]) : "";
        VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
        vn_eachShownPart(seen, [&](const __VN_Model *part) { drawn += part->name[0]; });
        vn_drawInPlace(seen, [&](const __VN_Model *part) { inViews += part->name[0]; });
        EXPECT_EQ(c.shown, rendered);
        EXPECT_EQ(c.shown, drawn);
        EXPECT_EQ(c.shown, inViews);
    }
}

// The handle is hidden together with the cutter. But a lamp on the wall is still visible beside the result.
TEST_F(Instances, OfHiddenGroupsShowNothingThatHangsOnACutter)
{
    __VN_Model *group = newModel("group"), *wall = newModel("wall", group), *lamp = newModel("lamp", wall),
               *cutter = newModel("cutter", group), *handle = newModel("handle", cutter),
               *result = newModel("result", group);
    VN_graflistAddData(list, group, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_RelAnimBoolData *data = VN_animBoolAllocate();
    data->operation = VN_BOOLEAN_DIFFERENCE;
    VN_edModelSetBoolean(result, wall, cutter, data);
    for (__VN_Model *model : {group, wall, lamp, cutter, handle, result})
        VN_findGlData(list, model, VN_GRAF_MODEL)->display = VN_SHOW_HIDDEN;

    std::string drawn;
    vn_eachShownPart(instance("seen", group), [&](const __VN_Model *part) { drawn += part->name[0]; });
    // Everything is hidden, so the group counts as put away and is shown: group, lamp and result.
    // The wall and the cutter are missing because the result stands for them.
    EXPECT_EQ("glr", drawn);
}

TEST_F(Instances, InsideThemselvesEndTheExpansion)
{
    __VN_Model *a = addModel("a"), *b = addModel("b");
    // Gives a twelve instances of b, and spreads twelve of a evenly over both, so that many paths
    // lead back to where they began.
    for (int i = 0; i < 12; ++i) { // following them repeatedly would double the work each time
        instance("toA", a, i % 2 ? a : b);
        instance("toB", b, a);
    }
    // A lambda without captures can become a plain function pointer, but it can then only count in
    // a static variable. That one keeps its value if the test is repeated, hence the separate
    // reset.
    static int told;
    told = 0;
    VN_errorSetHandler([](int, int, const char *) { ++told; });
    VN_errorSetOutputMode(VN_OUTPUT_HANDLER);
    __VN_Model *expansion = VN_modelExpandAllWithoutGeometry(a, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    const int before = told;
    __VN_Model *again = VN_modelExpandAllWithoutGeometry(a, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    EXPECT_LT(0, before);
    EXPECT_EQ(before, told) << "each frame expands them";
    VN_instanceDispose(&again, VN_WITHOUT_BROTHERS);
    VN_errorSetOutputMode(VN_OUTPUT_STDOUT);
    VN_errorSetHandler(nullptr);

    ASSERT_NE(expansion, nullptr);
    int count = 0;
    for (__VN_Model *model = expansion; model; model = VN_modelNextSon(expansion, model))
        ++count;
    // The lower limit proves that the instances of b were followed at all, the upper one that the
    // expansion stopped soon in each branch.
    EXPECT_GT(count, 12);
    EXPECT_LT(count, 1000);
    VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);

    __VN_Model *first = addModel("first"), *second = instance("second", first);
    // Now each of the two is an instance of the other, and no real model is left to show. The
    // result is null instead of a hierarchy.
    first->role = VN_ALGO_INSTANCE;
    VN_instSetRelation(first, second);
    EXPECT_EQ(VN_modelExpandAllWithoutGeometry(first, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES), nullptr);
}

TEST_F(Instances, OfDeepAndWideHierarchiesNeedNoStack)
{
    // Without elements, as only the walks are tested
    __VN_Model *root = newModel("root"), *last = root;
    // A chain of 20000 generations. A function calling itself for each level would need as many
    // frames on the stack.
    for (int i = 0; i < 20000; ++i) {
        __VN_Model *son = VN_modelAllocate("deep");
        last->son = son;
        son->father = last;
        last = son;
    }
    // Puts 20000 sons before the chain, linked by hand at the front of the brothers. Together with
    // the root and the chain this makes the 40001 models counted below.
    for (int i = 0; i < 20000; ++i) {
        __VN_Model *son = VN_modelAllocate("wide");
        son->father = root;
        son->brother = root->son;
        root->son = son;
    }
    __VN_Model *expansion =
        VN_modelExpandAllWithoutGeometry(root, nullptr, VN_SHOW_PARTS, VN_EXPAND_INSTANCES);
    int count = 0;
    for (__VN_Model *model = expansion; model; model = VN_modelNextSon(expansion, model))
        ++count;
    EXPECT_EQ(count, 40001);
    EXPECT_EQ(VN_findInstanceInHierarchy(root, nullptr, /*all=*/1), nullptr);
    VN_instanceDispose(&expansion, VN_WITHOUT_BROTHERS);
}

// Scenes for the commands: each model has a node.
struct InstanceCommands : Instances {
    // Commands read these global settings. Names stay as given, several nodes can be selected,
    // pauses take no time, and the history is off unless a test switches it on. TearDown sets the
    // flag for names, the pauses and the history to 1 again.
    void SetUp() override
    {
        Instances::SetUp();
        VN_uniqueNameFlag = 0;
        list->multiSelect = 1;
        VN_pauseFactor = 0;
        VN_historySetActive(0);
        VN_buttonLeft = gl::LEFTMOUSE;
        VN_buttonMiddle = gl::MIDDLEMOUSE;
        VN_buttonRight = gl::RIGHTMOUSE;
    }
    void TearDown() override
    {
        EXPECT_STREQ(VN_graflistFault(list), nullptr);

        // Commands make and delete roots.
        models.clear();
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (node->type == VN_GRAF_MODEL)
                models.push_back(vn_modelOf(node));
        disposeMaterials();
        Instances::TearDown();
        VN_uniqueNameFlag = 1;
        VN_pauseFactor = 1;
        VN_historySetActive(1);
    }

    // The model is added as a root first and then joined to its father through the nodes, which
    // also turns its node into that of a submodel. It is not entered in models, as TearDown
    // collects the roots from the list.
    __VN_Model *show(const char *name, __VN_Model *father = nullptr)
    {
        __VN_Model *model = VN_modelAllocate(name);
        __VN_GrafNode *node = VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        if (father)
            VN_modelCreateParent(nodeOf(father), node, VN_KEEP_SELECTION);
        return model;
    }
    __VN_Model *showInstance(const char *name, __VN_Model *master, __VN_Model *father = nullptr)
    {
        __VN_Model *model = show(name, father);
        model->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(model, master);
        return model;
    }
    // Finds the nodes of submodels as well, although their type is VN_GRAF_SUBMODEL.
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
};

TEST_F(InstanceCommands, AnExpandedInstanceLeavesACopyInItsPlace)
{
    for (const int all : {0, 1}) {
        __VN_Model *screw = show("screw"), *wheel = show("wheel");
        show("rim", wheel);
        __VN_Model *inner = showInstance("inner", screw, wheel);
        put(inner, {1, 1, 1}, {0, 0, 0}, {0, 0, 2});
        __VN_Model *car = show("car");
        put(car, {1, 1, 1}, {0, 0, 1}, {50, 0, 0});
        __VN_Model *model = showInstance("front", wheel, car);
        put(model, {2, 2, 2}, {0, 1, 0}, {0, 3, 0});
        __VN_Model *cap = show("cap", model);
        vn_modelPutIntoLattice(model, /*branch=*/true,
                               VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                                    VN_LATINTERP_LINEAR, {-1, -1, -1}, {3, 1, 1}));
        const VN_Vector position = inWorld(model), capPlace = inWorld(cap);

        // The command works on the selection, so nothing but the instance may be selected.
        VN_graflistUnselectAll(list);
        nodeOf(model)->selected = VN_SELECTED_NODE;
        VN_expandInstance(all);
        // Below the car there are the copy of the wheel, its rim, the inner model and the cap,
        // which has moved over from the instance. The number is the same for both values of all,
        // because a copy of the screw takes the place of the inner instance.
        EXPECT_EQ(VN_modelNbSubModels(car), 4);
        EXPECT_EQ(VN_modelNbSubModels(car->son), 3);
        EXPECT_EQ(cap->father, car->son);
        EXPECT_SAME_PLACE(inWorld(car->son), position);
        EXPECT_SAME_PLACE(inWorld(cap), capPlace);
        EXPECT_EQ(nodeOf(cap)->type, VN_GRAF_SUBMODEL);
        const VN_Lattice *lattice = VN_modelTreeLattice(car->son);
        ASSERT_NE(lattice, nullptr);
        // A lattice of 2 by 2 by 2 has eight points. Number 7 is the last, at the upper corner {3,
        // 1, 1}, which shows that the copy got the lattice of the instance.
        EXPECT_EQ(lattice->points[7].x, 3);

        // With all = 0 the copy still contains an instance of the screw. With all = 1 there is
        // none, so left is null, and so is the master asked for it.
        __VN_Model *left = VN_findInstanceInHierarchy(car, /*context=*/nullptr, /*all=*/1);
        EXPECT_EQ(left == nullptr, all == 1);
        EXPECT_EQ(VN_modelMasterFromInstance(left), all ? nullptr : screw);
        EXPECT_EQ(VN_modelMasterFromInstance(inner), screw); // the master is unchanged
        EXPECT_EQ(nodeOf(car)->nbSub, 4);
    }
}

// The copy gets the default colour of models, unless the user has chosen a colour. Instances inside the copy remain
// instances.
TEST_F(InstanceCommands, AnExpandedInstanceLosesTheColourOfInstances)
{
    __VN_Model *screw = show("screw"), *wheel = show("wheel"), *inner = showInstance("inner", screw, wheel);
    VN_schemSetDefaultColor(nodeOf(inner));
    const int green = nodeOf(inner)->colour, chosen = VN_color3 + VN_select7WM;
    // If instances had the default colour of models, the comparisons below could not tell one from
    // the other.
    ASSERT_NE(green, VN_grafnodeDefColor());
    for (const int colour : {green, chosen}) {
        __VN_Model *car = show("car"), *model = showInstance("front", wheel, car);
        nodeOf(model)->colour = colour;
        ASSERT_TRUE(VN_modelExpandInstance(model, /*all=*/0));
        // Green only means that it was an instance, and the copy drops it for the default colour.
        // A chosen colour stays. The inner instance is green in the first round and takes over the
        // chosen colour in the second.
        EXPECT_EQ(nodeOf(car->son)->colour, colour == green ? VN_grafnodeDefColor() : chosen);
        EXPECT_EQ(nodeOf(car->son->son)->colour, colour);
    }
}

// One slant results from the uneven size of the father, another one existed before the model joined it.
TEST_F(InstanceCommands, AnExpandedInstanceKeepsItsSlant)
{
    VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
    __VN_Model *wheel = show("wheel"), *car = show("car"), *model = showInstance("front", wheel);
    put(car, {1.2f, 0.8f, 1.2f}, {0.4f, -0.3f, 0.6f}, {5, 0, 0});
    put(model, {2, 1, -1}, {0.3f, 0.5f, 0}, {0, 3, 0});
    // Joining keeps the world place below an unevenly scaled father, which leaves the model with a
    // matrix that scaling, rotation and translation cannot express. An expansion that copied only
    // these three would lose the slant.
    vn_modelJoinInPlace(nodeOf(car), nodeOf(model));
    float matrix[4][4];
    // The matrix is saved because the command puts another model in the place of this one.
    VN_matrixCopy(model->gmat, matrix);

    VN_graflistUnselectAll(list);
    nodeOf(model)->selected = VN_SELECTED_NODE;
    VN_expandInstance(/*all=*/0);
    // Set back before the first assertion that can leave the test, or later tests would run with
    // the other method.
    VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;
    ASSERT_NE(car->son, model);
    // Compares four rows of three columns: i = 10, for example, stands for row 3 and column 1. The
    // last column is left out.
    for (int i = 0; i < 12; ++i)
        EXPECT_NEAR(matrix[i / 3][i % 3], car->son->gmat[i / 3][i % 3], 1e-4) << i;
}

TEST_F(InstanceCommands, AnExpandedInstanceShowsNoMoreAndNoLess)
{
    __VN_Model *screw = show("screw"), *wheel = show("wheel"), *rim = show("rim", wheel);
    __VN_Model *inner = showInstance("inner", screw, wheel), *drill = show("drill", rim);
    VN_edModelSetBoolean(screw, wheel, drill, VN_animBoolAllocate());
    nodeOf(drill)->display = VN_SHOW_HIDDEN;
    // Lists what must be hidden in the copy. A hidden inner instance appears under the name of its
    // master, screw. In the last case all but the drill are hidden, so the master is put away and
    // its copy becomes visible. The drill stays hidden in every case, since the boolean has used
    // it up.
    const struct {
        std::vector<__VN_Model *> hidden;
        std::set<std::string> left;
    } cases[] = {
        {{rim}, {"rim", "drill"}}, {{inner}, {"screw", "drill"}}, {{wheel, rim, inner, screw}, {"drill"}}};
    for (const auto &c : cases) {
        for (__VN_Model *model : {screw, wheel, rim, inner})
            nodeOf(model)->display = std::ranges::count(c.hidden, model) ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE;
        const __VN_GrafNode *made = VN_modelExpandInstance(showInstance("front", wheel), /*all=*/1);
        ASSERT_TRUE(made);
        __VN_Model *copy = vn_modelOf(made);
        std::set<std::string> hidden;
        for (__VN_Model *part = copy; part; part = VN_modelNextSon(copy, part))
            if (const std::string name = part->name; !vn_isDisplayed(part))
                hidden.insert(name.substr(0, name.find_first_of("_0123456789")));
        EXPECT_EQ(c.left, hidden);
    }
}

TEST_F(InstanceCommands, ExpandingLeavesInstancesInsideTheirOwnColours)
{
    __VN_Model *screw = show("screw"), *wheel = show("wheel");
    __VN_Model *inner = showInstance("inner", screw, wheel), *cap = show("cap", inner);
    VN_materialAssociate(screw, newMaterial("red", {1, 0, 0}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    VN_materialAssociate(inner, newMaterial("blue", {0, 0, 1}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    VN_materialAssociate(cap, newMaterial("green", {0, 1, 0}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    for (const int all : {0, 1}) {
        const __VN_GrafNode *made = VN_modelExpandInstance(showInstance("front", wheel), all);
        ASSERT_TRUE(made);
        const __VN_Model *copy = vn_modelOf(made)->son;
        // With all = 0 the son is still an instance wearing its own blue. With all = 1 it has
        // become a copy of the screw, which is red, and must nevertheless be blue like the
        // instance it replaces. The cap below keeps its green, and the screw itself must not be
        // repainted.
        EXPECT_EQ(copy->role == VN_ALGO_INSTANCE, all == 0);
        ASSERT_EQ(copy->nbMtrl, 1) << all;
        EXPECT_EQ(copy->mtrl[0]->diffuse.blue, 1) << all;
        ASSERT_EQ(copy->son->nbMtrl, 1) << all;
        EXPECT_EQ(copy->son->mtrl[0]->diffuse.green, 1) << all;
        EXPECT_EQ(screw->mtrl[0]->diffuse.blue, 0) << all;
    }
}

// Polygons refer to materials by number, and show the first one if an instance has fewer.
TEST_F(InstanceCommands, ExpandingKeepsAllMaterialsOfTheInstance)
{
    __VN_Material *materials[] = {newMaterial("red", {1, 0, 0}, /*shine=*/0),
                                  newMaterial("green", {0, 1, 0}, /*shine=*/0),
                                  newMaterial("blue", {0, 0, 1}, /*shine=*/0)};
    __VN_Model *cube = show("cube");
    VN_modelAddDefinition(cube, VN_MODELTYPE_MESH, octahedron(1, 1));
    static_cast<VN_Mesh *>(cube->definition)->polygons[0].material = 2;
    for (__VN_Material *material : materials)
        VN_materialAssociate(cube, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    for (const int own : {1, 3}) {
        __VN_Model *instance = showInstance("instance", cube);
        // Assigns the materials in reverse order: a single one is blue, and three are blue, green
        // and red. This way the copy cannot pass by simply keeping those of the cube.
        for (int i = 0; i < own; ++i)
            VN_materialAssociate(instance, materials[2 - i], /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
        const __VN_GrafNode *made = VN_modelExpandInstance(instance, /*all=*/0);
        ASSERT_TRUE(made);
        const __VN_Model *copy = vn_modelOf(made);
        ASSERT_EQ(copy->nbMtrl, own);
        EXPECT_EQ(copy->mtrl[0]->diffuse.blue, 1);
        EXPECT_EQ(copy->mtrl[own - 1]->diffuse.red, own == 3);
        // The polygon asks for material 2. With three materials this number stays valid. With one
        // it lies beyond the end, where an instance shows the first, so the copy must store 0 to
        // look the same.
        EXPECT_EQ(static_cast<VN_Mesh *>(copy->definition)->polygons[0].material, own == 3 ? 2 : 0);
        EXPECT_EQ(cube->mtrl[0], materials[0]);
        EXPECT_EQ(cube->nbMtrl, 3);
    }
}

TEST_F(InstanceCommands, ExpandingKeepsPicturesWhateverDuplicatesTake)
{
    __VN_Model *cube = show("cube");
    __VN_Material *material = newMaterial("paper", {1, 1, 1}, /*shine=*/0);
    VN_materialAssociate(cube, material, /*force=*/1, /*askProjection=*/0, VN_T2D_UV);
    __VN_LclMap *print = VN_textureAllocate(), *label = VN_textureAllocate();
    for (__VN_LclMap *texture : {print, label})
        VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    // One picture hangs on the material and the other on the model itself. They reach the copy in
    // different ways, so both are counted below.
    vn_materialAddTexture(material, print);
    vn_textureLink(&cube->txt, &cube->gTxt, &cube->nbTxt, label);
    VN_edModelSetGTexture2D(cube, label);
    // Clears all settings for duplicates. These say what a duplicate takes along, but an expansion
    // has to keep the look of the instance whatever they are. The former settings return before
    // the first assertion on the result.
    const VN_DuplicSettings former = std::exchange(VN_glbDuplic, {});
    __VN_Model *instance = showInstance("instance", cube);
    __VN_Texture3D *marble = VN_texture3DAllocate();
    VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
    VN_materialAssociate(instance, material, 1, 0, VN_T2D_UV);
    ASSERT_TRUE(vn_texture3Dgassociate(instance, marble));
    const __VN_GrafNode *made = VN_modelExpandInstance(instance, /*all=*/0);
    VN_glbDuplic = former;
    EXPECT_EQ(cube->txt3D, nullptr) << "its own look stays";
    ASSERT_TRUE(made);
    __VN_Model *copy = vn_modelOf(made);
    ASSERT_EQ(copy->nbMtrl, 1);
    EXPECT_EQ(copy->mtrl[0]->nbTexture2D, 1);
    EXPECT_EQ(copy->nbTxt, 1);
    ASSERT_TRUE(copy->txt3D);
    // Frees the solid texture of the copy here and empties the pointer first, so that disposing of
    // the model later finds nothing there.
    VN_txt3dFree(nullptr, std::exchange(copy->txt3D, nullptr));
}

// An instance shows what its master inherits, whatever its own father is.
TEST_F(InstanceCommands, ExpandingKeepsWhatTheMasterInherits)
{
    __VN_Model *car = show("car"), *wheel = show("wheel", car);
    VN_materialAssociate(car, newMaterial("blue", {0, 0, 1}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    // The cast gives both elements of the list the same type, as a bare nullptr would not fit.
    for (__VN_Model *father : {car, static_cast<__VN_Model *>(nullptr)}) {
        const __VN_GrafNode *made = VN_modelExpandInstance(showInstance("spare", wheel, father), /*all=*/0);
        ASSERT_TRUE(made);
        const __VN_Model *copy = vn_modelOf(made);
        // Below the car the copy inherits blue again and needs no material of its own. As a root
        // it has nobody to inherit from, so it must get the blue one itself.
        ASSERT_EQ(copy->nbMtrl, father ? 0 : 1);
        if (!father) {
            EXPECT_EQ(copy->mtrl[0]->diffuse.blue, 1);
        }
    }
}

TEST_F(InstanceCommands, ExpandingEndsWhereAMasterHoldsItself)
{
    __VN_Model *loop = show("loop"), *inner = showInstance("inner", loop, loop);
    __VN_Model *model = showInstance("model", loop);
    EXPECT_EQ(VN_modelMasterFromInstance(inner), loop);
    VN_modelExpandInstance(model, /*all=*/1);
    // A model that is no instance and has no node must be left alone without harm.
    VN_modelExpandInstance(newModel("orphan"), /*all=*/1);
    int roots = 0;
    for (const __VN_GrafNode *node = list->first; node; node = node->next)
        roots += node->type == VN_GRAF_MODEL;
    // The roots are loop and either model or what has replaced it. The inner instance is a
    // submodel and not counted.
    EXPECT_EQ(roots, 2);
    // The orphan is known only to models, which TearDown clears and fills from the list. It would
    // never be freed there, so it has to go now.
    VN_modelDispose(&models.back(), VN_WITHOUT_BROTHERS);
}

// Choosing another command instead of a pick must start that command at once.
TEST_F(InstanceCommands, APickLeavesOtherCommandsToTheModule)
{
    __VN_GrafNode *node = nodeOf(show("target"));
    node->selected = VN_SELECTED_NODE;
    const struct {
        const char *name;
        void (*pick)();
    } cases[] = {{"a node",
                  [] {
                      VN_Event *event;
                      VN_pickGrafNode(&event, /*abortButtons=*/1);
                  }},
                 {"a particle", [] { vn_particlePickModel(); }},
                 {"what a wave runs through", [] { vn_waveGetMdl(); }},
                 {"whose textures are copied", vn_txtCopyFromSource}};
    // Each pick finds a menu event instead of a click. It must give up, set VN_gotcha and leave
    // the event in VN_activeEvent, from where the caller starts the other command. The flag is
    // cleared before and after each case, so that one pick cannot pass because of another.
    for (const auto &each : cases) {
        VN_gotcha = 0;
        vn_pushQE(VN_EVENT_MENU, 7);
        each.pick();
        EXPECT_EQ(1, std::exchange(VN_gotcha, 0)) << each.name;
        EXPECT_EQ(VN_EVENT_MENU, VN_activeEvent->type) << each.name;
    }
}

TEST_F(InstanceCommands, APickOfAParticleOutlastsKeys)
{
    __VN_Model *model = show("target");
    Pointer mouse;
    click(mouse, {nodeOf(model)});
    vn_pushQE(VN_EVENT_FASTKEY, 0, VN_KEYMODE_REFRESH_SCENE); // read before the click
    EXPECT_EQ(vn_particlePickModel(), model);
}

TEST_F(InstanceCommands, ATakenOverMasterServesAllInstances)
{
    __VN_Model *former = show("former"), *part = show("part", former), *master = show("master");
    __VN_Model *three[] = {showInstance("a", former), showInstance("b", former), showInstance("c", former)};
    __VN_Model *holder = show("holder");
    showInstance("held", former, holder);

    Pointer mouse;
    list->multiSelect = 0;
    list->lastSelected = nodeOf(former);
    // None of these may become the master: part stands inside the former one, a would show itself,
    // and holder contains an instance that would then show its own father. The click is used up
    // all the same, so no event remains.
    for (__VN_Model *refused : {part, three[0], holder}) {
        click(mouse, {nodeOf(refused)});
        VN_swapMaster();
        EXPECT_EQ(VN_modelMasterFromInstance(three[0]), former) << refused->name;
        EXPECT_FALSE(VN_getEvent());
    }
    vn_pushQE(VN_EVENT_MENU);
    VN_swapMaster(); // another command was chosen, which the caller must run
    EXPECT_EQ(VN_gotcha, 1);
    VN_gotcha = 0;

    // Starts with an empty history, so that the steps below can only be those of this one command.
    VN_historyDispose();
    VN_historySetActive(1);
    inOneCommand([&] {
        click(mouse, {nullptr, nodeOf(master)}); // a click beside all models, then one on the new master
        VN_swapMaster();
    });
    // Each round checks the state first and then takes the step. At the start the new master
    // serves, then undo brings back the former one, redo the new one, and the last undo ends with
    // the former. As the former is no master at all in between, the instance in the holder must
    // have changed over, too.
    for (const int redo : {0, 1, 0}) {
        for (__VN_Model *model : three)
            EXPECT_EQ(VN_modelMasterFromInstance(model), redo ? former : master);
        EXPECT_EQ(VN_modelIsMaster(former), redo);
        ASSERT_EQ(VN_historyUndoRedo(redo), 1);
    }
}

// With and without keeping the place of models that get a new father
TEST_F(InstanceCommands, ExpandingIsOneStepInTheSamePlace)
{
    VN_historyDispose();
    VN_historySetActive(1);
    for (const int compensates : {0, 1}) {
        const int32_t former = std::exchange(VN_hrchCpst, compensates);
        __VN_Model *wheel = show("wheel"), *car = show("car");
        __VN_Model *model = showInstance("front", wheel, car), *cap = show("cap", model);
        put(car, {2, 2, 2}, {0, 0, 0}, {10, 0, 0});
        put(model, {1, 1, 1}, {0, 0, 0}, {4, 0, 0});
        put(cap, {1, 1, 1}, {0, 0, 0}, {0, 1, 0});
        const VN_Vector position = inWorld(model), capPlace = inWorld(cap);

        VN_graflistUnselectAll(list);
        nodeOf(model)->selected = VN_SELECTED_NODE;
        inOneCommand([&] { VN_expandInstance(/*all=*/0); });
        // The rounds meet the expanded state, the one before the command, and the expanded one
        // again. The instance and its copy alternate as son of the car, while the cap changes its
        // father each time and must not move in either direction.
        for (const int redo : {0, 1, 0}) {
            const bool isExpanded = car->son != model;
            EXPECT_SAME_PLACE(inWorld(car->son), position);
            EXPECT_SAME_PLACE(inWorld(cap), capPlace);
            EXPECT_EQ(cap->father, car->son);
            EXPECT_EQ(isExpanded, !redo);
            ASSERT_EQ(VN_historyUndoRedo(redo), 1);
        }
        EXPECT_EQ(car->son, model);
        // Only the instance and its cap are left below the car after the last undo.
        EXPECT_EQ(VN_modelNbSubModels(car), 2) << "the copy has gone";
        EXPECT_EQ(VN_modelMasterFromInstance(model), wheel);
        VN_hrchCpst = former;
    }
    VN_historyDispose();
}

// Alone and inside a group, with the models below them. An instance that only shows its master's colours must get none
// of its own, like a new one.
TEST_F(InstanceCommands, CopiesOfInstancesWearWhatTheseDo)
{
    const VN_DuplicSettings former = VN_glbDuplic;
    VN_duplicationInfoInit(/*full=*/1);
    __VN_Model *ball = show("ball"), *group = show("group"), *red = showInstance("red", ball, group),
               *flag = show("flag", red), *bare = showInstance("bare", ball, group);
    VN_materialAssociate(ball, newMaterial("white", {1, 1, 1}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    VN_materialAssociate(red, newMaterial("red", {1, 0, 0}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    VN_materialAssociate(flag, newMaterial("green", {0, 1, 0}, /*shine=*/0), /*force=*/1, /*askProjection=*/0,
                         /*projection=*/0);
    __VN_LclMap *label = VN_textureAllocate();
    VN_graflistAddData(list, label, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
    vn_textureLink(&bare->txt, &bare->gTxt, &bare->nbTxt, label);
    VN_edModelSetGTexture2D(bare, label);
    for (__VN_Model *instance : {red, bare})
        VN_schemSetDefaultColor(nodeOf(instance));
    // Describes a hierarchy as text, so that two can be compared at a glance. For the source red
    // this gives " instance red model green". A white material has full red as well and would be
    // written as " red", so a copy of bare that wrongly took the colour of the ball would be
    // noticed.
    const auto worn = [this](__VN_Model *root) {
        std::string text;
        for (__VN_Model *part = root; part; part = VN_modelNextSon(root, part)) {
            const bool isGreen = nodeOf(part)->colour != VN_grafnodeDefColor(); // of its lines
            text += part->role != VN_ALGO_INSTANCE ? " model" : isGreen ? " instance" : " white instance";
            for (int i = 0; i < part->nbMtrl; ++i)
                text += part->mtrl[i]->diffuse.red == 1 ? " red" : " green";
            text += part->nbTxt ? " labelled" : "";
        }
        return text;
    };
    for (__VN_Model *source : {red, bare, group}) {
        const __VN_GrafNode *copy = VN_duplicAndConnectGrafnode(
            nodeOf(source), nullptr, source, {1, 1, 1}, {}, {}, VN_SELECTED_HEAD, /*link=*/0, /*always=*/0,
            /*roots=*/0, /*steps=*/0, /*unused=*/0, /*select=*/0, /*instance=*/0);
        ASSERT_TRUE(copy);
        EXPECT_EQ(worn(vn_modelOf(copy)), worn(source));
    }
    const __VN_GrafNode *made = VN_duplicAndConnectGrafnode(
        nodeOf(ball), nullptr, ball, {1, 1, 1}, {}, {}, VN_SELECTED_HEAD, /*link=*/0, /*always=*/0,
        /*roots=*/0, /*steps=*/0, /*unused=*/0, /*select=*/0, /*instance=*/1);
    ASSERT_TRUE(made);
    // A new instance of the ball has the colour of instances for its lines, but neither materials
    // nor pictures of its own.
    EXPECT_EQ(worn(vn_modelOf(made)), " instance");
    VN_glbDuplic = former;
}

TEST_F(InstanceCommands, CopiesBelowAFatherStandWhereTheirSourceDoes)
{
    // Without compensation nobody corrects the place of a model that gets a father. A copy that
    // took the world place of the seat as its local one would be moved and scaled by the car a
    // second time.
    const int32_t former = std::exchange(VN_hrchCpst, 0);
    __VN_Model *car = show("car"), *seat = show("seat", car);
    put(car, {2, 2, 2}, {0, 0, 0}, {10, 0, 0});
    put(seat, {1, 1, 1}, {0, 0, 0}, {4, 0, 0});
    // A real copy and a new instance must both end up exactly where the seat is, as no offset is
    // asked for.
    for (const int instance : {0, 1}) {
        const __VN_GrafNode *copy = VN_duplicAndConnectGrafnode(
            nodeOf(seat), nodeOf(car), seat, {1, 1, 1}, {}, {}, VN_SELECTED_NODE, /*link=*/1, /*always=*/1,
            /*roots=*/0, /*steps=*/0, /*unused=*/0, /*select=*/0, instance);
        ASSERT_TRUE(copy);
        EXPECT_EQ(vn_modelOf(copy)->father, car);
        EXPECT_SAME_PLACE(inWorld(vn_modelOf(copy)), inWorld(seat));
    }
    VN_hrchCpst = former;
}
