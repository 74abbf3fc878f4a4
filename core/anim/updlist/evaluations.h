#pragma once

#include <stdint.h>

// How often update lists were evaluated in this process: while it stays, nothing was moved by its animation
extern uint64_t vn_nbEvaluations;
