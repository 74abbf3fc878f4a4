#pragma once

struct QLN_Elem;
struct QLN_Scene;

int qln_texture2DVerify(const QLN_Scene *scene,
                        const QLN_Elem *element); // 73 none, if 2D textures are checked
int qln_texture3DVerify(const QLN_Scene *scene, const QLN_Elem *element);

// --- The picture of a 2D texture: the name of its file, without ".pic"

int QLN_texture2DGetPicNameLength(const QLN_Scene *scene, const QLN_Elem *element, int *length);

// size: length and one more; 4 too small, the buffer is left alone
int QLN_texture2DGetPicName(const QLN_Scene *scene, const QLN_Elem *element, int size, char *buffer);

// The whole picture is shown then, whatever part of the former one was. One of another program's format is copied into the
// scene's database, or while it has none into that of QLN_databaseSwap, and has the copy's name. 98 that can't be done; the
// texture is as it was
int QLN_texture2DSetPicName(const QLN_Scene *scene, const QLN_Elem *element, const char *name);

// Readies a texture that polygons of a model show from now on: the whole picture, with the amounts that a texture for colours
// has. 98 the picture can't be read; the texture is as it was then
int qln_textureValidate(const QLN_Scene *scene, const QLN_Elem *texture, const QLN_Elem *model);

// --- Others

// A new one, named t2d1 and so on, that shows the picture for textures without a picture
int QLN_texture2DCreate(const QLN_Scene *scene, QLN_Elem *element);

// A new solid texture, named t3d1 and so on: a grey ramp
int QLN_texture3DCreate(const QLN_Scene *scene, QLN_Elem *element);

// How a 2D texture is blended: by 1 alpha, 2 intensity, else evenly; 16 bits
int QLN_texture2DGetMasking(const QLN_Scene *scene, const QLN_Elem *element, int *masking);
int QLN_texture2DSetMasking(const QLN_Scene *scene, const QLN_Elem *element, int masking);
