// Where the schematic shows the elements of a scene

#include "core/editors/schematic.h"

#include "core/database/relation_types.h"
#include "core/matter/camera.h"
#include "core/system/settings.h"
#include "core/view/view.h"
#include "tests/database/current_scene.h"

namespace
{
// Places elements that no file has brought. VN_glbSchem is global: its former value is copied when
// the fixture is made and put back in TearDown, or the layout chosen by one test would move the
// elements of the next.
struct Schematic : CurrentScene {
    VN_SchemSettings former = VN_glbSchem;
    void TearDown() override
    {
        VN_glbSchem = former;
        CurrentScene::TearDown();
    }

    // As a load leaves it, before it is placed
    __VN_Elem *add(const char *name, __VN_Elem *father, __VN_Elem *instanceOf = nullptr)
    {
        __VN_Elem *elem = elemOf(addModel(name));
        elem->isNew = VN_ELEM_ENTERED;
        elem->grafNode = &node;
        if (father)
            VN_elemdictAddRelation(dict, &VN_RD, elem->index, father->index, VN_REL_PARENT_LINK, 1, 0);
        if (instanceOf)
            VN_elemdictAddRelation(dict, &VN_RD, instanceOf->index, elem->index, VN_REL_INSTANCE_MASTER, 1, 0);
        // Runs after the relations are added, so that it finds them.
        VN_elemdictUpdateModelHierarchy(dict);
        return elem;
    }
    static std::vector<float> at(const __VN_Elem *elem) { return {elem->schemX, elem->schemY}; }

    __VN_GrafNode node = {};
};
} // namespace

TEST_F(Schematic, ChildrenHangSideBySideUnderTheirParent)
{
    __VN_Elem *car = add("car", nullptr), *left = add("left", car), *right = add("right", car);
    __VN_Elem *copy = add("copy", nullptr, left);
    VN_schemProcessAllNewElems(dict, 1);
    // Two children stand 2.5 apart, centred under their parent: -1.25 and +1.25. An instance hangs
    // below its master in the same way.
    EXPECT_EQ(at(left), (std::vector{car->schemX - 1.25f, car->schemY - 2}));
    EXPECT_EQ(at(right), (std::vector{car->schemX + 1.25f, car->schemY - 2}));
    EXPECT_EQ(at(copy), (std::vector{left->schemX, left->schemY - 2}));

    VN_glbSchem.organisation = 1;
    VN_schemProcessAllNewElems(dict, 1);
    EXPECT_EQ(at(left)[0], car->schemX + 3.5f);
    EXPECT_EQ(right->schemY - left->schemY, 2);
}

// What a user has placed keeps its distance; files name no collapsed element, only how many are above.
TEST_F(Schematic, ALoadedSceneStandsToTheRightOfWhatIsThere)
{
    __VN_Elem *old = add("old", nullptr);
    old->isNew = VN_ELEM_SETTLED;
    old->schemX = 8;
    // The new elements are placed beside this box, so it has to be up to date first.
    VN_schemComputeHierarchiesBBox(dict, 0);

    __VN_Elem *root = add("root", nullptr), *child = add("child", root);
    root->schemX = 1;
    child->schemX = 4;
    child->schemY = -3;
    root->schemHidden = child->schemHidden = 1;
    child->schemFlags = 1;
    VN_schemProcessAllNewElems(dict, 0);
    EXPECT_EQ(at(old), (std::vector{8.0f, 0.0f}));
    // Both move by 10, from 1 to 11 and from 4 to 14, so their distance of 3 stays.
    EXPECT_EQ(at(root), (std::vector{11.0f, 0.0f}));
    EXPECT_EQ(at(child), (std::vector{14.0f, -3.0f}));
    // Nothing above sets a flag on root, so the 2 comes from the placement.
    EXPECT_EQ(root->schemFlags, 2);
    EXPECT_EQ(child->schemFlags, 1);
    EXPECT_EQ(root->schemBox[2], 13); // the hidden child takes no room

    VN_schemProcessAllNewElems(dict, 1);
    EXPECT_EQ(child->schemX - root->schemX, 3);
    EXPECT_EQ(child->schemY - root->schemY, -3);
}

TEST_F(Schematic, AllIsLaidOutInRowsAsWideAsTheView)
{
    VN_Camera camera = {};
    camera.viewType = VN_VIEW_SCHEMATIC;
    // With an aspect of 1 the view is 10 wide and 10 high. Rows begin at -10 / 2 = -5, and half a
    // unit below the top: 5 - 0.5 = 4.5.
    camera.fov = 10;
    camera.aspect = 1;
    __VN_Grafport view = {};
    view.camera = &camera;

    __VN_Elem *right = add("right", nullptr), *left = add("left", nullptr), *child = add("child", left);
    // Moves it behind left, which was made later but stands at 0.
    right->schemX = 3;
    VN_schematicSort(&view, dict, 0);
    EXPECT_EQ(at(left), (std::vector{-5.0f, 4.5f}));
    EXPECT_EQ(at(child), (std::vector{-5.0f, 2.5f}));
    EXPECT_EQ(at(right), (std::vector{-2.5f, 4.5f}));

    VN_glbSchem.sortType = 1; // the highest first
    VN_glbSchem.repartition = 1;
    // Now the rows begin at -2 and 1.5, and the view is too narrow for a second hierarchy beside
    // the first.
    camera.fov = 4;
    VN_schematicSort(&view, dict, 0);
    EXPECT_EQ(at(left), (std::vector{-2.0f, 1.5f}));
    EXPECT_EQ(at(right), (std::vector{-2.0f, -2.0f})); // below the child
}
