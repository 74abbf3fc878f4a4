#pragma once

#include <stdio.h>

#include <string>

struct LumacastSettings;

// The settings as lines of a project file: a key, one blank and the value. They are read by their place; the keys
// are for people. Numbers look the same in every language.

void writeLine(FILE *project, const char *key, const std::string &value);
void writeLine(FILE *project, const char *key, long value);
void writeTexts(FILE *project, const LumacastSettings &settings); // the first lines
void writeNumbers(FILE *project, const LumacastSettings &settings);

// At the end of the file, or without a number where one belongs, the old value stays.
void readLine(FILE *project, std::string &value);
void readLine(FILE *project, int &value);
void readTexts(FILE *project, LumacastSettings &settings);
void readNumbers(FILE *project, LumacastSettings &settings);

// One setting by its key. 0: there is none, or the value is no number.
int changeSetting(LumacastSettings &settings, const char *key, const std::string &value);

std::string sixDecimals(float value);
