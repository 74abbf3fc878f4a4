#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include "core/system/vector.h"

struct QLN_Elem;
struct QLN_Scene;

int qln_texture2DVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_texture3DVerify(const QLN_Scene *scene, const QLN_Elem *element);

// without the end mark
int QLN_texture2DGetPicNameLength(const QLN_Scene *scene, const QLN_Elem *element, int *length);

// 4 when size <= length, buffer untouched
int QLN_texture2DGetPicName(const QLN_Scene *scene, const QLN_Elem *element, int size, char *buffer);

// drops a final ".pic", resets the crop
int QLN_texture2DSetPicName(const QLN_Scene *scene, const QLN_Elem *element, const char *name);

// a new one, named t2d1 and so on, that shows the picture for textures without a picture
int QLN_texture2DCreate(const QLN_Scene *scene, QLN_Elem *element);

// how it is blended: by 1 alpha, 2 intensity, else evenly; 16 bits
int QLN_texture2DGetMasking(const QLN_Scene *scene, const QLN_Elem *element, int *masking);
int QLN_texture2DSetMasking(const QLN_Scene *scene, const QLN_Elem *element, int masking);
