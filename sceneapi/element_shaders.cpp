// The shaders of an element for the external ray tracer, and the expressions on it

#include "core/database/chapters.h"
#include "core/system/errors.h"
#include "sceneapi/accessor.h"
#include "sceneapi/expression.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

namespace
{
// A kind of element that has shaders, with its functions
struct Owner {
    // The types come from the functions for materials. Those for textures and lights must have
    // exactly the same signatures, or the tables in ownerOf don't compile.
    decltype(qln_materialShaderCreate) *create;
    decltype(qln_materialShaderGetNb) *getNb;
    decltype(qln_materialShaderGet) *get;
};
} // namespace

static const Owner *ownerOf(int kind)
{
    // Static, because callers get a pointer to one of these tables and use it after the function
    // has returned.
    static const Owner material = {qln_materialShaderCreate, qln_materialShaderGetNb, qln_materialShaderGet},
                       texture2D = {qln_texture2DShaderCreate, qln_texture2DShaderGetNb,
                                    qln_texture2DShaderGet},
                       texture3D = {qln_texture3DShaderCreate, qln_texture3DShaderGetNb,
                                    qln_texture3DShaderGet},
                       light = {qln_lightShaderCreate, qln_lightShaderGetNb, qln_lightShaderGet};

    // Several kinds can share an owner: a kind that maps to VN_CHAP_SHADOW_SHADERS gives the
    // material table, one that maps to VN_CHAP_ENVIRON_SHADERS that of 2D textures. A new kind
    // needs a case here before the three shader functions below accept it.
    switch (vn_chapterKind(kind)) {
    case VN_CHAP_MATERIAL_SHADERS:
    case VN_CHAP_SHADOW_SHADERS:
    case VN_CHAP_VOLUME_SHADERS:
        return &material;
    case VN_CHAP_TEXTURE2D_SHADERS:
    case VN_CHAP_ENVIRON_SHADERS:
        return &texture2D;
    case VN_CHAP_TEXTURE3D_SHADERS:
        return &texture3D;
    case VN_CHAP_LIGHT_SHADERS:
        return &light;
    default:
        // Callers have to test for this before they use the table.
        return nullptr;
    }
}

int QLN_elementMRShaderCreate(const QLN_Scene *scene, const QLN_Elem *el, const int *shaderDb, int kind,
                              const char *shaderName, QLN_Elem *shader)
{
    // One test for each pointer, so that the message can name the argument. If several are null,
    // the first in this order is reported.
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderCreate():scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderCreate():element:");
    if (!shaderDb)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderCreate():shaderDB:");
    if (!shaderName)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderCreate():shaderName:");
    if (!shader)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderCreate():shader:");

    return qln_inScene(scene, [&] {
        const Owner *owner = ownerOf(kind);
        // The kind is passed on although it has already chosen the table, because one table serves
        // several kinds. For a shadow shader qln_materialShaderCreate runs, and only the kind
        // tells it that no plain material shader is meant.
        return owner ? owner->create(scene, el, shaderDb, kind, shaderName, shader)
                     : VN_error(VN_ERR_CHAPTER, "QLN_elementMRShaderCreate():", kind);
    });
}

int QLN_elementMRShaderGetNb(const QLN_Scene *scene, const QLN_Elem *el, int kind, int *nb)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGetNb():scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGetNb():element:");
    if (!nb)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGetNb():nb:");

    return qln_inScene(scene, [&] {
        const Owner *owner = ownerOf(kind);
        // An unknown kind ends as VN_ERR_CHAPTER with its number in the message, and nb is left as
        // it was.
        return owner ? owner->getNb(scene, el, kind, nb)
                     : VN_error(VN_ERR_CHAPTER, "QLN_elementMRShaderGetNb():", kind);
    });
}

int QLN_elementMRShaderGet(const QLN_Scene *scene, const QLN_Elem *el, int kind, int nb, QLN_Elem *shaders)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGet():scene:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGet():element:");
    if (!shaders)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementMRShaderGet():shader:");
    // A count of 0 or less is refused before the scene is entered. The array is tested earlier, so
    // a null array with a count of 0 is reported as the null array.
    if (nb < 1)
        return VN_error(QLN_ERR_COUNT, "QLN_elementMRShaderGet(): Invalid shader count given");

    return qln_inScene(scene, [&] {
        const Owner *owner = ownerOf(kind);
        return owner ? owner->get(scene, el, kind, nb, shaders)
                     : VN_error(VN_ERR_CHAPTER, "QLN_elementMRShaderGet():", kind);
    });
}

// --- expressions

// Null for `expressions` only counts them.
static int query(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode, int *nb,
                 QLN_Elem *expressions)
{
    // qln_expressionGet needs the element behind the handle as well as the handle itself, and
    // qln_withElement supplies it.
    return qln_withElement(scene, el, [&](__VN_Elem *elem) {
        return qln_expressionGet(scene, el, elem, trackName, mode, nb, expressions);
    });
}

int QLN_elementGetNbExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                                int *nb)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetNbExpressions(): scn:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetNbExpressions(): el:");
    // Here nb is the only result, so it can't be left out. The track name isn't tested: null goes
    // on to qln_expressionGet.
    if (!nb)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetNbExpressions(): nb:");

    return query(scene, el, trackName, mode, nb, nullptr);
}

int QLN_elementGetExpressions(const QLN_Scene *scene, const QLN_Elem *el, const char *trackName, int mode,
                              int nb, QLN_Elem *expressions)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetExpressions(): scn:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetExpressions(): el:");
    // Has to be refused here: query would take null as a request to count, and the caller would
    // get no expressions and no error.
    if (!expressions)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementGetExpressions(): expr:");

    // Points to this function's own copy of the count, so whatever is written there doesn't reach
    // the caller.
    return query(scene, el, trackName, mode, &nb, expressions);
}
