// Writes the scene of the shader ball in the ray tracer's language: everything once, then only what a changed shader
// affects

#include <stdlib.h>

#include <memory>

#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/scene_text.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/mrTrans/tracer_run.h"
#include "core/mrTrans/translation/pictures.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/render/render_dictionary.h"
#include "core/system/process.h"
#include "editor/render/shader_preview.h"
#include "editor/render/shader_preview/preview_scene.h"

// Gives the ray tracer a ball that uses the shader. vn_PreviewDictionary links a dummy model to
// the material in VN_customPreviewArgs, and that material, directly or through a texture, to the
// shader instance; vn_writePreview() then translates the dictionary into text on the pipe. Frame 1
// also writes the declarations, view, lamp, plane and shapes, in an order that defines names
// before they are used. The translation depends on the global VN_ren, which is overwritten to suit
// the shader before the dictionary is scanned.
VN_CustomShaderPreviewArgs VN_customPreviewArgs = {};

// ---- The dictionary

static bool isOf(const __VN_UDF *instance, VN_ChapKind kind)
{
    return instance->chapterId == VN_cid.id[kind];
}

int vn_PreviewDictionary::add(int chapter, void *data)
{
    return VN_dictAddElemData(&dict, chapter, data);
}

void vn_PreviewDictionary::relate(int from, int fromIndex, int to, int toIndex, int relation)
{
    // The callee wants both chapters first and then both indices, unlike relate(), which takes
    // them in pairs.
    VN_elemdictAddUnCompleteRelation(&dict, &VN_RD, from, to, fromIndex, toIndex, relation, /*rule=*/1,
                                     /*position=*/-1);
}

// Builds the chain from ball to shader. For a 2D texture shader it is model, material, texture,
// shader; a volume shader hangs directly from the material. The current dictionary is remembered
// because the destructor has to pass the same one, even if another is current by then.
vn_PreviewDictionary::vn_PreviewDictionary(__VN_UDF *instance)
    : scene(vn_currentDict()), model(VN_modelAllocate("dummy_model"))
{
    VN_CustomShaderPreviewArgs &preview = VN_customPreviewArgs;
    VN_createRenderDictionary(scene, &dict, /*expand=*/0, /*addDefault=*/0);

    const int ballIndex = add(chapters::models, model),
              materialIndex = add(chapters::materials, &preview.material);
    ball = VN_elemdictGetElem(&dict, chapters::models, ballIndex);
    relate(chapters::models, ballIndex, chapters::materials, materialIndex, VN_REL_MODEL_MATERIAL);

    // The shader belongs to the material, or to a texture on it.
    int owner = chapters::materials, ownerIndex = materialIndex;
    if (isOf(instance, VN_CHAP_TEXTURE2D_SHADERS) || isOf(instance, VN_CHAP_ENVIRON_SHADERS)) {
        owner = chapters::textures2D;
        ownerIndex = add(owner, &preview.texture2D);
        relate(chapters::materials, materialIndex, owner, ownerIndex, VN_REL_LOCAL_TEXTURE2D);
    } else if (isOf(instance, VN_CHAP_TEXTURE3D_SHADERS)) {
        // This texture is initialized for each new dictionary, while the 2D one is used as the
        // texture editor left it.
        VN_texture3DInitialize(&preview.texture3D);
        owner = chapters::textures3D;
        ownerIndex = add(owner, &preview.texture3D);
        relate(chapters::materials, materialIndex, owner, ownerIndex, VN_REL_LOCAL_TEXTURE3D);
    }
    relate(owner, ownerIndex, instance->chapterId, add(instance->chapterId, instance), VN_REL_SHADER_INSTANCE);
}

vn_PreviewDictionary::~vn_PreviewDictionary()
{
    // The dictionary goes first because the model is an element of it. The 0 for expanded repeats
    // the one given as expand at its creation.
    VN_deleteRenderDictionary(scene, &dict, /*defaultMaterial=*/nullptr, /*expanded=*/0);
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// ---- The text

static constexpr char lampName[] = "_shaderball_light_1", planeMaterial[] = "_mtl_1";

static const char *onOff(bool on)
{
    return on ? "on" : "off";
}

// The comma at the end means that another parameter must follow. Lists therefore end with one that
// is written without a comma, shadow or lights.
static void writeVector(const char *name, VN_Vector v)
{
    VN_mrpipeFPRINTF("\t\"%s\" %f %f %f,\n", name, v.x, v.y, v.z);
}

static void writeNumber(const char *name, float number)
{
    VN_mrpipeFPRINTF("\t\"%s\" %f,\n", name, number);
}

// Declares the shaders of the lamp and of the plane's materials.
static void writeDeclarations()
{
    // The names and types have to match what writeLamp() and writePlaneMaterial() write.
    vn_mrpipeWrite("declare \"default_background\" (\n\tcolor\t\t\"square1\",\n\tcolor\t\t\"square2\",\n"
                   "\tcolor\t\t\"line\",\n\tscalar\t\t\"size1\",\n\tscalar\t\t\"size2\",\n"
                   "\tcolor\t\t\"diffuse\",\n\tarray light\t\"lights\" )\n"
                   "declare \"default_material\" (\n\tcolor\t\t\"ambient\",\n\tcolor\t\t\"diffuse\",\n"
                   "\tcolor\t\t\"specular\",\n\tscalar\t\t\"reflectivity\",\n\tscalar\t\t\"shiny\",\n"
                   "\tscalar\t\t\"transp\",\n\tarray light\t\"lights\" )\n"
                   "declare \"default_light\" (\n\tcolor\t\t\"color\",\n\tvector\t\t\"d1\",\n"
                   "\tboolean\t\t\"shadow\",\n\tscalar\t\t\"d2\",\n\tscalar\t\t\"d3\",\n\tscalar\t\t\"d4\",\n"
                   "\tscalar\t\t\"d5\" )\n");
}

static void writeView(const vn_PreviewScene &scene, int imageEnd)
{
    VN_mrpipeFPRINTF("view\noutput pipeline %d\n", imageEnd);
    VN_mrpipeFPRINTF("focal 50.0\nshutter 0.0\naperture 35.0\naspect 1.0\nresolution %d %d\nshadow on\n", scene.xres,
                     scene.yres);
    VN_mrpipeFPRINTF("min samples %d\nmax samples %d\nend view\n", scene.minSamples, scene.maxSamples);
}

static void writeLamp(const vn_PreviewScene &scene)
{
    // The lamp has to come before the materials, whose lists of lights name it.
    VN_mrpipeFPRINTF("light \"%s\" \"default_light\" (\n", lampName);
    writeVector("color", scene.lampColour);
    VN_mrpipeFPRINTF("\t\"shadow\" %s\n)\n", onOff(scene.lampCastsShadows));
    VN_mrpipeFPRINTF("origin %f %f %f\nend light\n", scene.lampPosition.x, scene.lampPosition.y,
                     scene.lampPosition.z);
}

// Both kinds of material get the same name, so writeShapes() needn't know which was chosen. Only
// the parameters of the chosen kind are written.
static void writePlaneMaterial(const vn_PreviewScene &scene)
{
    VN_mrpipeFPRINTF("material \"%s\" \"default_%s\" (\n", planeMaterial,
                     scene.isCheckered ? "background" : "material");
    if (scene.isCheckered) {
        writeVector("square1", scene.checker.square1);
        writeVector("square2", scene.checker.square2);
        writeVector("line", scene.checker.line);
        writeNumber("size1", scene.checker.size1);
        writeNumber("size2", scene.checker.size2);
        writeVector("diffuse", scene.checker.diffuse);
    } else {
        writeVector("ambient", scene.plain.ambient);
        writeVector("diffuse", scene.plain.diffuse);
        writeVector("specular", scene.plain.specular);
        writeNumber("reflectivity", scene.plain.reflect);
        writeNumber("shiny", scene.plain.shiny);
        writeNumber("transp", scene.plain.transp);
    }
    VN_mrpipeFPRINTF("\t\"lights\" [\"%s\"]\n)\nend material\n", lampName);
}

static void writeShapes(const vn_PreviewScene &scene, const std::string &material)
{
    const std::string name = vn_sceneQuoted(material);
    VN_mrpipeFPRINTF("sphere %f %f %s\n", scene.ballZ, scene.ballSize, name.c_str());
    // The plane is finite only if both sides are positive: 10 by 0 gives an infinite one.
    if (scene.hasPlane && scene.planeWidth > 0 && scene.planeHeight > 0)
        VN_mrpipeFPRINTF("plane %f %f %f \"%s\"\n", scene.planeZ, scene.planeWidth, scene.planeHeight, planeMaterial);
    else if (scene.hasPlane)
        VN_mrpipeFPRINTF("plane %f \"%s\"\n", scene.planeZ, planeMaterial);

    // The cut carries the ball's material. Only AT_DISTANCE and AT_POINT use the normal; NONE
    // writes nothing.
    const VN_Vector &n = scene.cutNormal, &p = scene.cutPoint;
    if (scene.cut == vn_PreviewScene::AT_Z)
        VN_mrpipeFPRINTF("cutplane %f %s\n", scene.cutZ, name.c_str());
    else if (scene.cut == vn_PreviewScene::AT_DISTANCE)
        VN_mrpipeFPRINTF("cutplane v %f %f %f %f %s\n", n.x, n.y, n.z, scene.cutDistance, name.c_str());
    else if (scene.cut == vn_PreviewScene::AT_POINT)
        VN_mrpipeFPRINTF("cutplane v %f %f %f v %f %f %f %s\n", n.x, n.y, n.z, p.x, p.y, p.z, name.c_str());
}

// Chooses render settings for a scene that only has to show this shader.
static void chooseSettings(const __VN_UDF *instance)
{
    const bool isSolid = isOf(instance, VN_CHAP_TEXTURE3D_SHADERS);
    // VN_ren is global, so it is reset at each call and nothing remains from an earlier shader or
    // render.
    VN_ren = VN_defaultControl;
    VN_ren.doshadow = isOf(instance, VN_CHAP_VOLUME_SHADERS) || isOf(instance, VN_CHAP_SHADOW_SHADERS);
    // A 3D texture shader switches on both kinds of textures, a 2D or environment shader only 2D
    // textures, and a volume or shadow shader neither.
    VN_ren.do2dtxt = isSolid || isOf(instance, VN_CHAP_TEXTURE2D_SHADERS) || isOf(instance, VN_CHAP_ENVIRON_SHADERS);
    VN_ren.do3dtxt = isSolid;
}

// Writes the ball's material with its textures and shaders. Returns the material's name.
static std::string writeBallMaterial(vn_PreviewDictionary *dictionary, __VN_UDF *instance)
{
    chooseSettings(instance);
    VN_udfSetActive(instance, /*active=*/1);
    VN_mentalShaderScan(&dictionary->dict, &VN_ren, /*wholeScene=*/1);

    vn_TracedScene traced(&dictionary->dict, dictionary->ball);
    VN_udfGenerateTextureDefs(/*frame=*/1, instance);
    vn_TracedPictures pictures;
    pictures.defineFrame(&traced, /*frame=*/1);
    vn_writeTextures(traced);
    float toCamera[4][4];
    vn_tracedCameraMatrix(&VN_database.camera, toCamera);
    // The shader's parameters may refer to lights of the scene, so these are written too, with the
    // matrix of the scene's camera.
    vn_writeLights(traced, toCamera, /*withShaders=*/false);
    // Starts with a comma because it continues the material's list of parameters. It makes the
    // lamp light the ball.
    const std::string lights = std::string(",\n\t\"lights\" [\"") + lampName + "\"]";
    vn_writeMaterial(traced, traced.materials[0], lights.c_str());
    return traced.materials[0].name;
}

// Frame 1 has to come first: later frames rely on the shader's declaration, the lamp and the
// shapes that it wrote.
void vn_writePreview(vn_PreviewDictionary *dictionary, __VN_UDF *instance, const vn_PreviewScene &scene, int imageEnd,
                     int frame)
{
    if (frame == 1) {
        VN_mrpipeFPRINTF("verbose %s\n", onOff(scene.isVerbose));
        // The shader has to be declared before the ball's material, which uses it, is written
        // below.
        VN_shaderGenerateCodes(instance->shader);
        VN_shaderGenerateLinks(instance->shader);
        vn_shaderGenerateDeclare(instance->shader);
        if (VN_resdir)
            VN_mrpipeFPRINTF("$include %s\n\n", vn_sceneQuoted(std::string(VN_resdir) + "/vantor.mi").c_str());
        else
            VN_mrpipeFPRINTF("$include <vantor.mi>\n\n");
        writeDeclarations();
        VN_mrpipeFPRINTF("frame 1\n");
        writeView(scene, imageEnd);
        writeLamp(scene);
        // writeShapes() names this material under the same condition, so the two tests have to
        // agree.
        if (scene.hasPlane)
            writePlaneMaterial(scene);
    }

    // Comes before the shapes, which need the name. As those aren't written again, a later frame
    // changes the ball by defining its material anew, which works only if the name stays the same.
    const std::string material = writeBallMaterial(dictionary, instance);
    if (frame == 1)
        writeShapes(scene, material);
    // The frame number and its time in seconds are part of the command only after FRAMECOUNTER ON.
    if (scene.countsFrames)
        VN_mrpipeFPRINTF("render %d %f end render\n", frame, VN_frameToSec(frame));
    else
        VN_mrpipeFPRINTF("render end render\n");
}
