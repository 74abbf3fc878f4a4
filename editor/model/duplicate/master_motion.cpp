#include "editor/model/duplicate/master_motion.h"

#include <algorithm>
#include <cmath>

#include "core/anim/element_anim.h"
#include "core/anim/element_anim/element_relations.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve/frame_keys.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/plot_run.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/sceneelem.h"
#include "core/model/duplicate.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

static constexpr float DEGREES = float(180 / M_PI);

// Whether something other than keys that count from its father leads a model. A path may lead what stands in the same place.
static bool isLed(__VN_Model *model, bool alsoByPath)
{
    const __VN_Elem *elem = VN_edGetElemFromModel(model, nullptr);
    if (!elem || elem->forward.nbGroups <= VN_RELGR_TRANSFO)
        return false;
    for (const VN_ARelation &relation : vn_relations(elem->forward.groups[VN_RELGR_TRANSFO])) {
        const bool isKeyed = relation.chapter == VN_cid.id[VN_CHAP_ANIMATION];
        const bool isPath = relation.id == VN_REL_MODEL_PATH;
        if (isPath ? alsoByPath : isKeyed ? vn_modelIsEffector(model) : relation.id != VN_REL_PARENT_LINK)
            return true;
    }
    return vn_isDrivenByFormula(elem, VN_ATTR_MODEL_SCALING, VN_ATTR_MODEL_TRANSLATION);
}

vn_MasterMotion::vn_MasterMotion(__VN_Model *instance, __VN_Model *master)
{
    parts.push_back({instance, isLed(instance, false), {}, {}, {}});
    for (__VN_Model *part = VN_modelNextSon(master, master); part; part = VN_modelNextSon(master, part))
        parts.push_back({part, isLed(part, true), {}, {}, {}});
    if (std::none_of(parts.begin(), parts.end(), [](const Part &part) { return part.isRead; }))
        return;

    // The goal of an end turns the joints of its chain. They say all that there is to know of it.
    for (Part &part : parts) {
        const __VN_Elem *elem = VN_edGetElemFromModel(part.model, nullptr);
        if (part.model->type == VN_MODELTYPE_JOINT)
            part.isRead |= !vn_firstCurve(vn_currentDict(), elem, VN_RELGR_TRANSFO, VN_ATTR_MODEL_ROTATION);
        else if (vn_modelIsEffector(part.model))
            part.isRead = true;
    }
    read();
}

void vn_MasterMotion::read()
{
    first = VN_frameStart;
    VN_PlotRun run(VN_PLOT_NONE, "Expanding... Please wait");
    for (int frame = first; frame <= VN_frameEnd; ++frame) {
        isGivenUp = !run.evaluate(float(frame), float(first), float(VN_frameEnd));
        if (isGivenUp)
            return;
        for (Part &part : parts) {
            if (!part.isRead)
                continue;
            VN_Vector turn = part.model->vrot * DEGREES;
            for (float VN_Vector::*axis : {&VN_Vector::x, &VN_Vector::y, &VN_Vector::z})
                if (!part.turns.empty()) // a whole turn more or less is the same, but not on the way there
                    turn.*axis -= 360 * std::round((turn.*axis - part.turns.back().*axis) / 360);
            part.scalings.push_back(part.model->scal);
            part.turns.push_back(turn);
            part.positions.push_back(part.model->trans);
        }
    }
}

static void key(__VN_Model *model, int firstType, int first, const std::vector<VN_Vector> &values)
{
    int index = -1;
    __VN_Elem *elem = VN_edGetElemFromModel(model, &index);
    for (int i = 0; i < 3 && elem && !values.empty(); ++i) {
        const auto value = [&](int frame) { return (&values[size_t(frame - first)].x)[i]; };
        const int last = first + int(values.size()) - 1;
        int frame = first;
        while (frame < last && std::fabs(value(frame) - value(first)) < 1e-5f)
            ++frame;
        fcurve *curve = std::fabs(value(frame) - value(first)) < 1e-5f
                            ? nullptr
                            : VN_fcurveAllocate(firstType + i, model);
        if (curve && VN_edFcvAdd(curve, elem, VN_cid.id[VN_CHAP_MODELS], index) < 0)
            VN_fcurveDispose(&curve);
        if (curve)
            vn_fcurveTakeKeys(curve, vn_frameKeys(first, last, VN_KEY_FREE, VN_INTERP_LINEAR, value));
    }
}

void vn_MasterMotion::give(__VN_Model *copy) const
{
    __VN_Model *model = copy;
    for (const Part &part : parts) {
        if (!model)
            return;
        if (!part.isRead) {
            VN_modelTransfoAnimCopy(part.model, model);
        } else {
            key(model, VN_FCV_MODEL_ROTATION_X, first, part.turns);
            if (!vn_modelIsSkeletonPart(model)) {
                key(model, VN_FCV_MODEL_SCALING_X, first, part.scalings);
                key(model, VN_FCV_MODEL_TRANSLATION_X, first, part.positions);
            }
        }
        model = VN_modelNextSon(copy, model);
    }
}
