/*
 * Times reading a curve's value in sequence and at scattered times, building a curve key by key,
 * and entering curves into a dictionary and clearing them again. The first three share curveOf,
 * which builds a curve that belongs to no model and that the caller must dispose of. The last one
 * sets up a dictionary of its own in each pass, because the cost of filling and emptying it is
 * part of what it measures.
 */
#include "core/anim/fcurve.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <random>
#include <string>
#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/settings.h"
#include "core/model/model.h"
#include "core/system/thread.h"

// A curve with keys two frames apart, entered in the order of their times or shuffled
static fcurve *curveOf(int count, bool inOrder)
{
    VN_animationInfoInit();
    std::vector<int> frames;
    for (int i = 0; i < count; ++i)
        frames.push_back(2 * i);
    // The fixed seed gives the same shuffled order on each call, so passes can be compared with
    // one another.
    if (!inOrder)
        std::shuffle(frames.begin(), frames.end(), std::mt19937(1));

    fcurve *fcv = VN_fcurveAllocate(VN_FCV_MODEL_SCALING_X, nullptr);
    // The values run through 0 to 16 so that the curve isn't level: frame 36 gets the value 2.
    for (int frame : frames)
        VN_fcurveAddKey(fcv, vn_newFrameKey(frame, float(frame % 17), VN_INTERP_SPLINE));
    return fcv;
}

static void BM_ValueFrameByFrame(benchmark::State &state)
{
    const int count = int(state.range(0));
    fcurve *fcv = curveOf(count, /*inOrder=*/true);
    int frame = 0;
    for (auto _ : state) {
        benchmark::DoNotOptimize(VN_fcurveValue(fcv, VN_frameToSec(frame), VN_READ_ACTIVE_RANGE));
        // Frames run from 0 to 2 * count. With 10 keys the last key is at 18, so frames 19 and 20
        // also read past the end before the sequence starts over.
        frame = frame < 2 * count ? frame + 1 : 0;
    }
    VN_fcurveDispose(&fcv);
}
BENCHMARK(BM_ValueFrameByFrame)->Arg(10)->Arg(10000);

static void BM_ValueAnywhere(benchmark::State &state)
{
    const int count = int(state.range(0));
    fcurve *fcv = curveOf(count, /*inOrder=*/true);
    unsigned number = 1;
    for (auto _ : state) {
        // A linear congruential generator, which relies on unsigned overflow wrapping around. Its
        // low bits repeat after short periods, so the reader below drops eight of them. The shift
        // also keeps the number small enough to be a non-negative int, which leaves the remainder
        // between 0 and 2 * count - 1.
        number = number * 1664525u + 1013904223u;
        benchmark::DoNotOptimize(
            VN_fcurveValue(fcv, VN_frameToSec(int(number >> 8) % (2 * count)), VN_READ_ACTIVE_RANGE));
    }
    VN_fcurveDispose(&fcv);
}
BENCHMARK(BM_ValueAnywhere)->Arg(10)->Arg(10000);

static void BM_KeysEnter(benchmark::State &state)
{
    for (auto _ : state) {
        // The time includes making the list of frames, shuffling it if asked to, and disposing of
        // the curve.
        fcurve *fcv = curveOf(int(state.range(0)), state.range(1));
        VN_fcurveDispose(&fcv);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_KeysEnter)
    ->ArgNames({"keys", "inOrder"})
    ->Args({10000, 1})
    ->Args({10000, 0})
    ->Unit(benchmark::kMillisecond);

// Three curves on each of many models: what loading an animated scene does, and clearing it.
static void BM_CurvesEnterAndLeaveAScene(benchmark::State &state)
{
    const int count = int(state.range(0));
    for (auto _ : state) {
        VN_procData->dictIndex = VN_elemdictAdd();
        VN_ElemDict *dict = VN_elemDicts[VN_procData->dictIndex];
        VN_elemdictLoadChapters(dict, &VN_cid, /*isScene=*/1);
        if (VN_RD.count == 0 &&
            !VN_dbLoadRelationDictionary(dict, &VN_RD, "rsrc/Relations.rsrc", /*report=*/1)) {
            state.SkipWithError("run it where the resources lie");
            return;
        }

        // Sized once and never grown, because the elements keep pointers to these records.
        std::vector<__VN_Model> records(count);
        std::vector<fcurve *> curves;
        for (int i = 0; i < count; ++i) {
            // The chapter starts out empty, so the element entered for m0 has index 0, and so on.
            // The lookup and VN_edFcvAdd below rely on this by passing i.
            VN_DbListNode *node = vn_dbListNodeNamed(nullptr, ("m" + std::to_string(i)).c_str());
            records[i].elem = VN_elemdictAddElem(dict, chapters::models, node, &records[i]);
            for (int type :
                 {VN_FCV_MODEL_TRANSLATION_X, VN_FCV_MODEL_TRANSLATION_Y, VN_FCV_MODEL_TRANSLATION_Z}) {
                curves.push_back(VN_fcurveAllocate(type, nullptr));
                VN_edFcvAdd(curves.back(), VN_elemdictGetElem(dict, chapters::models, i), chapters::models,
                            i);
            }
        }

        // The curves are taken off their elements before they are freed, so that no element refers
        // to a freed curve.
        for (__VN_Model &record : records)
            VN_edFcvDispose(&record, chapters::models, VN_RELGR_TRANSFO, /*first=*/0,
                            VN_REL_MOD_ANIMATION - 1);
        for (fcurve *fcv : curves)
            VN_fcurveDispose(&fcv);
        VN_elemdictDispose(dict, /*keepSelectedNodes=*/0);
    }
    // Three curves per model: 1000 models count as 3000 items.
    state.SetItemsProcessed(state.iterations() * count * 3);
}
BENCHMARK(BM_CurvesEnterAndLeaveAScene)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
