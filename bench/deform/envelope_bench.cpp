// A skin of a million points on a hundred joints

#include <benchmark/benchmark.h>

#include "bench/bench_scene.h"
#include "core/deform/envelope.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/algo_type.h"
#include "core/model/transform.h"
#include "core/system/parallel.h"
#include "samples/shapes.h"

namespace
{
// Times one frame of a skin that follows a chain of joints. LongSkin builds the chain, hangs the
// skin under its first joint and assigns it to the skeleton once. Each timed step then calls bend,
// which sets the angles and updates the states, before VN_envelopCompUpdate computes the skin from
// them.
constexpr int SIDE = 1000, JOINTS = 100;

class LongSkin
{
  public:
    LongSkin()
    {
        root = add(nullptr, VN_MODELTYPE_NULL, VN_ALGO_CHAIN, 0);
        __VN_Model *last = root;
        // Joint i stands at x = i: the first has offset 0, the others 1. The effector ends the
        // last bone at x = 100, the length that JOINTS * x gives the skin.
        for (int i = 0; i < JOINTS; ++i)
            joints.push_back(last = add(last, VN_MODELTYPE_JOINT, VN_ALGO_CHAIN, i ? 1 : 0));
        add(last, VN_MODELTYPE_NULL, VN_ALGO_EFFECTOR, 1);
        skin = VN_modelGetNode(meshOver(SIDE - 1, SIDE - 1, false,
                                        [](double x, double y) { return vector(JOINTS * x, y - 0.5, 0); }),
                               VN_MODELTYPE_MESH, "skin");
        // This comes before bend(0), whose update goes down from root and so reaches the skin too.
        VN_modelCreateParentship(joints[0], skin);
        skin->envRole = VN_ENV_LOCAL;
        bend(0);
        VN_envelopSkelAssign(skin, root, 1000, VN_ASSMTHD_WEIGHTED);
    }
    ~LongSkin() { VN_modelDispose(&root, VN_WITHOUT_BROTHERS); }

    void bend(float angle)
    {
        for (__VN_Model *joint : joints)
            joint->vrot.z = angle;
        VN_modelUpdateSonState(nullptr, root, VN_WITH_SUBTREE);
    }

    __VN_Model *root, *skin;
    std::vector<__VN_Model *> joints;

  private:
    static __VN_Model *add(__VN_Model *father, VN_ModelType type, VN_AlgoType role, float x)
    {
        __VN_Model *model = VN_modelAllocate("bone");
        model->type = type;
        model->role = role;
        model->trans.x = x;
        if (father)
            VN_modelCreateParentship(father, model);
        return model;
    }

    // Both are made before the constructor's body and destroyed after the destructor's, so they
    // outlast the models.
    const BenchScene scene;
    const VN_KeepThreads threads;
};
} // namespace

// Bends the skin and computes its normals. softness: percent of each bone that bends with its neighbour; moves 0: the
// skeleton stands still
static void Envelope(benchmark::State &state)
{
    LongSkin limb;
    for (__VN_Model *joint : limb.joints)
        joint->envInfo->areaLimit = float(state.range(0)) / 100;
    float angle = 0.01f;
    // A first update, untimed: with moves 0, the loop then meets a pose that is already computed.
    limb.bend(angle);
    VN_envelopCompUpdate(limb.skin);
    for (auto _ : state) {
        // The sign flips and the size grows by a ten-thousandth, from 0.01 to -0.010001, so each
        // pose differs from the one before.
        angle = state.range(1) ? -angle * 1.0001f : angle;
        limb.bend(angle);
        VN_envelopCompUpdate(limb.skin);
    }
    state.counters["points"] =
        benchmark::Counter(double(state.iterations()) * SIDE * SIDE, benchmark::Counter::kIsRate);
}
BENCHMARK(Envelope)
    ->ArgNames({"softness", "moves"})
    ->ArgsProduct({{0, 30}, {1}})
    ->Args({30, 0})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);
