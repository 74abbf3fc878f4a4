// Whatever a program changes after a save must be in the files of the next save.

#include <functional>
#include <set>
#include <string.h>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/channel/channel.h"
#include "core/database/elemdict.h"
#include "core/database/listnode.h"
#include "core/database/relation_types.h"
#include "core/geometry/spline_types.h"
#include "core/kinematics/particle.h"
#include "core/matter/camera.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/udf.h"
#include "core/model/model_types.h"
#include "core/system/thread.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/fcurve_key.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/lattice.h"
#include "sceneapi/light.h"
#include "sceneapi/light_properties.h"
#include "sceneapi/material.h"
#include "sceneapi/mesh.h"
#include "sceneapi/model.h"
#include "sceneapi/patch.h"
#include "sceneapi/relation.h"
#include "sceneapi/shader.h"
#include "sceneapi/spline.h"
#include "sceneapi/texture.h"
#include "tests/matter/sample_shader.h"
#include "tests/sceneapi/databases.h"

namespace
{

// Builds a small scene named town and checks what a save and a load keep of it. The main test goes
// through a table of changes, each with a way to make it and a way to read it back; the other
// tests deal with editor settings, unreadable files, single elements and names. SetUp needs its
// order: the library and its shader description must exist before a shader is made from them.
// Handles are looked up by name whenever they are needed, because a load builds the elements anew.
struct SavedChanges : Databases {
    void SetUp() override
    {
        Databases::SetUp();
        shots = makeDatabase("shots");
        library = makeDatabase("library");
        VN_DbInfo *info;
        ASSERT_EQ(0, QLN_databaseQLN2VANT(library, &info));
        // The record belongs to the loaded database, so this makes it a shader library for the
        // rest of the test.
        info->type = VN_DB_SHADER_LIBRARY;
        // Three parameters, since the rows below treat their curves differently: the key of depth
        // is set by the scene functions, the curve of width is destroyed, and the key of edited is
        // changed directly in memory.
        write("library/MATERIAL_SHADERS/gloss.mat", sampleDescription({"depth", "width", "edited"}));

        // Four rows of four points, the last raised to z 1. The mesh and the patch use all 16, the
        // spline the first 6.
        static const QLN_DVector grid[] = {{0, 0, 0, 1}, {1, 0, 0, 1}, {2, 0, 0, 1}, {3, 0, 0, 1},
                                           {0, 1, 0, 1}, {1, 1, 0, 1}, {2, 1, 0, 1}, {3, 1, 0, 1},
                                           {0, 2, 0, 1}, {1, 2, 0, 1}, {2, 2, 0, 1}, {3, 2, 0, 1},
                                           {0, 3, 1, 1}, {1, 3, 1, 1}, {2, 3, 1, 1}, {3, 3, 1, 1}};
        // Two polygons with four corners each: 0, 1, 5, 4 and 1, 2, 6, 5. They share the edge
        // between points 1 and 5.
        const int counts[] = {4, 4}, around[] = {0, 1, 5, 4, 1, 2, 6, 5};
        const int types[] = {VN_SPLINETYPE_CARDINAL, VN_SPLINETYPE_CARDINAL}, size[] = {4, 4};
        const short open[] = {0, 0};
        QLN_Elem made;
        // Names whatever was created last, as made is captured by reference. It must be called
        // before the next creation overwrites the handle.
        const auto named = [&](const char *name) {
            EXPECT_EQ(0, QLN_elementSetName(&other, &made, name)) << said();
        };
        // The first round makes mesh, spline and patch; the second makes meshInLattice,
        // splineInLattice and patchInLattice. Rows can thus change the same attribute on a model
        // with a lattice and on one without.
        for (const std::string ending : {"", "InLattice"}) {
            const auto finish = [&](const std::string &name) {
                named((name + ending).c_str());
                QLN_Elem lattice;
                if (!ending.empty()) {
                    EXPECT_EQ(0, QLN_modelAddLattice(&other, &made, /*branch=*/0, 1, 1, 1, &lattice))
                        << said();
                }
            };
            ASSERT_EQ(0, QLN_meshCreate(&other, 16, grid, 2, counts, around, &made)) << said();
            finish("mesh");
            ASSERT_EQ(0, QLN_splineCreate(&other, VN_SPLINETYPE_CARDINAL, /*closed=*/0, 6, grid, &made))
                << said();
            finish("spline");
            ASSERT_EQ(0, QLN_patchCreate(&other, types, open, size, grid, &made)) << said();
            finish("patch");
        }
        ASSERT_EQ(0, QLN_lightCreate(&other, VN_LIGHT_POINT, &made)) << said();
        named("lamp");
        // The mesh gets paint below. No model gets spare here, so that a later row can give it to
        // the patch.
        for (const char *name : {"paint", "spare"}) {
            ASSERT_EQ(0, QLN_materialCreate(&other, &made)) << said();
            named(name);
            ASSERT_EQ(0, QLN_texture2DCreate(&other, &made)) << said();
            named((name + std::string("Picture")).c_str());
        }
        const QLN_Elem mesh = find(VN_CHAP_MODELS, "mesh"), paint = find(VN_CHAP_MATERIALS, "paint");
        ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &mesh, &paint)) << said();
        const int glossy = other.chapIds.id[VN_CHAP_MATERIAL_SHADERS];
        ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &paint, &library, glossy, "gloss", &made)) << said();
        named("shine");
        // Each curve gets a single key with the value 5, so setting it to 7 later is a visible
        // change.
        for (const char *value : {"depth", "width", "edited"}) {
            QLN_Elem curve;
            ASSERT_EQ(0, QLN_mrshaderFcurveCreate(&other, &made, value, &curve)) << said();
            addKey(curve, 5);
        }
        ASSERT_EQ(0, QLN_fcurveCreate(&other, &mesh, VN_FCV_MODEL_TRANSLATION_X, &made)) << said();
        addKey(made, 5);
        ASSERT_EQ(0, QLN_sceneSetName(&other, "town"));
    }

    // Puts a key at frame 1. The value is set by a second call, which needs the handle from the
    // first.
    void addKey(const QLN_Elem &curve, float value)
    {
        QLN_SubElem key;
        ASSERT_EQ(0, QLN_fcurveKeyCreate(&other, &curve, 1, &key)) << said();
        ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &curve, 1, &key, &value)) << said();
    }

    QLN_Elem find(VN_ChapKind kind, const std::string &name)
    {
        const int chapter = other.chapIds.id[kind];
        const VN_ElemList &list = VN_elemDicts[other.dictIndex]->chapters[chapter];
        // Elements that are deleted can still be in the list, so the state is checked before the
        // name. The position in the list is the element's id in the handle.
        for (int i = 0; i < list.nbElems; ++i)
            if (list.elems[i]->deleteState == VN_ELEM_LIVE && list.elems[i]->listNode->name == name)
                return {other.dictIndex, chapter, i, -1, 0};
        ADD_FAILURE() << "there is no " << name;
        // The id -1 lets callers go on and test for a missing element with elemid >= 0.
        return {other.dictIndex, chapter, -1, -1, 0};
    }

    // Returns the curve of the model's position, or of the shader's parameter with this name.
    QLN_Elem curve(const char *parameter = nullptr)
    {
        QLN_Elem result;
        const QLN_Elem owner =
            parameter ? find(VN_CHAP_MATERIAL_SHADERS, "shine") : find(VN_CHAP_MODELS, "mesh");
        // Success doesn't mean that there is a curve: for one that was destroyed, a status of 0 is
        // expected and the caller has to look at elemid.
        EXPECT_EQ(0, parameter ? QLN_mrshaderFcurveGet(&other, &owner, parameter, &result)
                               : QLN_fcurveGet(&other, &owner, VN_FCV_MODEL_TRANSLATION_X, &result));
        return result;
    }

    int shots = 0, library = 0;
};

} // namespace

TEST_F(SavedChanges, AreThereAfterALoad)
{
    // The number from read must differ before and after change, and must be the same again after
    // the load. The text in what names the row in failure messages.
    struct Row {
        std::string what;
        std::function<void()> change;
        std::function<double()> read;
    };
    std::vector<Row> rows;

    // Changes that are made by attributes
    static constexpr struct {
        VN_ChapKind kind;
        // Empty for the camera, which is taken from the scene and not found by name.
        const char *name;
        int track;
        // Must differ from the value that the element has when its row begins, or the row fails
        // because nothing changed.
        double value;
    } attributes[] = {
        {VN_CHAP_MODELS, "mesh", VN_FCV_MESH_CREASE_ANGLE, 20},
        {VN_CHAP_MODELS, "meshInLattice", VN_FCV_MESH_CREASE_ANGLE, 20},
        {VN_CHAP_MODELS, "meshInLattice", VN_FCV_MESH_NORMALS, 0},
        {VN_CHAP_MODELS, "spline", VN_FCV_SPLINE_BASIS, VN_SPLINETYPE_BSPLINE},
        {VN_CHAP_MODELS, "splineInLattice", VN_FCV_SPLINE_BASIS, VN_SPLINETYPE_BSPLINE},
        {VN_CHAP_MODELS, "splineInLattice", VN_FCV_SPLINE_STEPS, 17},
        {VN_CHAP_MODELS, "splineInLattice", VN_FCV_SPLINE_CLOSED, 1},
        {VN_CHAP_MODELS, "patch", VN_FCV_PATCH_CURVES_U, 7},
        {VN_CHAP_MODELS, "patchInLattice", VN_FCV_PATCH_CURVES_U, 7},
        {VN_CHAP_MODELS, "patchInLattice", VN_FCV_PATCH_STEPS_V, 9},
        {VN_CHAP_MODELS, "spline", VN_FCV_MODEL_TRANSLATION_Y, 4},
        {VN_CHAP_MODELS, "patch", VN_FCV_NODE_VISIBLE, 0},
        {VN_CHAP_MODELS, "patch", VN_FCV_BRANCH_MATTE, 0.5},
        {VN_CHAP_MODELS, "meshInLattice", VN_FCV_RENDER_EXCLUDED, 1},
        {VN_CHAP_MATERIALS, "paint", VN_FCV_MATERIAL_EXPONENT, 12},
        {VN_CHAP_MATERIALS, "spare", VN_FCV_MATERIAL_EXPONENT, 12},
        {VN_CHAP_TEXTURES2D, "paintPicture", VN_FCV_TEXTURE2D_U_OFFSET, 0.25},
        {VN_CHAP_LIGHTS, "lamp", VN_FCV_LIGHT_COLOUR_RED, 0.25},
        {VN_CHAP_CAMERAS, "", VN_FCV_CAMERA_ASPECT, 2},
    };
    // The rows keep references to these entries. That is possible because the array is static and
    // outlives them.
    for (const auto &attribute : attributes) {
        // Looks the element up at each call. A handle taken while the table is built would be out
        // of date after the first row, which clears and loads the scene.
        const auto target = [this, &attribute] {
            QLN_Elem camera = {};
            if (!*attribute.name) {
                EXPECT_EQ(0, QLN_sceneGetCameras(&other, 1, &camera)) << said();
            }
            return *attribute.name ? find(attribute.kind, attribute.name) : camera;
        };
        rows.push_back({std::string(attribute.name) + ", attribute " + std::to_string(attribute.track),
                        [=, this, &attribute] {
                            const QLN_Elem element = target();
                            // Values go in as doubles whatever type the attribute has, and are
                            // converted to double again when read, so one table and one comparison
                            // serve switches, counts and fractions.
                            QLN_AttributeValue value = {QLN_TYPE_DOUBLE, {}};
                            value.value.d = attribute.value;
                            const int status =
                                QLN_elementSetAttribute(&other, &element, attribute.track, &value);
                            // A warning is accepted, since the check that counts is whether the
                            // value has changed and comes back.
                            EXPECT_TRUE(status == 0 || status == VN_ERR_WARNING) << status << said();
                        },
                        [=, this, &attribute] {
                            const QLN_Elem element = target();
                            QLN_AttributeValue value = {};
                            EXPECT_EQ(0, QLN_elementGetAttribute(&other, &element, attribute.track, &value))
                                << said();
                            EXPECT_EQ(0, QLN_attributeValueConvert(QLN_TYPE_DOUBLE, &value));
                            return value.value.d;
                        }});
    }

    // Changes that have functions of their own
    const int glossy = other.chapIds.id[VN_CHAP_MATERIAL_SHADERS];
    const auto shaderActive = [this](const char *name) {
        // The -1 remains if the call fails, and so can't be taken for on or off.
        short active = -1;
        const QLN_Elem shader = find(VN_CHAP_MATERIAL_SHADERS, name);
        EXPECT_EQ(0, QLN_mrshaderGetActive(&other, &shader, &active));
        return double(active);
    };
    const auto valueOf = [this](const char *parameter) {
        const QLN_Elem result = curve(parameter);
        // The -1 stands for a curve that is gone. No key here has this value, so the row that
        // destroys the curve of width ends at -1, before the save and after the load.
        float value = -1;
        if (result.elemid >= 0) {
            EXPECT_EQ(0, QLN_fcurveEval(&other, &result, 0, &value)) << said();
        }
        return double(value);
    };
    // Changes the one key that SetUp made from 5 to 7. Room for one handle is enough, as these
    // curves have no other key.
    const auto setKey = [this](const char *parameter) {
        const QLN_Elem result = curve(parameter);
        QLN_SubElem key;
        const float value = 7;
        ASSERT_EQ(0, QLN_fcurveGetKeys(&other, &result, 1, &key)) << said();
        ASSERT_EQ(0, QLN_fcurveKeySetValue(&other, &result, 1, &key, &value)) << said();
    };
    // With nullptr in place of a list, only the number of related elements is asked for. A row
    // that adds a relation is seen by a higher count.
    const auto countRelated = [this](VN_ChapKind kind, const char *name, int relation) {
        const QLN_Elem element = find(kind, name);
        int count = -1;
        EXPECT_EQ(0, QLN_relationGetNbElements(&other, &element, 0, relation, nullptr, &count)) << said();
        return double(count);
    };
    // These lambdas copy the helpers above, so the rows stay usable on their own. They too look up
    // their elements when they are called.
    const Row others[] = {
        {"a key of a model", [=] { setKey(nullptr); }, [=] { return valueOf(nullptr); }},
        {"a key of a shader", [=] { setKey("depth"); }, [=] { return valueOf("depth"); }},
        {"a key of a shader that the f-curve editor moves",
         [this] {
             EXPECT_EQ(0, qln_inScene(&other, [] {
                           // The search goes through the parameters of all shaders in the scene
                           // and keeps the last match, or the null pointer if there is none.
                           fcurve *edited = nullptr;
                           int cursor = 0;
                           while (const __VN_UDF *shader = vn_udfNext(&cursor))
                               for (const custom_value_struct *value = shader->values; value;
                                    value = value->next)
                                   edited = value->name && strcmp(value->name, "edited") == 0 ? value->fcv[0]
                                                                                              : edited;
                           // Without a curve there is no key to write to; the 1 makes the
                           // expectation around this call fail.
                           if (!edited)
                               return 1;
                           edited->keys[0].value = 7;
                           // The value was written straight into the key, past the scene
                           // functions, so this call is what reports the change. The next save
                           // must notice it.
                           vn_fcurveSetChanged(edited);
                           return 0;
                       }));
         },
         [=] { return valueOf("edited"); }},
        {"a shader's curve that goes",
         [this] {
             // The shader itself stays, so the later rows that switch it off still find it.
             QLN_Elem result = curve("width");
             ASSERT_EQ(0, QLN_fcurveDestroy(&other, &result)) << said();
         },
         [=] { return valueOf("width"); }},
        {"a curve that is switched off",
         [this] {
             const QLN_Elem result = curve();
             ASSERT_EQ(0, QLN_fcurveSetActive(&other, &result, 0)) << said();
         },
         [this] {
             short active = -1;
             const QLN_Elem result = curve();
             EXPECT_EQ(0, QLN_fcurveGetActive(&other, &result, &active)) << said();
             return double(active);
         }},
        {"a shader that is switched off",
         [this] {
             const QLN_Elem shader = find(VN_CHAP_MATERIAL_SHADERS, "shine");
             ASSERT_EQ(0, QLN_mrshaderSetActive(&other, &shader, 0)) << said();
         },
         [=] { return shaderActive("shine"); }},
        {"a shader that is attached",
         [=, this] {
             const QLN_Elem spare = find(VN_CHAP_MATERIALS, "spare");
             QLN_Elem made;
             ASSERT_EQ(0, QLN_elementMRShaderCreate(&other, &spare, &library, glossy, "gloss", &made))
                 << said();
         },
         [=, this] {
             const QLN_Elem spare = find(VN_CHAP_MATERIALS, "spare");
             QLN_Elem shader;
             // While spare has no shader, the query fails and the 0 stays. Once one is attached,
             // its active state must give another number.
             short active = 0;
             if (QLN_elementMRShaderGet(&other, &spare, glossy, 1, &shader) == 0) {
                 EXPECT_EQ(0, QLN_mrshaderGetActive(&other, &shader, &active));
             }
             return double(active);
         }},
        {"a material that is worn",
         [this] {
             const QLN_Elem patch = find(VN_CHAP_MODELS, "patch"), spare = find(VN_CHAP_MATERIALS, "spare");
             ASSERT_EQ(0, QLN_modelRelationCreateMat(&other, &patch, &spare)) << said();
         },
         [=] { return countRelated(VN_CHAP_MODELS, "patch", VN_REL_MODEL_MATERIAL); }},
        {"the models of a selective light",
         [this] {
             const QLN_Elem lamp = find(VN_CHAP_LIGHTS, "lamp"), mesh = find(VN_CHAP_MODELS, "mesh");
             // The relation counted by this row is made between the mesh and the lamp, after the
             // lamp has become selective.
             ASSERT_EQ(0, QLN_lightSetSelective(&other, &lamp, 1)) << said();
             ASSERT_EQ(0, QLN_relationCreate(&other, 1, &mesh, 1, &lamp, VN_REL_SELECTIVE_MODELS, nullptr))
                 << said();
         },
         [=] { return countRelated(VN_CHAP_LIGHTS, "lamp", VN_REL_SELECTIVE_MODELS); }}};
    // The attribute rows run first, then these. All work on one scene, so a row starts from what
    // the earlier ones have changed, saved and loaded.
    rows.insert(rows.end(), std::begin(others), std::end(others));

    for (const Row &row : rows) {
        SCOPED_TRACE(row.what);
        // Messages of earlier rows would otherwise be shown with a failure of this one.
        said().clear();
        // With the old state already in the files, a second save that misses the change leaves the
        // old value there, and the load brings it to light.
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
        const double before = row.read();
        row.change();
        const double changed = row.read();
        EXPECT_NE(before, changed);
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
        // Without clearing, the value could be the one still in memory and not the one from the
        // files.
        ASSERT_EQ(0, QLN_sceneClear(&other));
        ASSERT_EQ(0, QLN_sceneLoad(&shots, "town", &other)) << said();
        EXPECT_EQ(changed, row.read());
    }
}

// A scene made in the editor is loaded and saved by another program. That program has no devices and no windows, but
// must keep the settings for them. In between it works on a scene without such settings.
TEST_F(SavedChanges, ByProgramsWithoutAnEditorKeepItsSettings)
{
    // The exact text, with its spaces and line breaks, is searched for again at the end, so it
    // must survive both saves unaltered.
    const std::string layout = "WINDOW_LAYOUT \nWINDOW_TYPE L0_TOP \nPICTURE 'the PREVIEW.pic' \nZOOM YES";
    const std::string file = "shots/SETUP_VANT/town.1-0.sts";
    // Sets three things to look for later: a device glove with one degree of freedom, the particle
    // number 77 and the camera's autoFov.
    ASSERT_EQ(0, qln_inScene(&other, [] {
                  VN_chnInitialisation();
                  _vn_ChnDrv glove;
                  glove.name = "glove";
                  glove.dofs.resize(1);
                  glove.dofs[0].name = "thumb";
                  VN_chnGetChannelSetup()->drivers = {glove};
                  vn_particleStatus.UseCount = 1;
                  vn_particleStatus.Number = 77;
                  VN_procData->camera->autoFov = 1;
                  return 0;
              }));
    {
        // Only the first save is made as the editor would do it. The block ends this before the
        // rest of the test runs with the value 1.
        const TemporaryValue interactive(VN_standaloneRenderer, 0);
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    }
    std::string setup = read(file);
    const size_t position = setup.find("RENDERING_TYPE");
    // The layout goes in directly before this word, so the word must be in the file; an insertion
    // at npos would throw.
    ASSERT_NE(setup.npos, position);
    write(file, setup.insert(position, layout + "\n"));

    const TemporaryValue withoutEditor(VN_standaloneRenderer, 1);
    // Each round loads what the round before saved. The second thus reads files that were already
    // written without an editor, and a setting lost in the first can't return.
    int from = shots;
    for (const char *name : {"again", "once_more"}) {
        ASSERT_EQ(0, QLN_sceneClear(&other));
        ASSERT_EQ(0, QLN_sceneLoad(&from, "town", &other)) << said();
        from = makeDatabase(name);
        ASSERT_EQ(
            0, qln_inScene(&own, [] { return VN_particleSetupDefault() && VN_chnSetupDefault() ? 0 : 1; }));
        ASSERT_EQ(0, QLN_sceneSave(&from, &other)) << said();
    }
    ASSERT_EQ(0, QLN_sceneClear(&other));
    ASSERT_EQ(0, QLN_sceneLoad(&from, "town", &other)) << said();
    EXPECT_EQ(0, qln_inScene(&other, [] {
                  const _vn_Chns *devices = VN_chnGetChannelSetup();
                  // The order matters: the pointer and the number of drivers are checked before
                  // the first driver is read.
                  EXPECT_TRUE(devices && devices->drivers.size() == 1 && devices->drivers[0].name == "glove");
                  EXPECT_EQ(77, vn_particleStatus.Number);
                  EXPECT_EQ(1, VN_procData->camera->autoFov);
                  return 0;
              }));
    EXPECT_NE(std::string::npos, read("once_more/SETUP_VANT/town.1-0.sts").find(layout));
}

// If a colleague can't read a shader or a texture, saving must leave it in the scene.
TEST_F(SavedChanges, LeaveShadersAndTexturesThatCannotBeRead)
{
    namespace fs = std::filesystem;
    // Writes complete files first; they are the ones set aside below and put back later.
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    for (const char *chapter : {"MATERIAL_SHADERS", "TEXTURES2D"}) {
        SCOPED_TRACE(chapter);
        // The originals wait in kept while the scene is loaded and saved without them.
        const fs::path files = folder / "shots" / chapter, kept = folder / "kept";
        fs::copy(files, kept);
        for (const auto &entry : fs::directory_iterator(kept))
            if (entry.path().stem() != "Chapter") {
                fs::remove(files / entry.path().filename());
                fs::create_symlink("itself", files / entry.path().filename()); // leads nowhere
            }
        // This link points to itself, and the others point to it, so opening any of them fails.
        // Unlike missing permissions, this stops root as well.
        fs::create_symlink("itself", files / "itself");
        ASSERT_EQ(0, QLN_sceneClear(&other));
        ASSERT_EQ(0, QLN_sceneLoad(&shots, "town", &other)) << said();
        // Saves while the shaders or textures are unreadable. If the scene dropped its references
        // to them now, putting the files back wouldn't help.
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
        // Removes whatever this save put there, so that the originals alone are used. Renaming
        // also frees the name kept for the next chapter.
        fs::remove_all(files);
        fs::rename(kept, files);

        ASSERT_EQ(0, QLN_sceneClear(&other));
        ASSERT_EQ(0, QLN_sceneLoad(&shots, "town", &other)) << said();
        const QLN_Elem paint = find(VN_CHAP_MATERIALS, "paint");
        EXPECT_GE(curve("depth").elemid, 0);
        EXPECT_GE(find(VN_CHAP_TEXTURES2D, "paintPicture").elemid, 0);
        // It isn't enough that the shader is in the scene: the material itself must point to it
        // again.
        qln_inScene(&other, [&] {
            const __VN_Elem *elem = VN_elemdictGetElem(vn_currentDict(), paint.chapid, paint.elemid);
            EXPECT_TRUE(elem && elem->data && vn_materialOf(elem)->materialShader);
            return 0;
        });
    }
}

// The file with the curves of a hierarchy is an element like others.
TEST_F(SavedChanges, AnimationIsSavedByItself)
{
    // The scene goes to shots, the single element below to props, so the files found in props come
    // from the element saves.
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    const int chapter = other.chapIds.id[VN_CHAP_ANIMATION], props = makeDatabase("props");
    const VN_ElemList &list = VN_elemDicts[other.dictIndex]->chapters[chapter];
    QLN_Elem animation = {other.dictIndex, chapter, -1, -1, 0};
    // Picks a live element of the topmost level, the last one if there are several.
    for (int i = 0; i < list.nbElems; ++i)
        if (list.elems[i]->hierLevel == 0 && list.elems[i]->deleteState == VN_ELEM_LIVE)
            animation.elemid = i;
    // Must stop the test, since the id is used as an index below.
    ASSERT_GE(animation.elemid, 0);
    ASSERT_EQ(0, QLN_elementSave(&props, &other, &animation)) << said();
    // A plain save uses the element's own full name, while saving under another name gives walk
    // with the version 1-0.
    EXPECT_TRUE(
        exists("props/ANIMATION/" + std::string(list.elems[animation.elemid]->listNode->fullName) + ".ani"));
    ASSERT_EQ(0, QLN_elementSaveAs(&props, &other, &animation, "walk")) << said();
    EXPECT_TRUE(exists("props/ANIMATION/walk.1-0.ani"));
}

TEST_F(SavedChanges, AreFoundByNamesWithDots)
{
    for (const char *name : {"shot.5", "v1.2", "take.cam"}) {
        ASSERT_EQ(0, QLN_sceneSetName(&other, name)) << said();
        ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
        // The scene shot.5 is asked for as shot.5, shot.5.dsc, shot.5.1-0 and shot.5.1-0.dsc. The
        // dot in the name must not be taken for the start of a version or an extension.
        for (const std::string ending : {"", ".dsc", ".1-0", ".1-0.dsc"}) {
            ASSERT_EQ(0, QLN_sceneClear(&other));
            ASSERT_EQ(0, QLN_sceneLoad(&shots, (name + ending).c_str(), &other)) << name << ending << said();
            // The scene was empty before the load, so finding the patch shows that its content
            // came from the file.
            EXPECT_GE(find(VN_CHAP_MODELS, "patch").elemid, 0);
        }
    }
}

// Elements without a name of their own get the new name of the scene, too.
TEST_F(SavedChanges, KeepElementsApartWhenTheSceneIsRenamed)
{
    const auto addWall = [this] {
        QLN_Elem wall;
        // This function reports success by 1, unlike the others here, which return 0.
        ASSERT_EQ(1, qln_elemCreateModel(&other, nullptr, VN_MODELTYPE_NULL, &wall));
        ASSERT_EQ(0, QLN_elementSetName(&other, &wall, "wall")) << said();
    };
    ASSERT_EQ(0, QLN_sceneSetName(&other, "day"));
    addWall();
    ASSERT_EQ(0, QLN_sceneSave(&shots, &other)) << said();
    // The first wall is made and saved under day, the second under night. Going back to day brings
    // both into a scene of one name, where their full names must still differ.
    ASSERT_EQ(0, QLN_sceneSetName(&other, "night")) << said();
    addWall();
    ASSERT_EQ(0, QLN_sceneSetName(&other, "day")) << said();

    const VN_ElemList &models = VN_elemDicts[other.dictIndex]->chapters[other.chapIds.id[VN_CHAP_MODELS]];
    std::set<std::string> names;
    for (int i = 0; i < models.nbElems; ++i)
        EXPECT_TRUE(names.insert(models.elems[i]->listNode->fullName).second)
            << models.elems[i]->listNode->fullName;
}
