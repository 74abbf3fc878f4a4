#pragma once

struct __VN_Model;

// From the world into the space of a model whose matrix this is, however small the model: VN_matrixInverse refuses
// what is scaled below 0.000001. 0: pressed flat or to nothing, the result is untouched. It may be the argument
int vn_placementInverse(const float placement[4][4], float inverse[4][4]);
int vn_placementInverse(const double placement[4][4], double inverse[4][4]);

// The same, but what goes into a model that is pressed flat stays where it is in the world
void vn_intoPlacement(const float placement[4][4], float matrix[4][4]);

// Whether the corners of its surface, or of the box that stands for it, turn right where they are seen from outside
bool vn_isShownMirrored(const __VN_Model *model);
