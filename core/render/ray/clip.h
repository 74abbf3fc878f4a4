#pragma once

struct __VN_Model;
struct tn;

// The part of a triangle between the near and the far plane, as triangles of their own among the scanlines
void vn_fileClipped(const tn &triangle, const __VN_Model *model);
