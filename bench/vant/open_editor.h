#pragma once

#include <cstdlib>
#include <filesystem>

#include "platform/gl/gl.h"
#include "platform/gl/screen_size.h"
#include "tests/built.h"
#include "vant/application.h"

// Opens the editor once for all benchmarks. Returns false if the resources are missing
inline bool isEditorOpen()
{
    static const bool isOpen = [] {
        setenv("HOME", std::filesystem::temp_directory_path().c_str(), 1);
        Options options;
        options.resources = built("rsrc");
        if (!startCore(options))
            return false;
        gl::filldisplay(nullptr);
        return openScreen(options.resources);
    }();
    return isOpen;
}
