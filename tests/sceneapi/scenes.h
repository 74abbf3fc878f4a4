#pragma once

#include <gtest/gtest.h>

#include <string>

#include "core/system/errors.h"
#include "core/system/thread.h"
#include "sceneapi/scene.h"

// The running system with its own scene and a second one, and what it reports meanwhile.
class Scenes : public testing::Test
{
  protected:
    static void SetUpTestSuite() { ASSERT_EQ(0, QLN_InitInternal("rsrc", 0, "SDKv1.70.2")); }

    void SetUp() override
    {
        ASSERT_EQ(0, QLN_sceneReset());
        ASSERT_EQ(0, QLN_sceneGetCurrent(&own));
        ASSERT_EQ(0, QLN_sceneCreate(&other));

        said().clear();
        VN_errorSetHandler(
            [](int code, int, const char *text) { said() += std::to_string(code) + " " + text + "|"; });
        VN_errorSetOutputMode(VN_OUTPUT_HANDLER);
    }

    void TearDown() override
    {
        VN_errorSetOutputMode(VN_OUTPUT_STDOUT);
        EXPECT_EQ(0, QLN_sceneReset());
        if (other.dictIndex >= 0)
            QLN_sceneDestroy(&other);
    }

    static std::string &said()
    {
        static std::string text;
        return text;
    }

    static bool isCurrent(const QLN_Scene &scene)
    {
        return VN_procData->dictIndex == scene.dictIndex && VN_procData->grafIndex == scene.grafIndex;
    }

    QLN_Scene own, other;
};
