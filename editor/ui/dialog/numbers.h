#pragma once

// Dialogs of which many share a number or a range of them
enum VN_DialogNumber : int {
    VN_DIALOG_EFFECT = 100,
    VN_DIALOG_FIRST_QUESTION = 1380, // core/system/question.cpp has those between
    VN_DIALOG_LAST_QUESTION = 1410
};
