#pragma once

struct VN_ElemDict;
struct VN_RenControl;

// Checks and choices that all kinds of renders make before they start. The camera (VN_getRenderCamera) and the names of
// pictures (VN_buildPicFileName) are in rencontrol.h

// Limits the blur of the render camera to what renderers support. *saved gets the former value, which VN_assignMaxcoc
// restores after the run. batch 1: uses the scene's camera, and doesn't pause after messages
void VN_clampMaxcoc(int batch, float *saved);
void VN_assignMaxcoc(int batch, float value);

enum vn_ModelChoice : int { VN_VISIBLE_MODELS = 1, VN_SELECTED_MODELS };

// Returns 1 if there is something to render. `mode` is a vn_ModelChoice; numbers other than VN_VISIBLE_MODELS mean the
// selected models
int VN_checkAllModels(VN_ElemDict *dict, int mode);

// Runs the user's script for before or after a frame, if there is one: csh SCRIPT PICTURES FRAME INDEX PASS, where
// PICTURES is the control's name for pictures. INDEX counts frames from 0, PASS fields from 1
void vn_runFrameScript(const VN_RenControl &control, const char *script, int frame, int index, int pass);
