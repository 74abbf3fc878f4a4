/*
 * Checks which curve types VN_fcvBuildList puts into a text list for several kinds of scene
 * objects, and how the entries of clusters are named and looked up again. The fixture makes an
 * empty list on top of an animated scene and disposes of it before that scene goes. Calls append
 * to the list, so a test finds the entries of one call behind those of the calls before it.
 */
#include <string>

#include "core/anim/fcurve_types.h"
#include "core/deform/cluster.h"
#include "core/deform/shape.h"
#include "core/model/graflist.h"
#include "core/system/textlist.h"
#include "tests/anim/animated_scene.h"

namespace
{
struct ParameterList : AnimatedScene {
    void SetUp() override
    {
        AnimatedScene::SetUp();
        parameters = vn_textListOf({});
    }
    void TearDown() override
    {
        VN_textListDispose(&parameters);
        AnimatedScene::TearDown();
    }
    std::string text(int entry) const { return parameters->entries[entry].text; }
    VN_Textlist *parameters = nullptr;
};
} // namespace

TEST_F(ParameterList, HasWhatAllObjectsOfAKindHave)
{
    const struct {
        VN_GrafType kind;
        int count, first, last;
    } cases[] = {{VN_GRAF_MODEL, 14, VN_FCV_MODEL_TRANSLATION_X, VN_FCV_BRANCH_MATTE},
                 {VN_GRAF_CAMERA, 32, VN_FCV_CAMERA_POSITION_X, VN_FCV_PLANE_ACTIVE},
                 {VN_GRAF_SPOT, 23, VN_FCV_LIGHT_POSITION_X, VN_FCV_AREA_SCALING_Z},
                 {VN_GRAF_POINT, 17, VN_FCV_LIGHT_POSITION_X, VN_FCV_AREA_SCALING_Z},
                 {VN_GRAF_INFINITE, 9, VN_FCV_LIGHT_POSITION_X, VN_FCV_LIGHT_UMBRA},
                 {VN_GRAF_SUN, 4, VN_FCV_LIGHT_COLOUR_RED, VN_FCV_LIGHT_UMBRA},
                 {VN_GRAF_WAVE, 10, VN_FCV_WAVE_TRANSLATION_X, VN_FCV_WAVE_PATH},
                 {VN_GRAF_MATERIAL, 15, VN_FCV_MATERIAL_AMBIENT_RED, VN_FCV_MATERIAL_BLUR_DECAY},
                 {VN_GRAF_TEXTURE2D, 22, VN_FCV_TEXTURE2D_U_SCALE, VN_FCV_TEXTURE2D_SUPPORT_TRANSLATION_Z},
                 {VN_GRAF_TEXTURE3D, 43, VN_FCV_TEXTURE3D_FREQUENCY, VN_FCV_TEXTURE3D_TRANSLATION_Z}};
    int before = 0;
    for (const auto &each : cases) {
        // With 14 entries for models, those of the camera start at 14 and end at 45.
        VN_fcvBuildList(each.kind, nullptr, parameters);
        ASSERT_EQ(parameters->count - before, each.count) << each.kind;
        EXPECT_EQ(parameters->entries[before].value, each.first) << each.kind;
        EXPECT_EQ(parameters->entries[parameters->count - 1].value, each.last) << each.kind;
        before = parameters->count;
    }
    VN_fcvBuildList(VN_GRAF_SELECTION, nullptr, parameters);
    EXPECT_EQ(parameters->count, before);
}

TEST_F(ParameterList, TellsTheKeysOfClustersApart)
{
    char name[] = "a cluster with a long name", other[] = "tip";
    VN_ClusterData
        weighted = {.active = 1, .curKey = nullptr, .kind = VN_SHAPES_WEIGHTED, .nbKeys = 2, .keys = nullptr},
        clusterData = {
            .active = 1, .curKey = nullptr, .kind = VN_SHAPES_LINEAR, .nbKeys = 2, .keys = nullptr};
    kluster second = {other, 0, nullptr, 0, &clusterData, nullptr, 0},
            first = {name, 0, nullptr, 0, &weighted, &second, 0};
    __VN_Model *model = addModel("hand");
    model->klusters = &first;
    VN_fcvBuildList(VN_GRAF_MODEL, model, parameters);
    // The clusters live on the stack, so the model lets go of them before the scene is torn down.
    // The lookups below have to work without the model's chain.
    model->klusters = nullptr;

    // The weighted cluster gets one entry for each of its two keys, the linear one a single
    // interpolation entry: 2 + 1 behind the 14 of the model.
    ASSERT_EQ(parameters->count, 14 + 3);
    const std::string weights = VN_fcvGetNameFromType(VN_FCV_CLUSTER_WEIGHTS);
    // The entry shows the first 18 characters of the name and the index of the key, while the
    // lookup returns the full name.
    EXPECT_EQ(text(15), weights + "_a cluster with a l_1");
    EXPECT_EQ(text(16), std::string(VN_fcvGetNameFromType(VN_FCV_CLUSTER_INTERPOLATION)) + "_tip");
    // An entry that stands for no single key has index -1; entry 0 has no cluster either.
    const struct {
        int entry;
        const char *name;
        int index;
    } cases[] = {{0, nullptr, -1}, {14, name, 0}, {15, name, 1}, {16, other, -1}};
    for (const auto &each : cases) {
        const char *cluster;
        int index;
        VN_fcvAccessListInfo(parameters, each.entry, &cluster, &index);
        EXPECT_EQ(index, each.index);
        EXPECT_STREQ(cluster, each.name);
    }
}
