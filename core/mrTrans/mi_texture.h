#pragma once

#include <stdint.h>

enum VN_miTextureMapType : int32_t;
struct __VN_Texture3D;
struct vn_miPicture;

// The pictures and solid textures that a translation for the external ray tracer names.

// every picture; still ones (sequence header); animated ones (each frame)
enum VN_miTextureMapType : int32_t { VN_MIMAP_ALL, VN_MIMAP_STILL, VN_MIMAP_ANIMATED };
// an entry of the global picture list (array, count, capacity in steps of 100), emptied by
// destroy_2D_texture_list. Its index n makes the name "tex_n" and stays for the run
struct vn_miPicture {
    char *name;            // tracked memory; null = free slot: skip it
    int32_t width, height; // pixels
    int32_t still;
};

// The texture sequence counter (int32_t) numbers the solid-texture statements ("seq").

int need_3D_texture(__VN_Texture3D *texture); // 1 one of its effects is on
