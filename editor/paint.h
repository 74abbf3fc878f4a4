#pragma once

struct __VN_LclMap;
struct __VN_Model;

// The texture paint tool: painting on the pictures of a model's textures and on the model itself, with an undo list for
// each picture.

// 1 saved; texture: the copy painted; attach: it is not on the model yet; null: selected model
int VN_paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, int global, int attach);
