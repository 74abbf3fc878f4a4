#include "core/system/user.h"

static vn_User nobody;
static vn_User *present = &nobody;

vn_User &vn_user()
{
    return *present;
}

void vn_setUser(vn_User *user)
{
    present = user ? user : &nobody;
}
