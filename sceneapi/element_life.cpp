// Creates, copies and destroys elements

#include <stdlib.h>

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/system/errors.h"
#include "core/system/temporary_value.h"
#include "sceneapi/element.h"
#include "sceneapi/expression.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/in_scene.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

// The model owns the geometry only if this succeeds; else the caller still does.
static bool makeModel(const QLN_Scene *scene, void *geometry, VN_ModelType type, QLN_Elem *el,
                      const char *name)
{
    __VN_Model *model = VN_modelAllocate(name);
    if (!model)
        return false;

    // Without a shape, either because the type is VN_MODELTYPE_NULL or because the geometry is
    // null, the model enters the graph with no definition at all. With one, the definition must go
    // in first: if that fails, node stays null and the cleanup below runs.
    const bool hasShape = type != VN_MODELTYPE_NULL && geometry;
    __VN_GrafNode *node = nullptr;
    if (!hasShape || VN_modelAddDefinition(model, type, geometry))
        node = VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_UNSELECTED);

    int chapter, index;
    if (node && VN_elemdictFindElemFromGrafNode(node, &chapter, &index)) {
        QLN_elemInit(el, scene->dictIndex, chapter, index, /*groupid=*/-1);
        return true;
    }

    // On failure the geometry still belongs to the caller, so only the array that refers to it is
    // freed. Pointers and count are cleared before VN_modelDispose, so that it gets a model
    // without definitions and can't reach the geometry.
    free(model->data);
    model->data = nullptr;
    model->definition = nullptr;
    model->nbdef = 0;
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);

    return false;
}

// Returns 1 for success and 0 for failure, the reverse of the status codes that the other public
// functions here return.
int qln_elemCreateModel(const QLN_Scene *scene, void *geometry, VN_ModelType type, QLN_Elem *el,
                        const char *name)
{
    if (!scene || !el) {
        VN_error(VN_ERR_BAD_ARGUMENT, scene ? "qln_elemCreateModelel:" : "qln_elemCreateModelscn:");
        return 0;
    }

    // The block always returns 0, so the result travels through this flag. It stays false if the
    // block is never run.
    bool isDone = false;
    qln_inScene(scene, [&] {
        isDone = makeModel(scene, geometry, type, el, name);
        return 0;
    });

    return isDone;
}

int QLN_elemCopy(const QLN_Elem *source, const QLN_Elem *target)
{
    VN_Camera *camera[2];
    // Both handles are resolved before anything is transferred, so a bad target leaves no
    // half-made copy. The source is tested first and its error wins if both are bad.
    for (int i = 0; i < 2; ++i) {
        const QLN_Elem *el = i == 0 ? source : target;
        VN_ElemDict *dict;
        VN_ElemList *list;
        __VN_Elem *elem;
        if (const int status = QLN_elemTestArgument(el, /*dictionary=*/-1, &dict, &list, &elem,
                                                    /*wantedChapter=*/-1, "QLN_elemCopy", /*report=*/1))
            return status;
        camera[i] = vn_cameraOf(elem, el->chapid);
    }
    if (!camera[0] || !camera[1])
        return VN_error(VN_ERR_NOT_IMPLEMENTED, "QLN_elemCopy() for this chapter type");

    VN_cameraTransfer(camera[0], camera[1]);

    return 0;
}

// --- destroying

int qln_elementDestroy(const QLN_Scene *scene, __VN_Elem *elem)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementDestroyscn:");
    if (!elem)
        return VN_error(VN_ERR_BAD_ARGUMENT, "qln_elementDestroyplm:");
    // Destruction works through the graph node, so an element without one is refused.
    if (!elem->grafNode)
        return VN_error(VN_ERR_NOT_SUPPORTED, "qln_elementDestroy() for this chapter type");

    return qln_inScene(scene, [&] {
        // A named object, so that it lives until the block returns and covers both the deletion
        // and the disposal.
        const TemporaryValue history(VN_historyActive, 1);
        VN_graflistDeleteNode(vn_currentGrafList(), elem->grafNode, /*deleteBranch=*/1);
        // The deletion's outcome is read from the element's state: if it is still live, nothing
        // was deleted and the node must not be disposed of.
        if (elem->deleteState == VN_ELEM_LIVE)
            return VN_error(VN_ERR_DELETE_ELEMENT, "qln_elementDestroy()");

        // Read again, since the deletion may have changed the pointer.
        if (elem->grafNode)
            VN_grafnodeDispose(&elem->grafNode);
        return 0;
    });
}

static int destroyObject(const QLN_Scene *scene, QLN_Elem *el)
{
    __VN_Elem *elem;
    if (el->ed != scene->dictIndex)
        return VN_error(QLN_ERR_OTHER_SCENE, "Element doesn't belong to Scene");
    if (const int status = QLN_elemQLN2VANT(el, &elem))
        return status;

    const VN_ChapKind kind = vn_chapterKind(el->chapid);
    // Only elements of a models chapter are read as models. All others get null here and pass the
    // leaf test.
    const __VN_Model *model = kind == VN_CHAP_MODELS ? vn_modelOf(elem) : nullptr;
    // qln_elementDestroy deletes the whole branch, so a model with children would take them along.
    // They have to be destroyed first.
    if (model && model->son)
        return VN_error(VN_ERR_NOT_A_LEAF, "QLN_elementDestroy:");
    if (kind == VN_CHAP_CAMERAS)
        return VN_error(VN_ERR_BAD_ARGUMENT, "A Camera cannot be destroyed. QLN_elementDestroy:");

    if (const int status = qln_elementDestroy(scene, elem))
        return status;
    // Reset only after success: after an error the caller's handle still names the element.
    QLN_elemInit(el, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);

    return 0;
}

int QLN_elementDestroy(const QLN_Scene *scene, QLN_Elem *el)
{
    if (!scene)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementDestroyscn:");
    if (!el)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_elementDestroyel:");

    return qln_inScene(scene, [&] {
        // Held curves must be sorted out before qln_elementVerify, as they have a check of their
        // own, qln_fcurveVerify.
        if (qln_isHeldFcurve(el))
            return QLN_fcurveDestroy(scene, el);
        if (const int status = qln_elementVerify(scene, el))
            return status;

        if (qln_isShaderChapter(el->chapid))
            return qln_mrshaderDestroy(scene, el);

        switch (vn_chapterKind(el->chapid)) {
        case VN_CHAP_ANIMATION:
            return QLN_fcurveDestroy(scene, el);
        case VN_CHAP_EXPRESSIONS:
            return qln_expressionDestroy(scene, el);
        // This path enters qln_inScene a second time, in qln_elementDestroy, so nested calls have
        // to work.
        default:
            return destroyObject(scene, el);
        }
    });
}
