#pragma once

#include <string>

#include "editor/paint/session.h"

struct VN_PictureRGBA;

// The clips of a paint session: where they come from, where they go, what the clipboard holds.

// ---- Making. They go to the end of the list. Null: no picture

vn_PaintClip *vn_paintClipsFromModel(__VN_Elem *element); // of its textures; the one to make current
vn_PaintClip *vn_paintClipOfTexture(__VN_LclMap *texture,
                                    int material = -1); // of the model, that the texture belongs to
vn_PaintClip *vn_paintClipFromPicture(vn_PaintPicture picture, const std::string &name); // of a file
vn_PaintClip *vn_paintClipFromClipboard();
vn_PaintClip *vn_paintClipBlank(int width, int height); // and makes it current
vn_PaintClip *vn_paintClipDummy();                      // for the head of the list

vn_PaintClip *vn_paintClipWith(const __VN_LclMap *texture); // null: none
void vn_paintClipActivate(vn_PaintClip *clip);              // makes it current: the model shows its texture
bool vn_paintClipDelete(int position);                      // after the dummy, from 0; false: it has to stay
std::string vn_paintClipInfo(const vn_PaintClip &clip);     // its line in the list

// ---- Pictures

bool vn_paintTextureLoad(const std::string &path, vn_PaintPicture *picture); // as textures name them
vn_PaintPicture vn_paintTaken(VN_PictureRGBA *picture);      // disposes of it; null: an empty one
VN_PictureRGBA vn_paintLent(const vn_PaintPicture &picture); // the same pixels, not to be written or freed
void vn_paintClipTakeFile(vn_PaintClip &clip, vn_PaintPicture picture); // as it is in a file

// ---- The clipboard
void vn_paintClipboardCopy(const vn_PaintArea &area);
vn_PaintPicture vn_paintPiece(const vn_PaintPicture &picture,
                              const vn_PaintArea &corners);       // what of it lies inside
vn_PaintPicture vn_paintPictureExtract(const vn_PaintArea &area); // what of the current picture lies inside
vn_IndexedPicture vn_paintIndexExtract(const vn_PaintArea &area);
void vn_paintClipCopy(bool cuts);    // the selection, or all of the current picture
void vn_paintClipboardPreviewDraw(); // in the dialog, which is being drawn
vn_PaintArea vn_paintPreviewPlace(const vn_PaintPicture &picture, int width,
                                  int height); // in an area of that size

// ---- Crop: what a texture shows of its picture

vn_PaintArea vn_paintClipCropped(const vn_PaintClip &clip);
void vn_paintClipCrop(const vn_PaintClip &clip, const vn_PaintArea &part);
void vn_paintTextureCrop(__VN_LclMap *texture, const vn_PaintArea &part, int width,
                         int height); // of a picture of that size
vn_PaintCrop vn_paintCropOf(const __VN_LclMap &texture);
void vn_paintCropSet(__VN_LclMap *texture, const vn_PaintCrop &crop); // marks nothing as changed
void vn_paintClipCropsRestore(); // of all clips, as they were when the session began
void vn_paintCropModeOn();
void vn_paintCropModeOff();
void vn_paintCropBoxDraw(); // a second time removes it
void vn_paintCropBoxDrag();
void vn_paintMapInfo(); // writes what the current clip is into the dialog

// ---- Size

// The same part of a picture that has another size
vn_PaintArea vn_paintAreaScaled(const vn_PaintArea &area, int width, int height, int newWidth, int newHeight);

// The same part of a picture that is turned, from this size, by so many quarters counter-clockwise
vn_PaintArea vn_paintAreaTurned(vn_PaintArea area, int width, int height, int quarters);

void vn_paintClipResize(vn_PaintClip &clip); // asks
vn_PaintPicture vn_paintPictureResample(const vn_PaintPicture &picture, int width, int height, bool filters);
bool vn_paintNewClipSize(int *width, int *height); // asks; false, and both 0: cancelled

// ---- Saving

bool vn_paintClipModified(const vn_PaintClip &clip); // has what no file has

// Into the system's own file of that name, without suffix, which is the clip's from then on: its texture shows it. False:
// can't be written, and the user knows
bool vn_paintClipWrite(vn_PaintClip &clip, const std::string &path);

// Asks for a file for each clip that was changed, and lets its texture show that. False: the user has enough, or a file can't
// be written
bool vn_paintClipsSave();

bool vn_paintIsUnsaved(); // there is a session, and clips in it that were changed

// Asks nothing, and writes them into that folder, where their textures show them. False: not all could be written
bool vn_paintClipsRescue(const std::string &folder);

// A copy that an editor works on shows what its texture does
void vn_paintTextureFollow(__VN_LclMap *copy, const __VN_LclMap &texture);

// ---- How textures lie on the model

// Asks first. The coordinates go into the mesh of each model that has the texture. False: it stays as it is
bool vn_paintConvertToUVMapping(__VN_LclMap *texture);

// What a session may change: which pictures the model's textures show and how these lie, and coordinates, colours and
// materials in its mesh
void vn_paintMappingSnapshot(__VN_Elem *element);
void vn_paintMappingRestore(__VN_Elem *element);
void vn_paintMappingSnapshotFree();

void vn_paintGridDialog();
