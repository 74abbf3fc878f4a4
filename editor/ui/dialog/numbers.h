#pragma once

// Numbers of dialogs that many dialogs share, or that stand for a kind of dialog
enum VN_DialogNumber : int { VN_DIALOG_EFFECT = 100 };

bool vn_isQuestion(int dialog); // a question or a notice (core/system/question.h)
