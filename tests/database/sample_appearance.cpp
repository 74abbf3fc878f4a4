/*
 * Builds filled-in materials, textures, cameras and lights for tests, and the bytes that the
 * binary writers make of them. Fractions come from one running counter shared by the builders, so
 * the values in a record depend on which builders ran before it. Shaders and user data hang from
 * the records as separate objects. Each file function builds a record, collects the writer's
 * output with pipedBytes and then frees the record, while callers of the plain builders have to
 * free theirs themselves.
 */
#include "tests/database/sample_appearance.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/matter/camera.h"
#include "core/matter/light.h"
#include "core/matter/light_types.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/system/text.h"
#include "tests/database/memory_file.h"

// Gives each number only once, and none above 1, which is the limit of ramps and scales.
static float next()
{
    // Dividing by a power of two keeps the values exact in a float, so they can be compared
    // without a tolerance. The first call gives 1/1024 and the 1024th gives 1.
    static int count = 0;
    return float(++count) / 1024;
}

static VN_Vector nextVector()
{
    const float x = next(), y = next(), z = next();
    return {x, y, z};
}

static VN_RGBA nextColour(float alpha)
{
    const float red = next(), green = next(), blue = next();
    return {red, green, blue, alpha};
}

static __VN_UserNode *someUserData(const char *text)
{
    __VN_UserNode *node = vn_newUserNode("note", 2);
    node->data = strdup(text);
    // The size leaves out the terminating zero: "of a light" gives 10.
    node->size = int(strlen(text));
    return node;
}

static __VN_UDF *someShader(const char *name, int order, VN_ChapKind chapter)
{
    __VN_UDF *shader = VN_udfAllocate();
    VN_strSet(&shader->name, name);
    shader->active = 1;
    shader->order = order;
    // The record holds an id looked up in VN_cid, not the enum value itself.
    shader->chapterId = VN_cid.id[chapter];
    return shader;
}

__VN_LclMap *sampleTexture2d(const char *picture)
{
    __VN_LclMap *texture = VN_textureAllocate();
    VN_strSet(&texture->picName, picture);
    VN_strSet(&texture->name, "bricks");
    // Starts over for each texture: the nineteen fields get 2 to 20, from anim to glFlagB. None is
    // 0 or 1, so a flag reduced to a truth value on its way through a file would show.
    int16_t number = 1;
    for (int16_t *field :
         {&texture->anim, &texture->interpolate, &texture->cropOn, &texture->cropU[0], &texture->cropU[1],
          &texture->cropV[0], &texture->cropV[1], &texture->cropSpare, &texture->uRepeat, &texture->vRepeat,
          &texture->uvSwap, &texture->uAlternate, &texture->vAlternate, &texture->masking,
          &texture->effectChannel, &texture->forceTransparency, &texture->dialogFlag70, &texture->glFlagA,
          &texture->glFlagB})
        *field = ++number;
    for (float *field :
         {&texture->uScale, &texture->vScale, &texture->uOffset, &texture->vOffset, &texture->blending,
          &texture->ambient, &texture->diffuse, &texture->specular, &texture->reflection,
          &texture->transparency, &texture->roughness, &texture->refMap, &texture->rotation})
        *field = next();
    for (VN_Vector *field : {&texture->rot, &texture->scal, &texture->trans})
        *field = nextVector();
    texture->shader = someShader("rust", 3, VN_CHAP_TEXTURE2D_SHADERS);
    texture->userData = someUserData("of a texture");
    return texture;
}

__VN_Texture3D *sampleTexture3d()
{
    __VN_Texture3D *texture = VN_texture3DAllocate();
    VN_strSet(&texture->name, "oak");
    // Five different whole numbers, so that two exchanged fields show.
    texture->kind = 1;
    texture->nbIter = 5;
    texture->alphaMapping = 2;
    texture->effectMapping = 4;
    texture->displacement = 6;
    for (float *field :
         {&texture->frequency, &texture->angle, &texture->turbulence, &texture->exponent, &texture->blending,
          &texture->fct1, &texture->fct2, &texture->fct3, &texture->ambient, &texture->diffuse,
          &texture->specular, &texture->reflection, &texture->transparency, &texture->roughness})
        *field = next();
    for (VN_Vector *field : {&texture->scale, &texture->rotation, &texture->translation})
        *field = nextVector();
    // The argument is evaluated before the function's body, so alpha takes the first of each four
    // numbers and red the second.
    for (VN_RGBA &colour : texture->colors)
        colour = nextColour(next());
    texture->udf = someShader("grain", 4, VN_CHAP_TEXTURE3D_SHADERS);
    texture->userData = someUserData("of a solid texture");
    return texture;
}

__VN_Material *sampleMaterial()
{
    __VN_Material *material = VN_materialAllocate();
    snprintf(material->name, sizeof material->name, "wall");
    material->shadingModel = VN_SHADING_VERTEX_COLOUR;
    material->fileShort = 2;
    material->staticBlur = 3;
    for (float *field : {&material->fileFloat, &material->exponent, &material->reflect, &material->transp,
                         &material->refraction, &material->blurWidth, &material->blurDecay})
        *field = next();
    for (VN_RGBA *field : {&material->ambient, &material->diffuse, &material->specular})
        *field = nextColour(0);
    // The link function gets the head, the last texture and the count by address, so that the
    // three stay in step. Both textures are named "bricks" and have the same whole numbers; they
    // differ in picture and fractions.
    for (const char *picture : {"bricks.pic", "moss.pic"})
        vn_textureLink(&material->texture2D, &material->lastTexture2D, &material->nbTexture2D,
                       sampleTexture2d(picture));
    material->texture3D = sampleTexture3d();
    material->materialShader = someShader("plaster", 1, VN_CHAP_MATERIAL_SHADERS);
    material->shadowShader = someShader("veil", 2, VN_CHAP_SHADOW_SHADERS);
    material->userData = someUserData("of a material");
    return material;
}

VN_Camera *sampleCamera()
{
    VN_Camera *camera = VN_newCamera("eye", VN_CAMERA_PERSPECTIVE);
    for (VN_Vector *field : {&camera->position, &camera->interest, &camera->rotation})
        *field = nextVector();
    // The order of this list matters: the numbers rise, so the near plane lies before the far one
    // and the near focus before the far focus.
    for (float *field : {&camera->nearPlane, &camera->farPlane, &camera->fov, &camera->focalLength,
                         &camera->focusDistance, &camera->nearFocus, &camera->farFocus, &camera->outOfFocus,
                         &camera->fStop, &camera->maxCoc, &camera->projPlaneDistance, &camera->projPlaneWidth,
                         &camera->projPlaneHeight, &camera->projPlaneOffset[0], &camera->projPlaneOffset[1]})
        *field = next();
    camera->dofType = VN_DOF_EXPLICIT;
    camera->fileFlag = 3;
    camera->projPlaneActive = 1;
    camera->userData = someUserData("of a camera");
    return camera;
}

light *sampleLight(int kind)
{
    light *lig = VN_lightAllocate(kind);
    snprintf(lig->name, sizeof lig->name, "lamp");
    lig->colour = nextColour(0);
    for (VN_Vector *field : {&lig->position, &lig->interest, &lig->areaScaling, &lig->areaRotation})
        *field = nextVector();
    for (float *field :
         {&lig->cone, &lig->spread, &lig->start, &lig->end, &lig->umbra, &lig->penumbra, &lig->filterFactor})
        *field = next();
    for (float &field : lig->areaShape)
        field = next();
    for (auto &row : lig->areaMatrix)
        for (float &element : row)
            element = next();

    // Gives the seven fields 2 to 8, from mapResolution to areaSamplesV.
    int number = 1;
    for (int32_t *field : {&lig->mapResolution, &lig->filterSize, &lig->filterStep, &lig->selective,
                           &lig->include, &lig->areaSamplesU, &lig->areaSamplesV})
        *field = ++number;
    lig->shadowType = VN_SHADOW_TRACED;
    lig->area = 1;
    lig->areaRelative = 2;
    lig->areaSelected = 3;
    lig->areaType = kind - 1; // files store each shape in another form
    lig->shader = someShader("flicker", 5, VN_CHAP_LIGHT_SHADERS);
    lig->userData = someUserData("of a light");
    // Only lights that were allocated with a sun record have these fields to fill.
    if (lig->sun) {
        VN_strSet(&lig->sun->location, "Lisbon");
        lig->sun->latitude = 2323;
        lig->sun->longitude = -548;
        lig->sun->sunFlag = 0;
        lig->sun->time = 700000000;
    }
    return lig;
}

void disposeMaterial(__VN_Material *material)
{
    // The 3D texture goes first and its pointer is cleared, so that VN_materialDispose can't meet
    // a texture that is already freed.
    VN_txt3dFree(nullptr, material->texture3D);
    material->texture3D = nullptr;
    // VN_materialDispose gets the address of the pointer and may change it, so the record's
    // address is kept for the final free.
    __VN_Material *record = material;
    VN_materialDispose(nullptr, &material);
    free(record);
}

void disposeCamera(VN_Camera *camera)
{
    // User data hangs from the camera, so it has to go while the record can still be read.
    VN_userDataDispose(&camera->userData);
    cameraFree(camera);
    // A pointer to a pointer selects another overload, so this is not a recursive call.
    disposeCamera(&camera);
}

// ---- The records as files

std::string sampleMaterialFile()
{
    __VN_Material *material = sampleMaterial();
    // The lambda holds the bare pointer, so the material must live until pipedBytes has returned.
    const std::string bytes = pipedBytes([=] { return VN_materialWriteBinaryFile("wall", 3.7f, material); });
    disposeMaterial(material);
    return bytes;
}

std::string sampleTexture2dFile()
{
    const std::string folder(300, 'd'); // paths may be longer than other texts
    // The path has 311 characters: 300 of the folder and 11 of "/bricks.pic".
    __VN_LclMap *texture = sampleTexture2d((folder + "/bricks.pic").c_str());
    const std::string bytes = pipedBytes([=] { return VN_textureWriteBinaryFile("bricks", 3.7f, texture); });
    VN_txt2dDispose(nullptr, &texture);
    return bytes;
}

std::string sampleTexture3dFile()
{
    __VN_Texture3D *texture = sampleTexture3d();
    const std::string bytes = pipedBytes([=] { return VN_texture3DWriteBinaryFile("oak", 3.7f, texture); });
    VN_txt3dFree(nullptr, texture);
    return bytes;
}

std::string sampleCameraFile()
{
    VN_Camera *camera = sampleCamera();
    const std::string bytes = pipedBytes([=] { return VN_cameraWriteBinaryFile("eye", 3.7f, camera); });
    disposeCamera(camera);
    return bytes;
}

std::string sampleLightFile(int kind)
{
    light *lig = sampleLight(kind);
    const std::string bytes = pipedBytes([=] { return VN_lightWriteBinaryFile("lamp", 3.7f, lig); });
    VN_lightDispose(lig);
    return bytes;
}
