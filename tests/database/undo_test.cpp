// An undo brings back exactly what was there, and a redo what was made of it: whole scenes are saved before and after, and
// compared file by file.

#include <functional>
#include <map>
#include <sstream>

#include "core/anim/updlist.h"
#include "core/deform/cluster.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/model/history.h"
#include "core/model/module.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "tests/database/sample_models.h"
#include "tests/database/saved_scene.h"

namespace
{

struct Undo : SavedScene {
    using Files = std::map<std::string, std::string>;

    void SetUp() override
    {
        SavedScene::SetUp();
        nameScene("undone");
        VN_historySetActive(1);
        VN_historyDispose();
    }
    void TearDown() override
    {
        VN_historyDispose();
        SavedScene::TearDown();
    }

    __VN_GrafNode *nodeOf(__VN_Model *model) { return VN_findGlData(list, model, VN_GRAF_MODEL); }
    Files saved()
    {
        for (int chap = 0; chap < dict->nbChapters; ++chap)
            for (int i = 0; i < dict->chapters[chap].nbElems; ++i)
                dict->chapters[chap].elems[i]->dirty = 1;
        const std::string name = "save" + std::to_string(++count);
        VN_DbInfo *where = makeDatabase(name.c_str());
        save(where);
        Files files;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / name))
            if (entry.is_regular_file()) {
                std::ifstream file(entry.path(), std::ios::binary);
                files[std::filesystem::relative(entry.path(), folder / name)] = {
                    std::istreambuf_iterator<char>(file), {}};
            }
        return files;
    }

    static void expectSame(const Files &now, const Files &then)
    {
        for (const auto &[name, text] : then) {
            const auto found = now.find(name);
            if (found == now.end())
                ADD_FAILURE() << name << " is missing";
            else if (found->second != text)
                ADD_FAILURE() << name << " differs:\n" << difference(found->second, text);
        }
        for (const auto &[name, text] : now)
            EXPECT_TRUE(then.count(name)) << name << " is new";
    }

    static std::string difference(const std::string &now, const std::string &then)
    {
        std::istringstream a(now), b(then);
        std::string first, second, text;
        for (int line = 1; text.size() < 2000; ++line) {
            const bool hasFirst = bool(std::getline(a, first)), hasSecond = bool(std::getline(b, second));
            if (!hasFirst && !hasSecond)
                break;
            if (first != second)
                text += std::to_string(line) + " now  " + first.substr(0, 300) + "\n    then " +
                        second.substr(0, 300) + "\n";
            first = second = "";
        }
        return text;
    }

    static VN_Mesh *cube() { return VN_meshCube({1, 1, 1}, {-1, -1, -1}); }

    static void tag(__VN_Model *model, std::initializer_list<int> points)
    {
        int16_t on = 1;
        for (const int point : points)
            VN_ctrlVertexGetSetTagged(model, point, 0, &on);
    }

    void transform(__VN_Model *model, int branch, int compensate)
    {
        const VN_Vector size = {2, 1, 0.3f}, turn = {1, -0.4f, 0.2f}, place = {-4, 0.1f, 7};
        const VN_SelectMode mode = branch ? VN_SELECT_BRANCH : VN_SELECT_NODE;
        VN_modelSaveHistoryTransform(nodeOf(model), branch, compensate, VN_TRSFTARGET_MODEL);
        VN_modelSetRotation(model, &turn, mode, compensate);
        VN_modelSetScaling(model, &size, mode, compensate);
        VN_modelSetTranslation(model, &place, mode, compensate);
    }

    int count = 0;
};

} // namespace

TEST_F(Undo, BringsBackWhatWasThere)
{
    __VN_Model *arm = newModel("arm"), *glove = newModel("glove", arm), *hand = newModel("hand", arm),
               *thumb = newModel("thumb", hand), *finger = newModel("finger", hand);
    VN_modelAddDefinition(arm, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(hand, VN_MODELTYPE_MESH, cube());
    VN_modelAddDefinition(finger, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, 0);
    __VN_Model *other = show("other");
    const VN_Vector one = {1, 1, 1}, size = {1.5f, 2, 0.7f}, turn = {0.1f, 0.7f, -2}, place = {1, 2, 3};
    VN_modelSetState(arm, &size, &turn, &place);
    VN_modelSetState(hand, &one, &turn, &place);
    VN_modelSetState(finger, &size, &turn, &place);
    tag(hand, {1, 2, 5});
    vn_klusterSetFromTagged(hand, VN_klusterAddToList(hand, strdup("tip"), 1));
    vn_clusterAddKey(hand);
    VN_sceneUpdate(0); // as an undo does

    const struct {
        const char *name;
        std::function<void()> edit;
    } edits[] = {
        {"turn with the sons", [&] { transform(hand, 1, 0); }},
        {"turn without the sons", [&] { transform(hand, 0, 0); }},
        {"move the centre alone", [&] { transform(hand, 0, 1); }},
        {"freeze",
         [&] {
             VN_modelSaveHistoryTransform(nodeOf(hand), 0, 1, VN_TRSFTARGET_MODEL);
             VN_modelFreeze(hand);
         }},
        {"cut", [&] { VN_modelCut(nodeOf(glove), nullptr); }},
        {"join",
         [&] {
             VN_modelSaveHistoryParenting(nodeOf(other), nodeOf(thumb), 0);
             VN_modelCreateParent(nodeOf(thumb), nodeOf(other), 0);
         }},
        {"change the geometry and lose a cluster",
         [&] {
             VN_modelSaveHistoryGeometry(nodeOf(hand), VN_GEOTARGET_WITH_CLUSTERS);
             VN_klusterDisposeAll(hand);
             VN_modelMultiplyDefinition(hand, arm->gmat);
             VN_modelTouchGeometry(hand);
         }},
    };
    const Files before = saved();
    for (const auto &[name, edit] : edits) {
        SCOPED_TRACE(name);
        const int opened = VN_historyOpenCluster();
        edit();
        if (opened)
            VN_historyCloseCluster();
        const Files after = saved();
        EXPECT_NE(before, after);
        for (const int redo : {0, 1, 0}) {
            EXPECT_TRUE(VN_historyUndoRedo(redo));
            EXPECT_STREQ(vn_sceneFault(), nullptr);
            expectSame(saved(), redo ? after : before);
        }
    }
}
