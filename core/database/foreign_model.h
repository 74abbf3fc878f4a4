#pragma once

void vn_dialogModelReadWavefront();
void vn_dialogModelReadVertigo();
void vn_dialogModelReadMovie();
void vn_dialogModelWriteWavefront();
void vn_dialogModelWriteVertigo();
