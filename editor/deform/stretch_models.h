#pragma once

#include <vector>

#include "core/qstretch/quick_stretch.h"

// On whom the commands of quick stretches work, and how their settings look to the user

__VN_Model *vn_stretchedBy(__VN_Model *control); // the model of a control; null: it is none, or has lost it

// The selected models, each once; a control stands for its model. Empty: none can be stretched, and the user knows
std::vector<__VN_Model *> vn_selectedToStretch();

// Makes those of the two controls that a stretched model lacks. False: it has both
bool vn_addStretchControls(__VN_Model *model);

// Sensitivities of the dialog are those of the f-curves: 1 is 0.005; so are the limits, which are told in their terms.
// Nothing answers to 0, and a limit could not be told then
struct vn_ShownStretch {
    float sensitivity, maxDeform;

    explicit vn_ShownStretch(const VN_QSEffect &effect);
    vn_ShownStretch(float typedSensitivity, float typedLimit);
    void storeIn(VN_QSEffect *effect) const;
};
