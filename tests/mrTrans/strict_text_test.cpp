// Translates a scene that contains every kind of object, with each option on and off. The strict reader of the stand-in
// ray tracer then checks that everything a statement names is defined and has the right parameters. The text is also
// compared with the accepted one.

#include "core/database/dbdir.h"
#include "core/geometry/mesh.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/matter/shader.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/system/alloc.h"
#include "samples/scene_text_reader.h"
#include "tests/accepted.h"
#include "tests/mrTrans/translated_scene.h"

namespace
{

// Takes the place of a picture when a scene is read just to check it. Nothing is drawn; the
// objects reported at the end of each picture are added up, so a scene with two fields counts them
// twice.
struct Nobody : TracedPicture {
    void begin(const TracedView &) override {}
    void draw(const Polygon &, VN_Vector) override {}
    void end(int, int objects, int64_t) override { nbObjects += objects; }
    int nbObjects = 0;
};

// Builds one scene with four flat textures, a solid one, three materials, three meshes, three
// patches and a spot light. Tests change settings or attach shaders, then call mustHold, which
// translates the scene, records its new lines and reads it back strictly.
class StrictText : public Translation
{
  protected:
    static void SetUpTestSuite() { compareWithAccepted(); }

    void SetUp() override
    {
        Translation::SetUp();
        std::filesystem::create_directory(path("glazes"));
        VN_dbDirAddDatabase(&VN_dbdir, stringCopy("glazes"), stringCopy(path("glazes").c_str()))->type =
            VN_DB_SHADER_LIBRARY;

        for (const char *name : {"wood", "sky"})
            writePicture(name, 8, 4);
        __VN_Material *glaze = addMaterial("glaze"), *plain = addMaterial("plain"),
                      *spots = addMaterial("spots");
        spots->shadingModel = VN_SHADING_VERTEX_COLOUR;
        plain->staticBlur = 1;
        // One texture for each way of projecting, all on the same material. The order matters:
        // tests reach the textures by position, where 0 is the XY one and 3 the reflection.
        for (const VN_T2dMethod method : {VN_T2D_XY, VN_T2D_UV, VN_T2D_SPHERICAL, VN_T2D_REFLECTION}) {
            pictures.push_back(addTexture(glaze, method == VN_T2D_REFLECTION ? "sky" : "wood"));
            pictures.back()->method = int16_t(method);
            pictures.back()->roughness = 0.5f;
            pictures.back()->dialogFlag70 = method == VN_T2D_UV; // with displacement
            VN_updTxt2dEffects(pictures.back());
            VN_edModelSetLTexture2D(glaze, pictures.back());
        }
        marble = newMarble();
        marble->displacement = 1;
        marble->roughness = 1;
        vn_setEffectSwitches(*marble, marble->effectFlags);
        VN_edModelSetLTexture3D(glaze, marble);

        // A unit square, split into two triangles for the tile and the box and left as one
        // quadrilateral for the bare mesh.
        const std::vector<VN_Vector> points = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
        addSurface("tile", glaze, points, {{0, 1, 2}, {0, 2, 3}});
        VN_edModelSetMaterial(models.back(), spots);
        // The second triangle uses the material just added to the model, so one mesh has to be
        // translated with two materials.
        static_cast<VN_Mesh *>(models.back()->definition)->polygons[1].material = 1;
        addSurface("box", spots, points, {{0, 1, 2}, {0, 2, 3}})->bboxDisp = 1;
        addSurface("bare", /*material=*/nullptr, points, {{0, 1, 2, 3}});
        for (__VN_Material *material : {glaze, plain, spots})
            addPatch(material);
        // Gives the models mode 1 or 2, depending on whether their element number is even or odd,
        // so that both occur in one scene.
        for (__VN_Model *model : models)
            model->renderMode = 1 + int(model->elem) % 2;

        VN_defaultControl.ambiencr = 0.1f;
        VN_defaultControl.ambiencg = 0.2f;
        light *lamp = addLight(VN_LIGHT_SPOT, {0, 3, 3});
        lamp->area = 1;
        lamp->areaType = VN_AREA_DISK;
        std::ranges::copy(std::array{0.6f, 0.0f, 0.8f, 2.5f}, lamp->areaShape); // its axis and radius
        lamp->interest = {1, 0, -2};
        lamp->colour = {0.9f, 0.6f, 0.3f, 0};
        lamp->umbra = 0.25f;
        lamp->cone = 0.8f;
        lamp->spread = 0.3f;
    }

    void TearDown() override
    {
        VN_udfDisposeAll();
        // The lists of lens and output shaders belong to the body of a test and are gone by now.
        // With counts of zero, nothing follows the pointers that are left in the global settings.
        VN_defaultControl.tracer.mrnlnshd = VN_defaultControl.tracer.mrnotshd = 0;
        // The shader library was added last in SetUp, so it is the last entry. Its files are left
        // in place here.
        VN_dbDatabaseDelete(&VN_dbdir, VN_dbdir.dbs[VN_dbdir.count - 1], /*deleteFiles=*/0, /*onlyIfEmpty=*/0,
                            /*writeList=*/0, nullptr);
        Translation::TearDown();
    }

    // Adds a flat B-spline patch with the given material, or rather a model that has it as its
    // definition.
    void addPatch(__VN_Material *material)
    {
        VN_Patch *patch = VN_patchAllocate();
        patch->uType = patch->vType = VN_SPLINETYPE_BSPLINE;
        patch->uNbPoints = patch->vNbPoints = 4;
        patch->points = static_cast<VN_Hvector *>(VN_calloc(16, sizeof(VN_Hvector)));
        patch->pointFlags = static_cast<uint16_t *>(VN_calloc(16, sizeof(uint16_t)));
        // The 4 by 4 control points form a grid in the xy plane, all with weight 1: point 6 is at
        // x = 1, y = 2.
        for (int i = 0; i < 16; ++i)
            patch->points[i] = {float(i / 4), float(i % 4), 0, 1};
        // Computed from the types and points set above, so these calls have to come after them.
        VN_patchUpdateMatrix(patch);
        VN_patchUpdateSurface(patch);
        __VN_Model *model = newModel("cloth");
        VN_modelAddDefinition(model, VN_MODELTYPE_PATCH, patch);
        VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);
        VN_materialAssociate(model, material, /*force=*/1, /*askProjection=*/0, /*projection=*/0);
    }

    // Adds a custom shader, which takes the ray tracer's default parameters or not.
    __VN_UDF *addShader(VN_ChapKind kind, const std::string &name, bool takesDefaults)
    {
        // The suffix tells the kind of shader, so it is taken from the chapter in which the shader
        // is entered.
        const std::string file = name + "." + VN_getCustomSuffix(chapter(kind));
        std::ofstream(path("glazes/" + file))
            << "SDAT 1.0\n_FILETYPE\nVERSION 1.0\nDEFAULT " << (takesDefaults ? "ON" : "OFF")
            << "\n_END\n_SHADER_DECLARE\ndeclare " << name
            << "\nscalar depth\n_END\n_SHADER_LINKS\nCODE x.c\n_END\n";
        // Two objects stand for the shader: the instance is the element of the scene, and the
        // custom shader holds the description read from the file. They are joined once the
        // description is read, and then made active.
        __VN_UDF *instance = VN_udfAllocate();
        instance->name = stringCopy(name.c_str());
        instance->chapterId = chapter(kind);
        instance->elemIndex = add(kind, name.c_str(), instance);
        VN_CustomShader *shader = VN_shaderAllocate();
        VN_shaderInitialize(shader, file.c_str(), "glazes", vn_shdChapInfoFromChapId(chapter(kind)));
        VN_shaderGetDialog(shader);
        vn_udfSetShader(instance, shader);
        VN_udfSetActive(instance, /*active=*/1);
        return instance;
    }

    // Adds a shader and relates it to its owner, an element given by chapter and index. Without
    // that relation the shader would be in the scene's dictionary but belong to nothing.
    __VN_UDF *attachShader(VN_ChapKind owner, int index, VN_ChapKind kind, const std::string &name,
                           bool takesDefaults)
    {
        __VN_UDF *shader = addShader(kind, name, takesDefaults);
        relate(owner, index, kind, shader->elemIndex, VN_REL_SHADER_INSTANCE);
        return shader;
    }

    // Adds the lines that none of the former scenes of this test had.
    void addNewLines(const char *what)
    {
        std::string added = std::string(what) + ":\n";
        // The temporary folder differs from run to run, so its path is replaced before the text is
        // compared.
        std::istringstream scene(std::regex_replace(read(), std::regex(folder), "..."));
        for (std::string line; std::getline(scene, line);)
            if (!line.starts_with('#') && knownLines.insert(line).second) // comments tell the date
                added += line + "\n";
        addToAccepted(added);
    }

    // Translates the scene as it is now set up and checks the result in two ways: against the
    // accepted text and with the strict reader. The name of the case goes into each message.
    void mustHold(const char *what)
    {
        // A failure here leaves this method but not the test that called it, so the caller still
        // puts its setting back and goes on with the next case.
        ASSERT_EQ(VN_TRACER_DONE, translate()) << what << messages;
        addNewLines(what);
        const int file = open(path("out.mi").c_str(), O_RDONLY | O_CLOEXEC);
        Nobody nobody;
        // The reader throws at the first thing it can't accept. Catching that here names the case,
        // closes the file and lets the remaining cases run.
        try {
            SceneReader(file, "out.mi", &nobody).read();
        } catch (const std::exception &fault) {
            ADD_FAILURE() << what << ": " << fault.what();
        }
        close(file);
        // Three meshes and three patches make 6 objects. With fields the scene holds two pictures,
        // so 12 are expected.
        EXPECT_EQ(6 * (1 + VN_defaultControl.onfields), nobody.nbObjects) << what;
    }

    std::set<std::string> knownLines;
    std::vector<__VN_LclMap *> pictures;
    __VN_Texture3D *marble = nullptr;
};

} // namespace

TEST_F(StrictText, HoldsTogetherWhateverTheSettings)
{
    VN_RenControl &control = VN_defaultControl;
    // Each function is called with 0 to bring about its case and with 1 to return to the usual
    // setting. Those that ignore the argument leave their change in place for the cases after
    // them.
    const struct {
        const char *what;
        std::function<void(int)> set;
    } cases[] = {
        {"all", [](int) {}},
        {"no pictures", [&](int on) { control.do2dtxt = int16_t(on); }},
        {"no solid textures", [&](int on) { control.do3dtxt = int16_t(on); }},
        {"no reflections", [&](int on) { control.doreflct = int16_t(on); }},
        {"no refractions, no shadows", [&](int on) { control.dorefrct = control.doshadow = int16_t(on); }},
        {"fields with motion", [&](bool on) { control.onfields = control.tracer.mrmotblr = int16_t(!on); }},
        {"fade", [&](bool on) { control.fade.fadactiv = int16_t(!on); }},
        {"fog, filtered",
         [&](bool on) {
             // Fog and a different filter are switched together, as the two don't exclude each
             // other and one translation covers both.
             control.fog.fogactiv = int16_t(!on);
             control.tracer.mrfiltt = on ? 1 : 4;
         }},
        {"depth of field", [&](bool on) { camera.dofType = on ? VN_DOF_NONE : VN_DOF_LENS; }},
        {"projection plane off centre",
         [&](bool on) {
             // The offsets stay as they are afterwards; switching the plane off is enough to end
             // the case.
             camera.projPlaneActive = !on;
             camera.projPlaneOffset[0] = 0.2f;
             camera.projPlaneOffset[1] = 0.3f;
         }},
        {"rectangular lamp",
         [&](int) {
             // Nothing undoes this, so the next case, with range and shadows, is translated with a
             // rectangular lamp.
             lights[0]->areaType = VN_AREA_RECTANGLE;
             std::ranges::copy(std::array{0, 0, 0, 1, 2, 3, 5, 7, 9}, lights[0]->areaShape);
         }},
        {"lamp with a range and shadows",
         [&](bool on) {
             lights[0]->start = on ? 10000 : 17;
             lights[0]->end = on ? 20000 : 31;
             lights[0]->shadowType = on ? VN_SHADOW_NONE : VN_SHADOW_TRACED;
         }},
        {"round lamp",
         [&](int) {
             // The lamp stays round for the remaining cases.
             lights[0]->areaType = VN_AREA_SPHERE;
             lights[0]->areaShape[0] = 1.5f;
             lights[0]->areaSamplesU = 4;
         }},
        {"part of a picture",
         [&](bool on) {
             // The pictures are 8 by 4, so this range covers just a part. It too remains set, but
             // has no effect once the crop is switched off.
             pictures[0]->cropOn = !on;
             pictures[0]->cropU[0] = 1;
             pictures[0]->cropU[1] = 5;
             pictures[0]->cropV[1] = 2;
         }},
        {"contours and depths",
         [&](bool on) { control.tracer.mrcont = control.tracer.mrzpic = int16_t(!on); }},
    };
    for (const auto &test : cases) {
        // Must come before mustHold, and the opposite call after it, or settings of one case would
        // leak into the text of the next.
        test.set(0);
        mustHold(test.what);
        test.set(1);
    }
}

TEST_F(StrictText, HoldsTogetherWithShadersOfTheUser)
{
    const int glaze = elemOfMaterial(materials[0])->index;
    // The first round gives glaze three shaders that take the default parameters, the second gives
    // spots three that don't. The names end in 1 and 2 to keep them apart. The second scene still
    // contains the shaders of the first.
    for (const bool takesDefaults : {true, false}) {
        const std::string end = takesDefaults ? "1" : "2";
        const int spots = elemOfMaterial(materials[2])->index;
        const int material = takesDefaults ? glaze : spots;
        attachShader(VN_CHAP_MATERIALS, material, VN_CHAP_MATERIAL_SHADERS, "cracks" + end, takesDefaults);
        attachShader(VN_CHAP_MATERIALS, material, VN_CHAP_SHADOW_SHADERS, "shade" + end, takesDefaults);
        attachShader(VN_CHAP_MATERIALS, material, VN_CHAP_VOLUME_SHADERS, "smoke" + end, takesDefaults);
        mustHold("materials");
    }
    attachShader(VN_CHAP_TEXTURES2D, 0, VN_CHAP_TEXTURE2D_SHADERS, "grain", /*takesDefaults=*/true);
    // Texture 3 is the reflection, which is looked up by direction, so it gets an environment
    // shader instead of a texture shader.
    attachShader(VN_CHAP_TEXTURES2D, 3, VN_CHAP_ENVIRON_SHADERS, "dome", /*takesDefaults=*/true);
    attachShader(VN_CHAP_TEXTURES3D, 0, VN_CHAP_TEXTURE3D_SHADERS, "veins", /*takesDefaults=*/true);
    const int lamp = vn_elementOf(lights[0])->index;
    attachShader(VN_CHAP_LIGHTS, lamp, VN_CHAP_LIGHT_SHADERS, "lantern", /*takesDefaults=*/true);
    mustHold("textures and lights");

    // Camera and output shaders belong to the scene as a whole, so they are related to its default
    // description.
    const int sceneIndex = VN_elemdictCreateDefaultDsc(dict)->index;
    // The settings keep a pointer to this array and to the next one, so both must live until the
    // last translation below. TearDown sets their counts to zero.
    __VN_UDF *lens[] = {
        attachShader(VN_CHAP_SCENES, sceneIndex, VN_CHAP_CAMERA_SHADERS, "fisheye", /*takesDefaults=*/true)};
    __VN_UDF *output[] = {
        attachShader(VN_CHAP_SCENES, sceneIndex, VN_CHAP_OUTPUT_SHADERS, "glow", /*takesDefaults=*/false)};
    VN_defaultControl.tracer.mrlenshd = lens;
    VN_defaultControl.tracer.mroutshd = output;
    VN_defaultControl.tracer.mrnlnshd = VN_defaultControl.tracer.mrnotshd = 1;
    mustHold("camera and pictures");
    // The shaders attached in the earlier steps are still there, so the last scene is enough to
    // look for them all.
    const std::string scene = read();
    // One match isn't enough: a shader that is declared but used nowhere, or used without a
    // declaration, would give just that.
    for (const char *name :
         {"cracks1", "shade2", "smoke1", "grain", "dome", "veins", "lantern", "fisheye", "glow"})
        EXPECT_LT(1u, all(scene, (std::string("(\"") + name + "\")").c_str()).size())
            << name << " is declared and used";
}
