#pragma once

#include <stdio.h>

#include <string>

struct LumacastSettings;

// Reads and writes the settings as lines of a project file: a key, a space and the value. Lines are read by their
// order; the keys are for people. Numbers are written the same way in every locale.

void writeLine(FILE *project, const char *key, const std::string &value);
void writeLine(FILE *project, const char *key, long value);
void writeTexts(FILE *project, const LumacastSettings &settings); // the first lines
void writeNumbers(FILE *project, const LumacastSettings &settings);

// If the file ends or a number is invalid, the old value stays.
void readLine(FILE *project, std::string &value);
void readLine(FILE *project, int &value);
void readTexts(FILE *project, LumacastSettings &settings);
void readNumbers(FILE *project, LumacastSettings &settings);

// Changes one setting by its key. Returns 0 if the key is unknown or the value isn't a valid number.
int changeSetting(LumacastSettings &settings, const char *key, const std::string &value);

std::string sixDecimals(float value);
