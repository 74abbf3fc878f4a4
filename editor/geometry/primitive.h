#pragma once

void VN_dialogGetCircle(); // each asks and adds its model; entries 0 to 14 of menu 20 in this order
void VN_dialogGetArc();
void VN_dialogGetSpiral();
void VN_dialogGetSquare();
void VN_dialogGetCube();
void VN_dialogGetSphere();
void VN_dialogGetCylinder();
void VN_dialogGetCone();
void VN_dialogGetTorus();
void VN_dialogGetTetrahedron();
void VN_dialogGetOctahedron();
void VN_dialogGetIcosahedron();
void VN_dialogGetDodecahedron();
void VN_dialogGetRectGrid();
void VN_dialogGetNull(); // asks nothing
