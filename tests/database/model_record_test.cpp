// The changes that a command makes to a model's record are found, and can be undone in the same model.

#include "core/database/elementfile/model_record.h"

#include <map>

#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/records.h"
#include "core/deform/cluster.h"
#include "core/deform/envelope.h"
#include "core/deform/shape.h"
#include "core/geometry/mesh.h"
#include "core/kinematics/classic_scaling.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/users.h"
#include "core/system/alloc.h"
#include "tests/database/sample_files.h"
#include "tests/kinematics/dynamics_scene.h"

namespace
{

// Follows the addresses of the links instead of the nodes, so the new node lands at the end and an
// empty chain needs no special case. The text is copied, and size leaves out its closing zero:
// "mine" gives 4.
void addUserData(__VN_UserNode **chain, const char *tag, const char *data)
{
    while (*chain)
        chain = &(*chain)->next;
    *chain = vn_newUserNode(tag, 1);
    (*chain)->size = int(strlen(data));
    (*chain)->data = strdup(data);
}

// The caller owns the result. Cluster and index array are separate blocks, and nbPoints must match
// the length of the array.
kluster *clusterOf(std::initializer_list<int32_t> points)
{
    kluster *cluster = VN_klusterAllocate();
    cluster->nbPoints = int32_t(points.size());
    cluster->indexes = static_cast<int32_t *>(VN_malloc(points.size() * sizeof(int32_t)));
    std::copy(points.begin(), points.end(), cluster->indexes);
    return cluster;
}

// Only the index arrays are swapped, so the cluster keeps its address, its name and its other
// fields. The old array leaves with the temporary cluster, whose count has to be read before both
// blocks are freed.
void setPoints(kluster *cluster, std::initializer_list<int32_t> points)
{
    kluster *other = clusterOf(points);
    std::swap(cluster->indexes, other->indexes);
    cluster->nbPoints = other->nbPoints;
    free(other->indexes);
    free(other);
}

// A simulated box with clusters, textures and user data, and a chain whose joints move a bar
struct ModelRecord : DynamicsScene {
    // The order matters: the chain is built and the bar bound to it before a joint turns, and the
    // deformation is computed last, so the bar is already bent when a case begins.
    void SetUp() override
    {
        DynamicsScene::SetUp();
        box = body(cube("box", {1, 1, 1}, {3, 0, 0}));
        for (const char *name : {"red", "blue"}) {
            materials.push_back(VN_materialAllocate());
            snprintf(materials.back()->name, sizeof materials.back()->name, "%s", name);
            VN_graflistAddData(list, materials.back(), VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
        }
        // Only the first material is assigned. The cases can then switch to the second one or to
        // none, and both differ from the start.
        vn_modelSetMaterials(box, std::span(materials).first(1));
        // With two clusters, a case can delete one while the other has to stay.
        setPoints(VN_klusterAddToList(box, strdup("corner"), /*makesElement=*/1), {1, 2});
        setPoints(VN_klusterAddToList(box, strdup("edge"), /*makesElement=*/1), {0, 1, 3});
        addUserData(&box->userData, "note", "mine");

        // end is replaced by the second call, so it holds the last model that was returned, while
        // joint is the first child of the root. The cases change both, and each has its own
        // record.
        root = VN_chainCreate({}, {});
        end = VN_chainAddJoint(root, /*is3D=*/0, VN_BONE_BY_ANGLES, {}, 5, VN_IKCNS_NONE);
        end = VN_chainAddJoint(end, /*is3D=*/0, VN_BONE_BY_ANGLES, {}, 5, VN_IKCNS_NONE);
        joint = root->son;
        bar = cube("bar", {10, 1, 1}, {5, 0, 0}, joint);
        VN_graflistAddData(list, bar, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        bar->envRole = VN_ENV_LOCAL;
        VN_envelopSkelAssign(bar, root, 100, VN_ASSMTHD_WEIGHTED);
        joint->son->vrot.z = 0.5f;
        // The matrix is derived from the angles by hand here, before the branch and then the bar
        // are updated from the new pose.
        VN_matrixXyzRotation(&joint->son->vrot, joint->son->mrot);
        vn_modelUpdateBranch(nullptr, root);
        VN_envelopCompUpdate(bar);
    }

    // The files of the models, and the points of the bar as the chain bends it
    std::string saved() const
    {
        // The deformation isn't recomputed here. The heights therefore show what the last update
        // left, and an undo passes only if restoring the record also bends the bar back. The joint
        // turns about z, which moves points in y.
        const auto *posed = static_cast<const VN_Mesh *>(bar->definition);
        std::string bytes = modelFile(box, 3.7f, /*tagged=*/false) + modelFile(root, 3.7f, /*tagged=*/false);
        for (int i = 0; i < posed->nbVertices; ++i)
            bytes += std::to_string(posed->vertices[i].position.y) + " ";
        return bytes;
    }

    __VN_Model *box, *root, *joint, *end, *bar;
    std::vector<__VN_Material *> materials;
};

} // namespace

// Each field in files needs a row here, or a change of it couldn't be undone.
TEST_F(ModelRecord, BringsBackEachFieldThatFilesHave)
{
    // Each change edits the live scene and returns the model whose record it touched, which the
    // loop needs to pick the matching earlier record. Several rows may share a field, such as the
    // two for 7.
    const struct {
        int field;
        const char *what;
        std::function<__VN_Model *()> change;
    } cases[] = {
        {1, "a new name",
         [&] { return vn_edNameElement(vn_elementOf(box), chapter(VN_CHAP_MODELS), "crate"), box; }},
        {2, "the end of a chain that became a joint", [&] { return end->type = VN_MODELTYPE_JOINT, end; }},
        {4, "scaled", [&] { return box->scal.x = 2, box; }},
        {5, "turned", [&] { return box->vrot.y = 1, box; }},
        {6, "moved", [&] { return box->trans.z = 7, box; }},
        {7, "another material", [&] { return vn_modelSetMaterials(box, std::span(materials).last(1)), box; }},
        {7, "none", [&] { return vn_modelSetMaterials(box, std::span<__VN_Material *const>()), box; }},
        {8, "a texture",
         [&] {
             __VN_LclMap *texture = VN_textureAllocate();
             VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
             return vn_modelSetTextures(box, std::span(&texture, 1)), box;
         }},
        {9, "a solid texture",
         [&] {
             __VN_Texture3D *texture = VN_texture3DAllocate();
             VN_graflistAddData(list, texture, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
             return vn_texture3Dgassociate(box, texture), box;
         }},
        {12, "how shapes blend", [&] { return box->shapeInterp = VN_SHAPES_WEIGHTED, box; }},
        {14, "its density", [&] { return box->phyProps->density = 5, box; }},
        {14, "no physics", [&] { return VN_modelDynaInfoDispose(box, /*withSimulation=*/0), box; }},
        {16, "the role of an icon", [&] { return box->role = VN_ALGO_GRAVITY, box; }},
        {17, "how far a joint reaches", [&] { return joint->envInfo->areaLimit = 0.4f, joint; }},
        {17, "points that a joint holds",
         [&] {
             // The weight concerns a point of the bar but is kept with the joint, so the joint is
             // the model to compare.
             return VN_envelopVertWeightUpdate(bar, root, joint, /*point=*/0, 30, VN_WEIGHT_SET,
                                               /*reach=*/nullptr),
                    joint;
         }},
        {17, "no envelope",
         [&] {
             // The envelope is disposed of directly, so the change of envelope records is
             // announced by a separate call before the joint is recorded again.
             VN_envelopInfoDispose(&joint->envInfo);
             return vn_envelopRecordsChanged(), joint;
         }},
        {18, "a chain that is left out of runs",
         [&] { return box->chnVars->freeze = box->chnVars->contactKind = VN_CONTACTKIND_BOX, box; }},
        {19, "its friction", [&] { return box->jntInfo->friction[1] = 3, box; }},
        {20, "how it bends", [&] { return joint->invKin->prot.z = 0.5f, joint; }},
        {21, "a renamed cluster",
         [&] { return free(std::exchange(box->klusters->name, strdup("tip"))), box; }},
        {21, "a cluster that went",
         [&] {
             // Deletion takes two steps: the state marks a cluster, and the call removes those
             // that are marked.
             box->klusters->state = VN_CLUSTERSTATE_DELETE;
             return VN_klusterDisposeFlagged(box), box;
         }},
        {21, "other points",
         [&] {
             return setPoints(box->klusters, {4, 5, 6, 7}), box;
         }},
        {22, "user data", [&] { return addUserData(&box->userData, "more", "of it"), box; }},
        {23, "which rays see it", [&] { return box->renderFlags = 4, box; }},
        {24, "its blur", [&] { return box->renderMode = 2, box; }},
        {25, "its place at rest", [&] { return joint->envRest->rotation.z = 1, joint; }},
        {0x041A, "half seen", [&] { return box->matte = 0.5f, box; }},
        {0x021B, "a hold-out", [&] { return box->matteMode = 1, box; }},
        {0xFF1C, "long tags", [&] { return addUserData(&box->userData, "_a long tag", "x"), box; }},
        {0xFF1D, "points with data",
         [&] {
             return box->vrtUserKl = clusterOf({2, 4}), box;
         }},
        {0xFF1E, "data of points",
         [&] {
             // Slot i of the data belongs to entry i of the cluster, so the array needs two slots
             // for {2, 4}. The text goes to slot 1, which is point 4, and slot 0 stays null
             // because the array starts zeroed.
             box->vrtUserKl = clusterOf({2, 4});
             box->vrtUserData = static_cast<__VN_UserNode **>(VN_calloc(2, sizeof(void *)));
             return addUserData(&box->vrtUserData[1], "_p", "point"), box;
         }},
        {0xFF1F, "polygons with data", [&] { return box->polUserKl = clusterOf({0}), box; }},
        {0xFF20, "data of polygons",
         [&] {
             // One polygon needs one slot, so the array itself is the address of the only chain.
             box->polUserKl = clusterOf({0});
             box->polUserData = static_cast<__VN_UserNode **>(VN_calloc(1, sizeof(void *)));
             return addUserData(box->polUserData, "_p", "polygon"), box;
         }},
        {0x0821, "its roll on a path", [&] { return box->pathParam[1] = 1, box; }},
        {0xFF22, "sheared",
         [&] {
             const VN_CompInfoItem key = {5, {1, 2, 3}, {4, 5, 6}};
             box->flags |= VN_MARK_COMPENSATED;
             return vn_classicSetShearKeys(box, &key, 1), box;
         }},
    };

    std::set<int> tried;
    for (const auto &given : cases) {
        SCOPED_TRACE(given.what);
        tried.insert(given.field);
        const std::string savedBefore = saved();
        // All three models are recorded beforehand, because which one changes is known only after
        // the change has run. A change must return one of them, or i would lie past the end of
        // before; joint gives 1.
        const std::vector<__VN_Model *> recorded = {box, joint, end};
        const std::vector<vn_ModelRecord> before = vn_modelRecordsOf(recorded);
        __VN_Model *model = given.change();
        const size_t i = std::find(recorded.begin(), recorded.end(), model) - recorded.begin();
        const vn_ModelRecord after = vn_modelRecordOf(model);
        const std::string savedAfter = saved();
        EXPECT_NE(after, before[i]);
        // The record must notice each change, but the saved bytes stay equal for field 18 and must
        // differ for the other rows.
        EXPECT_EQ(savedAfter == savedBefore, given.field == 18); // field 18 is saved with a relation

        // The first record is the present state and the second the wanted one. The calls undo,
        // redo and undo again; without the last one, the next case would start from a changed
        // scene.
        vn_modelRecordRestore(model, after, before[i]);
        EXPECT_EQ(vn_modelRecordDifferences(vn_modelRecordOf(model), before[i]), 0u);
        // Comparing the results as a bool keeps a failure from printing whole binary files.
        EXPECT_EQ(saved() == savedBefore, true);
        vn_modelRecordRestore(model, before[i], after);
        EXPECT_EQ(vn_modelRecordDifferences(vn_modelRecordOf(model), after), 0u);
        EXPECT_EQ(saved() == savedAfter, true);
        vn_modelRecordRestore(model, after, before[i]);
    }
    tried.insert({3, 10, 11}); // geometry, child and brother aren't part of the record
    // Asks the layout which codes the output version has, so a field added there without a row
    // above fails here and is named.
    for (const uint16_t code : recordCodes(recordLayout(RECORD_MODEL), VN_versionOutput))
        EXPECT_EQ(tried.count(code), 1u) << "field " << code;
}
