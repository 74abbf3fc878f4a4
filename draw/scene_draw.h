#pragma once

#include <stdint.h>
#include <unordered_set>

struct __VN_Elem;
struct __VN_GrafNode;
struct VN_ElemDict;
struct VN_GraphicProps;

// While one lives, scenes are drawn with only some of their models: where only a part of a picture is drawn again
class vn_OnlyModels
{
  public:
    explicit vn_OnlyModels(const std::unordered_set<const __VN_GrafNode *> &nodes);
    ~vn_OnlyModels();
    vn_OnlyModels(const vn_OnlyModels &) = delete;
};

extern int32_t VN_elementIsSelected; // of a shaded scene; VN_sceneDraw writes it
int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props); // answers as in gprops.h
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);
void VN_performanceDraw(const char *label); // drawing speed over the scene; label may be null
void VN_setWirePass(int on);                // scenes are shown without surfaces while on
