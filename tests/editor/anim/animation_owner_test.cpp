// Animation files are taken from one hierarchy and used for another.

#include "core/anim/fcurve_types.h"
#include "editor/anim/animation_owner.h"
#include "tests/anim/animated_scene.h"

class AnimationOwner : public AnimatedScene
{
  protected:
    // A root with one wheel
    __VN_Model *addCar(const char *name)
    {
        __VN_Model *car = addModel(name), *wheel = addModel("wheel", car);
        link(wheel, car);
        return car;
    }

    const fcurve *turnOf(__VN_Model *model)
    {
        return VN_edFindFcv(vn_elementOf(model), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION);
    }

    static std::string refusal(const auto &attempt)
    {
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, attempt());
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(AnimationOwner, AFileGoesToAHierarchyWithTheSameNames)
{
    __VN_Model *car = addCar("car"), *truck = addCar("truck"), *tree = addModel("tree");
    const int models = chapter(VN_CHAP_MODELS);
    const fcurve *turn = animate(car->son, VN_FCV_MODEL_ROTATION_X, {{0, 0}, {1, 360}});
    __VN_Elem *file = elem(VN_CHAP_ANIMATION, 0);
    ASSERT_EQ(0, file->hierLevel);

    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animDissociate(models, vn_elementOf(truck), file);
                                 }).find("Model currently has no animation.."));
    ASSERT_EQ(1, vn_animDissociate(models, vn_elementOf(car), file));
    EXPECT_EQ(nullptr, turnOf(car->son));
    EXPECT_EQ("", relations(file, false));
    const VN_HierAnim *record = vn_animationOf(file);
    ASSERT_EQ(2, record->nbElems);
    EXPECT_EQ(0, record->elems[0].nbItems);
    EXPECT_EQ(turn, record->elems[1].data[0]);
    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animDissociate(models, vn_elementOf(car), file);
                                 }).find("Animation file not associated to anything"));

    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animAssociate(models, vn_elementOf(tree), file,
                                                             /*onlyFirst=*/0);
                                 }).find("No match between items and animation names."));
    EXPECT_EQ("", relations(vn_elementOf(tree))) << "it may have an animation later";

    ASSERT_EQ(1, vn_animAssociate(models, vn_elementOf(truck), file, /*onlyFirst=*/0));
    EXPECT_EQ(turn, turnOf(truck->son));
    EXPECT_EQ(file->index, vn_elementOf(const_cast<fcurve *>(turn))->hierRoot);
    EXPECT_STREQ("truck", file->listNode->name);
    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animAssociate(models, vn_elementOf(truck), file,
                                                             /*onlyFirst=*/0);
                                 }).find("Item already has some animation."));
}
