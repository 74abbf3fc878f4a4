// Effects from shared objects may crash or hang: the scene must go on without them.

#include <dlfcn.h>
#include <signal.h>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/render/sequence.h"
#include "sceneapi/context.h"
#include "tests/built.h"
#include "tests/opensyst/installed_effects.h"

// Applies effects whose functions live in the shared object faulty.so to models of a scene, and
// checks what they leave behind, whether they work, fail or are undone. A test writes a
// description that names functions of the object, installs it, and passes the handle of the picked
// model to vn_cusApply; lift() does all this for the box. Frame updates then run the effect, and
// the outcome is read from the first vertex of the box, from the effect's active flag or from
// variables that the object exports. Installed names outlive a test, so each description has its
// own.
class FaultyEffects : public InstalledEffects
{
  protected:
    void SetUp() override
    {
        InstalledEffects::SetUp();
        add(other, VN_modelAllocate("bystander")); // so that the box isn't element 0
        box = addBox();
        // All tests of a suite share one folder, so from the second test on the object is already
        // there. Without skip_existing the copy would throw then.
        std::filesystem::copy_file(built("faulty.so"), effects() / "faulty.so",
                                   std::filesystem::copy_options::skip_existing);
    }
    void TearDown() override
    {
        // The environment belongs to the whole process, so a timeout left here would also hold for
        // the tests that follow.
        unsetenv("VN_EFFECT_TIMEOUT");
        InstalledEffects::TearDown();
    }

    // Applies a new effect of this name, whose update function is `function`, to the box.
    custom_effect_list_struct *lift(const std::string &name, const std::string &function,
                                    const std::string &others = "")
    {
        // The lines in `others` land inside the _DYNAMIC_LINK block, before its _END, so each must
        // end with a newline. "INIT_FUNCTION wait_for_all\n" adds an init function this way.
        install(name, "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION " + function + "\n" + others +
                          "_END\nIcon " + name +
                          "_icon EFFECT_ICON\n_OPERATOR\nRES shape MODELS GEOM N - -\n"
                          "ARG shape MODELS GEOM 0 N - \"Pick\"\n_END\n");
        const QLN_Elem picked = handleOf(box);
        // Stays null if vn_cusApply hands back no instance, which is what the callers check first.
        custom_effect_list_struct *effect = nullptr;
        vn_cusApply("Model", name.c_str(), &picked, 1, &effect);
        return effect;
    }

    // Reads the mesh that the model holds at this moment, so the definition must be a mesh and box
    // must point to a living model. The tests compare only differences to an earlier height.
    float height() const { return static_cast<const VN_Mesh *>(box->definition)->vertices[0].position.y; }

    // Becomes stale when the scene is cleared. A test that loads a scene must look the model up
    // again before it calls height().
    __VN_Model *box = nullptr;
};

// Static because only a lambda without captures converts to the plain function pointer that
// sa_handler takes, and such a lambda can't reach local variables.
static int nbCrashesOfHost = 0;

TEST_F(FaultyEffects, AreLeftOutOfTheFrame)
{
    struct sigaction own = {}, now = {};
    own.sa_handler = [](int) { ++nbCrashesOfHost; };
    // Installed before any effect runs, so that the end of the test can tell whether this very
    // handler is in place again.
    sigaction(SIGFPE, &own, nullptr);
    const float former = height();
    const custom_effect_list_struct *good = lift("good", "fine");
    ASSERT_NE(nullptr, good);
    for (const char *function :
         {"crash", "copy_nothing", "overflow", "spin", "sleep_on", "throw_up", "leave", "give_up", "claim"}) {
        // The symbol is found only in a process that runs with AddressSanitizer, so other builds
        // do try copy_nothing.
        if (function == std::string("copy_nothing") && dlsym(RTLD_DEFAULT, "__asan_init"))
            continue; // a signal handler can't leave the sanitizer's strcpy()
        // Only the timeout can stop spin and sleep_on, so it's short for these two, and each costs
        // the test that wait. The others must fail by themselves, long before their limit of 100.
        const bool hasEnd = function != std::string("spin") && function != std::string("sleep_on");
        setenv("VN_EFFECT_TIMEOUT", hasEnd ? "100" : "2", 1); // long, for busy machines
        // The bad effects pile up on the same box, each applied after the good one. So every turn
        // also shows that those which failed earlier stay out.
        const custom_effect_list_struct *bad = lift(function + std::string("_now"), function);
        ASSERT_NE(nullptr, bad) << function;
        // The second frame shows that a failed effect doesn't come back. It also shows that each
        // frame starts from the former points: the good effect gives former + 5 again, not former
        // + 10.
        for (const int frame : {2, 3}) {
            VN_sceneFrameUpdate(frame);
            EXPECT_EQ(former + 5, height()) << "of the good one alone, " << function;
        }
        // A failed effect is switched off, not deleted: its instance can still be read here.
        EXPECT_EQ(0, bad->active) << function;
    }
    EXPECT_EQ(1, good->active);

    // Without a new action sigaction() only reports the current one, so the check doesn't alter
    // what it looks at.
    sigaction(SIGFPE, nullptr, &now);
    EXPECT_EQ(own.sa_handler, now.sa_handler) << "the host's handlers are back";
    // The counting handler must not stay for later tests, where it would hide a real arithmetic
    // fault.
    signal(SIGFPE, SIG_DFL);
}

TEST_F(FaultyEffects, DoNothingWhileTheyAreDetached)
{
    const float former = height();
    custom_effect_list_struct *effect = lift("lifts", "fine");
    ASSERT_NE(nullptr, effect);
    // The frame is 4 each time, so only the flag can make a difference. Switched off, the box must
    // return to its former points, and switching on again must be enough to lift it without
    // applying the effect anew.
    for (const int isOn : {1, 0, 1}) {
        effect->active = isOn;
        VN_sceneFrameUpdate(4);
        EXPECT_EQ(former + (isOn ? 5 : 0), height());
    }
}

using SharedEffects = FaultyEffects;

// The second one gets what the first one has made of the model, also after a load.
TEST_F(SharedEffects, WorkInTheOrderInWhichTheyWereApplied)
{
    const int database = makeDatabase("order");
    // Copied because the model and its name go with the scene when it's cleared, and the name is
    // the only way to find the box after the load.
    const std::string name = box->name;
    const float former = height();
    const custom_effect_list_struct *deleted = lift("lifts_first", "fine");
    ASSERT_TRUE(deleted && lift("lifts_later", "fine"));
    // Deleting the icon deletes the effect. If it still worked, the box would end at 2 * (former +
    // 10).
    VN_graflistDeleteGrafnode(vn_currentGrafList(),
                              VN_findGlData(vn_currentGrafList(), deleted->icon, VN_GRAF_MODEL));
    ASSERT_TRUE(lift("doubles", "twice")); // its icon gets the free place before the other one
    VN_sceneFrameUpdate(2);
    // The order shows in the sum. A point at 1 gives 2 * (1 + 5) = 12 if the lift comes first, but
    // 2 * 1 + 5 = 7 if the doubling does, as the places of the icons would suggest.
    EXPECT_EQ(2 * (former + 5), height());

    ASSERT_EQ(0, QLN_sceneSetName(&other, "both"));
    ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
    ASSERT_EQ(0, QLN_sceneClear(&other));
    ASSERT_EQ(0, QLN_sceneLoad(&database, "both", &other)) << said();
    // The load has made a new model, and height() reads through this pointer.
    box = vn_modelOf(VN_grafnodeGetByName(vn_currentGrafList(), name.c_str(), VN_GRAF_MODEL));
    ASSERT_TRUE(box);
    VN_sceneFrameUpdate(3);
    EXPECT_EQ(2 * (former + 5), height());
}

// Such an effect finds the points as it has left them.
TEST_F(SharedEffects, MayWaitUntilAllElseIsDone)
{
    const float former = height();
    ASSERT_TRUE(lift("waits", "lift_current", "INIT_FUNCTION wait_for_all\n"));
    for (const int frame : {2, 3}) {
        VN_sceneFrameUpdate(frame);
        // Here the lifts add up, since no frame starts from the former points: former + 10 after
        // frame 2 and former + 15 after frame 3. The first sum thus holds one lift more than that
        // frame's own.
        EXPECT_EQ(former + 5 * float(frame), height());
    }
}

TEST_F(SharedEffects, MayEvaluateOtherModelsMeanwhile)
{
    add(other, VN_modelAllocate("neighbour"));
    const float former = height();
    const custom_effect_list_struct *effect = lift("looks", "look_aside");
    ASSERT_NE(nullptr, effect);
    VN_sceneFrameUpdate(2);
    EXPECT_EQ(former + 5, height());
    // Updates the box outside a frame of the whole scene. This too must start from the former
    // points, or the height would be former + 10.
    VN_modelUpdate(box, 0.1f, nullptr); // alone
    EXPECT_EQ(former + 5, height());
    // A failure would have cleared the flag, so 1 means that the evaluation within an evaluation
    // wasn't taken for one.
    EXPECT_EQ(1, effect->active);
}

TEST_F(SharedEffects, OnHierarchiesAreGivenTheirRoot)
{
    __VN_Model *car = VN_modelAllocate("car"), *wheel = VN_modelAllocate("wheel");
    VN_modelCreateParentship(car, wheel);
    // Only the root is added; the wheel belongs to the scene as its son, and so handleOf() can
    // find it.
    add(other, car);
    for (const std::string scope : {"N", "TREE"}) {
        const std::string name = "whole" + scope;
        install(name, "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION nothing\n_END\nIcon " + name +
                          "_icon EFFECT_ICON\n_OPERATOR\nRES shape MODELS TRANSFO " + scope +
                          " - -\nARG shape MODELS TRANSFO 0 " + scope + " - \"Pick\"\n_END\n");
        const QLN_Elem picked = handleOf(wheel);
        custom_effect_list_struct *effect = nullptr;
        vn_cusApply("Model", name.c_str(), &picked, 1, &effect);
        ASSERT_NE(nullptr, effect) << scope;
        // The wheel is picked both times. With N the effect gets just that model, with TREE the
        // root of its hierarchy, the car.
        EXPECT_EQ(handleOf(scope == "N" ? wheel : car).elemid, effect->dsoData->results[0].elemid) << scope;
    }
}

// An instance has no shape of its own that an effect could change.
TEST_F(SharedEffects, WarnOfInstancesWhoseShapeTheyWouldChange)
{
    __VN_Model *copy = VN_modelAllocate("copy");
    copy->role = VN_ALGO_INSTANCE;
    add(other, copy);
    // Of the four pairs only the instance with GEOM must warn. TRANSFO concerns the placement,
    // which an instance does have for itself.
    for (__VN_Model *model : {box, copy})
        for (const std::string group : {"GEOM", "TRANSFO"}) {
            const std::string name = model->name + group;
            install(name, "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION nothing\n_END\nIcon " + name +
                              "_icon EFFECT_ICON\n_OPERATOR\nRES shape MODELS " + group +
                              " N - -\nARG shape MODELS " + group + " 0 N - \"Pick\"\n_END\n");
            const QLN_Elem picked = handleOf(model);
            // Capturing begins after the installation, so only what vn_cusApply prints is
            // compared. For the three silent pairs any output at all is a failure.
            testing::internal::CaptureStderr();
            vn_cusApply("Model", name.c_str(), &picked, 1, /*instance=*/nullptr);
            EXPECT_EQ(model == copy && group == "GEOM" ? "Instance picked for parameter affecting geometry.\n"
                                                       : "",
                      testing::internal::GetCapturedStderr())
                << name;
        }
}

TEST_F(SharedEffects, AreCalledOnceForEachMomentOfABlurredFrame)
{
    ASSERT_NE(nullptr, lift("rises", "rise"));
    // RTLD_NOLOAD yields a handle only if the object is already loaded. So this is the very copy
    // that the effect runs in, and its variables are the ones that the effect writes. The call
    // still adds a reference, which dlclose() gives back.
    void *object = dlopen((effects() / "faulty.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    ASSERT_NE(nullptr, object);
    auto *nbRepeated = static_cast<int *>(dlsym(object, "nbRepeated"));

    VN_Camera camera;
    VN_resetCamera(&camera, VN_CAMERA_PERSPECTIVE);
    camera.position = {0, 0, 10};
    const TemporaryValue seen(VN_procData->camera, &camera);
    VN_RenControl control = VN_defaultControl;
    control.resautoy = 0;
    control.xres = control.yres = 32;
    // The copied struct shares this pointer with VN_defaultControl. Setting it to null first keeps
    // VN_strSet from touching the string of the defaults.
    control.rleprefx = nullptr;
    VN_strSet(&control.rleprefx, path("shot").c_str());
    // A single small frame is enough, because motion blur already makes the render evaluate the
    // scene at several moments.
    control.rstrtfrm = control.rendfrm = 1;
    control.antalias = control.motnblur = 1;
    const TemporaryValue settings(VN_defaultControl, control);
    *nbRepeated = 0;
    VN_sequenceRender();
    EXPECT_GE(2, *nbRepeated) << "only where the scene stands before and after the render";
    dlclose(object);
}

// A run stops for each element, and goes on with the next one, whether or not the last one could be used.
TEST_F(SharedEffects, AskForTheirElementsOneByOne)
{
    custom_effect_list_struct *effect =
        install("collects", "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION nothing\n_END\n"
                            "Icon collector EFFECT_ICON\n_OPERATOR\nRES shape MODELS GEOM N - -\n"
                            "ARG shape MODELS GEOM 0 N - \"Pick boxes\" MAX 3\n_END\n");
    // The description must be made ready before a run can begin. vn_cusApply isn't used here,
    // since the test takes the steps of the run itself.
    ASSERT_TRUE(vn_cusMakeReady(&VN_cusModel, effect));
    __VN_Model *second = VN_modelAllocate("second");
    add(other, second);
    // A handle of the wrong kind: the effect asks for models, and this one points into the chapter
    // of cameras.
    const QLN_Elem first = handleOf(box), camera = {VN_procData->dictIndex, chapters::cameras, 0, -1, 0};
    for (const bool isWanted : {true, false}) {
        const auto run = vn_cusBeginRun(&VN_cusModel, effect, {.hasDialog = true});
        ASSERT_EQ(VN_CUS_NEEDS_ELEMENT, run->goOn());
        EXPECT_EQ("Pick boxes", run->wanted.prompt);
        EXPECT_TRUE(run->wanted.takesSeveral);
        EXPECT_FALSE(run->wanted.mayEnd);
        // The refused camera leaves the run where it was: the next goOn() asks for an element
        // again.
        EXPECT_FALSE(run->addElement(camera));
        for (const QLN_Elem &elem : {first, handleOf(second)}) {
            ASSERT_EQ(VN_CUS_NEEDS_ELEMENT, run->goOn());
            EXPECT_TRUE(run->addElement(elem));
        }
        // Two of at most three boxes are given, so the run asks once more, but now it may also
        // end. Before the first box mayEnd was false.
        ASSERT_EQ(VN_CUS_NEEDS_ELEMENT, run->goOn());
        EXPECT_TRUE(run->wanted.mayEnd);
        // True accepts the two boxes and gives result 1 with an instance. False cancels the run
        // despite them, with result -1 and no instance.
        run->endElements(isWanted);
        EXPECT_EQ(VN_CUS_NEEDS_NOTHING, run->goOn());
        EXPECT_EQ(isWanted ? 1 : -1, run->result);
        ASSERT_EQ(isWanted, run->instance != nullptr);
        if (isWanted) {
            EXPECT_EQ(2, run->instance->dsoData->resOccurrences[0]);
        }
    }
}

// An effect frees its own data when it ends, so after undo it must begin anew.
TEST_F(SharedEffects, BeginAndEndInBothForms)
{
    // Both forms name a function for the same three steps, begin, work and end, and must leave the
    // same diary.
    const struct {
        const char *name, *functions;
    } forms[] = {{"context", "INIT_FUNCTION begin\nUPDATE_FUNCTION work\nCLEANUP_FUNCTION end\n"},
                 {"lists", "CUSTOM_INIT_FUNCTION begin_lists\nCUSTOM_UPDATE_FUNCTION work_lists\n"
                           "CUSTOM_CLEANUP_FUNCTION end_lists\n"}};
    const int database = makeDatabase("forms");
    ASSERT_EQ(0, QLN_sceneSetName(&other, "forms"));
    VN_historySetActive(1);
    for (const auto &[name, functions] : forms) {
        SCOPED_TRACE(name);
        install(name, std::string("_DYNAMIC_LINK\nLINKNAME faulty\n") + functions +
                          "SAVE_FUNCTION save\n_END\nIcon " + name +
                          "_icon EFFECT_ICON\n_OPERATOR\nRES shape MODELS GEOM N - -\n"
                          "ARG shape MODELS GEOM 0 N - \"Pick\"\n_END\n");
        const QLN_Elem picked = handleOf(box);
        custom_effect_list_struct *effect = nullptr;
        vn_cusApply("Model", name, &picked, 1, &effect);
        ASSERT_NE(nullptr, effect);
        void *object = dlopen((effects() / "faulty.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
        ASSERT_NE(nullptr, object);
        auto *diary = static_cast<char *>(dlsym(object, "diary"));

        VN_sceneFrameUpdate(2);
        ASSERT_EQ(0, QLN_sceneSave(&database, &other)) << said();
        // The command brackets turn the deletion into one step, which a single undo takes back.
        vn_historyBeginCommand("Delete");
        VN_graflistDeleteGrafnode(vn_currentGrafList(),
                                  VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL));
        vn_historyEndCommand();
        VN_sceneFrameUpdate(3);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
        VN_sceneFrameUpdate(4);
        EXPECT_EQ(1, VN_historyUndoRedo(VN_REDO));
        VN_sceneFrameUpdate(5);
        // The second "begin" belongs to the undo: the data was freed at the first "end", so work
        // can't simply resume. Frames 3 and 5 are updated while the effect is deleted, and no
        // "work" follows either "end".
        EXPECT_STREQ("begin\nwork with data\nsave with data\nwork with data\nend with data\n"
                     "begin\nwork with data\nend with data\n",
                     diary);

        // One that the user cancels before it has begun has nothing to end.
        *diary = 0;
        const auto run = vn_cusBeginRun(&VN_cusModel, VN_cusStatusGetEffectByName(&VN_cusModel, name), {});
        ASSERT_EQ(VN_CUS_NEEDS_ELEMENT, run->goOn());
        run->endElements(/*hasEnough=*/false);
        run->goOn();
        EXPECT_STREQ("", diary);
        dlclose(object);
    }
    // The history is shared by the whole process, so its steps and its switch must not reach later
    // tests.
    VN_historyDispose();
    VN_historySetActive(0);
}

TEST_F(SharedEffects, WithoutAnIconAreStepsOfTheirOwn)
{
    // The description has no Icon line, so nothing stays in the scene to be evaluated again. The
    // change is made once, in the model itself, and height() shows it without a frame update.
    install("once", "_DYNAMIC_LINK\nLINKNAME faulty\nUPDATE_FUNCTION for_good\n_END\n"
                    "_OPERATOR\nRES shape MODELS GEOM N - -\nARG shape MODELS GEOM 0 N - \"Pick\"\n_END\n");
    VN_historySetActive(1);
    const float former = height();
    const QLN_Elem picked = handleOf(box);
    vn_historyBeginCommand("Effect");
    vn_cusApply("Model", "once", &picked, 1, /*instance=*/nullptr);
    vn_historyEndCommand();
    EXPECT_EQ(former + 5, height());
    // 0 undoes and 1 redoes, so the height goes from former + 5 to former, up again, and back to
    // former.
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_EQ(former + (redo ? 5 : 0), height());
    }
    VN_historyDispose();
    VN_historySetActive(0);
}

// The new light is a result from the second call on. Until then its line is empty.
TEST_F(SharedEffects, LearnFromTheirContextWhatTheyWorkOn)
{
    // One function serves all four purposes. It writes down what its context tells it, so the text
    // shows both the order of the calls and what each could see.
    install("tells", "_DYNAMIC_LINK\nLINKNAME faulty\nINIT_FUNCTION tell_all\nUPDATE_FUNCTION tell_all\n"
                     "SAVE_FUNCTION tell_all\nCLEANUP_FUNCTION tell_all\n_END\nIcon teller EFFECT_ICON\n"
                     "_OPERATOR\nNEWRES lamp LIGHTS PARAM N - -\nRES shape MODELS GEOM N - -\n"
                     "ARG shape MODELS GEOM 0 N - \"Pick\"\nARG leader MODELS TRANSFO 0 N - \"Pick\" MAX 3\n"
                     "OAT angle RWA FLT -\n_END\n"
                     "Dialog\n1, \"Tells\", 3, 1, 2, 0, 0, 220, 110\n1, 2, \"OK\", 10, 10, 100, 30, 0\n"
                     "2, 2, \"Cancel\", 110, 10, 210, 30, 0\n3, 5, \"45\", 110, 50, 210, 70, 1, MIN, MAX, 0\n"
                     "_SYMBOLS\nangle 3\n_END\n_EXCLUSIVE\n_END\n");
    __VN_Model *leaders[] = {VN_modelAllocate("left"), VN_modelAllocate("right")};
    for (__VN_Model *leader : leaders)
        add(other, leader);
    // The order follows the ARG lines: shape takes the box, then leader, with room for three,
    // takes the other two. Hence "arguments 1 2" in the expected text.
    const QLN_Elem picked[] = {handleOf(box), handleOf(leaders[0]), handleOf(leaders[1])};
    custom_effect_list_struct *effect = nullptr;
    vn_cusApply("Model", "tells", picked, 3, &effect);
    ASSERT_NE(nullptr, effect);
    void *object = dlopen((effects() / "faulty.so").c_str(), RTLD_NOW | RTLD_NOLOAD);
    ASSERT_NE(nullptr, object);
    char *told = static_cast<char *>(dlsym(object, "told"));
    // Empties the text after comparing it, so each check sees only what was told since the one
    // before.
    const auto expectTold = [=](const std::string &text) {
        EXPECT_EQ(text, told);
        *told = 0;
    };
    // An update calls the function once for each result, result 1 before result 0. "results 1 1"
    // counts one lamp and one shape; in the first call it's "results 0 1", as there is no lamp
    // yet.
    const std::string elements = ", results 1 1 light1/0 box/2, arguments 1 2 box/2 left/1 right/1\n",
                      updates = "state 2, teller1, data its own, for result 1" + elements +
                                "state 2, teller1, data its own, for result 0" + elements;
    expectTold("state 0, teller1, data none, results 0 1 box/2, arguments 1 2 box/2 left/1 right/1\n" +
               updates);
    // The list of values begins with a head that holds none, so next is the angle. Marking its
    // curve as changed must be reported once, before the updates of that frame.
    vn_fcurveSetChanged(effect->dialog.values.next->fcv[0]);
    VN_sceneFrameUpdate(6);
    expectTold("angle changes, says its own\n" + updates);
    VN_graflistDeleteGrafnode(vn_currentGrafList(),
                              VN_findGlData(vn_currentGrafList(), effect->icon, VN_GRAF_MODEL));
    // The light is still among the results, so cleanup runs before the results are taken from the
    // effect.
    expectTold("state 6, teller1, data its own" + elements);
    dlclose(object);
}

TEST_F(SharedEffects, AreKnownByTheirIcons)
{
    QLN_Elem icon;
    int count = -1, length = -1;
    // Each has room for the text and its closing zero, and no more: "Model" needs 5 + 1 and
    // "lifts_all" 9 + 1. The lengths reported below leave out the zero.
    char module[6], name[10];
    const custom_effect_list_struct *effect = lift("lifts_all", "fine");
    ASSERT_NE(nullptr, effect);
    EXPECT_EQ(0, QLN_cusOperatorGetInstances(&other, "Model", "lifts_all", 1, &icon)) << said();
    EXPECT_EQ(handleOf(effect->icon).elemid, icon.elemid);
    EXPECT_EQ(0, QLN_cusOperatorGetNbFcurves(&other, &icon, &count)) << said();
    EXPECT_EQ(0, count);
    EXPECT_EQ(0, QLN_cusOperatorGetNameLength(&other, &icon, &length));
    EXPECT_EQ(9, length);
    EXPECT_EQ(0, QLN_cusOperatorGetModuleNameLength(&other, &icon, &length));
    EXPECT_EQ(5, length);
    EXPECT_EQ(0, QLN_cusOperatorGetName(&other, &icon, sizeof name, name)) << said();
    EXPECT_STREQ("lifts_all", name);
    EXPECT_EQ(0, QLN_cusOperatorGetModuleName(&other, &icon, sizeof module, module)) << said();
    EXPECT_STREQ("Model", module);
    // Five bytes would hold the letters of "Model" but not the closing zero, so the call must
    // refuse instead of cutting the text.
    EXPECT_EQ(QLN_ERR_COUNT, QLN_cusOperatorGetModuleName(&other, &icon, sizeof module - 1, module));
}
