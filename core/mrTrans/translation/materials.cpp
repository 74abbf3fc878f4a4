// Writes materials: the properties of a surface, the layers of textures on it, and its lights.

#include <string.h>

#include <algorithm>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/render/rencontrol.h"
#include "core/matter/scene_text.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/texture_effects.h"
#include "core/matter/udf.h"
#include "core/model/model.h"
#include "core/mrTrans/translation/pictures.h"
#include "core/mrTrans/translation/shader_parameters.h"
#include "core/mrTrans/translation/statements.h"
#include "core/mrTrans/translation/traced_scene.h"
#include "core/render/shading/shadow_map.h"

namespace
{

// What a layer is written for, which decides its parameters. One picture can be written twice: in
// the surface's list and again in the displacement's.
enum LayerKind : int { SURFACE, ENVIRONMENT, DISPLACEMENT };

// What a texture takes from its picture to control the amount of a layer, or the colours of the surface
enum PictureChannel : int { NO_CHANNEL, ALPHA, INTENSITY };

// Writes a list of texture layers. The first layer opens the list, and close() does nothing if there was none.
class Layers
{
  public:
    Layers(const char *opening, const char *end) : lead(opening), closing(end) {}

    // Starts a layer; add() and end() must follow in this order. After the first call `lead`
    // closes the previous layer and opens the next, so two layers give the opening, a map, "}, {",
    // a map and the closing text.
    void begin(const vn_TracedTexture &texture)
    {
        VN_mrpipeFPRINTF("%s\t\t\"map\"\t\t\"%s\"", lead, texture.name.c_str());
        lead = "\t}, {\n";
        isOpen = true;
    }

    // Each parameter brings its comma in front, which works because begin() has already written
    // the map.
    void add(const char *name, float value)
    {
        VN_mrpipeFPRINTF(",\n\t\t\"%s\"%s%f", name, tabs(name), value);
    }
    void add(const char *name, int value) { VN_mrpipeFPRINTF(",\n\t\t\"%s\"%s%d", name, tabs(name), value); }
    // Leaves the brace open: the next begin() or close() writes it.
    void end() { VN_mrpipeFPRINTF("\n"); }

    void close()
    {
        if (isOpen)
            VN_mrpipeFPRINTF("%s", closing);
    }

  private:
    // The tabs that align the values in a column
    static const char *tabs(const char *name) { return strlen(name) < 6 ? "\t\t" : "\t"; }

    // The texts aren't copied, so they must live as long as the list. String literals do.
    const char *lead, *closing;
    bool isOpen = false;
};

} // namespace

static const __VN_LclMap &pictureOf(const vn_TracedTexture &traced)
{
    return *vn_texture2DOf(traced.elem);
}

static const __VN_Texture3D &solidOf(const vn_TracedTexture &traced)
{
    return *vn_texture3DOf(traced.elem);
}

// The channel that controls the amount of a layer
static int maskOf(int masking)
{
    // Any other setting means that the layer is applied without a mask.
    return masking == ALPHA || masking == INTENSITY ? masking : NO_CHANNEL;
}

// ---- Layers

template <class Texture>
static void addEffects(Layers &layers, const Texture &texture, const int32_t *on)
{
    // An effect that is turned off is left out altogether, instead of being written as 0.
    if (on[VN_EFFECT_AMBIENT])
        layers.add("ambient", texture.ambient);
    if (on[VN_EFFECT_DIFFUSE])
        layers.add("diffuse", texture.diffuse);
    if (on[VN_EFFECT_SPECULAR])
        layers.add("specular", texture.specular);
    // If reflections are off for the whole picture, the effect is still written, but with 0.
    if (on[VN_EFFECT_REFLECTION])
        layers.add("reflect", VN_ren.doreflct ? texture.reflection : 0);
    if (on[VN_EFFECT_TRANSPARENCY])
        layers.add("transp", texture.transparency);
}

// The size of a texel on the surface, which is the unit for the height of bumps
static float unitOf(float scale, int repeats, int texels)
{
    // A scale of 2 with 4 repeats of 256 texels gives 0.5 / 256 = 0.00195. Repeats below 1 count
    // as 1, but `texels` must be positive, which the callers ensure.
    return float(double(scale / float(std::max(repeats, 1))) / texels);
}

static void addPicture(Layers &layers, const vn_TracedTexture &traced, int space, LayerKind kind)
{
    const __VN_LclMap &texture = pictureOf(traced);
    const bool isRough = texture.effectOn[VN_EFFECT_BUMP_SWITCH], displaces = texture.dialogFlag70;
    // Reflection maps go only to the environment, and other pictures only to the surface or the
    // displacement. Returning before begin() keeps a list without layers unopened.
    if (!vn_isTextureNeeded(&texture) || vn_isReflectionMap(&texture) != (kind == ENVIRONMENT))
        return;

    layers.begin(traced);
    if (kind != ENVIRONMENT)
        layers.add("space", space);
    // The shader counts methods from 0: 1 becomes 0 and 5 becomes 4. Values outside this range are
    // moved to its nearest end.
    if (kind == SURFACE)
        layers.add("method", std::clamp(texture.method - 1, 0, 4));
    if (kind != DISPLACEMENT)
        layers.add("mask", maskOf(texture.masking));
    // Unlike the mask, this channel can't be absent: everything except intensity becomes alpha.
    if (kind != ENVIRONMENT)
        layers.add("comp", texture.effectChannel == INTENSITY ? INTENSITY : ALPHA);
    if (kind != DISPLACEMENT)
        layers.add("blend", kind == ENVIRONMENT ? texture.refMap : texture.blending);
    if (kind == DISPLACEMENT)
        layers.add("displace", texture.roughness);
    if (kind == SURFACE) {
        addEffects(layers, texture, texture.effectOn);
        // A picture that displaces the surface gets no bump here, because its roughness is written
        // in the displace statement. Otherwise the same relief would be applied twice.
        if (isRough && !displaces) {
            layers.add("bump", -texture.roughness);
            // Both ends of the crop belong to it, so 10 to 19 are 10 texels. A width or height
            // below 1 is raised to 1 further down, to avoid a division by zero.
            const int width = texture.cropOn ? texture.cropU[1] - texture.cropU[0] + 1 : traced.width;
            const int height = texture.cropOn ? texture.cropV[1] - texture.cropV[0] + 1 : traced.height;
            layers.add("u_unit", unitOf(texture.uScale, texture.uRepeat, std::max(width, 1)));
            layers.add("v_unit", unitOf(texture.vScale, texture.vRepeat, std::max(height, 1)));
        }
        if (texture.forceTransparency)
            VN_mrpipeFPRINTF(",\n\t\t\"blackwhite\"\ton");
    }
    layers.end();
}

// Writes a solid texture for the surface or, with DISPLACEMENT, for the displace statement, which
// takes only three parameters besides the map. It doesn't check that the texture displaces;
// writeDisplacement() does this before the call.
static void addSolid(Layers &layers, const vn_TracedTexture &traced, LayerKind kind)
{
    const __VN_Texture3D &texture = solidOf(traced);
    if (!vn_isTextureNeeded(&texture))
        return;

    const int comp = texture.effectMapping == INTENSITY ? INTENSITY : ALPHA;
    layers.begin(traced);
    if (kind == DISPLACEMENT) {
        layers.add("space", 0);
        layers.add("comp", comp);
        layers.add("displace", texture.roughness);
    } else {
        layers.add("mask", maskOf(texture.alphaMapping));
        layers.add("comp", comp);
        layers.add("blend", texture.blending);
        layers.add("method", 666); // coordinates of the point itself
        addEffects(layers, texture, texture.effectFlags);
        if (texture.effectFlags[VN_EFFECT_BUMP_SWITCH] && !texture.displacement) {
            layers.add("bump", texture.roughness * -2.0f);
            // There is no picture whose texels could give the unit, so it is a fixed part of the
            // scale: a scale of 2 gives 0.1.
            layers.add("u_unit", texture.scale.x * 0.05f);
            layers.add("v_unit", texture.scale.y * 0.05f);
        }
    }
    layers.end();
}

// Vertex colours replace the diffuse colour.
static void addColours(Layers &layers, const vn_TracedTexture &traced, int space)
{
    layers.begin(traced);
    // Whole numbers and fractions need separate loops, since a list has one type and the type
    // selects the overload of add(), thus %d or %f.
    for (const auto &[name, value] :
         {std::pair("space", space), std::pair("method", 0), std::pair("mask", 0), std::pair("comp", 1)})
        layers.add(name, value);
    for (const auto &[name, value] :
         {std::pair("blend", 1.0f), std::pair("ambient", 0.0f), std::pair("diffuse", 1.0f),
          std::pair("specular", 0.0f), std::pair("reflect", 0.0f), std::pair("transp", 0.0f)})
        layers.add(name, value);
    layers.end();
}

// addPicture() uses the same two conditions to leave out the bump, so both places must change
// together.
static bool displaces(const __VN_LclMap &texture)
{
    return texture.effectOn[VN_EFFECT_BUMP_SWITCH] && texture.dialogFlag70;
}

static bool displaces(const __VN_Texture3D &texture)
{
    return texture.effectFlags[VN_EFFECT_BUMP_SWITCH] && texture.displacement;
}

static void writeLayers(const vn_TracedScene &scene, const vn_TracedMaterial &traced)
{
    // The opening text starts with a comma, so the parameter written before the list must end
    // without one. If no layer is written, neither the comma nor the list appears.
    Layers layers(",\n\t\"texture\" [\n\t{\n", "\t} ]");
    // The order of the list is vertex colours, solid texture, pictures. A negative number means
    // that the material has no such texture. The vertex colours don't depend on the switches for
    // textures.
    if (traced.colours >= 0)
        addColours(layers, scene.textures[traced.colours], traced.colourSpace);
    if (VN_ren.do3dtxt && traced.solid >= 0)
        addSolid(layers, scene.textures[traced.solid], SURFACE);
    // `spaces` runs parallel to `pictures`: the same index gives the texture space of a picture.
    for (size_t i = 0; VN_ren.do2dtxt && i < traced.pictures.size(); ++i)
        addPicture(layers, scene.textures[traced.pictures[i]], traced.spaces[i], SURFACE);
    layers.close();
}

static void writeDisplacement(const vn_TracedScene &scene, const vn_TracedMaterial &traced)
{
    const __VN_Material &material = *traced.material();
    // On a patch, static blur takes the place of the displacement, and the textures that displace
    // are not written.
    if (material.staticBlur && traced.lit->type == VN_MODELTYPE_PATCH) {
        VN_mrpipeFPRINTF("\tdisplace \"vant_staticblur\" (\"width\"\t%f)\n", material.blurWidth);
        return;
    }

    // The keyword is part of the opening text, so a material without displacing textures gets no
    // displace statement at all.
    Layers layers("\tdisplace \"vant_displace\" (\n\t\"texture\" [\n\t{\n", "\t} ]\n\t)\n");
    if (VN_ren.do3dtxt && traced.solid >= 0 && displaces(solidOf(scene.textures[traced.solid])))
        addSolid(layers, scene.textures[traced.solid], DISPLACEMENT);
    for (size_t i = 0; VN_ren.do2dtxt && i < traced.pictures.size(); ++i)
        if (displaces(pictureOf(scene.textures[traced.pictures[i]])))
            addPicture(layers, scene.textures[traced.pictures[i]], traced.spaces[i], DISPLACEMENT);
    layers.close();
}

// ---- Properties, lights and shaders

// The last reflection map is used. Those of the model come after those of the material.
static const vn_TracedTexture *reflectionMap(const vn_TracedScene &scene, const vn_TracedMaterial &traced)
{
    // Stays null if pictures or reflections are turned off, and then no environment is written
    // either.
    const vn_TracedTexture *result = nullptr;
    for (const int picture : traced.pictures)
        if (VN_ren.do2dtxt && VN_ren.doreflct && vn_isReflectionMap(&pictureOf(scene.textures[picture])))
            result = &scene.textures[picture];
    return result;
}

// Leans towards false: the transparency of a texture counts even if its effect or all textures are
// turned off. A wrong false only costs the keyword and adds a shadow shader.
static bool isOpaque(const vn_TracedScene &scene, const vn_TracedMaterial &traced)
{
    const __VN_Material &material = *traced.material();
    if (material.staticBlur || material.transp != 0)
        return false;
    if (traced.solid >= 0 && solidOf(scene.textures[traced.solid]).transparency != 0)
        return false;
    return std::none_of(traced.pictures.begin(), traced.pictures.end(), [&scene](int picture) {
        const __VN_LclMap &texture = pictureOf(scene.textures[picture]);
        return texture.transparency != 0 || texture.forceTransparency;
    });
}

static void writeLightList(const vn_TracedScene &scene, const __VN_Model *lit)
{
    // The first light brings the keyword and the bracket, later ones a comma: two lights give
    // "lights" ["a", "b"]. If no light reaches the model, both texts stay out and no list is
    // written.
    const char *lead = ",\n\t\"lights\" [", *end = "";
    if (scene.hasDefaultLight) {
        VN_mrpipeFPRINTF("%s\"default\"]", lead);
        return;
    }
    for (const vn_TracedLight &traced : scene.lights)
        if (vn_lightReaches(traced.source, lit->elem)) {
            VN_mrpipeFPRINTF("%s\"%s\"", lead, traced.name.c_str());
            lead = ", ";
            end = "]";
        }
    VN_mrpipeFPRINTF("%s", end);
}

static void writeColour(const char *name, const VN_RGBA &colour)
{
    VN_mrpipeFPRINTF("\t\"%s\"\t%f %f %f,\n", name, colour.red, colour.green, colour.blue);
}

// Writes the parameters of the tracer's own material shader
static void writeParameters(const vn_TracedScene &scene, const vn_TracedMaterial &traced, const char *lights)
{
    const __VN_Material &material = *traced.material();
    const int model = material.shadingModel;
    // Constant shading and vertex colours share mode 0. Every model not named here gets mode 2.
    const int mode = model == VN_SHADING_CONSTANT || model == VN_SHADING_VERTEX_COLOUR ? 0
                     : model == VN_SHADING_LAMBERT                                     ? 1
                     : model == VN_SHADING_BLINN                                       ? 3
                                                                                       : 2;
    VN_mrpipeFPRINTF("\t\"mode\"\t\t%d,\n", mode);
    // Refraction needs both its own switch and ray tracing. Otherwise the index is 1, with which
    // rays go straight on.
    if (VN_ren.dorefrct)
        VN_mrpipeFPRINTF("\t\"ior\"\t\t%f,\n", VN_ren.tracer.mrtrace ? material.refraction : 1.0f);
    else
        VN_mrpipeFPRINTF("\t\"ior\"\t\t1.0,\n");
    if (material.staticBlur)
        VN_mrpipeFPRINTF("\t\"sblur\"\t\ton,\n\t\"sblurdecay\"\t%f,\n", material.blurDecay);
    const vn_TracedTexture *surroundings = reflectionMap(scene, traced);
    // Only the last reflection map decides this, the same one that becomes the environment.
    if (surroundings && pictureOf(*surroundings).method == VN_T2D_REFLECTION)
        VN_mrpipeFPRINTF("\t\"notrace\"\ton,\n");
    VN_mrpipeFPRINTF("\t\"shiny\"\t\t%f,\n\t\"transp\"\t%f,\n\t\"reflect\"\t%f,\n", material.exponent,
                     material.transp, VN_ren.doreflct ? material.reflect : 0.0f);
    writeColour("ambient", material.ambient);
    writeColour("diffuse", material.diffuse);
    writeColour("specular", material.specular);
    // Ends without a comma, because the layers and the lights that follow bring their own, and
    // either may be missing.
    VN_mrpipeFPRINTF("\t\"ambience\"\t%f %f %f", VN_ren.ambiencr, VN_ren.ambiencg, VN_ren.ambiencb);

    writeLayers(scene, traced);
    // A text given by the caller replaces the list of lights. It is inserted unchanged, so it has
    // to start with a comma like the list.
    if (lights)
        vn_mrpipeWrite(lights);
    else
        writeLightList(scene, traced.lit);
}

// Writes a shader that the element has for this purpose. The result tells whether there was one,
// so that the caller can write a substitute.
static bool writeShader(const vn_TracedScene &scene, __VN_Elem *elem, const char *keyword, VN_ChapKind kind)
{
    std::string name;
    __VN_UDF *shader = vn_tracedShader(scene.dict, elem, VN_cid.id[kind], &name);
    if (shader) {
        VN_mrpipeFPRINTF("\t%s %s (\n", keyword, vn_sceneQuoted(name).c_str());
        VN_udfOutputToMI(scene.dict, shader, VN_frameCurrent);
        VN_mrpipeFPRINTF("\t)\n");
    }
    return shader;
}

static void writeEnvironment(const vn_TracedScene &scene, const vn_TracedTexture &surroundings)
{
    std::string name;
    __VN_UDF *shader = vn_tracedShader(scene.dict, surroundings.elem, chapters::environShaders, &name);
    // Without a shader of its own, the map goes to the tracer's sphere, as a texture list after
    // the rotation.
    if (!shader) {
        VN_mrpipeFPRINTF("\tenvironment \"vant_env_sphere\" (\n\t\"rotate\"\t%f",
                         pictureOf(surroundings).rotation);
        Layers layers(",\n\t\"texture\" [ {\n", "\t} ]");
        addPicture(layers, surroundings, /*space=*/0, ENVIRONMENT);
        layers.close();
        VN_mrpipeFPRINTF("\n\t)\n");
        return;
    }

    VN_mrpipeFPRINTF("\tenvironment %s (\n", vn_sceneQuoted(name).c_str());
    // A shader that uses the defaults gets the map in a structure of its own, ahead of its other
    // parameters.
    if (VN_udfUseDefault(shader)) {
        VN_mrpipeFPRINTF("\t\"vn_default\" {\n");
        Layers layers("\t\t\"texture\" [ {\n", "\t} ]\n");
        addPicture(layers, surroundings, /*space=*/0, ENVIRONMENT);
        layers.close();
        VN_mrpipeFPRINTF("\t\t},\n");
    }
    VN_udfOutputToMI(scene.dict, shader, VN_frameCurrent);
    VN_mrpipeFPRINTF("\t)\n");
}

// A single selective light is enough, whichever model it is meant for, to give opaque materials a
// shadow shader too.
static bool hasSelectiveLight(const vn_TracedScene &scene)
{
    return std::any_of(scene.lights.begin(), scene.lights.end(),
                       [](const vn_TracedLight &traced) { return traced.source->selective; });
}

// ---- Statements

// The material of models without one. The ambience is its diffuse colour, and the rest up to 1 its ambient colour
static void writeDefaultMaterial(const vn_TracedScene &scene, const vn_TracedMaterial &traced)
{
    const float red = VN_ren.ambiencr, green = VN_ren.ambiencg, blue = VN_ren.ambiencb;
    VN_mrpipeFPRINTF("material \"%s\" \"%s_material\" (\n", traced.name.c_str(), vn_miText.vant_prefix);
    VN_mrpipeFPRINTF("\t\"ior\"\t\t1.0,\n\t\"shiny\"\t\t50.0,\n");
    VN_mrpipeFPRINTF("\t\"ambient\"\t%f %f %f,\n", 1 - red, 1 - green, 1 - blue);
    VN_mrpipeFPRINTF("\t\"diffuse\"\t%f %f %f,\n\t\"specular\"\t1.0 1.0 1.0", red, green, blue);
    // Models without a material can still have textures or vertex colours. The layers and the
    // lights continue the parameter list with their own commas.
    writeLayers(scene, traced);
    writeLightList(scene, traced.lit);
    VN_mrpipeFPRINTF("\n\t)\nend material\n\n");
}

// Writes one material: its shader with parameters, then displacement, shadow, volume and
// environment as far as they apply. `lights` is a ready text for the list of lights, or null to
// collect them from the scene; the default material doesn't use it.
void vn_writeMaterial(const vn_TracedScene &scene, const vn_TracedMaterial &material, const char *lights)
{
    if (!material.elem)
        return writeDefaultMaterial(scene, material);

    std::string function;
    __VN_UDF *shader = vn_tracedShader(scene.dict, material.elem, chapters::materialShaders, &function);
    // Only the tracer's own shader can be declared opaque, since the properties of the material
    // don't tell what another shader does.
    const bool opaque = !shader && isOpaque(scene, material);
    if (!shader)
        function = std::string(vn_miText.vant_prefix) + "_material";
    // Both formats take the same three texts. With a shader the second one is empty, because
    // `opaque` is false then.
    VN_mrpipeFPRINTF(shader ? "material \"%s\"%s %s (\n" : "material \"%s\" %s\n%s (\n",
                     material.name.c_str(), opaque ? " opaque" : "", vn_sceneQuoted(function).c_str());
    vn_writeShaderParameters(scene.dict, shader, [&] { writeParameters(scene, material, lights); });
    // The own parameters leave their last line open, so it is ended before the bracket.
    VN_mrpipeFPRINTF(shader ? "\t)\n" : "\n\t)\n");

    writeDisplacement(scene, material);
    // The call in this condition also writes the material's shadow shader, if it has one. If not,
    // the material's function is reused for shadows, but an opaque material needs this only when a
    // light is selective. With shadows turned off nothing is written or looked up.
    if (VN_ren.doshadow && !writeShader(scene, material.elem, "shadow", VN_CHAP_SHADOW_SHADERS) &&
        (!opaque || hasSelectiveLight(scene)))
        VN_mrpipeFPRINTF("\tshadow %s ()\n", vn_sceneQuoted(function).c_str());
    writeShader(scene, material.elem, "volume", VN_CHAP_VOLUME_SHADERS);
    if (const vn_TracedTexture *surroundings = reflectionMap(scene, material))
        writeEnvironment(scene, *surroundings);
    VN_mrpipeFPRINTF("end material\n\n");
}

void vn_writeMaterials(const vn_TracedScene &scene)
{
    // Sorting pointers leaves the materials of the scene in their place.
    std::vector<const vn_TracedMaterial *> order;
    for (const vn_TracedMaterial &traced : scene.materials)
        order.push_back(&traced);
    // Materials are written by the index of their element, and those without one come first with
    // -1. The stable sort keeps several materials of one element in the order of the scene.
    std::stable_sort(order.begin(), order.end(), [](const auto *a, const auto *b) {
        return (a->elem ? a->elem->index : -1) < (b->elem ? b->elem->index : -1);
    });
    for (const vn_TracedMaterial *traced : order)
        vn_writeMaterial(scene, *traced, /*lights=*/nullptr);
}
