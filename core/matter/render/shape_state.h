#pragma once

#include <stdint.h>

struct __VN_Model;

// The parts of vn_renderSourceState (rendertri.h), for functions that know where a mesh has changed
// (core/geometry/mesh_changes.h)

// The state of the shape, as if vn_meshState of its mesh were `meshState`
uint64_t vn_shapeState(const __VN_Model *model, uint64_t meshState);

uint64_t vn_looksState(const __VN_Model *model); // everything but the shape
