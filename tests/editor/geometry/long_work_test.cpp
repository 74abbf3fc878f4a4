/*
 * Runs long geometry functions again and again and breaks each off with the ESC key at another
 * moment. The clock is replaced by timeGoesOn, which counts the looks at the time in looks and
 * queues ESC when the count reaches escapeAt. The function under test then leaves by
 * vn_WorkStopped, which the loop catches and counts, or it finishes. Each function must have been
 * stopped at least once, or its clean-up was never exercised.
 */
#include "core/system/long_work.h"

#include <gtest/gtest.h>

#include <functional>
#include <utility>

#include "core/construction/model_mesh.h"
#include "core/database/reldata.h"
#include "core/geometry/boolean.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/patch.h"
#include "core/geometry/primitive.h"
#include "core/system/matrix.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"
#include "tests/database/sample_models.h"
#include "tests/editor/dialog_user.h"

static int looks, escapeAt; // counts checks of the clock, as in each loop of long work

static double timeGoesOn()
{
    // Equality rather than >= queues a single ESC for each value of escapeAt.
    if (++looks == escapeAt)
        gl::qenter(gl::ESCKEY, 1);
    return looks;
}

static void dispose(VN_Mesh *mesh)
{
    VN_meshDispose(&mesh);
}

// Interrupted functions must free what they have made, which sanitized builds check.
TEST(LongWork, LosesNothing)
{
    const PresentUser user;
    const irix::Clock former = irix::setClock({timeGoesOn, [](double) {}});
    const vn_MeshPtr ball(VN_meshSphere(1, 6, 8)), other(VN_meshSphere(1.2f, 5, 7));
    VN_Patch *patch = samplePatch();
    const std::pair<const char *, std::function<void()>> works[] = {
        {"patch", [&] { dispose(VN_patchConvertToMesh(nullptr, patch)); }},
        {"bevel",
         [&] { dispose(VN_bevelMesh(ball.get(), nullptr, 0.1f, /*taggedOnly=*/0, VN_BEVEL_BY_DISTANCE)); }},
        {"order", [&] { dispose(VN_orderMesh(ball.get())); }},
        {"cleanup",
         [&] {
             // The cleanup changes its mesh in place, so ball stays whole for the later rounds.
             const vn_MeshPtr copy(VN_meshCopy(ball.get()));
             VN_newMeshCleanup(copy.get(), /*distance=*/0.1f, /*angle=*/0.3f, /*mergeVertices=*/1,
                               /*mergePolygons=*/1, /*neighboursOnly=*/0);
         }},
        {"triangles",
         [&] {
             const vn_MeshPtr copy(VN_meshCopy(ball.get()));
             VN_meshTriangulate(copy.get());
         }},
        {"cells",
         [&] {
             dispose(VN_meshCutPlanes(ball.get(), {-1, -1, -1}, {1, 1, 1}, 2, 2, 2, /*tooMany=*/nullptr));
         }},
        {"boolean",
         [&] {
             VN_BoolSetup setup = {};
             setup.operation = VN_BOOLEAN_UNION;
             VN_matrixCopy(VN_identite, setup.matrix);
             VN_matrixCopy(VN_identite, setup.normalMatrix);
             VN_Mesh *results[2];
             VN_computeBoolean(&setup, ball.get(), other.get(), &results[0], &results[1]);
             dispose(results[0]);
             dispose(results[1]);
         }},
    };
    for (const auto &[name, work] : works) {
        int left = 0;
        for (const int escapes : {1, 2, 3, 10, 30, 100, 300}) {
            // looks is never set back, so the target is relative: with 40 looks so far and escapes
            // 3, ESC comes at look 43.
            escapeAt = looks + escapes;
            const vn_LongWork wholeWork("Working");
            try {
                work();
            } catch (const vn_WorkStopped &) {
                ++left;
            }
            // A work that finished early may leave its ESC in the queue, where it would stop the
            // next round.
            gl::qreset();
        }
        EXPECT_GT(left, 0) << name;
    }
    VN_patchDispose(&patch);
    irix::setClock(former);
}
