/*
 * Tests how the editor keeps the element dictionary in step with the model hierarchy and with
 * names. Linking and cutting happen in two steps: first the models themselves, then their
 * elements, which take over level, root, prefix and shared flag from the head of the hierarchy.
 * The relations of an element are compared as text, with the id before the name of the target. The
 * last tests rename elements and check both the object's own name and the refusals.
 */
#include "core/database/elemdict/elemname.h"
#include "core/database/relation_types.h"
#include "core/deform/wave.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "tests/database/current_scene.h"
#include "tests/editor/database/scripted_dialogs.h"

namespace
{

class Hierarchy : public CurrentScene
{
  protected:
    DatabaseUser user;

    // Linked models are freed with their roots.
    void TearDown() override
    {
        // Only roots may stay in the list, otherwise a son would be freed a second time.
        std::erase_if(models, [](const __VN_Model *model) { return model->father != nullptr; });
        CurrentScene::TearDown();
    }

    // A temporary node that isn't in the scene's list. The link and cut functions get the model
    // and its type from it.
    static __VN_GrafNode nodeOf(__VN_Model *model)
    {
        __VN_GrafNode node = {};
        node.data = model;
        node.type = VN_GRAF_MODEL;
        return node;
    }

    void link(__VN_Model *father, __VN_Model *son)
    {
        // The parentship is made only once, but the elements are linked at each call, which lets a
        // test repeat a link.
        if (!son->father)
            VN_modelCreateParentship(father, son);
        __VN_GrafNode parent = nodeOf(father), child = nodeOf(son);
        VN_edLinkModel(&parent, &child);
    }

    void cut(__VN_Model *son)
    {
        // The father must be remembered, because the son no longer knows him after the cut.
        __VN_Model *father = son->father;
        VN_modelCutFather(son);
        __VN_GrafNode child = nodeOf(son);
        VN_edCutModel(father, &child);
    }

    void relate(__VN_Model *from, __VN_Model *to, int id)
    {
        VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(from)->index, vn_elementOf(to)->index, id, 1, 0);
    }
};

TEST_F(Hierarchy, TheHeadSpeaksForAll)
{
    __VN_Model *car = addModel("car"), *door = addModel("door"), *handle = addModel("handle");
    __VN_Model *path = addModel("path"), *group = addModel("group");
    car->type = VN_MODELTYPE_MESH;
    ASSERT_EQ(1, VN_elemdictChangeName(dict, chapter(VN_CHAP_MODELS), vn_elementOf(car), "toy", "car"));
    vn_elementOf(car)->shared = 1;
    // The door has its son before it is linked to the car, so that link must also update an
    // element two levels below.
    link(door, handle);
    relate(door, path, VN_REL_BOUND_PLANE);
    relate(door, path, VN_REL_PIVOT_PLANE);

    link(car, door);
    link(car, door); // a second time has no effect
    EXPECT_EQ("110 car", relations(vn_elementOf(door)));
    // The plane relations were given to the door and have moved to the head of its new hierarchy.
    EXPECT_EQ("117 path, 118 path", relations(vn_elementOf(car)));
    EXPECT_EQ(vn_elementOf(car)->index, vn_elementOf(handle)->hierRoot);
    // The car has level 0, the door 1 and the handle 2.
    EXPECT_EQ(2, vn_elementOf(handle)->hierLevel);
    EXPECT_STREQ("toy-handle.1-0", vn_elementOf(handle)->listNode->fullName);
    EXPECT_EQ(1, vn_elementOf(handle)->shared);

    cut(door);
    // The planes don't come back with the cut: they remain with the car. The door is a head again,
    // and the handle now has it as its root.
    EXPECT_EQ("", relations(vn_elementOf(door)));
    EXPECT_EQ(0, vn_elementOf(door)->hierLevel);
    EXPECT_EQ(vn_elementOf(door)->index, vn_elementOf(handle)->hierRoot);

    link(group, car); // except to a group
    // A group is no head for such relations, so the car keeps its planes although it is now a son.
    EXPECT_EQ("110 group, 117 path, 118 path", relations(vn_elementOf(car)));
}

TEST_F(Hierarchy, ANewPrefixMakesNoTwins)
{
    __VN_Model *car = addModel("car"), *wheel = addModel("wheel"), *other = addModel("wheel1");
    const int inModels = chapter(VN_CHAP_MODELS);
    VN_elemdictChangeName(dict, inModels, vn_elementOf(car), "toy", "car");
    // This element becomes toy-wheel. The link below gives the prefix "toy" to an element called
    // "wheel", which would result in the same name.
    VN_elemdictChangeName(dict, inModels, vn_elementOf(other), "toy", "wheel");
    link(car, wheel);
    EXPECT_STREQ("toy", vn_elementOf(wheel)->listNode->prefix);
    EXPECT_STRNE(vn_elementOf(wheel)->listNode->fullName, vn_elementOf(other)->listNode->fullName);
}

// The father isn't yet known to be below another model.
TEST_F(Hierarchy, IsCountedAnewWhenItWasNot)
{
    // The door is a son of the car, but its element still has level 0. Linking the handle must
    // correct the door first, or the handle would get level 1 instead of 2.
    __VN_Model *car = addModel("car"), *door = addModel("door", car), *handle = addModel("handle");
    ASSERT_EQ(0, vn_elementOf(door)->hierLevel);
    link(door, handle);
    EXPECT_EQ(1, vn_elementOf(door)->hierLevel);
    EXPECT_EQ(2, vn_elementOf(handle)->hierLevel);
    EXPECT_EQ(vn_elementOf(car)->index, vn_elementOf(handle)->hierRoot);
}

TEST_F(Hierarchy, OnlyGuestsOfAChainWaitForItsEffector)
{
    __VN_Model *joint = addModel("joint"), *hat = addModel("hat");
    __VN_Model *effector = newModel("effector", joint), *next = addModel("next");
    VN_edAddModel(effector, /*node=*/nullptr, /*rename=*/0);
    // Both guests go through the same steps and differ in type: "next" is a joint like the chain's
    // root, the hat is not.
    joint->type = next->type = VN_MODELTYPE_JOINT;
    effector->role = VN_ALGO_EFFECTOR;
    for (__VN_Model *guest : {hat, next}) {
        link(joint, guest);
        relate(guest, effector, VN_REL_IK_ORDER);
        cut(guest);
    }
    // After the cut the hat has lost its relation to the effector, whereas the joint keeps it.
    EXPECT_EQ("", relations(vn_elementOf(hat)));
    EXPECT_EQ("121 effector", relations(vn_elementOf(next)));
}

TEST_F(Hierarchy, ObjectsTakeTheNamesOfTheirElements)
{
    const char *longName = "a_name_of_more_than_thirty_characters";
    light lamp = {}, spot = {};
    __VN_Material material = {};
    wave_list_struct wave = {};
    // On the heap, since the rename has to replace this string by a longer one. The result is
    // freed after the loop.
    wave.name = strdup("old");
    __VN_GrafNode interest = {};
    interest.type = VN_GRAF_SPOT_INTEREST;

    const struct {
        VN_ChapKind kind;
        void *object;
        __VN_GrafNode *node;
        // A reference, so that the wave's new pointer is seen after the rename.
        char *const &name;
        const char *expected;
    } cases[] = {
        {VN_CHAP_LIGHTS, &lamp, nullptr, lamp.name, "a_name_of_more_than_thirty_ch"},
        {VN_CHAP_LIGHTS, &spot, &interest, spot.name, ""}, // its name is that of the light's own element
        {VN_CHAP_MATERIALS, &material, nullptr, material.name, "a_name_of_more_than_thirty_ch"},
        {VN_CHAP_WAVES, &wave, nullptr, wave.name, longName},
    };
    for (const auto &given : cases) {
        const int index = add(given.kind, "old", given.object, given.node);
        VN_edVantElemChangeName(elem(given.kind, index), chapter(given.kind), longName);
        EXPECT_STREQ(given.expected, given.name);
    }
    free(wave.name);

    __VN_Model *ball = addModel("ball");
    addModel("box");
    // The name is taken by the other model, so the ball keeps its own.
    VN_edModelChangeName(ball, "box");
    EXPECT_STREQ("ball", ball->name);
    VN_edModelChangeName(ball, "sphere");
    EXPECT_STREQ("sphere", ball->name);
    EXPECT_EQ("sphere box", names(VN_CHAP_MODELS));
}

TEST_F(Hierarchy, ARefusedNameComesBackAsAProposal)
{
    const int models = chapter(VN_CHAP_MODELS);
    __VN_Elem *ball = vn_elementOf(addModel("ball"));
    VN_elemdictChangeName(dict, models, vn_elementOf(addModel("box")), "a", "b");

    // The cases build on each other, as they rename the same ball. A refusal leaves it unchanged
    // and puts a proposal into the name: "obj1" for an empty one, "b1" for the taken "a-b".
    // Characters that don't fit, such as the space and the star in "my vase*2", become underscores
    // without a refusal.
    const struct {
        int shared;
        const char *prefix, *name;
        int answer;
        const char *after, *told;
    } cases[] = {
        {1, "", "ball", 1, "ball", nullptr}, // it already has this name
        {1, nullptr, "cube", 0, "ball",
         "This element is flagged as SHARED... |You cannot rename it unless you explicitely make|it "
         "distinct. Use "
         "Info:Elements (Set Share)."},
        {0, nullptr, "", 0, "obj1", "An empty name is invalid.|Change not made.|"},
        {0, "a", "b", 0, "b1",
         "In <MODELS>: The requested name|\"a-b\" is already used by|another element. Please use a different "
         "name."},
        {0, "a", "my vase*2", 1, "my_vase_2", nullptr},
        {0, "a", "cube", 1, "cube", nullptr},
    };
    for (const auto &given : cases) {
        user.asked.clear();
        ball->shared = given.shared;
        // A copy on the heap, because the function may put another string in its place. Whichever
        // is there at the end is freed.
        char *name = strdup(given.name);
        EXPECT_EQ(given.answer, VN_edElementChangeName(ball, models, given.prefix, &name)) << given.name;
        EXPECT_STREQ(given.after, name);
        // After a refusal the name holds only the proposal, which the model doesn't have.
        if (given.answer) {
            EXPECT_STREQ(given.after, vn_modelOf(ball)->name);
        }
        EXPECT_EQ(given.told ? std::vector<std::string>{given.told} : std::vector<std::string>{}, user.asked);
        free(name);
    }
    EXPECT_STREQ("a-cube.1-0", ball->listNode->fullName);
    EXPECT_STREQ("cube", vn_modelOf(ball)->name);
}

} // namespace
