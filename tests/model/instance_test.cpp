/*
 * Checks how instances of models are linked to their masters, copied, searched for and kept free
 * of loops. The fixture builds small scenes, giving a model the instance role and a relation to
 * its master. The tests then ask for the masters, copy a branch with its relations, mark found
 * instances as visited until the search runs dry, and ask whether a new instance would close a
 * loop.
 */
#include "core/model/instance.h"

#include "core/kinematics/algo_type.h"
#include "core/model/duplicate.h"
#include "tests/database/current_scene.h"

namespace
{

struct Instances : CurrentScene {
    __VN_Model *instance(const char *name, __VN_Model *master, __VN_Model *father = nullptr)
    {
        __VN_Model *model = addModel(name, father);
        model->role = VN_ALGO_INSTANCE;
        VN_instSetRelation(model, master);
        return model;
    }
};

} // namespace

TEST_F(Instances, KnowTheirMasterAndItKnowsThatItIsOne)
{
    __VN_Model *first = addModel("first"), *second = addModel("second");
    __VN_Model *a = instance("a", first), *b = instance("b", first), *orphan = newModel("orphan");

    EXPECT_EQ(VN_modelMasterFromInstance(a), first);
    EXPECT_EQ(VN_elemdictModelMasterFromInstance(dict, b), first);
    EXPECT_EQ(VN_modelMasterFromInstance(orphan), nullptr);
    EXPECT_EQ(VN_modelMasterFromInstance(nullptr), nullptr);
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
    // The copies are entered one by one before VN_copyInstanceRelation gives them relations of
    // their own.
    for (__VN_Model *model = copy; model; model = VN_modelNextSon(copy, model))
        VN_edAddModel(model, nullptr, 1);
    VN_copyInstanceRelation(root, copy, 0);

    // The copy keeps the order of the sons: group with deep below it, then plain, then last.
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->son), master);
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->brother), nullptr);
    EXPECT_EQ(VN_modelMasterFromInstance(copy->son->brother->brother), master);
}

TEST_F(Instances, AreFoundOneAfterTheOther)
{
    __VN_Model *master = addModel("master"), *root = addModel("root"), *group = addModel("group", root);
    __VN_Model *deep = instance("deep", master, group), *last = instance("last", master, root);
    instance("behind", master); // a root of its own
    // Makes "behind" a brother of root, so that a search leaving root's branch would find it.
    root->brother = models.back();
    VN_graflistAddData(list, root, VN_GRAF_MODEL, 0);

    for (int round = 0; round < 2; ++round) {
        std::vector<__VN_Model *> found;
        while (__VN_Model *next = VN_findInstanceInHierarchy(root, nullptr, 0)) {
            found.push_back(next);
            // Without this mark the search would return the same instance again and the loop would
            // not end.
            next->flags |= VN_MARK_INSTANCE_VISITED;
        }
        EXPECT_EQ(found, (std::vector<__VN_Model *>{last, deep}));
        EXPECT_NE(VN_findInstanceInHierarchy(root, nullptr, 1), nullptr);
        VN_instanceInitializeVisit();
    }
    root->brother = nullptr;
}

TEST_F(Instances, MustNotComeToStandInsideThemselves)
{
    // outer holds an instance of inner, which holds one of core.
    __VN_Model *core = addModel("core"), *inner = addModel("inner"), *outer = addModel("outer");
    instance("i", core, inner);
    instance("o", inner, outer);
    __VN_Model *target = addModel("target", core), *other = addModel("other");

    // An instance below target standing for outer would close the loop outer, inner, core, target.
    EXPECT_TRUE(vn_instanceCheckCycle(target, outer, nullptr));
    EXPECT_TRUE(vn_instanceCheckCycle(inner, outer, nullptr));
    EXPECT_FALSE(vn_instanceCheckCycle(other, outer, nullptr));
    EXPECT_FALSE(vn_instanceCheckCycle(outer, inner, nullptr));

    // A damaged scene can hold a loop already.
    instance("loop", outer, core);
    // core now leads back to outer, so the check has to end although the chain of masters does
    // not.
    EXPECT_FALSE(vn_instanceCheckCycle(other, outer, nullptr));
}
