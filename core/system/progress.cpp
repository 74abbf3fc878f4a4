/*
 * Remembers the title, label and percentage of the progress display and passes them to the current
 * user interface. Bit 0 of vn_cusRefreshFlags decides whether opening, redrawing and closing have
 * an effect.
 */
#include "core/system/progress.h"

#include <string>

#include "core/system/user.h"

int32_t vn_cusRefreshFlags = 1;

// What is shown while it is open
static struct {
    bool isOpen = false;
    std::string title, label;
    float percent = 0;
} bar;

void vn_statusWork(const char *text)
{
    vn_user().showProgress(text, /*part=*/nullptr, /*percent=*/-1);
}

void VN_showActivity()
{
    vn_user().showActivity();
}

static bool isAllowed()
{
    return vn_cusRefreshFlags & 1;
}

void VN_dialogInProgressOpen(const char *title)
{
    if (!isAllowed())
        return;
    // Reached only if progress is shown, so VN_dialogInProgressIsOpen stays 0 after an opening
    // that was suppressed.
    bar = {true, title, "", 0};
    vn_user().showProgress(title, /*part=*/nullptr, /*percent=*/0);
}

void VN_dialogInProgressSet(const char *label, float percent)
{
    // Stored even while bit 0 is clear, so a redraw after it is set shows the latest values.
    bar.label = label;
    bar.percent = percent;
    VN_dialogInProgressRedraw();
}

void VN_dialogInProgressSetTexts(const char *title, const char *label)
{
    bar.title = title;
    bar.label = label;
}

void VN_dialogInProgressRedraw()
{
    if (isAllowed())
        vn_user().showProgress(bar.title.c_str(), bar.label.c_str(), bar.percent);
}

int VN_dialogInProgressIsOpen()
{
    return bar.isOpen;
}

void VN_dialogInProgressClose()
{
    if (!isAllowed())
        return;
    bar = {};
    vn_user().showProgress(/*work=*/nullptr, /*part=*/nullptr, /*percent=*/100);
}
