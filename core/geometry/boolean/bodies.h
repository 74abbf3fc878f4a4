#pragma once

struct VN_Mesh;

// A mesh may hold several closed bodies. Where they go through each other or one fills another, part of their surfaces lies
// inside the solid that they are together, and would be taken for its border. This gives the mesh without those parts, new;
// null: it has none
VN_Mesh *vn_uniteBodies(const VN_Mesh *mesh);

// boolean.cpp: the boolean of two meshes in one space, each with nothing inside its solid
VN_Mesh *vn_booleanOfBodies(int operation, VN_Mesh *first, VN_Mesh *second);
