#pragma once

#include <stdint.h>

#include "core/picture/picture.h"

struct VN_ElemDict;
struct VN_GraphicProps;

// Video and film: dialogs that record pictures on disk recorders and on film or grab them from there, and the video
// board, whose live picture can be a texture in the views.

// The host of each disk recorder stands in Abekas.rsrc or Accom.rsrc, in the current or in the resource directory. Without one,
// that is told and no dialog opens
void vn_dialogRecordAbekas(); // on the network
void vn_dialogGrabAbekas();
void vn_dialogRecordAccom(); // attached as a disk
void vn_dialogGrabAccom();

void vn_dialogSolitaire(); // film recorder on the SCSI bus, VN_SOLSCSI

// The board is open as long as the scene that is drawn has a texture for it. Without one (VN_VIDEO, or the first there is), the
// texture's own picture is seen. Before each drawing, in its window: texture 1 becomes the newest picture
void vn_siriusRefresh(VN_ElemDict *dict, VN_GraphicProps *props);
