// Writes textures: the used part of a picture and its repetitions, or a solid texture with its colours.

#include <math.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/mrTrans/translation/pictures.h"
#include "core/mrTrans/translation/shader_parameters.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/system/vector.h"

static const char *onOff(bool on)
{
    return on ? "on" : "off";
}

// Points are row vectors, so the translation is in the last row. The fourth column of m is ignored
// and written as 0 0 0 1. The text ends without a comma, as both callers write the matrix last.
static void writeTransform(const float (&m)[4][4])
{
    VN_mrpipeFPRINTF("\n\t\t\"transform\"\t%f %f %f 0.0\n", m[0][0], m[0][1], m[0][2]);
    for (int i = 1; i < 3; ++i)
        VN_mrpipeFPRINTF("\t\t\t%f %f %f 0.0\n", m[i][0], m[i][1], m[i][2]);
    VN_mrpipeFPRINTF("\t\t\t%f %f %f 1.0", m[3][0], m[3][1], m[3][2]);
}

namespace
{
// The placement of a picture along one coordinate
struct Axis {
    bool isTorus; // the surface is closed, and the picture continues across the seam
    // A flip isn't part of the matrix: writeWindow swaps the ends of the window instead.
    bool isFlipped;
    float offset, size;

    // Turns a negative scale into a positive size that starts at the other end: start 0.75 and
    // scale -0.5 give offset 0.25, size 0.5 and a flip. The offset needs isFlipped, which must
    // therefore be declared before it. The lower limit keeps a scale of 0 from causing a division
    // by zero later.
    Axis(bool torus, float start, float scale)
        : isTorus(torus), isFlipped(scale < 0), offset(isFlipped ? start + scale : start),
          size(std::max(fabsf(scale), 1e-6f))
    {
        // Whole turns make no difference on a closed surface, so the offset is brought into the
        // range from 0 to 1: -0.25 becomes 0.75.
        if (isTorus)
            offset -= floorf(offset);
    }
};
} // namespace

// Writes the part of the picture that is used, as fractions: u from the left, v from below
static void writeWindow(const vn_TracedTexture &traced, const __VN_LclMap &texture, bool flipU, bool flipV)
{
    // Index 0 is the upper edge in v, because rows count from the top; without cropping or flip,
    // minv is 1 and maxv 0. The last cropped pixel is included, hence the + 1: rows 0 to 49 of 100
    // give v from 1 to 0.5.
    float u[2] = {0, 1}, v[2] = {1, 0};
    if (texture.cropOn) {
        const auto width = float(traced.width), height = float(traced.height);
        u[0] = float(texture.cropU[0]) / width;
        u[1] = float(texture.cropU[1] + 1) / width;
        v[0] = (height - float(texture.cropV[0])) / height;
        v[1] = (height - float(texture.cropV[1] + 1)) / height;
    }
    // The flags serve as indexes: true swaps the two ends, which mirrors the picture.
    VN_mrpipeFPRINTF("\t\"minu\"\t%f,\n\t\"maxu\"\t%f,\n", u[flipU], u[!flipU]);
    VN_mrpipeFPRINTF("\t\"minv\"\t%f,\n\t\"maxv\"\t%f,\n", v[flipV], v[!flipV]);
}

static void writePictureParameters(const vn_TracedTexture &traced, const __VN_LclMap &texture)
{
    const int method = texture.method;
    const bool isRound = method == VN_T2D_CYLINDRICAL || method == VN_T2D_SPHERICAL;
    // On a cylinder or sphere only u runs around the object, so v can be a torus only with the
    // surface's own coordinates.
    const Axis u((isRound || method == VN_T2D_UV) && traced.closedU, texture.uOffset, texture.uScale);
    const Axis v(method == VN_T2D_UV && traced.closedV, texture.vOffset, texture.vScale);

    // The number and the size in pixels come from defining the pictures of the frame. Before that,
    // this would write "tex_-1", and cropping would divide by a size of 1.
    VN_mrpipeFPRINTF("\t\"texture\" \"tex_%d\",\n", traced.picture);
    VN_mrpipeFPRINTF("\t\"repu\"\t%d,\n\t\"repv\"\t%d,\n", texture.uRepeat, texture.vRepeat);
    VN_mrpipeFPRINTF("\t\"altu\"\t%s,\n\t\"altv\"\t%s,\n\t\"swap\"\t%s,\n", onOff(texture.uAlternate),
                     onOff(texture.vAlternate), onOff(texture.uvSwap));
    writeWindow(traced, texture, u.isFlipped, v.isFlipped);
    VN_mrpipeFPRINTF("\t\"u_torus\"\t%s,\n\t\"v_torus\"\t%s,\n", onOff(u.isTorus), onOff(v.isTorus));
    VN_mrpipeFPRINTF("\t\"method\"\t%d", std::clamp(method - 1, 0, 4));

    const bool isPlain = texture.uOffset == 0 && texture.vOffset == 0 && texture.uScale == 1 &&
                         texture.vScale == 1 && texture.rotation == 0;
    if (!isPlain) {
        VN_mrpipeFPRINTF(",\n");
        // Maps the covered range to 0 to 1 by (x - offset) / size. Offset 0.25 and size 0.5 give a
        // factor of 2 and a shift of -0.5, so 0.25 goes to 0 and 0.75 to 1.
        writeTransform({{1 / u.size, 0, 0, 0},
                        {0, 1 / v.size, 0, 0},
                        {0, 0, 1, 0},
                        {-u.offset / u.size, -v.offset / v.size, 0, 1}});
    }
}

static void writeSolidParameters(const __VN_Texture3D &texture, int number)
{
    VN_mrpipeFPRINTF("\t\"seq\"\t\t%d,\n\t\"type\"\t\t%d,\n", number, texture.kind);
    VN_mrpipeFPRINTF("\t\"spacing\"\t%f,\n\t\"angle\"\t\t%f,\n", texture.frequency, texture.angle);
    VN_mrpipeFPRINTF("\t\"strength\"\t%f,\n\t\"power\"\t\t%f,\n", texture.turbulence, texture.exponent);
    VN_mrpipeFPRINTF("\t\"iteration\"\t%d,\n", texture.nbIter);
    VN_mrpipeFPRINTF("\t\"weight1\"\t%f,\n\t\"weight2\"\t%f,\n\t\"weight3\"\t%f,\n", texture.fct1,
                     texture.fct2, texture.fct3);
    // The last colour has no newline after its comma, since writeTransform starts with one.
    for (int i = 0; i < 5; ++i) {
        const VN_RGBA &colour = texture.colors[i];
        VN_mrpipeFPRINTF("\t\"color%d\"\t%f %f %f %f,%s", i, colour.red, colour.green, colour.blue,
                         colour.alpha, i < 4 ? "\n" : "");
    }

    float m[4][4];
    VN_matrixXyzRotation(&texture.rotation, m);
    const float scales[] = {texture.scale.x, texture.scale.y, texture.scale.z};
    // Scales whole rows, so the scale applies before the rotation. The translation is filled in
    // afterwards and stays unscaled.
    for (int i = 0; i < 9; ++i)
        m[i / 3][i % 3] *= scales[i / 3];
    m[3][0] = texture.translation.x;
    m[3][1] = texture.translation.y;
    m[3][2] = texture.translation.z;
    writeTransform(m);
}

// Writes the shader's name and its parameters. These include the tracer's own ones if the shader accepts them
template <class WriteParameters>
static void writeStatement(const vn_TracedScene &scene, const vn_TracedTexture &traced, int shaders,
                           const char *ownShader, WriteParameters writeParameters)
{
    std::string function;
    // A negative chapter means that no shader of the user applies. vn_tracedShader leaves
    // `function` empty when it returns null, and the tracer's own shader is named instead.
    __VN_UDF *shader = shaders >= 0 ? vn_tracedShader(scene.dict, traced.elem, shaders, &function) : nullptr;
    if (!shader)
        function = std::string(vn_miText.vant_prefix) + ownShader;

    // The texture's name was escaped when it was made unique, so it only needs the quotes; the
    // name of the function is still raw.
    VN_mrpipeFPRINTF("color texture \"%s\" %s (\n", traced.name.c_str(), vn_sceneQuoted(function).c_str());
    vn_writeShaderParameters(scene.dict, shader, writeParameters);
    VN_mrpipeFPRINTF("\n)\n\n");
}

// Textures that are switched off or not needed get no statement, but they keep their index in
// scene.textures, to which the materials refer.
void vn_writeTextures(const vn_TracedScene &scene)
{
    int nbSolids = 0;
    for (const vn_TracedTexture &traced : scene.textures) {
        // Must come first, since the other branches read the element, which vertex colours don't
        // have.
        if (!traced.elem) {
            VN_mrpipeFPRINTF("color texture \"%s\" \"vant_vertex_color\" ()\n\n", traced.name.c_str());
        } else if (traced.isSolid) {
            const __VN_Texture3D *texture = vn_texture3DOf(traced.elem);
            // The counter advances inside the callback, so only solid textures whose own
            // parameters are written use up a number.
            if (VN_ren.do3dtxt && vn_isTextureNeeded(texture))
                writeStatement(scene, traced, chapters::texture3DShaders, "_color_3d",
                               [&] { writeSolidParameters(*texture, nbSolids++); });
        } else {
            const __VN_LclMap *texture = vn_texture2DOf(traced.elem);
            // The shader of a reflection map applies to the environment, not to the picture.
            const int shaders = vn_isReflectionMap(texture) ? -1 : chapters::texture2DShaders;
            if (VN_ren.do2dtxt && vn_isTextureNeeded(texture))
                writeStatement(scene, traced, shaders, "_color",
                               [&] { writePictureParameters(traced, *texture); });
        }
    }
    VN_mrpipeFPRINTF("\n");
}
