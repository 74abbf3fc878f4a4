/*
 * Hangs a model on a spline by hand, moves a key of the spline and checks what is marked and what
 * is dropped. It works in a graflist of its own, and puts the former index back at the end.
 */
#include "core/construction/curve_users.h"

#include <gtest/gtest.h>

#include "core/deform/fitting.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/thread.h"
#include "tests/geometry/sample_spline.h"

TEST(SplineTouch, ReachesTheModelsThatHangOnTheCurve)
{
    const int current = VN_procData->grafIndex;
    VN_procData->grafIndex = VN_grafListAdd();
    VN_GrafList *list = &VN_grafLists[VN_procData->grafIndex];

    __VN_Model *path = VN_modelAllocate(nullptr), *bent = VN_modelAllocate(nullptr);
    SplinePtr spline = makeBezier();
    VN_modelAddDefinition(path, VN_MODELTYPE_SPLINE, spline.get());
    VN_graflistAddData(list, path, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_graflistAddData(list, bent, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_SplFitting fitting = {};
    fitting.curve = path;
    vn_splineUpdateFrenet(spline.get(), &fitting.frames);
    bent->branchSplFit = &fitting;
    // Notes the dependent model on the curve, so that a change of the spline can reach its
    // fitting.
    vn_curveNoteBent(path, bent);
    path->changed = bent->changed = 0;

    VN_splineChangePoint(spline.get(), 1, &VN_origin);
    EXPECT_EQ(path->changed, uint32_t(VN_CHANGED_GEOMETRY));
    EXPECT_EQ(bent->changed, 0u);
    // Cached frames and lengths belong to the old shape, so they must go.
    EXPECT_EQ(fitting.frames, nullptr);
    EXPECT_EQ(spline->lengths, nullptr);

    // The fitting lives on the stack, so it is detached before the model is disposed of.
    bent->branchSplFit = nullptr;
    VN_graflistClear(list);
    VN_procData->grafIndex = current;
    spline.release(); // the model owns it
    VN_modelDispose(&path, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&bent, VN_WITHOUT_BROTHERS);
}
