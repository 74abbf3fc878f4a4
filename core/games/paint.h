#pragma once

#include <stdint.h>

struct VN_UndoList;
struct __VN_LclMap;
struct __VN_Model;
struct vn_undo;

// The texture paint tool: painting on the pictures of a model's textures and on the model itself, with an undo list for
// each picture.

// 1 saved; texture: the copy painted; attach: it is not on the model yet; null: selected model
int VN_paint(__VN_Model *model, __VN_LclMap *texture, __VN_LclMap *shownTexture, int global, int attach);
void VN_paintCurrentImageSave(VN_UndoList *list);                    // whole picture as one record
int vn_paintCurColSet(int button, int which);                        // 0 for button 101
uint32_t vn_paintFilterColorPick(uint32_t current, uint32_t picked); // merged through the channel mask
void vn_paintNotifyForegroundChanged(int live);                      // 1 during a drag
void vn_paintUpdateCIImage();
void VN_undoCellSwap(const vn_undo *record); // what `data` points to changes
void VN_undoVertexSwap(const vn_undo *record);
void VN_undoPolygonSelectSwap(const vn_undo *record);
void VN_undoClipChangeSwap(const vn_undo *record);
void VN_undoVertexTagSwap(const vn_undo *record);
void VN_undoMaterialIdSwap(const vn_undo *record);
void VN_undoMaterialShadingSwap(const vn_undo *record);
