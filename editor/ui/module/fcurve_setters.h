#pragma once

// The gadgets of f-curve views set a mode in the module that runs. So each module has these functions, and only their
// prefix differs: mod Model, mot Motion, act Actor, mat Matter, tol Tools.
#define FCURVE_MODES(DO, prefix, client)                                                                     \
    DO(prefix, client, CutPasteKeyMode, VN_SHARED_COPY_KEYS)                                                 \
    DO(prefix, client, EditKeyMode, VN_SHARED_EDIT_KEYS)                                                     \
    DO(prefix, client, SlopeManagementMode, VN_SHARED_SLOPES)                                                \
    DO(prefix, client, InterpManagementMode, VN_SHARED_INTERPOLATION)                                        \
    DO(prefix, client, SetKeyMode, VN_SHARED_SET_KEY)                                                        \
    DO(prefix, client, EditFcvMode, VN_SHARED_EDIT_CURVES)                                                   \
    DO(prefix, client, EditTagMode, VN_SHARED_EDIT_TAGGED)

#define FCURVE_MODE_DECLARED(prefix, client, name, mode) void VN_##prefix##Set##name();
FCURVE_MODES(FCURVE_MODE_DECLARED, mod, )
FCURVE_MODES(FCURVE_MODE_DECLARED, mot, )
FCURVE_MODES(FCURVE_MODE_DECLARED, act, )
FCURVE_MODES(FCURVE_MODE_DECLARED, mat, )
FCURVE_MODES(FCURVE_MODE_DECLARED, tol, )

// For the source of a module
#define FCURVE_MODE_DEFINED(prefix, client, name, mode)                                                      \
    void VN_##prefix##Set##name()                                                                            \
    {                                                                                                        \
        vn_clientSetMode(client, mode);                                                                      \
    }
#define FCURVE_MODE_SETTERS(prefix, client) FCURVE_MODES(FCURVE_MODE_DEFINED, prefix, client)
