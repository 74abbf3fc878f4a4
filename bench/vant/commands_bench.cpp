// Commands on many cubes with a material each, and their undo and redo, in seconds of processor time. Four times as
// many objects should take little more than four times as long.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include "bench/vant/open_editor.h"
#include "core/anim/plot.h"
#include "core/anim/savekey.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/relation_types.h"
#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "dialogs/matter.h"
#include "dialogs/symmetry_plane.h"
#include "editor/anim/plot_commands.h"
#include "editor/geometry/model_command.h"
#include "editor/kinematics/dynamics_dialogs.h"
#include "editor/model/commands.h"
#include "editor/motion/constrain.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/dialog/draw.h"
#include "editor/ui/dialog/numbers.h"
#include "editor/ui/event.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"

// Simulates a user who presses this item in each dialog
static void simulatePresses(int item)
{
    // The steps are worked out when the function is called, not now, because the place of a button
    // is known only once its dialog is shown.
    const auto press = [=]() -> std::vector<gl::Step> {
        const std::vector<__VN_Dialog *> shown = vn_dialogsShown();
        if (shown.empty())
            return {};
        // A question that the command asks is answered by its first button
        const VN_Scroll &button = shown.back()->items[vn_isQuestion(shown.back()->number) ? 0 : item - 1];
        // The pointer goes to the middle of the button before the press. Items count from 1 and
        // the array from 0, hence the item - 1 above.
        return {gl::pointer((button.x1 + button.x2) / 2, (button.y1 + button.y2) / 2),
                gl::press(gl::LEFTMOUSE), gl::release(gl::LEFTMOUSE)};
    };
    gl::simulateUser({[] { return true; }, press});
}

// The values are passed as benchmark arguments, which are of type int64_t. BELOW_A_NULL changes
// the hierarchy of the cubes, the last two change what the second view shows.
enum Scene : int64_t {
    LOOSE,
    BELOW_A_NULL,
    BESIDE_SCHEMATIC,
    BESIDE_SPREADSHEET
}; // what one of the views shows

// Replaces the scene with `count` cubes, each with its own material, and leaves all cubes
// selected, ready for a command. The father, if there is one, stays unselected.
static void fillWithCubes(int count, Scene scene)
{
    VN_sceneDeleteAllNotInHistory();
    vn_historyEndOfScene(VN_procData->dictIndex);
    VN_GrafList *list = vn_currentGrafList();
    // For 2000 cubes this is 44. Cube 0 then lies at x = 3 * (0 - 22) = -66 and y = -66, cube 45
    // at x = y = -63. The cubes are 2 wide and 3 apart, so they don't touch.
    const int across = int(std::sqrt(count));
    __VN_Model *father = scene == BELOW_A_NULL ? VN_modelAllocate("father") : nullptr;
    for (int i = 0; i < count; ++i) {
        __VN_Model *model = VN_modelAllocate("cube");
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0},
                        position = {3.0f * float(i % across - across / 2),
                                    3.0f * float(i / across - across / 2), 0};
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, VN_meshCube({-1, -1, -1}, {1, 1, 1}));
        VN_modelSetState(model, &one, &none, &position);
        if (father)
            VN_modelCreateParentship(father, model);
        else
            VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    if (father)
        VN_graflistAddData(list, father, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    // Collected before the next loop adds material nodes to the same list. With a father only he
    // was added to the list, so the cubes must be looked up among its nodes.
    std::vector<__VN_Model *> cubes;
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (__VN_Model *model = vn_modelOf(node); model && model != father)
            cubes.push_back(model);
    for (__VN_Model *model : cubes) {
        __VN_Material *material = VN_materialAllocate();
        VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, material);
    }
    // Set for every scene, also the plain ones, because an earlier run may have left the schematic
    // or the spreadsheet in this view.
    vn_windowCameraMenuSet(&VN_template.views[1], scene == BESIDE_SCHEMATIC     ? VN_SLOT_SCHEMATIC
                                                  : scene == BESIDE_SPREADSHEET ? VN_SLOT_SPREADSHEET
                                                                                : VN_SLOT_PERSPECTIVE);
    if (scene == BESIDE_SPREADSHEET)
        VN_sprdLoadPreDefSetup(&VN_template.views[1], /*setup=*/0, /*redraw=*/1);
    VN_elemdictChangeDscName(vn_currentDict(), /*unused=*/0, "shot", /*fillEmpty=*/1, /*replaceOld=*/0,
                             /*oldPrefix=*/nullptr); // as after a save
    VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/1, /*allViews=*/1);
    for (__VN_GrafNode *node : vn_nodes(list))
        if (vn_modelOf(node) && vn_modelOf(node) != father)
            node->selected = VN_SELECTED_NODE;
    vn_refreshChanged();
}

// The event of a mouse press on a cube near the middle of the front view
static VN_Event pressOnCube()
{
    // Goes right from the middle of the view, pixel by pixel, until VN_gLSelect finds something
    // under the pointer. The simulated mouse then stays there, so a command that reads its
    // position meets the same cube.
    VN_Event event = {};
    __VN_Grafport *view = &VN_template.views[0];
    event.data = view;
    event.code = gl::MIDDLEMOUSE;
    const VN_Irect &area = view->viewport;
    for (int x = (area.xmin + area.xmax) / 2; x < area.xmax; ++x) {
        gl::setvaluator(gl::MOUSEX, x, 0, 1279);
        gl::setvaluator(gl::MOUSEY, (area.ymin + area.ymax) / 2 + 1, 0, 1023);
        if (VN_gLSelect(view))
            break;
    }
    return event;
}

struct Command {
    const char *name;
    std::function<void()> run;
    int answer = 1; // the item that the simulated user presses in the command's dialog
};

// A function with a static local, because the registration at the end of the file asks for the
// number of commands while the program's static objects are still being made. The position in the
// list is the benchmark's "command" argument.
static const std::vector<Command> &commands()
{
    static const std::vector<Command> all = {
        {"Constrain, Position",
         [] {
             // The search for the cube runs inside the command, so it is part of the measured
             // time.
             VN_Event event = pressOnCube();
             VN_motionSelectConstraint(&event, VN_REL_POSITION_CONSTRAINT);
         }},
        {"Parent",
         [] {
             VN_Event event = pressOnCube();
             VN_doFather(&event);
         }},
        {"Symmetry", [] { vn_symmetrySelection(); }, dialogs::symmetry_plane::OK},
        {"Duplicate From Animation", [] { VN_duplicateFromAnim(/*step=*/0, /*instance=*/0); }},
        {"Instantiate From Animation", [] { VN_duplicateFromAnim(/*step=*/0, /*instance=*/1); }},
        {"Plot, Translation", [] { vn_plotFrames(VN_PLOT_TRANSLATION, 1, 2); }},
        {"Plot, Shapes", [] { vn_plotShapes(1, 2, /*step=*/1, 2); }},
        {"Physics, Matter",
         [] {
             // If the check fails, no dialog opens and nothing enters the history. Run then
             // reports an error instead of a time.
             if (vn_dynadialogCheckValidity(dialogs::matter::DIALOG))
                 vn_doDialogDynamics(dialogs::matter::DIALOG);
         },
         dialogs::matter::OK_FOR_ALL},
    };
    return all;
}

// Returns the processor time in seconds that the work takes as one history command, with the
// refresh of the views after it. Time spent waiting doesn't count. Undo and redo are run through
// here as well, so all three times cover the same steps.
static double runTimed(const std::function<void()> &work)
{
    const std::clock_t begin = std::clock();
    vn_historyBeginCommand("");
    work();
    vn_historyEndCommand();
    vn_refreshChanged();
    return double(std::clock() - begin) / CLOCKS_PER_SEC;
}

static void Run(benchmark::State &state)
{
    if (!isEditorOpen())
        return state.SkipWithError("the resources aren't there");
    const Command &command = commands()[size_t(state.range(0))];
    state.SetLabel(command.name);
    // The duplicating commands share this global setting, so it is set before any of them runs.
    VN_glbDuplic.nbCopies = 1;
    for (auto _ : state) {
        fillWithCubes(int(state.range(1)), Scene(state.range(2)));
        runTimed([] {}); // else the first command would pay for the refresh of a new scene
        // Larger than any real time, so the first round always replaces it.
        double done = 1e9, undone = 1e9, doneAgain = 1e9;
        for (int round = 0; round < 3; ++round) { // the fastest counts: other programs disturb the others
            simulatePresses(command.answer);
            done = std::min(done, runTimed(command.run));
            // Read before the undo, which changes the history. The command must have made just one
            // step, and after the undo and redo there must be one again. Otherwise the times would
            // belong to a command that did nothing, or to only a part of its work.
            const int steps = vn_historySteps();
            undone = std::min(undone, runTimed(vn_historyUndoCommand));
            doneAgain = std::min(doneAgain, runTimed(vn_historyRedoCommand));
            if (steps != 1 || vn_historySteps() != 1)
                return state.SkipWithError("it did nothing");
            // Takes back the redo, so that the next round runs the command on the same scene as
            // the first. Its time is dropped.
            runTimed(vn_historyUndoCommand);
        }
        state.counters["undo"] = undone;
        state.counters["redo"] = doneAgain;
        // Only the command's fastest time is reported as the benchmark's time. Building the scene
        // is left out, and undo and redo appear as counters, in seconds.
        state.SetIterationTime(done);
    }
    gl::play({});
}
// 8 commands, 2 sizes and 4 scenes make 64 runs. CreateDenseRange includes its upper end, hence
// the - 1. The sizes differ by a factor of four, to show whether the time grows faster than the
// number of cubes. One iteration is enough, since Run repeats the command three times itself.
BENCHMARK(Run)
    ->ArgNames({"command", "cubes", "scene"})
    ->ArgsProduct({benchmark::CreateDenseRange(0, int(commands().size()) - 1, 1),
                   {2000, 8000},
                   {LOOSE, BELOW_A_NULL, BESIDE_SCHEMATIC, BESIDE_SPREADSHEET}})
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);
