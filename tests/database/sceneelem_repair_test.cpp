/*
 * Checks the calls that put a dictionary in order when elements from a file meet those in memory:
 * surplus cameras, settings without an element, and structure keys that come twice. The tests fill
 * a chapter by hand and use isNew to tell loaded elements from those made in the scene. They then
 * run the repair and compare the names left in the chapter, where "-" is the slot of a removed
 * element.
 */
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/system/process.h"
#include "tests/database/current_scene.h"

namespace
{

class Repair : public CurrentScene
{
  protected:
    int camera = 0; // stands in for the objects of all cameras

    // Adds a camera as two elements, its own and that of its interest, joined by the pair
    // relation. The link for an animated one runs from the interest to itself, so it does not
    // depend on any other element.
    void addCameras(const char *own, const char *interest, int isNew, bool animated)
    {
        const int first = add(VN_CHAP_CAMERAS, own, &camera),
                  second = add(VN_CHAP_CAMERAS, interest, &camera);
        VN_elemdictAddRelation(dict, &VN_RD, first, second, VN_REL_CAMERA_PAIR, 1, 0);
        for (const int index : {first, second})
            elem(VN_CHAP_CAMERAS, index)->isNew = isNew;
        if (animated) // driven by an expression
            VN_elemdictAddSerialRelation(dict, &VN_RD, chapter(VN_CHAP_CAMERAS), chapter(VN_CHAP_CAMERAS),
                                         VN_RELGR_PARAM, VN_RELGR_PARAM, second, second,
                                         VN_REL_EXPRESSION_LINK, 1, 1, 0, nullptr, 1, 0);
    }
};

TEST_F(Repair, ASceneHasOneCamera)
{
    // The camera in memory survives only if it is animated and the loaded one is not. In the other
    // three cases the loaded camera takes its place.
    const struct {
        bool inMemory, loaded; // which cameras are animated
        const char *left;
    } cases[] = {{false, false, "- - eye eye_int"},
                 {true, false, "Camera cam_int - -"},
                 {false, true, "- - eye eye_int"},
                 {true, true, "- - eye eye_int"}};
    for (const auto &given : cases) {
        addCameras("Camera", "cam_int", VN_ELEM_MADE, given.inMemory);
        // A single camera is not a surplus, so nothing may go yet, whether it is animated or not.
        vn_elemdictRemoveExtraCam(dict);
        EXPECT_EQ("Camera cam_int", names(VN_CHAP_CAMERAS));

        addCameras("eye", "eye_int", VN_ELEM_LOADING, given.loaded);
        vn_elemdictRemoveExtraCam(dict);
        EXPECT_EQ(given.left, names(VN_CHAP_CAMERAS));
        EXPECT_EQ(0, vn_schematicNoRefreshFlag) << "the schematic shows later changes";
        // Empties the chapter, so that the indexes and names of the next case start afresh.
        VN_elemlistDispose(&dict->chapters[chapter(VN_CHAP_CAMERAS)], /*keepSelectedNodes=*/0);
    }
}

TEST_F(Repair, SetupsAreSavedUnderTheNameOfTheScene)
{
    VN_elemdictCheckSetupElem(dict);
    EXPECT_EQ("", names(VN_CHAP_SETUP_VANT)); // without a scene there are no settings

    add(VN_CHAP_SCENES, "city", nullptr);
    // This element exists already under another name and must be renamed, while the one for the
    // settings has to be made.
    add(VN_CHAP_EXPRESSIONS, "old", nullptr);
    const int former = VN_standaloneRenderer;
    // The flag is global, so it is put back right after the call and before the first check.
    VN_standaloneRenderer = 1;
    VN_elemdictCheckSetupElem(dict);
    VN_standaloneRenderer = former;
    EXPECT_EQ("city", names(VN_CHAP_SETUP_VANT));
    EXPECT_EQ("city", names(VN_CHAP_EXPRESSIONS));
    EXPECT_EQ("", names(VN_CHAP_SETUP_CHANNELS)); // a renderer has no input devices

    for (const VN_ChapKind kind : {VN_CHAP_SETUP_VANT, VN_CHAP_EXPRESSIONS})
        EXPECT_STREQ(" ", static_cast<char *>(elem(kind, 0)->data));
}

TEST_F(Repair, StructureKeysAreLoadedOnce)
{
    int keys = 0;
    // Runs once without and once with data behind the first "walk". The loaded "walk" is dropped
    // both times, and "run" stays as it is new. The result is 1 only if the remaining key has no
    // data yet.
    for (void *inMemory : {static_cast<void *>(nullptr), static_cast<void *>(&keys)}) {
        add(VN_CHAP_STRUCT_KEYS, "walk", inMemory);
        elem(VN_CHAP_STRUCT_KEYS, add(VN_CHAP_STRUCT_KEYS, "walk", nullptr))->isNew = VN_ELEM_LOADING;
        elem(VN_CHAP_STRUCT_KEYS, add(VN_CHAP_STRUCT_KEYS, "run", nullptr))->isNew = VN_ELEM_LOADING;
        EXPECT_EQ(inMemory ? 0 : 1, VN_edCheckStructureKey(dict));
        EXPECT_EQ("walk - run", names(VN_CHAP_STRUCT_KEYS));
        VN_elemlistDispose(&dict->chapters[chapter(VN_CHAP_STRUCT_KEYS)], /*keepSelectedNodes=*/0);
    }
}

} // namespace
