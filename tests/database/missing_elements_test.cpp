/*
 * Checks what becomes of scene elements whose objects are absent. VN_elemdictReplaceMissingElement
 * gives models a default object together with the hierarchy around them, frees the elements of
 * cameras and spreadsheet setups, and leaves a flock setup live. The first three tests fill the
 * fixture's dictionary by hand and call that function through replace(), while the last one saves
 * a scene, empties its folder of lights and loads it again.
 */
#include <string>

#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/model/model.h"
#include "saved_scene.h"
#include "scene_fixture.h"

namespace
{

class MissingElements : public SceneTest
{
  protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        char name[] = "ParentLink";
        VN_reldictAddRelation(&VN_RD, name, VN_REL_PARENT_LINK, chapter(VN_CHAP_MODELS),
                              chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_RELGR_TRANSFO, 1, 1, 0, 0, 0, 1,
                              nullptr, 0);
    }

    void link(int child, int parent)
    {
        VN_elemdictAddRelation(&dict, &VN_RD, child, parent, VN_REL_PARENT_LINK, 1, 0);
    }

    __VN_Model *object(int index) { return vn_modelOf(model(index)); }

    // Returns what the call wrote to stderr, so a test can check both the report and, by an empty
    // string, that there was none.
    std::string replace(VN_ChapKind kind, int index)
    {
        testing::internal::CaptureStderr();
        VN_elemdictReplaceMissingElement(/*db=*/nullptr, &dict, chapter(kind), elem(kind, index), index);
        return testing::internal::GetCapturedStderr();
    }
};

TEST_F(MissingElements, OfAHierarchyBecomeModelsInItsPlace)
{
    // Only leg has an object from the start. The single call for root must also create arm and
    // toe, and hang toe below the leg that is there.
    __VN_Model *present = VN_modelAllocate("present");
    addModel("root");
    addModel("arm");
    addModel("leg", present);
    addModel("toe");
    link(1, 0);
    link(2, 0);
    link(3, 2);

    const std::string told = replace(VN_CHAP_MODELS, 0);
    EXPECT_NE(told.npos,
              told.find("The model root (MODELS/root.1-0) is missing: a default one takes its place"))
        << told;
    ASSERT_TRUE(object(0) && object(1) && object(3));
    EXPECT_EQ(object(0), object(1)->father);
    EXPECT_EQ(present, object(2));
    EXPECT_EQ(present, object(3)->father);

    EXPECT_EQ("", replace(VN_CHAP_MODELS, 0)); // the element has an object now
    __VN_Model *root = object(0);
    VN_modelDispose(&present, VN_WITHOUT_BROTHERS);
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

TEST_F(MissingElements, InARingOfParentsAreVisitedOnce)
{
    addModel("a");
    addModel("b");
    link(0, 1);
    link(1, 0);
    // Here a is the child of b and b the child of a, so a walk along the parents has no natural
    // end. The element asked for ends up above the other.
    replace(VN_CHAP_MODELS, 0);
    ASSERT_TRUE(object(0) && object(1));
    EXPECT_EQ(object(0), object(1)->father);
    __VN_Model *root = object(0);
    VN_modelDispose(&root, VN_WITHOUT_BROTHERS);
}

TEST_F(MissingElements, WithoutADefaultLeaveTheScene)
{
    const int camera = add(VN_CHAP_CAMERAS, "eye"), table = add(VN_CHAP_SPREADSHEET_SETUP, "table"),
              setup = add(VN_CHAP_SETUP_FLOCK, "birds");
    const std::string told = replace(VN_CHAP_CAMERAS, camera);
    EXPECT_NE(told.npos, told.find("The camera eye (CAMERAS/eye.1-0) is missing: the scene goes without it"))
        << told;
    EXPECT_EQ(VN_ELEM_FREE, elem(VN_CHAP_CAMERAS, camera)->deleteState);
    replace(VN_CHAP_SPREADSHEET_SETUP, table);
    EXPECT_EQ(VN_ELEM_FREE, elem(VN_CHAP_SPREADSHEET_SETUP, table)->deleteState);
    replace(VN_CHAP_SETUP_FLOCK, setup);
    EXPECT_EQ(VN_ELEM_LIVE, elem(VN_CHAP_SETUP_FLOCK, setup)->deleteState);
}

struct MissingLights : SavedScene {
};

// A spot light has two elements, its own and that of its interest. It has the name of its own.
TEST_F(MissingLights, GetDefaultsWithTheirNames)
{
    for (const int kind : {VN_LIGHT_POINT, VN_LIGHT_SPOT}) {
        light *made = VN_lightAllocate(kind);
        strcpy(made->name, kind == VN_LIGHT_SPOT ? "spot" : "bulb");
        VN_graflistAddData(list, made, VN_lightGetGrafType(made), VN_ADD_UNSELECTED);
    }
    const auto names = [this] {
        std::set<std::string> found;
        for (void *each : objectsOf(VN_CHAP_LIGHTS))
            found.insert(static_cast<light *>(each)->name);
        return found;
    };
    const std::set<std::string> before = names();
    nameScene("town");
    ASSERT_TRUE(save(db));
    clearScene();
    // The empty folder is put back, so that the folder is found and just the files of the lights
    // are missing.
    std::filesystem::remove_all(folder / "db/LIGHTS");
    std::filesystem::create_directory(folder / "db/LIGHTS");

    testing::internal::CaptureStderr();
    ASSERT_TRUE(load(db, "town.1-0"));
    testing::internal::GetCapturedStderr();
    EXPECT_EQ(2u, before.size());
    // Two lights were saved, bulb and spot. A default named after the spot's interest would show
    // up here as a wrong name.
    EXPECT_EQ(before, names());
}

} // namespace
