// The dialogs of effects, with a simulated user

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/dialog/menu.h"
#include "core/model/active_module.h"
#include "core/model/model.h"
#include "editor/effects/custom_effect.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "tests/built.h"
#include "tests/editor/dialog_user.h"
#include "tests/one_command.h"
#include "tests/opensyst/installed_effects.h"

// Runs effects whose dialogs are answered by a script. A test queues the actions in user.dialogs,
// one inner list for each dialog, and then calls applyByHand() or edit() to open it. The script
// has to be in place before the call, which returns after the dialog has ended.
class EffectDialogs : public InstalledEffects
{
  protected:
    // The values are the numbers that items() gives to the controls, so both must keep the same
    // order. Counting from OK = 1, SIZE becomes 9 and NAME 14, which are also the numbers written
    // behind _SYMBOLS. A control put in between shifts those that follow.
    enum Item {
        OK = 1,
        CANCEL,
        SET_KEY,
        NEXT,
        PREVIOUS,
        DELETE,
        FRAME,
        LABEL,
        SIZE,
        APPLY,
        ON,
        LEFT,
        RIGHT,
        NAME
    };

    void SetUp() override
    {
        InstalledEffects::SetUp();
        ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
        user.begin();
    }
    void TearDown() override
    {
        user.end();
        VN_standaloneRenderer = 1;
        InstalledEffects::TearDown();
    }

    static std::string items()
    {
        // The 14 in the header is the number of items and has to grow with them.
        std::string text = "Dialog\n1, \"Glow\", 14, 1, 2, 100, 100, 500, 500\n";
        int number = 0, y = 0;
        // Numbers the items from 1 and stacks them 25 apart with a height of 20: the first reaches
        // from 110 to 130, the ninth from 310 to 330. The last argument carries the fields that
        // differ by type.
        const auto item = [&](int type, const std::string &title, const std::string &rest) {
            text += std::to_string(++number) + ", " + std::to_string(type) + ", \"" + title + "\", 110, " +
                    std::to_string(110 + 25 * y) + ", 300, " + std::to_string(130 + 25 * y) + ", " + rest +
                    "\n";
            ++y;
        };
        for (const char *button : {"OK", "Cancel", "Key", "Next", "Previous", "Delete"})
            item(VN_ITEM_BUTTON, button, "0");
        item(VN_ITEM_TEXTEDIT, "0", "2, 0, MAX, 0");
        item(VN_ITEM_LABEL, "Frame", "0");
        item(VN_ITEM_TEXTEDIT, "2.5", "1, MIN, MAX, 0");
        item(VN_ITEM_BUTTON, "Apply", "0");
        item(VN_ITEM_CHECKBOX, "On", "0");
        item(VN_ITEM_RADIO, "Left", "1");
        item(VN_ITEM_RADIO, "Right", "0");
        item(VN_ITEM_TEXTEDIT, "none", "0, 0, 0, 0");
        // Ties names to item numbers, so that valueOf() can ask for "size" where the dialog has
        // item 9. Items 12 and 13 exclude each other: switching on one radio button switches off
        // the other.
        return text + "_SYMBOLS\nsize 9\non 11\nleft 12\nright 13\nname 14\n_END\n_EXCLUSIVE\n12 13\n_END\n";
    }

    // Starts the effect with its dialog and keeps the return value in result, which is -1 after a
    // cancelled dialog. The instance returned is null if the first dialog was cancelled.
    custom_effect_list_struct *applyByHand(custom_effect_list_struct *effect)
    {
        VN_cusLoadEffect(&VN_cusModel, effect);
        result =
            VN_cusEffect(&VN_cusModel, effect, /*time=*/0, /*update=*/0, /*dialog=*/1, /*driver=*/nullptr);
        return firstInstance();
    }

    // VN_cusEditParameters() has no argument and goes by the node that was selected last, so the
    // node of the icon is put there first. The effect therefore needs an icon.
    static void edit(const custom_effect_list_struct *effect)
    {
        vn_currentGrafList()->lastSelected = VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL);
        VN_cusEditParameters();
    }

    DialogUser user;
    int result = 0;
};

TEST_F(EffectDialogs, GiveTheirValuesWhenTheyAreAccepted)
{
    custom_effect_list_struct *glow = install("glow", items() + "Icon sign EFFECT_ICON\nData values\n");
    // A cancelled dialog must leave nothing behind: the typed 7 is dropped, no instance is made
    // and the description keeps its default of 2.5.
    user.dialogs = {{user.typed(SIZE, "7"), {CANCEL}}};
    EXPECT_EQ(nullptr, applyByHand(glow));
    EXPECT_EQ(-1, result);
    EXPECT_EQ(2.5f, valueOf(glow, "size")->fvalue);

    // The description starts with left at 1 and right at 0, so the click on RIGHT has to change
    // both.
    user.dialogs = {{user.typed(SIZE, "8"), {ON}, {RIGHT}, user.typed(NAME, "moon"), {OK}}};
    const custom_effect_list_struct *effect = applyByHand(glow);
    ASSERT_NE(nullptr, effect);
    EXPECT_EQ(8, valueOf(firstInstance(), "size")->fvalue);
    EXPECT_EQ(1, valueOf(firstInstance(), "on")->state);
    EXPECT_EQ(0, valueOf(firstInstance(), "left")->state) << "only one of a group";
    EXPECT_EQ(1, valueOf(firstInstance(), "right")->state);
    EXPECT_STREQ("moon", valueOf(firstInstance(), "name")->text);
    EXPECT_TRUE(user.dialogs.empty());
}

TEST_F(EffectDialogs, KeyTheirValues)
{
    install("keyed", items() + "Icon sign EFFECT_ICON\nData values\n");
    custom_effect_list_struct *effect;
    ASSERT_EQ(1, vn_cusApply("Model", "keyed", /*picked=*/nullptr, /*count=*/0, &effect));
    // The field shows six decimals, so this number appears as 0.100000. Reading the text back on
    // OK would give 0.1 and lose the rest.
    const float exact = 0.1f + 1e-7f;
    valueOf(effect, "size")->fvalue = exact;
    user.dialogs = {{{OK}}};
    edit(effect);
    EXPECT_EQ(exact, valueOf(effect, "size")->fvalue) << "a number that nobody touched keeps its digits";

    const auto at = [](const char *frame) { return DialogUser::typed(FRAME, frame); };
    const auto size = [](const char *number) { return DialogUser::typed(SIZE, number); };
    // Without this, the steps of the dialog above would be counted too and shift the indices
    // below.
    user.seen.clear();
    user.dialogs = {{at("5"),
                     size("1"),
                     {SET_KEY},
                     at("20"),
                     size("4"),
                     {SET_KEY},
                     at("10"),
                     {NEXT},
                     {NEXT},
                     {PREVIOUS},
                     {DELETE},
                     {PREVIOUS},
                     {OK}}};
    edit(effect);
    ASSERT_TRUE(user.dialogs.empty());
    // Entry n holds what the dialog showed before action n was carried out, counted from 0. Action
    // 7 is the first NEXT, taken at frame 10, so its outcome stands in entry 8: the key at 20.
    const auto seen = [&](size_t step, int item) { return user.seen.at(step)[item]; };
    EXPECT_EQ("20", seen(8, FRAME)) << "the next one";
    EXPECT_EQ("4.000000", seen(8, SIZE));
    EXPECT_EQ("5", seen(9, FRAME)) << "behind the last one comes the first";
    EXPECT_EQ("20", seen(10, FRAME));
    EXPECT_EQ("5", seen(12, FRAME)) << "the other one is gone";
    const fcurve *curve = valueOf(effect, "size")->fcv[0];
    ASSERT_NE(nullptr, curve);
    ASSERT_EQ(1, curve->nbKeys);
    EXPECT_EQ(1, curve->keys[0].value);
}

TEST_F(EffectDialogs, TryTheirValuesWithThePoseThatHasNoKey)
{
    install("tried", items() + "Icon sign EFFECT_ICON\nData values\n");
    custom_effect_list_struct *effect;
    ASSERT_EQ(1, vn_cusApply("Model", "tried", /*picked=*/nullptr, /*count=*/0, &effect));
    __VN_Model *icon = effect->icon;
    fcurve *curve = VN_fcurveAllocate(VN_FCV_MODEL_TRANSLATION_X, icon);
    VN_fcurveAddKey(curve, VN_fkeyFrameCreate(1, 0, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    VN_edFcvAdd(curve, vn_elementOf(icon), chapters::models, icon->elem);
    VN_sceneFrameUpdate(VN_frameCurrent);
    ASSERT_EQ(0, icon->trans.x);
    // The pose now differs from its curve, whose key still says 0. If APPLY or CANCEL evaluated
    // the curves of the icon again, the 5 would fall back to 0.
    inOneCommand([=] { icon->trans.x = 5; });
    user.dialogs = {{{APPLY}, {CANCEL}}};
    edit(effect);
    EXPECT_EQ(5, icon->trans.x);
}

// The function setup of the shared object serves both for the start of the dialog and for edits.
// Items 3 and 4 are empty text fields named first and second. No icon is described, so the test
// that edits an instance in the scene appends one.
static const char follows[] =
    "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION nothing\nDIALOG_SETUP_FUNCTION "
    "setup\nDIALOG_EDIT_FUNCTION setup\n_END\n"
    "Dialog\n1, \"Follow\", 4, 1, 2, 100, 100, 500, 300\n"
    "1, 2, \"OK\", 110, 110, 200, 130, 0\n2, 2, \"Cancel\", 210, 110, 300, 130, 0\n"
    "3, 5, \"\", 110, 140, 300, 160, 0, 0, 0, 0\n4, 5, \"\", 110, 170, 300, 190, 0, 0, 0, 0\n"
    "_SYMBOLS\nfirst 3\nsecond 4\n_END\n_EXCLUSIVE\n_END\n";

// Functions of the shared object are called for each change, and may change other items.
TEST_F(EffectDialogs, TellTheSharedObject)
{
    std::filesystem::copy_file(built("faulty.so"), effects() / "faulty.so",
                               std::filesystem::copy_options::skip_existing);
    custom_effect_list_struct *effect = install("follows", follows);
    // Nothing is typed into item 4, so the text "follows" in it must come from the shared object.
    user.dialogs = {{user.typed(3, "leads"), {OK}}};
    applyByHand(effect);
    EXPECT_EQ(1, result);
    EXPECT_STREQ("leads", valueOf(effect, "first")->text);
    EXPECT_STREQ("follows", valueOf(effect, "second")->text);
    EXPECT_EQ(nullptr, effect->dialog.dsoData->callbacks[2]) << "the end of the dialog forgets them";
}

TEST_F(EffectDialogs, TellTheSharedObjectOfAnEffectInTheScene)
{
    std::filesystem::copy_file(built("faulty.so"), effects() / "faulty.so",
                               std::filesystem::copy_options::skip_existing);
    install("follows_on", std::string(follows) + "Icon follower EFFECT_ICON\n_OPERATOR\n"
                                                 "RES shape MODELS GEOM N - -\n"
                                                 "ARG shape MODELS GEOM 0 N - \"Pick\"\n_END\n");
    const QLN_Elem picked = handleOf(addBox());
    custom_effect_list_struct *effect = nullptr;
    ASSERT_EQ(1, vn_cusApply("Model", "follows_on", &picked, /*count=*/1, &effect));
    user.dialogs = {{user.typed(3, "leads"), {OK}}};
    edit(effect);
    EXPECT_STREQ("leads", valueOf(effect, "first")->text);
    EXPECT_STREQ("follows", valueOf(effect, "second")->text);
}

// Only effects whose icons are selected are changed.
TEST_F(EffectDialogs, CurvesAreMadeLevelFromTheMenu)
{
    install("menued", items() + "Icon sign EFFECT_ICON\nData values\n");
    custom_effect_list_struct *effects[2];
    for (custom_effect_list_struct *&effect : effects) {
        ASSERT_EQ(1, vn_cusApply("Model", "menued", /*picked=*/nullptr, /*count=*/0, &effect));
        // Each instance gets its own curve, whose values equal the frames: 1 at frame 1, 11 at
        // frame 11 and thus 6 at frame 6.
        fcurve *curve = valueOf(effect, "size")->fcv[0] = VN_fcurveAllocate(0, nullptr);
        for (const int frame : {1, 11})
            VN_fcurveAddKey(curve, VN_fkeyFrameCreate(frame, float(frame), /*slope=*/0, /*slopeFlags=*/0,
                                                      VN_INTERP_LINEAR));
    }
    VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->selected = node->data == effects[0]->icon ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    const TemporaryValue motion(VN_network[VN_MODULE_MOTION].canvas, modulePages()[VN_MODULE_MOTION]);
    ASSERT_EQ(1, VN_cusSetupDynamicMenus());
    constexpr int showMenu = 2050, levelMenu = 2051; // numbers in the Motion module
    const __VN_Menu *menu = vn_menuFindMenu(VN_MODULE_MOTION, levelMenu);
    // Building the menu twice must not append its entries a second time, which the count of 2
    // below would show.
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(0, menu->build(VN_MODULE_MOTION, levelMenu)) << "each time it opens";
    ASSERT_EQ(2, menu->count) << "one kind of effect, and the way out";
    const __VN_Menu *values = menu->entries[0].submenu;
    EXPECT_STREQ("Model/menued", values->title);
    EXPECT_STREQ("size", values->entries[1].label);

    // A level curve takes the value of the current frame. At frame 6 that is 6, so the selected
    // effect has 6 at frame 11 as well, while the other one keeps its 11.
    const TemporaryValue now(VN_frameCurrent, 6);
    VN_cusMotionMenu(values->id, /*entry=*/1);
    const auto valueAt = [&](int i) { return VN_fcurveFrameValue(valueOf(effects[i], "size")->fcv[0], 11); };
    EXPECT_EQ(6, valueAt(0));
    EXPECT_EQ(11, valueAt(1)) << "isn't selected";

    const __VN_Menu *shown = vn_menuFindMenu(VN_MODULE_MOTION, showMenu);
    ASSERT_EQ(0, shown->build(VN_MODULE_MOTION, showMenu));
    VN_cusMotionMenu(shown->entries[0].submenu->id, /*entry=*/1);
    EXPECT_EQ(std::string(effects[0]->icon->name) + ".size", valueOf(effects[0], "size")->fcv[0]->name);
}

// Not every description contains a button to cancel.
TEST_F(EffectDialogs, AreLeftWithEscape)
{
    // This dialog has a single text field and no button that a script could press, so Escape comes
    // as raw key events.
    custom_effect_list_struct *plain =
        install("plain", "Dialog\n1, \"Plain\", 1, 1, 2, 100, 100, 500, 500\n"
                         "1, " +
                             std::to_string(VN_ITEM_TEXTEDIT) +
                             ", \"2.5\", 110, 110, 300, 130, 1, MIN, MAX, 0\n"
                             "_SYMBOLS\nsize 1\n_END\nIcon sign EFFECT_ICON\nData values\n");
    gl::play({gl::press(gl::ESCKEY), gl::release(gl::ESCKEY)});
    EXPECT_EQ(nullptr, applyByHand(plain));
    EXPECT_EQ(-1, result);
    EXPECT_EQ(0u, gl::stepsLeft());
}
