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
    __VN_UDF **single;
    int32_t *count;
    __VN_UDF ***list;

    std::span<__VN_UDF *> shaders() const
    {
        return single ? std::span(single, *single ? 1 : 0) : std::span(*list, *list ? size_t(*count) : 0);
    }
};
} // namespace

static bool findPlace(int chapter, ShaderField *place)
{
    VN_MentalRay &tracer = VN_defaultControl.tracer;
    switch (vn_chapterKind(chapter)) {
    case VN_CHAP_VOLUME_SHADERS:
        *place = {&tracer.mratmshd, nullptr, nullptr};
        return true;
    case VN_CHAP_CAMERA_SHADERS:
        *place = {nullptr, &tracer.mrnlnshd, &tracer.mrlenshd};
        return true;
    case VN_CHAP_OUTPUT_SHADERS:
        *place = {nullptr, &tracer.mrnotshd, &tracer.mroutshd};
        return true;
    default:
        return false;
    }
}

// Calls work(place) with the scene made current.
template <class Work>
static int withPlace(const char *function, const QLN_Scene *scene, int chapter, Work work)
{
    return qln_inScene(scene, [&] {
        ShaderField place;
        return findPlace(chapter, &place) ? work(place) : VN_error(VN_ERR_CHAPTER, function, chapter);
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

    return withPlace(function, scene, chapter, [&](const ShaderField &place) {
        return qln_shaderCreate(scene, nullptr, scene->chapIds.id[VN_CHAP_SCENES], shaderDb, chapter, name,
                                place.single, place.count, place.list, shader);
    });
}

int QLN_sceneMRShaderGetNb(const QLN_Scene *scene, int chapter, int *nb)
{
    static constexpr char function[] = "QLN_sceneMRShaderGetNb():";
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {nb, "nb:"}}))
        return status;

    return withPlace(function, scene, chapter, [=](const ShaderField &place) {
        *nb = int(place.shaders().size());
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

    return withPlace(function, scene, chapter, [=](const ShaderField &place) {
        const std::span<__VN_UDF *> found = place.shaders();
        for (int i = 0; i < nb; ++i)
            QLN_elemInit(&shaders[i], scene->dictIndex, chapter,
                         size_t(i) < found.size() ? found[size_t(i)]->elemIndex : -1, -1);
        return size_t(nb) == found.size()
                   ? 0
                   : VN_error(QLN_ERR_COUNT, "QLN_sceneMRShaderGet(): Incorrect shader count given");
    });
}

int qln_sceneShaderDestroy(__VN_UDF *shader)
{
    ShaderField place;
    if (findPlace(shader->chapterId, &place)) {
        const std::span<__VN_UDF *> shaders = place.shaders();
        for (size_t i = 0; i < shaders.size(); ++i) {
            if (shaders[i] != shader)
                continue;
            if (place.single)
                *place.single = nullptr;
            else if (VN_udflistDelete(place.list, place.count, int(i)) && *place.count > 0)
                VN_udflistReorder(*place.list, *place.count);
            return 0;
        }
    }
    return VN_error(VN_ERR_INTERNAL, "build/scene", __LINE__);
}
