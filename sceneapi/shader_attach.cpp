// Shaders of materials, textures and lights. Each owner has one slot for each kind of shader

#include <string>

#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/matter/material.h"
#include "core/matter/texture2d.h"
#include "core/matter/texture2d_types.h"
#include "core/matter/texture3d.h"
#include "core/matter/udf.h"
#include "sceneapi/accessor.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

// Reports a record that contradicts what this code relies on. Callers pass __LINE__, so the
// message tells which check failed, and they return the result as their own status.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "build/shader", line);
}

// The slot in an owner's record for shaders of a kind, or null
static __VN_UDF **slotOf(VN_ChapKind owner, const __VN_Elem *elem, VN_ChapKind shader)
{
    // The result is the address of the field, not the shader in it, so callers can read, fill or
    // clear the slot through it. Both callers make sure first that the element has data.
    if (owner == VN_CHAP_MATERIALS) {
        __VN_Material *material = vn_materialOf(elem);
        return shader == VN_CHAP_MATERIAL_SHADERS ? &material->materialShader
               : shader == VN_CHAP_VOLUME_SHADERS ? &material->volumeShader
               : shader == VN_CHAP_SHADOW_SHADERS ? &material->shadowShader
                                                  : nullptr;
    }
    // A 2D texture keeps both kinds of shader in the same field. Which of the two may be created
    // there depends on the texture's method; see fitsMethod().
    if (owner == VN_CHAP_TEXTURES2D &&
        (shader == VN_CHAP_TEXTURE2D_SHADERS || shader == VN_CHAP_ENVIRON_SHADERS))
        return &vn_texture2DOf(elem)->shader;
    if (owner == VN_CHAP_TEXTURES3D && shader == VN_CHAP_TEXTURE3D_SHADERS)
        return &vn_texture3DOf(elem)->udf;
    if (owner == VN_CHAP_LIGHTS && shader == VN_CHAP_LIGHT_SHADERS)
        return &vn_lightOf(elem)->shader;
    return nullptr;
}

// Reflection textures take shaders of the environment, all others take texture shaders.
static bool fitsMethod(const __VN_LclMap *texture, VN_ChapKind shader)
{
    // Comparing two truth values accepts both matching pairs: a reflecting texture with an
    // environment shader, and any other texture with a texture shader. This holds only because
    // slotOf() has already refused other kinds of shader for 2D textures.
    const bool reflects = texture->method == VN_T2D_TRACED_REFLECTION || texture->method == VN_T2D_REFLECTION;
    return reflects == (shader == VN_CHAP_ENVIRON_SHADERS);
}

namespace
{
// What the generated functions at the end of this section hand to create(), getNb() and get(). The
// owner is given as a kind, the shader as a chapter number, which vn_chapterKind() turns into a
// kind.
struct Call {
    const char *function; // ends in "():"
    VN_ChapKind ownerKind;
    const QLN_Scene *scene;
    const QLN_Elem *owner;
    int chapter; // that of the shader
};
} // namespace

// Calls work(owner, slot) with the scene made current.
template <class Work>
static int withSlot(const Call &call, Work work)
{
    return qln_inScene(call.scene, [&] {
        if (const int status = qln_elementCheck(call.scene, call.owner))
            return status;
        // Chapter numbers come from the scene's own table, so the kind is looked up there before
        // comparing. Without this test slotOf() would read, say, a light's record as a material.
        if (call.owner->chapid != call.scene->chapIds.id[call.ownerKind])
            return VN_error(QLN_ERR_ELEMENT_KIND, call.function);
        __VN_Elem *elem = nullptr;
        if (const int status = QLN_elemQLN2VANT(call.owner, &elem))
            return status;
        // An element can be found and still have no data or be on its way out. Either way work()
        // must not get a slot in it.
        if (!elem->data || elem->deleteState != VN_ELEM_LIVE)
            return VN_error(VN_ERR_ELEMENT, call.function);

        // Null means that this owner can't hold such a shader, for example a light shader asked of
        // a material. That ends as an internal error.
        __VN_UDF **slot = slotOf(call.ownerKind, elem, vn_chapterKind(call.chapter));
        return slot ? work(elem, slot) : internalError(__LINE__);
    });
}

static int create(const Call &call, const int *shaderDb, const char *name, QLN_Elem *shader)
{
    return withSlot(call, [&](__VN_Elem *owner, __VN_UDF **slot) {
        // Tested before anything is made, so a shader that doesn't fit leaves the texture as it
        // was.
        if (call.ownerKind == VN_CHAP_TEXTURES2D &&
            !fitsMethod(vn_texture2DOf(owner), vn_chapterKind(call.chapter)))
            return VN_error(VN_ERR_SHADER_METHOD, call.function);
        // The two nulls stand for the count and the list of shaders: the owners here have a single
        // field for the shader, which qln_shaderCreate() gets as `slot`.
        const int status = qln_shaderCreate(call.scene, owner->data, call.scene->chapIds.id[call.ownerKind],
                                            shaderDb, call.chapter, name, slot, nullptr, nullptr, shader);
        // A failed creation leaves the owner unmarked.
        if (status == 0)
            owner->dirty = 1;
        return status;
    });
}

static int getNb(const Call &call, int *count)
{
    return withSlot(call, [=](__VN_Elem *, __VN_UDF **slot) {
        *count = *slot ? 1 : 0;
        return 0;
    });
}

// Fills all `count` handles, even when it returns an error. With a shader in the slot and a count
// of 3, the first handle gets the shader, the other two get `elemid` -1, and the status is
// QLN_ERR_COUNT. A count of 1 on an empty slot gives one handle with -1 and the same status; a
// count of 0 succeeds and touches nothing.
static int get(const Call &call, int count, QLN_Elem *shaders)
{
    return withSlot(call, [&](__VN_Elem *, __VN_UDF **slot) {
        for (int i = 0; i < count; ++i)
            QLN_elemInit(&shaders[i], call.scene->dictIndex, call.chapter,
                         i == 0 && *slot ? (*slot)->elemIndex : -1, /*groupid=*/-1);
        const int available = *slot ? 1 : 0;
        // The joined string is a temporary that lives until the whole expression ends, so its
        // c_str() stays valid throughout the call of VN_error().
        return count <= available
                   ? 0
                   : VN_error(QLN_ERR_COUNT,
                              (std::string(call.function) + " Incorrect shader count given").c_str());
    });
}

// Defines the three functions of one owner. `##` builds their names and `#` the matching text for
// messages: OWNER(light, ...) gives qln_lightShaderCreate() and "qln_lightShaderCreate():".
#define OWNER(kind, chapterKind)                                                                             \
    int qln_##kind##ShaderCreate(const QLN_Scene *scene, const QLN_Elem *owner, const int *shaderDb,         \
                                 int chapter, const char *name, QLN_Elem *shader)                            \
    {                                                                                                        \
        return create({"qln_" #kind "ShaderCreate():", chapterKind, scene, owner, chapter}, shaderDb, name,  \
                      shader);                                                                               \
    }                                                                                                        \
    int qln_##kind##ShaderGetNb(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int *count)      \
    {                                                                                                        \
        return getNb({"qln_" #kind "ShaderGetNb():", chapterKind, scene, owner, chapter}, count);            \
    }                                                                                                        \
    int qln_##kind##ShaderGet(const QLN_Scene *scene, const QLN_Elem *owner, int chapter, int count,         \
                              QLN_Elem *shaders)                                                             \
    {                                                                                                        \
        return get({"qln_" #kind "ShaderGet():", chapterKind, scene, owner, chapter}, count, shaders);       \
    }

// These four lines define twelve functions declared in shader.h. A search for their full names
// won't lead here.
OWNER(material, VN_CHAP_MATERIALS)
OWNER(texture2D, VN_CHAP_TEXTURES2D)
OWNER(texture3D, VN_CHAP_TEXTURES3D)
OWNER(light, VN_CHAP_LIGHTS)

// ---- Destroying shaders

__VN_Elem *qln_shaderOwner(__VN_Elem *shader, int *chapter)
{
    // The attributes of the relation are fetched for the sake of `dstGroup`, which the search
    // below needs; the others are only there because the call fills them in.
    int source, dest, srcGroup, dstGroup, rank, fanout;
    if (!VN_reldictGetRelAttributes(&VN_RD, VN_REL_SHADER_INSTANCE, /*rule=*/1, /*unused=*/0, &source, &dest,
                                    &srcGroup, &dstGroup, &rank, &fanout))
        return nullptr;
    int index;
    // Follows the relation backward, from the shader to the element that has it. The search also
    // fills in `chapter`, by which detach() tells a scene from the other owners.
    return VN_elemdictFindRelatedElem(vn_currentDict(), shader, VN_BACKWARD, dstGroup, VN_REL_SHADER_INSTANCE,
                                      /*chapter=*/-1, chapter, &index);
}

// Takes the shader out of its owner. For materials, textures and lights this only clears the slot;
// the record itself is freed later by qln_mrshaderDestroy().
static int detach(__VN_Elem *shader, __VN_UDF *instance)
{
    int chapter = -1;
    __VN_Elem *owner = qln_shaderOwner(shader, &chapter);
    if (!owner)
        return internalError(__LINE__);
    // slotOf() knows no slots of scenes, so their shaders are passed on.
    if (chapter == chapters::scenes)
        return qln_sceneShaderDestroy(instance);

    __VN_UDF **slot =
        owner->data ? slotOf(vn_chapterKind(chapter), owner, vn_chapterKind(instance->chapterId)) : nullptr;
    // The slot must hold this very shader. Clearing it otherwise would cut off a different one,
    // which nothing would then refer to.
    if (!slot || *slot != instance)
        return internalError(__LINE__);
    *slot = nullptr;
    owner->dirty = 1;
    return 0;
}

int qln_mrshaderDestroy(const QLN_Scene *scene, QLN_Elem *shader)
{
    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_UDF *instance;
        if (const int status = qln_shaderGet(scene, shader, &elem, &instance))
            return status;
        // Has to come before the disposal, because the owner is found through the shader's
        // relation. If it fails, the shader isn't disposed of and the caller's handle stays as it
        // is.
        if (const int status = detach(elem, instance))
            return status;

        // Needs the record and its chapter, so it must run before VN_udfDispose() frees them.
        VN_edDisposeUDF(instance, instance->chapterId);
        VN_udfDispose(instance);
        QLN_elemInit(shader, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);
        return 0;
    });
}
