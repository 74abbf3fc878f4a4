#pragma once

#include <string>

// Folders of what comes with the system, with ":" between them. `below` is the place in the installation, like
// "/3D/dso/vnl". VN_LOCATION tells where that is; without it they lie beside this library, where they were built.
std::string vn_installedFolders(const char *below);

// What is loaded at run time calls this library too, which a host may have loaded for one plug-in alone.
void vn_showLibraryToModules();
