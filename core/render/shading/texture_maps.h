#pragma once

struct VN_ElemDict;
struct __VN_LclMap;

// The pictures of 2D textures during a render. Each is read once, for all textures that show it, and stays for the next render:
// a host asks for frames one by one. VN_processTextures (frame.h) does the same for any dictionary

void vn_dropChangedPictures(); // before a render: of the current scene those whose files aren't as they were
void VN_textures(int load);
void vn_cleanUpTexture(); // after it; frees those that the next one couldn't trust, and what is too much

// What a frame needs to know of a texture's placement, by the size of its picture
void vn_setTextureWindow(__VN_LclMap *texture);

// Moves a surface's place to where the texture's window has its texels. False: the picture doesn't reach there
bool vn_findTexel(const __VN_LclMap &texture, float &u, float &v);
