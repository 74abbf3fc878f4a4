#pragma once

#include <stdint.h>
#include <unordered_set>

struct __VN_Elem;
struct __VN_GrafNode;
struct __VN_Model;
struct light;
struct VN_Camera;
struct VN_ElemDict;
struct VN_GraphicProps;

// Draws a scene into the current window. The answers are VN_DrawAnswer and the numbers beside it (gprops.h).

int VN_preprocessALL(VN_ElemDict *dict,
                     VN_GraphicProps *props); // what all shown models need; 0 when shading is off

int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props);
extern int32_t VN_elementIsSelected; // of a shaded scene, what is being drawn; VN_sceneDraw writes it

// The average of several drawings. camera null: the active one
int VN_sceneDrawAntialias(VN_ElemDict *dict, VN_Camera *camera, VN_GraphicProps *props);

// While one lives, scenes are drawn with only some of their models: where only a part of a picture is drawn again
class vn_OnlyModels
{
  public:
    explicit vn_OnlyModels(const std::unordered_set<const __VN_GrafNode *> &nodes);
    ~vn_OnlyModels();
    vn_OnlyModels(const vn_OnlyModels &) = delete;
};

// ---- Parts of it

void VN_camPerspective(VN_Camera *camera, VN_GraphicProps *props); // loads projection and viewing
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);
void VN_modelDraw(__VN_Model *model, int withBrothers);
void VN_lightDrawWire(light *source, int interest); // interest 1: a spot light's interest instead
void VN_setWirePass(int on);                        // scenes are shown without surfaces while on
void VN_performanceDraw(const char *label);         // drawing speed over the scene; label may be null

// The element of a chapter that is seen nearest in a rectangle of the current window, corners included, as its camera (null:
// the active one) sees the scene; null: none
__VN_Elem *VN_elemPick(VN_ElemDict *dict, __VN_Elem *camera, int chapter, VN_GraphicProps *props, int left,
                       int right, int bottom, int top); // for effects: no program here calls it
