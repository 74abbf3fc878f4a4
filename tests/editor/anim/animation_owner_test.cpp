// Animation files are taken from one hierarchy and used for another.

#include "core/anim/fcurve_types.h"
#include "core/database/settings.h"
#include "core/geometry/spline.h"
#include "core/model/schematic.h"
#include "core/model/schematic/tree.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"
#include "dialogs/path_timing.h"
#include "editor/anim/animation_owner.h"
#include "editor/motion/commands.h"
#include "tests/anim/item_scene.h"
#include "tests/editor/dialog_user.h"
#include "tests/one_command.h"

// Scene with hierarchies that are built alike, and helpers to look up the curve that turns a model
// and to read why a command refused to work.
class AnimationOwner : public ItemScene
{
  protected:
    // A root with one wheel
    __VN_Model *addCar(const char *name)
    {
        __VN_Model *car = shown(name);
        shown("wheel", car);
        return car;
    }

    const fcurve *turnOf(__VN_Model *model)
    {
        return VN_edFindFcv(vn_elementOf(model), VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION);
    }

    // Runs something that must fail with 0 and returns what it wrote to stderr. The expectation
    // doesn't end the test, so the capture that was begun is also finished if the attempt
    // succeeds. Captures can't be nested.
    static std::string refusal(const auto &attempt)
    {
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, attempt());
        return testing::internal::GetCapturedStderr();
    }

    // Equal names must stay equal: both wheels are called "wheel", and animation is handed over by
    // name.
    const TemporaryValue<int32_t> keepNames{VN_uniqueNameFlag, 0};
};

TEST_F(AnimationOwner, TheActiveModelIsTheOnlyOneThatIsSelected)
{
    __VN_Model *car = addCar("car");
    // The pointer becomes a bool, so that no model counts as the 0 that refusal expects.
    const auto told = [&] { return refusal([] { return vn_modelActive() != nullptr; }); };
    for (const int several : {0, 1}) {
        list->multiSelect = several;
        // The selected flag and lastSelected are kept in agreement, so the answer has to be the
        // same with and without multiple selection.
        list->lastSelected = nullptr;
        selectOnly(nullptr);
        EXPECT_NE(std::string::npos, told().find("A model must be selected.")) << several;
        list->lastSelected = nodeOf(car);
        selectOnly(nodeOf(car));
        EXPECT_EQ(car, vn_modelActive()) << several;
    }
    // The loop has left multiple selection on and the car selected, so this makes two.
    nodeOf(addCar("truck"))->selected = VN_SELECTED_NODE;
    EXPECT_NE(std::string::npos, told().find("many models")) << "of two, none is meant";
}

TEST_F(AnimationOwner, AFileGoesToAHierarchyWithTheSameNames)
{
    __VN_Model *car = addCar("car"), *truck = addCar("truck"), *tree = addModel("tree");
    const int models = chapter(VN_CHAP_MODELS);
    // The curve belongs to the wheel. The car itself has none, which leaves the first entry of the
    // record empty below.
    const fcurve *turn = animate(car->son, VN_FCV_MODEL_ROTATION_X, {{0, 0}, {1, 360}});
    __VN_Elem *file = elem(VN_CHAP_ANIMATION, 0);
    ASSERT_EQ(0, file->hierLevel);

    // Refused as the truck isn't animated. The file must stay with the car, or the next step would
    // fail.
    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animDissociate(models, vn_elementOf(truck), file);
                                 }).find("Model currently has no animation.."));
    ASSERT_EQ(1, vn_animDissociate(models, vn_elementOf(car), file));
    // The curve has left the wheel and is now held by the file's record, which has an entry for
    // the root and one for the wheel. It is the same object, not a copy.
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

    // The roots have different names, but the wheels match, and that is enough. The curve moves
    // from the file to the truck's wheel, and the file takes the truck's name.
    ASSERT_EQ(1, vn_animAssociate(models, vn_elementOf(truck), file, /*onlyFirst=*/0));
    EXPECT_EQ(turn, turnOf(truck->son));
    EXPECT_EQ(file->index, vn_elementOf(const_cast<fcurve *>(turn))->hierRoot);
    EXPECT_STREQ("truck", file->listNode->name);
    EXPECT_NE(std::string::npos, refusal([&] {
                                     return vn_animAssociate(models, vn_elementOf(truck), file,
                                                             /*onlyFirst=*/0);
                                 }).find("Item already has some animation."));
}

namespace
{
// The user clicks boxes in a schematic, which also shows the animation files.
struct PickedForTheSelection : AnimationOwner {
    // The pointer stays in the middle of the view, at (400, 400) of 800 x 800 pixels. To click a
    // box, pick moves the camera instead of the pointer.
    void SetUp() override
    {
        AnimationOwner::SetUp();
        VN_coordx = gl::MOUSEX;
        VN_coordy = gl::MOUSEY;
        user.begin();
        car = addCar("car");
        truck = addCar("truck");
        vn_schematicShowKinds(dict, VN_SCHEM_SHOW_ANIMATION);
        camera.viewType = VN_VIEW_SCHEMATIC;
        camera.schematicFlags = VN_SCHEM_SHOW_ANIMATION;
        camera.nearPlane = 1;
        camera.farPlane = 1000;
        camera.fov = 20;
        camera.aspect = camera.aspectScale = 1;
        view.camera = &camera;
        view.viewport = {0, 799, 0, 799};
        view.glWindow = -1;
        view.grafList = VN_procData->grafIndex;
        gl::setvaluator(gl::MOUSEX, 400, 0, 1279);
        gl::setvaluator(gl::MOUSEY, 400, 0, 1023);
    }
    void TearDown() override
    {
        vn_schematicHold(nullptr, nullptr); // the view is deleted
        user.end();
        AnimationOwner::TearDown();
    }

    // Runs the command with a click on this element's box.
    template <class Command>
    void pick(const __VN_Elem *elem, Command command)
    {
        vn_schematicHold(nullptr, nullptr); // or the view would follow the last one
        // Must come before the camera is placed, which needs the present position of the box.
        vn_schematicUpdate();
        // A little inside of the box, so that the click doesn't hit its edge.
        camera.interest = {elem->schemX + 1, elem->schemY + 0.2f, 0};
        camera.position = camera.interest + VN_Vector{0, 0, 100};
        ++VN_timeClk; // another press
        VN_Event click = {};
        click.data = &view;
        click.code = gl::LEFTMOUSE;
        inOneCommand([&] { command(&click); });
    }

    const TemporaryValue<float> noPauses{VN_pauseFactor, 0.0f};
    const TemporaryValue<VN_SchemSettings> settings{VN_glbSchem};
    VN_Camera camera = {};
    __VN_Grafport view = {};
    DialogUser user;
    __VN_Model *car = nullptr, *truck = nullptr;
};
} // namespace

TEST_F(PickedForTheSelection, IsAFile)
{
    animate(car->son, VN_FCV_MODEL_ROTATION_X, {{0, 0}, {1, 360}});
    // The steps build on each other. The truck has nothing to give away, so the car goes on
    // turning; the car gives its animation away; the truck takes it; then the car can't have it,
    // because the file is in use.
    const struct {
        __VN_Model *selected;
        int associate;
        bool carTurns, truckTurns;
    } clicks[] = {
        {truck, 0, true, false}, {car, 0, false, false}, {truck, 1, false, true}, {car, 1, false, true}};
    for (const auto &[selected, associate, carTurns, truckTurns] : clicks) {
        SCOPED_TRACE(std::string(selected->name) + (associate ? " takes it" : " gives it away"));
        selectOnly(nodeOf(selected));
        pick(elem(VN_CHAP_ANIMATION, 0), [&](VN_Event *click) { vn_animDialAssociate(click, associate); });
        EXPECT_EQ(carTurns, turnOf(car->son) != nullptr);
        EXPECT_EQ(truckTurns, turnOf(truck->son) != nullptr);
    }
}

TEST_F(PickedForTheSelection, IsAModelWhoseCurvesAreCopied)
{
    animate(car, VN_FCV_MODEL_TRANSLATION_X, {{0, 1}, {1, 5}});
    // The selected model receives the curves, the clicked one provides them.
    selectOnly(nodeOf(truck));
    constexpr int copyModelCurves = 743, all = 0;
    pick(vn_elementOf(car), [](VN_Event *click) { vn_copyCurves(click, copyModelCurves, all); });
    const fcurve *copy = VN_edFindFcv(vn_elementOf(truck), VN_RELGR_TRANSFO, VN_ATTR_MODEL_TRANSLATION);
    ASSERT_TRUE(copy);
    EXPECT_EQ(5, copy->keys[1].value);
}

TEST_F(PickedForTheSelection, IsAPath)
{
    using enum dialogs::path_timing::Item;
    __VN_Model *path = VN_pathNew(VN_SPLINETYPE_LINEAR);
    // The second argument of VN_splineAddPoint is the index: x > 0 is 0 for the first point and 1
    // for the second.
    for (const float x : {0.0f, 10.0f}) {
        const VN_Vector point = {x, 0, 0};
        VN_splineAddPoint(static_cast<VN_Spline *>(path->definition), x > 0, &point);
    }
    selectOnly(nodeOf(truck));
    // The answers are laid down before the click, since the command opens its dialog while it
    // runs. With the end at frame 21, the truck must then have reached the last point, x = 10.
    user.dialogs = {{DialogUser::typed(START, "11"), DialogUser::typedThen(END, "21", OK)}};
    pick(vn_elementOf(path), vn_pickPath);
    at(21);
    EXPECT_NEAR(10, truck->gtrs.x, 0.01f);
}
