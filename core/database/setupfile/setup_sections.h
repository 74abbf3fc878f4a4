#pragma once

#include <stdio.h>

struct __VN_UDF;
struct VN_MentalRay;
struct VN_RenControl;

// The sections of the setup file; setupfile.cpp calls them in order. A section has no end word. Its reader is
// called with the section's keyword current, and leaves the first word of the next section current ("" at the
// end of the file). The blocks inside the render section are read from the word BEHIND their keyword on.

bool vn_isSetupSection(const char *word); // the word begins a section

// Opens the file, or takes the pipe, and reads its header; `read` does the rest. 0: a system error, in errno, told
// with the kind of file.
int vn_loadAsciiFile(const char *path, const char *kind, void (*read)(FILE *file, float version));

// ---- Render settings: setup_render.cpp ----

int vn_renderAsciiRead(FILE *file, VN_RenControl *control); // 1: its last key was read, the next word was not
int vn_renderAsciiWrite(FILE *file, const VN_RenControl *control); // and GLOBAL_SWITCHES; 0 for null
void vn_mentalRayAsciiWrite(FILE *file, const VN_MentalRay *tracer);
bool vn_isRenderKey(const char *word);

// ---- Picture formats and shaders: setup_render_blocks.cpp ----

int vn_pictureAsciiRead(FILE *file, VN_RenControl *control); // format of the scene's camera; 0 at the end
int vn_pictureAsciiWrite(FILE *file);                        // 0: no camera, nothing written
int vn_udfAsciiRead(FILE *file, __VN_UDF **instance);        // makes one for null; always 0
void vn_udfAsciiWrite(FILE *file, const __VN_UDF *instance);

void vn_pictureFormatRead(FILE *file); // PREFERENCE_PICT_FMT
void vn_pictureFormatWrite(FILE *file);

// ---- Preferences: setup_preferences.cpp ----

void vn_outNumber(FILE *file, const char *word, int value); // a line
void vn_showFlagsRead(FILE *file); // SHOW_FLAG
void vn_showFlagsWrite(FILE *file);
void vn_preferencesRead(FILE *file); // PREFERENCE
void vn_preferencesWrite(FILE *file);
void vn_mouseSettingsRead(FILE *file); // PREFERENCE_MOUSE: mouse_settings.cpp
void vn_mouseSettingsWrite(FILE *file);
void vn_autosaveRead(FILE *file); // PREFERENCE_AUTO_SAVE
void vn_autosaveWrite(FILE *file);
void vn_incrementsRead(FILE *file); // PREFERENCE_INCREMENTATION
void vn_incrementsWrite(FILE *file);
void vn_duplicationRead(FILE *file); // DUPLICATE_SETUP
void vn_duplicationWrite(FILE *file);
void vn_schematicRead(FILE *file); // SCHEMATIC
void vn_schematicWrite(FILE *file);
void vn_shadeSetupRead(FILE *file); // SHADE_SETUP_GLB
void vn_shadeSetupWrite(FILE *file);
void vn_globalSwitchesRead(FILE *file, VN_RenControl *control); // GLOBAL_SWITCHES
void vn_globalSwitchesWrite(FILE *file, const VN_RenControl *control);
void vn_previewRead(FILE *file, VN_RenControl *control); // PREVIEW
void vn_previewWrite(FILE *file, const VN_RenControl *control);
