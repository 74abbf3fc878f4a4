#pragma once

struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;

// camera null: the active one; 99 none
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props);

// loads projection and viewing into the current window
void VN_camPerspective(VN_Camera *camera, VN_GraphicProps *props);
