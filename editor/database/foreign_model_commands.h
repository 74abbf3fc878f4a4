#pragma once

// Models of other programs. The commands ask for files and options, and add what they read to the current scene, or write what is
// selected there: a Wavefront file for each hierarchy, a Vertigo file for each model.

void vn_dialogModelReadWavefront();
void vn_dialogModelReadVertigo();
void vn_dialogModelReadMovie();
void vn_dialogModelWriteWavefront();
void vn_dialogModelWriteVertigo();
