#pragma once

#include <stdint.h>

#include "core/picture/picture.h"

struct VN_ElemDict;
struct VN_GraphicProps;

// Video and film: dialogs that record pictures on disk recorders and film, or grab them from disk recorders, and the
// video board, whose live picture can be a texture in the views

// The files Abekas.rsrc and Accom.rsrc, in the current or in the resource directory, name the host of each disk
// recorder. If there is no host, the user is told and no dialog opens
void vn_dialogRecordAbekas(); // recorder on the network
void vn_dialogGrabAbekas();
void vn_dialogRecordAccom(); // recorder attached as a disk
void vn_dialogGrabAccom();

void vn_dialogSolitaire(); // film recorder on the SCSI bus; VN_SOLSCSI is its device

// Makes the newest video picture texture 1. To be called before each drawing, in the window of the view. The device
// (VN_VIDEO, or /dev/video0) is open while the scene has a texture that shows it. Without a device, the texture shows
// its own picture
void vn_siriusRefresh(VN_ElemDict *dict, VN_GraphicProps *props);
