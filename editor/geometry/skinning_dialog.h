#pragma once

struct __VN_SkinningData;

int vn_dialogSkinning(__VN_SkinningData **data, int nurbs); // 1: confirmed, *data is new
