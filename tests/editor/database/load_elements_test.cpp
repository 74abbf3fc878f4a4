/*
 * Checks how elements that a scene only lists by name get their data from database files, and how
 * animations, poses and other precisions are applied to a scene. `enter` lists an element as still
 * to be loaded, `load` reads all that are marked so and returns what was reported on stderr, and
 * the tests then look at the data the elements point to. The animation tests build on this: they
 * write a file of curves, load it, expand it into one element per curve, and connect these to
 * models. Several tests set globals such as `VN_pDbiin`, the track filter or the history, and must
 * put back those that refer to the fixture.
 */
#include <filesystem>
#include <fstream>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/dbdir.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/hieranim.h"
#include "core/database/listnode.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/scenefile.h"
#include "core/database/scenefile/load_steps.h"
#include "core/geometry/mesh.h"
#include "core/geometry/primitive.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/transform.h"
#include "core/system/fileheader.h"
#include "dialogs/track_filter.h"
#include "editor/anim/dialogs.h"
#include "tests/database/current_scene.h"
#include "tests/database/memory_file.h"
#include "tests/database/sample_appearance.h"
#include "tests/editor/dialog_user.h"
#include "tests/folder.h"
#include "tests/one_command.h"

// A scene whose elements were listed by its description, and a database with their files
class LoadElements : public CurrentScene
{
  protected:
    // Files are looked up in one directory per chapter, so these must exist before a test writes
    // to them. The path is duplicated because `TearDown` releases it with `free`.
    void SetUp() override
    {
        CurrentScene::SetUp();
        for (const char *directory : {"MODELS", "ANIMATION", "CAMERAS", "MATERIALS", "LIGHTS"})
            std::filesystem::create_directory(folder / directory);
        VN_dbInfoInit(&db);
        db.path = strdup(folder.c_str());
    }

    // The current chapter's strings start as null and may still be null here, which `free`
    // accepts. `db.name` isn't released, so a test that sets it has to free it.
    void TearDown() override
    {
        free(db.path);
        free(db.curChap);
        free(db.curChapPath);
        CurrentScene::TearDown();
    }

    // Adds an element that is still to be loaded. `parent` is an element of the same chapter, or -1.
    int enter(VN_ChapKind kind, const char *name, int parent = -1, int relation = VN_REL_PARENT_LINK)
    {
        // The element starts without data. Its mark makes `load` read it, and the hierarchy info
        // is brought up to date after the relation is added, since levels and roots follow from
        // the relations.
        const int index = add(kind, name, nullptr);
        elem(kind, index)->isNew = VN_ELEM_LOADING;
        if (parent >= 0) {
            VN_elemdictAddRelation(dict, &VN_RD, index, parent, relation, 1, 0);
            VN_elemdictUpdateHierInfo(dict, chapter(kind), VN_RELGR_TRANSFO, relation);
        }
        return index;
    }

    std::string pathOf(const char *file) const { return folder / file; }

    // `VN_addInDictionary` is a global, so its former value is put back before returning. An empty
    // result means that nothing was reported.
    std::string load()
    {
        const int former = VN_addInDictionary;
        VN_addInDictionary = 0;
        testing::internal::CaptureStderr();
        VN_elemdictReadElements(dict, &db);
        VN_addInDictionary = former;
        return testing::internal::GetCapturedStderr();
    }

    __VN_Model *object(int index) { return vn_modelOf(elem(VN_CHAP_MODELS, index)); }

    const OwnFolder folder;
    VN_DbInfo db = {};
};

TEST_F(LoadElements, ElementsOfAHierarchyFindTheirNodesByName)
{
    __VN_Model *car = newModel("car"), *axle = newModel("axle", car);
    newModel("wheel", axle);
    newModel("wheel", car);
    ASSERT_EQ(1, VN_elemdictWriteModel(pathOf("MODELS/car.1-0").c_str(), car));

    const int root = enter(VN_CHAP_MODELS, "car");
    // There is no "door" in the file, so the axle entered below it has no parent node in which it
    // could be searched for.
    const int lost = enter(VN_CHAP_MODELS, "door", root), handle = enter(VN_CHAP_MODELS, "axle", lost);
    const int first = enter(VN_CHAP_MODELS, "wheel", root), second = enter(VN_CHAP_MODELS, "wheel", root);
    // Set on the root only; the check on the second wheel shows that loading hands it down to the
    // parts.
    elem(VN_CHAP_MODELS, root)->shared = 1;
    const std::string told = load();

    __VN_Model *top = object(root);
    ASSERT_TRUE(top && object(first) && object(second));
    models.push_back(top);
    EXPECT_STREQ("car", top->name);
    EXPECT_STREQ("axle", object(first)->father->name); // this one is found first
    EXPECT_EQ(top, object(second)->father);
    // The link must work both ways: the element points to the node, and the node holds the
    // element's index.
    EXPECT_EQ(second, object(second)->elem);
    EXPECT_EQ(1, elem(VN_CHAP_MODELS, second)->shared);

    EXPECT_EQ(nullptr, object(lost));
    EXPECT_STREQ("axle", object(handle)->name); // below a missing node, names are looked up from the root
    EXPECT_NE(told.npos, told.find("A model node named [door] was expected under root [car]")) << told;
    // First and last occurrence are the same, so the message appears exactly once: the axle below
    // the missing door isn't reported as well.
    EXPECT_EQ(told.find("expected under"), told.rfind("expected under")) << told;
}

TEST_F(LoadElements, ARingOfParentsIsWalkedOnce)
{
    __VN_Model *a = newModel("a");
    newModel("b", a);
    ASSERT_EQ(1, VN_elemdictWriteModel(pathOf("MODELS/a.1-0").c_str(), a));

    const int root = enter(VN_CHAP_MODELS, "a"), child = enter(VN_CHAP_MODELS, "b", root);
    // `enter` made "b" a child of "a"; this makes "a" a child of "b" too. In such a ring no
    // element is the top, so the levels are set by hand to make "a" the root. A walk that followed
    // the relations without noting where it has been would never end.
    VN_elemdictAddRelation(dict, &VN_RD, root, child, VN_REL_PARENT_LINK, 1, 0);
    elem(VN_CHAP_MODELS, root)->hierLevel = 0;
    elem(VN_CHAP_MODELS, child)->hierLevel = 1;
    load();
    ASSERT_TRUE(object(root) && object(child));
    models.push_back(object(root));
    EXPECT_EQ(object(root), object(child)->father);
}

TEST_F(LoadElements, AnInvalidFileIsToldAndReplaced)
{
    std::ofstream(pathOf("MODELS/box.1-0.hrc")) << "no model";
    const int box = enter(VN_CHAP_MODELS, "box");
    // This one has no data either, but it is marked as settled, so loading must neither read it
    // nor give it a default.
    const int settled = add(VN_CHAP_MODELS, "settled", nullptr);
    elem(VN_CHAP_MODELS, settled)->isNew = VN_ELEM_SETTLED;

    const std::string told = load();
    EXPECT_NE(told.npos, told.find("The model box (MODELS/box.1-0) is damaged: a default one")) << told;
    ASSERT_NE(nullptr, object(box)); // a cube
    models.push_back(object(box));
    EXPECT_EQ(nullptr, object(settled));
    // The damaged element got its default and is no longer marked, so a second load doesn't try
    // the file again.
    EXPECT_EQ("", load()); // nothing is left to read
}

TEST_F(LoadElements, EachCameraHasARecordOfItsOwn)
{
    VN_Camera *own = VN_newCamera("Camera", VN_CAMERA_PERSPECTIVE);
    // One record is written twice, as eye1 with x = 1 and as eye2 with x = 2, and so keeps x = 2
    // afterwards.
    for (const float x : {1.0f, 2.0f}) {
        own->position.x = x;
        const std::string path = pathOf("CAMERAS/eye") + std::to_string(int(x)) + ".1-0.cam";
        ASSERT_EQ(1, VN_elemdictWriteCamera(path.c_str(), own));
    }
    const int interest = enter(VN_CHAP_CAMERAS, "eye1"), other = enter(VN_CHAP_CAMERAS, "eye2");
    // An interest and its camera are two elements that share one record, so both must end up with
    // the same pointer.
    const int camera = enter(VN_CHAP_CAMERAS, "Camera", interest, VN_REL_CAMERA_PAIR);

    // The current camera exists before the load. The first file has to be read into this very
    // record, as others hold its address, and the second file needs a new one.
    VN_procData->camera = own;
    load();
    EXPECT_EQ(own, VN_procData->camera);
    VN_procData->camera = nullptr;
    VN_Camera *second = vn_cameraOf(elem(VN_CHAP_CAMERAS, other));
    EXPECT_EQ(own, elem(VN_CHAP_CAMERAS, interest)->data);
    EXPECT_EQ(own, elem(VN_CHAP_CAMERAS, camera)->data);
    ASSERT_TRUE(second && second != own);
    // The record held 2 before the load, so the 1 must have come from the file of eye1, and
    // reading eye2 didn't overwrite it.
    EXPECT_EQ(1, own->position.x);
    EXPECT_EQ(2, second->position.x);
    for (VN_Camera *gone : {own, second}) {
        cameraFree(gone);
        disposeCamera(&gone);
    }
}

// Files in one stream are read in the order in which a save writes them, not in the order of the chapters.
TEST_F(LoadElements, OneStreamHasModelsFirstAndAnimationsLast)
{
    __VN_Model *car = newModel("car");
    __VN_Material *paint = VN_materialAllocate();
    // A value to recognise: the original is disposed of before the load, so the 7 found at the end
    // was read from the stream.
    paint->exponent = 7;
    VN_HierAnim anim;
    VN_hieranimInit(&anim, chapter(VN_CHAP_MODELS));
    VN_hieranimAddElem(&anim, "car", -1);
    const std::string bytes = bytesOf([&](FILE *file) {
        piped(file, [&] {
            VN_elemdictWriteModel("", car);
            VN_elemdictWriteMaterial("", paint);
            VN_dbfileWriteBinHeader(file, VN_versionOutput, 0x5380F635);
            vn_hieranimBinaryWrite("MODELS", &anim, file);
            // The literal holds two zero bytes, the written one and its terminator. They follow
            // the list of animated elements, and no curve is written.
            fwrite("\0", 1, 2, file);
        });
    });
    disposeMaterial(paint);
    VN_hieranimDispose(&anim);

    // Entered in the reverse of the stream's order, so that reading in the order of entry would
    // fail.
    const int drive = enter(VN_CHAP_ANIMATION, "drive"), red = enter(VN_CHAP_MATERIALS, "red"),
              root = enter(VN_CHAP_MODELS, "car");
    readFrom(bytes, [&](FILE *file) {
        piped(file, [&] { EXPECT_EQ("", load()); });
        // The position must be exactly at the end: no part was skipped, and none read into the
        // next.
        EXPECT_EQ(long(bytes.size()), ftell(file));
        return 0;
    });

    __VN_Material *material = vn_materialOf(elem(VN_CHAP_MATERIALS, red));
    VN_HierAnim *read = vn_animationOf(elem(VN_CHAP_ANIMATION, drive));
    ASSERT_TRUE(object(root) && material && read);
    models.push_back(object(root));
    EXPECT_EQ(7, material->exponent);
    EXPECT_STREQ("car", VN_hieranimGetName(read, 0));
    disposeMaterial(material);
    // Disposing releases the contents only, so the record itself is freed separately.
    VN_hieranimDispose(read);
    free(read);
}

TEST_F(LoadElements, APrecisionIsReplacedByItsLatestVersion)
{
    for (const char *name : {"coarse", "fine"}) {
        // The son has the same name as its root, and by this name the test tells later which file
        // was read.
        __VN_Model *model = newModel(name);
        newModel(name, model);
        // In "car.3-1" the 3 is the version and the 1 the precision. So the step up from precision
        // 0 has to find version 3, although the present file is version 1.
        const char *file = name[0] == 'c' ? "MODELS/car.1-0" : "MODELS/car.3-1";
        ASSERT_EQ(1, VN_elemdictWriteModel(pathOf(file).c_str(), model));
    }
    std::ofstream(pathOf("MODELS/car.5-2.hrc")) << "no model";

    __VN_Elem *car = elem(VN_CHAP_MODELS, enter(VN_CHAP_MODELS, "car"));
    const auto replace = [&](bool down) {
        return VN_elemdictReplacePrecision(&db, dict, car, chapter(VN_CHAP_MODELS), car->index, down);
    };
    __VN_Model *finer = replace(false);
    ASSERT_NE(nullptr, finer);
    EXPECT_STREQ("fine", finer->son->name);
    EXPECT_STREQ("car.3-1", car->listNode->fullName);
    models.push_back(finer);

    // If the new file can't be read, the element keeps its present one.
    EXPECT_EQ(nullptr, replace(false));
    EXPECT_STREQ("car.3-1", car->listNode->fullName);
}

// ---- Animations

class LoadAnimations : public LoadElements
{
  protected:
    // These models are listed in the dictionary but aren't shown in views; `showModels` makes
    // others for the tests that need a selection.
    void SetUp() override
    {
        LoadElements::SetUp();
        car = addModel("car");
        wheel = addModel("wheel", car);
        VN_elemdictUpdateHierInfo(dict, chapter(VN_CHAP_MODELS), VN_RELGR_TRANSFO, VN_REL_PARENT_LINK);
    }

    void TearDown() override
    {
        const VN_ElemList &animations = dict->chapters[chapter(VN_CHAP_ANIMATION)];
        for (int i = 0; i < animations.nbElems; ++i) {
            void *data = animations.elems[i]->data;
            // Elements on level 0 stand for files and own a list of names, whereas those below own
            // a curve. The level decides how the untyped data is cast, so a wrong one would
            // dispose of the wrong type. Elements without data fall through both branches.
            if (data && animations.elems[i]->hierLevel == 0) {
                VN_hieranimDispose(static_cast<VN_HierAnim *>(data));
                free(data);
            } else if (auto *curve = static_cast<fcurve *>(data)) {
                VN_fcurveDispose(&curve);
            }
            animations.elems[i]->data = nullptr; // the curves are freed with their models
        }
        LoadElements::TearDown();
    }

    // Writes a file with one curve for each named element, which goes from 0 to `end` in a second. `switched`: the
    // relation that the curve switches on and off.
    void writeAnimation(std::initializer_list<const char *> names, float end, int switched = -1,
                        VN_ChapKind kind = VN_CHAP_MODELS, int fcvType = VN_FCV_MODEL_TRANSLATION_X)
    {
        VN_HierAnim anim;
        VN_hieranimInit(&anim, chapter(kind));
        for (const char *name : names)
            VN_hieranimAddElem(&anim, name, -1);

        FILE *file = fopen(pathOf("ANIMATION/drive.1-0.ani").c_str(), "wb");
        VN_dbfileWriteBinHeader(file, VN_versionOutput, 0x5380F635);
        vn_hieranimBinaryWrite(dict->chapters[chapter(kind)].name, &anim, file);
        // A curve refers to its element by position: curve `i` belongs to the i-th name in the
        // list written before. Names and curves must therefore be written in the same order.
        for (int i = 0; i < anim.nbElems; ++i) {
            fcurve *curve = VN_fcurveAllocate(switched < 0 ? fcvType : VN_FCV_ACTIVATION_CURVE, nullptr);
            VN_fcurveAddKey(curve, VN_fkeyCreate(0, 0, /*slope=*/0, /*slopeFlags=*/0, /*interp=*/0));
            VN_fcurveAddKey(curve, VN_fkeyCreate(1, end, /*slope=*/0, /*slopeFlags=*/0, /*interp=*/0));
            VN_elemdictWriteAnimation(file, curve, i, 0, switched, /*occurrence=*/0, /*active=*/1);
            VN_fcurveDispose(&curve);
        }
        fclose(file);
        VN_hieranimDispose(&anim);
    }

    // Loads the file and makes an element for each curve.
    int loadAnimation()
    {
        VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, VN_ELEM_SETTLED); // as after the load before
        const int file = enter(VN_CHAP_ANIMATION, "drive");
        load();
        // Reading yields only the file's element. Expanding adds the elements of the curves behind
        // it, so the first curve of the returned index `file` is at `file + 1`.
        VN_elemdictExpandAnimations(dict);
        return file;
    }

    // Follows the relation from the model's element to the animation chapter. The result is null
    // if the model has no such curve, which some tests check for.
    fcurve *curveOf(__VN_Model *model)
    {
        __VN_Elem *curve =
            VN_elemdictFindRelatedElem(dict, vn_elementOf(model), /*fwd=*/1, VN_RELGR_TRANSFO, relation(),
                                       chapter(VN_CHAP_ANIMATION), nullptr, nullptr);
        return vn_curveOf(curve);
    }

    // Makes new models, which are shown in views, unlike those of SetUp.
    void showModels()
    {
        // From here on `car` and `wheel` mean the new models. SetUp has already listed elements
        // with these names, so files for the new ones are written with `nameOf` rather than with
        // the plain names.
        car = newModel("car");
        wheel = newModel("wheel", car);
        VN_graflistAddData(list, car, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        vn_elemdictUpdateHierarchies(dict);
    }
    const char *nameOf(__VN_Model *model) { return vn_elementOf(model)->listNode->name; }

    // The relation is looked up from the curve type that `writeAnimation` uses by default. The
    // other values are filled in by the call and not needed.
    static int relation()
    {
        int relation, group, rule, component;
        VN_attdictGetInfoFromFcurve(&VN_ATD, VN_FCV_MODEL_TRANSLATION_X, &relation, &group, &rule,
                                    &component);
        return relation;
    }

    // The offset is in frames and delays the keys. Returned is the number of curves that were
    // connected to elements, so a curve that goes to a relation instead isn't counted.
    int connect(int file, __VN_Model *root, int offset)
    {
        return VN_elemdictSetAnimRelation(dict, &VN_RD, elem(VN_CHAP_ANIMATION, file), file,
                                          vn_elementOf(root), /*selectedOnly=*/0, /*asStored=*/0,
                                          /*firstOnly=*/0, offset);
    }

    __VN_Model *car, *wheel;
};

TEST_F(LoadAnimations, OfASceneFindTheirElements)
{
    // The dictionary has a car and a wheel but no ghost, so the third curve can't be connected.
    writeAnimation({"car.1-0", "wheel.1-0", "ghost.1-0"}, 10);
    const int file = loadAnimation();
    const std::string name = VN_fcvGetNameFromType(VN_FCV_MODEL_TRANSLATION_X);
    EXPECT_EQ("drive " + name + " " + name + " " + name, names(VN_CHAP_ANIMATION));
    // Index 0 is the file and the curves follow in the order of writing, so 2 is the wheel's. Its
    // prefix keeps the name of the element that it is meant for.
    EXPECT_STREQ("wheel", elem(VN_CHAP_ANIMATION, 2)->listNode->prefix);
    EXPECT_EQ(file, elem(VN_CHAP_ANIMATION, 2)->hierRoot);

    // Connecting starts from this relation between the root model and the file; the curves then
    // look for their elements in that hierarchy.
    VN_elemdictAddRelation(dict, &VN_RD, vn_elementOf(car)->index, file, VN_REL_MOD_ANIMATION, 1, 0);
    testing::internal::CaptureStderr();
    VN_elemdictSetAnimationRelations(dict, &VN_RD, /*selectedOnly=*/0);
    const std::string told = testing::internal::GetCapturedStderr();

    ASSERT_TRUE(curveOf(car) && curveOf(wheel));
    EXPECT_EQ(wheel, curveOf(wheel)->owner);
    EXPECT_NE(told.npos, told.find("No element [ghost.1-0] found to connect fcurve")) << told;
    // The curve without an element is removed from the list, and its place shows as "-".
    EXPECT_EQ("drive " + name + " " + name + " -", names(VN_CHAP_ANIMATION));
}

TEST_F(LoadAnimations, AppliedToAHierarchyAreMovedOrMerged)
{
    writeAnimation({"car"}, 10);
    // An offset of `rate` frames is one second, so the keys at 0 and 1 move to 1 and 2.
    const int rate = int(VN_frameRate);
    EXPECT_EQ(1, connect(loadAnimation(), car, rate));
    ASSERT_NE(nullptr, curveOf(car));
    EXPECT_FLOAT_EQ(1, curveOf(car)->keys[0].time);
    EXPECT_FLOAT_EQ(2, curveOf(car)->keys[1].time);

    writeAnimation({"car"}, 70);
    // Five seconds later the new keys are at 5 and 6, behind those at 1 and 2. The model keeps one
    // curve with all four, and the last has the value 70 at second 6.
    EXPECT_EQ(1, connect(loadAnimation(), car, 5 * rate));
    const fcurve *merged = curveOf(car);
    ASSERT_EQ(4, merged->nbKeys);
    EXPECT_FLOAT_EQ(70, merged->keys[3].value);
    EXPECT_FLOAT_EQ(6, merged->keys[3].time);
    EXPECT_EQ('-', names(VN_CHAP_ANIMATION).back()); // the element of the second curve is gone
}

// The curve belongs to the relation and isn't listed as one of the element.
TEST_F(LoadAnimations, SwitchRelations)
{
    const int models = chapter(VN_CHAP_MODELS);
    // The constraint between car and wheel has to exist before the file is connected, as the curve
    // is attached to this relation.
    VN_elemdictAddUnCompleteRelation(dict, &VN_RD, models, models, vn_elementOf(car)->index,
                                     vn_elementOf(wheel)->index, VN_REL_POSITION_CONSTRAINT, 1, 0, nullptr,
                                     /*active=*/1);
    writeAnimation({"car"}, 1, VN_REL_POSITION_CONSTRAINT);
    const int file = loadAnimation();
    EXPECT_EQ(0, connect(file, car, 0));
    EXPECT_EQ(file + 1,
              VN_elemdictGetRelation(dict, vn_elementOf(car), VN_REL_POSITION_CONSTRAINT, -1, 0)->fcvElem);
}

TEST_F(LoadElements, TheSelectedHierarchiesChangeTheirPrecision)
{
    // The first vertex serves as a mark: its x is 3 in the shown mesh and 7 in the finer file.
    const auto width = [](__VN_Model *model) {
        return static_cast<VN_Mesh *>(model->definition)->vertices[0].position.x;
    };
    const auto box = [](float x, const char *name) {
        VN_Mesh *mesh = VN_meshCube({1, 1, 1}, {-1, -1, -1});
        mesh->vertices[0].position.x = x;
        // Moving a vertex changes the faces around it, so the normals are computed after that.
        VN_meshComputesPolygonNormal(mesh, VN_MESH_ALL);
        return VN_modelGetNode(mesh, VN_MODELTYPE_MESH, name);
    };
    __VN_Model *shown = box(3, "car");
    models.push_back(shown);
    VN_graflistAddData(list, shown, VN_GRAF_MODEL, VN_ADD_SELECTED);
    VN_graflistSelectData(list, shown, VN_WHOLE_BRANCH);
    // The file has to carry the name of the element, which is why it is asked for and not assumed
    // to be "car".
    const std::string name = vn_elementOf(shown)->listNode->name, finer = name + ".1-1";
    __VN_Model *fine = box(7, name.c_str());
    ASSERT_EQ(1, VN_elemdictWriteModel(pathOf(("MODELS/" + finer).c_str()).c_str(), fine));
    // Once written, the finer model is gone from memory, so a width of 7 can come only from the
    // file.
    VN_modelDispose(&fine, VN_WITHOUT_BROTHERS);
    db.name = strdup("db");
    VN_DbInfo *const former = VN_pDbiin;
    VN_pDbiin = &db;

    const auto file = [&] { return std::string(vn_elementOf(shown)->listNode->fullName); };
    const std::string coarser = file();
    VN_historySetActive(1);
    // Run as one command, so that a single undo takes back both the geometry and the file name.
    inOneCommand([&] { VN_edReplacePrecision(0); });
    EXPECT_EQ(7, width(shown));
    EXPECT_EQ(finer, file());
    EXPECT_EQ(1, VN_historyUndoRedo(0)) << "edits may have been in no file";
    EXPECT_EQ(3, width(shown));
    EXPECT_EQ(coarser, file());
    EXPECT_EQ(1, VN_historyUndoRedo(1));
    EXPECT_EQ(7, width(shown));
    EXPECT_EQ(finer, file());
    VN_historySetActive(0);

    // The element already has precision 1 and no file goes beyond it, so model and name must stay
    // as they are.
    VN_edReplacePrecision(0);
    EXPECT_EQ(7, width(shown)) << "there is no finer one";
    EXPECT_EQ(finer, file());

    VN_pDbiin = former;
    free(db.name);
}

// In the Get menu, animation is loaded only for the selected elements, and only for tracks that pass the filter.
// Nothing else may stay in the scene.
TEST_F(LoadAnimations, GoToWhatIsSelected)
{
    VN_pDbiin = &db;
    showModels();
    const auto get = [&](VN_ChapKind kind, const char *file, bool filter) {
        // Earlier entries are settled first, so that only the file entered next is read.
        VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, VN_ELEM_SETTLED);
        enter(kind, file);
        testing::internal::CaptureStderr();
        VN_dbLoadHierAnimFromDict(dict, chapter(kind), filter);
        return testing::internal::GetCapturedStderr();
    };
    writeAnimation({nameOf(car), nameOf(wheel)}, 10);
    EXPECT_NE(std::string::npos,
              get(VN_CHAP_ANIMATION, "drive", false).find("Select at least one item first"));

    using enum dialogs::track_filter::Item;
    // Answers the filter dialog with a choice and OK. The scripted user lives only as long as this
    // call.
    const auto filterBy = [](int choice) {
        PresentUser user;
        user.dialogs = {{{choice}, {OK}}};
        EXPECT_EQ(1, VN_dialogFilterTracks());
    };
    VN_graflistSelectData(list, car, VN_ONLY_NODE);
    filterBy(CLEAR);
    VN_graflistUnselectAll(list);
    VN_graflistSelectData(list, wheel, VN_ONLY_NODE);
    get(VN_CHAP_ANIMATION, "drive", true);
    EXPECT_FALSE(curveOf(wheel)) << "filtered";
    filterBy(ALL);
    // The path track is taken out again after ALL, because the filter is a global table that
    // outlives this test.
    VN_setFilterTrackTable(0, VN_FCV_MODEL_PATH); // as at the start
    get(VN_CHAP_ANIMATION, "drive", true);
    ASSERT_TRUE(curveOf(wheel));
    // The file has curves for both models, but only the wheel is selected.
    EXPECT_FALSE(curveOf(car));
    // Counts what all three loads left behind: the refused and the filtered one must have removed
    // their file and curve elements again.
    EXPECT_EQ(2, VN_elemlistCountValidElems(&dict->chapters[chapter(VN_CHAP_ANIMATION)]))
        << "the file and one curve";
    // The global must not keep pointing to `db`, which is a member of this fixture.
    VN_pDbiin = nullptr;
}

// The curves of a spot light belong to the element of its interest, but the user selects the light.
TEST_F(LoadAnimations, GoToASelectedSpotLight)
{
    VN_pDbiin = &db;
    light *spot = VN_newLight(VN_LIGHT_SPOT);
    // For a spot light this yields the element of its interest, so its name goes into the file.
    __VN_Elem *interest = vn_elementOf(spot);
    ASSERT_TRUE(interest);
    writeAnimation({interest->listNode->name}, 10, /*switched=*/-1, VN_CHAP_LIGHTS, VN_FCV_SPOT_CONE);
    // The selection is made on the light's own node, and the load has to get from there to the
    // interest's element.
    for (__VN_GrafNode *node : vn_nodes(list))
        if (node->type == VN_GRAF_SPOT)
            VN_selectGrafnode(list, node, VN_ONLY_NODE);
    VN_elemdictSetNewFlag(dict, VN_ELEM_LOADING, VN_ELEM_SETTLED);
    enter(VN_CHAP_ANIMATION, "drive");
    EXPECT_EQ(1, VN_dbLoadHierAnimFromDict(dict, chapter(VN_CHAP_ANIMATION), 0));
    EXPECT_TRUE(VN_edFindFcv(interest, VN_RELGR_PARAM, VN_ATTR_SPOT_CONE));
    VN_lightDispose(spot);
    VN_pDbiin = nullptr;
}

// A model that is loaded again gets numbers for the names of its parts, and must move like the first one.
TEST_F(LoadAnimations, FindThePartsOfOtherCopies)
{
    VN_HierAnim anim;
    VN_hieranimInit(&anim, chapter(VN_CHAP_MODELS));
    for (const char *name : {"car.1-0", "wheel.1-0", "wheel_1.1-0"})
        VN_hieranimAddElem(&anim, name, -1);
    // The animation knows "wheel" and "wheel_1", and asked for is the part that corresponds to
    // "wheel". In the first case wheel_2 is "wheel" with a number, while wheel_1_1 comes from
    // "wheel_1". In the second, wheel_1 is a name of the animation itself and so is taken. An
    // equal name wins even if a numbered one comes before it. In the last case "wheel_2b" and
    // "wheels" aren't the name plus a number, so nothing fits.
    const struct {
        const char *guards;
        std::vector<const char *> parts;
        const char *wheel; // moves like "wheel"
    } cases[] = {{"the added number", {"wheel_2", "wheel_1_1"}, "wheel_2"},
                 {"a number that the part had before", {"wheel_1", "wheel_2"}, "wheel_2"},
                 {"the same name", {"wheel_2", "wheel"}, "wheel"},
                 {"a part that is gone", {"wheel_1", "wheel_2b", "wheels"}, nullptr}};
    for (const auto &[guards, parts, wheel] : cases) {
        __VN_Model *copy = addModel("car_1");
        for (const char *name : parts)
            addModel(name, copy);
        __VN_Elem *root = vn_elementOf(copy);
        const int index = VN_elemdictGetElemFromHierAnim(dict, &anim, &anim.elems[1], root, root->index);
        const __VN_Elem *part = elem(VN_CHAP_MODELS, index);
        // `EXPECT_STREQ` accepts null on either side and then passes only if both are null, which
        // covers the case without a match.
        EXPECT_STREQ(wheel, part ? vn_modelOf(part)->name : nullptr) << guards;
    }
    VN_hieranimDispose(&anim);
}

TEST_F(LoadAnimations, StructureKeysBringBackAPose)
{
    VN_pDbiin = &db;
    std::filesystem::create_directory(folder / "STRUCT_KEYS");
    showModels();
    // The pose is saved with x = 3 and the wheel then moved to 5, so the value tells whether the
    // pose was applied.
    wheel->trans.x = 3;
    VN_elemdictSaveHierStructKey(pathOf("STRUCT_KEYS/pose.1-0.key").c_str(), dict, /*list=*/nullptr, &db,
                                 chapter(VN_CHAP_MODELS), vn_elementOf(car));
    wheel->trans.x = 5;
    VN_graflistSelectData(list, car, VN_WHOLE_BRANCH);
    for (const bool passes : {false, true}) {
        VN_setFilterTrackTable(passes, VN_FCV_MODEL_TRANSLATION_X);
        // Entered anew in each pass, because a key's element is removed once it has been used,
        // even if the filter held back its values.
        enter(VN_CHAP_STRUCT_KEYS, "pose");
        EXPECT_EQ(1, VN_dbLoadHierAnimFromDict(dict, chapter(VN_CHAP_STRUCT_KEYS), 1));
        EXPECT_EQ(passes ? 3 : 5, wheel->trans.x);
    }
    EXPECT_EQ(0, VN_elemlistCountValidElems(&dict->chapters[chapter(VN_CHAP_STRUCT_KEYS)])) << "used once";

    // On an animated model, the pose lasts until the next frame, so that the user can key it.
    writeAnimation({nameOf(wheel)}, 10);
    connect(loadAnimation(), car, /*offset=*/0);
    ASSERT_TRUE(curveOf(wheel));
    VN_sceneUpdate(VN_frameToSec(VN_frameCurrent));
    // Makes sure that the curve has really moved the wheel away from 3; otherwise the last check
    // would pass without any pose being loaded.
    ASSERT_NE(3, wheel->trans.x);
    enter(VN_CHAP_STRUCT_KEYS, "pose");
    EXPECT_EQ(1, VN_dbLoadHierAnimFromDict(dict, chapter(VN_CHAP_STRUCT_KEYS), 1));
    EXPECT_EQ(3, wheel->trans.x);
    VN_pDbiin = nullptr;
}

// Loading a pose must also restore the goals of a chain, which move its joints.
TEST_F(LoadAnimations, ThePoseOfAChainComesBackAndIsUndone)
{
    VN_pDbiin = &db;
    std::filesystem::create_directory(folder / "STRUCT_KEYS");
    __VN_Model *root = VN_chainCreate({0, 10, 0}, {}), *end = root;
    for (int i = 0; i < 3; ++i)
        end = VN_chainAddJoint(end, /*is3D=*/1, /*byPosition=*/0, {}, 3, VN_IKCNS_NONE);
    models.push_back(root);
    // An inner joint, neither the root nor the end, so that turning it also moves the joint below.
    __VN_Model *joint = end->father;
    const auto turn = [&](float angle) {
        const VN_Vector angles = {0, 0, angle};
        VN_modelSetRotation(joint, &angles, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
    };
    turn(0.5f);
    VN_elemdictSaveHierStructKey(pathOf("STRUCT_KEYS/pose.1-0.key").c_str(), dict, /*list=*/nullptr, &db,
                                 chapter(VN_CHAP_MODELS), vn_elementOf(root));
    // The pose holds 0.5 and the chain now stands at 1. Loading must give 0.5, and undoing it must
    // lead back to 1.
    turn(1);
    VN_graflistSelectData(list, root, VN_WHOLE_BRANCH);
    VN_historySetActive(1);
    inOneCommand([&] {
        enter(VN_CHAP_STRUCT_KEYS, "pose");
        EXPECT_EQ(1, VN_dbLoadHierAnimFromDict(dict, chapter(VN_CHAP_STRUCT_KEYS), 1));
    });
    EXPECT_NEAR(0.5f, joint->vrot.z, 1e-4f);
    EXPECT_EQ(1, VN_historyUndoRedo(0));
    EXPECT_NEAR(1, joint->vrot.z, 1e-4f);
    // The recorded steps are dropped while the chain they were made on still exists.
    VN_historyDispose();
    VN_pDbiin = nullptr;
}
