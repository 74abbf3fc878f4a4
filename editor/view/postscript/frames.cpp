// Writes a PostScript file of the highlighted view for each frame that is shown.

#include <stdlib.h>

#include <string>

#include "core/model/view.h"
#include "editor/ui/file_lists.h"
#include "editor/view/postscript.h"

int32_t vn_psPrevFlag = 0;
static std::string baseName;

void VN_postscriptPreview(int on)
{
    vn_psPrevFlag = on;
    if (!on)
        return;
    if (char *name = VN_getFileName(".ps", "frame", "Filename:", "PostScript")) {
        baseName = name;
        free(name);
    }
}

void vn_postscriptDumpFrame(int frame)
{
    __VN_Grafport *view = nullptr;
    VN_windowGetHilite(&view);
    if (view && !baseName.empty())
        VN_postscriptRefresh(view, (baseName + "." + std::to_string(frame) + ".ps").c_str());
}
