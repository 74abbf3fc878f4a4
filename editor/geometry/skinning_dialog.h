#pragma once

struct __VN_SkinningData;

int vn_dialogSkinning(__VN_SkinningData **data, int nurbs); // asks how to skin curves; 1: confirmed, *data is new
