#pragma once

#include <benchmark/benchmark.h>
#include <initializer_list>
#include <utility>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"

// The current scene of a benchmark's thread. Code that adds models frees them after the scene is gone.
class BenchScene
{
  public:
    BenchScene()
    {
        VN_animationInfoInit();
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_procData->grafIndex = VN_grafListAdd();
        dict = VN_elemDicts[VN_procData->dictIndex];
        list = &VN_grafLists[VN_procData->grafIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        ready =
            VN_RD.count > 0 || VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1);
    }
    ~BenchScene()
    {
        VN_graflistClear(list);
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
    }
    BenchScene(const BenchScene &) = delete;

    // Adds a curve with these keys, each a frame and a value
    void animate(__VN_Model *model, VN_FcurveType type, std::initializer_list<std::pair<int, float>> keys)
    {
        fcurve *fcv = VN_fcurveAllocate(type, model);
        for (const auto &[frame, value] : keys)
            VN_fcurveAddKey(fcv, vn_newFrameKey(frame, value, VN_INTERP_SPLINE));
        VN_edFcvAdd(fcv, VN_elemdictGetElem(dict, chapters::models, model->elem), chapters::models,
                    model->elem);
        curves.push_back(fcv);
    }

    // Measures updates of successive frames, each of which counts as `items` items
    void timeFrames(benchmark::State &state, int64_t items) const
    {
        if (!ready) {
            state.SkipWithError("run it where the resources lie");
            return;
        }

        VN_sceneUpdateItems(/*time=*/0); // sorts the update list, so that the first frame doesn't pay for it
        int frame = 0;
        for (auto _ : state)
            VN_sceneUpdateItems(VN_frameToSec(frame++ % 50));
        state.SetItemsProcessed(state.iterations() * items);
    }

    VN_ElemDict *dict;
    VN_GrafList *list;
    bool ready; // false: the resources weren't found

  private:
    std::vector<fcurve *> curves;
};
