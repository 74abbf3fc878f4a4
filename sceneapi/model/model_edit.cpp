// Gives existing models another geometry

#include "core/deform/point_remap.h"
#include "core/model/geometry_kind.h"
#include "core/model/model.h"
#include "core/model/model_types.h"
#include "sceneapi/accessor.h"
#include "sceneapi/model.h"
#include "sceneapi/model/point_match.h"

// Gives each shape of the model a copy of the new geometry.
static void substitute(__VN_Model *model, void *geometry)
{
    const vn_GeometryKind *kind = vn_geometryKind(model->type);
    for (int i = 1; i < model->nbdef; ++i)
        if (void *copy = kind->copy(geometry))
            VN_modelSubstituteIDefinition(model, i, copy);
    VN_modelSubstituteIDefinition(model, /*index=*/0, geometry);
    if (model->orgdef)
        VN_modelCopyOrgDef(model, geometry);
}

static vn_Renumbering renumbering(const std::vector<int32_t> &match, void *old, void *geometry)
{
    return {match.data(), int32_t(match.size()), old, geometry};
}

int qln_modelEditSubstituteExtended(__VN_Model *model, VN_GeomType which, int index, void *geometry)
{
    if (const int status =
            qln_refuseNull("qln_modelEditSubstituteExtended(): ", {{model, "pmdl:"}, {geometry, "dataNew:"}}))
        return status;
    void *old = QLN_modelGetData(model, which, index);
    if (!old)
        return VN_error(which == QLN_GEOM_SHAPE ? VN_ERR_SHAPE_ID : VN_ERR_ELEMENT,
                        "qln_modelEditSubstituteExtended():");
    if (!vn_geometryKind(model->type))
        return VN_error(VN_ERR_NOT_SUPPORTED, "Model type");

    // This comes before the geometry changes: clusters and joints deform the new geometry at once, and must know its
    // points by then.
    if (vn_modelHasNumberedData(model)) {
        const qln_PointMatch match = qln_matchPoints(model->type, old, geometry);
        vn_renumberPoints(model, renumbering(match.points, old, geometry), /*withClusterElements=*/true);
        vn_renumberPolygons(model, renumbering(match.polygons, old, geometry));
    }
    substitute(model, geometry);

    return 0;
}
