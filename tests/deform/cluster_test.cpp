// Clusters move their points

#include "core/deform/cluster.h"

#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/deform/shape.h"
#include "core/model/control_points.h"
#include "core/model/transform.h"
#include "tests/deform/moving_geometry.h"

// Tests build a model, make clusters from tagged points, add keys, evaluate the scene with at()
// and measure with movedBy() how far points went. Keys go to the active cluster, which is the one
// added last, so a cluster is keyed before the next one is added.
class Clusters : public AnimatedScene
{
  protected:
    void TearDown() override
    {
        // addKey() changes this global, which would otherwise carry over into later tests.
        VN_frameCurrent = formerFrame;
        for (__VN_Model *model : models)
            VN_klusterDisposeAll(model); // also frees their curves
        AnimatedScene::TearDown();
    }

    static void at(float time) { VN_sceneUpdateItems(time); }

    __VN_Model *addGeometry(Kind kind, void *geometry)
    {
        __VN_Model *model = addModel("model");
        VN_modelAddDefinition(model, typeOf(kind), geometry);
        return model;
    }
    __VN_Model *addGeometry(Kind kind) { return addGeometry(kind, newGeometry(kind)); }

    // `points` must be sorted, because it is searched by bisection. Points that are not in it lose
    // their tag.
    static void tag(__VN_Model *model, const std::vector<int> &points)
    {
        for (int i = 0; i < vn_nbControlPoints(model->data[0], model->type); ++i) {
            vn_PointRun run;
            // The search gets a copy, which it can turn into an index within the run; `i` stays
            // the number within the whole geometry.
            int index = i;
            vn_findPointRun(model->data[0], model->type, &index, &run);
            vn_setTagged(run, index, std::binary_search(points.begin(), points.end(), i));
        }
    }

    static kluster *addCluster(__VN_Model *model, const char *name, const std::vector<int> &points)
    {
        kluster *cluster = VN_klusterAddToList(model, strdup(name), /*makesElement=*/1);
        tag(model, points);
        EXPECT_EQ(1, vn_klusterSetFromTagged(model, cluster));
        return cluster;
    }

    // Makes a key while the whole geometry is moved along X, and then moves the geometry back.
    static int addKey(Kind kind, __VN_Model *model, int frame, float x)
    {
        // The key is taken from data[0], so a moved copy is put there for the moment. The original
        // is back before the copy is disposed, and so the model is never left with freed geometry.
        void *original = model->data[0], *moved = movedCopy(kind, original, x);
        model->data[0] = moved;
        VN_frameCurrent = frame;
        const int number = vn_clusterAddKey(model);
        model->data[0] = original;
        // Renews `orgdef` from the unmoved geometry, since movedBy() measures from there.
        VN_modelCopyOrgDef(model, original);
        vn_geometryKind(typeOf(kind))->dispose(moved);
        return number;
    }

    // Gives the curve that blends the keys a constant value.
    static void holdBlend(kluster *cluster, float value)
    {
        fcurve *fcv = VN_edFindFcv(vn_elementOf(cluster), VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION);
        // The keys that addKey() caused would bend the curve; with a single key left it has the
        // same value at any time.
        VN_fcurveRemoveAllKeys(fcv);
        fill(fcv, {{0, value}});
    }

    // The distance along X between the deformed point and the same point in the undeformed
    // `orgdef`.
    static float movedBy(Kind kind, __VN_Model *model, int point)
    {
        return pointOf(kind, model->data[0], point).x - pointOf(kind, model->orgdef, point).x;
    }

    static std::vector<int> pointsOf(const kluster *cluster)
    {
        // Two pointers in braces choose the vector's range constructor, so this copies the
        // indexes.
        return {cluster->indexes, cluster->indexes + cluster->nbPoints};
    }

    const int formerFrame = VN_frameCurrent;
};

TEST_F(Clusters, TheirPointsGoFromKeyToKeyInEveryKindOfGeometry)
{
    for (int i = 0; i < KINDS; ++i) {
        const Kind kind = Kind(i);
        __VN_Model *model = addGeometry(kind);
        kluster *cluster = addCluster(model, "tip", {1, 3});
        ASSERT_EQ(0, addKey(kind, model, 1, 0)) << i;
        EXPECT_EQ(1, addKey(kind, model, 11, 8)) << i;
        // A quarter of the way from the key at 0 to the key at 8 is 0 + 0.25 * 8 = 2, for points 1
        // and 3 only.
        holdBlend(cluster, 0.25f);
        at(0);
        const float expected[] = {0, 2, 0, 2, 0};
        for (int point = 0; point < 5; ++point)
            EXPECT_NEAR(expected[point], movedBy(kind, model, point), 1e-4) << i << ", point " << point;
    }
}

TEST_F(Clusters, PointsOfSeveralGoToTheMeanOrAddUp)
{
    __VN_Model *model = addGeometry(MESH);
    kluster *one = addCluster(model, "one", {0, 1});
    addKey(MESH, model, 1, 4);
    kluster *two = addCluster(model, "two", {1, 2});
    addKey(MESH, model, 1, 10);

    const auto expect = [&](std::vector<float> positions, const char *why) {
        at(0);
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR(positions[i], movedBy(MESH, model, i), 1e-5) << why << ", point " << i;
    };
    // Point 1 is in both clusters and goes to (4 + 10) / 2 = 7. Points 0 and 2 follow their only
    // cluster, and point 3 has none.
    expect({4, 7, 10, 0}, "mean");
    model->clusterAnim->mode = VN_CLUSTERS_DISPLACE;
    expect({4, 14, 10, 0}, "sum");
    // Evaluating again must not add 14 to the 14 already there: displacements start from the
    // undeformed points.
    expect({4, 14, 10, 0}, "sum, a second time");
    two->anim->active = 0;
    model->clusterAnim->mode = VN_CLUSTERS_MEAN;
    // Point 1 now follows `one` alone. Point 2 has no active cluster left and stays at 10, where
    // it was, instead of going back to 0.
    expect({4, 4, 10, 0}, "one is switched off");
    one->anim->active = 0;
    expect({4, 4, 10, 0}, "both are");
}

TEST_F(Clusters, LargeMeshesAreMovedInPieces)
{
    const int count = 30000;
    __VN_Model *model = addGeometry(MESH, newMesh(count));
    std::vector<int> points;
    // Takes 0, 1, 4, 7 and so on up to 997, 1000, 1001, 1004: mostly single points with gaps of
    // two, but a pair of neighbours at each thousand.
    for (int i = 0; i < count; i += i % 1000 == 0 ? 1 : 3)
        points.push_back(i);
    // The last one, 29997, becomes 29999. This covers the final vertex and keeps the list sorted.
    points.back() = count - 1;
    addCluster(model, "many", points);
    addKey(MESH, model, 1, 1);
    at(0);
    for (int i = 0; i < count; ++i)
        ASSERT_EQ(std::binary_search(points.begin(), points.end(), i), movedBy(MESH, model, i) == 1) << i;
}

TEST_F(Clusters, WeightsMixTheirKeys)
{
    __VN_Model *model = addGeometry(SPLINE);
    kluster *cluster = addCluster(model, "tip", {2});
    for (int i = 0; i < 3; ++i)
        addKey(SPLINE, model, 1 + 10 * i, float(i));
    cluster->anim->kind = VN_SHAPES_WEIGHTED;
    // The keys hold 0, 1 and 2 at frames 1, 11 and 21. Frame 6 lies halfway between the first two,
    // which gives 0.5.
    for (int frame : {1, 6, 11, 21}) {
        at(VN_frameToSec(frame));
        EXPECT_NEAR((frame - 1) / 10.0, movedBy(SPLINE, model, 2), 1e-4) << frame;
    }
}

TEST_F(Clusters, KeysComeAndGoWithTheirCurves)
{
    __VN_Model *model = addGeometry(SPLINE);
    kluster *cluster = addCluster(model, "tip", {2});
    // The number returned is the key's place in order of frames, not of creation: frame 5 comes in
    // front as 0, and 15 then lands between 10 and 20 as 2.
    EXPECT_EQ(0, addKey(SPLINE, model, 10, 1));
    EXPECT_EQ(1, addKey(SPLINE, model, 20, 2));
    EXPECT_EQ(0, addKey(SPLINE, model, 5, 3));
    EXPECT_EQ(2, addKey(SPLINE, model, 15, 4));
    EXPECT_EQ(4, cluster->anim->nbKeys);

    const float first = pointOf(SPLINE, model->data[0], 2).x;
    const auto shown = [&] { return pointOf(SPLINE, model->data[0], 2).x - first; };
    // In order of frames the keys now hold 3, 1, 4 and 2. The one just made, number 2, is current,
    // so the next is 3, and after that it wraps round to 0.
    EXPECT_EQ(3, vn_clusterNextKey(model));
    EXPECT_FLOAT_EQ(2, shown());
    EXPECT_EQ(0, vn_clusterNextKey(model));
    EXPECT_FLOAT_EQ(3, shown());
    EXPECT_EQ(0, vn_clusterDeleteKey(model));
    // Without the key of frame 5 three are left, numbered 0 to 2. Going back from 0 wraps to the
    // last, which still holds 2.
    EXPECT_EQ(2, vn_clusterPreviousKey(model));
    EXPECT_FLOAT_EQ(2, shown());

    // The curves must go with the last key, and deleting when there is none gives -1.
    for (int i = 0; i < 3; ++i)
        EXPECT_LE(0, vn_clusterDeleteKey(model));
    EXPECT_EQ(-1, vn_clusterDeleteKey(model));
    EXPECT_EQ(nullptr, VN_edFindRangeFcv(vn_elementOf(cluster), VN_RELGR_GEOM, VN_ATTR_CLUSTER_INTERPOLATION,
                                         VN_ATTR_CLUSTER_WEIGHTS));
}

TEST_F(Clusters, KeysFollowWhenTheClusterGetsOtherPoints)
{
    __VN_Model *model = addGeometry(MESH);
    kluster *cluster = addCluster(model, "tip", {1, 3, 5});
    addKey(MESH, model, 1, 7);
    // Only point 3 is in both the old and the new set, so it alone keeps its displacement of 7;
    // points 0 and 6 start with none.
    tag(model, {0, 3, 6});
    EXPECT_EQ(1, vn_klusterSetFromTagged(model, cluster));
    EXPECT_EQ((std::vector{0, 3, 6}), pointsOf(cluster));
    at(0);
    EXPECT_EQ(0, movedBy(MESH, model, 0));
    EXPECT_EQ(7, movedBy(MESH, model, 3));
    EXPECT_EQ(0, movedBy(MESH, model, 6));

    // With nothing tagged the call is refused, and the cluster keeps its three points.
    tag(model, {});
    EXPECT_EQ(0, vn_klusterSetFromTagged(model, cluster));
    EXPECT_EQ(3, cluster->nbPoints);
}

TEST_F(Clusters, OneIsActiveAndItsPointsAreTagged)
{
    __VN_Model *model = addGeometry(SPLINE_FACE);
    kluster *one = addCluster(model, "one", {0, 4}), *two = addCluster(model, "two", {2});
    EXPECT_EQ(two, VN_klusterGetActive(model));
    // The state holds two things at once. Activating another cluster must change only the active
    // part and keep the mark to delete the animation.
    two->state = VN_CLUSTERSTATE_ACTIVE_DELETE_ANIM;
    VN_klusterActivate(model, one, /*tag=*/1, /*saveHistory=*/0);
    EXPECT_EQ(VN_CLUSTERSTATE_ACTIVE, one->state);
    EXPECT_EQ(VN_CLUSTERSTATE_INACTIVE_DELETE_ANIM, two->state);
    vn_PointRun run;
    vn_pointRun(model->data[0], model->type, 0, &run);
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(i == 0 || i == 4, vn_isTagged(run, i)) << i;

    EXPECT_EQ(1, VN_klusterCountVertexRef(model, 4, /*constrainedOnly=*/0));
    EXPECT_EQ(0, VN_klusterCountVertexRef(model, 4, /*constrainedOnly=*/1));
    EXPECT_EQ(4, VN_klusterGetTrueIndex(model, one, 1));

    // Disposing removes `one` from the list, while `two` only loses its animation and with it the
    // mark.
    one->state = VN_CLUSTERSTATE_DELETE;
    VN_klusterDisposeFlagged(model);
    EXPECT_EQ(two, model->klusters);
    EXPECT_EQ(VN_CLUSTERSTATE_INACTIVE, two->state);
}

TEST_F(Clusters, TheyHoldAModelAndFollowOne)
{
    __VN_Model *model = addGeometry(MESH), *held = addModel("held"), *handle = addModel("handle");
    const int cluster = vn_elementOf(addCluster(model, "tip", {0, 2}))->index;
    relate(held, model, VN_REL_CLUSTER_CONSTRAINT);
    relate(VN_CHAP_MODELS, vn_elementOf(held)->index, VN_CHAP_CLUSTERS, cluster, VN_REL_CLUSTER_CONSTRAINT,
           3);
    at(0);
    EXPECT_FLOAT_EQ(1, held->gtrs.x);

    auto *data = static_cast<VN_ClusCtrData *>(calloc(1, sizeof(VN_ClusCtrData)));
    // The data is set while the handle is still at its first place, so that only its later move of
    // 6 along Y reaches the cluster's points 0 and 2.
    VN_klusterCnsSetData(model, handle, data);
    relate(VN_CHAP_MODELS, vn_elementOf(model)->index, VN_CHAP_MODELS, vn_elementOf(handle)->index,
           VN_REL_CLUSTER_CENTRE_MATRIX, 1, data);
    relate(VN_CHAP_MODELS, vn_elementOf(model)->index, VN_CHAP_CLUSTERS, cluster,
           VN_REL_CLUSTER_CENTRE_MATRIX, 2);
    handle->trans = {0, 6, 0};
    // `trans` was written directly, so the handle's state has to be updated before the scene is
    // evaluated.
    VN_modelUpdateSonState(nullptr, handle, VN_WITH_SUBTREE);
    at(0);
    for (int i = 0; i < 4; ++i)
        EXPECT_FLOAT_EQ(i % 2 ? 0 : 6, pointOf(MESH, model->definition, i).y) << i;

    // The model alone is evaluated before the scene is.
    VN_klusterDisposeAll(model);
    VN_itemUpdate(chapter(VN_CHAP_MODELS), vn_elementOf(model)->index, /*time=*/0);
    for (int i = 0; i < 4; ++i)
        EXPECT_FLOAT_EQ(0, pointOf(MESH, model->definition, i).y) << i;
}

TEST_F(Clusters, CopiesMoveTheirOwnModel)
{
    __VN_Model *model = addGeometry(MESH), *copy = addGeometry(MESH);
    addCluster(model, "tip", {1});
    addKey(MESH, model, 1, 5);
    VN_klusterListAssignToModel(
        copy, VN_modelklusterListDuplicate(model, /*applyMatrix=*/0, /*makesElement=*/1, /*withAnim=*/1));
    VN_clusterModelUpdate(copy);
    VN_modelCopyOrgDef(copy, copy->data[0]);
    // The copy must work without the clusters it came from.
    VN_klusterDisposeAll(model);
    at(0);
    EXPECT_EQ(5, movedBy(MESH, copy, 1));
    EXPECT_EQ(0, movedBy(MESH, model, 1));
}

TEST_F(Clusters, CurvesServeOtherClusters)
{
    __VN_Model *model = addGeometry(MESH), *other = addGeometry(MESH);
    for (__VN_Model *each : {model, other}) {
        addCluster(each, "tip", {1});
        // Both models get the values 0 and 4, but at frames 1 and 11 for one and 101 and 111 for
        // the other. At frame 6 they agree only if the curves were taken over.
        for (int i = 0; i < 2; ++i)
            addKey(MESH, each, each == model ? 1 + 10 * i : 101 + 10 * i, 4.0f * float(i));
    }
    EXPECT_EQ(other, modelLoadFcurveCluster(other, model));
    at(VN_frameToSec(6));
    EXPECT_FLOAT_EQ(movedBy(MESH, model, 1), movedBy(MESH, other, 1));

    other->klusters->anim->kind = VN_SHAPES_WEIGHTED;
    EXPECT_EQ(other, modelLoadFcurveClusterWeight(other, model));
    at(VN_frameToSec(11));
    EXPECT_FLOAT_EQ(4, movedBy(MESH, other, 1));

    // The model now has three keys and the other two, so their weight curves no longer match one
    // to one and nothing is loaded.
    addKey(MESH, model, 21, 0);
    EXPECT_EQ(nullptr, modelLoadFcurveClusterWeight(other, model)) << "it has a key more";
}

TEST_F(Clusters, MergedListsHaveEachNameOnce)
{
    __VN_Model *a = addGeometry(MESH), *b = addGeometry(MESH);
    for (const char *name : {"arm_", "arm", "cls0"})
        VN_klusterAddToList(a, strdup(name), /*makesElement=*/1);
    for (const char *name : {"arm", "arm__", "leg"})
        VN_klusterAddToList(b, strdup(name), /*makesElement=*/1);
    a->klusters = VN_klusterListMerge(a->klusters, b->klusters);
    // These clusters are now in the list of `a`; leaving them here too would have TearDown()
    // dispose them twice.
    b->klusters = nullptr;
    std::string names;
    for (const kluster *cluster = a->klusters; cluster; cluster = cluster->next)
        names += std::string(cluster->name) + " ";
    // The second "arm" gets underscores until its name is free: "arm_" is taken in the first list
    // and "arm__" in the second, so it ends as "arm___".
    EXPECT_EQ("arm_ arm cls0 arm___ arm__ leg ", names);

    // "cls0" is in use, so the next number is taken. The caller owns the string.
    char *name = vn_klusterNewName(a);
    EXPECT_STREQ("cls1", name);
    ::free(name);
}
