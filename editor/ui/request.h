#pragma once

struct vn_Question;

// Returns the number of the button, from 0; -1: the question or notice couldn't be shown. core/system/question.h has
// the functions that ask questions
int vn_askInDialog(const vn_Question &question);
