#pragma once

#include <string>

struct VN_Camera;
struct __VN_LclMap;
struct __VN_Material;
struct __VN_Texture3D;
struct light;

// Sample records. Each field that files contain has a value of its own, so that tests notice a field that is lost or
// exchanged.

__VN_Material *sampleMaterial(); // with two 2D textures, a 3D texture and two shaders
__VN_LclMap *sampleTexture2d(const char *picture);
__VN_Texture3D *sampleTexture3d();
VN_Camera *sampleCamera();
light *sampleLight(int kind); // VN_LightType

// The same records as files
std::string sampleMaterialFile();
std::string sampleTexture2dFile();
std::string sampleTexture3dFile();
std::string sampleCameraFile();
std::string sampleLightFile(int kind);

// Free records that belong to no scene
void disposeMaterial(__VN_Material *material);
void disposeCamera(VN_Camera *camera);
