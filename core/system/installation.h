#pragma once

#include <string>

// The folders of an installed part of the system, with ":" between them. `below` is its place in the installation, like
// "/3D/dso/vnl". VN_LOCATION names the installation; by default it is the folder of this library.
std::string vn_installedFolders(const char *below);

// Lets modules that are loaded at run time find this library's functions, even if the host has loaded the library for
// one plug-in alone.
void vn_showLibraryToModules();
