// A saved simulation: loaded by another process, it must play and can be simulated again.

#include "core/database/playctrl.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/body.h"
#include "core/kinematics/dynamics/segment.h"
#include "tests/sceneapi/saved_sample.h"

class WreckingBall : public SavedSample
{
  protected:
    WreckingBall() : SavedSample("wrecking_ball") {}

    // Returns the positions of the solids in a frame, by their names.
    std::map<std::string, VN_Vector> placesAt(int frame)
    {
        std::map<std::string, VN_Vector> positions;
        qln_inScene(&scene, [&] {
            VN_sceneFrameUpdate(frame);
            // Nodes without a model and models without phyProps are left out. Positions are stored
            // by name, so of two solids with one name only the later would remain.
            for (const __VN_GrafNode *node = vn_currentGrafList()->first; node; node = node->next)
                if (const __VN_Model *model = vn_modelOf(node); model && model->phyProps)
                    positions[model->name] = model->gtrs;
            return 0;
        });
        return positions;
    }
};

TEST_F(WreckingBall, ALoadedSimulationPlaysAndRunsAgainToTheSameEnd)
{
    // All three frames are read before the simulation is disposed of below, so hit holds the
    // places of the loaded run.
    auto first = placesAt(1), hit = placesAt(22), last = placesAt(120);
    EXPECT_GT(length(first["ball"] - hit["ball"]), 10);
    EXPECT_GT(length(first["block29"] - last["block29"]), 5);
    EXPECT_EQ(first.size(), last.size());
    for (const auto &[name, position] : last)
        EXPECT_GT(position.y, 1) << name << " has sunk into the ground";

    qln_inScene(&scene, [] {
        vn_eachChain([](__VN_GrafNode *, __VN_Model *chain) {
            VN_dynaSimulationDispose(chain, VN_BACK_TO_ANIMATION);
        });
        // The new run may stop at 24 because frame 22 is the only one compared. VN_frameEnd is
        // global, so its old value is put back after the launch.
        const int end = std::exchange(VN_frameEnd, 24);
        vn_simulateSegmentLaunch(/*fromStart=*/1);
        VN_frameEnd = end;
        return 0;
    });
    auto again = placesAt(22);
    // The loop goes over the names of the loaded run: a solid missing from the new run would be
    // compared as standing at the origin.
    for (const auto &[name, position] : hit)
        EXPECT_LT(length(position - again[name]), 0.5f) << name;
}
