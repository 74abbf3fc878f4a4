/*
 * Saves scenes, clears them from memory, loads them again and compares the result with what was
 * there before: names, relations, values, and the bytes of files that a second save writes into
 * another database. Most tests start from makeTown(), a small animated scene, or makeCity(), which
 * has many kinds of objects; both only build and name the scene, and the test saves it. Other
 * tests cut, rewrite or shuffle the files between save and load, or load into a scene that is
 * already open. Versions matter throughout: the first save of "town" is "town.1-0", and a later
 * save may write new ones, so a test must load the version it means.
 */
#include <stdio.h>

#include <algorithm>
#include <random>
#include <sstream>

#include "core/anim/fcurve_types.h"
#include "core/anim/updlist.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/scene_files.h"
#include "core/database/scenefile/load_steps.h"
#include "core/deform/lattice.h"
#include "core/deform/wave.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/dynamics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/history.h"
#include "core/model/scene_valid.h"
#include "core/model/transform.h"
#include "core/model/unsaved.h"
#include "core/system/alloc.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "editor/anim/animation_owner.h"
#include "editor/model/commands.h"
#include "tests/database/sample_files.h"
#include "tests/database/saved_scene.h"
#include "tests/editor/database/scripted_dialogs.h"
#include "tests/formula.h"
#include "tests/heard.h"
#include "tests/one_command.h"

namespace
{

class SceneLoad : public SavedScene
{
  protected:
    // The relation is added by the numbers of the two elements and then looked up again by the
    // same numbers, because the caller may need the record itself, for instance to attach a curve
    // to it. Both models must already have elements. Relations without settings pass null as data.
    VN_ARelation *relate(__VN_Model *from, __VN_Model *to, int id, void *data = nullptr)
    {
        const int inModels = chapter(VN_CHAP_MODELS);
        VN_elemdictAddUnCompleteRelation(dict, &VN_RD, inModels, inModels, vn_elementOf(from)->index,
                                         vn_elementOf(to)->index, id, /*rule=*/1, /*position=*/0, data);
        return VN_elemdictGetRelationFromIds(dict, vn_elementOf(from), id, inModels, vn_elementOf(to)->index);
    }

    // Makes a car that stays on a road until a curve switches that off.
    void makeTown()
    {
        // The order of creation gives the car, the road and the pond the numbers 0, 1 and 2. Tests
        // rely on it, for instance where models[2] is taken as the pond.
        __VN_Model *car = show("car"), *road = show("road");
        show("pond");
        animate(car, VN_FCV_MODEL_TRANSLATION_X, 5);
        car->trans = {1, 2, 3};
        auto *limits = static_cast<VN_RelPosLimData *>(VN_calloc(1, sizeof(VN_RelPosLimData)));
        limits->isAreaBox = 1; // with none of its sides active
        relate(car, road, VN_REL_POSITION_LIMIT, limits);
        // A relation refers to its curve by the number of the curve's element, not by a pointer,
        // so the curve must have its element before the number can be stored.
        relate(car, road, VN_REL_POSITION_CONSTRAINT)->fcvElem =
            vn_elementOf(animate(car, VN_FCV_ACTIVATION_CURVE, 1))->index;
        nameScene("town");
    }

    // Makes objects of all kinds that have files.
    void makeCity()
    {
        VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        // Unlike the camera, a light isn't added to the list here, as VN_newLight does that
        // itself. The spot light comes first, so that it and its interest are the first two
        // lights; animatePair() below depends on this.
        light *spot = VN_newLight(VN_LIGHT_SPOT);
        VN_newLight(VN_LIGHT_INFINITE);

        __VN_Model *car = sampleShapeModel();
        VN_modelChangeName(car, "car");
        VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        // show() isn't used for this car, so it has to be entered in models by hand. It becomes
        // models[0] when the city is built in an empty scene.
        models.push_back(car);
        VN_edAddShape(car);
        VN_edAddCluster(car, car->klusters);
        VN_edModelSetLigSelection(spot, car);

        __VN_Material *red = VN_materialAllocate(), *blue = VN_materialAllocate();
        for (__VN_Material *material : {red, blue}) {
            VN_graflistAddData(list, material, VN_GRAF_MATERIAL, VN_ADD_UNSELECTED);
            VN_materialAssociate(car, material);
        }
        __VN_LclMap *rust = VN_textureAllocate(), *paint = VN_textureAllocate();
        // The picture needs to exist but not to be a real one. Both textures name the same file,
        // so together they give a single element in the chapter of pictures.
        std::ofstream(folder / "db/PICTURES/dirt.pic") << "not read here";
        for (__VN_LclMap *texture : {rust, paint}) {
            VN_strSet(&texture->picName, (folder / "db/PICTURES/dirt").c_str());
            VN_graflistAddData(list, texture, VN_GRAF_TEXTURE2D, VN_ADD_UNSELECTED);
        }
        // One texture is attached to the whole model and the other to a material. Each is first
        // linked into the array of its owner and then made known to the editor, so that both kinds
        // of relation get into the file.
        vn_textureLink(&car->txt, &car->gTxt, &car->nbTxt, rust);
        VN_edModelSetGTexture2D(car, rust);
        vn_textureLink(&red->texture2D, &red->lastTexture2D, &red->nbTexture2D, paint);
        VN_edModelSetLTexture2D(red, paint);
        __VN_Texture3D *marble = VN_texture3DAllocate();
        VN_graflistAddData(list, marble, VN_GRAF_TEXTURE3D, VN_ADD_UNSELECTED);
        vn_texture3Dgassociate(car, marble);

        VN_globalMapListBuild();
        nameScene("town");
    }

    std::string allFiles() const
    {
        // A directory is listed in no fixed order, so the set sorts the paths to make two results
        // comparable. Only paths are compared: a new version shows as a new file, but a file
        // rewritten under its old name doesn't.
        std::set<std::string> files;
        for (const auto &entry : std::filesystem::recursive_directory_iterator(folder / "db"))
            files.insert(entry.path());
        std::string text;
        for (const std::string &file : files)
            text += file + "\n";
        return text;
    }
};

TEST_F(SceneLoad, GivesTheSceneThatWasSaved)
{
    makeTown();
    VN_sceneFrameUpdate(VN_frameCurrent); // as at the end of a load
    ASSERT_EQ(1, save(db));
    clearScene();
    // Set to the opposite of what is expected, so that the check below proves that the load
    // switches it on.
    VN_addInDictionary = 0;
    ASSERT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ(1, VN_addInDictionary);
    EXPECT_EQ("town", names(VN_CHAP_SCENES)); // no longer "no_name"
    EXPECT_EQ(db, dict->db);

    __VN_Elem *car = elem(VN_CHAP_MODELS, 0);
    EXPECT_EQ(VN_ELEM_SETTLED, car->isNew);
    EXPECT_EQ(3, vn_modelOf(car)->trans.z);
    EXPECT_EQ("15000 car1, 11000 activ, 113 etrnx, 111 road1, 102 road1", relations(car));
    // The road was number 1 when the scene was made, but it is number 2 here, as the pond comes
    // before it in the loaded scene. The relation must follow it to the new number.
    const VN_ARelation *drives =
        VN_elemdictGetRelationFromIds(dict, car, VN_REL_POSITION_CONSTRAINT, chapter(VN_CHAP_MODELS), 2);
    ASSERT_NE(nullptr, drives);
    // The animation file has number 0 and the translation curve number 1, so the activation curve
    // is number 2.
    EXPECT_EQ(2, drives->fcvElem);

    // Only the models moved by curves need saving, but another database must get the complete scene.
    vn_edGetDirtyFlags(dict);
    // Flags that are set by loading itself are masked out. What remains must be zero for the road
    // and the pond and nonzero for the car, whose translation has a curve.
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(i == 0, elem(VN_CHAP_MODELS, i)->dirty & ~vn_dirtySinceLoad) << i;
    // The new database has none of the files, so the save can't skip the models that count as
    // unchanged. Equal bytes then show that the loaded scene lost nothing on the way.
    ASSERT_EQ(1, save(makeDatabase("copy")));
    EXPECT_EQ(read("db/SCENES/town.1-0.dsc"), read("copy/SCENES/town.1-0.dsc"));
    EXPECT_EQ(read("db/ANIMATION/town-car1.1-0.ani"), read("copy/ANIMATION/town-car1.1-0.ani"));
    EXPECT_EQ(read("db/MODELS/town-car1.1-0.hrc"), read("copy/MODELS/town-car1.1-0.hrc"));
}

TEST_F(SceneLoad, GivesEveryKindOfObject)
{
    makeCity();
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    vn_edGetDirtyFlags(dict);
    for (const VN_ChapKind kind : {VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_CHAP_TEXTURES3D})
        for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i)
            EXPECT_EQ(vn_dirtySinceLoad, elem(kind, i)->dirty | elem(kind, i)->isNew)
                << elem(kind, i)->listNode->fullName;
    ASSERT_EQ(1, save(makeDatabase("copy")));
    EXPECT_EQ(read("db/SCENES/town.1-0.dsc"), read("copy/SCENES/town.1-0.dsc"));
}

// An animation file can also contain static values. But the position of a root comes from its scene.
TEST_F(SceneLoad, GivesElementsTheStaticValuesOfTheirAnimation)
{
    __VN_Model *car = newModel("car"), *wheel = newModel("wheel", car);
    VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    animate(wheel, VN_FCV_MODEL_TRANSLATION_X, 5);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    // Height is used because the curve drives only X, so 42 can come from nowhere but this record.
    // It is appended behind the curve and names element 1, the wheel. For element 0, the root, the
    // value of the scene would win.
    VN_HaStaticVal height = {VN_FCV_MODEL_TRANSLATION_Y, 42};
    FILE *file = fopen((folder / "db/ANIMATION/town-car1.1-0.ani").c_str(), "ab");
    ASSERT_TRUE(file && VN_elemdictWriteAnimation(file, &height, /*elem=*/1, /*kind=*/1, /*relId=*/-1,
                                                  /*occurrence=*/-1, /*active=*/1));
    fclose(file);

    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ(42, vn_modelOf(elem(VN_CHAP_MODELS, 1))->trans.y);
    // The static value must be applied to the wheel without getting an element of its own.
    EXPECT_EQ(2, dict->chapters[chapter(VN_CHAP_ANIMATION)].nbElems); // the file and its curve
}

// Structure keys store a pose: the values of all parameters of a hierarchy.
TEST_F(SceneLoad, GivesStructureKeysThatPutAHierarchyBackInItsPose)
{
    __VN_Model *arm = newModel("arm"), *hand = newModel("hand", arm);
    VN_graflistAddData(list, arm, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    arm->trans = {1, 2, 3};
    hand->scal = {4, 5, 6};
    nameScene("puppet");
    // The element has no data, so saving the scene stores only its name. The pose is then written
    // separately to "puppet-wave.1-0.key", the path under which the load looks for it, and this
    // must happen before the scene is cleared.
    add(VN_CHAP_STRUCT_KEYS, "wave", nullptr);
    ASSERT_EQ(1, save(db));
    const int inModels = chapter(VN_CHAP_MODELS);
    VN_elemdictSaveHierStructKey((folder / "db/STRUCT_KEYS/puppet-wave.1-0.key").c_str(), dict,
                                 &dict->chapters[inModels], db, inModels, vn_elementOf(arm));
    clearScene();
    ASSERT_EQ(1, load(db, "puppet.1-0"));

    __VN_Elem *key = elem(VN_CHAP_STRUCT_KEYS, 0), *root = elem(VN_CHAP_MODELS, 0);
    VN_HierAnim *pose = vn_animationOf(key);
    ASSERT_TRUE(pose);
    EXPECT_EQ(2, pose->nbElems);
    // The loaded pose only describes where its two parts are in the hierarchy. Each must be
    // resolved to a number, counted from the root, and then to an element before the pose can be
    // applied.
    for (int i = 0; i < 2; ++i) {
        const int index = VN_elemdictGetElemFromHierAnim(dict, pose, &pose->elems[i], root, /*rootIndex=*/0);
        pose->elems[i].elem = VN_elemdictGetElem(dict, inModels, index);
    }
    arm = vn_modelOf(root);
    hand = arm->son;
    // Both values are set to zero first, so that the checks can succeed only if the key restores
    // them.
    arm->trans = hand->scal = {};
    EXPECT_LT(
        0, VN_elemdictMapStructKey(dict, &VN_RD, key, /*index=*/0, root, /*selectedOnly=*/0, /*single=*/0));
    EXPECT_TRUE(arm->trans.x == 1 && arm->trans.y == 2 && arm->trans.z == 3);
    EXPECT_TRUE(hand->scal.x == 4 && hand->scal.y == 5 && hand->scal.z == 6);
    // VN_hieranimDispose releases what the pose contains and free() the pose itself. The element
    // must then forget the pointer, or clearing the scene would meet freed memory.
    VN_hieranimDispose(pose);
    ::free(pose);
    key->data = nullptr;
}

// Changes of cameras, lights and curves aren't marked, nor are those made by clients. Still, a save without changes
// must not write new versions.
TEST_F(SceneLoad, FollowedByASaveAddsNoVersions)
{
    makeTown();
    makeCity();
    ASSERT_EQ(1, save(db));
    const std::string files = allFiles();
    ASSERT_EQ(1, save(db));
    EXPECT_EQ(files, allFiles());

    // The first save after a load can write models that were moved by their curves.
    std::string settled, scene = "town.1-0";
    // The first pass loads "town.1-0" and saves, which may write new versions, and notes the files
    // and the scene's current name. The second pass loads that scene, and now its save must leave
    // the list of files as it is.
    for (const bool again : {false, true}) {
        clearScene();
        ASSERT_EQ(1, load(db, scene.c_str()));
        ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                    /*noNameCheck=*/0));
        if (again) {
            EXPECT_EQ(settled, allFiles());
        }
        settled = allFiles();
        scene = elem(VN_CHAP_SCENES, 0)->listNode->fullName;
    }

    // The colour is changed directly, without telling the editor, so the save has to find the
    // difference by itself. The light then needs a new file, and so the scene, which names that
    // file, needs a new version too.
    vn_lightOf(elem(VN_CHAP_LIGHTS, 0))->colour.red += 1;
    ASSERT_EQ(1, VN_dbSaveScene(db, dict, /*backup=*/0, /*selectedOnly=*/0, /*oldName=*/nullptr,
                                /*noNameCheck=*/0));
    EXPECT_NE(settled, allFiles());
    EXPECT_NE(scene, elem(VN_CHAP_SCENES, 0)->listNode->fullName);
}

// Files can be incomplete, for instance while they are copied. Programs save all that they have loaded, but an
// incomplete object may replace its file only after it was edited.
TEST_F(SceneLoad, OfCutFilesIsFollowedByASaveThatNamesThem)
{
    makeCity();
    // The city has neither a lattice nor a curve. Both are added so that files of these kinds
    // exist and can be cut below.
    VN_modelAddILattice(models[0], /*branch=*/0, /*index=*/0,
                        VN_latticeInitialize(2, 2, 2, VN_LATINTERP_LINEAR, VN_LATINTERP_LINEAR,
                                             VN_LATINTERP_LINEAR, {-1, -1, -1}, {1, 1, 1}));
    VN_edAddLattice(models[0], /*branch=*/0);
    animate(show("pond"), VN_FCV_MODEL_TRANSLATION_X, 5);
    ASSERT_EQ(1, save(db));
    std::string told;
    const Heard heard([&told](const vn_Message &message) { told += message.text; });
    // Each round saves a new version of the scene, so the latest file has to be looked up. Its
    // ending is removed because load() expects a name such as "town.2-0". Emptying told first
    // makes the messages belong to this load alone.
    const auto loadLatest = [&] {
        told = "";
        clearScene();
        const std::string scene = VN_findSceneFile(db->path, "town");
        return load(db, scene.substr(0, scene.rfind(".dsc")).c_str());
    };
    // The name must be that of a model in models, as the result of the search is used without a
    // check. Models are looked up anew after each load, since the earlier pointers are gone with
    // the cleared scene.
    const auto modelOf = [&](const std::string &name) {
        return *std::ranges::find(models, name, [](const __VN_Model *model) { return model->name; });
    };
    // The edited car must come last. Its save writes a new version, and from then on the scene no
    // longer names "town-car1.1-0", so cutting that file again would go unnoticed.
    const struct {
        const char *file;
        bool isEdited, isWholeMeanwhile = false;
    } cases[] = {{"ANIMATION/town-pond1.1-0.ani", false},   {"MODELS/town-car1.1-0.hrc", false},
                 {"CAMERAS/town-cam_int1.1-0.cam", false},  {"LATTICES/town-car1NLat.1-0.lat", false},
                 {"SHAPES/town-car1Shp.1-0.shp", false},    {"SETUP_VANT/town.1-0.sts", false},
                 {"MODELS/town-car1.1-0.hrc", false, true}, {"MODELS/town-car1.1-0.hrc", true}};
    for (const auto &[file, isEdited, isWholeMeanwhile] : cases) {
        SCOPED_TRACE(std::string(file) + (isEdited           ? ", edited"
                                          : isWholeMeanwhile ? ", whole by the save"
                                                             : ""));
        const std::filesystem::path path = folder / "db" / file;
        const std::string content = read((std::string("db/") + file).c_str());
        // Nine tenths are kept, for instance 900 of 1000 bytes. That leaves most of the object
        // readable but takes away its end, so the load succeeds and only reports the damage.
        std::filesystem::resize_file(path, content.size() * 9 / 10);
        ASSERT_EQ(1, loadLatest());
        EXPECT_NE(told.find("is damaged"), told.npos) << told;
        if (isWholeMeanwhile)
            std::ofstream(path) << content;
        // The pond is changed in every round, so that there is always something to save and the
        // scene gets a new version. The car changes only in the edited case, where isEdited adds
        // 1.
        ++modelOf("pond1")->renderMode;
        modelOf("car1")->renderMode += isEdited;
        ASSERT_EQ(1, save(db));
        const std::string scene = read(("db/SCENES/" + VN_findSceneFile(db->path, "town")).c_str());
        // stem() removes only the last ending, so "town-car1.1-0.hrc" gives "town-car1.1-0". While
        // the object is unedited, the new scene must still name this old file and not a copy made
        // from the incomplete data. An edited object must have gone to another version.
        EXPECT_EQ(!isEdited, scene.find(path.stem()) != scene.npos);
        // The full content is put back, so that the next round starts from whole files. This load
        // must be silent, which also shows that the save didn't spread the damage.
        std::ofstream(path) << content;
        ASSERT_EQ(1, loadLatest());
        EXPECT_EQ("", told);
    }
}

// In the other database the settings can't be completed later, so the readable part is copied.
TEST_F(SceneLoad, OfCutSettingsTakesTheRestIntoAnotherDatabase)
{
    show("pond");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const std::filesystem::path path = folder / "db/SETUP_VANT/town.1-0.sts";
    std::filesystem::resize_file(path, file_size(path) * 9 / 10);
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    ASSERT_EQ(1, save(makeDatabase("copy")));
    EXPECT_NE("", filesOf("copy/SETUP_VANT"));
}

// A spot light and its interest share a file. The relation that joins the two may contain a wrong number, which can be
// that of any light.
TEST_F(SceneLoad, OfAWrongPairKeepsAllLights)
{
    // The lights get the numbers 0, 1 and 2, and the interest of the spot light gets 3. So "2 3"
    // is the right pair in the relation below.
    for (const int type : {VN_LIGHT_POINT, VN_LIGHT_INFINITE, VN_LIGHT_SPOT})
        VN_newLight(type);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const std::string content = read("db/SCENES/town.1-0.dsc"), right = "2 3 2110";
    ASSERT_NE(content.find(right), content.npos);
    std::string told;
    const Heard heard([&told](const vn_Message &message) { told += message.text; });
    for (int pair = 0; pair < 16; ++pair) {
        // The 16 rounds try all pairs of numbers from 0 to 3: round 6 gives 6 / 4 = 1 and 6 % 4 =
        // 2. Only the three characters "2 3" are replaced, and the number of the relation stays.
        const int first = pair / 4, second = pair % 4;
        SCOPED_TRACE(testing::Message() << first << " " << second);
        std::string text = content;
        text.replace(text.find(right), 3, std::to_string(first) + " " + std::to_string(second));
        std::ofstream(folder / "db/SCENES/town.1-0.dsc") << text;
        clearScene();
        told = "";
        ASSERT_EQ(1, load(db, "town.1-0"));
        // Only the first number decides whether the relation is dropped. With 2 the spot light is
        // still named, and no complaint is expected whatever the second number is.
        EXPECT_EQ(first != 2, told.find("it is left out") != told.npos) << told;
        EXPECT_EQ(nullptr, vn_sceneFault()) << vn_sceneFault();
        // A name of its own for each round keeps the saved scenes apart. Loading the result once
        // more shows that the lights weren't just kept in memory but also reached the files.
        nameScene(("town" + std::to_string(pair)).c_str());
        ASSERT_EQ(1, save(db));
        const std::string saved = elem(VN_CHAP_SCENES, 0)->listNode->fullName;
        clearScene();
        ASSERT_EQ(1, load(db, saved.c_str()));
        EXPECT_EQ(3u, objectsOf(VN_CHAP_LIGHTS).size());
    }
}

// A camera and its interest share an animation file, and so do a spot light and its interest.
TEST_F(SceneLoad, GivesBothOfAPairTheirCurves)
{
    makeCity();
    // Elements 0 and 1 of the chapter must be the two partners. Each gets a curve of the same
    // type, so only the element can tell the curves apart when they are read from the shared file.
    auto animatePair = [this](VN_ChapKind kind, int type) {
        for (int i = 0; i < 2; ++i) {
            fcurve *curve = VN_fcurveAllocate(type, nullptr);
            VN_fcurveAddKey(curve, VN_fkeyCreate(0, 1, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
            VN_edFcvAdd(curve, elem(kind, i), chapter(kind), i);
        }
    };
    animatePair(VN_CHAP_CAMERAS, VN_FCV_FIELD_OF_VIEW);
    animatePair(VN_CHAP_LIGHTS, VN_FCV_SPOT_CONE);
    ASSERT_EQ(1, save(db));
    clearScene();
    ASSERT_EQ(1, load(db, "town.1-0"));
    for (const VN_ChapKind kind : {VN_CHAP_CAMERAS, VN_CHAP_LIGHTS}) {
        int curves = 0;
        // Searches the whole chapter instead of the first two elements, so the check doesn't
        // depend on the order in which the elements come back. If both curves went to one partner,
        // the count would be 1.
        for (int i = 0; i < dict->chapters[chapter(kind)].nbElems; ++i)
            curves +=
                VN_edFindFcv(elem(kind, i), VN_RELGR_PARAM,
                             kind == VN_CHAP_CAMERAS ? VN_ATTR_FIELD_OF_VIEW : VN_ATTR_SPOT_CONE) != nullptr;
        EXPECT_EQ(2, curves);
    }
}

// The scene is loaded into itself. All elements but the pictures come in again, with new names.
TEST_F(SceneLoad, IntoASceneLeavesTheNamesOfThatOne)
{
    makeCity();
    ASSERT_EQ(1, save(db));
    __VN_Elem *car = elem(VN_CHAP_MODELS, 0);
    VN_DbInfo *other = makeDatabase("other");
    ASSERT_EQ(1, save(other));
    // Saving elsewhere must not decide where the open scene belongs, so its own database is set
    // again. The load from the other one must then leave this setting alone.
    dict->db = db;
    EXPECT_FALSE(vn_hasUnsavedWork());
    ASSERT_EQ(1, load(other, "town.1-0"));
    EXPECT_TRUE(vn_hasUnsavedWork()) << "no file has both";
    EXPECT_EQ(db, dict->db);
    // The car that was here has its file and stays settled. The one that came in counts as newly
    // made, because it has a new name for which this database has no file yet.
    EXPECT_EQ(VN_ELEM_SETTLED, car->isNew);
    EXPECT_EQ(VN_ELEM_MADE, elem(VN_CHAP_MODELS, 1)->isNew);
    EXPECT_STREQ("car1", car->listNode->name);
    EXPECT_EQ("car1 car1_1", names(VN_CHAP_MODELS));
    EXPECT_EQ(1, VN_elemlistCountValidElems(&dict->chapters[chapter(VN_CHAP_PICTURES)]));
}

// The open scene keeps its camera, its length and its settings. Models that followed the camera of the loaded scene now
// follow this one.
TEST_F(SceneLoad, IntoASceneKeepsItsCameraItsLengthAndItsSettings)
{
    // The number of degrees is used twice, for the field of view and for the start of the fog.
    // This way the final checks can tell from a single number which scene a value comes from.
    const auto makeScene = [this](const char *name, float degrees, int end) {
        VN_procData->camera = VN_newCamera("camera", VN_CAMERA_PERSPECTIVE);
        VN_graflistAddData(list, VN_procData->camera, VN_GRAF_CAMERA, VN_ADD_UNSELECTED);
        VN_procData->camera->fov = degrees * float(M_PI) / 180;
        show(name);
        nameScene(name);
        VN_frameStart = 1;
        VN_frameEnd = end;
        VN_defaultControl.fog.fostrt = degrees;
    };
    makeScene("guest", 70, 48);
    // The name is read from the element and not assumed, because the formula has to match it
    // exactly.
    const std::string camera = elem(VN_CHAP_CAMERAS, 0)->listNode->name;
    for (const std::string &text :
         {"MOD guest1.etrnx = 1 + CAM " + camera + ".cmfov", std::string("SCENE guest.fostrt = 77")})
        addFormula(text);
    ASSERT_EQ(1, save(db));
    clearScene();
    // The camera is freed before makeScene() runs again, since that overwrites the only pointer to
    // it.
    cameraFree(VN_procData->camera);
    disposeCamera(&VN_procData->camera);

    makeScene("host", 30, 96);
    const VN_Camera *own = VN_procData->camera;
    ASSERT_EQ(1, load(db, "guest.1-0"));
    EXPECT_EQ("host1 guest1", names(VN_CHAP_MODELS));
    EXPECT_EQ(own, VN_procData->camera);
    // The host's camera and its interest make 2. If the guest's camera had come in, there would be
    // more.
    EXPECT_EQ(2, VN_elemlistCountValidElems(&dict->chapters[chapters::cameras]));
    EXPECT_EQ(96, VN_frameEnd);
    // Evaluates the formulas. The fog stays at 30, so the guest's formula for 77 isn't in force.
    // The guest model gets 1 + 30 = 31 from the host's camera; with its former camera it would be
    // 1 + 70 = 71.
    VN_sceneFrameUpdate(1);
    EXPECT_EQ(30, VN_defaultControl.fog.fostrt);
    EXPECT_FLOAT_EQ(31, vn_modelOf(elem(VN_CHAP_MODELS, 1))->trans.x);
}

// The loaded scene has half the frame rate of the open one. Its keys keep their seconds, and so must its waves.
TEST_F(SceneLoad, IntoASceneKeepsWavesWithTheirKeys)
{
    wave_list_struct *wave = vn_waveAllocate();
    wave->frame_start = 20;
    wave->frame_end = 50;
    vn_waveCreateIconMdl(wave);
    VN_waveInitDecay(wave);
    VN_graflistAddData(list, wave, VN_GRAF_WAVE, VN_ADD_UNSELECTED);
    nameScene("pond");
    ASSERT_EQ(1, save(db));
    VN_waveDispose(&wave);
    clearScene();

    show("host");
    nameScene("host");
    // Doubles the rate and keeps the former one, which must be restored at the end because it is
    // global. A moment at frame 20 of the loaded scene is frame 40 at the new rate, and frame 50
    // becomes 100.
    const float rate = std::exchange(VN_frameRate, 2 * VN_frameRate);
    ASSERT_EQ(1, load(db, "pond.1-0"));
    wave = vn_waveStatus.waves;
    ASSERT_TRUE(wave);
    EXPECT_EQ(40, wave->frame_start);
    EXPECT_EQ(100, wave->frame_end);
    // The first key of the decay lies at the start of the wave, so it must have moved to frame 40
    // as well.
    EXPECT_EQ(40, VN_fkeyFrame(&VN_getWaveFcurvePointer(wave, VN_FCV_WAVE_DECAY)->keys[0]));
    VN_waveDispose(&wave);
    VN_frameRate = rate;
}

TEST_F(SceneLoad, IntoASceneIsUndoneWithItsAnimation)
{
    makeTown();
    fcurve *fog = VN_fcurveAllocate(VN_FCV_FOG_START, nullptr);
    VN_fcurveAddKey(fog, VN_fkeyCreate(1, 20, /*slope=*/0, /*slopeFlags=*/0, VN_INTERP_LINEAR));
    __VN_Elem *scene = VN_edGetElemFromScene(nullptr);
    VN_edFcvAdd(fog, scene, chapter(VN_CHAP_SCENES), scene->index);
    __VN_Model *boat = show("boat"); // its animation belongs to no model
    // animate() gives the curve, whose hierRoot is the number of the animation that contains it.
    // That animation is then detached from the boat, so an undo that only goes through the models
    // would miss it.
    __VN_Elem *turn = vn_elementOf(animate(boat, VN_FCV_MODEL_ROTATION_X, 5));
    ASSERT_EQ(1, vn_animDissociate(chapter(VN_CHAP_MODELS), vn_elementOf(boat),
                                   elem(VN_CHAP_ANIMATION, turn->hierRoot)));
    ASSERT_EQ(1, save(db));
    clearScene();
    show("host");
    nameScene("host");
    // Deleted elements stay in the chapter and are only marked, so they must be skipped. A
    // multiset is used because names can occur twice.
    const auto living = [this] {
        std::multiset<std::string> names;
        const VN_ElemList &elems = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < elems.nbElems; ++i)
            if (elems.elems[i]->deleteState == VN_ELEM_LIVE)
                names.insert(elems.elems[i]->listNode->name);
        return names;
    };
    // The history is emptied first, so that the one undo below can only meet the load. It is
    // emptied again at the end, before the former setting returns.
    VN_historyDispose();
    const bool wasActive = vn_historyIsActive();
    VN_historySetActive(1);
    inOneCommand([&] { ASSERT_EQ(1, load(db, "town.1-0")); });
    const std::multiset<std::string> loaded = living();
    EXPECT_EQ(5, loaded.size());
    // Undo, redo and undo again. The redo must bring back exactly the names that the load gave,
    // and the second undo shows that redone elements can be removed too.
    for (const int redo : {0, 1, 0}) {
        EXPECT_EQ(1, VN_historyUndoRedo(redo));
        EXPECT_EQ(redo ? loaded : std::multiset<std::string>(), living());
    }
    VN_historyDispose();
    VN_historySetActive(wasActive);
    takeModels(); // the loaded models were removed by the undo
}

TEST_F(SceneLoad, MergesTheScenesThatItIncludes)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    std::filesystem::copy(folder / "db/MODELS/town-pond1.1-0.hrc", folder / "db/MODELS/tree.1-0.hrc");
    // The scene is written by hand because it must include another one. It has a model of its own,
    // a copy of the pond, but no relations or settings, so the relations checked below come from
    // the included town.
    std::ofstream(folder / "db/SCENES/world.1-0.dsc")
        << "SDSC3.7 ELEMENTS CHAPTER SCENES NBELEM 1 town.1-0 ; EndOfCHAPTER "
           "CHAPTER MODELS NBELEM 1 tree.1-0 ROOT ; EndOfCHAPTER EndOfELEMENTS "
           "RELATIONS EndOfRELATIONS ENVIRONMENT EndOfENVIRONMENT ";
    clearScene();
    ASSERT_EQ(1, load(db, "world.1-0"));
    EXPECT_EQ("world -", names(VN_CHAP_SCENES));
    EXPECT_EQ("tree car1 pond1 road1", names(VN_CHAP_MODELS));
    // The tree takes number 0 and moves the car from 0 to 1. The relations of the town were stored
    // with its own numbers, so they must be shifted to still reach the road and the curves.
    EXPECT_EQ("15000 car1, 11000 activ, 113 etrnx, 111 road1, 102 road1", relations(elem(VN_CHAP_MODELS, 1)));

    // The merged scene is saved, loaded and saved once more. Equal files show that it has become
    // an ordinary scene that no longer needs the town.
    ASSERT_EQ(1, save(makeDatabase("merged")));
    clearScene();
    ASSERT_EQ(1, load(VN_dbDirGetDatabaseFromName(&VN_dbdir, "merged"), "world.1-0"));
    ASSERT_EQ(1, save(makeDatabase("copy")));
    EXPECT_EQ(read("merged/SCENES/world.1-0.dsc"), read("copy/SCENES/world.1-0.dsc"));
}

TEST_F(SceneLoad, ThatFailsLeavesTheSceneAsItWas)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    // The capture has to start before the load, and it ends when the text is fetched.
    testing::internal::CaptureStderr();
    EXPECT_EQ(0, load(db, "nowhere.1-0"));
    EXPECT_EQ("Scene nowhere.1-0 can't be read: No such file or directory\n",
              testing::internal::GetCapturedStderr());
    EXPECT_EQ("town -", names(VN_CHAP_SCENES));
    EXPECT_EQ("car1 road1 pond1", names(VN_CHAP_MODELS));
    EXPECT_EQ(1, VN_addInDictionary);

    // An empty scene stays empty and can load another one.
    clearScene();
    EXPECT_EQ(0, load(db, "nowhere.1-0"));
    EXPECT_EQ("no_name", names(VN_CHAP_SCENES));
    EXPECT_EQ(1, load(db, "town.1-0"));
    EXPECT_EQ("town", names(VN_CHAP_SCENES));
}

// The rest would load as a smaller scene, which could then be saved.
TEST_F(SceneLoad, RefusesAScenePartOfWhichWasCut)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    const std::string town = read("db/SCENES/town.1-0.dsc");
    // The scene names the road before the cut town, and its settings would move the start to frame
    // 5. So the checks would notice a refusal that comes only after models or settings were taken
    // over.
    std::ofstream(folder / "db/SCENES/world.1-0.dsc")
        << "SDSC3.7 ELEMENTS CHAPTER MODELS NBELEM 1 town-road1.1-0 ROOT ; EndOfCHAPTER "
           "CHAPTER SCENES NBELEM 2 gone.1-0 ; town.1-0 ; EndOfCHAPTER EndOfELEMENTS "
           "RELATIONS EndOfRELATIONS ENVIRONMENT PLAYCTRL FRAME 5 6 5 1 EndOfPLAYCTRL EndOfENVIRONMENT ";
    const int start = VN_frameStart;
    // The town is empty, cut in half, or lacks only its last word and what follows. Even the last
    // case must be refused, as the end mark is the sign that nothing is missing.
    for (const size_t length : {size_t(0), town.size() / 2, town.rfind("EndOfENVIRONMENT")}) {
        std::ofstream(folder / "db/SCENES/town.1-0.dsc") << town.substr(0, length);
        testing::internal::CaptureStderr();
        EXPECT_EQ(0, load(db, "world.1-0")) << length;
        EXPECT_NE(std::string::npos, testing::internal::GetCapturedStderr().find("not complete"));
        EXPECT_EQ("car1 road1 pond1", names(VN_CHAP_MODELS));
        EXPECT_EQ("town -", names(VN_CHAP_SCENES));
        EXPECT_EQ(start, VN_frameStart);
    }
    std::ofstream(folder / "db/SCENES/town.1-0.dsc") << town;
    // "gone.1-0" still doesn't exist, yet the load succeeds. So an included scene that is absent
    // is tolerated, unlike one that is cut.
    EXPECT_EQ(1, load(db, "world.1-0"));
}

// Words are lost, repeated, exchanged or replaced, and files end anywhere. Whatever is left must be loaded, linked and
// evaluated without harm.
TEST_F(SceneLoad, OfDamagedDescriptionsDoesNoHarm)
{
    makeTown();
    makeCity();
    ASSERT_EQ(1, save(db));
    std::istringstream file(read("db/SCENES/town.1-0.dsc"));
    const std::vector<std::string> words{std::istream_iterator<std::string>(file), {}};
    // Numbers that are negative, too high or just beyond a 32-bit int, a path that leads out of
    // the database, words of the file's own structure in wrong places, and a name that is already
    // used.
    const char *const strange[] = {"-1",      "99999",        "2147483648",    "../../escape.1-0",
                                   "CHAPTER", "EndOfCHAPTER", "110",           "111",
                                   "300",     "400",          "town-car1.1-0", ";"};
    clearScene();

    // The fixed seed makes each run damage the same words, so a failing round can be repeated.
    // ROUNDS in the environment allows longer runs.
    std::mt19937 random(7);
    const int rounds = getenv("ROUNDS") ? atoi(getenv("ROUNDS")) : 60;
    for (int round = 0; round < rounds; ++round) {
        std::vector<std::string> damaged = words;
        // A round makes 1 to 4 changes: round 0 makes one, round 3 four, and round 4 one again.
        for (int i = 0; i < 1 + round % 4; ++i) {
            // Positions start at 1, so the first word stays in front and the files are still taken
            // for scenes. They are chosen anew for each change, because the length varies.
            const size_t position = 1 + random() % (damaged.size() - 1),
                         other = 1 + random() % (damaged.size() - 1);
            switch (random() % 4) {
            case 0:
                damaged[position] = strange[random() % std::size(strange)];
                break;
            case 1:
                std::swap(damaged[position], damaged[other]);
                break;
            case 2:
                damaged.erase(damaged.begin() + position);
                break;
            default:
                damaged.insert(damaged.begin() + position, damaged[other]);
            }
        }
        // Every fifth round also cuts the file after some word, keeping at least the first.
        if (round % 5 == 0)
            damaged.resize(1 + random() % damaged.size());

        std::ofstream out(folder / "db/SCENES/damaged.1-0.dsc");
        for (const std::string &word : damaged)
            out << word << ' ';
        // The file must be closed before the load, or the last words could still be in the buffer.
        out.close();
        // The load may succeed or fail, so its result isn't checked. What counts is that the list
        // of objects is consistent and that saving and clearing what is left also work.
        load(db, "damaged.1-0");
        EXPECT_EQ(nullptr, VN_graflistFault(list)) << round;
        save(db);
        clearScene();
    }
    EXPECT_EQ("db", filesOf("")); // nothing outside the database
}

// The model file still contains these models. Each must get an element again, in its place in the hierarchy.
TEST_F(SceneLoad, FindsModelsWhoseLinesAreMissing)
{
    __VN_Model *base = newModel("base");
    // The innermost call runs first, so the hierarchy goes from base to crane, rope and tong. Only
    // the base is added to the list, as the others hang below it.
    newModel(
        "tong",
        newModel("rope", newModel("crane", base))); // in this order the next line takes over a number
    VN_graflistAddData(list, base, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    const std::string content = read("db/SCENES/town.1-0.dsc");
    for (const char *missing : {"crane", "rope", "tong"}) {
        std::string text = content;
        const size_t name = text.find(std::string("town-") + missing), line = text.rfind('\n', name);
        ASSERT_NE(std::string::npos, name);
        // Removes the text from the line break before the name up to the one after it, so the
        // lines around it stay separate. Each round starts from the full content, so just one
        // model is missing at a time.
        text.erase(line, text.find('\n', name) - line);
        std::ofstream(folder / "db/SCENES/town.1-0.dsc") << text;
        clearScene();
        ASSERT_EQ(1, load(db, "town.1-0")) << missing;
        EXPECT_EQ(nullptr, vn_sceneFault()) << missing << ": " << vn_sceneFault();
        EXPECT_EQ(4, VN_elemlistCountValidElems(&dict->chapters[chapter(VN_CHAP_MODELS)])) << missing;
    }
}

TEST_F(SceneLoad, TakesAStreamAsItWasWritten)
{
    makeTown();
    VN_pDbiout = VN_pDbiin = db;
    const std::string before = names(VN_CHAP_MODELS) + ", " + names(VN_CHAP_ANIMATION);
    for (const bool selectedOnly : {false, true}) {
        // The selection matters only in the second round. models[2] is still the pond then,
        // because the stream keeps the order of the models and takeModels() has collected them
        // again.
        for (__VN_GrafNode *node = list->first; node; node = node->next)
            if (vn_modelOf(node) != models[2]) // the pond
                node->selected = VN_SELECTED_NODE;
        VN_pipe = tmpfile();
        EXPECT_EQ(1, VN_dbSaveScenePIPE(dict, selectedOnly));
        // Everything must have gone into the stream: no piped files are pending and the database
        // got no model files.
        EXPECT_EQ(0, VN_pipedFiles);
        EXPECT_EQ("", filesOf("db/MODELS"));

        // Reading starts where writing ended, so the stream must be set back first.
        rewind(VN_pipe);
        clearScene();
        EXPECT_EQ(1, VN_dbLoadScenePIPE(dict));
        // The load must consume the stream exactly to its end. Anything left over would be read as
        // the beginning of whatever comes next.
        EXPECT_EQ(EOF, getc(VN_pipe));
        fclose(VN_pipe);
        VN_pipe = nullptr;
        EXPECT_EQ("test", names(VN_CHAP_SCENES));
        EXPECT_EQ(selectedOnly ? "car1 road1" : "car1 road1 pond1", names(VN_CHAP_MODELS));
        EXPECT_EQ("car1 etrnx activ", names(VN_CHAP_ANIMATION));
        takeModels();
    }
}

// Models can have names that are invalid for files. Their elements get other names, which are also in the model's file.
TEST_F(SceneLoad, FindsNodesWhateverTheirNames)
{
    VN_pDbiout = VN_pDbiin = db;
    for (const bool shared : {false, true}) {
        __VN_Model *car = newModel("my car"), *wheel = newModel("left wheel", car);
        VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_modelChangeName(wheel, "left wheel");
        vn_elementOf(car)->shared = shared;
        if (shared) {
            ASSERT_EQ(1, save(db));
        } else {
            VN_pipe = tmpfile();
            ASSERT_EQ(1, VN_dbSaveScenePIPE(dict, /*selectedOnly=*/0));
            rewind(VN_pipe);
        }
        clearScene();
        // The first round goes through a stream and the second through files. The scene was never
        // named, so its file is "no_name.1-0".
        ASSERT_EQ(1, shared ? load(db, "no_name.1-0") : VN_dbLoadScenePIPE(dict));
        takeModels();
        // An element without an object would mean that its name wasn't found in the model's file.
        for (int i = 0; i < 2; ++i)
            EXPECT_NE(nullptr, elem(VN_CHAP_MODELS, i)->data.object) << shared;
        clearScene();
        if (VN_pipe)
            fclose(VN_pipe);
        VN_pipe = nullptr;
    }
}

// Elements that the user chooses in a database are added to the scene.
TEST_F(SceneLoad, OfSingleElementsAddsToTheScene)
{
    makeTown();
    ASSERT_EQ(1, save(db));
    clearScene();
    __VN_Model *tree = show("tree");
    animate(tree, VN_FCV_MODEL_TRANSLATION_X, 5);
    VN_sceneRefresh();
    const VN_Vector scaling = {1, 1, 1}, rotation = {0, 0, 0}, pose = {7, 0, 0};
    // The command moves the tree to 7 although a curve drives the same value. Updating the whole
    // scene after the load would put it back on its curve, which the check for 7 would show.
    inOneCommand([&] { VN_modelSetState(tree, &scaling, &rotation, &pose); });
    const int index = inOneCommand([&] {
        const int road =
            VN_elemdictAddElem(dict, chapter(VN_CHAP_MODELS),
                               VN_dbScnGetListNode("town-road1.1-0", /*extra=*/nullptr, /*cutSuffix=*/0));
        // This mark tells the loader which elements to read. The element is first added with just
        // the name of its file, and its object is there only after the load.
        elem(VN_CHAP_MODELS, road)->isNew = VN_ELEM_LOADING;
        EXPECT_EQ(1, VN_dbLoadElementsFromDict(dict, db, /*wholeScene=*/0, /*latestVersions=*/0));
        return road;
    });
    EXPECT_EQ(7, tree->trans.x) << "the pose stays";
    EXPECT_EQ("tree1 road1", names(VN_CHAP_MODELS));
    EXPECT_EQ("no_name", names(VN_CHAP_SCENES));
    __VN_Model *road = vn_modelOf(elem(VN_CHAP_MODELS, index));
    ASSERT_NE(nullptr, road);
    EXPECT_NE(nullptr, VN_findGlData(list, road, VN_GRAF_MODEL));
    // The road was loaded without takeModels(), so it is entered here to be freed with the others.
    models.push_back(road);
}

// Shaders belong to the scene in which they are.
TEST_F(SceneLoad, OfALightAloneLeavesItsShader)
{
    light *lamp = VN_newLight(VN_LIGHT_INFINITE);
    const int index = vn_elementOf(lamp)->index;
    // The shader is set in the light itself and then also registered with its element. Both are
    // needed, as the save goes through the elements.
    __VN_UDF *glow = lamp->shader = VN_udfAllocate();
    VN_udfSetName(glow, "glow");
    glow->chapterId = chapter(VN_CHAP_LIGHT_SHADERS);
    vn_udfReplace(lamp, chapter(VN_CHAP_LIGHTS), /*former=*/nullptr, glow);
    show("door");
    nameScene("town");
    ASSERT_EQ(1, save(db));
    // The name must be fetched now, since clearing the scene removes the element. The light's
    // number is used because its position in the chapter is fixed when it is made.
    const std::string file = elem(VN_CHAP_LIGHTS, index)->listNode->fullName;
    clearScene();

    const int loaded = VN_elemdictAddElem(
        dict, chapter(VN_CHAP_LIGHTS), VN_dbScnGetListNode(file.c_str(), /*extra=*/nullptr, /*cutSuffix=*/0));
    elem(VN_CHAP_LIGHTS, loaded)->isNew = VN_ELEM_LOADING;
    EXPECT_EQ(1, VN_dbLoadElementsFromDict(dict, db, /*wholeScene=*/0, /*latestVersions=*/0));
    const light *alone = vn_lightOf(elem(VN_CHAP_LIGHTS, loaded));
    ASSERT_NE(nullptr, alone);
    // The light must come back without any shader, not with a pointer to one that this scene
    // doesn't have.
    EXPECT_EQ(nullptr, alone->shader);
}

// Curves have moved the car, and the masses of bodies were computed. These aren't changes by the user, so "Delete" must
// not ask.
TEST_F(SceneLoad, LeavesNoModelUnsaved)
{
    __VN_Model *car = show("car"), *body = show("body");
    VN_modelAddDefinition(body, VN_MODELTYPE_MESH, VN_meshCube({1, 1, 1}, {-1, -1, -1}));
    animate(car, VN_FCV_MODEL_TRANSLATION_X, 5);
    vn_dynaGiveBodyRecords(body);
    body->chnVars = VN_dynachnvarAllocate(0);
    nameScene("town");
    ASSERT_EQ(1, save(db));
    clearScene();
    VN_standaloneRenderer = 0; // questions are possible
    ASSERT_EQ(1, load(db, "town.1-0"));
    VN_sceneUpdate(0.5f);
    EXPECT_FALSE(vn_hasUnsavedWork());
    VN_standaloneRenderer = 1;
    // Selects the models and nothing else, so that the deletion concerns just the objects that
    // could be taken for unsaved.
    for (__VN_GrafNode *node = list->first; node; node = node->next)
        node->selected = vn_modelOf(node) ? VN_SELECTED_HEAD : VN_SELECTED_NOT;
    DatabaseUser user;
    VN_historySetActive(1);
    VN_deleteSelection(/*noQuestions=*/0);
    // Nobody would have answered a question in the way of the test, so asked must be empty, and
    // the models must be gone from the list.
    EXPECT_TRUE(user.asked.empty());
    EXPECT_EQ(0, VN_graflistTypeCount(list, VN_GRAF_MODEL, VN_GRAF_SUBMODEL, nullptr));
    EXPECT_EQ(1, VN_historyUndoRedo(VN_UNDO)); // the test must free the models
    takeModels();
    VN_historyDispose();
}

} // namespace
