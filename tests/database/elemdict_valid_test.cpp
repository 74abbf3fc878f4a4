// A valid dictionary gives no complaint, and each kind of damage has a complaint of its own

#include "core/database/relation_types.h"
#include "core/matter/material.h"
#include "core/model/scene_valid.h"
#include "tests/database/current_scene.h"

namespace
{

// A car with a wheel, and a second car
struct ValidScene : CurrentScene {
    // The elements get the indexes 0 for the first car, 1 for the wheel and 2 for the second car,
    // and the complaints below call them car1, wheel1 and car2. Only the two roots are put on the
    // graph list. Its second node is needed for the damage to the predecessor.
    void SetUp() override
    {
        CurrentScene::SetUp();
        car = newModel("car");
        wheel = newModel("wheel", car);
        other = newModel("car");
        for (__VN_Model *root : {car, other})
            VN_graflistAddData(list, root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // The scene must be valid before any damage, or a complaint could have another cause.
        ASSERT_STREQ(vn_sceneFault(), nullptr);
    }

    // The complaint while a field has this value
    template <class Field, class Value>
    std::string faultWith(Field &field, Value value)
    {
        // The field is a reference into the live scene, so the damage is real until the former
        // value is written back. The words are copied into a string first, so they don't depend on
        // a buffer that a later check may use again. "nothing" makes a missing complaint readable
        // in the test's output.
        const Field former = field;
        field = static_cast<Field>(value);
        const char *fault = vn_sceneFault();
        const std::string words = fault ? fault : "nothing";
        field = former;
        return words;
    }

    __VN_Model *car = nullptr, *wheel = nullptr, *other = nullptr;
};

} // namespace

TEST_F(ValidScene, EachDamageHasItsWords)
{
    __VN_Elem *elem = vn_elementOf(wheel), *father = vn_elementOf(car);
    // The parent relation is stored twice, forward at the wheel and backward at the car. Changing
    // the serial number, group or id of one copy means that its partner can no longer be found,
    // hence "0 copies".
    VN_ARelation *up = elem->forward.groups[VN_RELGR_TRANSFO].rels[0];
    VN_ARelation *down = father->backward.groups[VN_RELGR_TRANSFO].rels[0];
    // An order must name each of the three models once. Here element 2 comes twice and element 1
    // is missing, which is noticed at place 2.
    int32_t order[] = {0, 2, 2};

    // Each damage is done and undone while this array is being filled, one after the other from
    // the top. The loop afterwards only compares texts.
    const struct {
        const char *words;
        std::string said;
    } damages[] = {
        {"calls itself 7", faultWith(elem->index, 7)},
        {"list node that belongs to 0", faultWith(elem->listNode->slot, 0)},
        {"is free, but has a name", faultWith(elem->deleteState, VN_ELEM_FREE)},
        {"takes itself for element 0", faultWith(wheel->elem, father->index)},
        {"graph node that stands for another object", faultWith(elem->grafNode, father->grafNode)},
        {"has the root 1", faultWith(elem->hierRoot, elem->index)},
        {"hangs below car1, but its model below car2", faultWith(wheel->father, other)},
        {"same full name as 0",
         faultWith(vn_elementOf(other)->listNode->fullName, father->listNode->fullName)},
        {"place 2 of order", faultWith(dict->chapters[chapter(VN_CHAP_MODELS)].order, order)},
        {"from chapter 8, element 99, which isn't there", faultWith(down->elem, 99)},
        {"but 0 copies lie there", faultWith(up->serial, 5)},
        {"but 0 copies lie there", faultWith(down->group, VN_RELGR_GEOM)},
        {"but 0 copies lie there", faultWith(down->id, VN_REL_MODEL_PATH)},
        {"1 relations in room for 0", faultWith(elem->forward.groups[VN_RELGR_TRANSFO].capacity, 0)},
        {"a node names another predecessor", faultWith(list->first->next->prev, nullptr)},
    };
    for (const auto &damage : damages)
        EXPECT_NE(damage.said.find(damage.words), std::string::npos) << damage.words << ": " << damage.said;
    // Shows that each former value is back.
    EXPECT_STREQ(vn_sceneFault(), nullptr);
}

// Several relations of an expression may join the same two elements. Their serial numbers tell them apart.
TEST_F(ValidScene, ARemovedRelationTakesItsOwnCopyAlong)
{
    const int models = chapter(VN_CHAP_MODELS), from = vn_elementOf(car)->index,
              to = vn_elementOf(other)->index;
    // Three relations from the first car to the second differ only in their serial numbers.
    for (const int serial : {5, 6, 7})
        ASSERT_EQ(1, VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, VN_RELGR_PARAM,
                                                  VN_RELGR_PARAM, from, to, VN_REL_EXPRESSION_LINK, serial, 1,
                                                  0, nullptr, 1, 0));
    // Serial 6 is removed from the forward end and serial 7 from the backward end. Each call must
    // also remove the copy at the other end, or VN_elemdictFault would complain. Only serial 5 is
    // left, so one relation is listed.
    VN_elemdictRemoveSerialRelId(dict, &VN_RD, models, from, VN_REL_EXPRESSION_LINK, 6);
    EXPECT_STREQ(VN_elemdictFault(dict), nullptr);
    VN_elemdictRemoveBackwardRelId(dict, models, to, VN_REL_EXPRESSION_LINK, 7);
    EXPECT_STREQ(VN_elemdictFault(dict), nullptr);
    EXPECT_EQ(relations(vn_elementOf(car)), std::to_string(VN_REL_EXPRESSION_LINK) + " car2");
}

TEST_F(ValidScene, ASanitizedBuildEndsWithTheFirstFault)
{
    // A valid scene must pass without ending the process, with or without the checks built in.
    vn_checkScene();
#ifdef LUMACAST_CHECKS
    // In this style the test program is started again for the statement that should die. The wrong
    // root is set only in that child process, so the scene here stays valid.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(
        {
            vn_elementOf(wheel)->hierRoot = 77;
            vn_checkScene();
        },
        "wheel1.* has the root 77");
#endif
}
