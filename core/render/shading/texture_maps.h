#pragma once

struct VN_ElemDict;

// The pictures of 2D textures during a render. Each is read once, for all textures that show it, and stays until the
// render ends. VN_processTextures (framestate.h) does the same for any dictionary

void VN_textures(int load); // the current scene's
void vn_cleanUpTexture();   // frees the texels of its pictures
