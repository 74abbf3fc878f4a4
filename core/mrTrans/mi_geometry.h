#pragma once

#include <stdint.h>

#include "core/geometry/bound.h"
#include "core/system/vector.h"

struct VN_Bound;
struct VN_RVertex;
struct VN_Vector;
struct vn_MiGeometry;
struct vn_MotionBlur;

// What the writers of geometry share while they translate a scene for the external ray tracer.

// remembered positions of a model, held by its motionBlur; made by the geometry writers, freed by
// VN_cleanupTranslator. The text lends it the layout of __VN_Model; only this is used
struct vn_MotionBlur {
    int32_t nbVrt;   // capacity
    VN_RVertex *vrt; // positions in camera space, by position index
    VN_Vector center;
};

// what the geometry writers share
struct vn_MiGeometry {
    VN_RVertex *vn_Gbl_vert; // positions of the model being written
    int32_t mb_nb_max_vert;  // its capacity, 5000 at first
    // texture-support frame, with width and center; written by updateTxtSupport, read by textureVert
    VN_Bound bound;
    VN_Vector width, center;
    float (*cornerCoords)[2]; // filled per model, freed after it
    int32_t nbCornerCoords;   // its capacity
    int32_t nbVectors;        // vectors written for the object
};
extern vn_MiGeometry vn_miGeometry;
