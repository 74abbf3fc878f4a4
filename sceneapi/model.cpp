// Whether an element is a model, and the geometry of one

#include "sceneapi/model.h"

#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/model_properties.h"
#include "sceneapi/types.h"

// Decides whether a handle names a model, and finds the geometry record behind it. The checks go
// from general to specific: first the chapter of the element, then the type of the model. The
// lookup resolves the handle to its records with the scene made current, then picks one geometry
// by VN_GeomType. Meshes pass through one more step there, so both lookup functions hand them out
// with their links prepared.
int qln_modelVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    if (const int status = qln_refuseNull("qln_modelVerify(): ", {{scene, "scn:"}, {element, "el:"}}))
        return status;

    // Shapes are models, too.
    const VN_ChapKind kind =
        element->chapid == scene->chapIds.id[VN_CHAP_SHAPES] ? VN_CHAP_SHAPES : VN_CHAP_MODELS;
    return qln_kindVerify(scene, element, QLN_VERIFY_MODELS, scene->chapIds.id[kind],
                          "Element is not a Model");
}

int QLN_modelVerify(const QLN_Scene *scene, const QLN_Elem *element)
{
    return qln_modelVerify(scene, element);
}

int qln_modelDataVerify(const QLN_Scene *scene, const QLN_Elem *element, VN_ModelType type,
                        const char *message)
{
    if (const int status = qln_refuseNull("qln_modelDataVerify(): ",
                                          {{scene, "scn:"}, {element, "el:"}, {message, "errmsg:"}}))
        return status;
    // With model checks switched off, the type isn't compared either, so a result of 0 then says
    // nothing about the type.
    if (!qln_verifyFlagGet(QLN_VERIFY_MODELS))
        return 0;
    if (const int status = qln_modelVerify(scene, element))
        return status;

    int actualType = 0;
    if (const int status = QLN_modelGetType(scene, element, &actualType))
        return status;
    return actualType == type ? 0 : VN_error(VN_ERR_ERROR, message);
}

// --- geometry

static void *findData(const __VN_Model *model, VN_GeomType which, int index)
{
    switch (which) {
    case QLN_GEOM_ORIGINAL:
        // The separate original wins; without one, shape 0 serves as the rest geometry. The index
        // is ignored here.
        return model->orgdef ? model->orgdef : model->data ? model->data[0] : nullptr;
    case QLN_GEOM_SHAPE:
        // With nbdef 3, indices 0 to 2 are accepted; -1 and 3 give null.
        return model->data && index >= 0 && index < model->nbdef ? model->data[index] : nullptr;
    case QLN_GEOM_CURRENT:
        return model->definition;
    default:
        return nullptr;
    }
}

void *QLN_modelGetData(__VN_Model *model, VN_GeomType which, int index)
{
    void *data = findData(model, which, index);
    // The type is tested before the cast, since data is untyped and only a mesh record may go to
    // vn_meshNeedLinks.
    if (data && model->type == VN_MODELTYPE_MESH)
        vn_meshNeedLinks(static_cast<VN_Mesh *>(data));
    return data;
}

int qln_modelGetData(const QLN_Scene *scene, const QLN_Elem *element, VN_GeomType which, int index,
                     __VN_Elem **coreElem, __VN_Model **model, void **data)
{
    if (const int status = qln_refuseNull("qln_modelGetData(): ", {{scene, "scn:"},
                                                                   {element, "el:"},
                                                                   {coreElem, "pplm:"},
                                                                   {model, "pmodel:"},
                                                                   {data, "model_data:"}}))
        return status;

    return qln_inScene(scene, [&] {
        *data = nullptr;
        if (const int status = qln_elemGetModel(scene, element, coreElem, model))
            return status;

        *data = QLN_modelGetData(*model, which, index);
        // Missing geometry is reported by status alone, after the element and model have been
        // looked up.
        return *data ? 0 : int(VN_ERR_ELEMENT);
    });
}
