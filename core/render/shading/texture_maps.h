#pragma once

struct VN_ElemDict;
struct __VN_LclMap;

// The pictures of 2D textures during a render. Each is read only once for all textures that show it, and kept for the
// next render, since hosts ask for single frames. VN_processTextures (frame.h) does the same for any dictionary

void vn_dropChangedPictures(); // before a render: frees pictures of the current scene whose files changed
void VN_textures(int load);    // VN_processTextures for the current scene

// After a render: frees pictures that the next one can't rely on, and those beyond a limit
void vn_cleanUpTexture();

// Computes the values for a texture's placement that a frame needs, from the size of its picture
void vn_setTextureWindow(__VN_LclMap *texture);

// Converts coordinates of a surface into those of the texels in the texture's window. False: the picture doesn't cover
// them
bool vn_findTexel(const __VN_LclMap &texture, float &u, float &v);
