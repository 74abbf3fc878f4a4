#pragma once

#include <string>

// Renders the current scene from a fixed camera and returns red, green and blue of each pixel.
std::string renderedScene();

// Returns how many pixels differ. Lines are ignored, as outlines may shift by a pixel.
int differingPixels(const std::string &a, const std::string &b);

// Writes both pictures as PNG files named after this process, to look for the difference.
void keepPictures(const std::string &folder, const std::string &before, const std::string &after);
