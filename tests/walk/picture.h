#pragma once

#include <string>

// The current scene as it stands, rendered from one place, whatever its own cameras do: red, green and blue of each pixel
std::string renderedScene();

// How many pixels differ, without those of lines: outlines may shift by one.
int differingPixels(const std::string &a, const std::string &b);

// For whoever looks for a difference: both as PNG files, named by this process
void keepPictures(const std::string &folder, const std::string &before, const std::string &after);
