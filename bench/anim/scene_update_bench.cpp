#include <benchmark/benchmark.h>
#include <string>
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
#include "core/model/model.h"
#include "core/system/settings.h"
#include "core/system/thread.h"

namespace
{
// Models in hierarchies of equal depth, each with curves for its rotation about Z and its translation along X.
class AnimatedScene
{
  public:
    AnimatedScene(int count, int depth)
    {
        VN_animationInfoInit();
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        dict = VN_elemDicts[VN_procData->dictIndex];
        list = &VN_grafLists[VN_procData->grafIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, 1);
        if (VN_RD.count == 0 && !VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", 1))
            return;

        std::vector<__VN_Model *> models;
        for (int i = 0; i < count; ++i) {
            models.push_back(VN_modelAllocate(("m" + std::to_string(i)).c_str()));
            if (i % depth > 0)
                VN_modelCreateParentship(models[i - 1], models[i]);
            else
                roots.push_back(models[i]);
        }
        for (__VN_Model *root : roots)
            VN_graflistAddData(list, root, VN_GRAF_MODEL, 0);
        for (__VN_Model *model : models)
            animate(model);
        ready = true;
    }

    ~AnimatedScene()
    {
        VN_graflistClear(list);
        VN_elemdictDispose(dict, 0);
        for (__VN_Model *root : roots)
            VN_modelDispose(&root, 0);
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
    }

    VN_ElemDict *dict;
    VN_GrafList *list;
    bool ready = false;

  private:
    void animate(__VN_Model *model)
    {
        const int models = VN_cid.id[VN_CHAP_MODELS];
        for (int type : {VN_FCV_MODEL_ROTATION_Z, VN_FCV_MODEL_TRANSLATION_X}) {
            fcurve *fcv = VN_fcurveAllocate(type, model);
            for (int frame : {0, 10, 50})
                VN_fcurveAddKey(fcv, VN_fkeyFrameCreate(frame, float(frame), 0, 0, VN_INTERP_SPLINE));
            VN_edFcvAdd(fcv, VN_elemdictGetElem(dict, models, model->elem), models, model->elem);
            curves.push_back(fcv);
        }
    }

    std::vector<__VN_Model *> roots;
    std::vector<fcurve *> curves;
};
} // namespace

// One frame after the other. The time must not depend on the depth.
static void BM_Frame(benchmark::State &state)
{
    AnimatedScene scene(int(state.range(0)), int(state.range(1)));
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
    ->Args({20000, 1})
    ->Args({20000, 10})
    ->Args({20000, 1000})
    ->Args({100000, 1})
    ->Args({100000, 10})
    ->Unit(benchmark::kMillisecond);

// The order after a relation has changed
static void BM_Sort(benchmark::State &state)
{
    AnimatedScene scene(int(state.range(0)), int(state.range(1)));
    for (auto _ : state) {
        VN_elemdictUpdListSetDirty(scene.dict);
        VN_sceneUpdateTopolist();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_Sort)->Args({20000, 1})->Args({20000, 1000})->Unit(benchmark::kMillisecond);

// One model after the other, as motion blur asks for them: each must cost what it depends on, not what the scene holds.
static void BM_OneModel(benchmark::State &state)
{
    AnimatedScene scene(int(state.range(0)), int(state.range(1)));
    VN_sceneUpdateItems(0, 1, nullptr, 0); // sorts
    const VN_ElemList &models = scene.dict->chapters[VN_cid.id[VN_CHAP_MODELS]];
    int next = 0;
    for (auto _ : state)
        VN_modelUpdate(static_cast<__VN_Model *>(models.elems[next++ % models.nbElems]->data), 0.5f, nullptr);
}
BENCHMARK(BM_OneModel)
    ->Args({1000, 10})
    ->Args({20000, 10})
    ->Args({100000, 10})
    ->Unit(benchmark::kMicrosecond);
