// Clusters of tagged points are made, chosen, renamed and deleted in dialogs.

#include "core/deform/cluster.h"
#include "editor/deform/cluster_dialogs.h"

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/deform/lattice.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/constraint.h"
#include "core/model/control_points.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/tag_points.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "dialogs/cluster_information.h"
#include "dialogs/set_cluster.h"
#include "tests/deform/deformed_scene.h"
#include "tests/editor/deform/dialog_user.h"
#include "tests/heard.h"
#include "tests/one_command.h"

// Runs the dialogs that make and edit clusters of tagged points, with a scripted user in place of
// a person. A test builds cubes through addTagged, queues its steps in dialogUser.dialogs, one
// inner list for each dialog that opens, and calls the command. It then reads the result back from
// the model's cluster list, from the texts in dialogUser.seen, or from the message that told
// catches. The queue must be filled before the command runs.
class ClusterDialogs : public DeformedScene
{
  protected:
    void SetUp() override
    {
        DeformedScene::SetUp();
        dialogUser.begin();
    }
    // Goes back in the opposite order of SetUp. The clusters are disposed of while their models
    // still exist, and the global centre switch is cleared because it would otherwise outlive the
    // test that chose WITH_CENTRE.
    void TearDown() override
    {
        dialogUser.end();
        VN_glbManip.autoClusterCtr = 0;
        for (__VN_Model *model : models)
            VN_klusterDisposeAll(model);
        DeformedScene::TearDown();
    }

    // Marks the given vertices directly in the mesh, without a range check, so each index must be
    // a vertex of the cube. Only this model's node is marked as selected here and no other is
    // cleared, so two calls can leave two models for one command to work through.
    __VN_Model *addTagged(const char *name, const std::vector<int> &points)
    {
        __VN_Model *model = add(name, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {0, 0, 0}));
        for (const int point : points)
            static_cast<VN_Mesh *>(model->data[0])->vertices[point].flags |= VN_VERTEX_TAGGED;
        VN_findGlData(list, model, VN_GRAF_MODEL)->selected = VN_SELECTED_NODE;
        return model;
    }

    // Returns the message that a command shows when there is no display.
    template <class Command>
    static std::string told(const Command &command)
    {
        std::string last;
        const Heard heard([&last](const vn_Message &message) { last = message.text; });
        VN_standaloneRenderer = 1;
        command();
        VN_standaloneRenderer = 0;
        return last;
    }

    // "tip 2, end 1": with the number of points
    static std::string clustersOf(const __VN_Model *model)
    {
        std::string text;
        for (const kluster *cluster = model->klusters; cluster; cluster = cluster->next)
            text += (text.empty() ? "" : ", ") + std::string(cluster->name) + " " +
                    std::to_string(cluster->nbPoints);
        return text;
    }
};

TEST_F(ClusterDialogs, TaggedPointsBecomeClusters)
{
    using enum dialogs::set_cluster::Item;
    const auto create = [](const char *name) { return DialogUser::typedThen(NAME, name, CREATE); };
    EXPECT_EQ("A model must be selected.", told([&] { VN_dialogModelSetCluster(); }));

    __VN_Model *model = addTagged("cube", {});
    EXPECT_EQ("At least one point must be tagged", told([&] { VN_dialogModelSetCluster(); }));

    auto *mesh = static_cast<VN_Mesh *>(model->data[0]);
    mesh->vertices[1].flags |= VN_VERTEX_TAGGED;
    mesh->vertices[2].flags |= VN_VERTEX_TAGGED;
    // The first dialog makes "tip" from the two tagged points. In the second one "tip" is refused
    // as a duplicate and "" as empty, and the dialog stays open both times until "end" is
    // accepted. That leaves two clusters of two points each.
    dialogUser.dialogs = {{create("tip")}, {create("tip"), create(""), create("end")}};
    VN_dialogModelSetCluster();
    VN_dialogModelSetCluster();
    EXPECT_EQ("tip 2, end 2", clustersOf(model));

    // A third point is tagged, and SET_ACTIVE gives the current tags to the active cluster. This
    // is "end", the one made last: it grows from 2 to 3 points while "tip" keeps its 2.
    mesh->vertices[4].flags |= VN_VERTEX_TAGGED;
    dialogUser.dialogs = {{{SET_ACTIVE}}};
    VN_dialogModelSetCluster();
    EXPECT_EQ("tip 2, end 3", clustersOf(model));

    // Cancelling the first dialog must skip the next model, too.
    __VN_Model *other = addTagged("other", {0});
    dialogUser.dialogs = {{{CANCEL}}, {create("new")}};
    VN_dialogModelSetCluster();
    // One script is left over, which proves that no second dialog was opened for the other model.
    EXPECT_EQ(1, dialogUser.dialogs.size());
    EXPECT_EQ("", clustersOf(other));
}

TEST_F(ClusterDialogs, AClusterMayGetAModelInItsMiddle)
{
    using enum dialogs::set_cluster::Item;
    __VN_Model *model = addTagged("cube", {0, 1, 2, 3});
    // The model is moved away from the origin so that a centre placed in local instead of world
    // coordinates would be 5 off.
    const VN_Vector position = {5, 0, 0};
    VN_modelSetTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    dialogUser.dialogs = {{{WITH_CENTRE}, DialogUser::typedThen(NAME, "side", CREATE)}};
    VN_dialogModelSetCluster();

    const __VN_Model *centre = model->son;
    ASSERT_NE(nullptr, centre);
    // The middle is in the coordinates of the model. As the model is only translated, adding its
    // position gives the world position that the centre must have.
    const VN_Vector middle = vn_klusterCentre(model, model->klusters);
    EXPECT_LE(length(centre->gtrs - (middle + position)), 1e-5f);
    EXPECT_EQ(1, VN_klusterCountVertexRef(model, 0, /*constrainedOnly=*/1));
}

TEST_F(ClusterDialogs, ClustersAreChosenRenamedAndDeleted)
{
    using enum dialogs::cluster_information::Item;
    __VN_Model *model = addTagged("cube", {0});
    __VN_GrafNode *node = VN_findGlData(list, model, VN_GRAF_MODEL);
    EXPECT_EQ("No cluster found for this item", told([&] { VN_dialogClusterInfo(node); }));
    // All three clusters are made from the same tagged point, so each has one point. The last one
    // made, "three", is the active one when the dialog opens.
    for (const char *name : {"one", "two", "three"})
        EXPECT_EQ(
            1, vn_klusterSetFromTagged(model, VN_klusterAddToList(model, strdup(name), /*makesElement=*/1)));
    // Gives the later DELETE_ANIMATION something to remove.
    EXPECT_EQ(0, vn_clusterAddKey(model));

    // Compares the rows that the last dialog showed. Spaces are dropped so that the padding of the
    // list does not matter, and brackets stand around the chosen row.
    const auto shown = [](const char *rows) {
        std::string text = dialogUser.seen.back()[LIST];
        std::erase(text, ' ');
        EXPECT_EQ(rows, text);
    };
    dialogUser.dialogs = {{{DELETE}, {CANCEL}}};
    VN_dialogClusterInfo(node);
    shown("-one,[-two]"); // the last one was deleted, its neighbour is chosen
    // Deleting in the dialog is only a mark until OK. After CANCEL all three clusters are still
    // there and "three" is still active.
    EXPECT_EQ("one 1, two 1, three 1", clustersOf(model));
    EXPECT_STREQ("three", VN_klusterGetActive(model)->name);

    dialogUser.dialogs = {{{SWITCH}, {CANCEL}}};
    VN_dialogClusterInfo(node);
    shown("-one,-two,[-three*]");

    // Starts with "three" chosen. Row 0 cannot be renamed to "two", which is taken, but "first" is
    // accepted. Deleting row 1, "two", moves the choice to the next row, "three", which is then
    // renamed to "last". OK carries all of this out at once.
    dialogUser.dialogs = {{{DELETE_ANIMATION},
                           {LIST, 0},
                           DialogUser::typed(NAME, "two"),
                           DialogUser::typed(NAME, "first"),
                           {LIST, 1},
                           {DELETE},
                           {DISPLACE},
                           DialogUser::typedThen(NAME, "last", OK)}};
    VN_dialogClusterInfo(node);
    EXPECT_EQ("first 1, last 1", clustersOf(model));
    EXPECT_EQ(nullptr, model->klusters->next->anim);
    // The element of a cluster is named after the model and the cluster together, so renaming the
    // cluster has to rename the node of its element, too.
    EXPECT_EQ(model->name + std::string("first"), vn_elementOf(model->klusters)->listNode->name);
    EXPECT_STREQ("last", VN_klusterGetActive(model)->name);
}

TEST_F(ClusterDialogs, DeletedClustersNoLongerShapeTheirModel)
{
    using enum dialogs::cluster_information::Item;
    __VN_Model *model = addTagged("cube", {7}), *hand = add("hand", VN_MODELTYPE_NULL, nullptr);
    for (const char *name : {"one", "two"}) {
        kluster *cluster = VN_klusterAddToList(model, strdup(name), /*makesElement=*/1);
        EXPECT_EQ(1, vn_klusterSetFromTagged(model, cluster));
        // The constraint call below names only the model, so the cluster that is meant has to be
        // the active one.
        VN_klusterActivate(model, cluster, /*tag=*/0, /*saveHistory=*/0);
        VN_itemSetConstraint(model, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_CLUSTER_CENTRE);
    }
    VN_sceneFrameUpdate(1);
    // Both clusters pull vertex 7 to the hand at x = 0. With one deleted the other still holds it
    // there; with both deleted it must return to its place at x = 1.
    for (const float expected : {0.0f, 1.0f}) {
        dialogUser.dialogs = {{{DELETE}, {OK}}};
        VN_dialogClusterInfo(VN_findGlData(list, model, VN_GRAF_MODEL));
        VN_latticeTouch(model, /*branch=*/0);
        EXPECT_FLOAT_EQ(expected, static_cast<VN_Mesh *>(model->definition)->vertices[7].position.x);
    }
}

// The dialog must save only after its marks are set.
TEST_F(ClusterDialogs, AClusterThatComesBackIsNotDeletedAgain)
{
    using enum dialogs::cluster_information::Item;
    __VN_Model *model = addTagged("cube", {0});
    for (const char *name : {"one", "two"})
        EXPECT_EQ(
            1, vn_klusterSetFromTagged(model, VN_klusterAddToList(model, strdup(name), /*makesElement=*/1)));
    VN_historySetActive(1);
    // The second dialog only presses OK. If undo brought "two" back with its mark for deletion
    // still set, that OK would delete it once more.
    dialogUser.dialogs = {{{DELETE}, {OK}}, {{OK}}};
    VN_dialogClusterInfo(VN_findGlData(list, model, VN_GRAF_MODEL));
    EXPECT_EQ("one 1", clustersOf(model));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO));
    EXPECT_EQ("one 1, two 1", clustersOf(model));
    VN_dialogClusterInfo(VN_findGlData(list, model, VN_GRAF_MODEL));
    EXPECT_EQ("one 1, two 1", clustersOf(model));
    VN_historyDispose();
}

TEST_F(ClusterDialogs, AnotherChoiceIsUndoneWithItsTags)
{
    using enum dialogs::cluster_information::Item;
    __VN_Model *model = addTagged("cube", {0});
    const auto tags = [&] { return vn_tagsOf(model); };
    vn_klusterSetFromTagged(model, VN_klusterAddToList(model, strdup("one"), /*makesElement=*/1));
    std::vector<bool> others(tags().size());
    others[5] = true;
    // Moves the tag from point 0 to point 5 before the second cluster is made, so that "one" and
    // "two" have different points and the tags tell which was chosen.
    vn_tagPoints(VN_findGlData(list, model, VN_GRAF_MODEL), tags(), vn_TagOper::CLEAR);
    vn_tagPoints(VN_findGlData(list, model, VN_GRAF_MODEL), others, vn_TagOper::TAG);
    vn_klusterSetFromTagged(model, VN_klusterAddToList(model, strdup("two"), /*makesElement=*/1));
    // Forgets the preparations, so that the undo below can only reach the dialog's own command.
    VN_historyDispose();

    dialogUser.dialogs = {{{LIST, 0}, {OK}}};
    inOneCommand([&] { VN_dialogClusterInfo(VN_findGlData(list, model, VN_GRAF_MODEL)); });
    EXPECT_TRUE(tags()[0] && !tags()[5]);
    // 0 undoes and 1 redoes. Each step must change the tags and the active cluster together: undo
    // gives point 5 and "two", redo gives point 0 and "one".
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_EQ(redo == 0, tags() == others);
        EXPECT_STREQ(redo ? "one" : "two", VN_klusterGetActive(model)->name);
    }
    VN_historyDispose();
}
