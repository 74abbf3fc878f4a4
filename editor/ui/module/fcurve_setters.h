#pragma once

// The gadgets of f-curve views set these modes in whichever module runs, so each has functions of the same names but for
// the prefix.
#define FCURVE_MODE_SETTERS(prefix, client)                                                                  \
    void VN_##prefix##SetCutPasteKeyMode()                                                                   \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_COPY_KEYS);                                                       \
    }                                                                                                        \
    void VN_##prefix##SetEditKeyMode()                                                                       \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_EDIT_KEYS);                                                       \
    }                                                                                                        \
    void VN_##prefix##SetSlopeManagementMode()                                                               \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_SLOPES);                                                          \
    }                                                                                                        \
    void VN_##prefix##SetInterpManagementMode()                                                              \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_INTERPOLATION);                                                   \
    }                                                                                                        \
    void VN_##prefix##SetSetKeyMode()                                                                        \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_SET_KEY);                                                         \
    }                                                                                                        \
    void VN_##prefix##SetEditFcvMode()                                                                       \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_EDIT_CURVES);                                                     \
    }                                                                                                        \
    void VN_##prefix##SetEditTagMode()                                                                       \
    {                                                                                                        \
        vn_clientSetMode(client, VN_SHARED_EDIT_TAGGED);                                                     \
    }
