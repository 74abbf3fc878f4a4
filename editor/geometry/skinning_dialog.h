#pragma once

struct __VN_SkinningData;

int vn_dialogSkinning(__VN_SkinningData **data, int nurbs); // how a skin is laid over curves; 1 = confirmed, *data new
