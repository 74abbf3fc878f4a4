#pragma once

// Dialogs of which many share a number, or are one kind
enum VN_DialogNumber : int { VN_DIALOG_EFFECT = 100 };

bool vn_isQuestion(int dialog); // or a notice (core/system/question.h)
