#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/graphic/graflist.h"
#include "core/system/settings.h"
#include "core/system/thread.h"
#include "tests/kinematics/chain_fixture.h"

static std::unique_ptr<Chain> bentChain(int nbJoints, bool spatial)
{
    auto chain = std::make_unique<Chain>(std::vector<float>(size_t(nbJoints), 1.0f), spatial);
    chain->bend(std::vector<VN_Vector>(size_t(nbJoints), {0, 0, 0.2f}));
    return chain;
}

// One solve after the other, for a goal that goes round.
static void BM_Solve(benchmark::State &state)
{
    const auto nbJoints = int(state.range(0));
    const auto chain = bentChain(nbJoints, state.range(1));
    float angle = 0;
    for (auto _ : state) {
        angle += 0.1f;
        const float way = float(nbJoints) * (0.6f + 0.2f * std::sin(0.37f * angle));
        chain->reach({way * std::cos(angle), way * std::sin(angle), 0.1f * way});
    }
}
BENCHMARK(BM_Solve)->ArgNames({"joints", "spatial"})->ArgsProduct({{1, 2, 3, 10, 30, 100}, {0, 1}});

namespace
{
// Chains whose effectors have curves
class ChainScene
{
  public:
    ChainScene(int count, int nbJoints, bool spatial)
    {
        VN_animationInfoInit();
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        dict = VN_elemDicts[VN_procData->dictIndex];
        list = &VN_grafLists[VN_procData->grafIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, 1);
        if (VN_RD.count == 0 && !VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", 1))
            return;

        for (int i = 0; i < count; ++i) {
            chains.push_back(bentChain(nbJoints, spatial));
            VN_graflistAddData(list, chains.back()->root(), VN_GRAF_MODEL, 0);
        }
        for (const auto &chain : chains)
            animate(chain->effector(), float(nbJoints));
        ready = true;
    }

    ~ChainScene()
    {
        VN_graflistClear(list);
        VN_elemdictDispose(dict, 0);
        chains.clear();
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
    }

    bool ready = false;

  private:
    void animate(__VN_Model *effector, float length)
    {
        const int models = VN_cid.id[VN_CHAP_MODELS];
        for (const int type : {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Y}) {
            fcurve *fcv = VN_fcurveAllocate(VN_FcurveType(type), effector);
            const float from = type == VN_FCV_MODEL_TRANSLATION_X ? 0.8f : 0.1f;
            VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(0, from * length, 0, 0, VN_INTERP_LINEAR));
            VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(50, (0.9f - from) * length, 0, 0, VN_INTERP_LINEAR));
            VN_edFcvAdd(fcv, VN_elemdictGetElem(dict, models, effector->elem), models, effector->elem);
            curves.push_back(fcv);
        }
    }

    VN_ElemDict *dict;
    VN_GrafList *list;
    std::vector<std::unique_ptr<Chain>> chains;
    std::vector<fcurve *> curves;
};
} // namespace

// One frame after the other. The time must grow with the number of joints in all.
static void BM_Frame(benchmark::State &state)
{
    ChainScene scene(int(state.range(0)), int(state.range(1)), state.range(2));
    if (!scene.ready) {
        state.SkipWithError("run it where the resources lie");
        return;
    }

    VN_sceneUpdateItems(0, 1, nullptr, 0); // sorts
    int frame = 0;
    for (auto _ : state)
        VN_sceneUpdateItems(VN_frameToSec(frame++ % 50), 1, nullptr, 0);
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Frame)
    ->ArgNames({"chains", "joints", "spatial"})
    ->Args({1000, 10, 0})
    ->Args({1000, 10, 1})
    ->Args({4000, 10, 0})
    ->Args({1000, 40, 0})
    ->Unit(benchmark::kMillisecond);
