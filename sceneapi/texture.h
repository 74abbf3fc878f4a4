#pragma once

struct QLN_Elem;
struct QLN_Scene;

// QLN_ERR_ELEMENT_KIND: no 2D texture, if these are checked
int qln_texture2DVerify(const QLN_Scene *scene, const QLN_Elem *element);
int qln_texture3DVerify(const QLN_Scene *scene, const QLN_Elem *element);

// ---- The picture of a 2D texture: the name of its file, without ".pic"

int QLN_texture2DGetPicNameLength(const QLN_Scene *scene, const QLN_Elem *element, int *length);

// size: the length and one more. VN_ERR_ERROR: the buffer is too small, and stays as it is
int QLN_texture2DGetPicName(const QLN_Scene *scene, const QLN_Elem *element, int size, char *buffer);

// The texture then shows the whole picture, even if it showed a part of the former one. A picture in another
// program's format is copied into the scene's database, and the texture gets the name of the copy. Without a database
// the copy goes into that of QLN_databaseSwap. QLN_ERR_PICTURE: the picture can't be read or copied, and the texture
// stays as it was
int QLN_texture2DSetPicName(const QLN_Scene *scene, const QLN_Elem *element, const char *name);

// Prepares a texture for polygons of a model that get it: it shows the whole picture and changes only colours.
// QLN_ERR_PICTURE: the picture can't be read, and the texture stays as it was
int qln_textureValidate(const QLN_Scene *scene, const QLN_Elem *texture, const QLN_Elem *model);

// ---- Other functions for textures

// Makes a new texture, named t2d1 and so on. It shows the picture that stands in for missing ones
int QLN_texture2DCreate(const QLN_Scene *scene, QLN_Elem *element);

// Makes a new solid texture, named t3d1 and so on: a grey ramp
int QLN_texture3DCreate(const QLN_Scene *scene, QLN_Elem *element);

// How a 2D texture is blended: 1 by its alpha, 2 by its intensity, else evenly; kept in 16 bits
int QLN_texture2DGetMasking(const QLN_Scene *scene, const QLN_Elem *element, int *masking);
int QLN_texture2DSetMasking(const QLN_Scene *scene, const QLN_Elem *element, int masking);
