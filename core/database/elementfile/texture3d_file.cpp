/*
 * Stores 3D textures as records of coded fields and reads them back, either within a larger file
 * or as a file of their own. One switch links field codes to members for both directions; writer
 * and reader first take out the codes that need more than a plain copy and pass the rest on to it.
 * After the last field, the reader converts what older files hold in another form: a ramp of three
 * colours becomes one of five, and the effect mapping is set by version.
 */
#include "core/database/elementfile.h"
#include "core/database/elementfile/chunks.h"
#include "core/database/elementfile/record_file.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_effects.h"

static constexpr RecordFile textureFile = {".t3D", 0x5380F644, 0x54583344}; // "TX3D"

// Fields with the same description for reading and writing.
template <class Io, class Texture>
static bool textureField(Io &io, int code, Texture &texture)
{
    // Codes without a case give false. readField takes 6 to 9, 20, 30, 34 and 0xFF24 before it
    // comes here, so they are absent.
    switch (code) {
    case 1:
        return storedText(io, texture.name);
    case 2:
        return storedLow<int16_t>(io, texture.kind);
    case 3:
        return storedLow<int16_t>(io, texture.nbIter);
    case 4:
        return stored<float>(io, texture.turbulence);
    case 5:
        return stored<float>(io, texture.frequency);
    case 10:
        return stored<float>(io, texture.fct1);
    case 11:
        return stored<VN_Vector>(io, texture.scale);
    case 12:
        return stored<VN_Vector>(io, texture.rotation);
    case 13:
        return stored<VN_Vector>(io, texture.translation);
    case 14:
        return stored<float>(io, texture.ambient);
    case 15:
        return stored<float>(io, texture.diffuse);
    case 16:
        return stored<float>(io, texture.specular);
    case 17:
        return stored<float>(io, texture.roughness);
    case 18:
        return stored<float>(io, texture.transparency);
    case 19:
        return stored<float>(io, texture.reflection);
    case 21:
        return stored<float>(io, texture.exponent);
    case 22:
    case 23:
    case 24:
    case 25:
    case 26:
        // The five colours of the ramp lie in code order: 24 is colors[2], the middle one.
        return stored<VN_RGBA>(io, texture.colors[code - 22]);
    case 27:
        return stored<float>(io, texture.fct2);
    case 28:
        return stored<float>(io, texture.fct3);
    case 29:
        return stored<float>(io, texture.angle);
    case 31:
        return stored<float>(io, texture.blending);
    case 32:
        return stored<int16_t>(io, texture.alphaMapping);
    case 33:
        return stored<int16_t>(io, texture.effectMapping);
    case 35:
        return stored<int16_t>(io, texture.displacement);
    }
    return false;
}

int vn_texture3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture)
{
    // Codes 34 and 0xFF24 have writers of their own. The answer of textureField isn't used here.
    eachField(out, RECORD_TEXTURE3D, [&](int code) {
        if (code == 34)
            vn_udfWrite(out, texture->udf);
        else if (code == 0xFF24)
            vn_userDataBlockWrite(out, texture->userData);
        else
            textureField(out, code, *texture);
    });
    return 1;
}

static bool readField(RecordReader &in, int code, __VN_Texture3D *texture)
{
    switch (code) {
    case 6:
    case 20:
        // No member takes this number. It is read only so that the next field starts at the right
        // place.
        in.next<float>();
        return true;
    case 7:
    case 8:
    case 9: { // old files have three colours without alpha, new ones have five
        VN_RGB colour = {};
        stored<VN_RGB>(in, colour);
        // The three colours go to places 0, 2 and 4: code 8 gives 2 * (8 - 7) = 2. Places 1 and 3
        // are left for widenRamp, which needs both neighbours.
        texture->colors[2 * (code - 7)] = {colour.red, colour.green, colour.blue, 0};
        return true;
    }
    case 30:
        // This one number sets what codes 31 and 32 hold separately: 1 selects the alpha mask,
        // anything else no mask, and blending becomes 1 in both cases.
        texture->alphaMapping = in.next<int16_t>() == 1 ? VN_MASK_ALPHA : VN_MASK_NONE;
        texture->blending = 1;
        return true;
    case 34:
        return vn_udfRead(in, &texture->udf, VN_CHAP_TEXTURE3D_SHADERS);
    case 0xFF24:
        vn_userDataBlockRead(in, &texture->userData);
        return true;
    }
    return textureField(in, code, *texture);
}

static VN_RGBA between(const VN_RGBA &a, const VN_RGBA &b)
{
    // Alpha isn't averaged but 0, as in the colours that readField makes from codes 7 to 9.
    return {(a.red + b.red) / 2, (a.green + b.green) / 2, (a.blue + b.blue) / 2, 0};
}

// Converts a ramp of three colours, with its middle at fct1, to an equal ramp of five.
static void widenRamp(__VN_Texture3D *texture)
{
    VN_RGBA *colours = texture->colors;
    colours[1] = between(colours[0], colours[2]);
    colours[3] = between(colours[2], colours[4]);

    // Each half of the ramp is split at its centre. A middle of 0.4 gives fct1 = 0.2, fct2 = 0.4
    // and fct3 = 0.4 + 0.6 / 2 = 0.7. The old value is saved first because fct1 itself is
    // replaced.
    const float middle = texture->fct1;
    texture->fct2 = middle;
    texture->fct3 = middle + (1 - middle) / 2;
    texture->fct1 = middle / 2;
}

__VN_Texture3D *vn_texture3DBinaryRead(RecordReader &in)
{
    __VN_Texture3D *texture = VN_texture3DAllocate();
    if (!texture)
        return nullptr;

    bool hasThreeColours = false;
    eachField(in, RECORD_TEXTURE3D, [&](int code) {
        // Only remembered here: codes 8, 9 and 10 may still follow, and widenRamp needs all of
        // them.
        hasThreeColours |= code == 7;
        return readField(in, code, texture);
    });
    if (hasThreeColours)
        widenRamp(texture);
    // Done after the fields, so it also replaces a mapping that the file itself contained.
    if (in.version < 2.1f)
        texture->effectMapping = VN_MASK_INTENSITY;
    VN_updTxt3dTurb(texture);
    vn_udfDropInternal(&texture->udf);
    return texture;
}

void vn_textures3DBinaryRead(RecordReader &in, __VN_Texture3D **slot)
{
    // The slot has room for one texture, but the file may announce several. Each record is read
    // all the same, so that the stream ends up behind the list. The first texture stays, or the
    // one that was in the slot before the call, and the others are freed.
    const int count = in.next<int16_t>();
    for (int i = 0; i < count && !in.ended; ++i) {
        __VN_Texture3D *texture = vn_recordFollows(in) ? vn_texture3DBinaryRead(in) : nullptr;
        if (!*slot)
            *slot = texture;
        else if (texture)
            VN_txt3dFree(nullptr, texture);
    }
}

void vn_textures3DBinaryWrite(RecordWriter &out, const __VN_Texture3D *texture)
{
    // The count is 0 or 1, since a slot has one texture at most. The 0 after it is what
    // vn_recordFollows meets in the reader, ahead of the record.
    out.write<int16_t>(texture != nullptr);
    if (!texture)
        return;
    out.write<int16_t>(0);
    vn_texture3DBinaryWrite(out, texture);
}

// The result comes from vn_recordFileWrite alone; the lambda drops the constant 1 of
// vn_texture3DBinaryWrite.
int VN_texture3DWriteBinaryFile(const char *name, float version, __VN_Texture3D *texture)
{
    return vn_recordFileWrite(name, textureFile, version,
                              [=](RecordWriter &out) { vn_texture3DBinaryWrite(out, texture); });
}

__VN_Texture3D *VN_texture3DReadBinaryFile(const char *name)
{
    return vn_recordFileRead(name, textureFile, vn_texture3DBinaryRead);
}
