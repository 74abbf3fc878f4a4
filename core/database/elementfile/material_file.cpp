/*
 * Converts materials between memory and records of numbered fields, both in material files and
 * within larger ones. Writing and reading let eachField hand over one field code at a time. The
 * switch beside it handles the codes where the two directions differ and passes the rest to
 * materialField, which describes a field once for both. Textures, shaders and user data have their
 * own functions, called in the middle of the record, so reader and writer must agree on their
 * bytes.
 */
#include <stdio.h>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture3d.h"
#include "core/model/current_scene.h"

static constexpr RecordFile materialFile = {".mtr", 0x5380F640, 0x4D54524C}; // "MTRL"

template <class Io, class Colour>
static bool storedRgb(Io &io, Colour &colour)
{
    return stored<float>(io, colour.red) && stored<float>(io, colour.green) && stored<float>(io, colour.blue);
}

// Fields with the same description for reading and writing.
template <class Io, class Material>
static bool materialField(Io &io, int code, Material &material)
{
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
    case 0x0218:
        return stored<int16_t>(io, material.shadingModel);
    }
    return false;
}

// --- writing

int vn_materialBinaryWrite(RecordWriter &out, const __VN_Material *material, int withTextures)
{
    eachField(out, RECORD_MATERIAL, [&](int code) {
        switch (code) {
        case 1:
            return storedText(out, material->name);
        case 2: // readers of old versions don't know vertex colours
            // Vertex colours are written as constant shading here, while materialField stores the
            // real model in field 0x0218. Both fields fill shadingModel when read and the later
            // one wins, so 0x0218 has to follow field 2.
            return stored<int16_t>(out, material->shadingModel == VN_SHADING_VERTEX_COLOUR
                                            ? int16_t(VN_SHADING_CONSTANT)
                                            : material->shadingModel);
        case 16:
            // The call is made without textures too, with null for the list, because readField
            // calls the matching reader whenever it meets field 16.
            vn_texturesBinaryWrite(out, withTextures ? material->texture2D : nullptr);
            return true;
        case 17:
            vn_textures3DBinaryWrite(out, withTextures ? material->texture3D : nullptr);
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
    // The textures in a scene are elements with files of their own.
    constexpr int withTextures = 0;
    return vn_recordFileWrite(name, materialFile, version, [=](RecordWriter &out) {
        vn_materialBinaryWrite(out, material, withTextures);
    });
}

// --- reading

bool vn_recordFollows(RecordReader &in)
{
    // A zero announces a record, but counts only if the file hasn't ended. After another value a
    // string is read and freed at once, which moves the position past it, and the caller learns
    // that no record follows.
    if (in.next<int16_t>() == 0)
        return !in.ended;
    free(VN_stringBinaryRead(in.file));
    return false;
}

static bool readField(RecordReader &in, int code, __VN_Material *material)
{
    switch (code) {
    case 1: {
        // storedText allocates the name, so it is freed after the copy. snprintf cuts a name that
        // is too long for the array and still terminates it. If no name was read, the material
        // keeps the one it had.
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
    case 9: { // old reflections had a colour
        VN_RGB colour = {};
        storedRgb(in, colour);
        // The mean becomes the single value: 0.2, 0.4 and 0.6 give 0.4. Field 13 fills the same
        // member, so the later of the two wins.
        material->reflect = (colour.red + colour.green + colour.blue) / 3;
        return true;
    }
    case 10:
        return stored<float>(in, material->reflectBlur.amount);
    case 16:
        material->nbTexture2D += vn_texturesBinaryRead(in, &material->texture2D);
        material->lastTexture2D = material->texture2D;
        return true;
    case 17:
        vn_textures3DBinaryRead(in, &material->texture3D);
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
    // The material joins the list before its fields are read, and eachField's result is ignored. A
    // record that breaks off therefore still yields a material, with the fields read so far.
    vn_materialEnterChain(vn_currentGrafList(), material);

    eachField(in, RECORD_MATERIAL, [=, &in](int code) { return readField(in, code, material); });
    return material;
}

__VN_Material *VN_materialReadBinaryFile(const char *name)
{
    return vn_recordFileRead(name, materialFile, vn_materialBinaryRead);
}
