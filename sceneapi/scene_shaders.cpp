// Shaders of the external ray tracer that belong to the scene itself: for the atmosphere, lenses and the output

#include <span>
#include <string>

#include "core/matter/render/rencontrol.h"
#include "core/matter/udf.h"
#include "sceneapi/accessor.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

namespace
{
// The field of the tracer's settings for shaders of a kind: a single one, or a list
struct ShaderField {
    // Set for a kind that holds at most one shader; count and list are null then. For the other
    // kinds it is the reverse, and code here tests single to tell the two apart.
    __VN_UDF **single;
    int32_t *count;
    // The address of the list pointer, not the list itself, so that adding or deleting can replace
    // the array in the settings.
    __VN_UDF ***list;

    std::span<__VN_UDF *> shaders() const
    {
        // A view into the settings, not a copy, so it is stale once the list changes. A null
        // single shader or a null list gives an empty span, whatever the count says.
        return single ? std::span(single, *single ? 1 : 0) : std::span(*list, *list ? size_t(*count) : 0);
    }
};
} // namespace

static bool findField(int chapter, ShaderField *field)
{
    // These are the settings of the current scene, so the pointers put into the field are meant
    // for use while that scene stays current.
    VN_MentalRay &tracer = VN_defaultControl.tracer;
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_VOLUME_SHADERS:
        *field = {&tracer.mratmshd, nullptr, nullptr};
        return true;
    case VN_CHAP_CAMERA_SHADERS:
        *field = {nullptr, &tracer.mrnlnshd, &tracer.mrlenshd};
        return true;
    case VN_CHAP_OUTPUT_SHADERS:
        *field = {nullptr, &tracer.mrnotshd, &tracer.mroutshd};
        return true;
    default:
        return false;
    }
}

// Calls work(field) with the scene made current.
template <class Work>
static int withField(const char *function, const QLN_Scene *scene, int chapter, Work work)
{
    // The field must be looked up after the switch of scenes, and work has to finish before the
    // switch back. For a chapter of another kind work isn't called, and the result is
    // VN_ERR_CHAPTER.
    return qln_inScene(scene, [&] {
        ShaderField field;
        return findField(chapter, &field) ? work(field) : VN_error(VN_ERR_CHAPTER, function, chapter);
    });
}

int QLN_sceneMRShaderCreate(const QLN_Scene *scene, const int *shaderDb, int chapter, const char *name,
                            QLN_Elem *shader)
{
    static constexpr char function[] = "QLN_sceneMRShaderCreate():";
    if (const int status = qln_refuseNull(
            function,
            {{scene, "scene:"}, {shaderDb, "shaderDB:"}, {name, "shaderName:"}, {shader, "shader:"}}))
        return status;

    // The addresses of the fields are handed on, with null for the form that this kind of shader
    // doesn't use.
    return withField(function, scene, chapter, [&](const ShaderField &field) {
        return qln_shaderCreate(scene, nullptr, scene->chapIds.id[VN_CHAP_SCENES], shaderDb, chapter, name,
                                field.single, field.count, field.list, shader);
    });
}

int QLN_sceneMRShaderGetNb(const QLN_Scene *scene, int chapter, int *nb)
{
    static constexpr char function[] = "QLN_sceneMRShaderGetNb():";
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {nb, "nb:"}}))
        return status;

    return withField(function, scene, chapter, [=](const ShaderField &field) {
        *nb = int(field.shaders().size());
        return 0;
    });
}

int QLN_sceneMRShaderGet(const QLN_Scene *scene, int chapter, int nb, QLN_Elem *shaders)
{
    static constexpr char function[] = "QLN_sceneMRShaderGet():";
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {shaders, "shader:"}}))
        return status;
    if (nb < 1)
        return VN_error(QLN_ERR_COUNT, "QLN_sceneMRShaderGet(): Invalid shader count given");

    return withField(function, scene, chapter, [=](const ShaderField &field) {
        const std::span<__VN_UDF *> attached = field.shaders();
        // Exactly nb handles are written, so the caller's array must have room for them. With two
        // shaders attached and nb = 3, the third handle gets index -1; with nb = 1 only the first
        // shader is returned. Both cases then end in QLN_ERR_COUNT, with the handles already
        // filled in.
        for (int i = 0; i < nb; ++i)
            QLN_elemInit(&shaders[i], scene->dictIndex, chapter,
                         size_t(i) < attached.size() ? attached[size_t(i)]->elemIndex : -1, /*groupid=*/-1);
        return size_t(nb) == attached.size()
                   ? 0
                   : VN_error(QLN_ERR_COUNT, "QLN_sceneMRShaderGet(): Incorrect shader count given");
    });
}

// Takes the shader out of the settings of the current scene. It doesn't switch scenes itself, so
// the shader's own scene must be current when it is called.
int qln_sceneShaderDestroy(__VN_UDF *shader)
{
    ShaderField field;
    if (findField(shader->chapterId, &field)) {
        const std::span<__VN_UDF *> shaders = field.shaders();
        for (size_t i = 0; i < shaders.size(); ++i) {
            if (shaders[i] != shader)
                continue;
            // A single shader only needs its pointer cleared. In a list the rest is put in order
            // again, unless the deletion failed or left nothing.
            if (field.single)
                *field.single = nullptr;
            else if (VN_udflistDelete(field.list, field.count, int(i)) && *field.count > 0)
                VN_udflistReorder(*field.list, *field.count);
            // Leaving at once matters, because the span may describe an array that the deletion
            // has just changed.
            return 0;
        }
    }
    return VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);
}
