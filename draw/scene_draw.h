#pragma once

#include <stdint.h>

struct __VN_Elem;
struct VN_ElemDict;
struct VN_GraphicProps;

extern int32_t VN_elementIsSelected; // of a shaded scene; VN_sceneDraw writes it
int VN_sceneDraw(VN_ElemDict *dict, int setCamera, VN_GraphicProps *props); // answers as in gprops.h
int VN_elemDraw(VN_ElemDict *dict, __VN_Elem *elem, int chapter, int setCamera, int recurse,
                VN_GraphicProps *props);
void VN_performanceDraw(const char *label);         // drawing speed over the scene; label may be null
void VN_setWirePass(int on);                        // scenes are shown without surfaces while on
