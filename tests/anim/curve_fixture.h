/*
 * Gives each curve test a fresh curve in fcv, helpers that add keys to it, and the times and
 * values of its keys as vectors to compare.
 */
#pragma once

#include <gtest/gtest.h>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/settings.h"

// An empty curve for each test
class CurveTest : public testing::Test
{
  protected:
    void SetUp() override
    {
        // The settings are global, so they are saved before the initialisation and put back in
        // TearDown.
        formerSettings = VN_glbAnim;
        VN_animationInfoInit();
        VN_fcurveDirty = VN_cusFcurveDirty = 0;
        reset(VN_FCV_FOG_COLOUR_RED);
    }

    void TearDown() override
    {
        VN_fcurveDispose(&fcv);
        VN_glbAnim = formerSettings;
    }

    void reset(int type)
    {
        // The first call comes from SetUp with fcv still null, which the disposal must accept.
        VN_fcurveDispose(&fcv);
        fcv = VN_fcurveAllocate(type, nullptr);
    }

    int add(float time, float value, int interp)
    {
        return VN_fcurveAddKeyAfter(fcv, vn_newKey(time, value, interp));
    }

    // Frames become seconds at 30 a second.
    int addFrame(float frame, float value) { return add(frame / 30, value, VN_INTERP_SPLINE); }

    std::vector<float> times() const { return numbers(&VN_Fcvkey::time); }
    std::vector<float> values() const { return numbers(&VN_Fcvkey::value); }

    fcurve *fcv = nullptr;

  private:
    std::vector<float> numbers(float VN_Fcvkey::*field) const
    {
        std::vector<float> result;
        for (int i = 0; i < fcv->nbKeys; ++i)
            result.push_back(fcv->keys[i].*field);
        return result;
    }

    VN_AnimSettings formerSettings;
};
