/*
 * Checks the reader of ASCII cluster files: each text is written to a temporary file, read into a
 * mesh with one cluster, and judged by the keys and messages that result. The fixture's read()
 * joins these steps and leaves what went to stderr in `said`, which the next call replaces. Model
 * and cluster are members linked by hand, so the tests see the reader's effect directly in
 * `cluster.anim`.
 */
#include <fstream>
#include <gtest/gtest.h>
#include <string>

#include "core/deform/cluster.h"
#include "core/model/model.h"
#include "core/model/model_types.h"

namespace
{

// A mesh with a cluster of two points. The cluster has no animation yet.
struct ClusterText : testing::Test {
    void SetUp() override
    {
        model.type = VN_MODELTYPE_MESH;
        model.klusters = &cluster;
        cluster.name = name;
        cluster.nbPoints = 2;
    }
    void TearDown() override
    {
        VN_clusterDataDispose(&cluster.anim);
        VN_clusterDispose(&model.clusterAnim);
    }

    bool read(const std::string &text)
    {
        // The reader gets the path without `.cls` and has to add the extension itself.
        const std::string path = testing::TempDir() + "clusters";
        // The unnamed stream closes the file at the end of this statement, before it is read.
        std::ofstream(path + ".cls") << text;
        testing::internal::CaptureStderr();
        const int result = VN_oclusterAsciiRead(path.c_str(), &model);
        said = testing::internal::GetCapturedStderr();
        return result;
    }

    __VN_Model model = {};
    kluster cluster = {};
    char name[5] = "hand";
    std::string said;
};

TEST_F(ClusterText, KeysGoToTheClusterOfTheirName)
{
    EXPECT_TRUE(read("CLUS 1.0 Cluster_node name hand numCVs 2 numKeys 2 indexes 5 7\n"
                     "Cluster_key 1 2 3\n4 5 6 Cluster_key -1 -2 -3 -4 -5 -6.5 End\n"
                     "Cluster_node name foot numCVs 1 Cluster_key 9 9 9 End"));
    EXPECT_EQ("", said);
    ASSERT_TRUE(cluster.anim && cluster.anim->nbKeys == 2 && model.clusterAnim && model.clusterAnim->active);
    EXPECT_EQ(cluster.anim->keys, cluster.anim->curKey);
    // Two points take six numbers per key, so entry 5 is the last.
    EXPECT_EQ(6.0f, cluster.anim->keys->entries[5]);
    EXPECT_EQ(-6.5f, cluster.anim->keys->next->entries[5]);
}

TEST_F(ClusterText, WhatDoesntFitLeavesTheClusterAsItWas)
{
    ASSERT_TRUE(read("CLUS 1 Cluster_node name hand Cluster_key 1 2 3 4 5 6 End"));
    const VN_ClusterData *before = cluster.anim;
    ASSERT_TRUE(before && before->nbKeys == 1);

    // None of these gives two points their six numbers; the call still succeeds, and only stderr
    // tells.
    for (const char *keys : {"numCVs 1 Cluster_key 1 2 3 End", "numCVs 2000000000 Cluster_key 1 2 3 End",
                             "numCVs -3 Cluster_key End", "Cluster_key 1 2 3 End", "Cluster_key 1 2"}) {
        EXPECT_TRUE(read(std::string("CLUS 1 Cluster_node name hand ") + keys)) << keys;
        EXPECT_EQ(before, cluster.anim) << keys;
        EXPECT_NE("", said) << keys;
    }
    EXPECT_FALSE(read("MESH 1 Cluster_node"));
    EXPECT_NE(std::string::npos, said.find("is not a cluster file"));
    EXPECT_EQ(0, VN_oclusterAsciiRead("/nowhere/clusters", &model));
}

} // namespace
