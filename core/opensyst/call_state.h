#pragma once

#include <stdint.h>

// Why a function of a custom effect is called
enum VN_CusCallState : int32_t {
    VN_CUS_STATE_CREATE,  // the user has applied the effect
    VN_CUS_STATE_RESTORE, // a scene with the effect was loaded
    VN_CUS_STATE_UPDATE,
    VN_CUS_STATE_INTERACTIVE_UPDATE, // during a drag: be quick
    VN_CUS_STATE_EXIT,
    VN_CUS_STATE_CLEANUP_EXIT,
    VN_CUS_STATE_REMOVE, // the icon is deleted, or the effect couldn't start
    VN_CUS_STATE_PRE_SAVE,
    VN_CUS_STATE_POST_SAVE,
    VN_CUS_STATE_DIALOG_SETUP,
    VN_CUS_STATE_DIALOG_EDIT,
    VN_CUS_STATE_ITEM_NEW,
    VN_CUS_STATE_ITEM_EDIT,
    VN_CUS_STATE_VALUE_CHANGE
};
