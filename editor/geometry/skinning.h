#pragma once

struct __VN_SkinningData;

// How a skin is laid over curves; 1 = confirmed, *data new
int vn_dialogSkinning(__VN_SkinningData **data, int nurbs);
