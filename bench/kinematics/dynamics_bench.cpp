/*
 * Times the simulation of rigid boxes, and separately the work of linking bodies to each other as
 * obstacles. For the simulation, the floor, the boxes, their constraints and gravity are set up
 * once; each iteration then advances the same boxes by a thirtieth of a second, so their state
 * carries over. The linking benchmark instead starts each iteration with bodies that have no
 * links. In both, the number of links grows with the square of the number of bodies, also where
 * the simulation time must not.
 */
#include "bench/bench_scene.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/dynamic_constraint.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/simulation.h"
#include "core/model/transform.h"
#include "core/system/parallel.h"

namespace
{
// Boxes on a floor, in piles of ten that touch each other, or far apart in the air
class Boxes
{
  public:
    Boxes(int count, bool touching)
    {
        __VN_Model *floor = add(VN_meshGrid(/*cellsX=*/1, /*cellsZ=*/1, 1000, 1000), {});
        for (int i = 0; i < count; ++i) {
            const int pile = i / 10;
            // Ten boxes make a pile and ten piles a row. Box 23 is the fourth of pile 2 and lies
            // at (8, 7, 0). Boxes are 2 high, so a step of 2 makes them touch, while piles 4 apart
            // leave a gap of 2.
            const VN_Vector inPile = {float(4 * (pile % 10)), 1 + 2 * float(i % 10), float(4 * (pile / 10))};
            const VN_Vector apart = {float(10 * i), 1000, 0};
            bodies.push_back(add(VN_meshCube({1, 1, 1}, {-1, -1, -1}), touching ? inPile : apart));
        }
        // A second loop, because each body names all others as obstacles and they must exist by
        // then. With the floor, 1000 bodies get 1000 obstacles each, a million entries in all.
        for (__VN_Model *body : bodies) {
            vn_dynaGiveBodyRecords(body);
            body->chnVars = VN_dynachnvarAllocate(0);
            VN_dynachnSetChnListPtrs(body);
            VN_dynachnGeometryUpdate(body);
            VN_modelKineStateRecordState(body);
            stopBy(body, floor, VN_OBSTACLE_PLANE);
            for (__VN_Model *other : bodies)
                if (other != body)
                    stopBy(body, other, VN_OBSTACLE_BOX);
        }
        VN_Vector down = {1, -910, 1}; // the Y scaling of a gravity is its strength
        gravity = VN_modelAllocate("gravity");
        VN_modelSetScaling(gravity, &down, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        // All bodies refer to the same gravity model, but each has its own constraint entry.
        for (__VN_Model *body : bodies)
            VN_conslistAddConstraint(body,
                                     VN_conslistConstrAllocate(VN_DYNCONS_GRAVITY, /*priority=*/-1, gravity),
                                     /*checkDuplicate=*/0);
        all.push_back(gravity);
    }
    ~Boxes()
    {
        // The loop disposes through a copy of the pointer, so both vectors hold stale pointers
        // until they are destroyed right after.
        for (__VN_Model *model : all)
            VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
    }
    // A copy would dispose of the same models a second time.
    Boxes(const Boxes &) = delete;

    // The simulated models, without floor and gravity. They are owned through the list of all
    // models.
    std::vector<__VN_Model *> bodies;

  private:
    __VN_Model *add(VN_Mesh *mesh, VN_Vector position)
    {
        __VN_Model *model = VN_modelAllocate("box");
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, mesh);
        VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
        VN_modelComputeBounding(model);
        all.push_back(model);
        return model;
    }

    static void stopBy(__VN_Model *body, __VN_Model *obstacle, VN_ObstacleKind kind)
    {
        __VN_DynaConstrInfo *entry =
            VN_conslistConstrAllocate(VN_DYNCONS_OBSTACLE, /*priority=*/-1, obstacle);
        // The kind belongs to the entry, not to the obstacle: the floor is entered as a plane,
        // other bodies as boxes.
        entry->surfContact->obstacleKind = kind;
        VN_conslistAddConstraint(body, entry, /*checkDuplicate=*/0);
    }

    // Owns floor, boxes and gravity; whatever is missing here is not disposed of.
    std::vector<__VN_Model *> all;
    __VN_Model *gravity;
};
} // namespace

// Simulates a frame with all boxes. The time must grow with the contacts, not with the pairs of boxes.
static void BM_Boxes(benchmark::State &state)
{
    const BenchScene scene;
    const Boxes boxes(int(state.range(0)), state.range(1));
    const VN_KeepThreads threads;
    // Costs that arise only in the first call stay out of the measurement.
    vn_simulateTogether(boxes.bodies, 1 / 30.0);
    for (auto _ : state)
        vn_simulateTogether(boxes.bodies, 1 / 30.0);
    // The step count that the first body holds at the end is taken for each iteration, and the
    // total is shown per second.
    state.counters["steps"] = benchmark::Counter(
        double(state.iterations() * boxes.bodies[0]->chnVars->nbStep), benchmark::Counter::kIsRate);
}
BENCHMARK(BM_Boxes)
    ->ArgNames({"bodies", "touching"})
    ->ArgsProduct({{10, 100, 1000}, {0, 1}})
    ->Unit(benchmark::kMillisecond);

// Makes each body an obstacle of all others, as the user's command does
static void BM_LinkBodies(benchmark::State &state)
{
    const BenchScene scene;
    std::vector<__VN_Model *> bodies;
    for (int i = 0; i < state.range(0); ++i) {
        __VN_Model *body = VN_modelGetNode(VN_meshCube({1, 1, 1}, {-1, -1, -1}), VN_MODELTYPE_MESH, nullptr);
        VN_graflistAddData(scene.list, body, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        vn_dynaGiveBodyRecords(body);
        bodies.push_back(body);
    }
    for (auto _ : state) {
        for (__VN_Model *body : bodies)
            for (__VN_Model *other : bodies)
                if (other != body)
                    vn_dynaConstraintLink(body, VN_DYNCONS_OBSTACLE, other, VN_OBSTACLE_BOX);
        state.PauseTiming();
        // The links must go before the next iteration, which would otherwise add to lists that are
        // already full.
        for (__VN_Model *body : bodies)
            VN_conslistDispose(body, VN_EVERY_TYPE, 0);
        state.ResumeTiming();
    }
    // One item is one link: 30 bodies make 870, 1000 bodies 999,000.
    state.SetItemsProcessed(state.iterations() * state.range(0) * (state.range(0) - 1));
}
BENCHMARK(BM_LinkBodies)->Arg(30)->Arg(100)->Arg(300)->Arg(1000)->Unit(benchmark::kMillisecond);
