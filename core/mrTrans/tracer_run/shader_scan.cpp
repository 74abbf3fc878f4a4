// Finds the shaders that a run needs. Only these are declared, and compiled and linked by the tracer.

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/elemdict/elemhierarchy.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/matter/udf.h"
#include "core/model/graflist.h"
#include "core/mrTrans/tracer_run.h"

namespace
{

// Follows the relations from lights, models and the scene element to their shaders and marks those
// that are active. The scan keeps no record of its own: its results are the marks on the shader
// instances, so a shader reached by several ways is simply marked again. It holds a reference to
// the settings, which must outlive it.
class Scan
{
  public:
    Scan(VN_ElemDict *scene, const VN_RenControl &settings, bool isWholeScene)
        : dict(scene), control(settings), wholeScene(isWholeScene)
    {
    }

    void markLights() const
    {
        forRoots(VN_CHAP_LIGHTS, [this](__VN_Elem *elem) { markFirst(elem, VN_CHAP_LIGHT_SHADERS); });
    }

    void markModels() const
    {
        forRoots(VN_CHAP_MODELS, [this](__VN_Elem *elem) { markModel(elem); });
    }

    // Shaders of the camera, the output and the atmosphere belong to the scene. There may be several of each kind.
    void markScene(VN_ChapKind kind) const
    {
        int index;
        for (__VN_Elem *shader : related(VN_elemdictGetElemFromScene(dict, &index), VN_REL_SHADER_INSTANCE, kind))
            mark(shader);
    }

  private:
    template <typename Visit> void forRoots(VN_ChapKind kind, const Visit &visit) const
    {
        // Starts only at live elements of level 0 that have data. Models below them are reached
        // through markModel; for lights there is no such descent.
        const VN_ElemList &list = dict->chapters[VN_cid.id[kind]];
        for (__VN_Elem *elem : vn_liveElements(list))
            if (elem->hierLevel == 0 && elem->data)
                visit(elem);
    }

    std::vector<__VN_Elem *> related(__VN_Elem *elem, int relation, VN_ChapKind kind) const
    {
        // A null element gives an empty list, so callers can pass on the result of a lookup
        // unchecked.
        return elem ? vn_relationTargets(dict, elem, VN_RELGR_RENDER, relation, VN_cid.id[kind])
                    : std::vector<__VN_Elem *>();
    }

    static void mark(__VN_Elem *shader)
    {
        __VN_UDF *instance = vn_shaderOf(shader);
        if (VN_udfIsActive(instance) == 1)
            VN_udfSetAsSelected(instance);
    }

    void markFirst(__VN_Elem *elem, VN_ChapKind kind) const
    {
        // Further shaders of the same kind on this element are left unmarked, unlike in markScene,
        // which marks them all.
        const std::vector<__VN_Elem *> shaders = related(elem, VN_REL_SHADER_INSTANCE, kind);
        if (!shaders.empty())
            mark(shaders[0]);
    }

    void markModel(__VN_Elem *elem) const
    {
        // Each element is judged by its own selection state. The descent below goes on even if
        // this one is skipped, so a selected son of an unselected model still gets its materials
        // and textures marked.
        if (wholeScene || (elem->selState >= VN_SELECTED_NODE && elem->selState <= VN_SELECTED_HEAD)) {
            for (__VN_Elem *material : related(elem, VN_REL_MODEL_MATERIAL, VN_CHAP_MATERIALS))
                markMaterial(material);
            markTextures(elem, VN_REL_GLOBAL_TEXTURE2D, VN_REL_GLOBAL_TEXTURE3D);
        }
        for (__VN_Elem *son = VN_elemdictFindSon(dict, elem); son; son = VN_elemdictFindNextSon(dict, elem))
            markModel(son);
    }

    void markMaterial(__VN_Elem *material) const
    {
        // One shader of each kind, so up to three for a material, besides those of its textures.
        for (const VN_ChapKind kind :
             {VN_CHAP_MATERIAL_SHADERS, VN_CHAP_VOLUME_SHADERS, VN_CHAP_SHADOW_SHADERS})
            markFirst(material, kind);
        // Reflection pictures depend on the same switch as the other 2D textures.
        if (control.do2dtxt)
            markPictures(material, VN_REL_REFLECTION_TEXTURE);
        markTextures(material, VN_REL_LOCAL_TEXTURE2D, VN_REL_LOCAL_TEXTURE3D);
    }

    void markPictures(__VN_Elem *owner, int relation) const
    {
        // Every 2D texture counts here, and each can contribute two shaders: one for the texture
        // and one for the surroundings.
        for (__VN_Elem *texture : related(owner, relation, VN_CHAP_TEXTURES2D)) {
            markFirst(texture, VN_CHAP_TEXTURE2D_SHADERS);
            markFirst(texture, VN_CHAP_ENVIRON_SHADERS);
        }
    }

    // Only the first of several solid textures is used.
    void markTextures(__VN_Elem *owner, int flat, int solid) const
    {
        if (control.do2dtxt)
            markPictures(owner, flat);
        if (!control.do3dtxt)
            return;
        const std::vector<__VN_Elem *> textures = related(owner, solid, VN_CHAP_TEXTURES3D);
        if (!textures.empty())
            markFirst(textures[0], VN_CHAP_TEXTURE3D_SHADERS);
    }

    VN_ElemDict *dict;
    const VN_RenControl &control;
    const bool wholeScene;
};

} // namespace

void VN_mentalShaderScan(VN_ElemDict *render, VN_RenControl *control, int wholeScene)
{
    // Comes before the check for null, so that marks from an earlier scan are gone even if nothing
    // is scanned now.
    VN_udfResetActive();
    if (!render || !control)
        return;

    // Compares with 1 because other nonzero values, such as the 2 of some previews, mean the
    // selected elements only.
    const Scan scan(render, *control, wholeScene == 1);
    scan.markLights();
    scan.markModels();
    scan.markScene(VN_CHAP_CAMERA_SHADERS);
    scan.markScene(VN_CHAP_OUTPUT_SHADERS);
    // The scene's own volume shaders are marked only if fading is active and fog isn't: with both
    // active, none of them is marked here. Volume shaders of materials are marked in either case.
    if (control->fade.fadactiv && !control->fog.fogactiv)
        scan.markScene(VN_CHAP_VOLUME_SHADERS);
}
