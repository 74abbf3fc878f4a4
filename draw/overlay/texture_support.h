#pragma once

struct __VN_GrafNode;
struct __VN_Grafport;

void vn_textureFunc(__VN_Grafport *view, __VN_GrafNode *node); // of the model's current texture
