/*
 * Builds small scenes, lets VN_dbCheckExtraUnToldRelation(dict, 1) add the relations that a scene
 * implies, and takes them out again with 0. The tests link models, curves and textures by hand
 * first and then read the outcome, either as text from relations() or as dependMark. The fixture
 * supplies the linking, the snapshot of the texts and the pretended geometry, which it must undo
 * before the base class cleans up.
 */
#include <map>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/deform/envelope.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "tests/database/current_scene.h"

namespace
{

class ImplicitRelations : public CurrentScene
{
  protected:
    // The target is a bare index, since it may be a model or, as with the visibility curve, an
    // element of another chapter. That chapter isn't passed, so it has to follow from the id.
    void relate(__VN_Model *from, int to, int id)
    {
        VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(from)->index, to, id, 1, 0);
    }

    // All relations of models and 2D textures, by the name of the element.
    std::map<std::string, std::string> allRelations()
    {
        std::map<std::string, std::string> texts;
        for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_TEXTURES2D})
            for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i) {
                const __VN_Elem *element = elem(kind, i);
                // Joins the texts for both values of the flag of relations(), so a leftover in
                // either one shows up when two snapshots are compared. The name is the key, so
                // names must differ across both chapters, or one element would hide another.
                texts[element->listNode->name] = relations(element) + " / " + relations(element, false);
            }
        return texts;
    }

    // The model's own address serves as a definition that isn't null, with no geometry behind it.
    static void makeVisible(__VN_Model *model) { model->definition = model; }

    void TearDown() override
    {
        // Clears the pretended definitions in the whole tree below each root, so that the base
        // class doesn't meet a definition that is the model itself. The first step passes nullptr,
        // the later ones the current model.
        for (__VN_Model *root : models)
            for (__VN_Model *model = root; model;
                 model = VN_modelNextSon(root, model == root ? nullptr : model))
                model->definition = nullptr;
        CurrentScene::TearDown();
    }
};

TEST_F(ImplicitRelations, LastForOneSort)
{
    // A chain with a hat on its joint. A bird follows the joint.
    __VN_Model *root = addModel("root"), *joint = addModel("joint", root);
    __VN_Model *effector = addModel("effector", joint), *hat = addModel("hat", joint),
               *bird = addModel("bird");
    // These marks make root, joint and effector an IK chain. The chain alone is enough for the
    // effector to get its 120 to root.
    joint->type = VN_MODELTYPE_JOINT;
    root->role = VN_ALGO_CHAIN;
    effector->role = VN_ALGO_EFFECTOR;
    const int inModels = chapter(VN_CHAP_MODELS);
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, inModels, inModels, vn_elementOf(bird)->index,
                                     vn_elementOf(joint)->index, VN_REL_POSITION_CONSTRAINT, 1, 0, nullptr,
                                     1);

    // A car in a branch lattice, whose wheel is made by a boolean, and a model with animated visibility.
    __VN_Model *car = addModel("car"), *wheel = addModel("wheel", car), *axis = addModel("axis", car);
    __VN_Model *ghost = addModel("ghost"), *eye = addModel("eye", ghost);
    // Only the count is raised here, so it must be back at 0 before the models are cleaned up.
    car->nbBranchLat = 1;
    relate(wheel, vn_elementOf(axis)->index, VN_REL_ANIMATED_BOOLEAN);
    fcurve *visible = VN_fcurveAllocate(VN_FCV_BRANCH_VISIBLE, nullptr);
    relate(ghost, add(VN_CHAP_ANIMATION, "visible", visible), VN_ATTR_BRANCH_VISIBLE);
    for (__VN_Model *model : {car, wheel, eye})
        makeVisible(model);

    __VN_LclMap still = {}, scripted = {};
    scripted.anim = VN_T2D_SCRIPT;
    add(VN_CHAP_TEXTURES2D, "still", &still);
    add(VN_CHAP_TEXTURES2D, "scripted", &scripted);

    // Programs may add such relations themselves, and keep them.
    relate(hat, vn_elementOf(effector)->index, VN_REL_IK_ORDER);
    relate(bird, vn_elementOf(root)->index, VN_REL_IK_GOAL);

    // Taken after the relations made by hand, so the comparison at the end also fails if one of
    // those is removed.
    const auto before = allRelations();
    VN_dbCheckExtraUnToldRelation(dict, 1);
    // The 121 was already added by hand. It appears once, so the check doesn't double what exists.
    EXPECT_EQ("110 joint, 121 effector", relations(vn_elementOf(hat)));
    // 111 is the constraint and 120 was added by hand. The 121 is implied, because the bird
    // follows a joint of the chain.
    EXPECT_EQ("121 effector, 111 joint, 120 root", relations(vn_elementOf(bird)));
    EXPECT_EQ("-105 car", relations(vn_elementOf(car)));
    EXPECT_EQ("110 car, -104 car, 245 axis", relations(vn_elementOf(wheel)));
    // The curve belongs to ghost, but the implied relations land on eye below it, which has a
    // definition.
    EXPECT_EQ("-108 ghost, 110 ghost, -106 eye, -107 eye", relations(vn_elementOf(eye)));
    EXPECT_EQ("12 visible", relations(vn_elementOf(ghost))); // it has no geometry
    EXPECT_EQ("", relations(elem(VN_CHAP_TEXTURES2D, 0)));
    EXPECT_EQ("-400 scripted", relations(elem(VN_CHAP_TEXTURES2D, 1)));
    EXPECT_EQ("110 joint, 120 root", relations(vn_elementOf(effector)));

    VN_dbCheckExtraUnToldRelation(dict, 0);
    EXPECT_EQ(before, allRelations());
    car->nbBranchLat = 0;
    VN_fcurveDispose(&visible);
}

TEST_F(ImplicitRelations, HiddenModelsThatAnEffectNeedsAreMarked)
{
    __VN_Model *icon = addModel("icon"), *ball = addModel("ball"), *dent = addModel("dent", ball);
    __VN_Model *box = addModel("box");
    VN_customSetRelations(icon, "", 1, &box);
    EXPECT_EQ("20000 box", relations(vn_elementOf(icon)));

    const int models = chapter(VN_CHAP_MODELS);
    ASSERT_EQ(1, VN_elemdictAddSerialRelation(dict, &VN_RD, models, models, VN_RELGR_CUSTOM, VN_RELGR_CUSTOM,
                                              vn_elementOf(icon)->index, vn_elementOf(ball)->index,
                                              VN_REL_INSTANCE_MASTER, -1, 1, 0, nullptr, 1, 0));
    box->dependMark = 1; // left by an earlier sort
    VN_dbCheckExtraUnToldRelation(dict, 1);
    VN_dbCheckExtraUnToldRelation(dict, 0);
    // The marks outlive the call with 0. The master ball is marked and so is dent below it, while
    // box, linked by 20000 only, loses its old mark.
    EXPECT_EQ(1, ball->dependMark);
    EXPECT_EQ(1, dent->dependMark);
    EXPECT_EQ(0, box->dependMark);
}

} // namespace
