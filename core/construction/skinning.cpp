/*
 * Builds a skin over a row of sections and rebuilds it when they change. The two create functions
 * share the polygons and differ in the surface they make if IS_PATCH is set; both hand the
 * geometry to the model through setSurface. VN_skinningUpdate collects the sections, compares each
 * with the one before, and builds only if the digest of the inputs differs from madeFrom.
 * Afterwards it stores a new digest.
 */
#include "core/construction/skinning.h"

#include <string>

#include <vector>

#include "core/anim/updlist.h"
#include "core/construction/model_digest.h"
#include "core/construction/skinning/skin.h"
#include "core/construction/surface_of_curves.h"
#include "core/database/relation_types.h"
#include "core/model/model.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

__VN_SkinningData *VN_skinningDataAllocate()
{
    // The zeros of calloc stand for an open, linear skin of polygons without caps. NB_SPLINE is 0
    // too, and VN_skinningUpdate does nothing until it is set.
    auto *data = static_cast<__VN_SkinningData *>(VN_calloc(1, sizeof(__VN_SkinningData)));
    if (!data)
        return nullptr;

    data->SUBDIVISION = 5;
    data->STEP = 3;
    data->ANY_SIZE = data->OUTWARDS = 1;
    return data;
}

// ---- Building

static bool setSurface(__VN_Model **model, VN_ModelType type, void *geometry)
{
    // If the geometry couldn't be made, the model isn't touched and keeps its old surface.
    return geometry && vn_modelTakeSurface(model, "skin", type, geometry);
}

static bool makeMesh(__VN_Model **sections, __VN_Model **model, const __VN_SkinningData &data)
{
    return setSurface(model, VN_MODELTYPE_MESH,
                      vn_skin2Mesh(sections, data.NB_SPLINE,
                                   {.subdivision = data.SUBDIVISION,
                                    .cap = data.CAP != 0,
                                    .close = data.CLOSE != 0,
                                    .outwards = data.OUTWARDS != 0}));
}

int vn_createSkinFromSpline(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data)
{
    if (!data->IS_PATCH)
        return makeMesh(sections, model, *data);
    return setSurface(
        model, VN_MODELTYPE_PATCH,
        vn_skin2Patch(sections, data->NB_SPLINE, VN_SplineType(data->SPL_TYPE), data->CLOSE, data->STEP));
}

static VN_NurbsSrf *nurbsOver(__VN_Model **sections, __VN_SkinningData *data)
{
    const int count = data->NB_SPLINE;
    // The two curved methods are used from 3 sections on. Two sections with VN_SKIN_CUBIC
    // therefore still go to VN_skin2Nurbs.
    if (count < 3 || (data->NRB_TYPE != VN_SKIN_QUADRATIC && data->NRB_TYPE != VN_SKIN_CUBIC))
        return VN_skin2Nurbs(sections, count, VN_SplineType(data->NRB_TYPE), data->CLOSE, data->STEP);
    if (data->NRB_TYPE == VN_SKIN_CUBIC)
        return VN_skin2NurbsFarin(sections, count, data, data->CLOSE);

    VN_NurbsSrf *srf = vn_skin2NurbsFitted(sections, count, data);
    // vn_skin2NurbsFitted isn't told about CLOSE, so its surface is closed afterwards. The other
    // two methods take the setting themselves.
    if (srf && data->CLOSE)
        VN_nurbsSrfClose(srf, VN_CLOSE_NORMAL);
    return srf;
}

int VN_createSkinFromNurbs(__VN_Model **sections, __VN_Model **model, __VN_SkinningData *data)
{
    if (!data->IS_PATCH)
        return makeMesh(sections, model, *data);
    return setSurface(model, VN_MODELTYPE_NURBS_SURFACE, nurbsOver(sections, data));
}

// ---- Following the sections

static int countOf(const __VN_Model *section)
{
    if (const VN_Spline *spline = vn_modelSpline(section))
        return spline->nbKey;
    // The section must be a spline or a NURBS curve; VN_skinningUpdate checks this before it calls
    // faultBetween.
    return vn_modelNurbsCrv(section)->dir.noPoints;
}

static int fewestPointsOf(const __VN_Model *section)
{
    return vn_modelSpline(section) ? 2 : vn_modelNurbsCrv(section)->dir.order;
}

// Returns why a skin can't include both sections any more; empty: it can.
static std::string faultBetween(const __VN_Model *section, const __VN_Model *before)
{
    const bool isSpline = vn_modelSpline(section);
    if (isSpline != bool(vn_modelSpline(before)))
        return "Relation deleted: the curves are of different kinds.";

    for (const __VN_Model *each : {section, before})
        if (countOf(each) < fewestPointsOf(each))
            return "Your relation is deleted. " + std::to_string(countOf(each)) +
                   " points is NOT enough. Minimum is " + std::to_string(fewestPointsOf(each)) + ". ";
    // Splines need equal numbers of keys. NURBS curves may differ in their number of points, but
    // not in their order.
    if (isSpline && countOf(section) != countOf(before))
        return "Relation deleted: the numbers of points differ.";
    if (!isSpline && fewestPointsOf(section) != fewestPointsOf(before))
        return "Relation deleted: the degrees of the curves differ.";
    return "";
}

static uint64_t digestOf(const std::vector<__VN_Model *> &sections, const __VN_SkinningData &data,
                         const __VN_Model *skin)
{
    vn_Digest digest;
    // A new setting has to be added here, or changing it alone doesn't rebuild the skin.
    for (int setting : {int(data.CLOSE), data.SUBDIVISION, int(data.CAP), int(data.IS_PATCH), data.SPL_TYPE,
                        int(data.NRB_UNIFORMITY), int(data.NRB_TYPE), data.STEP})
        digest.add(setting);
    for (const __VN_Model *section : sections)
        vn_digestCurve(&digest, section);
    // The shape counts as well, so the skin is also rebuilt if something else has replaced it.
    digest.add(skin->data ? skin->data[0] : nullptr);
    return digest.value();
}

void VN_skinningUpdate(VN_UpdNode *node, float)
{
    __VN_Model *skin = vn_modelOf(node);
    auto *data = static_cast<__VN_SkinningData *>(node->data);
    if (!skin || !data)
        return;

    std::vector<__VN_Model *> sections;
    for (int i = 0; i < data->NB_SPLINE; ++i) {
        __VN_Model *section = vn_updNodeCurve(node, i);
        // A missing section or one of another type only stops this update; the relation stays.
        if (!section || (!vn_modelSpline(section) && !vn_modelNurbsCrv(section)))
            return;
        sections.push_back(section);
        // Comparing neighbours is enough: if each section fits the one before, all of them have
        // the same kind and size. When a pair doesn't fit, the later section is the one that is
        // given up.
        const std::string fault = i > 0 ? faultBetween(section, sections[size_t(i) - 1]) : "";
        if (!fault.empty()) {
            vn_surfaceMessage(fault.c_str(), VN_SEVERITY_ERROR);
            return vn_surfaceForgetCurve(section, VN_REL_SKINNED_SURFACE);
        }
    }
    if (sections.empty() || vn_surfaceIsUpToDate(skin, data->madeFrom, digestOf(sections, *data, skin)))
        return;

    // The first section can decide for all, since faultBetween lets no mixed kinds through.
    const int isBuilt = vn_modelSpline(sections[0]) ? vn_createSkinFromSpline(sections.data(), &skin, data)
                                                    : VN_createSkinFromNurbs(sections.data(), &skin, data);
    // The digest is taken again because building may have put another shape into the skin. It is
    // stored after a failure too, so that the same inputs aren't tried at each update.
    data->madeFrom = digestOf(sections, *data, skin);
    if (!isBuilt)
        return;
    data->refused = 0;
    vn_surfaceChanged(skin);
}
