#pragma once

// The colour reduction of the Tools module: a picture gets a palette of few colours.
int VN_colReductDialog(); // 0 if the dialog can't be opened
