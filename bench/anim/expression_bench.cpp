/*
 * Times how fast a compiled expression runs, how long a frame update takes when many models have
 * curves or expressions, and how long it takes to install expressions and sort the update list. A
 * Scene enters its dictionary and list indices in VN_procData and fills the dictionary with named
 * models. It has to exist before a formula is parsed, because the parser gets only the text and
 * insists that the elements named in it exist. Curves and expressions are then attached by element
 * index, and the update calls, which take no dictionary, run on the result.
 */
#include <benchmark/benchmark.h>
#include <stdlib.h>

#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/expression.h"
#include "core/anim/expression/expression_program.h"
#include "core/anim/expression_parse.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"

namespace
{
class Scene
{
  public:
    // Models in hierarchies of equal depth
    explicit Scene(int count, int depth = 1)
    {
        // The indices go into VN_procData before anything is entered, and dict is looked up
        // through the index just stored.
        VN_animationInfoInit();
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        // VN_RD is shared by the whole process, so the file is read for the first scene only and
        // later scenes find the count above 0.
        if (VN_RD.count == 0)
            VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);
        for (int i = 0; i < count; ++i) {
            models.push_back(VN_modelAllocate(("m" + std::to_string(i)).c_str()));
            // Each model hangs below the one before it until the depth is reached. With depth 3,
            // m0, m1 and m2 form one chain and m3 starts the next; with depth 1 the remainder is 0
            // for each model, so they are all roots.
            if (i % depth > 0)
                VN_modelCreateParentship(models[i - 1], models[i]);
        }
        for (__VN_Model *model : models)
            VN_edAddModel(model, /*node=*/nullptr, /*rename=*/0);
    }

    ~Scene()
    {
        // Expressions are removed first, while the elements they belong to can still be looked up
        // in the dictionary.
        for (int i = 0; i < dict->chapters[chapters::models].nbElems; ++i)
            VN_edRemoveElemExpressions(dict, VN_elemdictGetElem(dict, chapters::models, i), chapters::models,
                                       i);
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        // The roots are gathered before the first one is disposed of. Children go with their root,
        // so reading father in the same loop that disposes could touch freed memory.
        for (__VN_Model *model : models)
            if (!model->father)
                roots.push_back(model);
        for (__VN_Model *root : roots)
            VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
    }

    // The caller owns the result. BM_Evaluate disposes of it itself, while the other benchmarks
    // hand it on to VN_edElementSetExpression.
    static VN_Expression *parse(const std::string &formula)
    {
        VN_Expression *expression = nullptr;
        VN_genCusExprParsingTree(formula.c_str(), /*vars=*/nullptr, /*nbVars=*/0, &expression,
                                 /*elementsMustExist=*/1, /*argNames=*/nullptr);
        return expression;
    }

    // Gives the model a curve whose value equals the frame at its keys, such as 10.0 at frame 10.
    // The model must already be in the dictionary, since model->elem is used as its index. The
    // curve is also kept in curves, from which the destructor frees it.
    void animate(__VN_Model *model, int type)
    {
        fcurve *fcv = VN_fcurveAllocate(type, model);
        for (int frame : {0, 10, 50})
            VN_fcurveAddKey(fcv, vn_newFrameKey(frame, float(frame), VN_INTERP_SPLINE));
        VN_edFcvAdd(fcv, VN_elemdictGetElem(dict, chapters::models, model->elem), chapters::models,
                    model->elem);
        curves.push_back(fcv);
    }

    VN_ElemDict *dict;
    // roots stays empty until the destructor fills it.
    std::vector<__VN_Model *> models, roots;
    std::vector<fcurve *> curves;
};

// The benchmark argument is the index into this array, so the range given to DenseRange must match
// its length. The formulas name m0 and m1, which is why BM_Evaluate builds a scene of two models.
constexpr const char *formulas[] = {
    "m0.etrnx = 2",
    "m0.etrnx = -2 * m1.rotz",
    "m0.etrnx = cond(m1.rotz > 3 && m1.etrny < 5, sin(m1.rotz * 360 / 12) + MAX(m1.etrnx, m1.etrny), "
    "(m1.etrnx + m1.etrny + m1.etrnz) / 3) * ease_in(10, 50, LinearInterp) + sinus(24, 2, 0) - rand_0_1(7)",
};
} // namespace

static void BM_Evaluate(benchmark::State &state)
{
    Scene scene(2);
    VN_Expression *expression = Scene::parse(formulas[state.range(0)]);
    // Only the right side of the assignment is compiled, for example -2 * m1.rotz, so running the
    // program yields a value and doesn't set m0.
    vn_ExprProgram program = vn_exprCompile(expression, expression->root->right);
    VN_exprErrors error = VN_EXPRERR_NONE;
    int frame = 0;
    for (auto _ : state) {
        // The frame as an integer, as a float and divided by 30: frame 60 gives 60, 60 and 2.
        const vn_ExprMoment moment = {frame, float(frame), float(frame) / 30};
        benchmark::DoNotOptimize(vn_exprRun(&program, moment, &error));
        // Runs through frames 0 to 99, so the third formula is evaluated before, within and after
        // the 10 and 50 passed to ease_in.
        frame = (frame + 1) % 100;
    }
    state.SetItemsProcessed(state.iterations());
    VN_expressDataDispose(expression);
    free(expression);
}
BENCHMARK(BM_Evaluate)->DenseRange(0, 2);

// Updates a frame in which each model has a curve, or follows an earlier one by an expression: 1 to 50 follow 0, 51 to
// 100 follow 50, and so on
static void BM_Frame(benchmark::State &state)
{
    Scene scene(int(state.range(0)), int(state.range(1)));
    // m0 needs a curve in both variants, because the expressions lead back to it.
    scene.animate(scene.models[0], VN_FCV_MODEL_ROTATION_Z);
    // The expressions form chains: m120 follows m100, since 119 / 50 * 50 is 100, and m100 follows
    // m50, which follows m0. The update order therefore matters, as a model's source has to be up
    // to date first.
    for (size_t i = 1; i < scene.models.size(); ++i)
        if (state.range(2))
            VN_edElementSetExpression(Scene::parse("m" + std::to_string(i) + ".rotz = -0.5 * m" +
                                                   std::to_string((i - 1) / 50 * 50) + ".rotz"),
                                      /*name=*/nullptr, /*index=*/-1);
        else
            scene.animate(scene.models[i], VN_FCV_MODEL_ROTATION_Z);

    VN_sceneUpdateItems(/*time=*/0); // sorts the update list
    for (auto _ : state) {
        // Cycles through 1 to 50: after 50 the remainder is 0 and the next frame is 1.
        VN_frameCurrent = VN_frameCurrent % 50 + 1;
        VN_sceneUpdateItems(VN_frameToSec(VN_frameCurrent));
    }
    // The current frame is a global that outlives this benchmark, so it is set back for the next
    // one.
    VN_frameCurrent = 1;
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Frame)
    ->ArgNames({"models", "depth", "expressions"})
    ->ArgsProduct({{10000}, {1, 1000}, {0, 1}})
    ->Unit(benchmark::kMicrosecond);

// Parses and installs expressions, and sorts the update list with them
static void BM_Install(benchmark::State &state)
{
    Scene scene(int(state.range(0)));
    for (auto _ : state) {
        // Each model's translation reads its own rotation, as in m5.etrnx = 2 * m5.rotz, so no
        // model depends on another.
        for (const __VN_Model *model : scene.models)
            VN_edElementSetExpression(
                Scene::parse(std::string(model->name) + ".etrnx = 2 * " + model->name + ".rotz"),
                /*name=*/nullptr,
                /*index=*/-1);
        VN_sceneUpdateTopolist();
        // Removing the expressions isn't measured, but it must happen in each pass so that the
        // next one installs into a scene without them.
        state.PauseTiming();
        for (int i = 0; i < scene.dict->chapters[chapters::models].nbElems; ++i)
            VN_edRemoveElemExpressions(scene.dict, VN_elemdictGetElem(scene.dict, chapters::models, i),
                                       chapters::models, i);
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Install)->Arg(1000)->Arg(10000)->Unit(benchmark::kMillisecond);
