#pragma once

struct VN_ElemDict;
struct __VN_Model;

// Makes elements of what models contain. This works only while VN_addInDictionary is set.

// Makes elements of materials, textures and their shaders. hierarchy 1: also for the models below this one and its
// later siblings. force 1: also relates those that have an element already
void VN_dbConvertModelMatTxt2DB(__VN_Model *model, int force, int hierarchy);
// Makes elements of all parts, always of the whole hierarchy
void VN_dbConvertModelInternals2DB(__VN_Model *model, int force);
void vn_dbCheckConvertModelsMatTxt(VN_ElemDict *dict); // for the models that a load has added
