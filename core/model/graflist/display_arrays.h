#pragma once

#include <vector>

#include "core/model/graflist/display_record.h"

struct __VN_Model;
struct vn_MeshChange;
struct VN_GpropsGbl;

// The model's render triangles (core/matter/render/rendertri.h) as vertex arrays, one for each visible material, in the
// order in which the materials first occur. Call it while a vn_WithInheritedLook of the model lives (shown_texture.h)
std::vector<VN_Tmesh::Part> vn_displayParts(const __VN_Model *model, const VN_GpropsGbl &shared);

// Brings the vertex arrays up to date where the model's mesh has changed. Returns false if all have to be made anew,
// for example where a texture is projected
bool vn_renewDisplayParts(const __VN_Model *model, const VN_GpropsGbl &shared, const vn_MeshChange &change,
                          VN_Tmesh::Look *look);
