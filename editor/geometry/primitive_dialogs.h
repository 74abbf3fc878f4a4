#pragma once

// Dialogs that ask for the measures of a primitive and add it to the scene.

void VN_dialogGetCircle();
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
void VN_dialogGetNull(); // adds a null without a dialog
