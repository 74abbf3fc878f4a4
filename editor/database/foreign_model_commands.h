#pragma once

// Commands that import and export models of other programs. They ask for files and options, and add what they read to
// the current scene, or write the selected models: a Wavefront file for each hierarchy, a Vertigo file for each model.

void vn_dialogModelReadWavefront();
void vn_dialogModelReadVertigo();
void vn_dialogModelReadMovie();
void vn_dialogModelWriteWavefront();
void vn_dialogModelWriteVertigo();
