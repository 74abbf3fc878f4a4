// Another geometry for a model that there is

#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/model.h"

// Whether others count on the numbers of its points and polygons
static bool hasNumberedData(const __VN_Model *model)
{
    return model->klusters || model->vrtUserData || model->polUserData || vn_modelIsSkin(model);
}

// All shapes get the new geometry, each a record of its own.
static void substitute(__VN_Model *model, void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    for (int i = 1; i < model->nbdef; ++i)
        if (void *copy = kind->copy(geometry))
            VN_modelSubstituteIDefinition(model, i, copy);
    VN_modelSubstituteIDefinition(model, 0, geometry);
    if (model->orgdef)
        VN_modelCopyOrgDef(model, geometry);
}

int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry)
{
    if (const int status =
            qln_refuseNull("qln_modelEditSubstituteExtended(): ", {{model, "pmdl:"}, {geometry, "dataNew:"}}))
        return status;
    if (!QLN_modelGetData(model, which, index))
        return VN_error(which == QLN_GEOM_SHAPE ? VN_ERR_SHAPE_ID : VN_ERR_ELEMENT,
                        "qln_modelEditSubstituteExtended():");
    if (!vn_geometryKind(model->type))
        return VN_error(VN_ERR_NOT_SUPPORTED, "Model type");

    // Clusters, envelopes and user data would need to know which old point is which new one.
    if (hasNumberedData(model))
        return VN_error(VN_ERR_NOT_IMPLEMENTED,
                        "New geometry for a model with clusters, an envelope or user data of points");
    substitute(model, geometry);

    return 0;
}
