/*
 * Plays scripted users in the dialogs that create and edit lights, then checks the lights in the
 * scene. A test queues its actions in user.dialogs, with one inner list for each script, and calls
 * the command, which uses the queue up. New lights go through create, which tells them by the
 * change of selection; edits go through VN_editLightDialog. All of them stay in the shared scene
 * list until TearDown, which checks the scene before it disposes of them.
 */
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "dialogs/colour_palette.h"
#include "dialogs/create_light.h"
#include "editor/matter/light.h"
#include "editor/ui/status.h"
#include "tests/anim/animated_scene.h"
#include "tests/editor/dialog_user.h"

using User = DialogUser;

namespace
{
using enum dialogs::create_light::Item;
} // namespace

class LightDialogTest : public AnimatedScene
{
  protected:
    PresentUser user;

    void TearDown() override
    {
        EXPECT_STREQ(vn_sceneFault(), nullptr);
        // Lights are found only through their nodes, so they are collected before the list is
        // cleared, and disposed of afterwards, when no node refers to them any more.
        std::vector<light *> lights;
        for (const __VN_GrafNode *node = list->first; node; node = node->next)
            if (vn_graftypeIsLight(node->type))
                lights.push_back(vn_lightOf(node));
        VN_graflistClear(list);
        std::for_each(lights.begin(), lights.end(), VN_lightDispose);
        AnimatedScene::TearDown();
    }

    light *create(std::deque<User::Action> actions)
    {
        // A light counts as new only if the last selected node has changed. After a cancelled
        // dialog the former one is still there, and the result is nullptr.
        const __VN_GrafNode *former = list->lastSelected;
        user.dialogs = {std::move(actions)};
        VN_createLightDialog();
        return list->lastSelected && list->lastSelected != former ? vn_lightOf(list->lastSelected) : nullptr;
    }

    // Reads the name in the scene's element, which is kept apart from the light's own name, so
    // that tests can check both.
    const char *nameOf(int index) { return elem(VN_CHAP_LIGHTS, index)->listNode->name; }
};

TEST_F(LightDialogTest, MakesLightsOfEachKind)
{
    EXPECT_EQ(create(User::eachControl(DIALOG, CANCEL)), nullptr);
    EXPECT_EQ(create({{SPOT}, {CANCEL}}), nullptr);
    EXPECT_EQ(list->first, nullptr);

    const struct {
        int choice;
        VN_LightType kind;
        const char *name;
        VN_Vector position;
    } cases[] = {{INFINITE, VN_LIGHT_INFINITE, "inf_light", {1, 1, 1}},
                 {POINT, VN_LIGHT_POINT, "light", {0, 0, 0}},
                 {SPOT, VN_LIGHT_SPOT, "spot", {0, 0, 1}}};
    for (const auto &[choice, kind, name, position] : cases) {
        // 0.5 has an exact binary form, so the typed text can be compared with == below.
        const light *made = create({{choice}, User::typed(RED, "0.5"), {OK}});
        ASSERT_NE(made, nullptr) << name;
        EXPECT_EQ(made->type, kind);
        EXPECT_TRUE(std::string(made->name).starts_with(name)) << made->name;
        EXPECT_EQ(made->colour.red, 0.5f);
        EXPECT_EQ(VN_vectorDistance(&made->position, &position), 0) << name;
    }
    // The name is typed before the kind is chosen. A kind that put in its default name would
    // overwrite "noon".
    const light *sun = create({User::typed(NAME, "noon"), {SUN}, {OK}});
    ASSERT_TRUE(sun && sun->sun);
    EXPECT_STREQ(sun->name, "noon") << "the user's name outlives another kind";

    // A colour is picked from a palette, and shown by its hue.
    using namespace dialogs;
    // The first script ends by opening the palette, the second picks a colour there, and the third
    // goes on in the light dialog.
    user.dialogs = {{{PALETTE}}, {{colour_palette::GRID}, {colour_palette::OK}}, {{COLOUR_MODEL}, {CANCEL}}};
    VN_createLightDialog();
    EXPECT_TRUE(user.dialogs.empty());
}

// Otherwise moving the new light would move the others, too.
TEST_F(LightDialogTest, ANewLightIsSelectedAlone)
{
    __VN_GrafNode *ball = VN_graflistAddData(list, newModel("ball"), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistSetMultiSelection(list, /*on=*/1);
    for (const int kind : {POINT, SPOT}) {
        // The former pass has unselected the ball, so each kind needs it selected again.
        ball->selected = VN_SELECTED_NODE;
        create({{kind}, {OK}});
        EXPECT_EQ(ball->selected, VN_SELECTED_NOT);
        // The ball is unselected, so the selected first node is another one: new lights go to the
        // front of the list.
        EXPECT_EQ(list->first->selected, VN_SELECTED_NODE);
    }
}

// Only spots can have shadow maps, and a new area light gets a shape.
TEST_F(LightDialogTest, ChoicesFitTheKind)
{
    // The order matters: a filtered map is chosen while the light is a spot, and POINT then turns
    // it into traced shadows. The step of 0 is raised to 1, and AREA without a chosen shape gives
    // a rectangle.
    const light *made =
        create({{SPOT}, {FILTERED_MAP}, User::typed(FILTER_STEP, "0"), {AREA}, {POINT}, {OK}});
    ASSERT_NE(made, nullptr);
    EXPECT_EQ(made->shadowType, VN_SHADOW_TRACED);
    EXPECT_EQ(made->filterStep, 1);
    EXPECT_EQ(made->areaType, VN_AREA_RECTANGLE);
}

// The light is named, since the others stay as they are.
TEST_F(LightDialogTest, OfSeveralLightsTheOneSelectedLastIsEdited)
{
    light *former = create({{SPOT}, {OK}}), *other = create({{SPOT}, {OK}});
    VN_graflistSetMultiSelection(list, /*on=*/1);
    VN_graflistSelectData(list, former, VN_ONLY_NODE);
    // Both values are exact in binary, so they survive std::to_string and the comparison with ==.
    for (const float red : {0.5f, 0.25f}) {
        user.dialogs = {{User::typed(RED, std::to_string(red)), {OK}}};
        VN_editLightDialog(nullptr);
        EXPECT_EQ(former->colour.red, red);
        EXPECT_EQ(other->colour.red, 1);
        VN_graflistCheckMulti(); // as after a selection in a list of elements
    }
    VN_editLightDialog(nullptr); // nobody is there to press a button, which would clear the message
    EXPECT_TRUE(strstr(VN_currentMsg, former->name)) << VN_currentMsg;
}

TEST_F(LightDialogTest, EditsOnceAccepted)
{
    light *spot = create({{SPOT}, {SELECTIVE}, {OK}});
    ASSERT_NE(spot, nullptr);
    // Gives the light a set to lose: when SELECTIVE is switched off and accepted, the list must go
    // as well.
    spot->selectiveList = static_cast<int32_t *>(calloc(1, sizeof(int32_t)));
    spot->selectiveCount = 1;
    // For a spot this is the element of its interest, as "lamp_int" shows below. The light's own
    // element is reached from there with VN_edGetLigFromLigInt.
    const int interest = vn_elementOf(spot)->index;
    const std::string aim = nameOf(interest);
    user.dialogs = {{{OK}}};
    VN_editLightDialog(nullptr);
    EXPECT_EQ(nameOf(interest), aim) << "nothing was renamed";

    // The copy holds the pointer to the set, not the set itself, so the comparison below also
    // fails if a cancelled edit has replaced the list.
    const light former = *spot;
    const std::deque<User::Action> edits = {
        User::typed(NAME, "lamp"), {SELECTIVE}, {AREA}, {SPHERE}, {FILTERED_MAP}, User::typed(CONE, "45")};
    // CANCEL comes first, since OK changes the light that is compared with its former state.
    for (const int end : {CANCEL, OK}) {
        user.dialogs = {edits};
        user.dialogs[0].push_back({end});
        VN_editLightDialog(nullptr);
        if (end == CANCEL) {
            EXPECT_EQ(0, memcmp(&former, spot, sizeof former)) << "with the models it shines on";
        }
    }
    EXPECT_FALSE(spot->selective || spot->selectiveList);
    EXPECT_EQ(spot->shadowType, VN_SHADOW_FILTERED_MAP);
    EXPECT_EQ(spot->areaType, VN_AREA_SPHERE);
    // The field takes degrees and the light keeps radians: 45 * pi / 180 = 0.7853982.
    EXPECT_FLOAT_EQ(spot->cone, 0.7853982f);
    EXPECT_EQ(spot->spread, former.spread) << "what nobody typed stays exact";
    EXPECT_STREQ(spot->name, "lamp");
    EXPECT_STREQ(nameOf(interest), "lamp_int");
    EXPECT_STREQ(nameOf(VN_edGetLigFromLigInt(interest)), "lamp");

    user.dialogs = {{User::typed(NAME, "torch"), {OK}}};
    VN_editLightDialog(VN_findGlData(list, spot, VN_GRAF_SPOT_INTEREST));
    EXPECT_STREQ(spot->name, "torch") << "whoever selects the interest means the light too";
}
