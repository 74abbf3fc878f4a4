#pragma once

struct __VN_LclMap;
struct __VN_Model;

// The texture paint tool, which paints on the pictures of a model's textures, also on the model itself. Each picture
// has its own undo list.

// Returns 1 if pictures were saved. model null: the selected model. texture: a copy that is being edited; attach 1: the
// model doesn't have it yet
int VN_paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, int global, int attach);
