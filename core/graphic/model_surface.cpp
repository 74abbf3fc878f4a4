/*
 * Draws the surface of a model from its render triangles, choosing a material, a colour and at
 * most one texture for each. AsDrawn lends the model its inherited materials and textures while
 * VN_collect makes the triangles and while they are drawn, and gives back the former values when
 * its scope ends. Bound remembers the current bindings, so a run of triangles that look alike is
 * bound once. VN_preprocessALL does the collecting for the shown models of a scene,
 * vn_modelDrawSurface collects and draws a single one.
 */
#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/graphic/draw_state.h"
#include "core/graphic/gl_definitions.h"
#include "core/graphic/gl_layer.h"
#include "core/graphic/gprops.h"
#include "core/graphic/graflist.h"
#include "core/graphic/scene_parts.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/model/model.h"
#include "core/render/rendertri.h"
#include "platform/gl/gl.h"

// Shaded models. They show the very triangles that the renderer takes, with the texture pairs that it found for them.

static int chainLength(const __VN_LclMap *texture)
{
    int length = 0;
    for (; texture; texture = texture->next)
        ++length;
    return length;
}

namespace
{
// While its triangles are made, a model has what it inherits, and is shown whatever the last render thought of it.
class AsDrawn
{
  public:
    // The initialisers save the model's own values before the body overwrites them.
    explicit AsDrawn(__VN_Model *which)
        : model(which), materials(which->mtrl), nbMaterials(which->nbMtrl), texture(which->txt),
          nbTextures(which->nbTxt), shown(which->shown), matteMode(which->matteMode)
    {
        __VN_Material **found;
        int count;
        __VN_LclMap *foundTexture;
        VN_findMatInfo(model, &found, &count, &foundTexture);
        model->mtrl = found;
        model->nbMtrl = count;
        model->txt = foundTexture;
        // Counted anew, since nbTxt must fit the chain that was just put in, which may be an
        // inherited one.
        model->nbTxt = chainLength(model->txt);
        model->shown = 1;
        model->matteMode = 0;
    }
    ~AsDrawn()
    {
        model->mtrl = materials;
        model->nbMtrl = nbMaterials;
        model->txt = texture;
        model->nbTxt = nbTextures;
        model->shown = shown;
        model->matteMode = matteMode;
    }
    // A copy would restore the model a second time, perhaps over values set since.
    AsDrawn(const AsDrawn &) = delete;

    // Asks the saved value, because the model's own matteMode is 0 as long as this object lives.
    int isMatteObject() const { return matteMode == 1; }

  private:
    __VN_Model *const model;
    __VN_Material **const materials;
    const int nbMaterials;
    __VN_LclMap *const texture;
    const int nbTextures, shown, matteMode;
};

// What is bound while one model is drawn. Binding is left out where it would change nothing.
class Bound
{
  public:
    explicit Bound(VN_GraphicProps *drawing) : props(drawing) {}
    // Leaves no texture or reflection mode behind for what is drawn next. The material stays
    // bound, and curMatId carries its number over to the next model.
    ~Bound() { bindTexture(nullptr); }
    Bound(const Bound &) = delete;

    void bindMaterial(const __VN_Material &material)
    {
        // Number 1 belongs to the default material. The others start at 2, for glId 0.
        const int number = &material == &VN_defaultMaterial ? 1 : material.glId + 2;
        if (number != props->glbVar->curMatId)
            gl::lmbind(gl::MATERIAL, number);
        props->glbVar->curMatId = number;
    }

    void bindTexture(const __VN_LclMap *texture)
    {
        if (texture == bound)
            return;
        // The environment mode is switched when reflection begins or ends; from one reflection to
        // another it stays on. This compares with the former texture, so bound must be set last.
        if (isReflection(bound) != isReflection(texture))
            (isReflection(texture) ? VN_txtEnvEnable : VN_txtEnvDisable)();
        gl::texbind(0, texture ? texture->glTexId + 2 : 0);
        bound = texture;
    }

    static bool isReflection(const __VN_LclMap *texture)
    {
        return texture &&
               (texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION);
    }

  private:
    VN_GraphicProps *const props;
    const __VN_LclMap *bound = nullptr;
};

// What a triangle shows, and the index in its vertices' tcoords that goes with it. As it stands,
// no texture.
struct Look {
    __VN_LclMap *texture = nullptr;
    int pair = 0; // of the vertices' texture pairs
};
} // namespace

// The material's own texture or the model's: a surface shows one at a time.
static Look lookOf(const __VN_Model *model, const __VN_Material &material, const VN_GraphicProps &props)
{
    static constexpr int TEXTURED = 0x10;
    const VN_GpropsGbl &shared = *props.glbVar;
    if (!(props.dispType & TEXTURED))
        return {};

    __VN_LclMap *global = shared.glbTextures ? model->txt : nullptr;
    // curMtrl may lie outside the list, so its range is checked before it is used as an index.
    const bool isCurrent = !shared.lclCurrentOnly || (model->curMtrl >= 0 && model->curMtrl < model->nbMtrl &&
                                                      model->mtrl[model->curMtrl] == &material);
    if (material.texture2D && shared.lclTextures && isCurrent && (!global || shared.lclOverGlobal))
        return {material.texture2D, 0};
    // The pairs of the model's texture come after those of the material: with nbTexture2D 1 they
    // are at index 1, without a material texture at 0.
    return {global, material.nbTexture2D};
}

static void setColour(const VN_RGBA &colour, float alpha)
{
    const float parts[4] = {colour.red, colour.green, colour.blue, alpha};
    gl::c4f(parts);
}

// The model's matte value is the alpha of its materials: who shares one with a model of another value defines it anew.
static void setAlpha(VN_ElemDict *dict, __VN_Material *material, float alpha, VN_GraphicProps *props)
{
    if (!material || material->alpha == alpha)
        return;

    material->alpha = alpha;
    material->dirty = 1;
    // The default material has a definition of its own, outside the dictionary. With a negative
    // glId there is no element to look up, so the new alpha is merely noted.
    if (material == &VN_defaultMaterial)
        VN_matDefineDefault();
    else if (material->glId >= 0)
        VN_matDefine(dict, VN_elemdictGetElem(dict, VN_cid.id[VN_CHAP_MATERIALS], material->glId),
                     material->glId, props);
}

static void setPair(const __VN_Tcoord &raw, __VN_LclMap *texture, bool isTiled)
{
    // Works on a copy: the renderer uses the same pairs, and a transform written back would add up
    // with each drawing.
    __VN_Tcoord pair = raw;
    VN_txtApplyTransform(texture, &pair);
    // With uRepeat 3, u = 0.5 becomes 1.5, the middle of the second repeat.
    if (!isTiled) // else the prepared picture holds the repeats
        pair = {pair.u * float(texture->uRepeat), pair.v * float(texture->vRepeat)};
    gl::t2f(&pair.u);
}

static void drawTriangle(const tn &triangle, const Look &look, int shading, bool isTiled)
{
    gl::bgnpolygon();
    for (const VN_RVertex *vertex : triangle.vertex) {
        if (shading == VN_SHADING_VERTEX_COLOUR) {
            // Red is in the lowest byte: 0xff8000 gives red 0, green about 0.5 and blue 1.
            const uint32_t packed = vertex->color;
            setColour({float(packed & 0xff) / 255, float(packed >> 8 & 0xff) / 255,
                       float(packed >> 16 & 0xff) / 255, 1},
                      1);
        } else if (shading != VN_SHADING_CONSTANT) {
            // For face shading the three corners share the normal of the first, which makes the
            // triangle look flat.
            gl::n3f(&(shading == VN_SHADING_FACE_DIFFUSE ? triangle.vertex[0] : vertex)->normal.x);
        }
        if (look.texture && vertex->tcoords)
            setPair(vertex->tcoords[look.pair], look.texture, isTiled);
        // The position completes the vertex, so colour, normal and texture pair have to be sent
        // before it.
        gl::v3f(&vertex->position.x);
    }
    gl::endpolygon();
}

int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props)
{
    const VN_ElemList &models = dict->chapters[VN_cid.id[VN_CHAP_MODELS]];
    // With shading off the loop doesn't start, and the answer is VN_DRAW_DONE.
    for (int i = 0; props->material.shade && i < models.nbElems; ++i) {
        const __VN_Elem *elem = models.elems[i];
        auto *model = static_cast<__VN_Model *>(elem->data);
        const bool isShown = elem->deleteState == VN_ELEM_LIVE && model && elem->grafNode &&
                             elem->grafNode->display != VN_SHOW_HIDDEN;
        if (!isShown || !vn_modelHasSurface(model))
            continue;
        // Asked before each model that needs work; those already collected keep their triangles.
        if (vn_drawStopped(props))
            return VN_DRAW_STOPPED;
        const AsDrawn drawn(model);
        VN_collect(model);
    }
    return VN_DRAW_DONE;
}

void vn_modelDrawSurface(VN_ElemDict *dict, __VN_Model *model, VN_GraphicProps *props)
{
    if (!vn_modelHasSurface(model) || !model->definition)
        return;

    // Must live to the end of the function: the loops below read the lent materials and texture,
    // not just VN_collect.
    const AsDrawn drawn(model);
    VN_collect(model);

    // Mattes are flat: black and clear where an object is held out, else as grey as the model is opaque.
    const bool isMatte = drawn.isMatteObject() || props->material.matte;
    const float grey = drawn.isMatteObject() ? 0 : model->matte;
    // Done before the first triangle, so that no material is redefined between polygons. Mattes
    // need none of it, as their alpha comes with the colour.
    for (int i = 0; i < model->nbMtrl && !isMatte; ++i)
        setAlpha(dict, model->mtrl[i], model->matte, props);

    Bound bound(props);
    for (int i = 0; i < model->nbRenTri; ++i) {
        const tn &triangle = model->renTri[i];
        const __VN_Material &material = triangle.material ? *triangle.material : VN_defaultMaterial;
        // Comes before the matte case, so these surfaces are left out of mattes too.
        if (material.shadingModel == VN_SHADING_SHADOW_ONLY)
            continue;
        if (isMatte) {
            setColour({grey, grey, grey, 1}, grey);
            drawTriangle(triangle, {}, VN_SHADING_CONSTANT, false);
            continue;
        }

        const Look look = lookOf(model, material, *props);
        bound.bindMaterial(material);
        bound.bindTexture(look.texture);
        // Constant shading sends no normals, and drawTriangle sets no colour for it, so the colour
        // is set here.
        if (material.shadingModel == VN_SHADING_CONSTANT)
            setColour(material.diffuse, model->matte);
        drawTriangle(triangle, look, material.shadingModel, props->glbVar->tiling);
    }
}
