/*
 * Reads and writes the picture format of the scene's camera, either as a block of keys or as bare
 * numbers, and the keys of a single shader instance. The keyed readers start with the word in
 * vn_token, accept their keys in any order and leave the word that ends the block to the caller.
 * The picture functions work on VN_procData->camera and keep the two custom entries of the shared
 * table VN_fmtAspect in step with it. The shader functions work on the instance passed to them.
 */
#include "core/database/setupfile/setup_sections.h"

#include <algorithm>
#include <iterator>
#include <stdlib.h>

#include "core/matter/camera.h"
#include "core/matter/camera/picture_format.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "core/system/tokens.h"

// ---- Picture format of the scene's camera ----

enum { FORMAT_CUSTOM_ASPECT = 13, FORMAT_CUSTOM_SIZE = 14, NB_FORMATS };

// A word's position is its format number and also its index in VN_fmtAspect: NTSC is 6. The last
// two must stay at 13 and 14, where the enum expects them.
static const char *const formats[NB_FORMATS] = {"35MM_137",  "35MM_166",      "35MM_185",   "70MM_PANAVISION",
                                                "70MM_IMAX", "70MM_OMNIMAX",  "NTSC",       "PAL",
                                                "HDTV",      "SLIDE_35MM",    "6CM_X_6CM",  "6CM_X_9CM",
                                                "4IN_X_5IN", "CUSTOM_ASPECT", "CUSTOM_SIZE"};

// The camera to which a block in a file applies. Without a camera in the scene, the block is read without effect.
struct FormatTarget {
    // `camera` may point to this member, so a copied FormatTarget would still refer to the
    // original object.
    VN_Camera unused = {};
    VN_Camera *camera = VN_procData->camera;
    // Has to be declared after `camera`: members are initialised in this order, before the
    // constructor body replaces a null pointer.
    const bool hasCamera = camera != nullptr;

    FormatTarget()
    {
        if (!hasCamera)
            camera = &unused;
    }

    void updateCustomAspect() const
    {
        if (hasCamera)
            VN_fmtAspect[FORMAT_CUSTOM_ASPECT] = camera->customAspect;
    }

    void updateCustomSize() const
    {
        // A height of 0 leaves the old ratio, as there is nothing to divide by. This runs after
        // the width and again after the height, so the last call sees both: 3 and 2 give 1.5.
        if (hasCamera && camera->customHeight != 0.0f)
            VN_fmtAspect[FORMAT_CUSTOM_SIZE] = camera->customWidth / camera->customHeight;
    }

    void apply() const
    {
        // The number may lie outside the table, and then the camera keeps its aspect.
        if (camera->pictureFormat >= 0 && camera->pictureFormat < NB_FORMATS)
            camera->aspect = VN_fmtAspect[camera->pictureFormat];
    }
};

static void readFormatType(FILE *file, VN_Camera *camera)
{
    if (!vn_inToken(file))
        return;
    const auto format = std::find_if(std::begin(formats), std::end(formats), vn_isToken);
    if (format != std::end(formats))
        camera->pictureFormat = static_cast<int32_t>(format - formats);
    else
        vn_printMessage(VN_SEVERITY_ERROR, "PictureAsciiRead: error, unknown picture format '%s'.", vn_token);
}

int vn_pictureAsciiRead(FILE *file, VN_RenControl *control)
{
    // Set even without a camera, since it records that the file has a PICTURE key.
    control->resautoy = 1;
    const FormatTarget target;

    for (bool isFirst = true;; isFirst = false) {
        if (vn_isToken("FORMAT_TYPE")) {
            readFormatType(file, target.camera);
        } else if (vn_isToken("ASPECT")) {
            vn_inFvalue(file, &target.camera->customAspect);
            target.updateCustomAspect();
        } else if (vn_isToken("WIDTH")) {
            vn_inFvalue(file, &target.camera->customWidth);
            target.updateCustomSize();
        } else if (vn_isToken("HEIGHT")) {
            vn_inFvalue(file, &target.camera->customHeight);
            target.updateCustomSize();
        } else {
            // An unknown first word is skipped. But if the file was written without a camera, the next key or section
            // follows.
            if (isFirst && !vn_isRenderKey(vn_token) && !vn_isSetupSection(vn_token))
                vn_inToken(file);
            // Waits for the end of the block because the keys may come in any order: with
            // CUSTOM_ASPECT first and "ASPECT 1.5" after it, the table holds 1.5 only now.
            target.apply();
            return 1;
        }
        if (!vn_inToken(file))
            return 0;
    }
}

int vn_pictureAsciiWrite(FILE *file)
{
    const VN_Camera *camera = VN_procData->camera;
    if (!camera)
        return 0;

    // Format, width and height come from vn_chosenFormat and may differ from the camera's own
    // fields; the custom aspect is taken from the camera directly.
    const auto [format, width, height] = vn_chosenFormat(*camera);
    VN_setIndent(/*change=*/1);
    vn_writeKeyword(file, "FORMAT_TYPE");
    if (format >= 0 && format < NB_FORMATS)
        fprintf(file, "%s ", formats[format]);
    if (format == FORMAT_CUSTOM_ASPECT) {
        vn_writeKeyword(file, "ASPECT");
        vn_writeFloat(file, camera->customAspect);
    }
    if (format == FORMAT_CUSTOM_SIZE) {
        vn_writeKeyword(file, "WIDTH");
        vn_writeFloat(file, width);
        vn_writeKeyword(file, "HEIGHT");
        vn_writeFloat(file, height);
    }
    VN_setIndent(/*change=*/-1);
    return 1;
}

// Reads four bare numbers: format, custom aspect, width and height. Without names, only their
// order tells them apart, so it must match vn_pictureFormatWrite.
void vn_pictureFormatRead(FILE *file)
{
    const FormatTarget target;
    if (vn_inIvalueNa(file)) {
        if (vn_ivalue >= 0 && vn_ivalue < NB_FORMATS)
            target.camera->pictureFormat = vn_ivalue;
        else
            vn_printMessage(VN_SEVERITY_ERROR, "PictureAsciiRead: error, unknown picture format '%s'.",
                            vn_token);
    }
    for (float *value :
         {&target.camera->customAspect, &target.camera->customWidth, &target.camera->customHeight})
        vn_inFvalue(file, value);

    // The custom entries have to be current before apply picks one: format 14 with width 4 and
    // height 2 gives an aspect of 2.
    target.updateCustomAspect();
    target.updateCustomSize();
    target.apply();
}

void vn_pictureFormatWrite(FILE *file)
{
    const VN_Camera *camera = VN_procData->camera;
    if (!camera)
        return;

    const auto [format, width, height] = vn_chosenFormat(*camera);
    vn_writeKeyword(file, "PREFERENCE_PICT_FMT");
    vn_writeInt(file, format);
    for (const float value : {camera->customAspect, width, height})
        vn_writeFloat(file, value);
}

// ---- Shader instances ----

static void readShaderFlag(FILE *file, const char *on, const char *off, const char *complaint, int16_t *flag)
{
    vn_inToken(file);
    if (vn_isToken(on))
        *flag = 1;
    else if (vn_isToken(off))
        *flag = 0;
    else
        vn_printMessage(VN_SEVERITY_ERROR, complaint, vn_token);
}

// Fills the given instance, or allocates one if *instance is null, which the caller then owns. The
// result is always 0, so a failed allocation shows only in *instance staying null.
int vn_udfAsciiRead(FILE *file, __VN_UDF **instance)
{
    if (!*instance)
        *instance = VN_udfAllocate();
    // Takes the values if the allocation fails, so that the shader's keys are still consumed and
    // the caller continues at the right token.
    __VN_UDF unusedShader = {};
    __VN_UDF *shader = *instance ? *instance : &unusedShader;

    do {
        if (vn_isToken("UDF_NAME")) {
            if (char *name = vn_stringAsciiRead(file)) {
                free(shader->name);
                shader->name = name;
            }
        } else if (vn_isToken("UDF_ACTIVE")) {
            readShaderFlag(file, "ACTIVE", "INACTIVE",
                           "SceneAsciiRead: error, unknown udf active token '%s'.", &shader->active);
        } else if (vn_isToken("UDF_INTERNAL")) {
            readShaderFlag(file, "INTERNAL", "NON_INTERNAL",
                           "SceneAsciiRead: error, unknown udf internal token '%s'.", &shader->internal);
        } else if (vn_isToken("UDF_ORDER")) {
            if (vn_inSvalueNa(file))
                shader->order = vn_svalue;
        } else {
            break;
        }
    } while (vn_inToken(file));

    // Null unless the substitute was filled. The name is the only heap memory it can hold.
    free(unusedShader.name);
    return 0;
}

void vn_udfAsciiWrite(FILE *file, const __VN_UDF *instance)
{
    vn_writeText(file, "UDF_NAME", instance->name);
    vn_writeKeyword(file, "UDF_ACTIVE");
    fputs(instance->active ? "ACTIVE " : "INACTIVE ", file);
    vn_writeKeyword(file, "UDF_INTERNAL");
    fputs(instance->internal ? "INTERNAL " : "NON_INTERNAL ", file);
    // Only output and camera shaders sit in numbered slots. readShader sets a missing type,
    // without which the order would be lost at the next save.
    if (instance->shaderType == VN_SHADERTYPE_CAMERA || instance->shaderType == VN_SHADERTYPE_OUTPUT) {
        vn_writeKeyword(file, "UDF_ORDER");
        vn_writeInt(file, instance->order);
    }
}
