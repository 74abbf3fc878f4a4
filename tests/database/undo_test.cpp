// An undo brings back exactly what was there, and a redo what was made of it: whole scenes are saved before and after, and
// compared file by file.

#include <functional>
#include <map>
#include <sstream>

#include "core/database/relation_types.h"

#include "core/anim/fcurve_types.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/constraint.h"
#include "core/model/history.h"
#include "core/model/module.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/system/matrix.h"
#include "tests/database/sample_appearance.h"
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

    int count = 0;
};

} // namespace

TEST_F(Undo, BringsBackWhatWasThere)
{
    __VN_Model *arm = newModel("arm");
    __VN_Model *hand = newModel("hand", arm), *finger = newModel("finger", hand);
    for (__VN_Model *model : {arm, hand, finger})
        VN_modelAddDefinition(model, VN_MODELTYPE_MESH, cube());
    newModel("thumb", hand);
    __VN_Model *glove = newModel("glove", arm);
    VN_modelAddDefinition(glove, VN_MODELTYPE_SPLINE, sampleSpline());
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, 0);
    __VN_Model *follower = show("follower"), *rider = show("rider");
    VN_modelAddDefinition(follower, VN_MODELTYPE_MESH, cube());
    VN_graflistAddData(list, sampleMaterial(), VN_GRAF_MATERIAL, 0);
    VN_materialAssociate(hand, static_cast<__VN_Material *>(list->first->data), 1, 0, 0);
    animate(hand, VN_FCV_MODEL_ROTATION_X, 3);
    animate(follower, VN_FCV_MODEL_ROTATION_X, 3);
    VN_itemSetConstraint(follower, VN_GRAF_MODEL, hand, VN_GRAF_MODEL, VN_REL_POSITION_CONSTRAINT);
    VN_itemSetConstraint(finger, VN_GRAF_MODEL, rider, VN_GRAF_MODEL, VN_REL_ORIENTATION_CONSTRAINT);

    const struct {
        const char *name;
        std::function<void()> edit;
    } edits[] = {
        {"delete a hierarchy", [&] { VN_graflistDeleteNode(list, nodeOf(arm), 1); }},
        {"delete a branch", [&] { VN_graflistDeleteNode(list, nodeOf(hand), 1); }},
        {"delete a model with sons", [&] { VN_graflistDeleteNode(list, nodeOf(hand), 0); }},
        {"cut", [&] { VN_modelCut(nodeOf(hand), nullptr); }},
    };
    for (const auto &[name, edit] : edits) {
        SCOPED_TRACE(name);
        const Files before = saved();
        VN_historyOpenCluster();
        edit();
        VN_historyCloseCluster();
        const Files after = saved();
        for (int i = 0; i < 2; ++i) {
            EXPECT_TRUE(VN_historyUndoRedo(0));
            EXPECT_STREQ(vn_sceneFault(), nullptr);
            expectSame(saved(), before);
            EXPECT_TRUE(VN_historyUndoRedo(1));
            EXPECT_STREQ(vn_sceneFault(), nullptr);
            expectSame(saved(), after);
        }
        EXPECT_TRUE(VN_historyUndoRedo(0));
        if (HasFailure()) break;
    }
}
