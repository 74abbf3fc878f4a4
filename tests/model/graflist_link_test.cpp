/*
 * Checks the links between models and their nodes in the scene list, and the search for objects by
 * name. Parenting changes both the tree of models and the order, types and counts of the nodes, so
 * the tests compare the list as text after each step. The roots in models are freed at the end, so
 * a test must keep that vector in step whenever a root gains or loses a father.
 */
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/model/parenting.h"
#include "core/model/transform.h"
#include "tests/database/current_scene.h"

namespace
{

struct Links : CurrentScene {
    Links() { VN_uniqueNameFlag = 0; }
    void TearDown() override
    {
        EXPECT_STREQ(VN_graflistFault(list), nullptr);
        CurrentScene::TearDown();
        VN_uniqueNameFlag = 1;
    }

    __VN_GrafNode *show(__VN_Model *model)
    {
        return VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    // Searches with any type, because a model's node changes its type when the model gets a
    // father.
    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_ANY); }

    // Call this when a model is no longer a root, so that it isn't freed twice.
    void forgetRoot(__VN_Model *model) { models.erase(std::find(models.begin(), models.end(), model)); }
};

} // namespace

TEST_F(Links, ABranchMovesWithItsModel)
{
    __VN_Model *root = newModel("root"), *group = newModel("group", root);
    newModel("leaf", group);
    newModel("other", root);
    __VN_Model *branch = newModel("branch"), *twig = newModel("twig", branch);
    newModel("last", branch);
    for (__VN_Model *model : {root, branch})
        show(model);
    ASSERT_EQ(order(), "branch2 twig0 last0 root3 group1 leaf0 other0 ");

    // The branch is placed right behind its new father, ahead of the leaf. Its three nodes are
    // added to each count above: group goes from 1 to 4 and root from 3 to 6.
    VN_modelCreateParent(nodeOf(group), nodeOf(branch), VN_KEEP_SELECTION);
    forgetRoot(branch);
    EXPECT_EQ(order(), "root6 group4 branch2 twig0 last0 leaf0 other0 ");
    EXPECT_EQ(nodeOf(branch)->type, VN_GRAF_SUBMODEL);
    EXPECT_STREQ(VN_graflistFault(list), nullptr);

    // A descendant can't become the father of its ancestor.
    VN_modelCreateParent(nodeOf(twig), nodeOf(root), VN_KEEP_SELECTION);
    EXPECT_EQ(root->father, nullptr);

    // Cutting takes two steps. The first separates the models, and the second moves the nodes and
    // corrects the counts. By then the branch has no father, so the former one has to be passed
    // in.
    VN_modelCutFather(branch);
    models.push_back(branch);
    VN_graflistCutModel(list, nodeOf(branch), group);
    EXPECT_EQ(order(), "branch2 twig0 last0 root3 group1 leaf0 other0 ");
    EXPECT_EQ(nodeOf(branch)->type, VN_GRAF_MODEL);
}

TEST_F(Links, ParentingKeepsThePlaceInTheWorld)
{
    __VN_Model *father = newModel("father"), *child = newModel("child");
    const VN_Vector scaling = {2, 2, 2}, rotation = {0, 1, 0}, translation = {5, 0, 0};
    VN_modelSetState(father, &scaling, &rotation, &translation);
    show(father);
    show(child);

    // The child was at the origin, unscaled and unturned, and must stay so in the world. Its local
    // values therefore have to cancel those of the father, such as a scale of 0.5 against 2.
    VN_modelCreateParent(nodeOf(father), nodeOf(child), VN_KEEP_SELECTION);
    forgetRoot(child);
    EXPECT_NEAR(child->gscl.x, 1, 1e-5f);
    EXPECT_NEAR(child->gtrs.x, 0, 1e-5f);
    EXPECT_NEAR(child->grot[0][0], 1, 1e-5f);
}

TEST_F(Links, ObjectsAreFoundByKindAndName)
{
    VN_Camera eye = {};
    char eyeName[] = "eye";
    eye.name = eyeName;
    VN_procData->camera = &eye;
    light lamp = VN_defaultLight;
    strcpy(lamp.name, "lamp");
    __VN_Model *root = newModel("box"), *part = newModel("part", root);
    show(root);
    VN_graflistAddData(list, &lamp, VN_GRAF_POINT, VN_ADD_UNSELECTED);
    // Adding the light may change its name, so it is set again for the searches below.
    strcpy(lamp.name, "lamp");

    // A model is found whether or not it has a father, and upper and lower case differ. The kinds
    // of light stand for each other, so a point light is found as a sun. The camera comes from
    // VN_procData whatever the name is, but it has no node in this list.
    EXPECT_EQ(VN_itemGetByName(list, "part", VN_GRAF_MODEL), part);
    EXPECT_EQ(VN_grafnodeGetByName(list, "part", VN_GRAF_SUBMODEL), nodeOf(part));
    EXPECT_EQ(VN_itemGetByName(list, "Part", VN_GRAF_MODEL), nullptr);
    EXPECT_EQ(VN_itemGetByName(list, "lamp", VN_GRAF_SUN), &lamp);
    EXPECT_EQ(VN_itemGetByName(list, "lamp", VN_GRAF_MODEL), nullptr);
    EXPECT_EQ(VN_itemGetByName(list, "any", VN_GRAF_CAMERA), &eye);
    EXPECT_EQ(VN_grafnodeGetByName(list, "eye", VN_GRAF_CAMERA), nullptr);

    // A name only has to be unique among objects of the given kind, so "lamp" is free for a model
    // but taken for a spot. Passing part->name itself counts as unique, though the same text from
    // elsewhere doesn't: an object is no duplicate of its own name. A null name is unique, too.
    const struct {
        const char *name;
        VN_GrafType type;
        int unique;
    } cases[] = {{"part", VN_GRAF_MODEL, 0}, {"lamp", VN_GRAF_MODEL, 1}, {"lamp", VN_GRAF_ANY, 0},
                 {"lamp", VN_GRAF_SPOT, 0},  {"PART", VN_GRAF_ANY, 1},   {part->name, VN_GRAF_MODEL, 1},
                 {nullptr, VN_GRAF_ANY, 1}};
    for (const auto &entry : cases)
        EXPECT_EQ(graflistCheckUniqueName(list, entry.name, entry.type), entry.unique)
            << (entry.name ? entry.name : "none");
    VN_procData->camera = nullptr;
}
