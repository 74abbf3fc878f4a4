#pragma once

struct VN_ElemDict;
struct __VN_LclMap;

// The pictures of 2D textures during a render. Each is read once, for all textures that show it, and stays until the
// render ends. VN_processTextures (framestate.h) does the same for any dictionary

void VN_textures(int load); // the current scene's
void vn_cleanUpTexture();   // frees the texels of its pictures

// What a frame needs to know of a texture's placement, by the size of its picture
void vn_setTextureWindow(__VN_LclMap *texture);

// Moves a surface's place to where the texture's window has its texels. False: the picture doesn't reach there
bool vn_findTexel(const __VN_LclMap &texture, float &u, float &v);
