/*
 * Builds a second dictionary for rendering from the scene's own and checks how the two differ.
 * Elements of the scene keep their indices in it, so tests take an index from a model and look it
 * up on the other side. Models are shared, except that instances are replaced by copies of what
 * they show; materials are passed down from father to son, and an editor's preview can take the
 * place of either a material or a texture. After it is made, VN_renderSceneUpdate carries over
 * later changes of visibility and position. The last tests check helpers that need no such
 * dictionary.
 */
#include "core/render/render_dictionary.h"

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/render/render_choice.h"
#include "core/matter/texture3d.h"
#include "core/model/instance.h"
#include "core/model/transform.h"
#include "core/render/frame.h"
#include "core/system/temporary_value.h"
#include "core/system/tokens.h"
#include "tests/heard.h"
#include "tests/render/rendered_scene.h"

class RenderDictionary : public RenderedScene
{
  protected:
    // Keeps the default material and the expand flag, because VN_deleteRenderDictionary has to be
    // given both again.
    void create(bool expand, bool addDefault)
    {
        defaultMaterial = VN_createRenderDictionary(dict, &renderDict, expand, addDefault);
        expanded = expand;
        isMade = true;
    }

    void TearDown() override
    {
        // Deleted before the scene, since it shares the scene's models. Tests that never made a
        // dictionary, or have deleted it themselves, skip this.
        if (isMade)
            VN_deleteRenderDictionary(dict, &renderDict, defaultMaterial, expanded);
        RenderedScene::TearDown();
    }

    // Takes an index of the scene, or one past its models for a part that was added for an
    // instance.
    __VN_Elem *elemAt(int index) { return VN_elemdictGetElem(&renderDict, chapter(VN_CHAP_MODELS), index); }
    __VN_Model *modelAt(int index) { return vn_modelOf(elemAt(index)); }

    // Returns the index of the material that an element got, or -1.
    int materialOf(int index)
    {
        const auto materials = vn_relationTargets(&renderDict, elemAt(index), VN_RELGR_RENDER,
                                                  VN_REL_MODEL_MATERIAL, chapter(VN_CHAP_MATERIALS));
        return materials.empty() ? -1 : materials[0]->index;
    }

    VN_ElemDict renderDict = {};
    __VN_Elem *defaultMaterial = nullptr;
    int expanded = 0;
    bool isMade = false;
};

TEST_F(RenderDictionary, SharesTheModelsAndGivesThemMaterials)
{
    __VN_Material *red = paint("red", 1, 0, 0);
    __VN_Model *father = addSquare("father", red, 1, 0), *bare = addSquare("bare", nullptr, 1, 0);
    __VN_Model *son = addModel("son", father);
    link(son, father);
    create(true, true);
    const int fatherAt = father->elem, sonAt = son->elem, bareAt = bare->elem;
    // Without instances nothing is added, so the number of models is the same on both sides.
    EXPECT_EQ(dict->chapters[chapter(VN_CHAP_MODELS)].nbElems,
              renderDict.chapters[chapter(VN_CHAP_MODELS)].nbElems);
    EXPECT_EQ(father, modelAt(fatherAt));
    ASSERT_NE(nullptr, defaultMaterial);
    // A model without a material gets the default one; the son gets his father's, and mtrlSource
    // tells from which element it came.
    EXPECT_EQ(defaultMaterial->index, materialOf(bareAt));
    EXPECT_EQ(materialOf(fatherAt), materialOf(sonAt));
    EXPECT_EQ(fatherAt, elemAt(sonAt)->mtrlSource);
}

// They lie by texture coordinates, which only some kinds of models have.
TEST_F(RenderDictionary, WarnsOfPicturesThatCantLieOnTheirHeirs)
{
    std::string told;
    const Heard heard([&](const vn_Message &message) { told += message.text; });
    // The picture reaches the face by two ways, with the inherited material or from the father
    // itself. Both rounds leave their models in the scene, so the faces have different names and a
    // warning about the first can't pass for one about the second.
    for (const bool isOfMaterial : {true, false}) {
        __VN_Material *red = paint(isOfMaterial ? "papered" : "plain", 1, 0, 0);
        __VN_Model *father = addSquare(isOfMaterial ? "first" : "second", red, 1, 0),
                   *face = addModel(isOfMaterial ? "of material" : "of model", father);
        // A face is a kind without texture coordinates, so a UV picture can't lie on it.
        face->type = VN_MODELTYPE_FACE;
        if (isOfMaterial)
            addTexture(red, "tiles")->method = VN_T2D_UV;
        else
            vn_textureLink(&father->txt, &father->gTxt, &father->nbTxt, newTexture("tiles"));
        if (father->txt)
            father->txt->method = VN_T2D_UV;
        // Messages from building the scene don't count.
        told.clear();
        VN_propagate(dict);
        EXPECT_NE(told.npos, told.find(face->name)) << told;
        VN_renExit(father, /*freeCoords=*/0);
        // The fixture owns the texture and disposes of it in TearDown, so the father lets go of it
        // here.
        father->txt = father->gTxt = nullptr;
        father->nbTxt = 0;
    }
}

TEST_F(RenderDictionary, ReplacesInstancesByWhatTheyShow)
{
    __VN_Model *master = addSquare("master", paint("red", 1, 0, 0), 1, 0);
    __VN_Model *part = addModel("part", master);
    link(part, master);
    __VN_Model *instance = newModel("instance");
    instance->role = VN_ALGO_INSTANCE;
    VN_graflistAddData(list, instance, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
    VN_instSetRelation(instance, master);
    // Also the index of the first element that is added, which is the copy of the part.
    const int nbOfScene = dict->chapters[chapter(VN_CHAP_MODELS)].nbElems;

    create(true, false);
    __VN_Model *top = modelAt(instance->elem);
    // The instance's place is taken by a copy of the master with the same definition, while the
    // part is appended behind the scene's models.
    EXPECT_NE(instance, top);
    EXPECT_EQ(master->definition, top->definition);
    // An assertion, because the element behind the scene's models is used from here on.
    ASSERT_EQ(nbOfScene + 1, renderDict.chapters[chapter(VN_CHAP_MODELS)].nbElems);
    // The copy keeps the index of the part that it was made from.
    EXPECT_EQ(part->elem, modelAt(nbOfScene)->elem);
    // The way back: the index of an instance leads to its element in the scene.
    EXPECT_EQ(vn_elementOf(instance), VN_instanceElem(instance->elem, dict, &renderDict));

    // A part that is hidden by itself is missing in the instance, too; a part hidden together with the whole master
    // isn't.
    const auto seen = [&] {
        // Takes the states from the nodes, so it has to run before the part's state is set by
        // hand, or it could undo that.
        VN_edGetElementsGrafNodeInfo(dict);
        vn_elementOf(part)->dispState = VN_SHOW_HIDDEN;
        VN_renderSceneUpdate(0, nullptr, dict, &renderDict);
        return elemAt(nbOfScene)->dispState;
    };
    EXPECT_EQ(VN_SHOW_HIDDEN, seen());
    // The part is hidden as before; what changes is that its master now is too, so the part no
    // longer counts as hidden by itself.
    vn_elementOf(master)->grafNode->display = VN_SHOW_HIDDEN;
    EXPECT_EQ(VN_SHOW_VISIBLE, seen());

    // The copy follows the instance and has its visibility.
    instance->trans = {3, 0, 0};
    VN_modelUpdateSonState(nullptr, instance, VN_MODEL_ALONE);
    vn_elementOf(instance)->grafNode->display = VN_SHOW_HIDDEN;
    VN_edGetElementsGrafNodeInfo(dict);
    VN_renderSceneUpdate(0, nullptr, dict, &renderDict);
    // The translation is in the last row of the matrix.
    EXPECT_FLOAT_EQ(3, top->gmat[3][0]);
    EXPECT_EQ(0, elemAt(nbOfScene)->dispState);
}

// What is edited takes the place of what the scene has there.
TEST_F(RenderDictionary, ShowsWhatAnEditorPreviews)
{
    __VN_Material *red = paint("red", 1, 0, 0), *blue = paint("blue", 0, 0, 1);
    __VN_Model *ball = addSquare("ball", red, 1, 0);
    addTexture(red, "rust");
    // The ball is selected, as a model is when its look is being edited.
    vn_elementOf(ball)->grafNode->selected = VN_SELECTED_NODE;
    __VN_LclMap *label = newTexture("label");
    __VN_Texture3D *marble = VN_texture3DAllocate();
    // Each case names a kind of preview, the relation in which it must appear, the chapters of
    // both ends and the data expected there.
    const struct {
        VN_PreviewKind kind;
        VN_ChapKind owner, chapter;
        VN_RelationType relation;
        const void *shown;
    } cases[] = {
        {VN_PREVIEW_MATERIAL, VN_CHAP_MODELS, VN_CHAP_MATERIALS, VN_REL_MODEL_MATERIAL, blue},
        {VN_PREVIEW_GLOBAL_TEXTURE2D, VN_CHAP_MODELS, VN_CHAP_TEXTURES2D, VN_REL_GLOBAL_TEXTURE2D, label},
        {VN_PREVIEW_GLOBAL_TEXTURE3D, VN_CHAP_MODELS, VN_CHAP_TEXTURES3D, VN_REL_GLOBAL_TEXTURE3D, marble},
        {VN_PREVIEW_LOCAL_TEXTURE2D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES2D, VN_REL_LOCAL_TEXTURE2D, label},
        {VN_PREVIEW_LOCAL_TEXTURE3D, VN_CHAP_MATERIALS, VN_CHAP_TEXTURES3D, VN_REL_LOCAL_TEXTURE3D, marble}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.kind);
        // In place before the dictionary is made, and put back at the end of the round.
        const TemporaryValue edited(VN_prevStruct, VN_PreviewStructure{test.kind, ball, blue, label, marble});
        create(true, true);
        // Each preview is checked against the five relations, and just its own may show the edited
        // data. The label serves two of them, so a preview that landed in the wrong relation would
        // be noticed.
        for (const auto &other : cases) {
            const __VN_Elem *owner =
                other.owner == VN_CHAP_MODELS
                    ? elemAt(ball->elem)
                    : VN_elemdictGetElemFromData(&renderDict, chapter(VN_CHAP_MATERIALS), red, nullptr);
            const auto used = vn_relationTargets(&renderDict, owner, VN_RELGR_RENDER, other.relation,
                                                 chapter(other.chapter));
            // Exactly one target proves that the preview replaces what was there: with a local 2D
            // texture, the label must stand alone, without the rust.
            EXPECT_EQ(other.kind == test.kind, used.size() == 1 && used[0]->data == other.shown)
                << other.kind;
        }
        VN_deleteRenderDictionary(dict, &renderDict, defaultMaterial, expanded);
        // Keeps TearDown from deleting the last dictionary a second time.
        isMade = false;
    }
    // The fixture doesn't know of the marble, so it is freed here, after the last dictionary that
    // referred to it.
    VN_txt3dFree(nullptr, marble);
}

TEST_F(RenderDictionary, TellsWhetherThereIsSomethingToRender)
{
    __VN_Model *sheet = addSquare("sheet", nullptr, 1, 0);
    __VN_Elem *elem = vn_elementOf(sheet);
    struct Case {
        const char *what;
        int display, selection, mode, expected;
    };
    const Case cases[] = {
        {"shown", VN_SHOW_VISIBLE, VN_SELECTED_NOT, VN_VISIBLE_MODELS, 1},
        {"hidden", VN_SHOW_HIDDEN, VN_SELECTED_NODE, VN_VISIBLE_MODELS, 0},
        {"shown, the selected are wanted", VN_SHOW_VISIBLE, VN_SELECTED_NOT, VN_SELECTED_MODELS, 0},
        {"selected", VN_SHOW_VISIBLE, VN_SELECTED_NODE, VN_SELECTED_MODELS, 1}};
    for (const Case &c : cases) {
        // Set in the element itself, as the check reads the states there and not in the node.
        elem->dispState = c.display;
        elem->selState = c.selection;
        EXPECT_EQ(c.expected, VN_checkAllModels(dict, c.mode)) << c.what;
    }
}

TEST_F(RenderDictionary, NamesPicturesAndKeepsBlurWithinBounds)
{
    struct Name {
        const char *path, *base;
        int frame, withField, field, withSuffix;
        const char *expected;
    };
    // The parts are joined by dots, and field and suffix are left out unless wanted. A missing
    // slash after the directory is added, and a base name with a full path ignores the directory.
    const Name names[] = {{"/db/PICTURES", "shot", 12, 1, 2, 1, "/db/PICTURES/shot.12.2.pic"},
                          {"/db/PICTURES/", "shot", 12, 0, 0, 0, "/db/PICTURES/shot.12"},
                          {"/db", "/tmp/BWa", 1, 0, 0, 1, "/tmp/BWa.1.pic"}};
    for (const Name &n : names) {
        std::string directory = n.path;
        VN_picturePath = directory.data();
        char *name = VN_buildPicFileName(n.base, n.frame, n.withField, n.field, n.withSuffix);
        EXPECT_STREQ(n.expected, name);
        free(name);
    }
    // The path still points into a string that ended with the loop, so it goes back to the
    // fixture's folder.
    VN_picturePath = folder.data();
    // Text of nothing but white space counts as empty.
    EXPECT_EQ(1, VN_emptyString(" \t\n"));
    EXPECT_EQ(0, VN_emptyString(" a"));

    VN_defaultControl.xres = 720;
    camera.dofType = VN_DOF_EXPLICIT;
    camera.maxCoc = 200;
    float saved = 0;
    VN_clampMaxcoc(1, &saved);
    // The limit of 144 is a fifth of the width of 720. The former 200 is kept in saved, from which
    // VN_assignMaxcoc restores it.
    EXPECT_FLOAT_EQ(144, camera.maxCoc);
    VN_assignMaxcoc(1, saved);
    EXPECT_FLOAT_EQ(200, camera.maxCoc);
}
