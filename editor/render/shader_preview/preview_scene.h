#pragma once

#include <string>
#include <vector>

#include "core/database/elemdict.h"
#include "core/system/vector.h"

struct __VN_Material;
struct __VN_Model;
struct __VN_UDF;

// The scene of the shader ball: a ball, one lamp and, depending on the shader's description, a plane and a cut through
// the ball
struct vn_PreviewScene {
    int minSamples = -2, maxSamples = -1;
    int xres = 128, yres = 128, windowX = 300, windowY = 300;
    bool countsFrames = false, isVerbose = false;

    float ballZ = -12, ballSize = 3.2f;

    bool hasPlane = false;
    float planeZ = -20, planeWidth = -1, planeHeight = -1; // 0 or less: infinite
    struct Plain {
        VN_Vector ambient = {0.1f, 0.1f, 0.1f}, diffuse = {0.6f, 0.6f, 0.6f}, specular = {0.7f, 0.7f, 0.7f};
        float reflect = 0, shiny = 50, transp = 0;
    } plain;
    bool isCheckered = false;
    struct Checker {
        VN_Vector square1 = {0.4f, 0.4f, 0.4f}, square2 = {0.4f, 0, 0.4f}, line = {0, 0.4f, 0};
        VN_Vector diffuse = {0.5f, 0.5f, 0.5f};
        float size1 = 0.1f, size2 = 0.2f;
    } checker;

    enum Cut { NONE, AT_Z, AT_DISTANCE, AT_POINT } cut = NONE;
    float cutZ = 0, cutDistance = 0;
    VN_Vector cutNormal = {1, 1, 1}, cutPoint = {0.5f, 0.5f, -12};

    VN_Vector lampPosition = {20, 0, 5}, lampColour = {1, 1, 1};
    bool lampCastsShadows = true;
};

// Reads the section of a shader's description that changes the scene and the ball. If it has errors, returns false,
// adds a text for each, and changes nothing.
bool vn_readPreviewSettings(const char *text, vn_PreviewScene *scene, __VN_Material *ball,
                            std::vector<std::string> *faults);

// A copy of the current scene with a ball that uses the shader, so that the shader's parameters can refer to models and
// lights
class vn_PreviewDictionary
{
  public:
    explicit vn_PreviewDictionary(__VN_UDF *instance);
    ~vn_PreviewDictionary();
    vn_PreviewDictionary(const vn_PreviewDictionary &) = delete;

    VN_ElemDict dict = {};
    __VN_Elem *ball = nullptr;

  private:
    int add(int chapter, void *data);
    void relate(int from, int fromIndex, int to, int toIndex, int relation);

    VN_ElemDict *const scene;
    __VN_Model *model;
};

// Writes the scene of the preview to a pipe. imageEnd: the end of the image pipe for the library. frame 1: writes
// everything; later frames: only what the shader changes. Throws vn_TranslationEnd if the library has stopped reading.
void vn_writePreview(vn_PreviewDictionary *dictionary, __VN_UDF *instance, const vn_PreviewScene &scene, int imageEnd,
                     int frame);
