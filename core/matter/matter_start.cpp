// Initialization of materials, lights and render settings when the process starts

#include <stdio.h>

#include <string>

#include "core/matter/matter_start.h"
#include "core/matter/render/framestate.h"
#include "core/matter/render/rencontrol.h"
#include "core/system/process.h"
#include "core/system/text.h"

VN_Incrust VN_incrust;

void VN_matterFadeInit()
{
    VN_fadeInit(&VN_defaultControl.fade);
}

// The font is a text file of numbers, one for each row of pixels. Without it, texts drawn into pictures stay empty.
static void readFont(const std::string &path)
{
    FILE *file = fopen(path.c_str(), "r");
    if (!file)
        return;

    for (uint16_t &row : VN_incrust.font)
        if (fscanf(file, "%hx", &row) != 1)
            break;
    fclose(file);
}

static void startIncrust()
{
    VN_incrust.enabled = 0;
    VN_incrust.corner = VN_INCRUST_BOTTOM_RIGHT;
    VN_strSet(&VN_incrust.text, "Hello World!");
    VN_incrust.paint = VN_INCRUST_WHITE;
    if (VN_resdir)
        readFont(std::string(VN_resdir) + "/Vantor.fnt");
}

void VN_matterInit()
{
    VN_renControlInit(&VN_defaultControl);
    VN_matterFadeInit();
    VN_fogInit(&VN_defaultControl.fog);
    VN_mentalRayInit(&VN_defaultControl.tracer);

    startIncrust();
    vn_makeRenderArena();
}
