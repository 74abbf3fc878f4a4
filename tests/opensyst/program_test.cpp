// Effects that run a program: whatever the program does, the scene must go on.

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/scenefile/scene_digest.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/vector.h"
#include "tests/heard.h"
#include "tests/opensyst/installed_effects.h"

// Applies effects that exchange lines of text with a program, here small shell scripts, and checks
// the scene while these answer, hang, die or talk nonsense. place() writes a script, installs a
// description that names it and applies it to a model. From then on a frame update sends the frame
// and the model's placement to the script and puts the answer into the model, so trans.x shows
// which answer was used. Other tests install descriptions without an exchange for each frame, run
// them once, or save and load the scene to see what comes back.
class Programs : public InstalledEffects
{
  protected:
    void SetUp() override
    {
        InstalledEffects::SetUp();
        // The frame updates work on the current scene, so the model must be in that one.
        ASSERT_EQ(0, QLN_sceneSetCurrent(&other));
        model = VN_modelAllocate("stone");
        add(other, model);
    }
    void TearDown() override
    {
        unsetenv("VN_EFFECT_TIMEOUT");
        InstalledEffects::TearDown();
    }

    // Applies an effect that asks its program for the model's position.
    custom_effect_list_struct *place(const std::string &name, const std::string &program)
    {
        put(name + "_program", "#!/bin/sh\n" + program);
        // The commands run in this order. Frame sends one line and Write three, which is why the
        // scripts read four lines before they answer; Replace then takes three lines back. A
        // script that waited for a fifth line would keep both sides waiting.
        install(name, "Icon sign EFFECT_ICON\nSelect model stone\nProcess p " + name +
                          "_program with 'words'\nFrame p\nWrite stone p -srt\nReplace stone p -srt\n");
        const QLN_Elem picked = handleOf(model);
        custom_effect_list_struct *effect = nullptr;
        vn_cusApply("Model", name.c_str(), &picked, 1, &effect);
        return effect;
    }

    __VN_Model *model = nullptr;
};

// One round of the exchange. The last line is the translation, so frame 7 puts the model at x = 7.
// It ends with a newline, so more commands can be appended.
static const std::string answer =
    "read frame; read s; read r; read t; echo 1 1 1; echo 0 0 0; echo $frame 0 0\n";

TEST_F(Programs, IsAskedInEachFrame)
{
    const custom_effect_list_struct *effect = place("steps", "while true; do " + answer + "done");
    ASSERT_NE(nullptr, effect);
    // Going back from 7 to 3 shows that the program is asked again, whichever way time moves.
    for (const int frame : {7, 3}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_EQ(float(frame), model->trans.x);
    }
    VN_graflistDeleteGrafnode(vn_currentGrafList(),
                              VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL));
    EXPECT_EQ(nullptr, firstInstance()) << "without its model";
}

TEST_F(Programs, OfOneUseMayFinishTheirFiles)
{
    const std::string file = effects() / "exported";
    // Only one line is sent, so the second read returns when the input is closed. The file is
    // written 0.4 seconds after that, and vn_cusApply must wait for the program's end or the file
    // wouldn't be there yet.
    put("exporter", "#!/bin/sh\nread frame; read end; sleep 0.4; echo $frame > " + file + "\n");
    install("exports", "Process p exporter\nFrame p\n");
    ASSERT_EQ(1, vn_cusApply("Model", "exports", /*picked=*/nullptr, /*count=*/0, /*instance=*/nullptr));
    // Stays 0 if the file can't be read.
    int frame = 0;
    std::ifstream(file) >> frame;
    EXPECT_EQ(VN_frameCurrent, frame);
}

// A render with motion blur evaluates many times between two frames. The program counts how often it is asked.
TEST_F(Programs, AreAskedOnceForEachTimeOfARender)
{
    // The translation is the number of rounds so far, so a difference in x tells how often the
    // program was asked in between.
    const std::string count = "n=0; while true; do read frame; read s; read r; read t; n=$((n + 1)); "
                              "echo 1 1 1; echo 0 0 0; echo $n 0 0; done";
    ASSERT_NE(nullptr, place("counts", count));
    VN_sceneFrameUpdate(4);
    const float before = model->trans.x;
    const auto placeAt = [this](float frame) {
        VN_sceneUpdateItems(frame / VN_frameRate);
        return model->trans.x;
    };
    {
        // While this object lives, answers are kept and times between two of them are
        // interpolated, if these are no further apart than the given interval, here one frame.
        const vn_CusKeptAnswers answers(1 / VN_frameRate);
        // Whole frames 5, 6 and 7 are asked as 1, 2 and 3. Frame 5.25 lies a quarter of the way
        // from 1 to 2, so it gives 1.25 without asking, and the second look at 5 finds its 1
        // again. Frame 8 can't be interpolated between 7 and 9, so it's asked as number 5.
        const struct {
            float frame, asked;
        } looks[] = {{5, 1}, {6, 2},       {5.25f, 1.25f}, {5.5f, 1.5f}, {5, 1},
                     {7, 3}, {6.5f, 2.5f}, {9, 4},         {8, 5}}; // the gap from 7 to 9 is too large
        for (const auto &[frame, asked] : looks)
            EXPECT_NEAR(before + asked, placeAt(frame), 1e-3) << frame;
    }
    // The kept answers went with their object, so frame 9 is asked anew and gets 6 instead of its
    // former 4.
    EXPECT_EQ(before + 6, placeAt(9));

    // Quick stretches need the two frames before. So a render first evaluates these for the start of an interval, then
    // for its end.
    const vn_CusKeptAnswers answers(0.5f / VN_frameRate);
    // These are asked as 7 to 12, first the three starts, then the three ends, each pair half a
    // frame apart. Frame 20.25 is midway between 20 with 7 and 20.5 with 10, hence 8.5 below.
    for (const float frame : {20.0f, 21.0f, 22.0f, 20.5f, 21.5f, 22.5f})
        placeAt(frame);
    for (const auto &[frame, asked] : {std::pair{20.25f, 8.5f}, {21.25f, 9.5f}, {22.25f, 10.5f}})
        EXPECT_NEAR(before + asked, placeAt(frame), 1e-3) << frame;
}

TEST_F(Programs, ThatFailsIsDetached)
{
    // Each script first gives one good answer, so the effect can be applied, and only then goes
    // wrong.
    const struct {
        const char *name, *then;
    } cases[] = {
        {"hangs", "sleep infinity"},
        {"dies", "exit 1"},
        {"says_little", "read frame; read s; read r; read t; echo 5 5 5; sleep infinity"},
        {"says_much", "read frame; read s; read r; read t; yes 5"},
        {"talks_nonsense",
         "read frame; read s; read r; read t; echo nan 5 none; echo 5 5 5; echo 5 5 5; sleep infinity"},
    };
    for (const auto &[name, then] : cases) {
        unsetenv("VN_EFFECT_TIMEOUT"); // programs start slowly on busy machines
        custom_effect_list_struct *effect = place(name, answer + then);
        ASSERT_NE(nullptr, effect) << name;
        const VN_Vector former = model->trans;
        // Set only after the start, so that just the failing exchange is held to the short limit.
        setenv("VN_EFFECT_TIMEOUT", "0.3", 1);

        for (const int frame : {2, 3, 4, 5})
            VN_sceneFrameUpdate(frame);
        EXPECT_EQ(0, effect->active) << name;
        // An endless stream of fives may pass for an answer before it's noticed, so the position
        // isn't checked there. In the other cases no part of a broken answer may reach the model,
        // not even the valid lines after a bad one.
        if (name != std::string("says_much")) {
            EXPECT_EQ(former.x, model->trans.x) << name;
        }
    }
}

TEST_F(Programs, EachFailureHasItsOwnMessage)
{
    std::string told;
    // Keeps only the latest message, which is the one compared after each run.
    const Heard heard([&told](const vn_Message &message) { told = message.text; });
    const struct {
        const char *name, *commands, *message;
    } cases[] = {
        // Without a display each dialog counts as cancelled.
        {"cancelled", "Process p talker\nDialog\n1, \"Ask\", 1, 1, 0, 0, 0, 90, 50\n1, 2, \"OK\", 5, 5, 50, 30, 0\n"
                      "_SYMBOLS\n_END\n_EXCLUSIVE\n_END\n",
         "Dialog canceled!"},
        {"other_kind", "Select spline way\n", "Must select a spline."},
        {"second_spline", "Select model stone\nSelect spline way\n", "No spline chosen."},
        {"second_face", "Select model stone\nSelect face side\n", "No face chosen."},
        {"second_mesh", "Select model stone\nSelect mesh rock\n", "No model chosen."},
        {"breaks_off", "Select model stone\nProcess p ends\nReplace stone p -srt\n",
         "Unable to complete custom effect"},
    };
    put("talker", "#!/bin/sh\necho 1 1 1; read line");
    put("ends", "#!/bin/sh\nexit 1");
    for (const auto &[name, commands, message] : cases) {
        custom_effect_list_struct *effect = install(name, commands);
        const QLN_Elem picked = handleOf(model);
        ASSERT_TRUE(vn_cusMakeReady(&VN_cusModel, effect)) << name;
        // The stone is all there is to pick. It's of the wrong kind for the first spline case, and
        // in the cases with two Select lines the first one uses it up, so the second finds
        // nothing.
        EXPECT_GT(0, vn_cusBeginRun(&VN_cusModel, effect, {.hasDialog = true})->runAlone({&picked, 1}))
            << name;
        EXPECT_EQ(message, told);
    }
}

TEST_F(Programs, NoShellReadsTheirLines)
{
    // A shell would run "touch no" and then a command named "no", which would fail. Without one
    // all of it is plain text for touch, and the run succeeds.
    install("shell", "Shell touch $(echo no) ;no\n");
    EXPECT_EQ(1, vn_cusApply("Model", "shell", /*picked=*/nullptr, /*count=*/0, /*instance=*/nullptr));
    install("missing", "Process p no_such_program\n");
    EXPECT_EQ(-1, vn_cusApply("Model", "missing", /*picked=*/nullptr, /*count=*/0, /*instance=*/nullptr));
    EXPECT_EQ(-1, vn_cusApply("Model", "/bin/sh", /*picked=*/nullptr, /*count=*/0, /*instance=*/nullptr))
        << "not installed";
}

// The icon's script has fields of fixed length: whatever a text contains, the next field must be found.
TEST_F(Programs, SettingsComeBackWithTheScene)
{
    // The lengths differ, two of them by a single character, and the two spaces in "a b  c" must
    // not become one.
    const std::string texts[] = {std::string(60, 'x'), std::string(34, 'y'), std::string(35, 'z'), "a b  c",
                                 std::string(80 - 9, 'w')};
    std::string items, symbols;
    // Dialog items 1 to 5 become the values txt1 to txt5 through the lines of the _SYMBOLS block.
    for (int i = 1; i <= 5; ++i) {
        items += std::to_string(i) + ", 5, \"\", 0, 0, 80, 20, 0, 0, 0, 0\n";
        symbols += "txt" + std::to_string(i) + " " + std::to_string(i) + "\n";
    }
    install("settings", "Dialog\n1, \"S\", 7, 0, 0, 0, 0, 300, 200\n" + items +
                            "6, 5, \"0\", 0, 0, 80, 20, 1, MIN, MAX, 0\n"
                            "7, 13, \"tint\", 10, 130, 80, 160, 0, 0, 0, 1, 0, 1, 0.5, 0.25, 0\n"
                            "_SYMBOLS\n" +
                            symbols +
                            "size 6\ntint 7\n_END\n_EXCLUSIVE\n_END\n"
                            "Icon sign EFFECT_ICON\nData values\n");
    custom_effect_list_struct *effect;
    ASSERT_EQ(1, vn_cusApply("Model", "settings", /*picked=*/nullptr, /*count=*/0, &effect));
    for (int i = 0; i < 5; ++i)
        VN_strSet(&valueOf(effect, ("txt" + std::to_string(i + 1)).c_str())->text, texts[i].c_str());
    // Printed with six digits this would come back as plain 0.1, so the comparison after the load
    // shows whether enough digits are saved.
    valueOf(effect, "size")->fvalue = 0.1f + 1e-7f;
    valueOf(effect, "tint")->color[1] = 0.1f;

    const int database = makeDatabase("db");
    ASSERT_EQ(0, QLN_sceneSetName(&other, "kept"));
    ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&other));
    // With no instance left, whatever is found after the load must come from the database.
    EXPECT_EQ(nullptr, firstInstance());
    ASSERT_EQ(0, QLN_sceneLoad(&database, "kept", &other)) << said();

    // The old pointer went with the cleared scene. The changes below capture this variable by
    // reference, so they act on the loaded effect.
    effect = firstInstance();
    ASSERT_NE(nullptr, effect);
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(texts[i], valueOf(effect, ("txt" + std::to_string(i + 1)).c_str())->text);
    EXPECT_EQ(0.1f + 1e-7f, valueOf(effect, "size")->fvalue);
    EXPECT_EQ(0.1f, valueOf(effect, "tint")->color[1]);

    // Each changes one value by little: a single space less, a number, one part of a color.
    const std::function<void()> changes[] = {[&] { VN_strSet(&valueOf(effect, "txt4")->text, "a b c"); },
                                             [&] { valueOf(effect, "size")->fvalue = 0.2f; },
                                             [&] { valueOf(effect, "tint")->color[2] = 0.3f; }};
    for (const auto &change : changes) {
        // Taking the digest twice without a change must give the same, or the difference after the
        // change would prove nothing.
        const vn_SceneDigest saved = vn_sceneDigest(vn_currentDict());
        EXPECT_TRUE(vn_sceneDigestsEqual(saved, vn_sceneDigest(vn_currentDict())));
        change();
        EXPECT_FALSE(vn_sceneDigestsEqual(saved, vn_sceneDigest(vn_currentDict()))) << "it must be saved";
    }
}

// Loading a scene repeats the exchange between effects and their programs. Effects that send or receive whole scenes
// wait until loading is finished.
TEST_F(Programs, ThatSendScenesComeBackWithTheirs)
{
    // Answers each frame with a 1 and a scene whose three sections are empty. The loop ends when
    // its input is closed.
    put("sender", "#!/bin/sh\nwhile read frame; do echo 1; echo 'SDSC3.7 ELEMENTS EndOfELEMENTS "
                  "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT '; done");
    install("sends", "Icon sign EFFECT_ICON\nSelect model stone\nProcess p sender\nFrame p\nReadScene p\n");
    const QLN_Elem picked = handleOf(model);
    custom_effect_list_struct *effect = nullptr;
    ASSERT_EQ(1, vn_cusApply("Model", "sends", &picked, 1, &effect));
    ASSERT_NE(nullptr, effect);
    for (const int frame : {2, 3}) {
        VN_sceneFrameUpdate(frame);
        EXPECT_EQ(1, effect->active);
    }

    const int database = makeDatabase("db");
    ASSERT_EQ(0, QLN_sceneSetName(&other, "kept"));
    ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&other));
    ASSERT_EQ(0, QLN_sceneLoad(&database, "kept", &other)) << said();
    effect = firstInstance();
    ASSERT_NE(nullptr, effect);
    EXPECT_EQ(1, effect->active);
    // The link from the effect to its model must survive as well: after the load its one input is
    // the stone again.
    ASSERT_EQ(1u, vn_cusInputsOf(effect).size());
    EXPECT_STREQ("stone", vn_cusInputsOf(effect)[0]->name);
    // A frame after the load shows that the exchange with the program works again, since a failure
    // would clear the flag.
    VN_sceneFrameUpdate(4);
    EXPECT_EQ(1, effect->active);
}
