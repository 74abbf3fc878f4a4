#pragma once

#include <string>

struct VN_Camera;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;
struct light;

// Records with a value of its own in every field that files have, so that a field that is lost or exchanged shows.

__VN_Material *sampleMaterial(); // with two 2D textures, a 3D texture and two shaders
__VN_LclMap *sampleTexture2d(const char *picture);
__VN_Texture3D *sampleTexture3d();
VN_Camera *sampleCamera();
light *sampleLight(int kind); // VN_LightType

// The same as files
std::string sampleMaterialFile();
std::string sampleTexture2dFile();
std::string sampleTexture3dFile();
std::string sampleCameraFile();
std::string sampleLightFile(int kind);

// Of records that no scene knows
void disposeMaterial(__VN_Material *material);
void disposeCamera(VN_Camera *camera);
