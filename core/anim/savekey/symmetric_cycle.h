#pragma once

#include "core/database/elemdict.h"
#include "core/kinematics/constraint.h"
#include "core/model/model.h"

// A walk cycle: a model and its symmetric partner swap their movements every half cycle. What the model does at a frame
// it does again two half cycles later, and the partner does it in between.
struct vn_SymmetricCycle {
    __VN_Model *partner = nullptr; // null: there is no partner, or a symmetry without cycles
    VN_RelSymmData *data = nullptr;
    int64_t first, end; // frames of all cycles, without `end` itself
    int64_t frame;

    vn_SymmetricCycle(__VN_Model *model, int atFrame) : frame(atFrame)
    {
        const __VN_Elem *elem =
            VN_symmetryGetElem(model, nullptr, &data, VN_ONLY_PROPAGATING, VN_GET_PARTNER);
        if (!elem || !data || data->hcLen <= 0 || elem->data == model)
            return;

        partner = vn_modelOf(elem);
        first = data->fStrt;
        end = first + int64_t(data->hcLen) * (int64_t(data->fDurn) + 1);
    }

    bool holdsFrame() const { return partner && first <= frame && frame < end; }

    // Visits the same moment of all half cycles: visit(frame, whether it is the partner's turn)
    template <class Visit>
    void eachFrame(Visit visit) const
    {
        const int64_t step = data->hcLen;
        const int64_t moment = ((frame - first) % step + step) % step;
        for (int64_t cycleFrame = first + moment; cycleFrame < end; cycleFrame += step)
            visit(int(cycleFrame), (cycleFrame - frame) / step % 2 != 0);
    }
};
