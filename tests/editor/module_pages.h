#pragma once

#include <string>
#include <vector>

#include "core/system/hardware.h"
#include "draw/interface_colours.h"
#include "editor/ui/canvas.h"
#include "tests/built.h"

// Keeps a page until the process ends.
inline VN_Canvas *kept(VN_Canvas *page)
{
    static std::vector<VN_Canvas *> &pages = *new std::vector<VN_Canvas *>;
    pages.push_back(page);
    return page;
}

// Returns the screen pages of the modules, by module, as the build has made them. This also reads the menus, dialogs
// and colours. All is read only once.
inline const std::vector<VN_Canvas *> &modulePages()
{
    static const std::vector<VN_Canvas *> pages = [] {
        VN_screenRes = 0;
        VN_xmaxscreen = 1279, VN_ymaxscreen = 1023;
        VN_colorInit();
        VN_canvasReadColor(built("rsrc/Colours.rsrc").c_str(), /*verbose=*/1);
        std::vector<VN_Canvas *> read;
        for (const char *name : {"Model", "Motion", "Actor", "Matter", "Tools"})
            read.push_back(kept(VN_canvasRead(built((std::string("rsrc/") + name + ".rsrc").c_str()).c_str(),
                                              /*verbose=*/1,
                                              /*lists=*/nullptr, /*listCount=*/0, int(read.size()))));
        return read;
    }();
    return pages;
}
