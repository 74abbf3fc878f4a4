#pragma once

struct VN_ElemDict;
struct VN_RenControl;

// What all kinds of renders ask before they start. The camera (VN_getRenderCamera) and the names of pictures
// (VN_buildPicFileName) are in rencontrol.h

// Keeps the blur of the render camera within what renderers can do; *saved gets the value that was there, for the next
// function after the run. batch 1: the scene's camera, and no pauses
void VN_clampMaxcoc(int batch, float *saved);
void VN_assignMaxcoc(int batch, float value);

// 1 when there is something to render: mode 1 all that is shown, else the selected ones
int VN_checkAllModels(VN_ElemDict *dict, int mode);

// Runs what the user has set to be done before or after a frame, if anything: csh SCRIPT PICTURES FRAME INDEX PASS, with the
// name of the control's pictures. Index counts frames from 0, pass fields from 1
void vn_runFrameScript(const VN_RenControl &control, const char *script, int frame, int index, int pass);
