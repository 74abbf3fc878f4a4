#pragma once

struct __VN_Model;
struct VN_Spline;

// A path takes the place of what moves the model. ask 1: first frame by dialog
void vn_replaceAnyTranslationByExplPath(__VN_Model *model, __VN_Model *path, int ask);

VN_Spline *vn_explPosFcvConvertToExplPath(__VN_Model *model); // the new path's, its own; null: none
