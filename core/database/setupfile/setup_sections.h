#pragma once

#include <stdio.h>

struct __VN_UDF;
struct VN_MentalRay;
struct VN_RenControl;

// The sections of the setup file; setupfile.cpp calls these functions in order. A section has no word at its end. Its
// reader is called when the section's keyword is the current word, and makes the first word of the next section
// current, or "" at the end of the file. The blocks in the render section are read from the word AFTER their keyword
// on.

bool vn_isSetupSection(const char *word); // whether a section begins with this word

// Opens the file, or uses the pipe, and reads its header; read() reads the rest. False: a system error, see errno. The
// user is told, with the kind of file.
bool vn_loadAsciiFile(const char *path, const char *kind, void (*read)(FILE *file, float version));

// ---- Render settings: setup_render.cpp ----

// 1: ended by its last key; the next word hasn't been read
int vn_renderAsciiRead(FILE *file, VN_RenControl *control);
int vn_renderAsciiWrite(FILE *file, const VN_RenControl *control); // and GLOBAL_SWITCHES; 0: control null
void vn_mentalRayAsciiWrite(FILE *file, const VN_MentalRay *tracer);
bool vn_isRenderKey(const char *word);

// ---- Picture formats and shaders: setup_render_blocks.cpp ----

int vn_pictureAsciiRead(FILE *file, VN_RenControl *control); // of the scene's camera; 0: end of file
int vn_pictureAsciiWrite(FILE *file);                        // 0: there is no camera, and nothing is written
int vn_udfAsciiRead(FILE *file, __VN_UDF **instance);        // creates an instance if there is none; always 0
void vn_udfAsciiWrite(FILE *file, const __VN_UDF *instance);

void vn_pictureFormatRead(FILE *file); // PREFERENCE_PICT_FMT
void vn_pictureFormatWrite(FILE *file);

// ---- Preferences: setup_preferences.cpp ----

void vn_outNumber(FILE *file, const char *word, int value); // writes one line
void vn_showFlagsRead(FILE *file);                          // SHOW_FLAG
void vn_showFlagsWrite(FILE *file);
void vn_preferencesRead(FILE *file); // PREFERENCE
void vn_preferencesWrite(FILE *file);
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
