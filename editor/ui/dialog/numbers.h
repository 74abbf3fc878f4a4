#pragma once

// Dialogs that more than one place knows, by their numbers in rsrc/ui/dialogs
enum VN_DialogNumber : int {
    VN_DIALOG_EFFECT = 100,
    VN_DIALOG_VIEW_ANGLE = 1114,
    VN_DIALOG_FIRST_QUESTION = 1380, // core/system/question.cpp has those between
    VN_DIALOG_LAST_QUESTION = 1410,
    VN_DIALOG_FIRST_FRAME = 1510,
    VN_DIALOG_LAST_FRAME = 1520,
    VN_DIALOG_CURRENT_FRAME = 1525, // also where a cell of the spreadsheet is typed
    VN_DIALOG_PANEL_VALUE = 1526,
    VN_DIALOG_TRIM = 1565,
    VN_DIALOG_FLIPBOOK = 1990,
    VN_DIALOG_PICTURES = 2000,
    VN_DIALOG_PLAY_CONTROL = 7000,
    VN_DIALOG_PATH_TIMING = 7010,
    VN_DIALOG_MATERIAL = 9001,
    VN_DIALOG_TEXTURE2D = 9041,
    VN_DIALOG_TEXTURE3D = 9051
};
