// What users of the editor wait for: redrawing four views of a large scene, one of them shaded, after a click, after an
// undo, and for each step of a drag. The aim: 33 ms for a step, 50 ms for all else.
//
// The editor fills the display that DISPLAY names, and the time to show its pictures there counts, too. Without a
// display it has 1280 x 1024 pixels.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "bench/hills.h"
#include "bench/vant/open_editor.h"
#include "core/database/playctrl.h"
#include "core/database/settings.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/geometry/spline.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "editor/model/transform.h"
#include "editor/ui/canvas.h"
#include "editor/view/display_modes.h"
#include "editor/view/framing.h"
#include "editor/view/layout.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl_test.h"
#include "platform/gl/screen_size.h"
#include "platform/irix/clock.h"
#include "tests/built.h"
#include "vant/application.h"

static int lastFill = 0; // which scene `fill` made last; 0: another scene

// A grid whose corners lie in one block of memory, as in meshes that are read from files. Copying a mesh does that.
static VN_Mesh *gridAsRead(int segments)
{
    VN_Mesh *made = VN_meshGrid(segments, segments / 2, 0.1f, 0.2f), *const copy = VN_meshCopy(made);
    VN_meshDispose(&made);
    return copy;
}

// Balls in rows, each of so many segments round; a count of 1 gives a grid. Returns false if the resources are missing
static bool fill(int count, int segments)
{
    if (!isEditorOpen() || lastFill == count * 10000 + segments)
        return isEditorOpen();
    lastFill = count * 10000 + segments;
    VN_nbPolMax = 1 << 20;
    VN_sceneDeleteAllNotInHistory(); // frees the models, too: a million polygons take a gigabyte
    vn_historyEndOfScene(VN_procData->dictIndex);
    VN_GrafList *list = vn_currentGrafList();
    const int across = std::max(int(std::sqrt(count)), 1);
    for (int i = 0; i < count; ++i) {
        __VN_Model *model = VN_modelAllocate("ball");
        const VN_Vector one = {1, 1, 1}, none = {0, 0, 0},
                        position = {2.2f * float(i % across - across / 2),
                                    2.2f * float(i / across - across / 2), 0};
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH,
                              count == 1 ? gridAsRead(segments) : VN_meshSphere(1, segments / 2, segments));
        VN_modelSetState(model, &one, &none, &position);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    VN_windowSetPerspectiveActive();
    VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/1, /*allViews=*/1);
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
    vn_refreshViews();
    gl::finish();
    return true;
}

static __VN_GrafNode *someModel(int number)
{
    __VN_GrafNode *node = vn_currentGrafList()->first;
    while (node && (node->type != VN_GRAF_MODEL || number-- > 0))
        node = node->next;
    return node;
}

static void selectOnly(__VN_GrafNode *node)
{
    VN_graflistUnselectAll(vn_currentGrafList());
    VN_selectGrafnode(vn_currentGrafList(), node, VN_ONLY_NODE);
}

// Refreshes the views, as the program does before it waits for the user
static void refreshAsTheProgram()
{
    vn_refreshChanged();
    gl::finish();
}

// Runs a function as an undoable command, as the editor runs the commands of its modules
template <class Act>
static void asCommand(const Act &act)
{
    vn_historyBeginCommand("");
    act();
    vn_historyEndCommand();
}

static void Click(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    int number = 0;
    for (auto _ : state) {
        asCommand([&] { selectOnly(someModel(number++ % std::max(int(state.range(0)), 2))); });
        refreshAsTheProgram();
    }
}

// The first click after the view was turned
static void FirstClick(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    int number = 0;
    for (auto _ : state) {
        state.PauseTiming();
        VN_mdlPers->camera->position.x += 0.001f;
        vn_refreshContents();
        refreshAsTheProgram();
        state.ResumeTiming();
        selectOnly(someModel(number++ % std::max(int(state.range(0)), 2)));
        refreshAsTheProgram();
    }
}

// Drags with the left button from the middle of a view, in `passes` steps of the pointer. After `farthest` steps it
// starts again from the middle. Returns false if `act` didn't handle the drag
template <class Act>
static bool dragOnce(const __VN_Grafport *view, int passes, int farthest, const Act &act)
{
    const VN_Irect &area = view->viewport;
    const int x = (area.xmin + area.xmax) / 2, y = (area.ymin + area.ymax) / 2;
    std::vector<gl::Step> steps = {gl::pointer(x, y), gl::press(gl::LEFTMOUSE)};
    for (int i = 1; i <= passes; ++i)
        steps.push_back(gl::pointer(x + 3 * (i % farthest), y + i % 2));
    steps.push_back(gl::release(gl::LEFTMOUSE));
    gl::play(steps);
    for (short isDown = 0; gl::qread(&isDown) != gl::LEFTMOUSE || !isDown;) {
        // Drops events that the last drag has left in the queue
    }
    act();
    gl::finish();
    return !gl::stepsLeft();
}

template <class Act>
static void drag(benchmark::State &state, const __VN_Grafport *view, const Act &act)
{
    constexpr int STEPS = 10;
    for (auto _ : state)
        if (!dragOnce(view, STEPS, STEPS + 1, act))
            return state.SkipWithError("nothing was dragged");
    state.counters["step"] = benchmark::Counter(double(state.iterations()) * STEPS,
                                                benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}

static void Turn(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    VN_dispModeToggle(VN_mdlPers, state.range(2) ? VN_DISPLAY_SHADE : VN_DISPLAY_WIRE);
    VN_Event event = {};
    event.data = VN_mdlPers;
    event.code = gl::LEFTMOUSE;
    drag(state, VN_mdlPers, [&] { VN_tumbling(&event); });
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
}

static bool loadDemo()
{
    VN_graflistClear(vn_currentGrafList()); // since a loaded scene is added to the current one
    std::string folder = fs::temp_directory_path() / "editor_bench_XXXXXX";
    const std::string program = built("sample_scene");
    if (!mkdtemp(folder.data()))
        return false;
    const std::string database = folder + "/db";
    const char *const make[] = {program.c_str(), database.c_str(), nullptr};
    const bool isLoaded = VN_runProgram(make) == 0 && loadScene({"", database, "sample"});
    fs::remove_all(folder);
    return isLoaded;
}

// Turns the view of the demo scene, which fills the whole area
static void TurnDemo(benchmark::State &state)
{
    lastFill = 0;
    if (!isEditorOpen() || !loadDemo())
        return state.SkipWithError("the resources or the demo aren't there");
    VN_windowSetPerspectiveActive();
    VN_windowZoomWin(VN_mdlPers);
    VN_dispModeToggle(VN_mdlPers, state.range(0) ? VN_DISPLAY_SHADE : VN_DISPLAY_WIRE);
    VN_Event event = {};
    event.data = VN_mdlPers;
    event.code = gl::LEFTMOUSE;
    drag(state, VN_mdlPers, [&] { VN_tumbling(&event); });
    VN_unZoomWindow(VN_mdlPers);
}
BENCHMARK(TurnDemo)
    ->ArgName("shaded")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// Copies the geometry of a surface or a curve. Null: the model is of another type
static void *copyOfCurved(const __VN_Model &model)
{
    switch (model.type) {
    case VN_MODELTYPE_NURBS_SURFACE:
        return VN_nurbsSrfCopy(static_cast<VN_NurbsSrf *>(model.definition));
    case VN_MODELTYPE_PATCH:
        return VN_patchCopy(static_cast<VN_Patch *>(model.definition));
    case VN_MODELTYPE_SPLINE:
        return VN_splineCopy(static_cast<VN_Spline *>(model.definition));
    default:
        return nullptr;
    }
}

static void addModel(VN_ModelType type, void *definition, int number)
{
    __VN_Model *model = VN_modelAllocate("copy");
    const VN_Vector one = {1, 1, 1}, none = {0, 0, 0},
                    position = {float(number % 32) - 16, float(type), float(number / 32) - 16};
    VN_modelAddDefinition(model, type, definition);
    VN_modelSetState(model, &one, &none, &position);
    VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
}

// Turns a view of a thousand copies of each surface and curve of the demo, drawn as lines
static void TurnCurved(benchmark::State &state)
{
    lastFill = 0;
    if (!isEditorOpen() || !loadDemo())
        return state.SkipWithError("the resources or the demo aren't there");
    std::vector<const __VN_Model *> patterns;
    for (__VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
        if (node->type == VN_GRAF_MODEL)
            patterns.push_back(vn_modelOf(node));
    for (const __VN_Model *pattern : patterns)
        for (int i = 0; i < 1000; ++i) {
            void *copy = copyOfCurved(*pattern);
            if (!copy)
                break;
            addModel(pattern->type, copy, i);
            if (pattern->type == VN_MODELTYPE_SPLINE)
                addModel(VN_MODELTYPE_NURBS_CURVE,
                         VN_spline2NurbsCrvKeepCurve(static_cast<VN_Spline *>(copy)), i);
        }
    VN_windowSetPerspectiveActive();
    VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_WIRE);
    VN_Event event = {};
    event.data = VN_mdlPers;
    event.code = gl::LEFTMOUSE;
    drag(state, VN_mdlPers, [&] { VN_tumbling(&event); });
    VN_graflistClear(vn_currentGrafList());
}
BENCHMARK(TurnCurved)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

static void moveSelected()
{
    VN_doTrans(&VN_template.views[0], VN_ALL_AXES, /*centre=*/0, /*typed=*/nullptr, '\0');
}

static void DragModel(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    selectOnly(someModel(0));
    drag(state, &VN_template.views[0], moveSelected);
}

static void Undo(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    selectOnly(someModel(0));
    const VN_Vector offset = {1, 0, 0};
    VN_doTrans(&VN_template.views[0], VN_ONLY_X, /*centre=*/0, &offset, '+');
    int redo = 0;
    for (auto _ : state) {
        asCommand(redo ? vn_historyRedoCommand : vn_historyUndoCommand);
        redo = !redo;
        refreshAsTheProgram();
    }
}

// Moves a ball beside a mesh of a million polygons, which stays unchanged
static void MoveBesideLarge(benchmark::State &state)
{
    if (!fill(1, 1414))
        return state.SkipWithError("the resources aren't there");
    lastFill = 0;
    addModel(VN_MODELTYPE_MESH, VN_meshSphere(1, 4, 8), 0);
    selectOnly(someModel(0)); // the ball, since the newest model comes first
    const VN_Vector offset = {0.01f, 0, 0};
    for (auto _ : state) {
        asCommand([&] { VN_doTrans(&VN_template.views[0], VN_ONLY_X, /*centre=*/0, &offset, '+'); });
        refreshAsTheProgram();
    }
}
BENCHMARK(MoveBesideLarge)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// ---- A mesh of a million polygons among 60 balls

static constexpr int ACROSS = 1414;

static double median(std::vector<double> values)
{
    std::ranges::nth_element(values, values.begin() + ptrdiff_t(values.size() / 2));
    return values[values.size() / 2];
}

static __VN_GrafNode *fillLarge(bool shaded)
{
    constexpr int BALLS = 60;
    if (!fill(1, ACROSS))
        return nullptr;
    lastFill = 0;
    __VN_GrafNode *large = someModel(0);
    for (int i = 0; i < BALLS; ++i)
        addModel(VN_MODELTYPE_MESH, VN_meshSphere(1, 8, 12), i);
    VN_dispModeToggle(VN_mdlPers, shaded ? VN_DISPLAY_SHADE : VN_DISPLAY_WIRE);
    VN_shwTag = 1;
    selectOnly(large);
    vn_refreshContents();
    refreshAsTheProgram();
    return large;
}

// Tags about `count` points in a square in the middle of the mesh
static void tag(const __VN_GrafNode *node, int count)
{
    const int side = int(std::lround(std::sqrt(count)));
    auto *mesh = static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
    const int first = mesh->nbVertices / 2 + ACROSS / 2;
    for (int i = 0; i < side * side; ++i)
        mesh->vertices[first + i / side * (ACROSS + 1) + i % side].flags |= VN_VERTEX_TAGGED;
    refreshAsTheProgram();
}

// Changes the cameras of all views: `by` scales their field of view, `across` moves them along X
static void look(float by, float across)
{
    for (int i = 0; i < 4; ++i) {
        VN_Camera &camera = *VN_template.views[i].camera;
        camera.fov *= by;
        camera.interest.x += across;
        camera.position.x += across;
    }
    vn_refreshContents();
    refreshAsTheProgram();
}

// While an object of this class lives, each view shows a corner of the mesh.
struct Zoomed {
    explicit Zoomed(bool wanted) : isZoomed(wanted)
    {
        if (isZoomed)
            look(1 / NEARER, 1);
    }
    ~Zoomed()
    {
        if (isZoomed)
            look(NEARER, -1);
    }
    Zoomed(const Zoomed &) = delete;

    static constexpr float NEARER = 16;
    const bool isZoomed;
};

// Counters, in milliseconds: "pass" is one step of the drag, "rest" the press and the release together
static void DragPoints(benchmark::State &state)
{
    constexpr int FEW = 10, MANY = 30, FARTHEST = 5;
    const __VN_GrafNode *mesh = fillLarge(state.range(1));
    if (!mesh)
        return state.SkipWithError("the resources aren't there");
    tag(mesh, int(state.range(0)));
    const Zoomed zoomed(state.range(2));
    std::vector<double> few, many;
    bool isDragged = true;
    for (auto _ : state)
        for (const int passes : {FEW, MANY}) {
            const double before = irix::now();
            asCommand([&] {
                isDragged &= dragOnce(&VN_template.views[0], passes, FARTHEST, [] {
                    VN_tagTrans(&VN_template.views[0], VN_ALL_AXES, /*typed=*/nullptr, '\0');
                });
            });
            refreshAsTheProgram();
            (passes == FEW ? few : many).push_back(irix::now() - before);
        }
    if (!isDragged)
        return state.SkipWithError("nothing was dragged");
    const double pass = (median(many) - median(few)) / (MANY - FEW);
    state.counters["pass"] = 1000 * pass;
    state.counters["rest"] = 1000 * (median(few) - FEW * pass);
}
BENCHMARK(DragPoints)
    ->ArgNames({"points", "shaded", "zoomed"})
    ->ArgsProduct({{1, 1000}, {0, 1}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// A drag of one step, with the press and the release, on a mesh that was read or changed before. The editor doesn't
// know whether the normals of such a mesh are those that it would compute
static void FirstDrag(benchmark::State &state)
{
    const __VN_GrafNode *node = fillLarge(state.range(1));
    if (!node)
        return state.SkipWithError("the resources aren't there");
    tag(node, int(state.range(0)));
    bool isDragged = true;
    for (auto _ : state) {
        state.PauseTiming();
        VN_modelTouchGeometry(vn_modelOf(node));
        refreshAsTheProgram();
        state.ResumeTiming();
        asCommand([&] {
            isDragged &= dragOnce(&VN_template.views[0], /*passes=*/1, 2, [] {
                VN_tagTrans(&VN_template.views[0], VN_ALL_AXES, /*typed=*/nullptr, '\0');
            });
        });
        refreshAsTheProgram();
    }
    if (!isDragged)
        state.SkipWithError("nothing was dragged");
}
BENCHMARK(FirstDrag)
    ->ArgNames({"points", "shaded"})
    ->ArgsProduct({{1, 1000}, {0, 1}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

static void UndoPoints(benchmark::State &state)
{
    const __VN_GrafNode *mesh = fillLarge(true);
    if (!mesh)
        return state.SkipWithError("the resources aren't there");
    tag(mesh, int(state.range(0)));
    asCommand([&] {
        const VN_Vector offset = {0.1f, 0, 0};
        VN_tagTrans(&VN_template.views[0], VN_ONLY_X, &offset, '+');
    });
    refreshAsTheProgram();
    int redo = 0;
    for (auto _ : state) {
        asCommand(redo ? vn_historyRedoCommand : vn_historyUndoCommand);
        redo = !redo;
        refreshAsTheProgram();
    }
}
BENCHMARK(UndoPoints)
    ->ArgName("points")
    ->Arg(1)
    ->Arg(1000)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// A click that tags or untags one more point
static void TagPoint(benchmark::State &state)
{
    const __VN_GrafNode *node = fillLarge(true);
    if (!node)
        return state.SkipWithError("the resources aren't there");
    auto *mesh = static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
    for (auto _ : state) {
        mesh->vertices[mesh->nbVertices / 2].flags ^= VN_VERTEX_TAGGED;
        refreshAsTheProgram();
    }
}
BENCHMARK(TagPoint)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// Selects the other ball, or the mesh and a ball in turns
static void SelectBesideLarge(benchmark::State &state)
{
    __VN_GrafNode *large = fillLarge(true);
    if (!large)
        return state.SkipWithError("the resources aren't there");
    __VN_GrafNode *const balls[] = {someModel(0), someModel(1)}; // the newest come first
    selectOnly(balls[0]);
    refreshAsTheProgram();
    int number = 0;
    for (auto _ : state) {
        ++number;
        asCommand([&] { selectOnly(state.range(0) && number % 2 ? large : balls[number % 2]); });
        refreshAsTheProgram();
    }
}
BENCHMARK(SelectBesideLarge)
    ->ArgName("mesh")
    ->Arg(0)
    ->Arg(1) // the mesh and a ball in turns
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// The counter "step" is the time of one step of the drag
static void DragLarge(benchmark::State &state)
{
    if (!fillLarge(true))
        return state.SkipWithError("the resources aren't there");
    drag(state, &VN_template.views[0], moveSelected);
}
BENCHMARK(DragLarge)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

static void MoveAllPoints(benchmark::State &state)
{
    const __VN_GrafNode *node = fillLarge(true);
    if (!node)
        return state.SkipWithError("the resources aren't there");
    const auto *mesh = static_cast<VN_Mesh *>(vn_modelOf(node)->definition);
    for (int i = 0; i < mesh->nbVertices; ++i)
        mesh->vertices[i].flags |= VN_VERTEX_TAGGED;
    refreshAsTheProgram();
    const VN_Vector offset = {0.1f, 0, 0};
    for (auto _ : state) {
        asCommand([&] { VN_tagTrans(&VN_template.views[0], VN_ONLY_X, &offset, '+'); });
        refreshAsTheProgram();
    }
}
BENCHMARK(MoveAllPoints)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// The work of "Randomize..." without its dialog
static void Randomize(benchmark::State &state)
{
    __VN_GrafNode *node = fillLarge(true);
    if (!node)
        return state.SkipWithError("the resources aren't there");
    __VN_Model *model = vn_modelOf(node);
    const VN_Vector size = {0.01f, 0.01f, 0.01f};
    for (auto _ : state) {
        asCommand([&] {
            vn_modelSaveHistoryPoints(node);
            VN_meshRandomize(static_cast<VN_Mesh *>(model->data[0]), &size, /*passes=*/1, /*taggedOnly=*/0);
            VN_modelTouchGeometry(model);
            vn_refreshSelected();
        });
        refreshAsTheProgram();
    }
}
BENCHMARK(Randomize)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

// Goes to the next frame of a scene without animation
static void NextFrame(benchmark::State &state)
{
    if (!fillLarge(state.range(0)))
        return state.SkipWithError("the resources aren't there");
    for (auto _ : state) {
        VN_frameCurrent = VN_frameCurrent % 100 + 1;
        VN_sceneFrameUpdate(VN_frameCurrent);
        refreshAsTheProgram();
    }
}
BENCHMARK(NextFrame)
    ->ArgName("shaded")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// Moves the cameras of all views while they show a corner of the mesh
static void MoveZoomed(benchmark::State &state)
{
    if (!fillLarge(state.range(0)))
        return state.SkipWithError("the resources aren't there");
    const Zoomed zoomed(true);
    float step = 0.001f;
    for (auto _ : state)
        look(1, step = -step);
}
BENCHMARK(MoveZoomed)
    ->ArgName("shaded")
    ->Arg(0)
    ->Arg(1)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// The search for unsaved work, which "Exit" does before it decides whether to ask
static void FindUnsaved(benchmark::State &state)
{
    if (!fill(int(state.range(0)), int(state.range(1))))
        return state.SkipWithError("the resources aren't there");
    vn_noteAllSaved();
    for (auto _ : state)
        if (vn_hasUnsavedWork())
            return state.SkipWithError("nothing has changed");
}

// ---- A single shaded view that fills the whole area

class ShadedAlone
{
  public:
    ShadedAlone()
    {
        VN_windowSetPerspectiveActive();
        VN_windowZoomWin(VN_mdlPers);
        VN_autozoom(/*list=*/nullptr, /*view=*/nullptr, /*schematic=*/0, /*allNodes=*/1, /*allViews=*/1);
        VN_dispModeToggle(VN_mdlPers, VN_DISPLAY_SHADE);
        refreshAsTheProgram();
    }
    ~ShadedAlone()
    {
        VN_unZoomWindow(VN_mdlPers);
        VN_graflistClear(vn_currentGrafList());
    }
    ShadedAlone(const ShadedAlone &) = delete;
};

// The first picture after a load, for which all triangles must be made
static void FirstShaded(benchmark::State &state)
{
    if (!isEditorOpen())
        return state.SkipWithError("the resources aren't there");
    lastFill = 0;
    VN_graflistClear(vn_currentGrafList());
    addHills(int(state.range(0)), int(state.range(1)), sand());
    const ShadedAlone view;
    for (auto _ : state) {
        state.PauseTiming();
        VN_cleanUpTriangle(0);
        state.ResumeTiming();
        vn_refreshViews();
        gl::finish();
    }
}
BENCHMARK(FirstShaded)
    ->ArgNames({"models", "triangles"})
    ->Args({1, 5000000}) // the aim: 250 ms
    ->Args({1, 1000000}) // the aim: 90 ms
    ->Args({100, 10000}) // the aim: 90 ms
    ->Args({5000, 240})  // the aim: 100 ms
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->MeasureProcessCPUTime();

// The aim: 40 ms for each frame
static void PlaySkin(benchmark::State &state)
{
    constexpr int FRAMES = 25;
    if (!isEditorOpen())
        return state.SkipWithError("the resources aren't there");
    lastFill = 0;
    VN_graflistClear(vn_currentGrafList());
    setFrames(FRAMES);
    addBendingSkin(FRAMES);
    const ShadedAlone view;
    int frame = 0;
    for (auto _ : state) {
        VN_frameCurrent = frame++ % FRAMES + 1;
        VN_sceneFrameUpdate(VN_frameCurrent);
        refreshAsTheProgram();
    }
}
BENCHMARK(PlaySkin)->Unit(benchmark::kMillisecond)->UseRealTime()->MeasureProcessCPUTime();

static void scenes(benchmark::internal::Benchmark *each)
{
    each->ArgNames({"models", "segments", "shaded"})
        ->Unit(benchmark::kMillisecond)
        ->UseRealTime()
        ->MeasureProcessCPUTime();
    for (const auto &[models, segments] : {std::pair{100, 100}, {5000, 4}, {1, 1000}})
        each->Args({models, segments, 1});
}
BENCHMARK(Click)->Apply(scenes);
BENCHMARK(FirstClick)->Apply(scenes);
BENCHMARK(Turn)->Apply(scenes)->Args({100, 100, 0});
BENCHMARK(DragModel)->Apply(scenes);
BENCHMARK(Undo)->Apply(scenes);
BENCHMARK(FindUnsaved)->Apply(scenes);
