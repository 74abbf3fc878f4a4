#pragma once

struct __VN_Model;

// Inverts the matrix of a model, however small the model is: VN_matrixInverse refuses scalings below 0.000001. Returns
// false if an axis is scaled to nothing, and then leaves `inverse` alone. Both arguments may be the same matrix
bool vn_placementInverse(const float placement[4][4], float inverse[4][4]);
bool vn_placementInverse(const double placement[4][4], double inverse[4][4]);

// The same, but returns the identity for a model with an axis that is scaled to nothing
void vn_worldToPlacement(const float placement[4][4], float matrix[4][4]);

// Whether the surface, or the box that stands for it, is drawn as a mirror image: its corners then turn the other way
// round
bool vn_isShownMirrored(const __VN_Model *model);
