#pragma once

#include <string>

#include "core/games/paint/session.h"

struct VN_PictureRGBA;

// The clips of a paint session: where they come from, where they go, what the clipboard holds.

// ---- Making. They go to the end of the list
vn_PaintClip *vn_paintClipNew(__VN_LclMap *texture, bool isGlobal); // null texture: on no model
vn_PaintClip *vn_paintClipFromClipboard();                          // null: it is empty
vn_PaintClip *vn_paintClipDummy();
vn_PaintClip *vn_paintClipBlank(int width, int height);
vn_PaintClip *vn_paintClipFromPicture(vn_PaintPicture picture, const std::string &name);
vn_PaintClip *vn_paintClipsFromModel(__VN_Elem *element); // of its textures; the one to make current, or null
bool vn_paintClipDelete(int position);                    // after the dummy, from 0; false: it has to stay

void vn_paintClipActivate(vn_PaintClip *clip);          // makes it current
std::string vn_paintClipInfo(const vn_PaintClip &clip); // its line in the list
bool vn_paintTextureLoad(const std::string &path, vn_PaintPicture *picture);

// Between these pictures and those of the system (picture.h)
vn_PaintPicture vn_paintTaken(VN_PictureRGBA *picture); // disposes of it; null: an empty one
VN_PictureRGBA vn_paintLent(const vn_PaintPicture &picture); // the same pixels, not to be written or freed

// ---- The clipboard
void vn_paintClipboardCopy(const vn_PaintArea &area);
vn_PaintPicture vn_paintPictureExtract(const vn_PaintArea &area); // of the current picture
vn_IndexedPicture vn_paintIndexExtract(const vn_PaintArea &area);
void vn_paintClipCopy(bool cuts); // the commands
void vn_paintClipboardPreviewDraw();

// ---- Crop and size
vn_PaintArea
vn_paintClipCropped(const vn_PaintClip &clip); // what its texture shows of the picture, rows from below
void vn_paintClipCropWhole(vn_PaintClip &clip);
void vn_paintClipCropsRestore();
bool vn_paintClipCropPartial(const vn_PaintClip &clip);
bool vn_paintClipModified(const vn_PaintClip &clip); // has what would be lost
void vn_paintCropModeOn();
void vn_paintCropModeOff();
void vn_paintCropBoxDraw();
void vn_paintCropBoxDrag();
void vn_paintMapInfo(); // writes what the current clip is into the dialog
void vn_paintClipResize(vn_PaintClip &clip);
vn_PaintPicture vn_paintPictureResample(const vn_PaintPicture &picture, int width, int height, bool filters);
bool vn_paintNewClipSize(int *width, int *height);

// ---- Saving, and the way textures lie
bool vn_paintClipSave(vn_PaintClip &clip, __VN_LclMap *other);
bool vn_paintClipsSave(__VN_LclMap *other);            // false: the user has cancelled
bool vn_paintConvertToUVMapping(__VN_LclMap *texture); // asks first
void vn_paintMappingSnapshot(__VN_Elem *element);
void vn_paintMappingRestore(__VN_Elem *element);
void vn_paintMappingSnapshotFree();
void vn_paintGridDialog();
