#pragma once

#include <stdint.h>
#include <vector>

struct VN_Mesh;

// Functions behind core/geometry/mesh_changes.h, for the sources that update meshes

// Updates normals and hard edges of many polygons and around them. `polygons` has 1 for each of them, by polygon
void vn_meshUpdateAroundMarked(VN_Mesh *mesh, const std::vector<uint8_t> &polygons);
bool vn_meshHasChangedPolygons(const VN_Mesh *mesh); // whether a polygon has VN_POLYGON_CHANGED

bool vn_meshIsAsComputed(VN_Mesh *mesh); // whether computing all normals and hard edges would change none
void vn_meshNoteUpToDate(VN_Mesh *mesh); // after everything was computed: vn_meshIsUpToDate holds now
void vn_meshForgetChanges(const VN_Mesh *mesh);
// Forgets the bounding boxes of the display lines (vn_meshLineReaches). Call it when the lines are dropped
void vn_meshForgetLineReaches(const VN_Mesh *mesh);
