#pragma once

#include <string>

#include "editor/paint/session.h"

struct VN_PictureRGBA;

// The clips of a paint session: making, saving and cropping them, and the clipboard

// ---- Making clips. New ones are added to the end of the list. Null: there is no picture

// Makes one for each texture, and returns the one to make current
vn_PaintClip *vn_paintClipsFromModel(__VN_Elem *element);
// material: number of the texture's material in the model
vn_PaintClip *vn_paintClipFromTexture(__VN_LclMap *texture, int material = -1);
vn_PaintClip *vn_paintClipFromPicture(vn_PaintPicture picture, const std::string &name); // name: of its file
vn_PaintClip *vn_paintClipFromClipboard();
vn_PaintClip *vn_paintClipBlank(int width, int height); // makes it current
vn_PaintClip *vn_paintClipDummy();                      // for the start of the list

vn_PaintClip *vn_paintClipWith(const __VN_LclMap *texture); // null: there is none
void vn_paintClipActivate(vn_PaintClip *clip);              // makes it current: the model shows its texture
bool vn_paintClipDelete(int position);                      // 0: first after the dummy. False: it must stay
std::string vn_paintClipInfo(const vn_PaintClip &clip);     // its line in the list

// ---- Pictures

bool vn_paintTextureLoad(const std::string &path, vn_PaintPicture *picture); // path: as textures name it
// Disposes of `picture`; null: returns an empty one
vn_PaintPicture vn_paintPictureTake(VN_PictureRGBA *picture);
VN_PictureRGBA vn_paintPixels(const vn_PaintPicture &picture); // shares the pixels: don't write or free them
// For a picture that is the same as in a file: it counts as saved
void vn_paintClipSetSavedPicture(vn_PaintClip &clip, vn_PaintPicture picture);

// ---- The clipboard

void vn_paintClipboardCopy(const vn_PaintArea &area);
// Returns a part of the picture. Leaves out what lies outside of it
vn_PaintPicture vn_paintPiece(const vn_PaintPicture &picture, const vn_PaintArea &corners);
vn_PaintPicture vn_paintPictureExtract(const vn_PaintArea &area); // of the current picture
vn_IndexedPicture vn_paintIndexExtract(const vn_PaintArea &area);
void vn_paintClipCopy(bool cuts);    // copies the selection or the whole current picture
void vn_paintClipboardPreviewDraw(); // during the drawing of the dialog
// Where a preview area of this size shows the picture
vn_PaintArea vn_paintPreviewArea(const vn_PaintPicture &picture, int width, int height);

// ---- Crop: the part of its picture that a texture shows

vn_PaintArea vn_paintCroppedArea(const vn_PaintClip &clip);
void vn_paintClipCrop(const vn_PaintClip &clip, const vn_PaintArea &crop);
// width, height: size of the picture
void vn_paintCropTexture(__VN_LclMap *texture, const vn_PaintArea &crop, int width, int height);
vn_PaintCrop vn_paintCropOf(const __VN_LclMap &texture);
void vn_paintCropSet(__VN_LclMap *texture, const vn_PaintCrop &crop); // marks nothing as changed
void vn_paintClipCropsRestore(); // restores those of all clips from the start of the session
void vn_paintCropModeOn();
void vn_paintCropModeOff();
void vn_paintCropBoxDraw(); // draws or, if it is drawn, removes it
void vn_paintCropBoxDrag();
void vn_paintMapInfo(); // shows information on the current clip in the dialog

// ---- Size

// Returns the same part of a resized picture.
vn_PaintArea vn_paintAreaScaled(const vn_PaintArea &area, int width, int height, int newWidth, int newHeight);

// Returns the same part after the picture is turned by quarter turns counter-clockwise. width, height: before the turn.
vn_PaintArea vn_paintAreaTurned(vn_PaintArea area, int width, int height, int quarters);

// Returns the same part after the picture is mirrored left-right.
vn_PaintArea vn_paintAreaMirrored(const vn_PaintArea &area, int width);

void vn_paintClipResize(vn_PaintClip &clip); // asks for the size
vn_PaintPicture vn_paintPictureResample(const vn_PaintPicture &picture, int width, int height, bool filters);
bool vn_paintNewClipSize(int *width, int *height); // asks; if cancelled, returns false and both 0

// ---- Saving

bool vn_paintClipModified(const vn_PaintClip &clip); // whether it has changes that no file has

// Writes the clip in the system's own format. path: without suffix. From then on, the clip and its texture use this
// file. Returns false if it can't be written; the user has been told.
bool vn_paintClipWrite(vn_PaintClip &clip, const std::string &path);

// Asks for a file for each changed clip, and makes its texture show the file. Returns false if the user stops it or a
// file can't be written.
bool vn_paintClipsSave();

bool vn_paintIsUnsaved(); // whether a session has changed clips

// Writes changed clips to this folder without asking, and makes their textures show these files. Returns false if one
// can't be written.
bool vn_paintClipsRescue(const std::string &folder);

// Makes an editor's copy of a texture show the same picture as the texture.
void vn_paintTextureFollow(__VN_LclMap *copy, const __VN_LclMap &texture);

// ---- Mapping of textures onto the model

// After asking, stores the coordinates of the texture in the mesh of each model that uses it. Returns false if nothing
// changed.
bool vn_paintConvertToUVMapping(__VN_LclMap *texture);

// Save and restore what a session can change in the model: the pictures and mapping of its textures, and the
// coordinates, colours and materials of its mesh.
void vn_paintMappingSnapshot(__VN_Elem *element);
void vn_paintMappingRestore(__VN_Elem *element);
void vn_paintMappingSnapshotFree();

void vn_paintGridDialog();
