#pragma once

#include "editor/ui/icon.h"
#include "platform/gl/gl.h"

// Shared by the files that show icons

__VN_IconEnv *vn_iconEnvMake(const char *name, VN_Irect area, VN_RGB background, VN_RGB foreground,
                             VN_RGB highlight, void *userData);
void vn_iconEnvFree(__VN_IconEnv **env);

int vn_iconEnvOpen(__VN_Dialog *dialog, int item, __VN_IconEnv *env); // returns the window, or -1
void vn_iconEnvClose(__VN_IconEnv *env);
void vn_iconEnvLayOut(__VN_IconEnv *env); // call before using positions: the window moves with the dialog
void vn_iconEnvSetName(__VN_IconEnv *env, const char *text);
void vn_iconEnvDrawSoon(__VN_IconEnv *env); // draws at most 20 times a second
__VN_Icon *vn_iconEnvHandleEvent(__VN_IconEnv *env, VN_Event *event);

// The offset from icon positions to window pixels. It is in whole pixels, so that pictures and lines fit together
struct vn_IconOffset {
    int x, y;
};
vn_IconOffset vn_iconEnvOffset(const __VN_IconEnv *env);

// Makes the icon window current while it lives, for measuring texts.
class vn_OnIconWindow
{
  public:
    explicit vn_OnIconWindow(const __VN_IconEnv *env) : former(gl::winget())
    {
        if (env->window > 0)
            gl::winset(env->window);
    }
    ~vn_OnIconWindow() { gl::winset(former); }
    vn_OnIconWindow(const vn_OnIconWindow &) = delete;

  private:
    int former;
};

// ---- The list of icons

void vn_iconAddToEnvTail(__VN_Icon *icon, __VN_IconEnv *env);
void vn_iconToHead(__VN_Icon *icon, __VN_IconEnv *env);      // puts the icon above all others
void iconPush(__VN_Icon *icon, __VN_IconEnv *env);           // puts the icon below all others
__VN_Icon *vn_iconFindAt(__VN_Icon *head, float x, float y); // the icon whose picture is there; null: none
void vn_iconListBox(__VN_Icon *head, VN_Box *box);
void vn_iconEnvFreeIcons(__VN_IconEnv *env);

// Arrange icons in rows, from the top. Call vn_iconEnvInitTidy first, then vn_iconEnvTidyIcon for each icon
void vn_iconEnvInitTidy(__VN_IconEnv *env);
void vn_iconEnvTidyIcon(__VN_IconEnv *env, __VN_Icon *icon);

// ---- New icons, not in a list yet. With a filter, the label has no suffix, and numbered pictures can form a sequence

VN_IconActionFunc vn_iconFnTabGetAction(const VN_IconFnTable *table, int kind);
VN_IconValueFunc vn_iconFnTabGetValue(const VN_IconFnTable *table, int kind);

__VN_Icon *vn_dirIconMake(const char *path, VN_IconActionFunc action, VN_IconValueFunc value);
__VN_Icon *vn_fileIconMake(const char *path, int kind, VN_IconActionFunc action, VN_IconValueFunc value,
                           const char *filter);
__VN_Icon *vn_pictIconMake(const char *path, VN_IconActionFunc action, VN_IconValueFunc value,
                           const char *filter);
int vn_pictIconAddToSeq(const char *path, __VN_IconEnv *env); // 1: an existing icon has taken the picture

// Adds a frame to a sequence; the ranges stay in order
void vn_pictIconAddFrame(VN_PictIcon *icon, int frame);
