#pragma once

#include <gtest/gtest.h>
#include <iterator>
#include <string>

#include "core/database/elemdict.h"
#include "core/model/current_scene.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "sceneapi/element.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/types.h"

// The running system with its own scene and a second one. Collects the errors that are reported. All checks of handles
// are on, and must let good ones pass.
class Scenes : public testing::Test
{
  protected:
    static void SetUpTestSuite()
    {
        VN_tellsProgress = 0;
        ASSERT_EQ(0, QLN_InitInternal("rsrc", /*loadDatabases=*/0, "SDKv1.70.2"));
        // The second scene gets a number that no chapter has, so that functions which exchange the two are found out.
        while (VN_nbElemDicts <= int(std::size(VN_cid.id)))
            VN_elemdictRemove(VN_elemdictAdd());
    }

    void SetUp() override
    {
        ASSERT_EQ(0, QLN_sceneReset());
        ASSERT_EQ(0, QLN_sceneGetCurrent(&own));
        ASSERT_EQ(0, QLN_sceneCreate(&other));

        qln_verifyFlagSet(-1);
        said().clear();
        VN_errorSetHandler(
            [](int code, int, const char *text) { said() += std::to_string(code) + " " + text + "|"; });
        VN_errorSetOutputMode(VN_OUTPUT_HANDLER);
    }

    void TearDown() override
    {
        VN_errorSetOutputMode(VN_OUTPUT_STDOUT);
        qln_verifyFlagClear(-1);
        EXPECT_EQ(0, QLN_sceneReset());
        if (other.dictIndex >= 0)
            QLN_sceneDestroy(&other);
    }

    // The errors that were reported since the last clear(), each as "number message|"
    static std::string &said()
    {
        static std::string text;
        return text;
    }

    static bool isCurrent(const QLN_Scene &scene)
    {
        return VN_procData->dictIndex == scene.dictIndex && VN_procData->grafIndex == scene.grafIndex;
    }

    // Adds a hierarchy to a scene. Its names are kept, while new ones would normally be numbered.
    static void add(const QLN_Scene &scene, __VN_Model *root)
    {
        const TemporaryValue keepNames(VN_uniqueNameFlag, 0);
        qln_inScene(&scene, [=] {
            VN_graflistAddData(vn_currentGrafList(), root, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
            return 0;
        });
    }

    QLN_Scene own, other; // the current scene, and one that isn't current
};
