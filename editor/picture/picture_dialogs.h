#pragma once

// Dialogs of the Tools module for pictures and sequences

// ---- Pictures in foreign formats

void vn_dialogPictureImportAlias();
void vn_dialogPictureImportArtisan();
void vn_dialogPictureImportAurora();
void vn_dialogPictureImportEverest();
void vn_dialogPictureImportRaw();
void vn_dialogPictureImportRgb(int alpha); // alpha 1: .rgba files
void vn_dialogPictureImportSgi();
void vn_dialogPictureImportTarga();
void vn_dialogPictureImportTiff();
void vn_dialogPictureImportVertigo();
void vn_dialogPictureImportWavefront();
void vn_dialogPictureImportYuv();
void vn_dialogPictureExportAlias();
void vn_dialogPictureExportArtisan();
void vn_dialogPictureExportAurora();
void vn_dialogPictureExportEverest();
void vn_dialogPictureExportRaw();
void vn_dialogPictureExportRgb(int alpha);
void vn_dialogPictureExportSgi();
void vn_dialogPictureExportTarga();
void vn_dialogPictureExportTiff();
void vn_dialogPictureExportVertigo();
void vn_dialogPictureExportWavefront();
void vn_dialogPictureExportYuv();

// ---- Pictures in the system's own format

int vn_pictureEffectDialog();
void vn_dialogComposite();
void vn_dialogExtractContours();
void vn_dialogFlipbook();
void vn_dialogPictureBrowse();
void VN_dialPictureInfo(const char *path); // without suffix
