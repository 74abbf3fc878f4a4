#pragma once

struct __VN_Model;

// The geometry of a new model and of all below it was mirrored along Z: pictures and solid textures lie there as a mirror shows
// them, with their keys. Others who wear the same materials keep them as they are
void vn_mirrorLooks(__VN_Model *image);
