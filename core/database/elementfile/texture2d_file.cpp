/*
 * Reads and writes 2D textures, alone in a file or as a chain within another record. textureField
 * describes the fields that are the same in both directions; the shader, the user data and the
 * fields of old files are handled around it, by readField and vn_textureBinaryWrite. Reading
 * adjusts the texture only after its last field, because the adjustments depend on several fields
 * whose order the file determines.
 */
#include <string>

#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/udf.h"
#include "core/system/text.h"

static constexpr RecordFile textureFile = {".txt", 0x5380F643, 0x54584D50}; // "TXMP"

// The order matters: `a` comes first in the file. The && doesn't leave out the second number,
// since stored() returns true in both directions.
template <class Io, class A, class B>
static bool storedPair(Io &io, A &a, B &b)
{
    return stored<int16_t>(io, a) && stored<int16_t>(io, b);
}

// Paths have any length, while other texts are limited to 255 characters.
static bool storedPath(RecordReader &in, char *&path)
{
    std::string text;
    // An int, since EOF must differ from all characters, including 0xFF.
    int character;
    while ((character = getc_unlocked(in.file)) != EOF && character != 0)
        text.push_back(char(character));
    // Without its final 0 the path was cut off by the end of the file. The characters read so far
    // are still kept.
    in.ended |= character == EOF;

    VN_strSet(&path, text.c_str());
    return true;
}

static bool storedPath(RecordWriter &out, const char *path)
{
    return storedText(out, path);
}

// Fields with the same description for reading and writing.
template <class Io, class Texture>
static bool textureField(Io &io, int code, Texture &texture)
{
    // The type in each stored<> is that in the file and fixes the number of bytes, so changing one
    // would shift all the fields behind it. When writing, a number that doesn't fit its type sets
    // out.refused.
    switch (code) {
    case 1:
        return storedPath(io, texture.picName);
    case 2:
        return stored<int16_t>(io, texture.anim);
    case 3:
        return stored<int16_t>(io, texture.uRepeat);
    case 4:
        return stored<int16_t>(io, texture.vRepeat);
    case 5:
        return stored<float>(io, texture.uScale);
    case 6:
        return stored<float>(io, texture.vScale);
    case 7:
        return stored<float>(io, texture.uOffset);
    case 8:
        return stored<float>(io, texture.vOffset);
    case 9:
        return stored<int16_t>(io, texture.interpolate);
    case 10:
        return stored<int16_t>(io, texture.method);
    case 11:
        return stored<float>(io, texture.ambient);
    case 12:
        return stored<float>(io, texture.diffuse);
    case 13:
        return stored<float>(io, texture.specular);
    case 14:
        return stored<float>(io, texture.roughness);
    case 15:
        return stored<float>(io, texture.transparency);
    case 16:
        return stored<float>(io, texture.refMap);
    case 18:
        return stored<float>(io, texture.rotation);
    case 20:
        return stored<float>(io, texture.blending);
    case 21:
        return stored<int16_t>(io, texture.cropOn);
    // Each of these fields contains two adjacent numbers of five, so three numbers are in the file twice.
    case 22:
        return storedPair(io, texture.cropU[0], texture.cropU[1]);
    case 23:
        return storedPair(io, texture.cropV[0], texture.cropV[1]);
    case 24:
        // Repeats the second number of field 22 and the first of field 23. When reading, the later
        // field decides, so all must be written from the same members.
        return storedPair(io, texture.cropU[1], texture.cropV[0]);
    case 25:
        return storedPair(io, texture.cropV[1], texture.cropSpare);
    case 26:
        return stored<int16_t>(io, texture.uvSwap);
    case 27:
        return stored<int16_t>(io, texture.uAlternate);
    case 28:
        return stored<int16_t>(io, texture.vAlternate);
    case 29:
        return stored<float>(io, texture.reflection);
    case 30:
        return stored<int16_t>(io, texture.masking);
    case 31:
        return stored<int16_t>(io, texture.effectChannel);
    case 32:
        return stored<VN_Vector>(io, texture.rot);
    case 33:
        return stored<VN_Vector>(io, texture.scal);
    case 34:
        return stored<VN_Vector>(io, texture.trans);
    case 35:
        return stored<int16_t>(io, texture.forceTransparency);
    case 37:
        return stored<int16_t>(io, texture.dialogFlag70);
    case 50:
        return storedText(io, texture.name);
    // The high byte of this code, 2, is the size of the int16_t, by which other readers skip the
    // field. Code and type must change together.
    case 0x0233:
        return stored<int16_t>(io, texture.glFlagB);
    case 0x0234:
        return stored<int16_t>(io, texture.glFlagA);
    }
    return false;
}

int vn_textureBinaryWrite(RecordWriter &out, const __VN_LclMap *texture)
{
    eachField(out, RECORD_TEXTURE2D, [&](int code) {
        // Shader and user data have their own functions for reading and writing, so textureField
        // doesn't know their codes and readField has the same two cases.
        if (code == 36)
            vn_udfWrite(out, texture->shader);
        else if (code == 0xFF35)
            vn_userDataBlockWrite(out, texture->userData);
        else
            textureField(out, code, *texture);
    });
    return 1;
}

static bool readField(RecordReader &in, int code, __VN_LclMap *texture)
{
    switch (code) {
    case 17:
        return stored<float>(in, texture->spareAmount);
    case 19: // from before blending had an amount
        // The old field only switched blending on, so it gets the full amount. A field 20 behind
        // it would still replace this 1.
        texture->blending = 1;
        return stored<int16_t>(in, texture->masking);
    case 36:
        // This returns false if the shader had no data; eachField then tries to skip the field,
        // but code 36 contains no size, so nothing more is read.
        return vn_udfRead(in, &texture->shader, VN_CHAP_TEXTURE2D_SHADERS);
    case 0xFF35:
        vn_userDataBlockRead(in, &texture->userData);
        return true;
    }
    return textureField(in, code, *texture);
}

__VN_LclMap *vn_textureBinaryRead(RecordReader &in)
{
    __VN_LclMap *texture = VN_textureAllocate();
    if (!texture)
        return nullptr;
    // The result isn't needed here: if the file ends early, the texture keeps what was read, and
    // in.ended tells the caller.
    eachField(in, RECORD_TEXTURE2D, [=, &in](int code) { return readField(in, code, texture); });

    // Reflection maps have no other effects.
    if (texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION) {
        // This must wait until all fields are read: the method is field 10, and the amounts come
        // behind it, from field 11 on, so they would overwrite the zeros.
        for (float *amount : {&texture->blending, &texture->ambient, &texture->diffuse, &texture->specular,
                              &texture->reflection, &texture->transparency, &texture->roughness})
            *amount = 0;
        // vn_udfRead has put the shader into the chapter of 2D textures, but for these methods it
        // belongs to the environment shaders.
        if (texture->shader)
            texture->shader->chapterId = chapters::environShaders;
    }
    VN_updTxt2dEffects(texture);
    vn_udfDropInternal(&texture->shader);
    return texture;
}

// Appends the textures to the chain and returns how many were added, which may be fewer than the
// count in the file. `*chain` must be null or a valid texture.
int vn_texturesBinaryRead(RecordReader &in, __VN_LclMap **chain)
{
    // Goes to the null pointer at the end of the chain, so that textures already in it stay. From
    // here on `chain` is the place for the next one.
    while (*chain)
        chain = &(*chain)->next;

    int read = 0;
    const int count = in.next<int16_t>();
    // An entry without a record, or one for which memory ran out, is left out, and the loop goes
    // on with the next.
    for (int i = 0; i < count && !in.ended; ++i)
        if (__VN_LclMap *texture = vn_recordFollows(in) ? vn_textureBinaryRead(in) : nullptr) {
            *chain = texture;
            chain = &texture->next;
            ++read;
        }
    return read;
}

void vn_texturesBinaryWrite(RecordWriter &out, const __VN_LclMap *chain)
{
    // The count stands before the textures in the file, so the chain is walked twice.
    int count = 0;
    for (const __VN_LclMap *texture = chain; texture; texture = texture->next)
        ++count;

    // A chain of more than 32767 textures sets out.refused.
    stored<int16_t>(out, count);
    for (const __VN_LclMap *texture = chain; texture; texture = texture->next) {
        // Precedes each texture, at the place where vn_texturesBinaryRead calls vn_recordFollows.
        out.write<int16_t>(0);
        vn_textureBinaryWrite(out, texture);
    }
}

int VN_textureWriteBinaryFile(const char *name, float version, __VN_LclMap *texture)
{
    return vn_recordFileWrite(name, textureFile, version,
                              [=](RecordWriter &out) { vn_textureBinaryWrite(out, texture); });
}

__VN_LclMap *VN_textureReadBinaryFile(const char *name)
{
    // The file contains the same record as a chain does, so both use vn_textureBinaryRead,
    // including its adjustments.
    return vn_recordFileRead(name, textureFile, vn_textureBinaryRead);
}
