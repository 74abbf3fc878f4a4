/*
 * Times the inverse kinematics of joint chains, first by calling the solver directly and then
 * through animated frames of a whole scene. Both benchmarks get their chains from the same helper,
 * which bends them before the clock starts. The first moves a goal round the root and solves for
 * each position, so that a solution is the start of the next one. The second lists many chains in
 * a scene, animates their effectors and leaves the timing to the scene. The scaling method is a
 * global that the first benchmark changes and has to put back.
 */
#include <cmath>
#include <memory>
#include <vector>

#include "bench/bench_scene.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/sceneelem.h"
#include "core/system/alloc.h"
#include "core/system/manipulation.h"
#include "core/system/scaling_method.h"
#include "tests/kinematics/chain_fixture.h"

static std::unique_ptr<Chain> bentChain(int nbJoints, bool spatial)
{
    auto chain = std::make_unique<Chain>(std::vector<float>(size_t(nbJoints), 1.0f), spatial);
    chain->bend(std::vector<VN_Vector>(size_t(nbJoints), {0, 0, 0.2f}));
    return chain;
}

// Solves a chain again and again for a goal that circles. sheared: the first joint shears the rest, by classic scaling
static void BM_Solve(benchmark::State &state)
{
    const auto nbJoints = int(state.range(0));
    const auto chain = bentChain(nbJoints, state.range(1));
    if (state.range(2)) {
        VN_glbManip.scalingMethod = VN_SCALING_CLASSICAL;
        chain->joint(0)->scal.y = 1.5f;
    }
    float angle = 0;
    for (auto _ : state) {
        angle += 0.1f;
        // The goal swings between 0.4 and 0.8 of the chain's length, for 10 joints between 4 and
        // 8, so an unsheared chain of several joints can reach it.
        const float distance = float(nbJoints) * (0.6f + 0.2f * std::sin(0.37f * angle));
        chain->reach({distance * std::cos(angle), distance * std::sin(angle), 0.1f * distance});
    }
    // Later benchmarks run in the same process and would otherwise inherit classic scaling.
    VN_glbManip.scalingMethod = VN_SCALING_DEFAULT;
}
// The two products add up: 6 x 2 runs without shear and 3 x 2 with it, 18 in all.
BENCHMARK(BM_Solve)
    ->ArgNames({"joints", "spatial", "sheared"})
    ->ArgsProduct({{1, 2, 3, 10, 30, 100}, {0, 1}, {0}})
    ->ArgsProduct({{3, 10, 100}, {0, 1}, {1}});

// Limits the rotation of every other joint to 0.1 to 0.4 radians.
static void limitJoints(const Chain &chain)
{
    for (size_t i = 1; i < chain.count(); i += 2) {
        // The memory is zeroed, so the limits of the other two axes stay inactive.
        auto *limits = static_cast<VN_RelRotLimData *>(VN_calloc(1, sizeof(VN_RelRotLimData)));
        limits->minActive[2] = limits->maxActive[2] = 1;
        // The range includes the bend of 0.2 that each joint starts with.
        limits->minLimitRad[2] = 0.1f;
        limits->maxLimitRad[2] = 0.4f;
        VN_edElementSetConstraint(chain.joint(i), VN_GRAF_SUBMODEL, chain.joint(i), VN_GRAF_SUBMODEL,
                                  VN_REL_ROTATION_LIMIT, limits);
    }
}

// The time must be proportional to the total number of joints.
static void BM_Frame(benchmark::State &state)
{
    const auto nbJoints = int(state.range(1));
    std::vector<std::unique_ptr<Chain>> chains;
    // Declared after the chains, so that the scene ends while the models in its list still exist.
    BenchScene scene;
    for (int i = 0; i < state.range(0); ++i) {
        chains.push_back(bentChain(nbJoints, state.range(2)));
        VN_graflistAddData(scene.list, chains.back()->root(), VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    }
    for (const auto &chain : chains) {
        const auto length = float(nbJoints);
        // With 10 joints the effector goes from (8, 1) to (1, 8), which is 8.06 from the root at
        // both ends and within the chain's length of 10.
        scene.animate(chain->effector(), VN_FCV_MODEL_TRANSLATION_X,
                      {{0, 0.8f * length}, {50, 0.1f * length}});
        scene.animate(chain->effector(), VN_FCV_MODEL_TRANSLATION_Y,
                      {{0, 0.1f * length}, {50, 0.8f * length}});
    }
    if (state.range(3))
        for (const auto &chain : chains)
            limitJoints(*chain);
    scene.timeFrames(state, state.range(0));
}
BENCHMARK(BM_Frame)
    ->ArgNames({"chains", "joints", "spatial", "limited"})
    ->Args({1000, 10, 0, 0})
    ->Args({1000, 10, 1, 0})
    ->Args({4000, 10, 0, 0})
    ->Args({1000, 40, 0, 0})
    ->Args({1000, 10, 0, 1})
    ->Args({1000, 10, 1, 1})
    ->Unit(benchmark::kMillisecond);
