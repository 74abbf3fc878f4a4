#pragma once

#include <stdint.h>
#include <vector>

struct VN_Mesh;

// How a mesh follows its points, and what it knows of that (core/geometry/mesh_changes.h)

// Normals and hard edges of and around many polygons: by polygon, whether it is one of them
void vn_meshFollowMarked(VN_Mesh *mesh, const std::vector<uint8_t> &polygons);
bool vn_meshHasChangedPolygons(const VN_Mesh *mesh); // VN_POLYGON_CHANGED

bool vn_meshIsAsComputed(VN_Mesh *mesh); // its normals and hard edges: computing all anew would change none
void vn_meshNoteSettled(VN_Mesh *mesh);  // vn_meshIsSettled, from now on: everything has just been computed
void vn_meshForgetChanges(const VN_Mesh *mesh);
void vn_meshForgetLineReaches(const VN_Mesh *mesh); // its lines take another course
