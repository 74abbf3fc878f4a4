/*
 * Draws a model's triangles part by part with their materials and textures, or in one flat grey
 * for mattes. VN_preprocessALL can build the display records of all visible models beforehand;
 * vn_modelDrawSurface still asks for the record of its model, then draws the first look in it. The
 * matte value has to reach the materials before they are bound. The number of the bound material
 * is kept in props from one model to the next, while the texture and the depth offset are reset
 * after each shaded model.
 */
#include <math.h>

#include <algorithm>
#include <vector>

#include "core/anim/attribute_value/parameter.h"
#include "core/database/elemdict.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture_seam.h"
#include "core/model/graflist.h"
#include "core/model/graflist/display_record.h"
#include "core/model/graflist/display_triangles.h"
#include "core/model/graflist/gprops.h"
#include "core/model/graflist/shown_model.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"
#include "draw/gl_definitions.h"
#include "draw/gl_layer.h"
#include "draw/scene_draw.h"
#include "draw/scene_parts.h"
#include "platform/gl/gl.h"

// Draws shaded models from their display records

namespace
{
// The material and texture that are bound while one model is drawn. Binding is skipped if it would change nothing.
class BoundMaterial
{
  public:
    BoundMaterial(VN_ElemDict *scene, const __VN_Model *model, VN_GraphicProps *drawing)
        : dict(scene), model(model), props(drawing)
    {
    }
    // Takes the texture off, with its reflection mode or live matrix, so the next model can start
    // with bound as null.
    ~BoundMaterial() { bindTexture(nullptr); }
    BoundMaterial(const BoundMaterial &) = delete;

    void bindMaterial(const __VN_Material &material)
    {
        // Number 1 is the default material and the others start at 2: glId 0 gives 2.
        const int number = &material == &VN_defaultMaterial ? 1 : material.glId + 2;
        // curMatId outlives this object, so neighbouring models with one material bind it once.
        // Code that binds a material elsewhere has to update curMatId too, or this test skips a
        // binding that is needed.
        if (number != props->glbVar->curMatId)
            gl::lmbind(gl::MATERIAL, number);
        props->glbVar->curMatId = number;
    }

    void bindTexture(const __VN_LclMap *texture)
    {
        if (texture == bound)
            return;
        // The mode is switched only between a reflection and something else, not between two
        // reflections.
        if (isReflection(bound) != isReflection(texture))
            (isReflection(texture) ? VN_txtEnvEnable : VN_txtEnvDisable)();
        // The old texture's matrix is reset before the new one is bound, and bound changes last,
        // because both tests need to know the old texture.
        if (isLive(bound))
            vn_siriusResetMatrix(VN_LIVE_PICTURE);
        gl::texbind(/*unused=*/0, isLive(texture) ? VN_LIVE_PICTURE : texture ? texture->glTexId + 2 : 0);
        if (isLive(texture))
            vn_siriusSetMatrix();
        const auto [s, t] = texture && !isLive(texture) ? roundOf(*texture) : __VN_Tcoord{};
        gl::texperiod(s, t);
        bound = texture;
    }

    static bool isReflection(const __VN_LclMap *texture)
    {
        return texture &&
               (texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION);
    }

  private:
    bool isLive(const __VN_LclMap *texture) const
    {
        return texture && props->texture.video && vn_elemIsSirius(dict, texture->glTexId);
    }

    // The length of one turn round the model, in pictures, across and upwards; behind the seam a picture begins anew.
    // 0: the texture doesn't close
    __VN_Tcoord roundOf(const __VN_LclMap &texture) const
    {
        // Relies on the order of the methods: those from VN_T2D_CYLINDRICAL on close across.
        // Patches and NURBS surfaces with VN_T2D_UV replace this by their own closed directions.
        bool closesAcross = texture.method >= VN_T2D_CYLINDRICAL && !vn_endsAtSeam, closesUpwards = false;
        if (texture.method == VN_T2D_UV && model->type == VN_MODELTYPE_PATCH) {
            const auto *patch = static_cast<const VN_Patch *>(model->definition);
            closesAcross = patch->uClosed;
            closesUpwards = patch->vClosed;
        } else if (texture.method == VN_T2D_UV && model->type == VN_MODELTYPE_NURBS_SURFACE) {
            const auto *surface = static_cast<const VN_NurbsSrf *>(model->definition);
            closesAcross = surface->uDir.closed;
            closesUpwards = surface->vDir.closed;
        }
        // With 3 repeats and a scale of 0.5, a round is 3 / 0.5 = 6 pictures, or 2 if tiling is 1.
        // A negative scale gives the same length, and a scale of 0 counts as not closed.
        const auto round = [this](bool closes, float scale, int repeats) {
            return closes && scale != 0 ? float(props->glbVar->tiling == 1 ? 1 : repeats) / fabsf(scale) : 0;
        };
        const float u = round(closesAcross, texture.uScale, texture.uRepeat),
                    v = round(closesUpwards, texture.vScale, texture.vRepeat);
        return texture.uvSwap ? __VN_Tcoord{v, u} : __VN_Tcoord{u, v};
    }

    VN_ElemDict *const dict;
    const __VN_Model *const model;
    VN_GraphicProps *const props;
    const __VN_LclMap *bound = nullptr;
};
} // namespace

// The alpha inside colour is ignored; callers pass the model's matte value instead.
static void setColour(const VN_RGBA &colour, float alpha)
{
    const float channels[4] = {colour.red, colour.green, colour.blue, alpha};
    gl::c4f(channels);
}

// A model's matte value becomes the alpha of its materials. If models with different values share a material, it is
// defined anew for each of them.
static void setAlpha(VN_ElemDict *dict, __VN_Material *material, float alpha, VN_GraphicProps *props)
{
    // Equal values return early, so a material is defined again only when the value changes. A
    // material with a negative glId just keeps the new alpha and its dirty mark.
    if (!material || material->alpha == alpha)
        return;

    material->alpha = alpha;
    material->dirty = 1;
    if (material == &VN_defaultMaterial)
        VN_matDefineDefault();
    else if (material->glId >= 0)
        VN_matDefine(dict, VN_elemdictGetElem(dict, chapters::materials, material->glId), material->glId,
                     props);
}

int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props)
{
    if (!props->material.shade)
        return VN_DRAW_DONE;

    const VN_ElemList &elements = dict->chapters[chapters::models];
    std::vector<__VN_Model *> models;
    for (const __VN_Elem *elem : vn_liveElements(elements))
        if (elem->data && elem->grafNode && elem->grafNode->display != VN_SHOW_HIDDEN)
            models.push_back(vn_modelOf(elem));
    // The loop then asks for each record in turn and ends at the first VN_DRAW_STOPPED, which is
    // passed on to the caller. Without visible models the answer is that of vn_makeGlistsAhead.
    int answer = vn_makeGlistsAhead(models, props);
    for (size_t i = 0; i < models.size() && answer != VN_DRAW_STOPPED; ++i)
        answer = VN_modelGlist(models[i], props);
    return answer;
}

// Mattes have flat colours: black and transparent for a held-out object, else a grey that is the model's opacity.
static void drawMatte(const VN_Tmesh::Look &look, float grey)
{
    setColour({grey, grey, grey, 1}, grey);
    for (const VN_Tmesh::Part &part : look.parts)
        gl::drawarrays(part.arrays, gl::ARRAY_PLAIN);
}

// With useHiddenForMatte the model's visibility replaces its matte value.
static float matteOf(VN_ElemDict *dict, const __VN_Model *model, const VN_GraphicProps *props)
{
    const __VN_Elem *elem =
        props->useHiddenForMatte ? VN_elemdictGetElem(dict, chapters::models, model->elem) : nullptr;
    // Without useHiddenForMatte, or if the element isn't found, this is VN_MATTE_SHOWN, which
    // leads to the model's own matte value.
    const int visibility = elem ? vn_elemMatteState(elem) : VN_MATTE_SHOWN;
    return visibility == VN_MATTE_ONLY_HIDDEN  ? 0.0f
           : visibility == VN_MATTE_ONLY_SHOWN ? 1.0f
                                               : model->matte;
}

// Gives twice the area, as the cross product spans a parallelogram. That is enough for comparing
// models. The matrix is applied to sides, not places, so its translation isn't needed.
static float areaOf(const gl::Arrays &arrays, const float (&matrix)[4][4])
{
    constexpr size_t enough = 256; // triangles; they stand for all others
    // 1000 triangles give a step of 1000 / 256 + 1 = 4: 250 are measured and the sum is multiplied
    // by 4. The + 1 keeps the step above 0 for small models.
    const size_t count = arrays.corners.size() / 3, step = count / enough + 1;
    const VN_Vector axes[] = {{matrix[0][0], matrix[0][1], matrix[0][2]},
                              {matrix[1][0], matrix[1][1], matrix[1][2]},
                              {matrix[2][0], matrix[2][1], matrix[2][2]}};
    const auto side = [&](uint32_t from, uint32_t to) {
        const auto &a = arrays.vertices[from].place, &b = arrays.vertices[to].place;
        return (b[0] - a[0]) * axes[0] + (b[1] - a[1]) * axes[1] + (b[2] - a[2]) * axes[2];
    };
    float sum = 0;
    for (size_t i = 0; i < count; i += step) {
        const uint32_t *corners = &arrays.corners[3 * i];
        sum += length(cross(side(corners[0], corners[1]), side(corners[0], corners[2])));
    }
    return sum * float(step);
}

// Where surfaces coincide, renders show the smaller model, such as a label on a box. So larger ones get a greater
// depth.
static float depthOffsetOf(const VN_Tmesh::Look &look)
{
    float matrix[4][4], area = 0;
    gl::getmatrix(matrix);
    for (const VN_Tmesh::Part &part : look.parts)
        area += areaOf(*part.arrays, matrix);
    // In coarse steps, so that rounding doesn't give instances of one model different values
    constexpr float least = -24, most = 48; // binary logarithms: from dust to a town in millimetres
    // An area of 1024 gives 10 + 24 = 34, and twice the area adds 1. The result stays between 0
    // and 72; an area of 0, which has no logarithm, gives 0.
    return area > 0 ? std::clamp(roundf(log2f(area) * 64) / 64, least, most) - least : 0;
}

void vn_modelDrawSurface(VN_ElemDict *dict, __VN_Model *model, VN_GraphicProps *props)
{
    // Has to come first, since it brings tmesh up to date. A model without triangles may still
    // have no looks afterwards.
    VN_modelGlist(model, props);
    if (!model->tmesh || model->tmesh->looks.empty())
        return;
    const VN_Tmesh::Look &look = model->tmesh->looks.front();
    const bool isHeldOut = model->matteMode == 1;
    const float matte = matteOf(dict, model, props);
    // A held-out model takes this way in shaded pictures too, and leaves materials, textures and
    // depth offset untouched.
    if (isHeldOut || props->material.matte)
        return drawMatte(look, isHeldOut ? 0 : matte);

    __VN_Material **materials;
    int count;
    VN_findMatInfo(model, &materials, &count, /*texture=*/nullptr);
    // Done for all materials before the first is bound, because a new alpha defines the material
    // again.
    for (int i = 0; i < count; ++i)
        setAlpha(dict, materials[i], matte, props);

    BoundMaterial bound(dict, model, props);
    gl::sinkpolygon(depthOffsetOf(look));
    for (const auto &[material, texture, arrays, rows] : look.parts) {
        bound.bindMaterial(*material);
        bound.bindTexture(props->dispType & VN_DRAW_TEXTURED ? texture : nullptr);
        // Constant shading has no lighting to supply a colour, so the current colour is set just
        // before the part is drawn.
        if (material->shadingModel == VN_SHADING_CONSTANT)
            setColour(material->diffuse, matte);
        gl::drawarrays(arrays, material->shadingModel == VN_SHADING_CONSTANT        ? gl::ARRAY_PLAIN
                               : material->shadingModel == VN_SHADING_VERTEX_COLOUR ? gl::ARRAY_COLOURS
                                                                                    : gl::ARRAY_LIT);
    }
    // Otherwise whatever is drawn next would inherit this model's depth offset.
    gl::sinkpolygon(0);
}
