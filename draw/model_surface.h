#pragma once

struct VN_ElemDict;
struct VN_GraphicProps;

// VN_modelGlist for all shown models; 0 when shading is off
int VN_preprocessALL(VN_ElemDict *dict, VN_GraphicProps *props);
