#pragma once

struct __VN_Model;

// To be called after a mirror was applied to the points of a surface, which turns the surface inside out: inverts it,
// so that it faces outwards again
void vn_modelTurnOutwards(__VN_Model *model);
