#pragma once

#include <vector>

#include "core/qstretch/quick_stretch.h"

// The models on which the commands of quick stretches work, and their settings as the user sees them

__VN_Model *vn_stretchedBy(__VN_Model *control); // null: it is no control, or its model is gone

// Returns the selected models, each once; a control stands for its model. Empty: none can be stretched, and the user
// was told
std::vector<__VN_Model *> vn_selectedToStretch();

// Makes the missing ones of a model's two controls. Returns false if none was missing
bool vn_addStretchControls(__VN_Model *model);

// Sensitivity and limit of an effect, as the dialog and the f-curves have them. A sensitivity of 1 is stored as 0.005,
// and the limit is multiplied by the stored sensitivity. A typed sensitivity of 0 becomes a tiny one, which keeps the
// limit
struct vn_ShownStretch {
    float sensitivity, maxDeform;

    explicit vn_ShownStretch(const VN_QSEffect &effect);
    vn_ShownStretch(float typedSensitivity, float typedLimit);
    void storeIn(VN_QSEffect *effect) const;
};
