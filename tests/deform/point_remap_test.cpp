// Records that refer to points by number follow them when the points are renumbered

#include "core/deform/point_remap.h"

#include <gtest/gtest.h>
#include <string.h>

#include <vector>

#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/model/model.h"

namespace
{

// A mesh model without geometry, to which the tests attach their records by hand. TearDown
// disposes of the model, so a test that has already done so must set the pointer to null.
class Renumbered : public testing::Test
{
  protected:
    void SetUp() override { model->type = VN_MODELTYPE_MESH; }
    void TearDown() override { VN_modelDispose(&model, VN_WITHOUT_BROTHERS); }

    // The former array isn't freed, so the cluster must be a new one.
    static void fill(kluster *cluster, const std::vector<int> &points)
    {
        cluster->nbPoints = int(points.size());
        cluster->indexes = static_cast<int32_t *>(malloc(points.size() * sizeof(int32_t)));
        std::copy(points.begin(), points.end(), cluster->indexes);
    }

    kluster *addCluster(const char *name, const std::vector<int> &points)
    {
        kluster *cluster = VN_klusterAddToList(model, strdup(name), /*makesElement=*/0);
        fill(cluster, points);
        return cluster;
    }

    static std::vector<int> pointsOf(const kluster *cluster)
    {
        return {cluster->indexes, cluster->indexes + cluster->nbPoints};
    }

    __VN_Model *model = VN_modelAllocate("hand");
};

TEST_F(Renumbered, ClustersStayInOrderWithTheirKeys)
{
    kluster *moved = addCluster("moved", {2, 5, 9});
    addCluster("gone", {5});
    moved->anim = VN_clusterDataAllocate();
    // Three numbers for each point, in the order of the cluster: 0 to 2 belong to point 2, 3 to 5
    // to point 5, and 6 to 8 to point 9.
    VN_ClusterKey *key = moved->anim->keys = VN_clusterKeyAllocate(3, VN_MODELTYPE_MESH);
    for (int i = 0; i < 9; ++i)
        key->entries[i] = float(i);

    // point 5 is removed, and 9 moves before 2
    int *table = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
    EXPECT_EQ(nullptr, table) << "there is no geometry yet";
    // The table is indexed by the old number and holds the new one, or -1 for a removed point. It
    // needs ten entries because the highest point is 9.
    table = static_cast<int *>(malloc(10 * sizeof(int)));
    for (int i = 0; i < 10; ++i)
        table[i] = i;
    table[2] = 7;
    table[5] = -1;
    table[9] = 1;
    VN_indexModifPropagate(model, &table, /*withClusterElements=*/1);

    // The call takes the table over and clears the caller's pointer, so the test doesn't free it.
    EXPECT_EQ(nullptr, table);
    // Points 2 and 9 became 7 and 1. The cluster is sorted again, and the numbers of the key must
    // be swapped along with the points.
    EXPECT_EQ((std::vector{1, 7}), pointsOf(moved));
    EXPECT_EQ((std::vector{6.0f, 7.0f, 8.0f, 0.0f, 1.0f, 2.0f}),
              (std::vector<float>(key->entries, key->entries + 6)));
    // The other cluster held only point 5. Once empty, it is taken out of the list.
    EXPECT_EQ(nullptr, moved->next);
}

TEST_F(Renumbered, UserDataStaysWithItsPoint)
{
    model->vrtUserKl = VN_klusterAllocate();
    fill(model->vrtUserKl, {0, 3});
    // Entry i belongs to the point at indexes[i], so both arrays must be reordered together.
    model->vrtUserData = static_cast<__VN_UserNode **>(calloc(2, sizeof(__VN_UserNode *)));
    for (int i = 0; i < 2; ++i) {
        model->vrtUserData[i] = static_cast<__VN_UserNode *>(calloc(1, sizeof(__VN_UserNode)));
        model->vrtUserData[i]->tag = strdup(i == 0 ? "first" : "second");
    }

    const int swapped[] = {3, 1, 2, 0}, second[] = {0, -1};
    vn_renumberPoints(model, {swapped, 4}, /*withClusterElements=*/true);
    ASSERT_TRUE(model->vrtUserKl);
    // Points 0 and 3 change places. The sorted numbers look the same as before, and only the tags
    // show that the data went along.
    EXPECT_EQ((std::vector{0, 3}), pointsOf(model->vrtUserKl));
    EXPECT_STREQ("second", model->vrtUserData[0]->tag);
    EXPECT_STREQ("first", model->vrtUserData[1]->tag);

    // Point 3 lies beyond the end of this table of two and is dropped like a point marked with -1.
    // The empty table below removes the rest, and with it the cluster and its data.
    vn_renumberPoints(model, {second, 2}, /*withClusterElements=*/true);
    EXPECT_EQ((std::vector{0}), pointsOf(model->vrtUserKl));
    vn_renumberPoints(model, {nullptr, 0}, /*withClusterElements=*/true);
    EXPECT_EQ(nullptr, model->vrtUserKl);
    EXPECT_EQ(nullptr, model->vrtUserData);
}

// The skin lies below the root of its skeleton. The joint moves three points of the skin.
TEST_F(Renumbered, JointsHoldTheSamePointsOfTheirEnvelope)
{
    __VN_Model *root = VN_modelAllocate("root"), *joint = VN_modelAllocate("joint");
    VN_modelCreateParentship(root, model);
    VN_modelCreateParentship(root, joint);
    model->envRole = VN_ENV_LOCAL;
    root->envRole = VN_ENV_ROOT_LOCAL;
    for (__VN_Model *part : {root, joint})
        part->envInfo = VN_envelopInfoAllocate();
    root->envInfo->level = 0;
    joint->envInfo->level = 1;
    joint->envInfo->lists = VN_envelopListAllocate(model);
    // end points to the link to be filled next, so the list keeps the order 4, 1, 0.
    envvert **end = &joint->envInfo->lists->verts;
    for (int point : {4, 1, 0}) {
        *end = VN_envelopVertAllocate();
        (*end)->vertex = point;
        end = &(*end)->next;
    }

    // The points are stored with the joint, but the renumbering is given the skin. The test stops
    // here if the skeleton can't be found from the skin.
    ASSERT_EQ(root, VN_envelopSkelRoot(model));
    // Point 4 becomes 0, point 1 is removed and point 0 becomes 2, which leaves 0 and 2 in the
    // list.
    const int numbers[] = {2, -1, 1, 3, 0};
    vn_renumberPoints(model, {numbers, 5}, /*withClusterElements=*/true);
    const envvert *first = joint->envInfo->lists->verts;
    EXPECT_EQ(0, first->vertex);
    ASSERT_TRUE(first->next);
    EXPECT_EQ(2, first->next->vertex);
    EXPECT_EQ(nullptr, first->next->next);

    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
    // The skin was disposed of with its root. Without this, TearDown would dispose of it again.
    model = nullptr;
}

} // namespace
