#pragma once

#include <stdint.h>

#include "core/geometry/digest.h"

enum VN_ModelType : int32_t;
struct __VN_Model;

// Adds the shape of a curve or face, holes included, and its matrix in the world.
void vn_digestCurve(vn_Digest *digest, const __VN_Model *curve);

// Adds geometry of any type, with its trims and projected curves.
void vn_digestGeometry(vn_Digest *digest, VN_ModelType type, const void *geometry);
