/*
 * Stores a material as a record of numbered fields and reads it back. eachField calls a lambda for
 * each field code; the lambda handles fields that need special work and leaves the rest to
 * materialField, which serves both directions, since stored() writes to a RecordWriter and fills
 * its argument from a RecordReader. Textures, shaders and user data have their own functions,
 * which continue on the same stream, so each must consume exactly what its counterpart wrote.
 * Material files wrap this same record.
 */
#include <stdio.h>

#include "core/database/chunks.h"
#include "core/database/elementfile.h"
#include "core/database/record_file.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"

static constexpr RecordFile materialFile = {".mtr", 0x5380F640, 0x4D54524C}; // "MTRL"

// Colour is a template parameter because the writer passes const colours and the reader passes
// ones to fill. The chain stops at the first channel that fails.
template <class Io, class Colour>
static bool storedRgb(Io &io, Colour &colour)
{
    return stored<float>(io, colour.red) && stored<float>(io, colour.green) && stored<float>(io, colour.blue);
}

// What reads as it is written.
template <class Io, class Material>
static bool materialField(Io &io, int code, Material &material)
{
    // Both callers handle their special codes before they come here. Codes 8, 9 and 10 are known
    // only to readField, so the writer gets false for them.
    switch (code) {
    case 3:
        return storedRgb(io, material.ambient);
    case 4:
        return storedRgb(io, material.diffuse);
    case 5:
        return storedRgb(io, material.specular);
    case 6:
        return stored<float>(io, material.exponent);
    case 7:
        return stored<float>(io, material.transp);
    case 11:
        return stored<float>(io, material.refraction);
    case 13:
        return stored<float>(io, material.reflect);
    case 14:
        return stored<int16_t>(io, material.fileShort);
    case 15:
        return stored<float>(io, material.fileFloat);
    case 18:
        return stored<int16_t>(io, material.staticBlur);
    case 19:
        return stored<float>(io, material.blurWidth);
    case 20:
        return stored<float>(io, material.blurDecay);
    // Field 2 fills the same member, but holds constant shading in place of vertex colours. This
    // field has the exact value, so it must be read after field 2 to bring vertex colours back.
    case 0x0218:
        return stored<int16_t>(io, material.shadingModel);
    }
    return false;
}

// --- writing

static void writeTextures2d(RecordWriter &out, const __VN_LclMap *first)
{
    // The count stands before the textures, so the list is walked twice. A null list gives a count
    // of 0 and nothing else.
    int count = 0;
    for (const __VN_LclMap *texture = first; texture; texture = texture->next)
        ++count;

    stored<int16_t>(out, count);
    for (const __VN_LclMap *texture = first; texture; texture = texture->next) {
        // Tells vn_recordFollows that a whole record comes next; it would take any other number as
        // the sign of a text.
        out.write<int16_t>(0);
        vn_textureBinaryWrite(out, texture);
    }
}

static void writeTexture3d(RecordWriter &out, const __VN_Texture3D *texture)
{
    // Serves as the count for readTextures3d: 1 with a texture, 0 without.
    out.write<int16_t>(texture != nullptr);
    if (texture) {
        out.write<int16_t>(0);
        vn_texture3DBinaryWrite(out, texture);
    }
}

int vn_materialBinaryWrite(RecordWriter &out, const __VN_Material *material, int withTextures)
{
    eachField(out, RECORD_MATERIAL, [&](int code) {
        switch (code) {
        case 1:
            return storedText(out, material->name);
        case 2: // readers of old versions don't know colours of points
            return stored<int16_t>(out, material->shadingModel == VN_SHADING_VERTEX_COLOUR
                                            ? int16_t(VN_SHADING_CONSTANT)
                                            : material->shadingModel);
        case 16:
            // Without textures the field is still written, with a count of 0, so its layout stays
            // the same.
            writeTextures2d(out, withTextures ? material->texture2D : nullptr);
            return true;
        case 17:
            writeTexture3d(out, withTextures ? material->texture3D : nullptr);
            return true;
        case 21:
            vn_udfWrite(out, material->materialShader);
            return true;
        case 22:
            vn_udfWrite(out, material->volumeShader);
            return true;
        case 23:
            vn_udfWrite(out, material->shadowShader);
            return true;
        case 0xFF19:
            vn_userDataBlockWrite(out, material->userData);
            return true;
        }
        return materialField(out, code, *material);
    });
    return 1;
}

int VN_materialWriteBinaryFile(const char *name, float version, __VN_Material *material)
{
    // In a scene textures are elements with files of their own.
    return vn_recordFileWrite(name, materialFile, version,
                              [=](RecordWriter &out) { vn_materialBinaryWrite(out, material, 0); });
}

// --- reading

bool vn_recordFollows(RecordReader &in)
{
    // A 0 got after the input has ended doesn't announce a record, hence the test of `ended`.
    if (in.next<int16_t>() == 0)
        return !in.ended;
    // The text is read only to move past it, so that the next entry starts at the right place.
    free(VN_stringBinaryRead(in.file));
    return false;
}

static void readTextures2d(RecordReader &in, __VN_Material *material)
{
    // `end` is the address of the pointer to fill next, so an empty list needs no special case and
    // textures already there stay in front.
    __VN_LclMap **end = &material->texture2D;
    while (*end)
        end = &(*end)->next;

    const int count = in.next<int16_t>();
    // `ended` stops the loop if the count promises more textures than the file holds.
    for (int i = 0; i < count && !in.ended; ++i) {
        __VN_LclMap *texture = vn_recordFollows(in) ? vn_textureBinaryRead(in) : nullptr;
        // An entry without a texture is skipped, so nbTexture2D grows only for textures that are
        // linked.
        if (!texture)
            continue;
        *end = texture;
        end = &texture->next;
        ++material->nbTexture2D;
    }
    material->lastTexture2D = material->texture2D;
}

// A material keeps one 3D texture, the first that can be read. Later ones must still be read to
// get past them, and are then freed: if the first of three entries gives null, the second is kept
// and the third freed.
static void readTextures3d(RecordReader &in, __VN_Material *material)
{
    const int count = in.next<int16_t>();
    for (int i = 0; i < count && !in.ended; ++i) {
        __VN_Texture3D *texture = vn_recordFollows(in) ? vn_texture3DBinaryRead(in) : nullptr;
        if (!material->texture3D)
            material->texture3D = texture;
        else if (texture)
            VN_txt3dFree(nullptr, texture);
    }
}

static bool readField(RecordReader &in, int code, __VN_Material *material)
{
    switch (code) {
    case 1: {
        // The text arrives in memory that must be freed here, while the material has an array of
        // fixed size. Longer names are cut to fit, and without a text the old name stays.
        char *name = nullptr;
        storedText(in, name);
        if (name)
            snprintf(material->name, sizeof material->name, "%s", name);
        free(name);
        return true;
    }
    case 2:
        return stored<int16_t>(in, material->shadingModel);
    case 8:
        return stored<float>(in, material->transpBlur.amount);
    case 9: { // reflections once had a colour
        VN_RGB colour = {};
        storedRgb(in, colour);
        // The mean of the channels becomes the single strength that field 13 now stores: 0.2, 0.4
        // and 0.6 give 0.4.
        material->reflect = (colour.red + colour.green + colour.blue) / 3;
        return true;
    }
    case 10:
        return stored<float>(in, material->reflectBlur.amount);
    case 16:
        readTextures2d(in, material);
        return true;
    case 17:
        readTextures3d(in, material);
        return true;
    case 21:
        return vn_udfRead(in, &material->materialShader, VN_CHAP_MATERIAL_SHADERS);
    case 22:
        return vn_udfRead(in, &material->volumeShader, VN_CHAP_VOLUME_SHADERS);
    case 23:
        return vn_udfRead(in, &material->shadowShader, VN_CHAP_SHADOW_SHADERS);
    case 0xFF19:
        vn_userDataBlockRead(in, &material->userData);
        return true;
    }
    return materialField(in, code, *material);
}

__VN_Material *vn_materialBinaryRead(RecordReader &in)
{
    __VN_Material *material = VN_materialAllocate();
    if (!material)
        return nullptr;
    // The material joins the scene's list before its fields are read, so it stays there even if
    // the record is cut short. Without a current scene only the caller holds it.
    if (VN_GrafList *list = vn_currentGrafList()) {
        material->next = list->materials;
        list->materials = material;
    }

    // The reader is captured by reference, since its position and its `ended` flag must carry over
    // from field to field.
    eachField(in, RECORD_MATERIAL, [=, &in](int code) { return readField(in, code, material); });
    return material;
}

__VN_Material *VN_materialReadBinaryFile(const char *name)
{
    return vn_recordFileRead(name, materialFile, vn_materialBinaryRead);
}
